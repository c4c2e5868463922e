/*
 * Compares VImgFmtTransfer with a slow colour model that works out one pixel at a time, for random
 * images of each supported pair, and then checks exact values and refusals. expectConverted walks
 * the pixels, asks the helpers for the samples and the expected colour, and leaves rounding to
 * expectNear. The tests count on a GuardedImage being filled with kUnwritten at first, which shows
 * where a conversion wrote nothing.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "imagelib/base/result.h"
#include "imagelib/color/testing/slow_colors.h"
#include "kelo/color.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::blockAt;
using testing::Color;
using testing::colorAt;
using testing::GuardedImage;
using testing::hasBlocks;
using testing::isPacked;
using testing::samplesAt;

constexpr uint8_t kUnwritten = 0xCD;

// A byte is right when it is as near as bytes come; a tie may go either way.
void expectNear(double expected, uint8_t actual) {
  // Clamping first means that an expected 270 asks for 255. A tie such as 76.5 accepts 76 and 77;
  // the extra 0.001 absorbs floating-point error.
  ASSERT_LE(std::abs(std::clamp(expected, 0.0, 255.0) - actual), 0.501);
}

void expectConverted(const VImage& source, const VImage& destination) {
  const bool blocks = (hasBlocks(source) || hasBlocks(destination));
  for (int y = 0; y < source.i32Height; ++y)
    for (int x = 0; x < source.i32Width; ++x) {
      SCOPED_TRACE(::testing::Message() << "x " << x << " y " << y);
      // Rounding down to even finds the column or row without a full block: width 7 gives 6, the
      // last column, while width 6 gives 6, which x doesn't reach. Such pixels must be left alone,
      // luma included.
      if (blocks && (x == (source.i32Width & ~1) || y == (source.i32Height & ~1))) {
        ASSERT_EQ(*samplesAt(destination, x, y)[0], kUnwritten);
        continue;
      }
      const std::vector<uint8_t*> samples = samplesAt(destination, x, y);
      // Luma belongs to the pixel, but a destination with shared chroma is compared with the
      // colour of the whole block.
      const Color color = colorAt(source, x, y), block = hasBlocks(destination) ? blockAt(source, x, y) : color;
      const double packed[] = {color.b, color.g, color.r}, planar[] = {color.y, block.u, block.v};
      // Gray has a single sample, so fewer than three may be compared; a fourth one is alpha and
      // is handled below.
      for (size_t i = 0; i < std::min<size_t>(samples.size(), 3); ++i)
        ASSERT_NO_FATAL_FAILURE(expectNear(isPacked(destination) ? packed[i] : planar[i], *samples[i]));
      if (samples.size() == 4) {
        // Alpha is copied from BGRA and opaque for sources without it.
        ASSERT_EQ(*samples[3], source.u32PixelArrayFormat == kPixelBGRA ? *samplesAt(source, x, y)[3] : 255);
      }
    }
}

TEST(FormatTransfer, EveryPairMatchesTheColorModel) {
  // The same 26 pairs as in the conversion table; a pair added there is not tested until it is
  // listed here too.
  const std::vector<std::pair<int, std::vector<int>>> pairs = {
      {kPixelBGR, {kPixelRGB, kPixelBGRA, kPixelRGBA, kPixelGray, kPixelNV21, kPixelYV12}},
      {kPixelRGB, {kPixelBGR, kPixelNV21, kPixelYV12}},
      {kPixelBGRA, {kPixelBGR, kPixelRGB, kPixelRGBA, kPixelGray, kPixelNV21, kPixelYUV444, kPixelYV12}},
      {kPixelNV12, {kPixelNV21}},
      {kPixelNV21, {kPixelBGR, kPixelRGB, kPixelNV12, kPixelYUV444, kPixelYV12}},
      {kPixelYUV444, {kPixelNV21}},
      {kPixelYV12, {kPixelBGR, kPixelRGB, kPixelNV21}}};
  std::mt19937 random(1);
  for (const auto& [from, targets] : pairs)
    for (const int to : targets)
      for (int round = 0; round < 4; ++round) {
        const bool paired = pixelFormat(from).planes == 2 || pixelFormat(to).planes == 2;
        int width = 1 + random() % 100, height = 1 + random() % 9;
        // Pairs with a two-plane format get even sizes, 7 becoming 8. The others keep odd sizes,
        // so that the skipped edge is tested as well.
        if (paired) width += width % 2, height += height % 2;
        SCOPED_TRACE(::testing::Message() << from << " to " << to << ", " << width << " x " << height);
        GuardedImage source(from, width, height, 5), destination(to, width, height, 9);
        source.fillRandom(random);
        ASSERT_EQ(VImgFmtTransfer(source.get(), destination.get()), kOk);
        ASSERT_NO_FATAL_FAILURE(expectConverted(*source, *destination));
        ASSERT_TRUE(source.intact() && destination.intact());
      }
}

// The offsets that speed the conversion up must give the float formula's byte for every chroma pair.
TEST(FormatTransfer, Nv21ToBgrIsExactForEveryChroma) {
  // 512 is twice 256, so each of the 65536 chroma pairs gets a 2 x 2 block of its own, with lumas
  // 0, 85, 170 and 255. Pixel x 10, y 7 has u 3, v 5 and luma 170.
  constexpr int kSize = 512;
  GuardedImage nv21(kPixelNV21, kSize, kSize), bgr(kPixelBGR, kSize, kSize);
  for (int y = 0; y < kSize; ++y)
    for (int x = 0; x < kSize; ++x) {
      const std::vector<uint8_t*> yuv = samplesAt(*nv21, x, y);
      *yuv[0] = static_cast<uint8_t>(85 * (2 * (y % 2) + x % 2));  // at least one of the four doesn't saturate
      *yuv[1] = static_cast<uint8_t>(y / 2);
      *yuv[2] = static_cast<uint8_t>(x / 2);
    }
  ASSERT_EQ(VImgFmtTransfer(nv21.get(), bgr.get()), kOk);
  for (int y = 0; y < kSize; ++y)
    for (int x = 0; x < kSize; ++x) {
      const std::vector<uint8_t*> yuv = samplesAt(*nv21, x, y), actual = samplesAt(*bgr, x, y);
      float expected[3];
      yuv2bgr(&expected[0], &expected[1], &expected[2], *yuv[0], *yuv[1], *yuv[2]);
      for (int i = 0; i < 3; ++i)
        ASSERT_EQ(*actual[i], static_cast<int>(std::clamp(expected[i] + 0.5, 0.0, 255.0))) << x << " " << y;
    }
}

TEST(FormatTransfer, KnownColors) {
  const struct {
    uint8_t b, g, r, y, u, v;
  } colors[] = {
      {255, 255, 255, 255, 128, 128}, {0, 0, 0, 0, 128, 128}, {0, 0, 255, 76, 85, 255}, {255, 0, 0, 29, 255, 107}};
  for (const auto& color : colors) {
    GuardedImage bgr(kPixelBGR, 2, 2), nv21(kPixelNV21, 2, 2);
    // All four pixels get the same colour, so the shared chroma is that of the colour itself,
    // however a block is combined.
    for (int i = 0; i < 4; ++i) {
      const std::vector<uint8_t*> samples = samplesAt(*bgr, i % 2, i / 2);
      *samples[0] = color.b;
      *samples[1] = color.g;
      *samples[2] = color.r;
    }
    VImgFmtTransfer(bgr.get(), nv21.get());
    const std::vector<uint8_t*> samples = samplesAt(*nv21, 1, 1);
    EXPECT_EQ(*samples[0], color.y);
    EXPECT_EQ(*samples[1], color.u);
    EXPECT_EQ(*samples[2], color.v);
  }
}

TEST(FormatTransfer, LeavesTheDestinationWhereItCannotConvert) {
  testing::LogCapture log;
  GuardedImage gray(kPixelGray, 6, 4), bgr(kPixelBGR, 6, 4), tall(kPixelNV21, 6, 6);
  GuardedImage integers(kPixelS32, 6, 4), copy(kPixelS32, 6, 4);
  // Different sizes, and a format that copyPixels refuses, return errors and leave the log empty.
  EXPECT_EQ(VImgFmtTransfer(bgr.get(), tall.get()), kInvalidValue);
  EXPECT_EQ(VImgFmtTransfer(integers.get(), copy.get()), kFormatMismatch);
  EXPECT_EQ(log.lines().size(), 0u);

  // A pair without a converter and a missing chroma plane both return kOk, so the log lines are
  // the sign that nothing was converted.
  EXPECT_EQ(VImgFmtTransfer(gray.get(), bgr.get()), kOk);
  VImage withoutChroma = imagePart(*tall, 0, 0, 6, 4);
  withoutChroma.ppu8Plane[1] = nullptr;
  EXPECT_EQ(VImgFmtTransfer(&withoutChroma, bgr.get()), kOk);
  EXPECT_EQ(log.lines().size(), 2u);

  const VImage oddView = imagePart(*tall, 0, 0, 6, 3);
  VImage target = imagePart(*bgr, 0, 0, 6, 3);
  EXPECT_EQ(VImgFmtTransfer(&oddView, &target), kOk);
  EXPECT_EQ(log.lines().size(), 3u);
  // Holds for all three attempts on bgr above: none of them wrote its first byte.
  EXPECT_EQ(bgr->ppu8Plane[0][0], kUnwritten);

  GuardedImage yuv444(kPixelYUV444, 6, 3);
  EXPECT_EQ(VImgFmtTransfer(&oddView, yuv444.get()), kOk);
  EXPECT_EQ(plane(*yuv444, 1).row(2)[0], kUnwritten) << "an odd last row has no chroma";
}

}  // namespace
}  // namespace kelo
