#include "engines/face_shape/band_solver.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace kelo {
namespace {

// What is smaller doesn't change any solution, but processors are slow with the smallest numbers.
constexpr double kSmallest = 1e-30;

}  // namespace

BandSolver::BandSolver(int size, int width)
    : size_(size), stride_((width / kLanes + 1) * kLanes), entries_(static_cast<size_t>(size + stride_) * stride_) {}

bool BandSolver::factorize() {
  std::vector<double> copy(static_cast<size_t>(stride_ + kLanes));  // of a column, with zeros behind it
  for (int index = 0; index < size_; ++index) {
    double* const pivot = column(index);
    if (!(pivot[0] > 0)) return false;
    for (int i = 1; i < stride_; ++i) copy[i] = std::abs(pivot[i]) < kSmallest ? 0 : pivot[i];
    const double scale = 1 / pivot[0];
    for (int i = 1; i < stride_; ++i) pivot[i] = copy[i] * scale;
    for (int below = 1; below < stride_; ++below) {
      const double factor = pivot[below];
      if (factor == 0) continue;
      double* __restrict later = column(index + below);
      const double* __restrict rest = &copy[below];
      for (int i = 0; i < stride_ - below; i += kLanes)
        for (int lane = 0; lane < kLanes; ++lane) later[i + lane] -= factor * rest[i + lane];
    }
  }
  return true;
}

void BandSolver::solve(double* values) const {
  std::vector<double> padded(static_cast<size_t>(size_ + stride_));
  std::copy_n(values, size_, padded.begin());
  for (int index = 0; index < size_; ++index) {
    const double* __restrict factors = column(index);
    double* __restrict right = &padded[static_cast<size_t>(index)];
    const double value = right[0];
    for (int i = 1; i < stride_; ++i) right[i] -= factors[i] * value;
  }
  for (int index = size_ - 1; index >= 0; --index) {
    const double* const factors = column(index);
    double* const right = &padded[static_cast<size_t>(index)];
    const double own = right[0] / factors[0];
    right[0] = 0;  // so that it takes no part in the sum
    std::array<double, kLanes> sums = {};
    for (int i = 0; i < stride_; i += kLanes)
      for (int lane = 0; lane < kLanes; ++lane) sums[lane] += factors[i + lane] * right[i + lane];
    right[0] = own - std::accumulate(sums.begin(), sums.end(), 0.0);
  }
  std::copy_n(padded.begin(), size_, values);
}

}  // namespace kelo
