/*
 * Drives one session of the bokeh library for a photo and, where there is one, its companion. The
 * session is opened with the photo as its input frame, told of scene, lens and depth, and
 * preprocessed; then the rendering settings follow and the blurred result is copied over the
 * photo. The companion reuses that session with coordinates scaled to its size and is preprocessed
 * again. Results of single settings are mostly passed over, whereas a failure to open, preprocess
 * or render ends the work.
 */
#include "fenx/bokeh/background_blur.h"

#include <optional>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"
#include "fenx/bokeh/picture_geometry.h"
#include "imagelib/base/optional_step.h"

namespace kelo {
namespace {

// How the library is told of each depth type.
struct DepthInput {
  // A number for VBOKEH_KEY_DEPTH_TYPE, which has to fit the kind of image beside it.
  int32_t type;
  const VImage& image;
};

// The result refers to an image of the found depth instead of holding it, so it must not outlive
// that depth.
DepthInput depthInput(const FoundDepth& found) {
  const VImage &depth = *found.denseDepth, &disparity = *found.denseDisp;
  switch (found.type) {
    case kDepthAIStereo:
      return {0, depth};
    case kDepthSingle:
    case kDepthSingleAlias:
      return {1, depth};
    case kDepthAIStereoDisparity:
    case kDepthMono:
      return {3, disparity.ppu8Plane[0] ? disparity : depth};  // photos of long ago were stored without disparities
    case kDepthSPE:
      return {3, depth};
    default:
      return {2, depth};
  }
}

// No refusal here stops the photo: the answers to the inputs are dropped on purpose, and the
// caller gets no status. What is sent must be there before preprocess(), which init() calls last.
void sendScene(BokehSession& session, const BokehContext& context, const FoundDepth& depth) {
  const KeloFenxBokehParams& wishes = context.wishes;
  BOKEH_SET(session, VBOKEH_KEY_CONFIGPATH, context.settings.bokehConfPath);
  BOKEH_SET(session, VBOKEH_KEY_IMG_ORIENT, context.photo.devRotation);
  BOKEH_SET(session, VBOKEH_KEY_MEM_POOL, context.allocator.handle);
  BOKEH_SET(session, VBOKEH_KEY_FRAME_TYPE, int32_t{2});
  BOKEH_SET(session, VBOKEH_KEY_DATA_BrightSpot, context.spotData());
  if (context.spots.mask)
    (void)session.setInput(VBOKEH_KEY_INPUT_DATA_SpotMapImage, *context.spots.mask,
                           "VBokehSetInputData(VBOKEH_KEY_INPUT_DATA_SpotMapImage)", "ret =");
  (void)session.setInput(VBOKEH_KEY_INPUT_DATA_SegMask, context.people.body,
                         "VBokehSetInputData(VBOKEH_KEY_INPUT_DATA_SegMask)", "ret =");
  // Without both data and a positive size no shape is sent at all.
  if (const KeloFenxSpotTemplate& spot = wishes.spotTemplet; spot.data && spot.spotSize > 0)
    BOKEH_SET(session, VBOKEH_KEY_DATA_BokehShapeTemplate, KeloFenxBufferData{spot.data, spot.spotSize});
  BOKEH_SET(session, VBOKEH_KEY_FOCUS_POINT, depth.focusPoint);
  BOKEH_SET(session, VBOKEH_KEY_MAX_BLUR_RADIUS, wishes.intensity);
  BOKEH_SET(session, VBOKEH_KEY_FACE_INFO, context.faces());
  // Depth of the mono type comes with a focal length of its own; the other types share the general
  // one.
  BOKEH_SET(session, VBOKEH_KEY_FOCAL_LENGTH, depth.type == kDepthMono ? depth.focalLengthFromMono : depth.focalLength);
  BOKEH_SET(session, VBOKEH_KEY_IS_FRONT, int32_t{wishes.isFront});
  BOKEH_SET(session, VBOKEH_KEY_IS_FLIP, int32_t{-1});
  BOKEH_SET(session, VBOKEH_KEY_SPOT_DETECT_SCALE, wishes.spotZoomRatio);
}

void sendLens(BokehSession& session, const BokehContext& context, const FoundDepth& depth) {
  constexpr int32_t kBirdsAndFlowers = 5;
  const KeloFenxBokehParams& wishes = context.wishes;
  const int32_t scene = wishes.bokehScene;
  BOKEH_SET(session, VBOKEH_KEY_EXPAND_DOF_RATIO, wishes.bokehDofExpand);
  BOKEH_SET(session, VBOKEH_KEY_BIRD_FLOWER, int32_t{scene == kBirdsAndFlowers});
  BOKEH_SET(session, VBOKEH_KEY_DOF_RANGE, wishes.bokehDofRange);
  BOKEH_SET(session, VBOKEH_KEY_DOF_RATIO, wishes.bokehDofRatio);
  BOKEH_SET(session, VBOKEH_KEY_DOF_EXPAND_VALUE, wishes.bokehDofExpandVal);
  BOKEH_SET(session, VBOKEH_KEY_RATIO_CONFIDENCE, wishes.ratioConfidence);
  BOKEH_SET(session, VBOKEH_KEY_RATIO_EXPAND_DEFOCUS, wishes.ratioExpandDefocus);
  BOKEH_SET(session, VBOKEH_KEY_GRADIENT_BG, wishes.gardientBG);
  BOKEH_SET(session, VBOKEH_KEY_GRADIENT_FG, wishes.gardientFG);
  BOKEH_SET(session, VBOKEH_KEY_IS_XDR_GAINMAP, uint8_t{0});
  BOKEH_SET(session, VBOKEH_KEY_BOKEH_NETINIT_ASYNC, uint8_t{0});
  const DumpPlace dumps = dumpPlace();
  FENX_LOG(Debug, "bokehDumpPath: %s", dumps.folder.c_str());
  BOKEH_SET(session, VBOKEH_KEY_DUMP_PATH, dumps.folder);
  FENX_LOG(Debug, "bokehDumpPrefix: %s", dumps.prefix.c_str());
  BOKEH_SET(session, VBOKEH_KEY_DUMP_PREFIX, dumps.prefix);
  const DepthInput input = depthInput(depth);
  BOKEH_SET(session, VBOKEH_KEY_DEPTH_TYPE, input.type);
  // Scenes outside 1 to 5 are sent as 0. Scene 5 goes out twice, as type 5 here and as the flag
  // for birds and flowers above; scene 6 gives 0 in both places.
  BOKEH_SET(session, VBOKEH_KEY_BOKEH_TYPE, scene >= 1 && scene <= kBirdsAndFlowers ? scene : 0);
  BOKEH_SET(session, VBOKEH_KEY_DEPTHBOKEH_TYPE, int32_t{wishes.bokehType == 1});
  (void)session.setInput(VBOKEH_KEY_INPUT_DATA_DepthMask, input.image,
                         "VBokehSetInputData(VBOKEH_KEY_INPUT_DATA_DepthMask)", "ret =");
}

// Sent after preprocess() and before the first rendering. The matte and its box go together, and
// only if the matte has pixels.
void sendRendering(BokehSession& session, const BokehContext& context) {
  BOKEH_SET(session, VBOKEH_KEY_SPAN_HALO_ON_OFF, context.wishes.spanHaloOn);
  BOKEH_SET(session, VBOKEH_KEY_NOISE_ENABLE, context.wishes.noiseEnable);
  BOKEH_SET(session, VBOKEH_KEY_BOKEHRF_ASYNC, int32_t{1});
  if (const PeopleMasks& people = context.people; people.matte.ppu8Plane[0]) {
    BOKEH_SET(session, VBOKEH_KEY_IS_MATTING, int32_t{1});
    BOKEH_SET(session, VBOKEH_KEY_MATTINGBOX, people.matteBox);
    (void)session.setInput(VBOKEH_KEY_INPUT_DATA_Matting, people.matte,
                           "VBokehSetInputData(VBOKEH_KEY_INPUT_DATA_Matting)");
  }
}

// By way of an image of its own, so that a failure halfway leaves the target whole.
Status blur(BokehSession& session, const BokehContext& context, const VImage& source, const VImage& target) {
  // Only the size and format of the source are used here. The pixels come from the input frame
  // that the session was given earlier, which is why source and target may be the same image.
  ImageBuffer blurred;
  KELO_RETURN_IF_ERROR(
      blurred.create(&context.allocator, source.i32Width, source.i32Height, source.u32PixelArrayFormat));
  KELO_RETURN_IF_ERROR(session.process(*blurred));
  return copyImage(*blurred, target, context.fenx.threads);
}

// The same session sees the companion, which may have another size.
Status blurCompanion(BokehSession& session, const BokehContext& context, const FoundDepth& depth, const VImage& source,
                     const VImage& target) {
  // Everything measured in the photo's pixels is sent again at the companion's scale, then the new
  // frame, and then preprocess() runs anew before rendering. For a photo of 480x600 and a
  // companion of 240x300, a focus point of 239, 245 becomes 119, 122.
  fenx::ScopeTrace trace(fenx::kTraceKey, "int Bokeh::processGainmap()");
  const VImageF& photo = context.photo.srcImg;
  const Rescale toCompanion(photo.width, photo.height, source.i32Width, source.i32Height);
  // The session keeps this copy because the library is handed a pointer into it. The context's own
  // rectangles stay at the photo's scale.
  auto& rects = session.keep<decltype(context.faceRects)>(context.faceRects);
  for (VRECT& rect : rects) rect = toCompanion(rect);
  BOKEH_SET(session, VBOKEH_KEY_FOCUS_POINT, toCompanion(depth.focusPoint));
  BOKEH_SET(session, VBOKEH_KEY_FACE_INFO, KeloFenxFaces{&rects[0].left, rects.count, context.faceRolls.begin()});
  if (context.people.matte.ppu8Plane[0])
    BOKEH_SET(session, VBOKEH_KEY_MATTINGBOX, toCompanion(context.people.matteBox));
  KELO_RETURN_IF_ERROR(
      session.setInput(VBOKEH_KEY_INPUT_FRAME_INPUT, source, "VBokehSetParam(VBOKEH_KEY_INPUT_FRAME_INPUT)"));
  KELO_RETURN_IF_ERROR(session.preprocess());
  return blur(session, context, source, target);
}

// Bright spots in shapes of their own only fit a companion as large as the photo.
Status blurCompanionAtPhotoSize(BokehSession& session, const BokehContext& context, const FoundDepth& depth,
                                const VImage& source, const VImage& target) {
  // The enlarged image is kept by the session, whose input frame it becomes. It is also the target
  // of the blur, so the caller's target is first written by the last resize.
  const VImageF& photo = context.photo.srcImg;
  auto& enlarged = session.keep<ImageBuffer>();
  KELO_RETURN_IF_ERROR(enlarged.create(&context.allocator, photo.width, photo.height, source.u32PixelArrayFormat));
  KELO_RETURN_IF_ERROR(resizePicture(source, *enlarged));
  KELO_RETURN_IF_ERROR(blurCompanion(session, context, depth, *enlarged, *enlarged));
  return resizePicture(*enlarged, target);
}

// The session is built in the caller's optional, so that it outlives this call even on failure and
// the caller can close it.
Status init(const BokehLibrary& library, const BokehContext& context, const FoundDepth& depth,
            std::optional<BokehSession>& session) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int Bokeh::init(BokehSymbol *)");
  session.emplace(library);
  if (!*session) return Cause::kFailed;
  // The frame goes first, before the settings, and its refusal ends the attempt.
  KELO_RETURN_IF_ERROR(session->setInput(VBOKEH_KEY_INPUT_FRAME_INPUT, VImageF2VImage(context.photo.srcImg)));
  sendScene(*session, context, depth);
  sendLens(*session, context, depth);
  return session->preprocess();
}

Status process(BokehSession& session, const BokehContext& context, const FoundDepth& depth) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int Bokeh::process()");
  const VImage photo = VImageF2VImage(context.photo.srcImg);  // which is changed in place
  sendRendering(session, context);
  (void)session.setInput(VBOKEH_KEY_INPUT_FRAME_INPUT, photo, "VBokehSetInputData(VBOKEH_KEY_INPUT_FRAME_INPUT)");
  KELO_RETURN_IF_ERROR(blur(session, context, photo, photo));

  // From here on the photo is already blurred, and a failure of the companion doesn't undo that.
  if (!context.hasCompanion()) return {};
  // Both conditions are needed: a spot shape above 0 has no effect on the route if bokehType isn't
  // 0.
  const bool hasShapes = context.wishes.spotTemplet.spotShape > 0 && context.wishes.bokehType == 0;
  const auto blurSecond = hasShapes ? blurCompanionAtPhotoSize : blurCompanion;
  const Status status = blurSecond(session, context, depth, VImageF2VImage(context.photo.companionIn),
                                   VImageF2VImage(context.photo.companionOut));
  return unlessForMemory(statusOf(status, "processGainmap"));  // else the photo's own blur is what counts
}

}  // namespace

Status blurBackground(const BokehLibrary& library, const BokehContext& context, const FoundDepth& depth) {
  std::optional<BokehSession> session;
  Status status = init(library, context, depth, session);
  if (status.ok()) status = process(*session, context, depth);
  fenx::ScopeTrace trace(fenx::kTraceKey, "int Bokeh::deinit()");
  // Closed by hand, also after a failure, so that the closing falls within the trace. Left to the
  // end of the function, the session would outlive the trace, which is declared after it.
  session.reset();
  return status;
}

}  // namespace kelo
