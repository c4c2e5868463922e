/*
 * Exercises the exported image functions over many formats: the layout of new planes, sizes that
 * overflow 32 bits, copies, fills and views. Guarded images show whether a function wrote outside
 * the pixels, and plane offsets are compared with numbers worked out from the pitches.
 */
#include <gtest/gtest.h>

#include "imagelib/base/owned.h"
#include "imagelib/base/result.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(Image, laysOutPlanesThatHoldEveryRow) {
  struct Case {
    int format, width, height;
    int64_t result;
    int planes;
    int pitches[3];
  };
  // kPixelI420 and kPixelP010 succeed without planes, since creation doesn't lay them out. An odd
  // width fails for kPixelNV21 but not for kPixelYV12, whose chroma rows of 51 bytes are rounded
  // up to 52.
  for (const Case& c :
       {Case{kPixelNV21, 640, 480, kOk, 2, {640, 640}}, Case{kPixelNV21, 641, 480, kNullArgument, 0, {}},
        Case{kPixelBGR, 101, 10, kOk, 1, {304}}, Case{kPixelYUV444, 101, 10, kOk, 3, {104, 104, 104}},
        Case{kPixelYV12, 100, 10, kOk, 3, {100, 52, 52}}, Case{kPixelYV12, 101, 11, kOk, 3, {104, 52, 52}},
        Case{kPixelNV21_16, 10, 6, kOk, 2, {12, 12}}, Case{kPixelI420, 640, 480, kOk, 0, {}},
        Case{kPixelP010, 640, 480, kOk, 0, {}}, Case{kPixelGray, 0, 10, kNullArgument, 0, {}}}) {
    SCOPED_TRACE(::testing::Message() << c.format << ": " << c.width << " x " << c.height);
    VImage image;
    EXPECT_EQ(VImgCreate(nullptr, &image, c.width, c.height, c.format), c.result);
    // Goes through all three slots, so that unused ones are proved null with a pitch of 0.
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(image.ppu8Plane[i] != nullptr, i < c.planes) << "plane " << i;
      EXPECT_EQ(image.pi32Pitch[i], c.pitches[i]) << "plane " << i;
      if (!image.ppu8Plane[i]) continue;
      const Plane pixels = plane(image, i);
      // Writes each row to its full width, so that a plane allocated too small is noticed.
      for (int y = 0; y < pixels.height; ++y) std::fill_n(pixels.row(y), pixels.width, 1);  // the sanitizer looks on
    }
    EXPECT_EQ(VImgRelease(nullptr, &image), kOk);
    EXPECT_EQ(image.u32PixelArrayFormat, 0u);
    // The first release emptied the record, so the second finds nothing to free.
    EXPECT_EQ(VImgRelease(nullptr, &image), kOk);
  }
}

TEST(Image, refusesSizesBeyondThirtyTwoBits) {
  testing::LogCapture log;
  VImage image;
  // 40000 * 4 * 40000 is 6.4 billion bytes, more than 32 bits hold.
  EXPECT_EQ(VImgCreate(nullptr, &image, 40000, 40000, kPixelBGRA), kOutOfMemory);
  EXPECT_EQ(image.ppu8Plane[0], nullptr);
  EXPECT_EQ(VImgCreate(nullptr, &image, 0x40000001, 1, kPixelBGRA), kOutOfMemory) << "the row's bytes wrap to 4";
  VVAR block = {};
  // 32768 * 32769 floats take 2^32 + 131072 bytes, which would wrap to 131072 in 32 bits.
  EXPECT_EQ(VBlkCreate_f32(nullptr, &block, 32768, 32769), kOutOfMemory);
  EXPECT_EQ(block.pData, nullptr);
  EXPECT_EQ(log.count("Error! Alloc "), 3);
}

TEST(Image, copiesPixelsAndNothingElse) {
  std::mt19937 random(1);
  for (uint32_t format :
       {kPixelBGR, kPixelRGB, kPixelBGRA, kPixelRGBA, kPixelGray, kPixelNV12, kPixelNV21, kPixelYUV444, kPixelYV12}) {
    // The differing gaps give the two images different pitches, so a copy of the plane as one
    // block would fail.
    GuardedImage source(format, 34, 22, 5), destination(format, 34, 22, 12);
    source.fillRandom(random);
    ASSERT_EQ(VImgCpy(source.get(), destination.get()), kOk) << format;
    for (int i = 0; i < pixelFormat(format).planes; ++i)
      EXPECT_TRUE(testing::samePixels(plane(*source, i), plane(*destination, i))) << format << " plane " << i;
    EXPECT_TRUE(destination.intact()) << format;
  }
}

TEST(Image, refusesCopiesBetweenUnlikeImages) {
  GuardedImage gray(kPixelGray, 8, 8), taller(kPixelGray, 8, 9), bgr(kPixelBGR, 8, 8), wide(kPixelS32, 8, 8),
      other(kPixelS32, 8, 8);
  // Only the height differs, which is enough to refuse the copy.
  EXPECT_EQ(VImgCpy(gray.get(), taller.get()), kInvalidValue);
  EXPECT_EQ(VImgCpy(gray.get(), bgr.get()), kFormatMismatch);
  // Size and format agree here, so it is the format itself that is refused.
  EXPECT_EQ(VImgCpy(wide.get(), other.get()), kFormatMismatch);
}

TEST(Image, fillsColourImagesOnly) {
  GuardedImage nv21(kPixelNV21, 6, 4), gray(kPixelGray, 6, 4);
  EXPECT_EQ(VImgSet(nv21.get(), 0x107), kOk);
  // The last byte of the first chroma row: three pairs make 6 bytes.
  EXPECT_EQ(nv21->ppu8Plane[1][5], 7);
  EXPECT_TRUE(nv21.intact());
  EXPECT_EQ(VImgSet(gray.get(), 7), kFormatMismatch);
  // The refused call has left the old byte in place.
  EXPECT_EQ(gray->ppu8Plane[0][0], 0xCD);
}

TEST(Image, viewsStartAtTheirCorner) {
  const VRECT rect = {2, 4, 10, 12};
  struct Case {
    uint32_t format;
    int offsets[3];  // in bytes, for planes with a gap of 8
  };
  // Each offset is rows * pitch + bytes to the left. For kPixelBGR the pitch is 40 * 3 + 8 = 128,
  // so row 4 and column 2 give 4 * 128 + 6. Chroma of kPixelNV21 starts at row 2 but still 2 bytes
  // in, as a pair serves two columns; the separate planes of kPixelYV12 move by 1.
  for (const Case& c :
       {Case{kPixelGray, {4 * 48 + 2}}, Case{kPixelBGR, {4 * 128 + 6}}, Case{kPixelRGBA, {4 * 168 + 8}},
        Case{kPixelNV21, {4 * 48 + 2, 2 * 48 + 2}}, Case{kPixelYV12, {4 * 48 + 2, 2 * 28 + 1, 2 * 28 + 1}},
        Case{kPixelYUV444, {4 * 48 + 2, 4 * 48 + 2, 4 * 48 + 2}}, Case{kPixelNV21_16, {4 * 88 + 4, 2 * 88 + 4}}}) {
    GuardedImage image(c.format, 40, 30);
    const VImage crop = VImgCrop(image.get(), &rect), offset = VImgOffset(image.get(), 2, 4);
    EXPECT_EQ(crop.i32Width, 8);
    EXPECT_EQ(offset.i32Height, 26);
    for (int i = 0; i < pixelFormat(c.format).planes; ++i) {
      EXPECT_EQ(crop.ppu8Plane[i] - image->ppu8Plane[i], c.offsets[i]) << c.format << " plane " << i;
      // Both views start at the same corner and differ only in size.
      EXPECT_EQ(offset.ppu8Plane[i], crop.ppu8Plane[i]) << c.format << " plane " << i;
    }
  }
}

}  // namespace
}  // namespace kelo
