/*
 * Turns the size of the faces in a frame into a correction strength. Each face with an outline is
 * measured by shareOfFrame(), and the middle between the extremes is looked up on a curve of two
 * parabolas.
 */
#include "engines/skin_color/common/face_size.h"

#include <algorithm>

#include "face_model/standard_face.h"

namespace kelo {

float shareOfFrame(const Face& face, int width, int height) {
  const OutlinePoints contour = face.outline().first(kContour.end);
  const auto [left, right] = std::ranges::minmax(contour, {}, &Pixel::x);
  const auto [top, bottom] = std::ranges::minmax(contour, {}, &Pixel::y);
  // Both ends are brought inside the frame before subtracting, so a face wholly outside has no
  // extent. From 100 to 2100 in 1000 pixels counts as 899.
  const auto inside = [](int from, int to, int size) {
    return static_cast<float>(std::clamp(to, 0, size - 1) - std::clamp(from, 0, size - 1));
  };
  const float area = inside(left.x, right.x, width) * inside(top.y, bottom.y, height);
  return std::clamp(area / (static_cast<float>(width) * static_cast<float>(height)), 0.0f, 1.0f);
}

float strengthByFaceSize(int width, int height, Faces faces, const FaceProportionCurve& curve) {
  if (width < 1 || height < 1) return 1;
  // Reversed extremes, so that the first face replaces both; a single face then counts with its
  // own share.
  float smallest = 1, largest = 0;
  bool any = false;
  for (const Face& face : faces) {
    if (!face.hasOutline()) continue;
    any = true;
    const float share = shareOfFrame(face, width, height);
    smallest = std::min(smallest, share);
    largest = std::max(largest, share);
  }
  const float share = (smallest + largest) / 2;
  if (!any || share > curve.large) return 1;
  if (share <= curve.small) return curve.atSmall;
  // Both parabolas reach atMiddle where they meet, since the way is 1 there. For
  // kSkinColorProportion, a share of 0.0029 is half the way up and gives 0.45 * 0.25 = 0.1125.
  if (share <= curve.middle) {
    const float way = (share - curve.small) / (curve.middle - curve.small);
    return curve.atSmall + (curve.atMiddle - curve.atSmall) * way * way;
  }
  const float way = (curve.large - share) / (curve.large - curve.middle);
  return curve.atLarge + (curve.atMiddle - curve.atLarge) * way * way;
}

}  // namespace kelo
