/*
 * Prepares a skin mask for use as a limit on painting. closeSkin makes the mask two-valued, fills
 * what is enclosed and softens the edges. trustIn compares the mask with the face's contour and
 * gives a factor from 0 to 1, the range that relax expects when it weakens a mask.
 */
#include "engines/face_makeup/skin_ground.h"

#include <algorithm>
#include <span>
#include <vector>

#include "face_model/face_luma.h"
#include "face_model/painter.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/masks/mask_drawing.h"

namespace kelo {

Status closeSkin(void* pool, Plane skin) {
  constexpr uint8_t kHole = 0, kOutside = 1, kSkin = 255;
  const auto replace = [&](auto&& value) {
    for (int y = 0; y < skin.height; ++y) std::transform(skin.row(y), skin.row(y) + skin.width, skin.row(y), value);
  };
  replace([](uint8_t value) { return value < 128 ? kHole : kSkin; });
  // A border pixel that an earlier fill reached is no longer kHole, so no region is filled twice.
  const auto open = [&](int x, int y) {
    return skin.row(y)[x] != kHole || fillRegion(pool, skin, skin, x, y, kHole, kOutside);
  };
  bool isDone = true;
  for (int x = 0; x < skin.width; ++x) isDone = isDone && open(x, 0) && open(x, skin.height - 1);
  for (int y = 0; y < skin.height; ++y) isDone = isDone && open(0, y) && open(skin.width - 1, y);
  if (!isDone) return Cause::kNoMemory;
  replace([](uint8_t value) { return value == kOutside ? uint8_t{0} : kSkin; });
  // The radius grows with the plane: 10 for 640 x 480, and 1 for anything smaller than 128.
  feather(skin, std::max(std::max(skin.width, skin.height) / 64, 1));
  return {};
}

float trustIn(const Mask& skin, const VImage& image, OutlinePoints landmarks) {
  constexpr int kSkin = 128;
  const ConstPlane& mask = skin.samples;
  std::vector<Pixel> contour;
  // The landmarks are in image pixels and the mask may have another size, hence the scaling, in 64
  // bits against overflow.
  for (const auto [x, y] : partOf(landmarks, kContour))
    contour.push_back({static_cast<int32_t>(int64_t{x} * mask.width / image.i32Width),
                       static_cast<int32_t>(int64_t{y} * mask.height / image.i32Height)});
  const VBLK block = {const_cast<uint8_t*>(mask.data), static_cast<int32_t>(mask.pitch), mask.width, mask.height};
  const Histogram values = lumaInside(VBlk2Img(&block), contour);
  // With no pixel inside the contour there is nothing to judge by, and the mask counts in full.
  if (values.count() == 0) return 1;
  const float low = values.shareBelow(kSkin);
  // The subject tells whether low or high values are counted. A share of 0.4 gives 0, one of 0.6
  // gives 1.
  return along({{0.4f, 0}, {0.6f, 1}}, skin.subject == 0 ? low : 1 - low);
}

// Trust 1 keeps the mask and 0 makes it 255 throughout. With 0.5, a value of 55 becomes 255 - (200
// * 128 >> 8) = 155.
void relax(Plane skin, float trust) {
  const auto share = static_cast<int>(256 * trust);
  for (int y = 0; y < skin.height; ++y)
    for (uint8_t& value : std::span(skin.row(y), static_cast<size_t>(skin.width)))
      value = static_cast<uint8_t>(255 - ((255 - value) * share >> 8));
}

}  // namespace kelo
