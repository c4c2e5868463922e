/*
 * Hands a disparity map, the photo and the masks of people to a network in the phone's library,
 * which writes a dense disparity map and a dense depth map. init() has to come first: it opens the
 * library, brings faces and matted boxes to the scale of the picture that the library sees,
 * creates the handle and lets start() pass the settings ahead of the library's own init. process()
 * then allocates both maps at the size in depth_ and makes one call with a record full of
 * pointers.
 */
#include "fenx/bokeh/depth/edge_refinement.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/rescale.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"

namespace kelo {
namespace {

// The record borrows the face's points, scores and confidences, so the face has to stay in place
// while the library can read the record. Only the pose is copied.
AIRefineFace recordOf(const Face& face) {
  AIRefineFace record = {.keyPoints = &face.points.items[0].x,
                         .keyPointsScore = face.scores.begin(),
                         .keyPointNum = face.points.count,
                         .keyPointConfs = face.confidences.begin(),
                         .keyPointConfsNum = face.confidences.count,
                         .keyPartNum = face.hasOutline(),
                         .keyPartType = {1},
                         .keyPartPointNum = {face.landmarks}};
  std::ranges::copy(face.pose, record.keyPoses);
  return record;
}

}  // namespace

Status EdgeRefinement::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DepthRefineAI::init()");
  library_ = AIRefineLibrary("libkelo.airefine.so");
  if (!isComplete(library_)) return kNoLibrary;
  const VVersion2 version = library_.keloAIRefineGetVersion();
  FENX_LOG(Debug, "aidepthrefine version: %s %s", version.name ? version.name : "", version.build ? version.build : "");

  // Without vision both lists stay empty: the library then gets an empty list of faces and no
  // matting boxes.
  if (const Vision* vision = context_.fenx.vision) {
    const Rescale scale(context_.photo.srcImg, context_.inputRecord());
    std::ranges::transform(vision->wantedFaces(), std::back_inserter(faces_), scale);
    std::ranges::transform(vision->matted, std::back_inserter(matted_), scale);
  }
  AIRefineCreateParam create = {.logLevel = static_cast<uint32_t>(context_.settings.logLevel)};
  copyPath(context_.settings.aiRefineConfPath, create.confPath);
  copyPath(dumpPlace().folder, create.dumpPath);
  // The handle is owned from here on. Its release calls destroy alone until started() has recorded
  // a success, and uninit before destroy after that.
  network_ = LibraryHandle(library_.keloAIRefineCreate(&create), library_.keloAIRefineUninit,
                           library_.keloAIRefineDestroy, "int DepthRefineAI::deinit()");
  if (!network_) {
    FENX_LOG(Error, "keloAIRefineCreate failed");
    return Cause::kFailed;
  }
  return start();
}

// The library reads the settings when it starts. What it doesn't take it does without.
Status EdgeRefinement::start() {
  // A refused setting is logged and dropped, so only the library's init at the end decides whether
  // start() succeeds.
  const auto set = [&](AIRefineKey key, const char* name, const void* value) {
    (void)statusOf(library_.keloAIRefineSetParam(network_, key, value), name);
  };
  const uint32_t givesDisparity = depth_.type == kDepthAIStereoDisparity || depth_.type == kDepthMono;
  const uint32_t useHairMask = 0;
  // The records and the list of boxes are locals that last through the init call below; the points
  // behind them live on in the member faces_.
  std::vector<AIRefineFace> faces;
  std::ranges::transform(faces_, std::back_inserter(faces), recordOf);
  const AIRefineObjects matted = {matted_.data(), static_cast<int32_t>(matted_.size())};
  set(kAIRefineOutType, "keloAIRefineSetParam(KEY_INIT_SET_OUTTYPE)", &givesDisparity);
  set(kAIRefineOrientation, "keloAIRefineSetParam(KEY_PROC_SET_ORIENTATION)", &context_.photo.devRotation);
  set(kAIRefineInputWidth, "keloAIRefineSetParam(KEY_INIT_SET_INPUT_WIDTH)", &context_.photo.srcImg.width);
  set(kAIRefineInputHeight, "keloAIRefineSetParam(KEY_INIT_SET_INPUT_HEIGHT)", &context_.photo.srcImg.height);
  set(kAIRefineFaces, "keloAIRefineSetParam(faces)", &faces);
  set(kAIRefineUseHairMask, "keloAIRefineSetParam(KEY_PROC_SET_ISUSE_HAIRMASK)", &useHairMask);
  // With no boxes the key stays unset, instead of going out with a count of 0 and a data pointer
  // that may be null.
  if (matted.count > 0) set(kAIRefineMattingROI, "keloAIRefineSetParam(KEY_PROC_SET_PMATTING_ROI)", &matted);
  return network_.started(statusOf(library_.keloAIRefineInit(network_), "keloAIRefineInit"));
}

Status EdgeRefinement::process(const VImage& disparity) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DepthRefineAI::process()");
  const int32_t width = depth_.width, height = depth_.height;
  KELO_RETURN_IF_ERROR(createPacked(context_, width, height, kPixelU16, depth_.denseDisp));
  KELO_RETURN_IF_ERROR(createPacked(context_, width, height, kPixelGray, depth_.denseDepth));

  const PeopleMasks& people = context_.people;
  const VImage photo = context_.inputImage();
  // Copies of the image headers only: they share their pixels with the buffers in depth_, so what
  // the library writes ends up there.
  VImage denseDisp = *depth_.denseDisp, denseDepth = *depth_.denseDepth;
  places_ = SeenPlaces(context_, depth_.focusPoint);
  AIRefineRoiInfo roi = {.faces = places_.faces()};
  // A box without area is no box: one 40 wide and 0 high fails the second test, and hasBox isn't
  // set. The comma keeps both assignments under the condition.
  if (widthOf(places_.matteBox) > 0 && heightOf(places_.matteBox) > 0) roi.box = places_.matteBox, roi.hasBox = 1;
  const AIRefineProcParam param = {.photo = &photo,
                                   .disparity = &disparity,
                                   .personMask = &people.body,
                                   .mattingMask = &people.matte,
                                   .alsoMattingMask = &people.matte,
                                   .hairMask = &people.hair,
                                   .denseDisp = &denseDisp,
                                   .denseDepth = &denseDepth,
                                   .roi = &roi,
                                   .focusPoint = &places_.focusPoint.x,
                                   .rectifyFB = depth_.rectifyFB,
                                   .uiZoom = context_.photo.uiZoom};
  KELO_RETURN_IF_ERROR(statusOf(library_.keloAIRefineProcess(network_, &param), "keloAIRefineProcess"));
  dumpImageIfEnabled("ai_refine_disp_out", *depth_.denseDisp, context_.settings.dumps);
  return {};
}

}  // namespace kelo
