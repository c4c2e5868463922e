/*
 * Draws four masks on a standard face once and lays them over each real face. The draw functions
 * paint in the coordinates of the standard outline, and meshPoints chooses the anchors that carry
 * a drawing from there to a face. createStereoMasks finds those anchors on the face, scales them
 * into a small raster over its rectangle and fills one mask for each template. All but the model's
 * light are then cut down to the skin.
 */
#include "engines/face_beauty/stereo/stereo_masks.h"

#include <algorithm>
#include <vector>

#include "engines/face_beauty/common/beauty_log.h"
#include "face_model/face_template.h"
#include "face_model/facial_features.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Every mask has this width whatever the size of the face, and its height follows the shape of the
// rectangle.
constexpr int kMaskWidth = 240;

Path bridge(std::initializer_list<float> widths) {
  return stroke(smoothCurve({{200, 182}, {200, 220}, {200, 264}}, false), widths);
}

// The values are luma to aim for, not weights: skin of 150 is pulled down beside the nose, towards
// 115, and up on the bridge, towards 215.
void drawModelLight(Plane canvas) {
  fillPlane(canvas, 135);
  fillBoth(canvas, stroke(smoothCurve({{180, 192}, {184, 222}, {178, 252}}, false), {10, 10, 10}), 115);
  fill(canvas, bridge({10, 17, 23}), 215);
  feather(canvas, 8);
}

void drawModelRegion(Plane canvas) { fillSoftEllipse(canvas, {200, 218}, {0, 68}, 43, 154); }

// Along both sides of the nose, and from there ever weaker under the brows and beside the mouth.
void drawShadow(Plane canvas) {
  // The wide, faint stroke is feathered before the stronger one is drawn, and then once more along
  // with it, so it ends up softer.
  const Path reach = {{124, 186}, {146, 178}, {168, 183}, {182, 197}, {187, 212}, {185, 234}, {178, 258}, {173, 289}};
  fillBoth(canvas, stroke(smoothCurve(reach, false), {6, 12, 14, 14, 14, 14, 14, 6}), 26);
  feather(canvas, 11);
  const Path side = {{166, 186}, {180, 192}, {187, 210}, {185, 232}, {178, 254}};
  fillBoth(canvas, stroke(smoothCurve(side, false), {8, 16, 11, 11, 14}), 52);
  feather(canvas, 7);
}

void drawHighlight(Plane canvas) {
  fill(canvas, stroke({{200, 149}, {200, 190}}, {6, 8}), 30);  // between the brows
  // The strongest light, yet 78 of 255 moves a pixel by less than a third even at full strength.
  fill(canvas, bridge({6, 11, 15}), 78);
  fillBoth(canvas, stroke(smoothCurve({{122, 192}, {146, 186}, {166, 190}}, false), {2, 6, 2}), 50);   // over the eyes
  fillBoth(canvas, stroke(smoothCurve({{107, 236}, {136, 244}, {160, 238}}, false), {8, 20, 8}), 60);  // the cheeks
  fill(canvas, ellipse({200, 296}, {10, 0}, 4), 57);
  fill(canvas, ellipse({200, 350}, {20, 0}, 12), 57);
  feather(canvas, 8);
}

// The whole face and, where it is known, the ridge of the nose: on a turned face it doesn't lie midway between the
// nose's sides.
std::vector<Pixel> meshPoints(OutlinePoints landmarks) {
  const FullOutline full = fullOutline(landmarks);
  std::vector<Pixel> points(full.landmarks.begin(), full.landmarks.end());
  points.insert(points.end(), full.forehead.begin(), full.forehead.end());
  // A short outline has no entries for the root and the tip, so reading them would run past its
  // end.
  if (landmarks.size() < kFacePoints) return points;
  constexpr int kParts = 4;
  const Pixel root = landmarks[kNoseRoot], tip = landmarks[kNoseTip];
  // Gives the root and the points at a quarter, a half and three quarters of the way: from 100 to
  // 160 that is 100, 115, 130 and 145.
  for (int i = 0; i < kParts; ++i)
    points.push_back({root.x + i * (tip.x - root.x) / kParts, root.y + i * (tip.y - root.y) / kParts});
  return points;
}

using StereoTemplates = std::array<FaceTemplate, kStereoMasks>;

StereoTemplates drawnOn(OutlinePoints landmarks) {
  const TemplateDesign design = {.face = landmarks, .anchors = meshPoints};
  // The order must match the mask indices, by which createStereoMasks and the shading pick them.
  return {FaceTemplate(design, drawModelLight), FaceTemplate(design, drawModelRegion), FaceTemplate(design, drawShadow),
          FaceTemplate(design, drawHighlight)};
}

// Each set is drawn at its first use and then shared by all calls. Initialising a static local is
// thread-safe, and the sets are const afterwards.
const StereoTemplates& templatesFor(const Face& face) {
  if (face.hasIrises()) {
    static const StereoTemplates withRidge = drawnOn(kStandardOutline);
    return withRidge;
  }
  static const StereoTemplates withoutRidge = drawnOn(OutlinePoints(kStandardOutline).first(kShortOutline));
  return withoutRidge;
}

}  // namespace

Status createStereoMasks(void* pool, Threads threads, const Face& face, const VRECT& rect, ConstPlane skin,
                         const VImage& frame, StereoMasks& masks) {
  KELO_TIME_STAGE(beautyLog, "FacialStereoPyramid_VGetFacialMask_MultiThread");
  const StereoTemplates& templates = templatesFor(face);
  const int width = widthOf(rect);
  // The product is taken in 64 bits so that it can't overflow. A rectangle 480 wide halves
  // everything: 100 pixels become 50. The width must not be 0.
  const auto scaled = [=](int64_t length) { return static_cast<int>(length * kMaskWidth / width); };
  const int height = std::max(scaled(heightOf(rect)), 1);
  // One set of points does for all four templates, since they share design and anchors.
  std::vector<Pixel> places = templates[0].pointsOn(face.outline());
  for (Pixel& point : places) point = {scaled(point.x - rect.left), scaled(point.y - rect.top)};

  OwnedBlock onSkin;
  KELO_RETURN_IF_ERROR(onSkin.create(pool, kMaskWidth, height));
  // The skin mask covers the whole frame, so the frame's size and the rectangle's corner are given
  // at the masks' scale as well.
  copyWeights(skin, {scaled(rect.left), scaled(rect.top), kMaskWidth, scaled(frame.i32Width), scaled(frame.i32Height)},
              plane(*onSkin));
  // Each index writes its own mask and only reads the places and the skin, so the four can run
  // side by side.
  return parallelFor(threads, kStereoMasks, [&](int i) {
    static constinit StageTotal totals[kStereoMasks] = {
        StageTotal("FacialStereoPyramid_VGetModelMask"), StageTotal("FacialStereoPyramid_VGetRegionMask"),
        StageTotal("FacialStereoPyramid_VGetSTempl"), StageTotal("FacialStereoPyramid_VGetLTempl")};
    const StageTimer timer(beautyLog, totals[i]);
    KELO_RETURN_IF_ERROR(masks[i].create(pool, kMaskWidth, height));
    const Plane mask = plane(*masks[i]);
    KELO_RETURN_IF_ERROR(templates[i].layInto(pool, places, mask));
    // The model's light stays whole, because a 0 in it would mean black as a target. The region
    // mask already keeps it to the skin.
    if (i != kModelLight) intersect(mask, plane(*onSkin));
    return Status();
  });
}

}  // namespace kelo
