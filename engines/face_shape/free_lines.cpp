/*
 * Replaces the free lines of a system of equations by their effect on the one line they hang on.
 * The constructor tabulates the waves, their weights and how much of each passes on from line to
 * line. Before the system is solved, tie puts that effect into the solver's matrix. Afterwards
 * follow splits the solved line into waves and fills in the free lines, for which it needs the
 * same count.
 */
#include "engines/face_shape/free_lines.h"

#include <cmath>
#include <numbers>

namespace kelo {

FreeLines::FreeLines(int nodes, int most, const LineTies& ties)
    : nodes_(nodes),
      between_(ties.between),
      waves_(static_cast<size_t>(nodes) * nodes),
      weights_(nodes),
      shares_(static_cast<size_t>(most) * nodes) {
  // Sines between ends that stay, or else cosines, whose ends are level. Wave i has i halves.
  const int half = ties.endsStay ? nodes - 1 : nodes;
  std::vector<double> cosines(4 * static_cast<size_t>(half));  // of a whole turn
  for (size_t i = 0; i < cosines.size(); ++i)
    cosines[i] = std::cos(std::numbers::pi * static_cast<double>(i) / (2 * half));
  for (int i = 0; i < nodes; ++i) {
    int angle = ties.endsStay ? 3 * half : i;
    for (int node = 0; node < nodes; ++node) {
      waves_[static_cast<size_t>(i) * nodes + node] = cosines[angle];
      angle += 2 * i;
      if (angle >= 4 * half) angle -= 4 * half;
    }
    weights_[i] = (i == 0 ? 1.0 : 2.0) / half;

    const double bend = ties.within * (2 - 2 * cosines[2 * static_cast<size_t>(i)]);
    double share = 0;
    for (int line = 0; line < most; ++line) {
      // Each share builds on that of the line behind. With a last line that stays, between_ 1 and
      // no bend they are 0, 1/2, 2/3: three free lines get 2/3, 1/3 and 0 of the move.
      if (line > 0)
        share = between_ / (bend + between_ * (2 - share));
      else if (ties.endsStay)
        share = between_ / (bend + between_);
      shares_[static_cast<size_t>(line) * nodes + i] = share;
    }
  }
}

void FreeLines::tie(int count, int node, BandSolver& solver) const {
  if (count == 0) return;
  for (int i = 0; i < nodes_; ++i) {
    double* __restrict column = solver.column(node + i);
    column[0] += between_;
    for (int k = 0; k < nodes_; ++k) {
      const double* __restrict values = wave(k) + i;
      const double pull = between_ * shares(count - 1)[k] * weights_[k] * values[0];
      // The change is symmetric, so the part from the diagonal down is enough.
      for (int below = 0; below < nodes_ - i; ++below) column[below] -= pull * values[below];
    }
  }
}

void FreeLines::follow(double* line, int count, int step) const {
  std::vector<double> heights(nodes_);  // of the waves
  for (int i = 0; i < nodes_; ++i) {
    for (int node = 0; node < nodes_; ++node) heights[i] += line[node] * wave(i)[node];
    heights[i] *= weights_[i];
  }
  for (int behind = count - 1; behind >= 0; --behind) {
    line += step;
    for (int i = 0; i < nodes_; ++i) {
      const double height = heights[i] *= shares(behind)[i];
      const double* __restrict values = wave(i);
      double* __restrict sum = line;
      // Adds to what the line holds, which has to be 0 for the result to be the move alone.
      for (int node = 0; node < nodes_; ++node) sum[node] += height * values[node];
    }
  }
}

}  // namespace kelo
