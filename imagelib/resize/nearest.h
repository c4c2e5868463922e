// Nearest-neighbour resampling: whole pixels are picked by an index for each column and a row for each row.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/cv_memory.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/plane.h"
#include "imagelib/resize/taps.h"

namespace kelo {

struct BytePair {  // a chroma pair of NV12 and NV21
  uint8_t first, second;
};
struct BytePixel {  // BGR and RGB
  uint8_t channels[3];
};
struct WordPair {  // a chroma pair of P010
  uint16_t first, second;
};

template <class Element, class Index>
void gather(const Element* source, Element* target, const Index* indices, int count) {
  for (int i = 0; i < count; ++i) target[i] = source[indices[i]];
}

// The planes below hold pixels of any size: their widths count pixels, but their pitches bytes, since rows of 3-byte
// pixels needn't start a whole pixel apart.

// Plane `index` of an image, whose size is the image's >> shift.
inline Plane pixelPlane(const VImage& image, int index, int shift) {
  return {image.ppu8Plane[index], image.i32Width >> shift, image.i32Height >> shift, image.pi32Pitch[index]};
}

// Rows [firstRow, endRow) of the target; rowOf(y) names the source row of a target row. A row that repeats its source
// row is copied from the one above.
template <class Element, class Index, class RowOf>
void pickRows(ConstPlane source, Plane target, const Index* columns, int firstRow, int endRow, RowOf&& rowOf) {
  int filledFrom = -1;
  for (int y = firstRow; y < endRow; ++y) {
    auto* out = reinterpret_cast<Element*>(target.row(y));
    const int row = rowOf(y);
    if (row == filledFrom)
      std::copy_n(reinterpret_cast<const Element*>(target.row(y - 1)), target.width, out);
    else
      gather(reinterpret_cast<const Element*>(source.row(row)), out, columns, target.width);
    filledFrom = row;
  }
}

// Each target pixel takes the source pixel next to its centre. Has all memory from the start, as BilinearResize.
template <class Element>
class NearestPicker {
 public:
  NearestPicker(void* manager, ConstPlane source, Plane target)
      : source_(source), target_(target), columns_(cvBuffer<uint16_t>(manager, target.width, "pickNearest")) {
    if (!columns_) return;
    const CentreAxis across(source.width, target.width);
    for (int x = 0; x < target.width; ++x) columns_[x] = static_cast<uint16_t>(across.nearest(x));
  }
  explicit operator bool() const { return static_cast<bool>(columns_); }

  // Rows [firstRow, endRow) of the target.
  void fill(int firstRow, int endRow) const {
    const CentreAxis down(source_.height, target_.height);
    pickRows<Element>(source_, target_, columns_.get(), firstRow, endRow, [&](int y) { return down.nearest(y); });
  }

 private:
  ConstPlane source_;
  Plane target_;
  CvBuffer<uint16_t> columns_;
};

template <class Element>
Status pickNearest(void* manager, ConstPlane source, Plane target, int firstRow, int endRow) {
  const NearestPicker<Element> picker(manager, source, target);
  if (!picker) return cvAllocationFailure();
  picker.fill(firstRow, endRow);
  return {};
}

// Source pixels a target pixel.
struct Scale {
  float x, y;
  Scale(ConstPlane source, ConstPlane target)
      : x(static_cast<float>(source.width) / static_cast<float>(target.width)),
        y(static_cast<float>(source.height) / static_cast<float>(target.height)) {}
};

// The first pixels of both planes lie on each other, and each target pixel takes the source pixel that it starts in.
inline int pickedFrom(int position, float step, int count) {
  return std::min(static_cast<int>(static_cast<float>(position) * step), count - 1);
}

// Has all memory from the start, so that an image of several planes is resized as a whole or not at all.
template <class Element>
class CornerPicker {
 public:
  CornerPicker(ConstPlane source, Plane target, Scale scale)
      : source_(source),
        target_(target),
        scale_(scale),
        isEmpty_(target.width < 1 || target.height < 1 || source.width < 1 || source.height < 1) {
    if (isEmpty_) return;
    columns_ = OwnedBuffer<int32_t>(nullptr, target.width, "pickFromCorner");
    for (int x = 0; columns_ && x < target.width; ++x) columns_[x] = pickedFrom(x, scale.x, source.width);
  }

  Status status() const {
    if (isEmpty_) return {};
    if (!source_.data || !target_.data) return Cause::kMissing;
    return columns_ ? Status() : imageLog.allocationFailure(target_.width);
  }
  void pick() const {
    if (isEmpty_) return;
    pickRows<Element>(source_, target_, columns_.get(), 0, target_.height,
                      [&](int y) { return pickedFrom(y, scale_.y, source_.height); });
  }

 private:
  ConstPlane source_;
  Plane target_;
  Scale scale_;
  bool isEmpty_;
  OwnedBuffer<int32_t> columns_;
};

// All of them, or none when memory runs out.
template <class... Elements>
Status pickAll(const CornerPicker<Elements>&... pickers) {
  Status status;
  ((status = status.ok() ? pickers.status() : status), ...);
  if (status.ok()) (pickers.pick(), ...);
  return status;
}

// The rows that a CornerPicker makes of a mask, one after the other.
class PickedRows {
 public:
  PickedRows(ConstPlane mask, ConstPlane target) : mask_(mask), scale_(mask, target), columns_(target.width) {
    line_.resize(columns_.size());
    for (int x = 0; x < target.width; ++x) columns_[x] = pickedFrom(x, scale_.x, mask.width);
  }
  // Stays until the next call.
  const uint8_t* row(int y) {
    const int from = pickedFrom(y, scale_.y, mask_.height);
    if (from != picked_) gather(mask_.row(from), line_.data(), columns_.data(), static_cast<int>(columns_.size()));
    picked_ = from;
    return line_.data();
  }

 private:
  const ConstPlane mask_;
  const Scale scale_;
  std::vector<int32_t> columns_;
  std::vector<uint8_t> line_;
  int picked_ = -1;
};

}  // namespace kelo
