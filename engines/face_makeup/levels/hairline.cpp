/*
 * Walks up the forehead on the mask of skin until the skin ends, counting in units of the distance
 * between brows and nose that hairlineScale lays out, and falls back to kUsualHairline wherever
 * the mask gives no answer.
 */
#include "engines/face_makeup/levels/hairline.h"

namespace kelo {

HairlineScale hairlineScale(OutlinePoints landmarks, const Upright& fromCorner) {
  const auto at = [&](int landmark) { return placeOf(landmarks[landmark]); };
  const PointF brow = at(kBrowTops[0]), middle = (at(kInnerBrows[0]) + at(kInnerBrows[1])) * 0.5f;
  return {.brows = fromCorner.inPicture({fromCorner(middle).x, fromCorner(brow).y}),
          .unit = fromCorner.up() * std::abs(fromCorner(brow - at(kNoseBase[0])).y)};
}

float hairlineOf(const Mask& skin, const VImage& image, OutlinePoints landmarks) {
  constexpr float kLowest = 0.55f, kHighest = 1.3f;  // a bald head goes on
  constexpr int kOther = 128;                        // from the value on skin
  if (!skin) return kUsualHairline;
  const HairlineScale forehead = hairlineScale(landmarks, Upright::fromCorner(landmarks));
  const ConstPlane& mask = skin.samples;
  const PointF scale = {static_cast<float>(mask.width) / static_cast<float>(image.i32Width),
                        static_cast<float>(mask.height) / static_cast<float>(image.i32Height)};
  // One sample of the mask per step along the longer axis: a unit 50 samples long gives steps of
  // 0.02. The 1 keeps the divisor away from 0.
  const float step = 1 / std::max({std::abs(forehead.unit.x * scale.x), std::abs(forehead.unit.y * scale.y), 1.0f});
  float height = kLowest;
  for (; height < kHighest; height += step) {
    const PointF place = forehead.at(height);
    const float x = place.x * scale.x, y = place.y * scale.y;
    if (x < 0 || y < 0 || x >= static_cast<float>(mask.width) || y >= static_cast<float>(mask.height))
      return kUsualHairline;
    if (std::abs(mask.row(static_cast<int>(y))[static_cast<int>(x)] - skin.subject) >= kOther) break;
  }
  // A walk that breaks off at its first sample has met no skin and tells nothing; the last step
  // may overshoot kHighest.
  return height > kLowest ? std::min(height, kHighest) : kUsualHairline;
}

}  // namespace kelo
