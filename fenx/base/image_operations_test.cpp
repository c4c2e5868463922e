/*
 * Checks the image operations through a table filled the way a handle's would be, on small
 * pictures whose results can be worked out by hand. Guarded images show whether an operation wrote
 * outside its target, and a log capture counts what a refusal prints. Every test builds its own
 * pictures and shares only the constant table.
 */
#include "fenx/base/image_operations.h"

#include <gtest/gtest.h>

#include <vector>

#include "imagelib/base/plane.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// The lambda is called on the spot, which lets the table be const although it is filled by a
// function.
const ImageOperations kOperations = [] {
  ImageOperations operations;
  ImgOpsCpu_fillTable(operations);
  return operations;
}();

TEST(ImageOperations, PacksRgbaIntoNv21) {
  // Blue and red reach 256 in u and v before the limit, so their 255 also covers the clamping.
  const struct {
    uint8_t r, g, b, y, u, v;
  } colors[] = {{255, 255, 255, 255, 128, 128}, {0, 0, 255, 29, 255, 107}, {255, 0, 0, 76, 85, 255}};
  for (const auto& color : colors) {
    GuardedImage rgba(kPixelRGBA, 4, 4), nv21(kPixelNV21, 4, 4);
    for (int y = 0; y < 4; ++y)
      for (int x = 0; x < 4; ++x) {
        // The 9 is alpha, which must not show in any result.
        const uint8_t pixel[] = {color.r, color.g, color.b, 9};
        std::copy_n(pixel, 4, plane(*rgba).row(y) + 4 * x);
      }
    VImage target = *nv21;
    std::vector<uint8_t> chroma(2 * 20, 0);  // its rows are longer than those of luma
    target.ppu8Plane[1] = chroma.data();
    target.pi32Pitch[1] = 20;
    ASSERT_TRUE(kOperations.rgbaToNV21(*rgba, target).ok());
    EXPECT_TRUE(nv21.intact());
    EXPECT_EQ(plane(*nv21).row(3)[3], color.y);
    for (const int row : {0, 1}) {
      // Byte 2 of a chroma row starts the second pair, with V first. Byte 4 lies behind the four
      // bytes of a row and must still be 0, which fails if luma's pitch or width is mistaken for
      // chroma's.
      EXPECT_EQ(chroma[20 * row + 2], color.v);
      EXPECT_EQ(chroma[20 * row + 3], color.u);
      EXPECT_EQ(chroma[20 * row + 4], 0);
    }
  }
}

TEST(ImageOperations, PacksWhiteIntoP010) {
  std::vector<uint16_t> white(2 * 2 * 3, 1023), luma(4), chroma(2);
  VImage rgb = {kPixelRGB16, 2, 2}, p010 = {kPixelP010, 2, 2};
  rgb.ppu8Plane[0] = reinterpret_cast<uint8_t*>(white.data());
  rgb.pi32Pitch[0] = 12;
  p010.ppu8Plane[0] = reinterpret_cast<uint8_t*>(luma.data());
  p010.ppu8Plane[1] = reinterpret_cast<uint8_t*>(chroma.data());
  p010.pi32Pitch[0] = p010.pi32Pitch[1] = 4;
  ASSERT_TRUE(kOperations.rgb48ToP010(rgb, p010).ok());
  // White is 1023 << 6 = 65472 in luma. Its chroma is 512 in each of the four pixels, and 2048 *
  // 16 = 32768.
  EXPECT_EQ(luma, std::vector<uint16_t>(4, 65472));
  EXPECT_EQ(chroma, std::vector<uint16_t>(2, 32768));
}

TEST(ImageOperations, RefusesToPackWhatDoesNotFit) {
  GuardedImage rgba(kPixelRGBA, 4, 4), nv21(kPixelNV21, 4, 4), wide(kPixelNV21, 6, 4);
  VImage oddRgba = *rgba, oddNv21 = *nv21;
  // Both heights become 3, so the sizes agree and only the odd number is left as a reason to
  // refuse.
  oddRgba.i32Height = oddNv21.i32Height = 3;
  testing::LogCapture log;
  EXPECT_EQ(kOperations.rgbaToNV21(*rgba, *wide).cause, Cause::kUnsupported);
  // One refusal writes three lines: the reason and a description of each image.
  EXPECT_EQ(log.lines().size(), 3u);
  EXPECT_EQ(kOperations.rgbaToNV21(oddRgba, oddNv21).cause, Cause::kUnsupported);
  // Equal, even sizes, but neither format is the one asked for.
  EXPECT_EQ(kOperations.rgb48ToP010(*rgba, *nv21).cause, Cause::kUnsupported);
}

TEST(ImageOperations, ThresholdsTheDestinationsSize) {
  GuardedImage source(kPixelGray, 4, 4), half(kPixelGray, 2, 2);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 4; ++x) plane(*source).row(y)[x] = static_cast<uint8_t>(40 * y + 10 * x);
  // With the limit at 10, the sample 10 at column 1 isn't above it and gives 3, while 40 at the
  // start of row 1 gives 200. Swapped, the source is smaller than the destination and gets
  // refused.
  ASSERT_TRUE(kOperations.threshold(*source, *half, 200, 3, 10).ok());
  EXPECT_EQ(plane(*half).row(0)[1], 3);
  EXPECT_EQ(plane(*half).row(1)[0], 200);
  EXPECT_EQ(kOperations.threshold(*half, *source, 200, 3, 10).cause, Cause::kUnsupported);
}

TEST(ImageOperations, ExchangesEachPairOfChroma) {
  // A width of 34 makes 17 pairs a row, which leaves one over after whole blocks of 8 or 16. The
  // values end at 100 + 33 and fit a byte.
  GuardedImage nv12(kPixelNV12, 34, 4), nv21(kPixelNV21, 34, 4);
  const Plane from = plane(*nv12, 1), to = plane(*nv21, 1);
  for (int y = 0; y < from.height; ++y)
    for (int x = 0; x < from.width; ++x) from.row(y)[x] = static_cast<uint8_t>(100 * y + x);
  const auto swap = [](Plane source, Plane destination) {
    kOperations.swapUV(destination.data, source.data, source.width / 2, source.height,
                       static_cast<int32_t>(destination.pitch), static_cast<int32_t>(source.pitch));
  };
  swap(from, to);
  EXPECT_TRUE(nv21.intact());
  for (int y = 0; y < from.height; ++y)
    for (int x = 0; x < from.width; ++x) EXPECT_EQ(to.row(y)[x], 100 * y + (x ^ 1));
  // Exchanging twice restores the order, so the second run, in place, has to bring back the NV12
  // bytes.
  swap(to, to);
  EXPECT_TRUE(testing::samePixels(to, from));
}

TEST(ImageOperations, ResizesMasksFromTheirFirstPixelOn) {
  GuardedImage source(kPixelGray, 4, 2), wide(kPixelGray, 8, 2), small(kPixelGray, 2, 1);
  for (int y = 0; y < 2; ++y)
    for (int x = 0; x < 4; ++x) plane(*source).row(y)[x] = static_cast<uint8_t>(100 * y + 21 * x);
  ASSERT_TRUE(kOperations.resizeBilinearGray(*source, *wide, {}).ok());
  ASSERT_TRUE(kOperations.resizeBilinearGray(*source, *small, {}).ok());
  EXPECT_TRUE(wide.intact() && small.intact());
  // The samples are 0, 21, 42 and 63. Pixel 1 lies at 0.5, and 10.5 becomes 11; pixel 7 lies at
  // 3.5 and repeats 63.
  const uint8_t row[] = {0, 11, 21, 32, 42, 53, 63, 63};  // halves are rounded up, the last pixel has no neighbour
  for (int x = 0; x < 8; ++x) EXPECT_EQ(plane(*wide).row(0)[x], row[x]);
  EXPECT_EQ(plane(*wide).row(1)[0], 100);
  // Pixel 1 of 2 falls exactly on column 2 and row 0, so nothing is blended.
  EXPECT_EQ(plane(*small).row(0)[1], 42);

  // The others put the middles of both pictures together.
  ASSERT_TRUE(kOperations.resizeBilinear(*source, *small, {}).ok());
  // With centres aligned, the pixel lies at column 2.5 and row 0.5, which is 52.5 + 50 = 102.5;
  // the tolerance allows either rounding.
  EXPECT_NEAR(plane(*small).row(0)[1], 103, 1);
  ASSERT_TRUE(kOperations.resizeNearest(*source, *wide, {}).ok());
  EXPECT_EQ(plane(*wide).row(0)[1], 0);
  GuardedImage other(kPixelNV21, 4, 2);
  EXPECT_FALSE(kOperations.resizeNearest(*source, *other, {}).ok());
}

}  // namespace
}  // namespace kelo
