/*
 * Checks the layout, limits and release of image buffers, and the copying between images. Most
 * buffers come from the heap through a null allocator, so that the sanitizers can watch them; the
 * holder needs a real allocator. Messages are counted as well as results, because callers learn of
 * some failures from the log.
 */
#include "fenx/base/image_buffer.h"

#include <gtest/gtest.h>

#include "fenx/base/result.h"
#include "imagelib/base/plane.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::LogCapture;

// Expected bytes are the sum of stride times rows over the planes. NV21 at 642 x 481 has 648 * 481
// + 648 * 241 = 467,856, and P010 at 10 x 4 has rows of 20 bytes, padded to 24, six of them in
// all. Strides and rows that a case leaves out are zero, which also checks that absent planes stay
// cleared.
TEST(ImageBuffer, laysOutPlanesThatHoldEveryRow) {
  struct Case {
    uint32_t format;
    int width, height;
    uint32_t bytes;
    int strides[3];
    uint32_t rows[3];
  };
  for (const Case& c : {
           Case{kPixelNV21, 642, 481, 467'856, {648, 648}, {481, 241}},
           Case{kPixelI420, 100, 100, 104 * 150, {104, 52, 52}, {100, 50, 50}},
           Case{kPixelYV12, 5, 3, 8 * 3 + 2 * 4 * 2, {8, 4, 4}, {3, 2, 2}},
           Case{kPixelP010, 10, 4, 24 * 6, {24, 24}, {4, 2}},
           Case{kPixelYUV444, 9, 2, 3 * 32, {16, 16, 16}, {2, 2, 2}},
           Case{4099, 5, 1, 24, {8, 8, 8}, {1, 1, 1}},
           Case{kPixelRGB16, 3, 2, 48, {24}, {2}},
       }) {
    SCOPED_TRACE(::testing::Message() << c.format << ": " << c.width << " x " << c.height);
    VImageEx made;
    ASSERT_TRUE(oqe::ImgOps::createImage(nullptr, c.width, c.height, c.format, made).ok());
    EXPECT_EQ(made.size[0], c.bytes);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(made.image.pi32Pitch[i], c.strides[i]);
      EXPECT_EQ(made.scanline[i], c.rows[i]);
      // Writes every byte of each plane, gaps included, so that a plane reaching past the buffer
      // is noticed.
      if (made.image.ppu8Plane[i])  // the address sanitizer looks on
        std::fill_n(made.image.ppu8Plane[i], made.image.pi32Pitch[i] * made.scanline[i], 1);
    }
    oqe::ImgOps::deleteImage(nullptr, made);
    EXPECT_EQ(made.image.ppu8Plane[0], nullptr);
  }
}

// The first five cases fail on their format or size, before anything is added up. The last three
// pass that test and fail on the byte count: BGRA at 40,000 x 40,000 needs 6.4 billion bytes, far
// above INT32_MAX.
TEST(ImageBuffer, refusesWhatItCannotHold) {
  struct Case {
    uint32_t format;
    int width, height;
    Cause result;
  };
  for (const Case& c :
       {Case{kPixelNV21, 0, 10, Cause::kUnsupported}, Case{kPixelNV21, 10, 0, Cause::kUnsupported},
        Case{kPixelNV21, -8, -8, Cause::kUnsupported}, Case{3, 10, 10, Cause::kUnsupported},
        Case{8195, 10, 10, Cause::kUnsupported}, Case{kPixelBGRA, 40'000, 40'000, Cause::kNoMemory},
        Case{4102, 0x20000000, 1, Cause::kNoMemory}, Case{kPixelGray, INT32_MAX, INT32_MAX, Cause::kNoMemory}}) {
    SCOPED_TRACE(::testing::Message() << c.format << ": " << c.width << " x " << c.height);
    LogCapture log;
    VImageF image;
    EXPECT_EQ(createVImageF(nullptr, c.width, c.height, c.format, image, Strides::kPadded).cause, c.result);
    EXPECT_EQ(log.count("oqe::ImgOps::createImage failed, ret=" + std::to_string(fenxResultOf(c.result))), 1);
    // Releasing an image that was never made has to do nothing.
    releaseVImageF(nullptr, image);
  }
}

// For NV21 the strides are 648 and 642, for U16 1288 and 1284. The pixels are written through the
// packed strides to show that they fit the buffer made for the padded ones.
TEST(ImageBuffer, packedStridesFitTheSameBuffer) {
  for (uint32_t format : {kPixelNV21, kPixelI420, kPixelU16}) {
    const int64_t rowBytes = pixelFormat(format).rowBytes(0, 642);
    VImageF padded, packed;
    ASSERT_TRUE(createVImageF(nullptr, 642, 480, format, padded, Strides::kPadded).ok());
    ASSERT_TRUE(createVImageF(nullptr, 642, 480, format, packed, Strides::kPacked).ok());
    EXPECT_EQ(padded.stride[0], (rowBytes + 7) / 8 * 8);
    EXPECT_EQ(packed.stride[0], rowBytes);
    // The factor is 0 for formats of one plane, whose second stride has to stay 0.
    EXPECT_EQ(packed.stride[1], pixelFormat(format).rowBytes(1, 642) * (pixelFormat(format).planes > 1));
    std::mt19937 random(1);
    for (int i = 0; i < pixelFormat(format).planes; ++i) testing::fillRandom(plane(VImageF2VImage(packed), i), random);
    releaseVImageF(nullptr, padded);
    releaseVImageF(nullptr, packed);
    // The second release finds the record cleared by the first; without that it would free the
    // buffer twice.
    releaseVImageF(nullptr, packed);
    EXPECT_EQ(packed.stride[0], 0u);
  }
}

TEST(ImageBuffer, aHolderKeepsOneImage) {
  oqe::MemAlloctor allocator(nullptr, "test", "test");
  ImageBuffer image;
  EXPECT_EQ(image.create(nullptr, 8, 8, kPixelGray).cause, Cause::kMissing);
  EXPECT_TRUE(image.create(&allocator, 642, 480, kPixelNV21).ok());
  EXPECT_EQ(image->pi32Pitch[0], 648);
  // Replaces the NV21 image, which has to go back to the allocator first.
  EXPECT_TRUE(image.create(&allocator, 10, 4, kPixelGray).ok());  // the leak sanitizer looks on
  EXPECT_EQ(image->i32Width, 10);
  LogCapture log;
  // A failed create doesn't bring back the earlier image: the holder ends up empty.
  EXPECT_EQ(image.create(&allocator, 10, 4, 3).cause, Cause::kUnsupported);
  EXPECT_EQ(image->ppu8Plane[0], nullptr);
}

TEST(CopyImage, copiesPixelsAndNothingElse) {
  std::mt19937 random(1);
  for (uint32_t format :
       {kPixelGray, kPixelU16, kPixelF32, kPixelNV12, kPixelNV21, kPixelI420, kPixelYV12, kPixelP010}) {
    SCOPED_TRACE(format);
    GuardedImage source(format, 34, 22, 6), destination(format, 34, 22, 12);
    source.fillRandom(random);
    EXPECT_TRUE(copyImage(*source, *destination).ok());
    for (int i = 0; i < pixelFormat(format).planes; ++i)
      EXPECT_TRUE(testing::samePixels(plane(*source, i), plane(*destination, i))) << "plane " << i;
    // The copy may touch nothing but the pixels of the destination.
    EXPECT_TRUE(destination.intact());
    // Source and destination may be the same image.
    EXPECT_TRUE(copyImage(*source, *source).ok());
  }
}

// The first three pairs differ in format, height and a missing chroma plane. The two RGB images
// match, so they get past that comparison and fail only on a format that can't be copied.
TEST(CopyImage, refusesUnlikeAndIncompleteImages) {
  LogCapture log;
  GuardedImage nv21(kPixelNV21, 8, 8), nv12(kPixelNV12, 8, 8), taller(kPixelNV21, 8, 10), lumaOnly(kPixelNV21, 8, 8),
      rgb(kPixelRGB, 8, 8), otherRgb(kPixelRGB, 8, 8);
  lumaOnly->ppu8Plane[1] = nullptr;
  EXPECT_EQ(copyImage(*nv21, *nv12).cause, Cause::kMismatch);
  EXPECT_EQ(copyImage(*nv21, *taller).cause, Cause::kMismatch);
  EXPECT_EQ(copyImage(*nv21, *lumaOnly).cause, Cause::kMismatch);
  EXPECT_EQ(log.count("invalid image!"), 3);
  EXPECT_EQ(copyImage(*rgb, *otherRgb).cause, Cause::kUnsupported);
  EXPECT_EQ(log.count("unsupport format: R8G8B8"), 1);
}

}  // namespace
}  // namespace kelo
