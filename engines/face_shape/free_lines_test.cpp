/*
 * Solves for one line with the free ones tied to it, lets these follow, and then checks the pulls
 * at each node directly, as if it had an equation of its own.
 */
#include "engines/face_shape/free_lines.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(FreeLines, keepTheirBalance) {
  constexpr int kNodes = 9;
  for (const LineTies& ties : {LineTies{60, 1, false}, {1, 60, true}, {2, 3, false}}) {
    for (const int count : {1, 6}) {
      // The first line is pulled at its fourth node, and each of its nodes at its own place.
      const FreeLines lines(kNodes, 8, ties);
      BandSolver solver(kNodes, kNodes);
      for (int i = 0; i < kNodes; ++i) solver.column(i)[0] = 1;
      lines.tie(count, 0, solver);
      std::vector<double> moves(kNodes * (count + 1));
      moves[3] = 100;
      ASSERT_TRUE(solver.factorize());
      solver.solve(moves.data());
      lines.follow(moves.data(), count, kNodes);

      for (int line = 0; line <= count; ++line)
        for (int node = 0; node < kNodes; ++node) {
          const double* const move = &moves[line * kNodes + node];
          const bool stays = ties.endsStay ? node % (kNodes - 1) == 0 : line == count;
          // The factor of 1e9 for nodes that stay lets them move by no more than 1e-14 before the
          // limit of 1e-5 is passed.
          double pull = 0;
          if (line == 0)
            pull = (node == 3 ? 100 : 0) - *move;
          else if (stays)
            pull = -1e9 * *move;
          else
            pull = (node > 0 ? ties.within * (move[-1] - *move) : 0) +
                   (node < kNodes - 1 ? ties.within * (move[1] - *move) : 0) + ties.between * (move[-kNodes] - *move);
          // The last line has no next one, and nodes that stay are judged by their place alone.
          if (line < count && !(line > 0 && stays)) pull += ties.between * (move[kNodes] - *move);
          EXPECT_NEAR(pull, 0, 1e-5) << "line " << line << ", node " << node;
        }
    }
  }
}

}  // namespace
}  // namespace kelo
