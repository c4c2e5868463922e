/*
 * Multiplies matrices by their computed inverses and checks that singular ones are refused without
 * a write.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <vector>

#include "kelo/warp.h"

namespace kelo {
namespace {

TEST(Matrix, TimesItsInverseIsOne) {
  std::mt19937 random(9);
  // Orders 2 and 3 take the formulas, the others the elimination.
  for (const int order : {1, 2, 3, 4, 7}) {
    SCOPED_TRACE(order);
    std::vector<float> matrix(order * order), inverse(order * order), product(order * order);
    // Values from -10 to 9.9 in steps of 0.1.
    for (float& value : matrix) value = static_cast<float>(random() % 200) / 10 - 10;
    ASSERT_EQ(VMatrixInverse(matrix.data(), inverse.data(), order), 0);
    VMatrixMulti(matrix.data(), order, order, inverse.data(), order, order, product.data());
    // The diagonal of order 3 has the indices 0, 4 and 8, the multiples of 4.
    for (int i = 0; i < order * order; ++i) EXPECT_NEAR(product[i], i % (order + 1) == 0, 1e-4) << i;
  }
}

TEST(Matrix, WithoutInverseLeavesTheDestinationAlone) {
  const std::array<float, 4> nearlyFlat = {1e-7f, 0, 0, 1};
  // The second row is twice the first, so the determinant is exactly 0.
  const std::array<float, 9> flat = {1, 2, 3, 2, 4, 6, 1, 1, 1};
  std::array<float, 9> out = {5};
  EXPECT_EQ(VMatrixInverse(nearlyFlat.data(), out.data(), 2), 2);
  EXPECT_EQ(VMatrixInverse(flat.data(), out.data(), 3), 2);
  EXPECT_EQ(out, (std::array<float, 9>{5}));
}

}  // namespace
}  // namespace kelo
