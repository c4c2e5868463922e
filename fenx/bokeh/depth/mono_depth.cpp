/*
 * Guesses disparities from a single picture with a network and stretches them to the size of the
 * sparse map. init() opens the library, copies the settings on the calling thread and starts the
 * loading on another one. process() waits for the handle, lets the network fill a square map,
 * resizes it in parallel and then sets the lens values that belong to such disparities. A failed
 * load shows up only in process(), as kWrongState.
 */
#include "fenx/bokeh/depth/mono_depth.h"

#include <string>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "imagelib/base/saturate.h"
#include "imagelib/resize/cv_resize.h"

namespace kelo {
namespace {

constexpr float kBaseline = 20;

// What the network is told when it loads.
struct ModelSettings {
  explicit ModelSettings(const BokehContext& context);

  void* allocator;
  // Owned strings, because the library is given pointers into them; they live on in the closure
  // that LoadingModel keeps.
  std::string confPath, dumpPath, dumpPrefix;
  int32_t logLevel;
  MonoDepthInitParam frame;
};

ModelSettings::ModelSettings(const BokehContext& context)
    : allocator(context.allocator.handle),
      confPath(context.settings.depthConfPath),
      dumpPath(dumpPlace().folder),
      dumpPrefix(dumpPlace().prefix),
      logLevel(context.settings.logLevel) {
  // Ahead of the photo, the main camera's picture stands for it.
  const VImageF& photo = context.photo.srcImg;
  // One of the two pictures has to be there: when the photo has no first plane, mainImage is
  // dereferenced.
  const VImage picture = photo.data[0] ? VImageF2VImage(photo) : *context.stereo.mainImage;
  frame = {.uiZoom = context.photo.uiZoom,
           .baseline = kBaseline,
           .width = picture.i32Width,
           .height = picture.i32Height,
           .format = picture.u32PixelArrayFormat,
           .devRotation = context.photo.devRotation};
}

// Runs on the loading thread and reads the copied settings in place of the context.
LibraryHandle load(const MonoDepthLibrary& library, const ModelSettings& settings) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "void MonoDepth::doCreateAndInit()");
  const MonoDepthCreateParam create = {.allocator = settings.allocator,
                                       .confPath = settings.confPath.c_str(),
                                       .dumpPath = settings.dumpPath.c_str(),
                                       .dumpPrefix = settings.dumpPrefix.c_str(),
                                       .logLevel = settings.logLevel};
  LibraryHandle model(library.keloMonoDepthCreate(&create), library.keloMonoDepthUninit, library.keloMonoDepthDestroy,
                      "virtual int MonoDepth::deinit()");
  if (!model) {
    FENX_LOG(Error, "keloMonoDepthCreate failed!");
    return {};
  }
  (void)model.started(
      statusOf(library.keloMonoDepthInit(model, &settings.frame), "keloMonoDepthInit", "failed! ret ="));
  // After a failed init started() has emptied the handle, so null goes back to wait().
  return model;
}

// The lens that such disparities belong to.
void setLens(const BokehContext& context, FoundDepth& depth) {
  const auto width = static_cast<float>(context.photo.srcImg.width);
  // For a photo 4000 wide at zoom 1 this is 4000 * 0.7 * 0.25 = 700, which makes rectifyFB 700 *
  // 20 = 14000 and focalLengthFromMono 700 * 4 = 2800. At zoom 2 all three double.
  const auto scale = static_cast<float>(double{width} * 0.7 * 0.25 * double{context.photo.uiZoom});
  depth.rectifyFB = scale * kBaseline;
  depth.focalLengthFromMono = saturate<int32_t>(scale * 4);
  FENX_LOG(Debug, "rectifyFB = %f, focalLengthFromMono = %d", depth.rectifyFB, depth.focalLengthFromMono);
}

}  // namespace

Status MonoDepth::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int MonoDepth::init(DualCamDepthSymbol *)");
  library_ = MonoDepthLibrary("libkelo_mono_depth.so");
  if (!isComplete(library_)) return kNoLibrary;
  const MonoDepthLibrary& library = library_;
  // The closure owns its settings but only refers to library_, which is declared before model_ and
  // is therefore destroyed after it.
  model_.start([&library, settings = ModelSettings(context_)] { return load(library, settings); });
  return {};
}

Status MonoDepth::process() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int MonoDepth::process()");
  void* model = model_.wait();
  FENX_CHECK_OR_RETURN(model != nullptr, Cause::kWrongState);
  ImageBuffer found;
  KELO_RETURN_IF_ERROR(createPacked(context_, kMonoDepthSide, kMonoDepthSide, kPixelU16, found));
  const MonoDepthProcParam param = {context_.inputImage(), *found, context_.people.bodyGray, context_.people.matte};
  KELO_RETURN_IF_ERROR(statusOf(library_.keloMonoDepthProcess(model, &param), "keloMonoDepthProcess"));
  dumpImageIfEnabled("mono_depth", *found, context_.settings.dumps);

  ImageBuffer& disparity = depth_.sparseDisp;
  // The stretched map takes its size from depth_, so width and height have to be set there before
  // process() runs.
  KELO_RETURN_IF_ERROR(createPacked(context_, depth_.width, depth_.height, kPixelU16, disparity));
  VImage target = *disparity;
  // The tasks share one source, the map that the network has just filled, and each writes its own
  // range of target rows.
  const Status resized = parallelRows(context_.fenx.threads, target.i32Height, 4, [&](int first, int end) {
    return cvResizeBilinear(&param.disparity, &target, first, end, nullptr);
  });
  KELO_RETURN_IF_ERROR(statusOf(resized, "keloResizeBilinear"));
  dumpImageIfEnabled("mono_depth_resize", *disparity, context_.settings.dumps);
  setLens(context_, depth_);
  return {};
}

}  // namespace kelo
