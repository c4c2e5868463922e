/*
 * Turns planes and images by a quarter either way or flips them vertically, by transposing or
 * copying views whose rows may run backwards. The exported functions at the end check their
 * arguments and go through one of two turn() helpers, for images or for bare planes. These end in
 * turnPlane(), directly or by way of turnImage(), which takes one plane after the other.
 * turnPlane() splits the rows among threads and hands each band to transpose() or copyPlane().
 * Nothing here works in place.
 */
#include "imagelib/warp/rotate.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "imagelib/base/result.h"
#include "imagelib/warp/transpose.h"

namespace kelo {
namespace {

// The same rows from the last to the first.
template <class T>
PlaneOf<T> upsideDown(const PlaneOf<T>& plane) {
  // No pixel moves: the view starts at the last row and steps back. With 4 rows and a pitch of 10
  // it starts at byte 30, and its row 1 is at byte 20. The plane needs at least one row, or the
  // start would lie before the buffer.
  return {plane.row(plane.height - 1), plane.width, plane.height, -plane.pitch};
}

// The destination's sizes are copies, so they can be exchanged here: for a quarter turn 4 x 2 fits
// 2 x 4, for a flip only 4 x 2. The unit doesn't matter as long as all four use the same.
bool sizesFit(int64_t sourceWidth, int64_t sourceHeight, int64_t width, int64_t height, RotateType type) {
  if (type != kRotateFlipVertical) std::swap(width, height);
  return sourceWidth == width && sourceHeight == height;
}

}  // namespace

void turnPlane(Threads threads, const ConstPlane& source, const Plane& destination, RotateType type, int elementBytes) {
  constexpr int kBlock = 16;  // rows that a transposition moves at once
  // Must come before upsideDown(), which needs a last row.
  if (source.width < 1 || source.height < 1) return;
  // A clockwise turn transposes the source upside down, the other one into a destination upside down.
  const ConstPlane from = type == kRotateAntiClockwise ? source : upsideDown(source);
  // Clockwise, the source's last row is read first and becomes the leftmost column. Anticlockwise,
  // the first row also becomes the leftmost column, but is written from the bottom up.
  const Plane to = type == kRotateAntiClockwise ? upsideDown(destination) : destination;
  // Bands count rows of the view `from`, not of the source. Row y of the view becomes column y of
  // `to`, so separate bands write separate columns. With elements of 2 bytes, rows 16 to 31 fill
  // bytes 32 to 63 of each destination row.
  parallelRows(threads, source.height, kBlock, [&](int first, int end) {
    const ConstPlane rows = from.rows(first, end);
    if (type == kRotateFlipVertical)
      copyPlane(rows, to.rows(first, end));
    else
      transpose(rows, to.part(first * elementBytes, 0, rows.height * elementBytes, to.height), elementBytes);
  });
}

// All checks come before the first plane is turned, so a refused call leaves the destination as it
// was.
Status turnImage(Threads threads, const VImage& source, const VImage& destination, RotateType type) {
  if (destination.u32PixelArrayFormat != source.u32PixelArrayFormat) return Cause::kInvalid;
  if (!sizesFit(source.i32Width, source.i32Height, destination.i32Width, destination.i32Height, type))
    return Cause::kInvalid;
  const PixelFormat& format = pixelFormat(source.u32PixelArrayFormat);
  // A loop of its own: checked together with the turning, a missing second plane would be noticed
  // only after the first was written.
  for (int i = 0; i < format.planes; ++i)
    if (!source.ppu8Plane[i] || !destination.ppu8Plane[i]) return Cause::kInvalid;
  // The size of an element differs between planes: the chroma pairs of NV21 have to move as two
  // bytes, or U and V would be torn apart.
  for (int i = 0; i < format.planes; ++i)
    turnPlane(threads, plane(source, i), plane(destination, i), type, format.elementBytes(i));
  return {};
}

}  // namespace kelo

using namespace kelo;

namespace {

// Only the source's format is looked up in the list. turnImage() then demands the same of the
// destination, so both are covered. A null image gives kInvalidValue here, unlike in
// VRotateImg_opt().
int64_t turn(const VImage* source, const VImage* destination, RotateType type,
             std::initializer_list<uint32_t> formats) {
  if (!source || !destination || std::ranges::find(formats, source->u32PixelArrayFormat) == formats.end())
    return kInvalidValue;
  return resultOf(turnImage({}, *source, *destination, type));
}

// Widths and heights count elements, pitches count bytes.
int64_t turn(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
             uint8_t* destination, int64_t pitch, int64_t width, int64_t height, int64_t elementSize, RotateType type) {
  constexpr int64_t kSizesDiffer = -5;
  if (!sizesFit(sourceWidth, sourceHeight, width, height, type)) return kSizesDiffer;
  // turnPlane() takes widths in bytes: 4 elements of 3 bytes are 12. Heights stay as they are.
  const auto bytes = [&](int64_t elements) { return static_cast<int>(elements * elementSize); };
  // Sizes below 1 that fit each other reach this call too. turnPlane() returns at once for them,
  // and the result is still kOk.
  turnPlane({}, {source, bytes(sourceWidth), static_cast<int>(sourceHeight), sourcePitch},
            {destination, bytes(width), static_cast<int>(height), pitch}, type, static_cast<int>(elementSize));
  return kOk;
}

}  // namespace

// A type too large for int32_t turns negative in the cast and then fails the range check of
// VRotateImg_opt().
int64_t VRotateImg(const VImage* source, VImage* destination, uint32_t type) {
  return VRotateImg_opt(source, destination, static_cast<int32_t>(type));
}

// The order of the checks decides which code a caller sees when several things are wrong: null
// first, then different formats, then the type. A format outside the list, such as NV12, and sizes
// that don't fit come last.
int64_t VRotateImg_opt(const VImage* source, VImage* destination, int32_t type) {
  if (!source || !destination) return kNullArgument;
  if (source->u32PixelArrayFormat != destination->u32PixelArrayFormat) return kFormatMismatch;
  // Has to precede the cast to RotateType below. It relies on kRotateClockwise being the lowest
  // value and kRotateFlipVertical the highest.
  if (type < kRotateClockwise || type > kRotateFlipVertical) return kInvalidValue;
  return turn(source, destination, static_cast<RotateType>(type), {kPixelBGR, kPixelRGB, kPixelNV21, kPixelYV12});
}

// The destination comes first here and in the other functions for a single format family, the
// reverse of VRotateImg().
int64_t VRotClockWise90_BGRorRGBu8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateClockwise, {kPixelBGR, kPixelRGB});
}

int64_t VRotAntiClockWise90_BGRorRGBu8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateAntiClockwise, {kPixelBGR, kPixelRGB});
}

int64_t VFlipV_BGRorRGBu8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateFlipVertical, {kPixelBGR, kPixelRGB});
}

// Both orders of chroma bytes are welcome, since a pair moves whole and its inner order never
// matters.
int64_t VRotClockWise90_NV21orNV12u8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateClockwise, {kPixelNV21, kPixelNV12});
}

int64_t VRotAntiClockWise90_NV21orNV12u8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateAntiClockwise, {kPixelNV21, kPixelNV12});
}

int64_t VFlipV_NV21orNV12u8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateFlipVertical, {kPixelNV21, kPixelNV12});
}

// U and V have planes of their own in this format, so their elements are single bytes.
int64_t VRotClockWise90_YV12u8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateClockwise, {kPixelYV12});
}

int64_t VRotAntiClockWise90_YV12u8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateAntiClockwise, {kPixelYV12});
}

int64_t VFlipV_YV12u8_opt(VImage* destination, const VImage* source) {
  return turn(source, destination, kRotateFlipVertical, {kPixelYV12});
}

// The destination's width must be the source's height and the other way round, otherwise the
// result is -5 and nothing is written.
int64_t VRotate_Clockwise(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                          uint8_t* destination, int64_t destinationPitch, int64_t destinationWidth,
                          int64_t destinationHeight, int64_t elementSize) {
  return turn(source, sourcePitch, sourceWidth, sourceHeight, destination, destinationPitch, destinationWidth,
              destinationHeight, elementSize, kRotateClockwise);
}

int64_t VRotate_antiClockwise(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                              uint8_t* destination, int64_t destinationPitch, int64_t destinationWidth,
                              int64_t destinationHeight, int64_t elementSize) {
  return turn(source, sourcePitch, sourceWidth, sourceHeight, destination, destinationPitch, destinationWidth,
              destinationHeight, elementSize, kRotateAntiClockwise);
}

// Unlike for the quarter turns, the destination has the same width and height as the source.
int64_t VRotate_Flip_UpDown(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                            uint8_t* destination, int64_t destinationPitch, int64_t destinationWidth,
                            int64_t destinationHeight, int64_t elementSize) {
  return turn(source, sourcePitch, sourceWidth, sourceHeight, destination, destinationPitch, destinationWidth,
              destinationHeight, elementSize, kRotateFlipVertical);
}
