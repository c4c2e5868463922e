#pragma once

#include "imagelib/filters/box_sums.h"

namespace kelo {

// The mean around each sample, up to `radius` away, in which each counts as much as weightOf(its mask's value) says,
// rounded; where nothing counts, the sample itself.
template <class WeightOf>
Status meanUnder(void* pool, ConstPlane mask, ConstPlane source, int radius, Plane means, const char* tag,
                 WeightOf weightOf) {
  BoxSums<uint32_t> weights(pool, source.width, source.height, radius, Border::kNothing, tag);
  BoxSums<uint32_t> products(pool, source.width, source.height, radius, Border::kNothing, tag);
  if (!weights || !products) return Cause::kNoMemory;
  const auto weightsOf = [&](int y) {
    return [=, covered = mask.row(y)](int x) -> uint32_t { return weightOf(covered[x]); };
  };
  const auto productsOf = [&](int y) {
    return [=, covered = mask.row(y), in = source.row(y)](int x) -> uint32_t { return weightOf(covered[x]) * in[x]; };
  };
  for (int y = 0; y < source.height; ++y) {
    const uint32_t *weight = weights.at(y, weightsOf), *product = products.at(y, productsOf);
    const uint8_t* in = source.row(y);
    uint8_t* out = means.row(y);
    for (int x = 0; x < source.width; ++x)
      out[x] = weight[x] ? static_cast<uint8_t>((product[x] + weight[x] / 2) / weight[x]) : in[x];
  }
  return {};
}

}  // namespace kelo
