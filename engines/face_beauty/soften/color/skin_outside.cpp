/*
 * Finds how much of what has the colour of skin lies beside the faces and how saturated it is, and
 * turns both into a factor from 0 to 1. The mask is first brought to a small grid, so counting
 * costs the same at any frame size. Faces are cleared from that grid before the median colour is
 * taken, so it tells of the rest.
 */
#include "engines/face_beauty/soften/color/skin_outside.h"

#include <algorithm>

#include "face_model/face_outline.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/filters/median.h"
#include "imagelib/resize/resize.h"
#include "kelo/color.h"

namespace kelo {
namespace {

constexpr int kGrid = 100;  // places of the mask that are looked at, on each axis

// Clears a face's box, and counts what it held.
int takeOut(OutlinePoints face, const VImage& frame, const Plane& skin) {
  const VRECT box = boxOf(fullOutline(face));
  const auto toGrid = [](int position, int size) {
    // The clamp holds a box that reaches past the frame to the grid. Position 300 of 600 gives
    // place 50.
    return static_cast<int>(std::clamp<int64_t>(int64_t{position} * kGrid / size, 0, kGrid - 1));
  };
  const int left = toGrid(box.left, frame.i32Width), right = toGrid(box.right, frame.i32Width);
  int count = 0;
  for (int y = toGrid(box.top, frame.i32Height); y <= toGrid(box.bottom, frame.i32Height); ++y) {
    uint8_t* row = skin.row(y);
    count += static_cast<int>(std::count_if(row + left, row + right + 1, [](uint8_t weight) { return weight > 0; }));
    // Clearing also keeps places where two faces overlap from being counted twice.
    std::fill(row + left, row + right + 1, uint8_t{0});
  }
  return count;
}

}  // namespace

float zoomForSkinOutside(float share, float saturation) {
  constexpr float kMuch = 0.58f, kColorful = 0.2f;
  if (share <= kMuch || saturation >= kColorful) return 1;
  // A share of 0.76 gives 0.65 and a saturation of 0.16 about 0.717, together 0.466.
  return along({{kMuch, 1}, {0.72f, 0.8f}, {0.8f, 0.5f}, {0.95f, 0}}, share) *
         along({{0.15f, 0.6f}, {0.18f, 0.95f}, {kColorful, 1}}, saturation);
}

Status findZoomForSkinOutside(const VImage& frame, Faces faces, const VBLK& skin, float& zoom) {
  // Set first, so that each early return, failures too, leaves the colour at full strength.
  zoom = 1;
  OwnedBlock grid;
  KELO_RETURN_IF_ERROR(grid.create(nullptr, kGrid, kGrid));
  KELO_RETURN_IF_ERROR(resizeBlock(nullptr, plane(skin), plane(*grid), kResizeBilinear));
  constexpr uint8_t kSkin = 50;
  int total = 0, inFaces = 0;
  for (int y = 0; y < kGrid; ++y)
    total += static_cast<int>(
        std::count_if(plane(*grid).row(y), plane(*grid).row(y) + kGrid, [](uint8_t weight) { return weight > kSkin; }));
  for (const Face& face : faces)
    if (face.hasOutline()) inFaces += takeOut(face.outline(), frame, plane(*grid));
  if (total <= inFaces) return {};
  const std::optional<YuvBytes> median = medianColor(frame, plane(*grid));
  if (!median) return {};

  float b, g, r, hue, saturation, value;
  yuv2bgr(&b, &g, &r, median->y, median->u, median->v);
  bgr2hsv(&hue, &saturation, &value, b, g, r, 0.5f);
  zoom = zoomForSkinOutside(static_cast<float>(total - inFaces) / static_cast<float>(total), saturation);
  return {};
}

}  // namespace kelo
