/*
 * Finds out how far faces reach beyond the frame, builds the larger image that holds them, and
 * moves faces and masks into it. The constructor settles the four margins, and the other methods
 * only read them, so image, faces and mask agree on where the frame lies. Faces that are hardly
 * seen ask for no margin.
 */
#include "engines/face_beauty/frame_margins.h"

#include <algorithm>
#include <utility>

#include "imagelib/base/saturate.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/outline/outline_record.h"

namespace kelo {
namespace {

// How wide a margin is for a face that reaches so far beyond one side of the frame.
int marginFor(int reach, int faceSize) {
  constexpr int kAccuracy = 32;  // to this part of a face's size, an outline may be wrong
  // For a face of 320, a reach of 10 gives no margin and 11 gives 12, the next even number. A
  // negative reach, of a face that ends inside, gives 0.
  return reach > faceSize / kAccuracy ? (reach + 1) & ~1 : 0;
}

// Mirrors what lies in a part of the plane into the rest. Places count samples of so many bytes.
void mirrorAround(const VRECT& part, int bytes, Plane plane) {
  const auto mirrored = [](int at, int from, int to) {
    return from + insideBorder(at - from, to - from, Border::kMirroredTwice);
  };
  const int width = plane.width / bytes;
  // The rows of the part are completed sideways first. The loop after this one copies whole rows,
  // so the corners are filled from margins that already exist.
  for (int y = part.top; y < part.bottom; ++y) {
    uint8_t* row = plane.row(y);
    const auto fill = [&](int begin, int end) {
      for (int x = begin; x < end; ++x)
        std::copy_n(row + mirrored(x, part.left, part.right) * bytes, bytes, row + x * bytes);
    };
    fill(0, part.left);
    fill(part.right, width);
  }
  for (int y = 0; y < plane.height; ++y)
    if (y < part.top || y >= part.bottom)
      std::copy_n(plane.row(mirrored(y, part.top, part.bottom)), plane.width, plane.row(y));
}

}  // namespace

bool FrameMargins::isHardlySeen(const Face& face) const {
  const VRECT box = boxOf(face.outline());
  const auto length = [](double from, double to) { return to - from; };  // places may be anywhere
  const double width = length(std::max(box.left, 0), std::min(box.right, width_));
  const double height = length(std::max(box.top, 0), std::min(box.bottom, height_));
  // Less than two fifths of the box's area is inside: of 100 by 100, 30 visible columns are too
  // few (15000 < 20000), and 40 are enough.
  return std::min(width, height) <= 0 ||
         5 * width * height < 2 * length(box.left, box.right) * length(box.top, box.bottom);
}

FrameMargins::FrameMargins(int frameWidth, int frameHeight, Faces faces) : width_(frameWidth), height_(frameHeight) {
  if (std::min(frameWidth, frameHeight) < 2) return;  // too small to be mirrored, once its sides are even
  for (const Face& face : faces) {
    // Leaving out the hardly seen also keeps boxes with extreme places out of the integer sums
    // below.
    if (!face.hasOutline() || isHardlySeen(face)) continue;
    const VRECT box = boxOf(face.outline());
    // The widest need among the faces wins on each side.
    const auto widen = [size = largerSide(box)](int& margin, int reach) {
      margin = std::max(margin, marginFor(reach, size));
    };
    widen(left_, -box.left);
    widen(top_, -box.top);
    // The right and bottom of a box are its last points, so one at frameWidth - 1 reaches 0
    // beyond.
    widen(right_, box.right + 1 - frameWidth);
    widen(bottom_, box.bottom + 1 - frameHeight);
  }
}

VImage FrameMargins::frameIn(const VImage& wide) const {
  return imagePart(wide, left_, top_, wide.i32Width - left_ - right_, wide.i32Height - top_ - bottom_);
}

Face FrameMargins::moved(Face face) const {
  face.move([this](Pixel place) -> Pixel {
    return {saturate<int32_t>(int64_t{place.x} + left_), saturate<int32_t>(int64_t{place.y} + top_)};
  });
  return face;
}

Face FrameMargins::placed(const Face& face) const {
  const auto even = [](int side) { return std::max(side & ~1, 1); };  // no feature sees a last odd row or column
  const bool isHeld = face.hasOutline() && isHardlySeen(face);
  // A hardly seen face is held to the frame while its places still count from the frame's corner;
  // after the move that border would be elsewhere. Other faces are held only to the wide image.
  return inside(moved(isHeld ? inside(face, width_, height_) : face), even(wideWidth()), even(wideHeight()));
}

Status FrameMargins::widen(void* pool, const VImage& frame, OwnedImage& wide) const {
  KELO_RETURN_IF_ERROR(
      wide.create(pool, frame.i32Width + left_ + right_, frame.i32Height + top_ + bottom_, kPixelNV21));
  // frameIn gives a view of the wide image's own pixels, so the frame is converted straight into
  // its place.
  KELO_RETURN_IF_ERROR(convertImage(frame, frameIn(*wide)));
  // Plane 0 is luma; plane 1 holds chroma pairs, with half the places and two bytes a sample.
  for (int i = 0; i < 2; ++i)
    mirrorAround({left_ >> i, top_ >> i, (left_ + frame.i32Width) >> i, (top_ + frame.i32Height) >> i}, 1 + i,
                 plane(*wide, i));
  return {};
}

Status FrameMargins::widen(void* pool, OwnedBlock& mask) const {
  // Margins made by default have a width of 0, and this return keeps them from the divisions
  // below.
  if (!any()) return {};
  const int width = mask->i32Width, height = mask->i32Height;
  // A margin of 12 beside a frame 320 wide becomes 6 for a mask 160 wide.
  const auto across = [&](int margin) { return static_cast<int>(int64_t{margin} * width / width_); };
  const auto down = [&](int margin) { return static_cast<int>(int64_t{margin} * height / height_); };
  const int left = across(left_), top = down(top_);
  OwnedBlock wide;
  KELO_RETURN_IF_ERROR(wide.create(pool, left + width + across(right_), top + height + down(bottom_)));
  copyPlane<uint8_t>(plane(*mask), plane(*wide).part(left, top, width, height));
  mirrorAround({left, top, left + width, top + height}, 1, plane(*wide));
  // The mask is replaced only once the wide one is complete; after a failure it is as before.
  std::swap(mask, wide);
  return {};
}

}  // namespace kelo
