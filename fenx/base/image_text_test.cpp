/*
 * Compares whole lines, so that a changed space or word in the log texts shows up.
 */
#include "fenx/base/image_text.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(ImageText, numbersStandInColumns) {
  EXPECT_EQ(oqe::rectToString(10, 20, 110, 70), "ltrd   10   20  110   70 w  100 h   50");
  const VImageF image = {0, kPixelNV21, 640, 480, {}, {640, 640}, {}, {}, {7}};
  // Strides that aren't given are 0, and "(nil)" is how glibc prints a null pointer; other C
  // libraries may write it differently.
  EXPECT_EQ(imageToString(image), "wid 640 hei 480 str[640, 640, 0, 0] data[(nil), (nil), (nil), (nil)] fd 7 fmt NV21");
}

}  // namespace
}  // namespace kelo
