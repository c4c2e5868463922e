/*
 * Checks YCbCr2SplitBGR_neon, which splits an NV21 image into one gray plane for each of blue,
 * green and red. The first test fills images with noise and compares each sample with the slow
 * color model in floating point; the second passes images that don't fit together and expects
 * result 3.
 */
#include "imagelib/color/yuv420.h"

#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "imagelib/color/testing/slow_colors.h"
#include "kelo/color.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(SplitPlanes, AreWithinAStepOfTheColorModel) {
  std::mt19937 random(2);
  for (const int width : {2, 8, 30, 64, 70}) {
    SCOPED_TRACE(width);
    GuardedImage nv21(kPixelNV21, width, 6);
    GuardedImage b(kPixelGray, width, 6, 1), g(kPixelGray, width, 6, 2), r(kPixelGray, width, 6, 3);
    nv21.fillRandom(random);
    ASSERT_EQ(YCbCr2SplitBGR_neon(nv21.get(), b.get(), g.get(), r.get()), kOk);
    // Checked before the samples, so that a write outside a plane is reported as such.
    ASSERT_TRUE(b.intact() && g.intact() && r.intact());
    for (int y = 0; y < 6; ++y)
      for (int x = 0; x < width; ++x) {
        const testing::Color color = testing::colorAt(*nv21, x, y);
        // The model can leave the range of a byte, so it's clamped before it's compared.
        ASSERT_NEAR(plane(*b).row(y)[x], std::clamp(color.b, 0.0, 255.0), 1.0);
        ASSERT_NEAR(plane(*g).row(y)[x], std::clamp(color.g, 0.0, 255.0), 1.0);
        ASSERT_NEAR(plane(*r).row(y)[x], std::clamp(color.r, 0.0, 255.0), 1.0);
      }
  }
}

TEST(SplitPlanes, RefusesWhatDoesNotFit) {
  GuardedImage nv21(kPixelNV21, 4, 4), plane(kPixelGray, 4, 4), wide(kPixelGray, 6, 4), color(kPixelBGR, 4, 4);
  VImage odd = imagePart(*nv21, 0, 0, 4, 3);
  EXPECT_EQ(YCbCr2SplitBGR_neon(&odd, plane.get(), plane.get(), plane.get()), 3);
  EXPECT_EQ(YCbCr2SplitBGR_neon(nv21.get(), plane.get(), wide.get(), plane.get()), 3);
  EXPECT_EQ(YCbCr2SplitBGR_neon(nv21.get(), plane.get(), plane.get(), color.get()), 3);
  EXPECT_EQ(YCbCr2SplitBGR_neon(color.get(), plane.get(), plane.get(), plane.get()), 3);
  // The three planes agree with each other here and differ only from the source, 6 columns against
  // 4.
  EXPECT_EQ(YCbCr2SplitBGR_neon(nv21.get(), wide.get(), wide.get(), wide.get()), 3);
}

}  // namespace
}  // namespace kelo
