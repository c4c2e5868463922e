/*
 * Sends the sparse disparities and their confidence through a refiner of the two-camera library
 * and copies the map that the caller asks for into a buffer of the caller's. init() has to succeed
 * first; it passes on the type, the lens and the focus point found so far, so these must be final
 * in depth_ by then. process() runs the refiner on the sparse maps and fetches the result by its
 * key.
 */
#include "fenx/bokeh/depth/noise_refinement.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"

namespace kelo {
namespace {

// Types that aren't listed, such as kDepthStereo, get mode 0. The two types with mode 2 are the
// ones for which EdgeRefinement asks for disparity.
uint32_t modeFor(int32_t depthType) {
  switch (depthType) {
    case kDepthAIStereo:
      return 1;
    case kDepthAIStereoDisparity:
    case kDepthMono:
      return 2;
    default:
      return 0;
  }
}

}  // namespace

Status NoiseRefinement::init(const DualCamLibrary& library) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DepthRefineCV::init(DualCamDepthSymbol *)");
  const CVRefineVersion version = library.RUDADualCamCVRefineGetVersion();
  FENX_LOG(Debug, "cvdepthrefine version: %u.%u.%u: %s", version.version[0], version.version[1], version.version[2],
           version.build ? version.build : "");
  // Only the address is kept: the library has to outlive refiner_, whose release calls its
  // functions.
  library_ = &library;
  refiner_ = LibraryHandle(library.RUDADualCamCVRefineCreate(), library.RUDADualCamCVRefineUninit,
                           library.RUDADualCamCVRefineDestroy, "int DepthRefineCV::deinit()");
  if (!refiner_) {
    FENX_LOG(Error, "RUDADualCamCVRefineCreate failed");
    return Cause::kFailed;
  }
  places_ = SeenPlaces(context_, depth_.focusPoint);
  const CVRefineInitParam param = {.devRotation = context_.photo.devRotation,
                                   .focusPoint = {places_.focusPoint.x, places_.focusPoint.y},
                                   .faces = places_.faces(),
                                   .isFront = context_.wishes.isFront != 0,
                                   .isNight = context_.wishes.isNight != 0,
                                   .uiZoom = context_.photo.uiZoom,
                                   .rectifyFB = depth_.rectifyFB,
                                   .mode = modeFor(depth_.type)};
  // A failed init empties refiner_ and ends here. The memory pool is set only afterwards, and if
  // the library refuses it, that is logged and nothing more.
  KELO_RETURN_IF_ERROR(
      refiner_.started(statusOf(library.RUDADualCamCVRefineInit(refiner_, &param), "RUDADualCamCVRefineInit")));
  (void)statusOf(library.RUDADualCamCVRefineSetParam(refiner_, kCVRefineMempool, context_.allocator.handle),
                 "RUDADualCamCVRefineSetParam(VDCD_CVREFINE_KEY_MEMPOOL)");
  return {};
}

Status NoiseRefinement::process(CVRefineGetKey wanted, ImageBuffer& refined) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DepthRefineCV::process()");
  // The library looks at all of these until its maps are fetched.
  const VImage photo = context_.originalImage();
  const VImage& disparity = *depth_.sparseDisp;
  const int32_t(&roi)[4] = context_.stereo.param.roiRect;
  const VRECT region = {roi[0], roi[1], roi[2], roi[3]};
  CVRefineProcParam param = {.photo = &photo,
                             .master = &*context_.stereo.mainImage,
                             .roi = &region,
                             .personMask = &context_.people.body,
                             .disparity = &disparity,
                             .confidence = &*depth_.sparseConf};
  // Declared outside the branch, so that its pixels are still there when the library reads them
  // through param.
  ImageBuffer fullConfidence;
  // MonoDepth writes no confidence and works on the photo's view, so a full confidence of the
  // disparities' size is made and the photo takes the place of the main camera's picture.
  if (depth_.type == kDepthMono) {
    KELO_RETURN_IF_ERROR(createFullConfidence(context_, disparity.i32Width, disparity.i32Height, fullConfidence));
    param.master = &photo;
    param.confidence = &*fullConfidence;
  }
  KELO_RETURN_IF_ERROR(statusOf(library_->RUDADualCamCVRefineProcess(refiner_, &param), "RUDADualCamCVRefineProcess"));

  // Starts empty; the library fills in the size, the format and the planes.
  VImage result = {};
  // Fetched for the dump alone; the wanted map then overwrites this header.
  if (context_.settings.dumps) {
    KELO_RETURN_IF_ERROR(statusOf(library_->RUDADualCamCVRefineGetParam(refiner_, kCVRefineInterDepth, &result),
                                  "RUDADualCamCVRefineGetParam(0)"));
    dumpImageIfEnabled("cv_refine_inter_depth", result, true);
  }
  const char* name = wanted == kCVRefineGrayDepth
                         ? "RUDADualCamCVRefineGetParam(VDCD_CVREFINE_KEY_DESTORY_DISPTOU8DEPTH)"
                         : "RUDADualCamCVRefineGetParam(2)";
  KELO_RETURN_IF_ERROR(statusOf(library_->RUDADualCamCVRefineGetParam(refiner_, wanted, &result), name));
  // Size and format follow the fetched map, so the same steps serve gray depth and disparities.
  // The copy leaves the caller independent of the refiner's memory.
  KELO_RETURN_IF_ERROR(createPacked(context_, result.i32Width, result.i32Height, result.u32PixelArrayFormat, refined));
  return statusOf(copyImage(result, *refined), "imageCopyToImageF");
}

}  // namespace kelo
