/*
 * Measures how far parts of a face's mesh lie from the frame's border and turns that into shares
 * of their moves that are kept. Boxes give the room, the room gives a share, and the share of the
 * outline enters both the shrinking of the head and the weakening of contour and forehead. Mesh
 * and frame are held by reference, so both must outlive the object.
 */
#include "engines/face_shape/near_border.h"

#include <cmath>

namespace kelo {

NearBorder::Box NearBorder::boxOf(PointRange range) const {
  Box box = {points_[range.first], points_[range.first]};
  for (int i = range.first; i < range.end; ++i) {
    const auto [x, y] = points_[i];
    box = {{std::min(box.low.x, x), std::min(box.low.y, y)}, {std::max(box.high.x, x), std::max(box.high.y, y)}};
  }
  return box;
}

// A box that ends 54 pixels from the nearest border of a frame 1080 wide has a room of 0.05, which
// 14 shares make 0.7. Parts that reach over the border get 0, not less.
float NearBorder::room(PointRange part, float shares) const {
  const auto [low, high] = boxOf(part);
  const auto width = static_cast<float>(frame_.width), height = static_cast<float>(frame_.height);
  return shares * std::max(std::min({low.x / width, 1 - high.x / width, low.y / height, 1 - high.y / height}), 0.0f);
}

float NearBorder::shareOf(PointRange part, float shares, double middle, double steepness) const {
  return 0.75f + 0.25f * rising(room(part, shares), middle, steepness);
}

float NearBorder::shareOfOutline() const {
  if (!frame_.isVideo) return shareOf(kContour, 14, 0.1, 6);
  // A face that fills a video's frame has nothing around it that could make up for its moves.
  const Box contour = boxOf(kContour), forehead = boxOf(kForehead);
  // Only what lies inside the frame counts: from -100 to 540 in a width of 1080 is 0.5.
  const auto covered = [](float low, float high, int size) {
    const auto end = static_cast<float>(size);
    return (std::clamp(high, 0.0f, end) - std::clamp(low, 0.0f, end)) / end;
  };
  const float filled =
      covered(std::min(contour.low.x, forehead.low.x), std::max(contour.high.x, forehead.high.x), frame_.width) *
      covered(std::min(contour.low.y, forehead.low.y), std::max(contour.high.y, forehead.high.y), frame_.height);
  return shareOf(kContour, 14, 0.7, 1) * (1 - 0.6f * rising(filled, 0.8, 30));
}

// The second factor reaches 1 once the inner ring is a 14th of the sides away from the border, and
// is 0.8 where it touches.
float NearBorder::shrinking() const { return shareOfOutline() * std::min(0.8f + 0.2f * room(kInnerRing, 14), 1.0f); }

PointF NearBorder::centreOfShrinking(PointF centre) const {
  const auto [low, high] = boxOf(kOuterRing);
  // A head that hangs over the left border by 100 pixels more than over the right one pulls the
  // centre left by at most 80. Equal overhangs cancel out. The 1 in the divisor keeps it above 0
  // in a frame of one pixel.
  const auto towards = [](float place, float first, float last, float end) {
    const float before = std::max(-first, 0.0f), after = std::max(last - end, 0.0f), more = before - after;
    const float share = 0.8f * rising(std::abs(more) / (end + before + after + 1), 0, 50);
    return std::clamp(place - share * more, 0.0f, end);
  };
  return {towards(centre.x, low.x, high.x, static_cast<float>(frame_.width - 1)),
          towards(centre.y, low.y, high.y, static_cast<float>(frame_.height - 1))};
}

// `before` has to be the face after its shrinking, since shrinking() already contains the
// outline's share and would otherwise be weakened twice.
void NearBorder::weaken(const ShapePoints& before, ShapePoints& moved) const {
  const auto keep = [&](PointRange range, float share) {
    for (int i = range.first; i < range.end; ++i) moved[i] = before[i] + (moved[i] - before[i]) * share;
  };
  const float outline = shareOfOutline();
  keep(kContour, outline);
  keep(kForehead, outline);
  for (const PointRange& eye : {kLeftEye, kRightEye})
    keep(eye, frame_.isVideo ? shareOf(eye, 20, 0.6, 5) : shareOf(eye, 20, 0.1, 6));
  keep(kNose, frame_.isVideo ? shareOf(kNose, 20, 0.2, 3) : shareOf(kNose, 20, 0.1, 6));
}

}  // namespace kelo
