/*
 * Feeds the fused relu codes far beyond 0 to 255 and checks that its results never fall as the
 * code rises, start at the zero point and reach 255.
 */
#include "ruva/ops/code_product.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(ReluFusion, hasRoomForAnySum) {
  for (const quant_param& to : {quant_param{0.018712f, 0}, {0.018712f, 255}, {0.01f, 1}, {20, 0}}) {
    FusedRelu relu;
    ASSERT_TRUE(fusedReluOf({0.0359875f, 122}, to, relu).ok());
    int last = 0;
    for (const int code : {-2000000000, 0, 122, 255, 1186, 1187, 100000, 2000000000}) {
      EXPECT_GE(relu(code), last) << code;
      last = relu(code);
    }
    EXPECT_EQ(relu(-2000000000), to.zero_point);
    EXPECT_GE(last, 255) << to.scale;
  }
}

}  // namespace
}  // namespace kelo
