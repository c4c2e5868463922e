/*
 * Inverts and multiplies row-major float matrices, and derives affine maps from them. Orders 2 and
 * 3 are inverted by formula, the others by elimination inside the destination.
 * AffineTransform::set inverts the matrix of the starting points and multiplies it by the end
 * points; _SetLeftMatrix offers the same map to callers with plain arrays.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/warp/affine.h"
#include "kelo/warp.h"

using namespace kelo;

namespace {

// Sizes the pivot list that invertInPlace keeps on the stack, so larger orders have to be turned
// away before it.
constexpr int kLargestOrder = 256;

// The determinant and all four numbers are taken before the first write, so `out` may be `m`.
Status invert2(const float* m, float* out) {
  const double determinant = double{m[0]} * m[3] - double{m[1]} * m[2];
  if (std::abs(determinant) < 1e-6) return Cause::kInvalid;
  const std::array<double, 4> adjugate = {m[3], -m[1], -m[2], m[0]};
  for (int i = 0; i < 4; ++i) out[i] = static_cast<float>(adjugate[i] / determinant);
  return {};
}

// In double precision, so that points on one line are recognised by a determinant of exactly 0.
Status invert3(const float* source, float* out) {
  // A copy, because `out` may be `source`, as in AffineTransform::set.
  const std::array<double, 9> m = {source[0], source[1], source[2], source[3], source[4],
                                   source[5], source[6], source[7], source[8]};
  // The order of the arguments carries the sign: minor(2, 1, 8, 7) is m2 * m7 - m1 * m8, already
  // negated as the adjugate wants it.
  const auto minor = [&m](int a, int b, int c, int d) { return m[a] * m[d] - m[b] * m[c]; };
  const std::array<double, 9> adjugate = {minor(4, 5, 7, 8), minor(2, 1, 8, 7), minor(1, 2, 4, 5),
                                          minor(5, 3, 8, 6), minor(0, 2, 6, 8), minor(2, 0, 5, 3),
                                          minor(3, 4, 6, 7), minor(1, 0, 7, 6), minor(0, 1, 3, 4)};
  // Expanded along the top row, whose cofactors stand in the first column of the adjugate.
  const double determinant = m[0] * adjugate[0] + m[1] * adjugate[3] + m[2] * adjugate[6];
  if (determinant == 0) return Cause::kInvalid;
  for (int i = 0; i < 9; ++i) out[i] = static_cast<float>(adjugate[i] / determinant);
  return {};
}

void swapRows(PlaneOf<float> m, int a, int b) {
  if (a != b) std::swap_ranges(m.row(a), m.row(a) + m.width, m.row(b));
}

void swapColumns(PlaneOf<float> m, int a, int b) {
  for (int y = 0; y < m.height && a != b; ++y) std::swap(m.row(y)[a], m.row(y)[b]);
}

// Gauss-Jordan elimination in place, with full pivoting.
Status invertInPlace(PlaneOf<float> m) {
  const int order = m.width;
  std::array<std::pair<int, int>, kLargestOrder> pivots;  // row, column
  for (int k = 0; k < order; ++k) {
    // The names refer to the entry in the list, so a new maximum stored below is what the next
    // comparison reads.
    auto& [pivotRow, pivotColumn] = pivots[k] = {k, k};
    for (int y = k; y < order; ++y)
      for (int x = k; x < order; ++x)
        if (std::abs(m.row(y)[x]) > std::abs(m.row(pivotRow)[pivotColumn])) pivots[k] = {y, x};
    // Negated so that NaN, which fails any such comparison, is refused like a pivot that is too
    // small.
    if (!(std::abs(m.row(pivotRow)[pivotColumn]) >= 1e-12)) return Cause::kInvalid;
    swapRows(m, k, pivotRow);
    swapColumns(m, k, pivotColumn);

    float* const pivot = m.row(k);
    const float reciprocal = 1 / pivot[k];
    // The column turns into one of the identity, so its place holds the inverse's column instead.
    // With order 1 and the value 4, the 1 put here is scaled to 0.25.
    pivot[k] = 1;
    for (int x = 0; x < order; ++x) pivot[x] *= reciprocal;
    for (int y = 0; y < order; ++y) {
      if (y == k) continue;
      // The same for the other rows: they start from the identity's 0 and end at -factor *
      // reciprocal.
      const float factor = std::exchange(m.row(y)[k], 0.0f);
      for (int x = 0; x < order; ++x) m.row(y)[x] -= factor * pivot[x];
    }
  }
  // Swapping columns of a matrix swaps rows of its inverse and the other way round, so the pivot's
  // column goes to swapRows. The last swap is undone first.
  for (int k = order - 1; k >= 0; --k) {
    swapRows(m, k, pivots[k].second);
    swapColumns(m, k, pivots[k].first);
  }
  return {};
}

}  // namespace

int64_t VMatrixInverse(const float* source, float* destination, int64_t order) {
  if (order < 1) return kOk;
  if (order > kLargestOrder) return kInvalidValue;
  if (order == 2) return resultOf(invert2(source, destination));
  if (order == 3) return resultOf(invert3(source, destination));
  // Elimination works in the destination, which is changed even if no inverse is found.
  if (source != destination) std::copy_n(source, order * order, destination);
  const int side = static_cast<int>(order);
  return resultOf(invertInPlace({destination, side, side, side}));
}

// The unnamed count of b's rows has to equal n. `result` mustn't overlap a or b, which are still
// read after its first cells are written.
void VMatrixMulti(const float* a, int64_t m, int64_t n, const float* b, int64_t, int64_t p, float* result) {
  for (int64_t y = 0; y < m; ++y)
    for (int64_t x = 0; x < p; ++x) {
      float sum = 0;
      for (int64_t k = 0; k < n; ++k) sum += a[y * n + k] * b[k * p + x];
      result[y * p + x] = sum;
    }
}

// Solves map * start = end as end * inverse(start). Moving (0, 0), (1, 0), (0, 1) by (5, 7) gives
// the rows 1, 0, 5 and 0, 1, 7. Starting points on one line have no inverse, and the rows then
// stay as they were.
Status AffineTransform::set(const PixelTriangle& from, const PixelTriangle& to) {
  // The points are columns, those that it starts from (x, y, 1).
  std::array<float, 9> start;
  std::array<float, 6> end;
  for (int i = 0; i < 3; ++i) {
    start[i] = static_cast<float>(from[i].x), start[3 + i] = static_cast<float>(from[i].y), start[6 + i] = 1;
    end[i] = static_cast<float>(to[i].x), end[3 + i] = static_cast<float>(to[i].y);
  }
  KELO_RETURN_IF_ERROR(invert3(start.data(), start.data()));
  VMatrixMulti(end.data(), 2, 3, start.data(), 3, 3, rows_.data());
  return {};
}

// Adds the map to what `transform` holds, so an array of zeros receives the map itself.
int64_t _SetLeftMatrix(const int32_t* sourcePoints, const int32_t* destinationPoints, float* transform) {
  PixelTriangle from, to;
  for (int i = 0; i < 3; ++i) {
    from[i] = {sourcePoints[2 * i], sourcePoints[2 * i + 1]};
    to[i] = {destinationPoints[2 * i], destinationPoints[2 * i + 1]};
  }
  AffineTransform map;
  const Status status = map.set(from, to);
  for (int i = 0; i < 6; ++i) transform[i] += map.rows()[i];
  return resultOf(status);
}
