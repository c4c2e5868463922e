#include "fenx/bokeh/depth/spe_depth.h"

#include <algorithm>
#include <string>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "imagelib/base/saturate.h"

namespace kelo {

int32_t speFocalLength(int32_t width, int32_t height, int32_t zoomLevel) {
  constexpr int32_t kUsual = 3000;
  constexpr double kZooms[] = {0.6, 1, 2, 0, 3.5, 5};
  if (zoomLevel < 0 || zoomLevel >= std::ssize(kZooms) || kZooms[zoomLevel] == 0) return kUsual;
  const float sensor = width == height ? 3060 : 4080;
  const float base = static_cast<float>(std::max(width, height)) / sensor * 2800;
  return saturate<int32_t>(base * kZooms[zoomLevel]);
}

Status SpeDepth::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int SPEDepth::init(DualCamDepthSymbol *)");
  library_ = SpeLibrary("libkelo_spe.so");
  if (!isComplete(library_)) return kNoLibrary;

  if (const VVersion2* version = library_.keloSpeGetVersion())
    FENX_LOG(Debug, "spe_depth Version is %s", version->name);
  const DumpPlace dumps = dumpPlace();
  const BokehSettings& settings = context_.settings;
  const SpeCreateParam create = {.allocator = context_.allocator.handle,
                                 .confPath = settings.depthConfPath.c_str(),
                                 .dumpPath = dumps.folder.c_str(),
                                 .dumpPrefix = dumps.prefix.c_str(),
                                 .logLevel = settings.logLevel};
  handle_ = LibraryHandle(library_.keloSpeCreate(&create), library_.keloSpeUninit, library_.keloSpeDestroy,
                          "virtual int SPEDepth::deinit()");
  if (!handle_) {
    FENX_LOG(Error, "keloSpeCreate failed");
    return Cause::kFailed;
  }
  library_.keloSpeSetDebugLevel(handle_, settings.logLevel);
  const VImageF& photo = context_.photo.srcImg;
  const SpeInitParam param = {.width = photo.width, .height = photo.height, .format = photo.format};
  return handle_.started(statusOf(library_.keloSpeInit(handle_, &param), "keloSpeInit"));
}

Status SpeDepth::process() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int SPEDepth::process()");
  FENX_CHECK_OR_RETURN(handle_, Cause::kWrongState);
  const KeloFenxProcParam& photo = context_.photo;
  const SpeProcParam param = {photo.devRotation, photo.srcImg.width, photo.srcImg.height, photo.uiZoom,
                              context_.inputRecord()};
  KELO_RETURN_IF_ERROR(statusOf(library_.keloSpeProcess(handle_, &param), "keloSpeProcess"));
  SpeDepthResult result = {};
  KELO_RETURN_IF_ERROR(statusOf(library_.keloSpeGetParam(handle_, kSpeKeyGetDepResult, &result),
                                "keloSpeGetParam(kSpeKeyGetDepResult)"));
  if (!result.isPresent) {
    FENX_LOG(Error, "Fail to dump spe out depth");
    return Cause::kFailed;
  }
  ImageBuffer& depth = depth_.denseDepth;
  KELO_RETURN_IF_ERROR(depth.create(&context_.allocator, result.depth.i32Width, result.depth.i32Height, kPixelGray));
  KELO_RETURN_IF_ERROR(copyImage(result.depth, *depth));
  depth_.width = depth->i32Width;
  depth_.height = depth->i32Height;
  depth_.focalLength = speFocalLength(photo.srcImg.width, photo.srcImg.height, context_.zoomLevel());
  return {};
}

}  // namespace kelo
