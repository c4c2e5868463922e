#include "engines/face_shape/band_solver.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace kelo {
namespace {

// What is smaller doesn't change any solution, but processors are slow with the smallest numbers.
constexpr double kSmallest = 1e-30;

constexpr int kAtOnce = 4;
constexpr int kVector = 4;  // numbers that the widest processor takes together

// Subtracts columns that lie `step` apart, each times its factor, from another one.
void subtract(const double* __restrict columns, size_t step, const std::array<double, kAtOnce>& factors, int length,
              double* __restrict other) {
  const auto [f0, f1, f2, f3] = factors;
  const double *c1 = columns + step, *c2 = c1 + step, *c3 = c2 + step;
  for (int i = 0; i < length; ++i) other[i] = other[i] - f0 * columns[i] - f1 * c1[i] - f2 * c2[i] - f3 * c3[i];
}

}  // namespace

BandSolver::BandSolver(int size, int width)
    : size_(size), stride_((width / kLanes + 1) * kLanes), entries_(static_cast<size_t>(size + stride_) * stride_) {}

// Several columns at once, so that what they do to the later ones takes one pass. Everything is still subtracted in the
// order of the columns.
bool BandSolver::factorize() {
  const size_t length = static_cast<size_t>(stride_ + kAtOnce + kVector);  // of a column, with zeros behind it
  std::vector<double> copies(kAtOnce * length);
  for (int first = 0; first < size_; first += kAtOnce) {
    const int count = std::min(kAtOnce, size_ - first);
    for (int k = 0; k < count; ++k) {
      double* const pivot = column(first + k);
      for (int before = 0; before < k; ++before) {
        const int step = k - before;
        const double factor = column(first + before)[step];
        const double* const rest = &copies[before * length + step];
        for (int i = 0; i < stride_ - step; ++i) pivot[i] -= factor * rest[i];
      }
      if (!(pivot[0] > 0)) return false;
      double* const copy = &copies[k * length];
      for (int i = 1; i < stride_; ++i) copy[i] = std::abs(pivot[i]) < kSmallest ? 0 : pivot[i];
      const double scale = 1 / pivot[0];
      for (int i = 1; i < stride_; ++i) pivot[i] = copy[i] * scale;
    }
    if (count < kAtOnce) break;
    for (int below = kAtOnce; below < stride_ + kAtOnce - 1; ++below) {
      std::array<double, kAtOnce> factors = {};
      for (int k = std::max(below - stride_ + 1, 0); k < kAtOnce; ++k) factors[k] = column(first + k)[below - k];
      const int left = stride_ + kAtOnce - 1 - below;
      subtract(&copies[below], length - 1, factors, (left / kVector + 1) * kVector, column(first + below));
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
