/*
 * Evens out the lip colour of an artwork that has four bytes a pixel, alpha last. One colour is
 * picked from the lower lip, a soft mask is made from the anchors, and pixels weaker than the mask
 * asks for are raised towards that colour.
 */
#include "engines/face_makeup/lipstick.h"

#include <algorithm>

#include "imagelib/base/plane.h"

namespace kelo {

std::array<uint8_t, 4> lipColor(const VImage& artwork, const AnchorPoints& anchors) {
  const Pixel inner = anchors[LipAnchor::kGapBottom], outer = anchors[LipAnchor::kBottom];
  // A quarter of the way from the gap to the lower edge: 100 and 120 give 105. Clamped, since
  // anchors may lie beside the artwork.
  const int x = std::clamp((3 * inner.x + outer.x) / 4, 0, artwork.i32Width - 1);
  const int y = std::clamp((3 * inner.y + outer.y) / 4, 0, artwork.i32Height - 1);
  const uint8_t* pixel = plane(artwork).row(y) + 4 * x;
  return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

Path betweenLips(const AnchorPoints& anchors) {
  Path edge;
  for (const uint32_t point : kMouthGap) edge.push_back(placeOf(anchors[point]));
  return edge;
}

void spreadLipstick(const VImage& artwork, const AnchorPoints& anchors) {
  // Of each point of the outer edge, the nearest ones of the inner edge.
  using A = LipAnchor;
  constexpr std::pair<int, int> kInner[] = {
      {A::kGapTopLeft, A::kGapBottomLeft},      {A::kGapTopLeft, A::kGapTopLeft},
      {A::kGapTopLeft, A::kGapTopLeft},         {A::kGapTop, A::kGapTop},
      {A::kGapTopRight, A::kGapTopRight},       {A::kGapTopRight, A::kGapTopRight},
      {A::kGapTopRight, A::kGapBottomRight},    {A::kGapBottomRight, A::kGapBottomRight},
      {A::kGapBottomRight, A::kGapBottomRight}, {A::kGapBottom, A::kGapBottom},
      {A::kGapBottomLeft, A::kGapBottomLeft},   {A::kGapBottomLeft, A::kGapBottomLeft}};
  constexpr float kInwards = 0.25f;  // where the colour has its full strength whatever the edge looks like
  Path edge;
  for (int i = 0; i < 12; ++i) {
    // Where both indices are equal this is the point itself; at the corners of the mouth it is the
    // middle between two points.
    const PointF inner = (placeOf(anchors[kInner[i].first]) + placeOf(anchors[kInner[i].second])) * 0.5f;
    edge.push_back(placeOf(anchors[i]) * (1 - kInwards) + inner * kInwards);
  }
  std::vector<uint8_t> samples(size_t{1} * artwork.i32Width * artwork.i32Height);
  const Plane lips = {samples.data(), artwork.i32Width, artwork.i32Height, artwork.i32Width};
  fill(lips, smoothCurve(edge));
  const float thickness = length(placeOf(anchors[LipAnchor::kBottom]) - placeOf(anchors[LipAnchor::kGapBottom]));
  // The soft edge grows with the lower lip: a thickness of 30 gives 5, and very thin lips still
  // get 1.
  feather(lips, std::max(static_cast<int>(thickness / 6), 1));

  // Copied before the loop, which may change the very pixel it comes from.
  const std::array<uint8_t, 4> color = lipColor(artwork, anchors);
  for (int y = 0; y < lips.height; ++y) {
    uint8_t* pixel = plane(artwork).row(y);
    for (int x = 0; x < lips.width; ++x, pixel += 4) {
      const int drawn = pixel[3], wanted = color[3] * (255 - lips.row(y)[x]) / 255;
      // Alpha is only ever raised. Past this line wanted is at least 1, so the division below is
      // sound; with 100 drawn and 200 wanted, old and new colour count half each.
      if (wanted <= drawn) continue;
      for (int i = 0; i < 3; ++i)
        pixel[i] = static_cast<uint8_t>((pixel[i] * drawn + color[i] * (wanted - drawn)) / wanted);
      pixel[3] = static_cast<uint8_t>(wanted);
    }
  }
}

}  // namespace kelo
