#include "fenx/bokeh/depth/single_depth.h"

#include <algorithm>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/depth_sources.h"
#include "fenx/bokeh/depth/dualcam_library.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "fenx/bokeh/focus_point.h"
#include "phone/depth_units.h"

namespace kelo {
namespace {

AIDepthType typeFor(int32_t depthType, int32_t scene) {
  if (depthType == kDepthSingleAlias) return kAIDepthByMasks;
  if (scene == 1) return kAIDepthScene1;
  return scene == 3 ? kAIDepthScene3 : kAIDepthPlain;
}

void depthOfDisparities(const ConstPlane& disparity, const Plane& depth) {
  for (int y = 0; y < depth.height; ++y) {
    const auto* in = reinterpret_cast<const uint16_t*>(disparity.row(y));
    uint8_t* out = depth.row(y);
    std::transform(in, in + depth.width, out, [](uint16_t value) { return depthOfDisparity(value); });
  }
}

}  // namespace

Status SingleDepth::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int SingleDepth::init(DualCamDepthSymbol *)");
  library_ = AIDepthLibrary("libkelo.depth.so");
  if (!isComplete(library_)) return kNoLibrary;
  network_ = LibraryHandle(library_.keloAIDepthCreate(), library_.keloAIDepthUninit, library_.keloAIDepthDestroy,
                           "virtual int SingleDepth::deinit()");
  if (!network_) {
    FENX_LOG(Error, "keloAIDepthCreate failed!");
    return Cause::kFailed;
  }
  library_.keloAIDepthSetDebugLevel(network_, context_.settings.logLevel);
  type_ = typeFor(depth_.type, context_.wishes.bokehScene);
  set(kAIDepthType, "keloAIDepthSetParam(KEY_INIT_SET_DEPTH_TYPE)", &type_);
  set(kAIDepthDeviceRotation, "keloAIDepthSetParam(KEY_PROC_SET_DEPTH_DEVICE_ROTATION)", &context_.photo.devRotation);
  AIDepthInitParam param = {.logLevel = static_cast<uint32_t>(context_.settings.logLevel)};
  copyPath(context_.settings.depthConfPath, param.confPath);
  KELO_RETURN_IF_ERROR(network_.started(statusOf(library_.keloAIDepthInit(network_, &param), "keloAIDepthInit")));
  measure();
  return {};
}

// What it doesn't take it does without.
void SingleDepth::set(AIDepthKey key, const char* name, const void* value) const {
  (void)statusOf(library_.keloAIDepthSetParam(network_, key, value), name);
}

void SingleDepth::measure() {
  const VImageF& photo = context_.photo.srcImg;
  int32_t width = 0, height = 0;
  if (statusOf(library_.keloAIGetDepthSize(photo.width, photo.height, &width, &height, 0), "keloAIGetDepthSize").ok())
    depth_.width = width, depth_.height = height;
  else
    setUsualDepthSize(depth_, photo.width, photo.height);
}

Status SingleDepth::process() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int SingleDepth::process()");
  FENX_CHECK_OR_RETURN(network_ != nullptr, Cause::kWrongState);
  if (type_ == kAIDepthByMasks) giveMasks();
  ImageBuffer confidence;
  KELO_RETURN_IF_ERROR(findDepth(confidence));
  chooseFocusPoint(context_, depth_);
  const Status status = refine(confidence);
  dumpImageIfEnabled("depth_refine", *depth_.denseDepth, context_.settings.dumps);
  return status;
}

void SingleDepth::giveMasks() {
  places_ = SeenPlaces(context_, depth_.focusPoint);
  const PeopleMasks& people = context_.people;
  set(kAIDepthPersonMask, "keloAIDepthSetParam(KEY_PROC_SET_SEGMENT_MASK)", &people.body);
  set(kAIDepthGrayBodyMask, "keloAIDepthSetParam(KEY_PROC_SET_SEGMENT_CMASK)", &people.bodyGray);
  set(kAIDepthMattingMask, "keloAIDepthSetParam(KEY_PROC_SET_SEGMENT_MATTING)", &people.matte);
  set(kAIDepthMattingBox, "keloAIDepthSetParam(KEY_PROC_SET_SEGMENT_MATTING_BOX)", &places_.matteBox);
  set(kAIDepthFocusPoint, "keloAIDepthSetParam(KEY_PROC_SET_FOCUS_POINT)", &places_.focusPoint);
}

Status SingleDepth::findDepth(ImageBuffer& confidence) {
  const int32_t width = depth_.width, height = depth_.height;
  KELO_RETURN_IF_ERROR(depth_.denseDepth.create(&context_.allocator, width, height, kPixelGray));
  ImageBuffer disparity;
  const bool givesDisparity = type_ == kAIDepthByMasks;
  if (givesDisparity) KELO_RETURN_IF_ERROR(disparity.create(&context_.allocator, width, height, kPixelU16));

  const VImageEx photo = VImageF2VImageEx(context_.inputRecord());
  VImageEx output = {givesDisparity ? *disparity : *depth_.denseDepth};
  uint32_t reserved = 0;
  KELO_RETURN_IF_ERROR(
      statusOf(library_.keloAIDepthProcess(network_, &photo, &output, &reserved), "keloAIDepthProcess"));
  if (givesDisparity) {
    FENX_LOG(Debug, "disp2Depth");
    depthOfDisparities(plane(*disparity), plane(*depth_.denseDepth));
  }
  return findFocalLength(output, confidence);  // for which the library looks at both records again
}

Status SingleDepth::findFocalLength(const VImageEx& output, ImageBuffer& confidence) {
  KELO_RETURN_IF_ERROR(createFullConfidence(context_, depth_.width, depth_.height, confidence));
  const AIDepthFocalInfo info = {.isNight = context_.wishes.isNight != 0,
                                 .isFront = context_.wishes.isFront != 0,
                                 .zoomLevel = static_cast<uint32_t>(context_.zoomLevel()),
                                 .uiZoom = context_.photo.uiZoom};
  int32_t focalLength = 0;
  if (type_ == kAIDepthPlain) {
    const VImageEx person = {context_.people.body};
    VImageEx sureness = {*confidence};
    KELO_RETURN_IF_ERROR(
        statusOf(library_.keloAIDepthGetResult(network_, &person, &output, &sureness, &info, &focalLength),
                 "keloAIDepthGetResult"));
  } else {
    KELO_RETURN_IF_ERROR(statusOf(library_.keloAIDepthGetFocal(network_, &info, &focalLength), "keloAIDepthGetFocal"));
  }
  depth_.focalLength = focalLength;
  FENX_LOG(Debug, "focalDistance %d", focalLength);
  return {};
}

Status SingleDepth::refine(const ImageBuffer& confidence) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int SingleDepth::refine()");
  const DualCamLibrary* library = dualCamLibrary(context_);
  if (!library) return {};  // a phone with one camera may do without it
  const VImage photo = context_.inputImage();
  VImage depth = *depth_.denseDepth;
  places_ = SeenPlaces(context_, depth_.focusPoint);
  const SingleDenseParam param = {.devRotation = context_.photo.devRotation,
                                  .focusPoint = {places_.focusPoint.x, places_.focusPoint.y},
                                  .faces = places_.faces(),
                                  .allocator = context_.allocator.handle};
  return statusOf(library->RUDASingleCamDenseDepth(&photo, &context_.people.body, &depth, &*confidence, &param),
                  "RUDASingleCamDenseDepth");
}

}  // namespace kelo
