/*
 * Checks merges and mean colours through the exported functions. Some tests compare with numbers
 * worked out by hand or by a plain loop over pixels; others run one merge by two routes, such as
 * with and without a pool or whole and in strips, and want equal bytes. Merges with a factor of 1
 * start from a destination that already holds the source's pixels: the source itself or a copy.
 */
#include <gtest/gtest.h>

#include <tuple>

#include "imagelib/base/result.h"
#include "imagelib/blend/testing/templates.h"
#include "phone/ozk_cv.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::blackTemplate;
using testing::fillRandom;
using testing::frameOf;
using testing::GuardedImage;
using testing::mergeWhole;
using testing::pixelAt;
using testing::randomTemplate;
using testing::YuvPixel;

// The loop repeats the mean in doubles: each pixel counts by its template alpha, those with luma
// below 80 don't count, and 0.9 darkens the mean luma. The larger region is read only at every
// second pixel of every second row.
TEST(TemplateMerge, meansTheSkinUnderTheTemplate) {
  std::mt19937 random(3);
  for (const auto& [width, height, step] : {std::tuple{38, 22, 1}, {402, 202, 2}}) {
    GuardedImage region(kPixelNV21, width, height), templ = randomTemplate(13, 9, random);
    region.fillRandom(random);
    double weight = 0, y = 0, u = 0, v = 0;
    for (int row = 0; row <= height - step; row += step)
      for (int x = 0; x <= width - step; x += step) {
        const YuvPixel pixel = pixelAt(*region, x, row);
        // The same 15-bit steps as in TemplateSampler, rounded down. For a width of 38 the step is
        // 11210, and column 37 falls on 414770 >> 15 = 12, the last of 13 template columns.
        const int stepX = (13 << 15) / width, stepY = (9 << 15) / height;
        const int alpha = pixel.y < 80 ? 0 : plane(*templ).row(row * stepY >> 15)[4 * (x * stepX >> 15) + 3];
        weight += alpha, y += alpha * pixel.y, u += alpha * pixel.u, v += alpha * pixel.v;
      }
    const double mean = 0.9 * y / weight, du = u / weight - 128, dv = v / weight - 128;
    const uint32_t color = _GetMeanBGR(nullptr, region.get(), templ.get());
    // Red lies in the lowest byte and blue in the third, unlike in the template's sampled pixels.
    // Rounding to a byte takes up to 0.5 of the tolerance.
    EXPECT_NEAR(color & 255, mean + 1.402 * dv, 0.51);
    EXPECT_NEAR(color >> 8 & 255, mean - 0.34413 * du - 0.71414 * dv, 0.51);
    EXPECT_NEAR(color >> 16, mean + 1.772 * du, 0.51);
  }
}

TEST(MeanColour, servesFramesWithChromaOnly) {
  GuardedImage templ = blackTemplate(4, 4);
  for (const uint32_t format : {kPixelNV21, kPixelNV12, kPixelYV12}) {
    GuardedImage region(format, 4, 4);
    for (int i = 0; i < pixelFormat(format).planes; ++i) region.fill(i, i ? 128 : 200);
    // Luma 200 times 0.9 is 180, or 0xB4, and chroma of 128 adds nothing, so the three channels
    // are equal.
    EXPECT_EQ(_GetMeanBGR(nullptr, region.get(), templ.get()), 0xB4B4B4) << format;
  }
  // The other formats give 0, even the one with chroma for each pixel.
  for (const uint32_t format : {kPixelGray, kPixelBGR, kPixelBGRA, kPixelYUV444})
    EXPECT_EQ(_GetMeanBGR(nullptr, GuardedImage(format, 4, 4).get(), templ.get()), 0) << format;
}

// Sampling a gray template gives alpha with a colour of 0, while the BGRA one here is opaque
// white. Equal results therefore show that the tints take no colour from the template.
TEST(TemplateMerge, tintsThroughGrayTemplates) {
  GuardedImage opaque(kPixelGray, 16, 16), bgra(kPixelBGRA, 16, 16);
  opaque.fill(0, 255);
  bgra.fill(0, 255);
  for (const uint32_t mode : {kMergeDarkeningTint, kMergeLightTint})
    for (const int64_t scale : {1, 4})
      for (const int64_t factor : {1, 2}) {
        SCOPED_TRACE(::testing::Message() << "mode " << mode << ", scale " << scale << ", factor " << factor);
        GuardedImage gray = frameOf(32, 32, 170), coloured = frameOf(32, 32, 170), before = frameOf(32, 32, 170);
        for (GuardedImage* image : {&gray, &coloured, &before}) image->fill(1, 120);
        EXPECT_EQ(
            VMergeImgTempl(nullptr, nullptr, gray.get(), opaque.get(), nullptr, scale, 100, mode, gray.get(), factor),
            kOk);
        ASSERT_EQ(VMergeImgTempl(nullptr, nullptr, coloured.get(), bgra.get(), nullptr, scale, 100, mode,
                                 coloured.get(), factor),
                  kOk);
        // Without this, two merges that did nothing would pass as equal.
        EXPECT_FALSE(testing::samePixels(plane(*gray), plane(*before)));
        for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*gray, i), plane(*coloured, i)));
      }
  EXPECT_EQ(mergeWhole(opaque, opaque, 100, kMergeLightTint), kFormatMismatch);
  GuardedImage frame = frameOf(16, 16, 170);
  EXPECT_EQ(mergeWhole(frame, opaque, 100, kMergeAlpha), kFormatMismatch);
}

TEST(TemplateMerge, handsTheFrameOnWhenAModeFailsOnTheReducedCopy) {
  testing::LogCapture log;
  std::mt19937 random(12);
  GuardedImage frame(kPixelNV21, 32, 32), out(kPixelNV21, 32, 32), transparent(kPixelBGRA, 32, 32);
  frame.fillRandom(random);
  transparent.fill(0, 0);
  // With a factor of 2 the destination needn't hold the source's pixels, and the test puts none
  // there. Equal planes thus show that the call itself copied the frame, though it returned 1.
  EXPECT_EQ(_MergeImgTempl_ROI(nullptr, nullptr, frame.get(), transparent.get(), 1, 100, kMergeAlphaInHsv, out.get(), 2,
                               nullptr, 0, nullptr),
            1);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*frame, i), plane(*out, i)));
}

TEST(TemplateMerge, placesAndClipsTheTemplate) {
  struct Case {
    int x, y;
    int64_t scale, factor;
    VRECT changed;
  };
  // Edges are position times scale: 3 * 2 = 6 to (3 + 10) * 2 = 26. With a factor of 2 these are 3
  // and 13 in the reduced copy, which shrink to whole pairs, 4 and 12, or 8 and 24 in the frame. A
  // start at -4 leaves 6 of 10 columns.
  for (const Case& c : {Case{3, 5, 2, 1, {6, 10, 26, 30}}, Case{3, 5, 2, 2, {8, 12, 24, 28}},
                        Case{-4, 0, 1, 1, {0, 0, 6, 10}}, Case{30, 30, 1, 1, {30, 30, 40, 40}}}) {
    GuardedImage frame = frameOf(40, 40, 200), templ = blackTemplate(10, 10);
    const int32_t position[] = {c.x, c.y};
    ASSERT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), position, c.scale, 100, kMergeAlpha,
                             frame.get(), c.factor),
              kOk);
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 40; ++x) {
        const bool inside = x >= c.changed.left && x < c.changed.right && y >= c.changed.top && y < c.changed.bottom;
        ASSERT_EQ(pixelAt(*frame, x, y).y, inside ? 0 : 200) << c.x << " * " << c.scale << ": " << x << ", " << y;
      }
  }
  GuardedImage frame = frameOf(40, 40, 200), templ = blackTemplate(10, 10);
  // At scale 4 column 40 becomes 160, far past the frame, and the extremes no longer fit in 32
  // bits.
  const int32_t beyond[] = {40, 0}, farBeyond[] = {INT32_MIN, INT32_MAX};
  for (const int32_t* position : {beyond, farBeyond})
    EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), position, 4, 100, kMergeAlpha, frame.get(), 1),
              kInvalidValue);
  const int32_t lastRow[] = {0, -9};  // its pixels are 3 rows high, of which the frame's pairs of rows hold 2
  EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), lastRow, 3, 100, kMergeAlpha, frame.get(), 1),
            kInvalidValue);
  // Cut to 32 bits, the last two factors would become 0 and -1.
  for (const int64_t factor : {int64_t{INT32_MAX}, int64_t{1} << 32, INT64_MAX})
    EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), beyond, 1, 100, kMergeLightTint, frame.get(),
                             factor),
              kInvalidValue);
  // A level of 0 succeeds even off the frame, so it counts before the position does.
  EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), beyond, 1, 0, kMergeAlpha, frame.get(), 1), kOk);
}

TEST(TemplateMerge, givesTheSameOnAPool) {
  std::mt19937 random(7);
  void* pool = ozkMultithreadInit(nullptr, 4);
  GuardedImage source(kPixelNV21, 64, 102), templ(kPixelBGRA, 33, 51);
  source.fillRandom(random);
  templ.fillRandom(random);
  for (uint32_t mode = 1; mode <= 19; ++mode)
    for (int64_t scale : {1, 2, 4}) {
      GuardedImage single(kPixelNV21, 64, 102), pooled(kPixelNV21, 64, 102);
      VImgCpy(source.get(), single.get());
      VImgCpy(source.get(), pooled.get());
      ASSERT_EQ(VMergeImgTempl(nullptr, nullptr, single.get(), templ.get(), nullptr, scale, 80, mode, single.get(), 1),
                kOk);
      ASSERT_EQ(VMergeImgTempl(nullptr, pool, pooled.get(), templ.get(), nullptr, scale, 80, mode, pooled.get(), 1),
                kOk);
      bool changed = false;
      for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(testing::samePixels(plane(*single, i), plane(*pooled, i))) << mode << ", scale " << scale;
        changed |= !testing::samePixels(plane(*single, i), plane(*source, i));
      }
      // These three modes return kOk and leave both planes as they were.
      const bool works = mode != 2 && mode != 16 && mode != 19;
      EXPECT_EQ(changed, works) << "mode " << mode;
    }
  ozkMultithreadUninit(pool);
}

TEST(TemplateMerge, stripsMeetWithoutASeam) {
  std::mt19937 random(9);
  GuardedImage source(kPixelNV21, 64, 96), templ = randomTemplate(32, 48, random);
  source.fillRandom(random);
  for (const int factor : {1, 2, 4}) {
    GuardedImage whole(kPixelNV21, 64, 96), strips(kPixelNV21, 64, 96);
    VImgCpy(source.get(), whole.get());
    VImgCpy(source.get(), strips.get());
    // The source stays apart from both outputs, so a later strip never reads pixels that an
    // earlier one merged.
    const auto merge = [&](GuardedImage& image, const VRECT* strip) {
      return _MergeImgTempl_ROI(nullptr, nullptr, source.get(), templ.get(), 2, 80, kMergeMultiply, image.get(), factor,
                                strip, 0, nullptr);
    };
    ASSERT_EQ(merge(whole, nullptr), kOk);
    // The strips meet at rows 32 and 56, which are rows 8 and 14 of a copy reduced by 4. Both are
    // even, so no 2 x 2 chroma block is split.
    for (const VRECT& strip : {VRECT{0, 0, 64, 32}, {0, 32, 64, 56}, {0, 56, 64, 96}})
      ASSERT_EQ(merge(strips, &strip), kOk);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*whole, i), plane(*strips, i))) << factor;
  }
}

}  // namespace
}  // namespace kelo
