/*
 * Brings the pictures of two cameras into a common view for matching, and carries the matched maps
 * back into the main camera's view. Both directions go through ViewChange, which works with a
 * table of library functions from wayInto() or wayBack(). rectify() has to come first: it leaves
 * the pictures and disparity limits in pair_ and the lens in depth_. addReference() runs the same
 * view once more with the photo, while returnToMainView() builds a view of its own and fills the
 * sparse maps.
 */
#include "fenx/bokeh/depth/rectification.h"

#include <cmath>
#include <cstdint>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

// The entries meet their fields by position: prefix, message for a failed create, then create,
// init, set, process, get, uninit and destroy. Two functions of the same type would still compile
// if they were swapped, so the order has to follow ViewFunctions.
ViewFunctions wayInto(const DualCamLibrary& library) {
  return {"keloDualCamCaptureRectify",
          "RUDADualCamRectify create failed!",
          library.keloDualCamCaptureRectifyCreate,
          library.keloDualCamCaptureRectifyInit,
          library.keloDualCamCaptureRectifySetParam,
          library.keloDualCamCaptureRectifyProcess,
          library.keloDualCamCaptureRectifyGetParam,
          library.keloDualCamCaptureRectifyUnInit,
          library.keloDualCamCaptureRectifyDestory};
}

// Keeps the order of wayInto(), so that ViewChange can go either way with the same steps.
ViewFunctions wayBack(const DualCamLibrary& library) {
  return {"keloDualCamCaptureInvRectify",
          "keloDualCamCaptureInvRectifyCreate failed",
          library.keloDualCamCaptureInvRectifyCreate,
          library.keloDualCamCaptureInvRectifyInit,
          library.keloDualCamCaptureInvRectifySetParam,
          library.keloDualCamCaptureInvRectifyProcess,
          library.keloDualCamCaptureInvRectifyGetParam,
          library.keloDualCamCaptureInvRectifyUnInit,
          library.keloDualCamCaptureInvRectifyDestroy};
}

// These tables follow the order in which fetch() asks: width, height, format, picture.
constexpr const char* kMasterNames[] = {"GetRectifiedMasterWidth", "GetRectifiedMasterHeight",
                                        "GetRectifiedMasterFormat", "GetRectifiedMasterImage"};
constexpr const char* kSlaveNames[] = {"GetRectifiedSlaveWidth", "GetRectifiedSlaveHeight", "GetRectifiedSlaveFormat",
                                       "GetRectifiedSlaveImage"};
// Differs from kMasterNames in its last entry only, because the reference is fetched with the
// master's size and format.
constexpr const char* kReferenceNames[] = {"GetRectifiedMasterWidth", "GetRectifiedMasterHeight",
                                           "GetRectifiedMasterFormat", "GetRectifiedReferenceImage"};
constexpr const char* kMasterKeypointNames[] = {"GetRectifiedMasterKpImgWidth", "GetRectifiedMasterKpImgHeight",
                                                "GetRectifiedMasterKpImgFormat", "GetRectifiedMasterKpImage"};
constexpr const char* kSlaveKeypointNames[] = {"GetRectifiedSlaveKpImgWidth", "GetRectifiedSlaveKpImgHeight",
                                               "GetRectifiedSlaveKpImgFormat", "GetRectifiedSlaveKpImage"};

}  // namespace

Rectification::Rectification(const BokehContext& context, const DualCamLibrary& library, FoundDepth& depth)
    : context_(context), depth_(depth), view_(wayInto(library)) {
  const auto [major, minor, patch] = library.keloDualCamCaptureRectifyVersion();
  FENX_LOG(Debug, "rectify version: %u.%u.%u", major, minor, patch);
}

Status Rectification::rectify() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DualCamRectify::process()");
  // The settings below hold addresses of its fields, so it has to live until the run is over.
  const CaptureRecords records(context_);
  const StereoCapture& stereo = context_.stereo;
  // The portrait flag goes along with init() and not into the list below. The format is the main
  // picture's; the way back passes kNoFormat in its place.
  KELO_RETURN_IF_ERROR(
      view_.init({kSetRectifyPeriscopePotraitFlag, "SetRectifyPeriscopePotraitFlag", &records.isPeriscopePortrait},
                 rectifyInitParam(context_, depth_, stereo.mainImage->u32PixelArrayFormat)));

  // Tells the two runs of this view apart: 0 here, where the pair is the input, and 1 in
  // addReference(), where the photo is.
  const uint32_t isReference = 0;
  const ViewChange::Setting settings[] = {
      {kSetRectifyZoomBokehFlag, "SetRectifyZoomBokehFlag", &records.isZoomed},
      {kSetRectifyZoomCropROI, "SetRectifyZoomCropROI", stereo.param.roiRect},
      {kSetRectifyMasterFrameInfo, "SetRectifyMasterFrameInfo", &records.master},
      {kSetRectifySlaveFrameInfo, "SetRectifySlaveFrameInfo", &records.slave},
      {kSetRectifyZoomRatio, "SetRectifyZoomRatio", &context_.photo.uiZoom},
      {kSetRectifyMasterGyroInfos, "SetRectifyMasterGyroInfos", &records.masterGyro},
      {kSetRectifySlaveGyroInfos, "SetRectifySlaveGyroInfos", &records.slaveGyro},
      {kSetRectifyMasterOisInfos, "SetRectifyMasterOisInfos", &records.masterOis},
      {kSetRectifySlaveOisInfos, "SetRectifySlaveOisInfos", &records.slaveOis},
      {kSetRectifyInputMasterImage, "SetRectifyInputMasterImage", &*stereo.mainImage},
      {kSetRectifyInputSlaveImage, "SetRectifyInputSlaveImage", &*stereo.auxImage},
      {kSetRectifyIsMotionFlag, "SetRectifyIsMotionFlag", &isReference},
  };
  Status status = view_.run(settings);
  // The pair is fetched only after a successful run. The two flags and the dumps below are tried
  // in either case, and their outcome doesn't change the returned status.
  if (status.ok()) status = fetchPair();
  (void)view_.get(kGetRectifiedOisIsMatched, "GetRectifiedOisIsMatched", &pair_.oisIsMatched);
  (void)view_.get(kGetRectifiedGyroIsMatched, "GetRectifiedGyroIsMatched", &pair_.gyroIsMatched);
  if (context_.settings.dumps) dumpKeypointImages();
  return status;
}

Status Rectification::fetchPair() {
  KELO_RETURN_IF_ERROR(fetch(kGetRectifiedMasterWidth, kMasterNames, kGetRectifiedMasterImage, pair_.master));
  KELO_RETURN_IF_ERROR(fetch(kGetRectifiedSlaveWidth, kSlaveNames, kGetRectifiedSlaveImage, pair_.slave));
  // Both stay in locals until the checks below are passed, so a rejected pair leaves the lens in
  // depth_ as it was.
  double rectifyFB = 0, focalLength = 0;
  KELO_RETURN_IF_ERROR(view_.get(kGetRectifiedFB, "GetRectifiedFB", &rectifyFB));
  KELO_RETURN_IF_ERROR(view_.get(kGetRectifiedMinDisparity, "GetRectifiedMinDisparity", &pair_.minDisparity));
  KELO_RETURN_IF_ERROR(view_.get(kGetRectifiedMaxDisparity, "GetRectifiedMaxDisparity", &pair_.maxDisparity));
  KELO_RETURN_IF_ERROR(view_.get(kGetFocalLength, "GetFocalLength", &focalLength));
  // Their unit is the library's, but maps hold them in 16 bits. Nor do they fit where they are no numbers.
  const auto fits = [](float disparity) { return std::abs(disparity) <= UINT16_MAX; };
  // Limits of -120 and 300 pass, since only the magnitude counts. 70000 fails, and so does NaN,
  // because comparing it with <= is false. The focal length isn't tested here; it is saturated
  // below.
  if (!fits(pair_.minDisparity) || !fits(pair_.maxDisparity) || !std::isfinite(rectifyFB)) {
    FENX_LOG(Error, "rectified pair with disparities from %f to %f, fb %f", pair_.minDisparity, pair_.maxDisparity,
             rectifyFB);
    return Cause::kInvalid;
  }
  // Has to be in depth_ before matching starts: matchBlocks() and later the refinements read it
  // from there.
  depth_.rectifyFB = rectifyFB;
  depth_.focalLength = saturate<int32_t>(focalLength);
  dumpImageIfEnabled("rectify_master", *pair_.master, context_.settings.dumps);
  dumpImageIfEnabled("rectify_slave", *pair_.slave, context_.settings.dumps);
  FENX_LOG(
      Debug,
      "RectifyProcess: rectified master w %d,h %d,f %u,slave w %d,h %d,f %u,fb %f,focalLength %f,mindisp %f,maxdisp %f",
      pair_.master->i32Width, pair_.master->i32Height, pair_.master->u32PixelArrayFormat, pair_.slave->i32Width,
      pair_.slave->i32Height, pair_.slave->u32PixelArrayFormat, rectifyFB, focalLength, pair_.minDisparity,
      pair_.maxDisparity);
  return {};
}

// Width, height and format have neighbouring keys.
Status Rectification::fetch(uint32_t firstKey, const char* const (&names)[4], uint32_t imageKey,
                            ImageBuffer& image) const {
  // The library writes the picture into a buffer of ours, so size and format have to be known
  // before it can be allocated. With a first key of n, the width is asked under n, the height
  // under n + 1 and the format under n + 2; the picture has a key of its own.
  int32_t width = 0, height = 0;
  uint32_t format = 0;
  KELO_RETURN_IF_ERROR(view_.get(firstKey, names[0], &width));
  KELO_RETURN_IF_ERROR(view_.get(firstKey + 1, names[1], &height));
  KELO_RETURN_IF_ERROR(view_.get(firstKey + 2, names[2], &format));
  KELO_RETURN_IF_ERROR(createPacked(context_, width, height, format, image));
  return view_.get(imageKey, names[3], *image);
}

// The two pictures are independent: when one can't be fetched, the other is still dumped. The
// caller has already tested the setting, hence the plain true.
void Rectification::dumpKeypointImages() const {
  ImageBuffer master, slave;
  if (fetch(kGetRectifiedMasterKpImgWidth, kMasterKeypointNames, kGetRectifiedMasterKpImage, master).ok())
    dumpImageIfEnabled("rectify_master_kp", *master, true);
  if (fetch(kGetRectifiedSlaveKpImgWidth, kSlaveKeypointNames, kGetRectifiedSlaveKpImage, slave).ok())
    dumpImageIfEnabled("rectify_slave_kp", *slave, true);
}

// Sends just two settings and relies on what rectify() has given the same view, so it can only
// follow a successful rectify().
Status Rectification::addReference() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DualCamRectify::postProcess()");
  const VImage photo = context_.originalImage();
  const uint32_t isReference = 1;
  const ViewChange::Setting settings[] = {{kSetRectifyReferenceImage, "SetRectifyReferenceImage", &photo},
                                          {kSetRectifyIsMotionFlag, "SetRectifyIsMotionFlag", &isReference}};
  KELO_RETURN_IF_ERROR(view_.run(settings));
  // Goes into a buffer of its own; master and slave stay as rectify() has left them.
  KELO_RETURN_IF_ERROR(fetch(kGetRectifiedMasterWidth, kReferenceNames, kGetRectifiedReferenceImage, pair_.reference));
  dumpImageIfEnabled("rectify_fusion", *pair_.reference, context_.settings.dumps);
  return {};
}

Status returnToMainView(const BokehContext& context, const DualCamLibrary& library, const ImageBuffer& disparity,
                        const ImageBuffer& confidence, FoundDepth& depth) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DualCamInvRectify::process()");
  constexpr uint32_t kNoFormat = 1;
  // Declared before view and so destroyed after it: the addresses that the library has been given
  // stay valid until its handle is gone.
  const CaptureRecords records(context);
  // A local view, so its handle is released on every return, after the results have been written
  // into the buffers of depth.
  ViewChange view(wayBack(library));
  KELO_RETURN_IF_ERROR(
      view.init({kSetInvRectifyPeriscopePotraitFlag, "SetInvRectifyPeriscopePotraitFlag", &records.isPeriscopePortrait},
                rectifyInitParam(context, depth, kNoFormat)));

  const ViewChange::Setting settings[] = {
      {kSetInvRectifyZoomBokehFlag, "SetInvRectifyZoomBokehFlag", &records.isZoomed},
      {kSetInvRectifyZoomCropROI, "SetInvRectifyZoomCropROI", context.stereo.param.roiRect},
      {kSetInvRectifyMasterFrameParam, "SetInvRectifyMasterFrameParam", &records.master},
      {kSetInvRectifySlaveFrameParam, "SetInvRectifySlaveFrameParam", &records.slave},
      {kSetInvRectifyMasterGyroInfos, "SetInvRectifyMasterGyroInfos", &records.masterGyro},
      {kSetInvRectifySlaveGyroInfos, "SetInvRectifySlaveGyroInfos", &records.slaveGyro},
      {kSetInvRectifyMasterOisInfos, "SetInvRectifyMasterOisInfos", &records.masterOis},
      {kSetInvRectifySlaveOisInfos, "SetInvRectifySlaveOisInfos", &records.slaveOis},
      {kSetInvRectifyDispImage, "SetInvRectifyDispImage", &*disparity},
      {kSetInvRectifyConfImage, "SetInvRectifyConfImage", &*confidence},
  };
  KELO_RETURN_IF_ERROR(view.run(settings));

  // The size comes from depth and not from the disparities, which still have that of the rectified
  // pair. It has to be set before this call.
  const int32_t width = depth.width, height = depth.height;
  KELO_RETURN_IF_ERROR(depth.sparseDisp.create(&context.allocator, width, height, kPixelU16));
  KELO_RETURN_IF_ERROR(depth.sparseConf.create(&context.allocator, width, height, kPixelGray));
  // An error here or in the next step leaves buffers in depth that are allocated but not both
  // filled, so the maps count only when the returned status is ok.
  KELO_RETURN_IF_ERROR(view.get(kGetInvRectifyOutputDisp, "GetInvRectifyOutputDisp", *depth.sparseDisp));
  KELO_RETURN_IF_ERROR(view.get(kGetInvRectifyOutputConf, "GetInvRectifyOutputConf", *depth.sparseConf));
  dumpImageIfEnabled("invrectify_disp", *depth.sparseDisp, context.settings.dumps);
  dumpImageIfEnabled("invrectify_conf", *depth.sparseConf, context.settings.dumps);
  return {};
}

}  // namespace kelo
