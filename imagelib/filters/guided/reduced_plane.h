// The reduced planes whose windows the guided filters measure.
#pragma once

#include "imagelib/base/owned.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/enlarged_rows.h"
#include "imagelib/filters/guided/methods.h"

namespace kelo {

inline constexpr char kGuidedTag[] = "vozkGuidedfilter";

class ReducedPlane {
 public:
  // Both return false when there is no memory left.
  bool create(const GuidedSetup& setup);
  bool reduce(Threads threads, const ConstPlane& source);  // each sample lies between the four around its centre

  const Plane& plane() const { return plane_; }

 private:
  OwnedBuffer<uint8_t> memory_;
  Plane plane_;
};

// What the windows sum up.
inline auto valuesOf(const Plane& plane) {
  return [&plane](int row) { return [data = plane.row(row)](int x) { return uint32_t{data[x]}; }; };
}
inline auto productsOf(const Plane& a, const Plane& b) {
  return [&a, &b](int row) {
    return [first = a.row(row), second = b.row(row)](int x) { return uint32_t{first[x]} * second[x]; };
  };
}

inline BoxSums<uint32_t> windowsOf(const GuidedSetup& setup) {
  return {nullptr, setup.reducedWidth, setup.reducedHeight, setup.radius, Border::kMirrored, kGuidedTag};
}

inline EnlargedSize enlargedSize(const GuidedSetup& setup) {
  return {setup.reducedWidth, setup.reducedHeight, setup.width, setup.height};
}

}  // namespace kelo
