#include <gtest/gtest.h>

#include "imagelib/base/cv_log.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(GuidedFilter, flatPlanesStayFlat) {
  for (const int factor : {1, 2, 3, 4})
    for (const int mode : {0, 1, 2}) {
      SCOPED_TRACE(::testing::Message() << "factor " << factor << ", mode " << mode);
      GuardedImage image(kPixelGray, 40, 32), output(kPixelGray, 40, 32, 3);
      image.fill(0, 150);
      ASSERT_EQ(vozkGuidedfilter(image.get(), image.get(), output.get(), 3 * factor, factor, mode, 0.01f), 0);
      EXPECT_LE(testing::largestDifference(plane(*image), plane(*output)), mode == 2 ? 0 : 1);
      EXPECT_TRUE(output.intact());
    }
}

TEST(GuidedFilter, keepsEdgesAndSmoothsTexture) {
  GuardedImage image(kPixelGray, 24, 12), output(kPixelGray, 24, 12, 3);
  const Plane in = plane(*image), out = plane(*output);
  for (int y = 0; y < 12; ++y)
    for (int x = 0; x < 24; ++x) in.row(y)[x] = x < 12 ? 50 : 150;
  ASSERT_EQ(VGuidedfilter(image.get(), image.get(), output.get(), 5, 1, 0.01f), 0);
  constexpr int kStep[] = {50, 56, 58, 141, 144, 150};
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(out.row(6)[9 + i], kStep[i], 1) << i;

  for (int y = 0; y < 12; ++y)
    for (int x = 0; x < 24; ++x) in.row(y)[x] = (x + y) % 2 ? 97 : 103;
  ASSERT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 5, 1, 0.01f), 0) << "in place";
  for (int x = 0; x < 24; ++x) EXPECT_NEAR(in.row(6)[x], 100, 1) << x;
}

TEST(GuidedFilter, mattesFollowTheirPicture) {
  constexpr int kSize = 96;
  for (const uint32_t format : {kPixelGray, kPixelBGR, kPixelRGBA})
    for (const int mode : {0, 1}) {
      SCOPED_TRACE(::testing::Message() << "format " << format << ", mode " << mode);
      GuardedImage guide(format, kSize, kSize, 8), mask(kPixelGray, kSize, kSize, 5),
          matte(kPixelGray, kSize, kSize, 3);
      const Plane pixels = plane(*guide), in = plane(*mask);
      for (int y = 0; y < kSize; ++y) {
        for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = x < pixels.width / 2 ? 20 : 230;
        for (int x = 0; x < kSize; ++x) in.row(y)[x] = x < kSize / 2 ? 0 : 255;
      }
      ASSERT_EQ(guideFilter_neon(guide.get(), mask.get(), matte.get(), 12, 4, mode, 0.0001f), 0);
      EXPECT_LE(testing::largestDifference(in, plane(*matte)), 40) << "a plain mean gives 127 at the edge";
      mask.fill(0, 255);
      ASSERT_EQ(guideFilter_neon(guide.get(), mask.get(), matte.get(), 12, 4, mode, 0.05f), 0);
      EXPECT_LE(testing::largestDifference(in, plane(*matte)), 1) << "a full mask";
      EXPECT_TRUE(matte.intact());
    }
}

TEST(GuidedFilter, refusesWhatItCannotFilter) {
  testing::LogCapture log;
  GuardedImage image(kPixelGray, 20, 20), small(kPixelGray, 20, 19), words(kPixelS32, 20, 20);
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 5, 0, 0.01f), kCvInvalid);
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), small.get(), 5, 1, 0.01f), kCvInvalid);
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 15, 6, 0.01f), kCvInvalid) << "3 x 3 after reduction";
  EXPECT_EQ(VGuidedfilter(words.get(), image.get(), image.get(), 5, 1, 0.01f), kCvUnsupported);
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 50, 1, 0.01f), kCvOk)
      << "a window wider than the plane";
}

}  // namespace
}  // namespace kelo
