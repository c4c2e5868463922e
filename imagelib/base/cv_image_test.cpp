/*
 * Makes images with and without borders and compares pitches and plane starts with numbers worked
 * out by hand, then writes to every pixel to see that the buffer is large enough. The other tests
 * go through sizes, formats and borders that give no image, through records spoilt in one way at a
 * time, and through ranges of rows. A log capture shows which refusals are reported.
 */
#include "imagelib/base/cv_image.h"

#include <gtest/gtest.h>

#include "imagelib/base/plane.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(CvImage, planesFollowEachOtherInOneBuffer) {
  struct Case {
    uint32_t format;
    ImageBorder border;
    int pitches[3];
    int64_t starts[3];  // of the picture's first pixel in each plane, from the buffer's first byte
  };
  // With a border of 2 and 4, stride is 648 and rows are 488. The chroma of NV21 begins after 488
  // * 648 bytes, and its picture 2 rows and one pair of bytes further. In I420 a chroma plane has
  // 244 rows of 324, as many bytes as 488 * 162, so the third plane begins at 488 * (648 + 162) =
  // 488 * 810.
  for (const Case& c : {
           Case{kPixelNV21, {}, {640, 640}, {0, 307200}},
           Case{kPixelYV12, {}, {640, 320, 320}, {0, 307200, 384000}},
           Case{kPixelP010, {}, {1280, 1280}, {0, 614400}},
           Case{kPixelYUV444, {}, {640, 640, 640}, {0, 307200, 614400}},
           Case{kPixelBGR, {1, 3}, {1944}, {3 * 1944 + 3}},
           Case{kPixelNV21, {2, 4}, {648, 648}, {4 * 648 + 2, 488 * 648 + 2 * 648 + 2}},
           Case{kPixelI420, {2, 4}, {648, 324, 324}, {4 * 648 + 2, 488 * 648 + 2 * 324 + 1, 488 * 810 + 2 * 324 + 1}},
       }) {
    SCOPED_TRACE(::testing::Message() << "format " << c.format << ", border " << c.border.x);
    testing::LogCapture log;
    {
      const CvImage image = createCvImage(nullptr, 640, 480, c.format, c.border);
      ASSERT_TRUE(image.memory);
      EXPECT_TRUE(checkCvImage(&image.picture));
      for (int i = 0; i < pixelFormat(c.format).planes; ++i) {
        EXPECT_EQ(image.picture.pi32Pitch[i], c.pitches[i]) << "plane " << i;
        EXPECT_EQ(image.picture.ppu8Plane[i] - image.memory.get(), c.starts[i]) << "plane " << i;
      }
      // Negative offsets step back out of the picture, so that the border is written to as well.
      const VImage whole =
          imagePart(image.picture, -c.border.x, -c.border.y, 640 + 2 * c.border.x, 480 + 2 * c.border.y);
      for (int i = 0; i < pixelFormat(c.format).planes; ++i) {
        const Plane pixels = plane(whole, i);
        for (int y = 0; y < pixels.height; ++y) std::fill_n(pixels.row(y), pixels.width, 0xFF);
      }
    }
    // Counted after the inner scope, when the image has given its memory back, so that lines
    // logged on that occasion count too.
    EXPECT_EQ(log.count("out of"), 0);
  }
}

TEST(CvImage, makesNothingThatItCannotLayOut) {
  struct Case {
    int width, height;
    uint32_t format;
    ImageBorder border;
  };
  // Unknown formats, a width of 0, an odd width and an odd border with halved chroma, a negative
  // border, and a side one too long. Both sides of the last case are allowed, but at four bytes a
  // pixel it would take 4292870400 bytes.
  for (const Case& c : {Case{8, 8, 3}, Case{8, 8, 16387}, Case{0, 8, kPixelGray}, Case{7, 8, kPixelNV21},
                        Case{8, 8, kPixelNV21, {1, 0}}, Case{8, 8, kPixelGray, {-1, 0}}, Case{32761, 1, kPixelGray},
                        Case{32760, 32760, kPixelBGRA}}) {
    SCOPED_TRACE(::testing::Message() << c.width << " x " << c.height << ", format " << c.format);
    const CvImage image = createCvImage(nullptr, c.width, c.height, c.format, c.border);
    EXPECT_FALSE(image.memory);
    EXPECT_EQ(image.picture.ppu8Plane[0], nullptr);
  }
}

TEST(CvImage, checkFindsWhatWouldBreakAResize) {
  testing::LogCapture log;
  // Starts from a good record of 8 x 6 and lets the caller spoil it, so that a refusal can only
  // come from that change.
  const auto check = [](uint32_t format, auto spoil) {
    GuardedImage image(format, 8, 6, 0);
    spoil(*image);
    return checkCvImage(image.get());
  };
  EXPECT_FALSE(checkCvImage(nullptr));
  for (uint32_t format : {kPixelGray, kPixelRGBA, kPixelNV21, kPixelYV12, kPixelP010, kPixelYUV444})
    EXPECT_TRUE(check(format, [](VImage&) {})) << format;
  EXPECT_TRUE(check(3, [](VImage&) {})) << "only the size of an unknown format is looked at";
  EXPECT_EQ(log.lines().size(), 0u);

  EXPECT_FALSE(check(3, [](VImage& image) { image.i32Height = 0; }));
  // Width and pitch grow together, so that only the limit on the size is broken and not the pitch.
  EXPECT_FALSE(check(kPixelGray, [](VImage& image) { image.i32Width = image.pi32Pitch[0] = 32761; }));
  // Eight pixels of four bytes need 32, one more than this pitch.
  EXPECT_FALSE(check(kPixelRGBA, [](VImage& image) { image.pi32Pitch[0] = 31; }));
  EXPECT_FALSE(check(kPixelNV21, [](VImage& image) { image.i32Width = 7; }));
  EXPECT_FALSE(check(kPixelNV21, [](VImage& image) { image.ppu8Plane[1] = nullptr; }));
  // Chroma of half the width needs 4 bytes a row.
  EXPECT_FALSE(check(kPixelYV12, [](VImage& image) { image.pi32Pitch[2] = 3; }));
  // One line for each of the six spoilt records; the null one before left none.
  EXPECT_EQ(log.count("ozkImageCheck "), 6);
}

TEST(CvImage, rowRangesLieInsideTheImage) {
  // The end may equal the height, because it is the first row that no longer belongs to the range.
  EXPECT_TRUE(areRows(480, 0, 480));
  EXPECT_FALSE(areRows(480, 10, 10));
  EXPECT_FALSE(areRows(480, -1, 5));
  EXPECT_FALSE(areRows(480, 0, 481));
}

}  // namespace
}  // namespace kelo
