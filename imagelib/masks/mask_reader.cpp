/*
 * Writes a mask into a plane that stands for the whole frame, at the plane's own size and with the
 * meaning the caller wants. What lies outside the mask's area is filled first, then the visible
 * part of the area is laid over it: copied when the sizes agree, else fetched row by row from
 * MaskRows.
 */
#include "imagelib/masks/mask_reader.h"

#include <algorithm>
#include <cmath>

#include "imagelib/base/point.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Where an area of the frame lies in the size that is wanted. It may reach beyond the frame.
VRECT scaled(const VRECT& area, int frameWidth, int frameHeight, Plane out) {
  const auto place = [](int at, int frame, int wanted) {
    constexpr double kFar = 1 << 29;
    // Column 100 of a frame of 400 becomes 25 in a width of 100. The clamp comes before the cast,
    // so far edges and the difference of two of them still fit an int.
    return static_cast<int>(std::floor(std::clamp(static_cast<double>(at) * wanted / frame, -kFar, kFar) + 0.5));
  };
  return {place(area.left, frameWidth, out.width), place(area.top, frameHeight, out.height),
          place(area.right, frameWidth, out.width), place(area.bottom, frameHeight, out.height)};
}

// `flip` is 255 to turn the samples around, else 0.
void copyRow(const uint8_t* __restrict in, int count, uint8_t flip, uint8_t* __restrict out) {
  for (int x = 0; x < count; ++x) out[x] = in[x] ^ flip;
}

}  // namespace

void readMask(const Mask& mask, int frameWidth, int frameHeight, uint8_t subject, Plane out) {
  if (!mask || !mask.coversFrame()) fillPlane(out, subject ^ 255);
  if (!mask) return;
  // 0 when both sides name the same value, else 255, which turns 200 into 55.
  const uint8_t flip = mask.subject ^ subject;
  const VRECT area =
      mask.coversFrame() ? VRECT{0, 0, out.width, out.height} : scaled(mask.area, frameWidth, frameHeight, out);
  // Clamping right from left on makes an area wholly outside empty instead of negative: -20 to -5
  // becomes 0 to 0.
  const int left = std::clamp(area.left, 0, out.width), right = std::clamp(area.right, left, out.width);
  const int top = std::clamp(area.top, 0, out.height), bottom = std::clamp(area.bottom, top, out.height);
  if (left == right || top == bottom) return;

  const Plane seen = out.part(left, top, right - left, bottom - top);
  if (mask.samples.width == widthOf(area) && mask.samples.height == heightOf(area)) {
    // An area that starts 5 columns before the plane is read from its column 5 on.
    const ConstPlane samples = mask.samples.part(left - area.left, top - area.top, seen.width, seen.height);
    for (int y = 0; y < seen.height; ++y) copyRow(samples.row(y), seen.width, flip, seen.row(y));
    return;
  }
  MaskRows rows(mask.samples, {.left = left - area.left,
                               .top = top - area.top,
                               .width = seen.width,
                               .frameWidth = widthOf(area),
                               .frameHeight = heightOf(area)});
  for (int y = 0; y < seen.height; ++y) {
    // No row stands for a row of zeros, and 0 ^ flip is flip.
    if (const uint8_t* row = rows.row(y))
      copyRow(row, seen.width, flip, seen.row(y));
    else
      std::fill_n(seen.row(y), seen.width, flip);
  }
}

}  // namespace kelo
