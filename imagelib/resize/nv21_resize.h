// What the resizes of two-plane 4:2:0 images share.
#pragma once

#include <optional>

#include "imagelib/resize/bilinear.h"
#include "imagelib/resize/exact_ratio.h"
#include "imagelib/resize/nearest.h"

namespace kelo {

// Fills target rows [firstRow, endRow) and their chroma, or nothing when one of the two lacks memory.
template <class Luma, class Chroma>
Status fillBoth(const Luma& luma, const Chroma& chroma, int firstRow, int endRow) {
  if (!luma || !chroma) return cvAllocationFailure();
  luma.fill(firstRow, endRow);
  chroma.fill(firstRow / 2, endRow / 2);
  return {};
}

// Fills target rows [firstRow, endRow) and their chroma when the sizes differ by exactly a half, two or four.
// Nothing when they don't.
inline std::optional<Status> resizeNV21Exactly(void* manager, const VImage& source, const VImage& target, int firstRow,
                                               int endRow) {
  const ConstPlane luma = plane(source, 0), chroma = plane(source, 1);
  const Plane targetLuma = plane(target, 0), targetChroma = plane(target, 1);
  switch (exactRatio(source.i32Width, source.i32Height, target.i32Width, target.i32Height)) {
    case Ratio::kHalf:
      halve<1>(luma, targetLuma, firstRow, endRow);
      halve<2>(chroma, targetChroma, firstRow / 2, endRow / 2);
      return Status();
    case Ratio::kDouble:
      enlargeTwice<1, NestedMeans>(luma, targetLuma, firstRow, endRow);
      enlargeTwice<2, OneRounding>(chroma, targetChroma, firstRow / 2, endRow / 2);
      return Status();
    case Ratio::kFourfold:
      return fillBoth(FourfoldResize<1, RoundedTwice<uint8_t>, uint8_t>(manager, luma, targetLuma),
                      FourfoldResize<2, RoundedTwice<uint8_t>, uint8_t>(manager, chroma, targetChroma), firstRow,
                      endRow);
    default:
      return {};
  }
}

}  // namespace kelo
