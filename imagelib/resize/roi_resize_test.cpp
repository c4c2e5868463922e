/*
 * Resizes bilinearly into a rectangle of the target and checks which samples are written and how
 * bad arguments are answered. The source planes hold one value each, 50 and 60, so a sample
 * blended in from elsewhere would show.
 */
#include "kelo/resize.h"

#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(RoiResize, fillsWholePairsOfTheRectangleOnly) {
  // The expected area starts at 0 despite the -3, and ends at the even 4 rather than at 5. That is
  // 4 by 4 luma samples and 2 chroma rows of 4 bytes; the rest keeps 0xCD.
  const VRECT rect = {-3, 0, 5, 5};
  for (const uint32_t format : {kPixelNV21, kPixelNV12}) {
    SCOPED_TRACE(format);
    GuardedImage source(format, 6, 6), target(format, 6, 6);
    source.fill(0, 50).fill(1, 60);
    ASSERT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &rect, target.get(), 1, 1), kOk);
    for (int y = 0; y < 6; ++y)
      for (int x = 0; x < 6; ++x) {
        EXPECT_EQ(plane(*target, 0).row(y)[x], x < 4 && y < 4 ? 50 : 0xCD) << x << ", " << y;
        if (y < 3) {
          EXPECT_EQ(plane(*target, 1).row(y)[x], x < 4 && y < 2 ? 60 : 0xCD) << x << ", " << y;
        }
      }
    EXPECT_TRUE(target.intact());
  }
}

TEST(RoiResize, readsNothingBeyondTheSource) {
  testing::LogCapture log;
  GuardedImage source(kPixelNV21, 20, 4), target(kPixelNV21, 20, 4), gray(kPixelGray, 20, 4);
  source.fill(0, 50).fill(1, 60);
  const VRECT whole = {0, 0, 20, 4};
  ASSERT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &whole, target.get(), 3, 3), kOk);
  EXPECT_TRUE(testing::samePixels(plane(*source), plane(*target)));
  EXPECT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &whole, target.get(), 0, 1), kInvalidValue);
  EXPECT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), nullptr, target.get(), 1, 1), kNullArgument);
  // Even with a second plane pointer in place, the grey image has to be refused for its format.
  gray->ppu8Plane[1] = source->ppu8Plane[1];
  EXPECT_EQ(VImgResize_Bilinear_ROI(nullptr, gray.get(), &whole, gray.get(), 1, 1), kFormatMismatch);
}

}  // namespace
}  // namespace kelo
