// Solves linear equations between the nodes of a grid.
#pragma once

#include <cstddef>
#include <vector>

namespace kelo {

// For a symmetric, positive matrix whose entries all lie within `width` of its diagonal. Each sum is made in one order
// on every processor.
class BandSolver {
 public:
  BandSolver(int size, int width);

  // The entries of a column from the diagonal on, all 0 at first.
  double* column(int index) { return &entries_[static_cast<size_t>(index) * stride_]; }
  // Takes the matrix apart, after which it can't be read any more. False where it isn't positive.
  bool factorize();
  // Puts the solution in place of the right side.
  void solve(double* values) const;

 private:
  static constexpr int kLanes = 8;

  const double* column(int index) const { return &entries_[static_cast<size_t>(index) * stride_]; }

  int size_, stride_;            // entries of each column that are kept: more than lie in the band
  std::vector<double> entries_;  // column by column from the diagonal on, with zeros after the last
};

}  // namespace kelo
