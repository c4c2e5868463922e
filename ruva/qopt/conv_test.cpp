/*
 * Checks qopt_takes_relu against two tables of convolutions, each given by its input and output
 * shapes and its parameters. Those in the first must be accepted with a bias and refused without
 * one; those in the second must be refused even with a bias. The tensors are built without codes,
 * as the decision rests on shapes.
 */
#include <gtest/gtest.h>

#include "ruva/qopt/qopt_ops.h"

namespace kelo {
namespace {

TEST(ReluFusion, isLeftToSomeKindsOfConvolutions) {
  struct Convolution {
    int inputs, height, width;
    int outputs, outputHeight, outputWidth;
    conv_param param;
  };
  const Convolution taken[] = {
      {7, 9, 5, 16, 9, 5, {}},
      {3, 20, 32, 16, 10, 32, {5, 1, 2, 0, 2, 0, 2, 1}},
      {3, 20, 32, 16, 10, 32, {3, 1, 1, 0, 1, 0, 2, 1}},
      {8, 30, 30, 16, 30, 30, {3, 3, 1, 1, 1, 1}},
      {8, 30, 32, 16, 30, 32, {1, 3, 0, 1, 0, 1}},
      {8, 32, 32, 16, 16, 16, {3, 3, 1, 1, 1, 1, 2, 2}},
  };
  // Many rows differ little from one that is taken: 6 outputs are no multiple of 4, 12 none of 8,
  // and a width of 32 makes whole blocks where 30 does not.
  const Convolution left[] = {
      {7, 9, 5, 6, 9, 5, {}},
      {7, 9, 5, 16, 5, 5, {1, 1, 0, 0, 0, 0, 2, 1}},
      {3, 20, 32, 12, 10, 32, {5, 1, 2, 0, 2, 0, 2, 1}},
      {3, 20, 32, 16, 9, 32, {5, 1, 1, 0, 1, 0, 2, 1}},
      {3, 32, 32, 16, 32, 32, {3, 3, 1, 1, 1, 1}},
      {8, 30, 32, 16, 30, 32, {3, 3, 1, 1, 1, 1}},
      {8, 30, 30, 12, 30, 30, {3, 3, 1, 1, 1, 1}},
      {8, 30, 30, 16, 30, 30, {3, 3, 2, 2, 2, 2, 1, 1, 2, 2}},
      {8, 3, 3, 16, 1, 1, {3, 3}},
      {8, 30, 32, 16, 32, 32, {1, 3, 1, 1, 1, 1}},
      {16, 30, 30, 16, 30, 30, {.group = 16}},
  };
  const auto takes = [](const Convolution& c, bool biased) {
    constexpr const uint8_t* kNoCodes = nullptr;
    const _vtensor_ input(kNoCodes, FMT_NCHW, 1, c.inputs, c.height, c.width), bias;
    const _vtensor_ output(kNoCodes, FMT_NCHW, 1, c.outputs, c.outputHeight, c.outputWidth);
    return qopt_takes_relu(input, output, biased ? &bias : nullptr, c.param);
  };
  for (const Convolution& row : taken) {
    EXPECT_TRUE(takes(row, true)) << &row - taken;
    // The pointer difference names the table row that failed.
    EXPECT_FALSE(takes(row, false)) << &row - taken;
  }
  for (const Convolution& row : left) EXPECT_FALSE(takes(row, true)) << &row - left;
}

}  // namespace
}  // namespace kelo
