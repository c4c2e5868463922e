/*
 * Resizes pictures, and turns both pictures and single places. A Turn is a quarter turn followed
 * by mirrors; its call operator applies that to a place and turnPicture to each plane, in the same
 * order, so a pixel lands where its place does.
 */
#include "fenx/bokeh/picture_geometry.h"

#include <algorithm>
#include <utility>

#include "imagelib/resize/cv_resize.h"
#include "imagelib/warp/rotate.h"

namespace kelo {
namespace {

// Reverses whole elements and not bytes. An interleaved chroma pair has to keep its two samples in
// order, or the colours would be exchanged.
template <int kBytes>
void reverse(uint8_t* row, int count) {
  using Element = std::array<uint8_t, kBytes>;
  auto* elements = reinterpret_cast<Element*>(row);
  std::reverse(elements, elements + count);
}

void mirrorRows(const Plane& plane, int elementBytes) {
  for (int y = 0; y < plane.height; ++y) {
    // The plane's width counts bytes: 36 bytes of 4-byte elements are 9 elements.
    const int count = plane.width / elementBytes;
    if (elementBytes == 1) reverse<1>(plane.row(y), count);
    if (elementBytes == 2) reverse<2>(plane.row(y), count);
    if (elementBytes == 4) reverse<4>(plane.row(y), count);
  }
}

void exchangeRows(const Plane& plane) {
  // Stops at half the height, as going on would swap the rows back. Of 5 rows, two pairs change
  // places and row 2 stays.
  for (int y = 0; y < plane.height / 2; ++y)
    std::swap_ranges(plane.row(y), plane.row(y) + plane.width, plane.row(plane.height - 1 - y));
}

VImage grayPlane(const VImage& image, int index) {
  const Plane samples = plane(image, index);
  VImage gray = {.u32PixelArrayFormat = kPixelGray, .i32Width = samples.width, .i32Height = samples.height};
  gray.ppu8Plane[0] = samples.data;
  gray.pi32Pitch[0] = image.pi32Pitch[index];
  return gray;
}

}  // namespace

Status resizePicture(const VImage& source, const VImage& target) {
  if (!hasPixels(source) || !hasPixels(target)) return Cause::kNoPixels;
  if (pixelFormat(source.u32PixelArrayFormat).planes < 3) {
    VImage all = target;
    return cvResizeBilinear(&source, &all, 0, all.i32Height, nullptr);
  }
  // Three separate planes are resized one by one as gray pictures, each from its own size to its
  // own size. An error leaves the planes before it already written.
  for (int i = 0; i < 3; ++i) {
    const VImage from = grayPlane(source, i);
    VImage to = grayPlane(target, i);
    KELO_RETURN_IF_ERROR(cvResizeBilinear(&from, &to, 0, to.i32Height, nullptr));
  }
  return {};
}

Turn Turn::ofGallery(int32_t angle, int32_t mirror) {
  Turn turn;
  if (angle == 90) turn.quarter = 1;
  if (angle == 270) turn.quarter = -1;
  // Half a turn equals both mirrors, and two equal mirrors cancel out. So 180 with mirror 0 leaves
  // only top and bottom exchanged.
  turn.leftRight = (angle == 180) != (mirror == 0 || mirror == 180);
  turn.upDown = (angle == 180) != (mirror == 90 || mirror == 270);
  return turn;
}

// A mirror that a quarter turn has passed stands the other way.
Turn Turn::back() const { return quarter ? Turn{-quarter, upDown, leftRight} : *this; }

// In a picture of 4 x 3, a quarter against the clock takes 0, 0 to 0, 3. The sizes are then
// swapped, since the mirrors act on the turned picture, now 3 x 4: leftRight moves the place on to
// 2, 3.
Pixel Turn::operator()(Pixel point, int32_t width, int32_t height) const {
  if (quarter > 0) point = {point.y, width - 1 - point.x};
  if (quarter < 0) point = {height - 1 - point.y, point.x};
  if (quarter) std::swap(width, height);
  return {leftRight ? width - 1 - point.x : point.x, upDown ? height - 1 - point.y : point.y};
}

Status turnPicture(const VImage& source, const Turn& turn, const VImage& target) {
  const auto [width, height] =
      turn.quarter ? std::pair(source.i32Height, source.i32Width) : std::pair(source.i32Width, source.i32Height);
  if (target.u32PixelArrayFormat != source.u32PixelArrayFormat || target.i32Width != width ||
      target.i32Height != height || !hasPixels(source) || !hasPixels(target))
    return Cause::kMismatch;
  const PixelFormat& format = pixelFormat(source.u32PixelArrayFormat);
  for (int i = 0; i < format.planes; ++i) {
    const ConstPlane from = plane(source, i);
    const Plane to = plane(target, i);
    const int bytes = format.elementBytes(i);
    if (turn.quarter)
      turnPlane({}, from, to, turn.quarter > 0 ? kRotateAntiClockwise : kRotateClockwise, bytes);
    else
      copyPlane(from, to);
    // The mirrors work in place on the target, so they must follow the turn or copy that fills it.
    if (turn.leftRight) mirrorRows(to, bytes);
    if (turn.upDown) exchangeRows(to);
  }
  return {};
}

}  // namespace kelo
