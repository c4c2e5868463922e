/*
 * Checks what the tensor gives after changes of type, order and shape against numbers worked out
 * by hand. Several tests build a vector from two calls of the same reader. One call converts; the
 * other finds type and order as asked and gives the same pointer, so both ends belong to one
 * block.
 */
#include "ruva/vtensor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numeric>
#include <stdexcept>
#include <vector>

#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

TEST(Tensor, ordersItsElementsAsAskedAndLeavesBorrowedOnesAlone) {
  std::vector<uint8_t> codes(2 * 3 * 2 * 2);
  std::iota(codes.begin(), codes.end(), 0);
  const std::vector<uint8_t> before = codes;
  _vtensor_ tensor(codes.data(), FMT_NCHW, 2, 3, 2, 2);
  for (const tensor_format format : {FMT_CHWN, FMT_HWCN, FMT_NHWC, FMT_NCHW, FMT_NHWC, FMT_CHWN}) {
    const uint8_t* const ordered = tensor.u8(format);
    for (int n = 0; n < 2; ++n) {
      for (int c = 0; c < 3; ++c) {
        for (int y = 0; y < 2; ++y) {
          for (int x = 0; x < 2; ++x) {
            // Each code is its own place in NCHW, which tells what to expect: n 1, c 2, y 0, x 1
            // holds 21, and in NHWC it lies at 17.
            const int at = format == FMT_NCHW   ? ((n * 3 + c) * 2 + y) * 2 + x
                           : format == FMT_NHWC ? ((n * 2 + y) * 2 + x) * 3 + c
                           : format == FMT_HWCN ? ((y * 2 + x) * 3 + c) * 2 + n
                                                : ((c * 2 + y) * 2 + x) * 2 + n;
            EXPECT_EQ(ordered[at], ((n * 3 + c) * 2 + y) * 2 + x) << format;
          }
        }
      }
    }
  }
  EXPECT_EQ(codes, before);
}

TEST(Tensor, convertsBetweenCodesAndValues) {
  const uint8_t codes[] = {14, 10, 0};
  _vtensor_ tensor(codes, FMT_NCHW, 1, 1, 1, 3, {0.5f, 10});
  EXPECT_THAT(std::vector(tensor.f32(FMT_NCHW), tensor.f32(FMT_NCHW) + 3), ElementsAre(2, 0, -5));
  // The floats are turned back into codes: 2 / 0.5 + 10 is 14 again.
  EXPECT_THAT(std::vector(tensor.u8(FMT_NCHW), tensor.u8(FMT_NCHW) + 3), ElementsAre(14, 10, 0));

  const float values[] = {-0.25f, 0.25f, 150, -1e30f};  // halves are rounded away from zero
  for (const int zero : {0, 10}) {
    _vtensor_ integers(values, FMT_NCHW, 1, 1, 1, 3, {0.5f, zero});
    // Only the bytes take the fourth value as well: -1e30 stops at 0, as 150 stops at 255.
    _vtensor_ bytes(values, FMT_NCHW, 1, 1, 1, 4, {0.5f, zero});
    EXPECT_THAT(std::vector(integers.s32(FMT_NCHW), integers.s32(FMT_NCHW) + 3),
                ElementsAre(zero ? 10 : -1, zero + 1, zero + 300));
    EXPECT_THAT(std::vector(bytes.u8(FMT_NCHW), bytes.u8(FMT_NCHW) + 4), ElementsAre(zero, zero + 1, 255, 0));
  }
}

TEST(Tensor, readsFloatsOf16Bits) {
  const half values[] = {half{0x3C00}, half{0xC000}, half{0x0001}, half{0x7BFF}, half{0xFC00}, half{0x8000}};
  _vtensor_ tensor(values, FMT_NCHW, 1, 1, 1, 6);
  // 65504 is 2047 * 2^5, the largest finite half. The last value is -0, which compares equal to 0.
  EXPECT_THAT(std::vector(tensor.f32(FMT_NCHW), tensor.f32(FMT_NCHW) + 6),
              ElementsAre(1, -2, std::ldexp(1.0f, -24), 65504, -std::numeric_limits<float>::infinity(), 0));
  EXPECT_TRUE(std::isnan(ruva_half_to_float(half{0x7E00})));
}

TEST(Tensor, copiesItsValues) {
  const testing::LogCapture log;
  const uint8_t codes[] = {14, 10, 0, 8};
  _vtensor_ tensor(codes, FMT_NCHW, 1, 2, 1, 2, {0.5f, 10});
  _vtensor_ copy = tensor.clone(), other, taken;
  EXPECT_EQ(copy.quant, tensor.quant);
  EXPECT_EQ(copy.sum(), 2 + 0 - 5 - 1);
  // sum() left floats in the copy, so these codes are computed anew. In NHWC the channels {14, 10}
  // and {0, 8} interleave.
  EXPECT_THAT(std::vector(copy.u8_aux(FMT_NHWC), copy.u8_aux(FMT_NHWC) + 4), ElementsAre(14, 0, 10, 8));
  tensor.copy_clone(other);
  // The empty tensor differs in all four dimensions; this looks at the line for one of them.
  EXPECT_EQ(log.count("t2->c = 0, c = 2"), 1);
  copy.f32(FMT_NCHW);
  copy.copy_to(taken);  // floats by now, whose quantisation says nothing
  EXPECT_TRUE(sameShape(taken, tensor));
  EXPECT_EQ(taken.quant, quant_param());
  EXPECT_EQ(taken.sum(), -4);
}

TEST(Tensor, hasNoValuesBeforeSomebodyWroteThem) {
  _vtensor_ tensor;
  tensor.n = tensor.c = tensor.h = tensor.w = 2;
  EXPECT_THROW(tensor.u8(FMT_NCHW), std::logic_error);
  std::fill_n(tensor.new_u8(FMT_NCHW), 16, 1);
  EXPECT_EQ(tensor.u8(FMT_NHWC)[15], 1);
  // Now 24 values are wanted and 16 are held, so reading throws until new ones are written.
  tensor.h = 3;
  EXPECT_THROW(tensor.f32(FMT_NCHW), std::logic_error);
  std::fill_n(tensor.new_u8(FMT_NCHW), 24, 2);
  EXPECT_EQ(tensor.u8(FMT_NCHW)[23], 2);
  tensor.n = 0;
  EXPECT_NO_THROW(tensor.f32(FMT_NHWC)) << "an empty batch";
}

TEST(Tensor, takesAnImageWhateverItsPitch) {
  const uint8_t image[] = {1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12};
  _vtensor_ tensor;
  // A row has 6 bytes of pixels in a stride of 8. The last row lacks the 2 spare bytes, so copying
  // a whole stride there would read past the array.
  img2tensor(tensor, image, 2, 2, 8, 3);
  EXPECT_THAT(std::vector(tensor.u8(FMT_NCHW), tensor.u8(FMT_NCHW) + 12),
              ElementsAre(1, 4, 7, 10, 2, 5, 8, 11, 3, 6, 9, 12));
}

}  // namespace
}  // namespace kelo
