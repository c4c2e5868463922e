/*
 * Holds floats together with an FMT_NHWC tensor made from their address, and copies the floats of
 * a tensor back into a vector.
 */
#pragma once

#include <utility>
#include <vector>

#include "ruva/vtensor.h"

namespace kelo::testing {

// Of floats, all with one value or with those given.
class FloatTensor {
 public:
  FloatTensor(int n, int c, int h, int w, float value)
      : FloatTensor(n, c, h, w, std::vector<float>(static_cast<size_t>(n * c * h * w), value)) {}
  FloatTensor(int n, int c, int h, int w, std::vector<float> values)
      : values_(std::move(values)), tensor_(values_.data(), FMT_NHWC, n, c, h, w) {}
  FloatTensor(const FloatTensor&) = delete;

  _vtensor_* get() { return &tensor_; }

 private:
  // Has to stand before tensor_: members are initialised in this order, and tensor_ needs
  // values_.data().
  std::vector<float> values_;
  _vtensor_ tensor_;
};

inline std::vector<float> floatsOf(_vtensor_& tensor) {
  const float* const values = tensor.f32(FMT_NHWC);
  return {values, values + tensor.count()};
}

}  // namespace kelo::testing
