/*
 * Measures the luma of a face's skin and turns it into three shares. Clearness comes from the
 * darkest pixels within the face's outline, shadow from four spots beside the nose, and highlight
 * from the nose's ridge and tip against its upper sides. The shares start at 1 or at the photo's
 * clearness, and an early return leaves those not yet reached at their start.
 */
#include "engines/face_beauty/stereo/light_on_face.h"

#include <cmath>

#include "engines/face_beauty/common/beauty_log.h"
#include "face_model/skin_luma.h"
#include "imagelib/base/histogram.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

PointF at(const Face& face, int i) { return placeOf(face.points[i]); }
PointF middle(PointF a, PointF b) { return (a + b) * 0.5f; }

bool areEyesOpen(const Face& face) {
  // Comparing squares spares a root: an eye 40 wide counts as open when its height is above the
  // root of 112, about 10.6.
  constexpr float kOpen = 0.07f;  // of squared lengths
  const auto isOpen = [&](int eye) {
    const float height = length(at(face, kUpperLids[eye]) - at(face, kLowerLids[eye]));
    const float width = length(at(face, kOuterEyeCorners[eye]) - at(face, kInnerEyeCorners[eye]));
    return height * height > kOpen * width * width;
  };
  return isOpen(0) && isOpen(1);
}

// Pupils, brows and nostrils are dark in a clear view.
float clearnessOf(const SkinLuma& skin, const Face& face, float ofPhoto) {
  KELO_TIME_STAGE(beautyLog, "FacialStereoPyramid_UpdateClarityZoom");
  constexpr int kGrid = 400, kDarkest = 200;  // one in so many pixels
  Histogram lumas;
  skin.forSkin(boxOf(face.outline()), kGrid, [&](uint8_t luma) { lumas.add(luma); });
  // With fewer samples, the darkest one in 200 would not be even a single pixel.
  if (lumas.count() < kDarkest) return ofPhoto;
  const int dark = lumas.fromBelow(1.0 / kDarkest);
  if (dark > 0 && dark < 20 && ofPhoto < 0.5f)
    return std::max(ofPhoto, along({{10, 1}, {20, 0.8f}}, static_cast<float>(dark)));
  // Behind closed lids the pupils can't be seen, so a lack of dark pixels says nothing about the
  // view then.
  if (dark > 60 && areEyesOpen(face))
    return std::min(ofPhoto, along({{65, 1}, {78, 0.45f}, {88, 0}}, static_cast<float>(dark)));
  return ofPhoto;
}

// Between the two sides of the nose at one height.
float evenness(float left, float right) {
  constexpr float kBright = 200;
  // A mean of 0 counts as not measured. Sides of 190 and 90 still give 1, as neither is bright,
  // while 210 and 160 differ by 50 and give 0.8.
  if (left == 0 || right == 0 || std::max(left, right) < kBright) return 1;
  return along({{15, 1}, {50, 0.8f}, {140, 0}}, std::abs(left - right));
}

}  // namespace

LightOnFace lightOnFace(const VImage& image, ConstPlane skinMask, const Face& face, float clearness) {
  KELO_TIME_STAGE(beautyLog, "FacialStereoPyramid_GetSideLightZoom");
  const SkinLuma skin(plane(image), {.samples = skinMask, .subject = 255});
  LightOnFace light = {.clearness = clearnessOf(skin, face, clearness)};

  const auto between = [&](const int(&pair)[2]) { return middle(at(face, pair[0]), at(face, pair[1])); };
  const PointF top = between(kInnerEyeCorners), bottom = between(kNoseBase);
  const PointF axis = bottom - top;
  const float squared = axis.x * axis.x + axis.y * axis.y;
  // Both ends of the axis coincide, and the projection below would divide by 0.
  if (squared == 0) return light;
  // Beside the nose's ridge, a quarter of the way from the point to it.
  const auto beside = [&](int i) {
    const PointF point = at(face, i), from = point - top;
    // The foot of the perpendicular on the axis. With an axis from (0, 0) to (0, 40), the point
    // (8, 10) has its foot at (0, 10), its centre at (6, 10) and a radius of 2.
    const PointF foot = top + axis * ((from.x * axis.x + from.y * axis.y) / squared);
    const PointF centre = point + (foot - point) * 0.25f;
    return skin.meanAround(centre, length(point - centre));
  };
  const float upperLeft = beside(kUpperNose[0]), upperRight = beside(kUpperNose[1]);
  const float lowerLeft = beside(kLowerNose[0]), lowerRight = beside(kLowerNose[1]);
  const float brightest = std::max({upperLeft, upperRight, lowerLeft, lowerRight});
  // The lowest share wins: a brightest spot of 245 limits it to 0.3, however even the sides are.
  light.shadow = std::min({along({{225, 1}, {235, 0.5f}, {245, 0.3f}, {250, 0}}, brightest),
                           evenness(upperLeft, upperRight), evenness(lowerLeft, lowerRight)});

  // Nobody sees a shine on the nose between two glasses.
  if (face.glasses.isAt(0) && face.glasses.isAt(1)) return light;
  const PointF left = middle(at(face, kUpperNose[0]), at(face, kLowerNose[0]));
  const PointF right = middle(at(face, kLowerNose[1]), at(face, kUpperNose[1]));
  const PointF aboveTip = between(kLowerNose), belowTip = between(kNoseWings);
  const float ridge = skin.meanAround(middle(left, right), length(left - right) / 4);
  const float tip = skin.meanAround(middle(aboveTip, belowTip), length(aboveTip - belowTip) / 2);
  const float nose = ridge > 0 && tip > 0 ? std::min(ridge, tip) : ridge;
  const float sides = std::max(upperLeft, upperRight);
  // Without a measure of the sides 255 takes their place, so that the shine can't be above 0.
  const float shine = nose - (sides > 0 ? sides : 255);
  const float dull = along({{203, 1}, {222, 0.4f}, {235, 0}}, nose);
  // A shine of 25 on a nose of 222 has dull at 0.4 and gives 1 - 0.3 * 0.4 = 0.88.
  light.highlight = along({{10, 1}, {25, 1 - 0.3f * dull}, {35, 1 - 0.5f * dull}}, shine);
  light.shadow = std::min(light.shadow, light.highlight);
  return light;
}

}  // namespace kelo
