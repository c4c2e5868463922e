/*
 * Checks what the entry points return when there is nothing to merge, and that this comes before
 * the comparison of formats.
 */
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "imagelib/blend/testing/templates.h"

namespace kelo {
namespace {

using testing::blackTemplate;
using testing::frameOf;
using testing::GuardedImage;

TEST(BlendKernels, onlyOverlaysRefuseEmptyImages) {
  GuardedImage templ = blackTemplate(2, 2);
  GuardedImage frame = frameOf(2, 2, 0);
  // Shares the frame's planes, so the pointers pass the null check and the width alone makes it
  // empty.
  VImage empty = *frame;
  empty.i32Width = 0;
  EXPECT_EQ(MergeImg_Overlay_NV21_NEON(nullptr, &empty, templ.get(), 100), kInvalidValue);
  EXPECT_EQ(MergeImg_Multiply_NV21_NEON(nullptr, &empty, templ.get(), 100), kOk);
}

TEST(BlendKernels, takeAnyTemplateAtLevel0) {
  // Neither entry point takes BGR, so only the level can make the difference.
  GuardedImage frame = frameOf(2, 2, 0), bgr(kPixelBGR, 2, 2);
  for (const int64_t level : {0, 1}) {
    const int64_t expected = level == 0 ? kOk : kFormatMismatch;
    EXPECT_EQ(MergeImg_Multiply_NV21_NEON(nullptr, frame.get(), bgr.get(), level), expected);
    EXPECT_EQ(MergeImg_AlphaWithRGB_NEON(nullptr, frame.get(), bgr.get(), 0, level, 0), expected);
  }
}

}  // namespace
}  // namespace kelo
