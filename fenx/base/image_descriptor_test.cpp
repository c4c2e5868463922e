/*
 * Sends one record, with a different value in nearly every field, through the conversions and
 * back, so that a swapped or dropped field shows.
 */
#include "fenx/base/image_descriptor.h"

#include <gtest/gtest.h>

#include "fenx/base/image_text.h"

namespace kelo {
namespace {

TEST(ImageDescriptor, conversionsKeepEveryFieldTheyShare) {
  uint8_t bytes[4];
  const VImageF full = {0x2200,       kPixelP010,   6,           4,       {&bytes[0], &bytes[1], &bytes[2], &bytes[3]},
                        {1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11}, {12, 13}};
  const VImageEx extended = VImageF2VImageEx(full);
  EXPECT_EQ(extended.scanline[3], 8u);
  EXPECT_EQ(extended.size[2], 11u);
  EXPECT_EQ(extended.fd[1], 13);
  VImageF back = VImage2VImageF(extended.image);
  EXPECT_EQ(oqe::imageToString(VImageF2VImage(back)), oqe::imageToString(extended.image));
  EXPECT_EQ(back.data[3], &bytes[3]);
  EXPECT_EQ(back.stride[3], 4u);
  // A VImage carries neither color space nor descriptors, so both are zero after the way back.
  EXPECT_EQ(back.colorSpace + back.fd[0], 0u);
}

}  // namespace
}  // namespace kelo
