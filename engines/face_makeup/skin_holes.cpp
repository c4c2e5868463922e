/*
 * Makes a skin mask two-valued, floods its dark parts from the border inwards, and turns whatever
 * the flood didn't reach into skin before softening the edges.
 */
#include "engines/face_makeup/skin_holes.h"

#include <algorithm>

#include "face_model/painter.h"
#include "imagelib/masks/mask_drawing.h"

namespace kelo {

Status closeSkin(void* pool, Plane skin) {
  constexpr uint8_t kHole = 0, kOutside = 1, kSkin = 255;
  const auto replace = [&](auto&& value) {
    for (int y = 0; y < skin.height; ++y) std::transform(skin.row(y), skin.row(y) + skin.width, skin.row(y), value);
  };
  replace([](uint8_t value) { return value < 128 ? kHole : kSkin; });
  const auto open = [&](int x, int y) {
    return skin.row(y)[x] != kHole || fillRegion(pool, skin, skin, x, y, kHole, kOutside);
  };
  bool isDone = true;
  for (int x = 0; x < skin.width; ++x) isDone = isDone && open(x, 0) && open(x, skin.height - 1);
  for (int y = 0; y < skin.height; ++y) isDone = isDone && open(0, y) && open(skin.width - 1, y);
  // After a failed fill the plane still holds the working values 0, 1 and 255, so it is no mask
  // that a caller could use.
  if (!isDone) return Cause::kNoMemory;
  replace([](uint8_t value) { return value == kOutside ? uint8_t{0} : kSkin; });
  feather(skin, std::max(std::max(skin.width, skin.height) / 64, 1));
  return {};
}

}  // namespace kelo
