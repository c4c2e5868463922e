/*
 * Holds the merge modes against a second calculation in doubles. expectMerged walks a frame in 2 x
 * 2 blocks, asks the caller's functor for the new colour of each pixel and compares the bytes of
 * covered blocks within rounding. One test feeds it a table of modes, through mergeWhole and
 * through the entry points that exist for them, and another the tints. The remaining tests look at
 * gray templates over black, at level 0 and at the brightness pull. The random images come from
 * fixed seeds, so that a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "imagelib/base/result.h"
#include "imagelib/blend/testing/templates.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::fillRandom;
using testing::frameOf;
using testing::GuardedImage;
using testing::mergeWhole;
using testing::pixelAt;
using testing::randomTemplate;
using testing::YuvPixel;

using Color = std::array<double, 3>;  // blue, green, red

// The channels stay unclamped: u = 0 at y = 100 gives a blue of 100 - 226.8 = -126.8, which the
// modes either carry along or take for 0.
Color colorOf(const YuvPixel& pixel) {
  const double u = pixel.u - 128, v = pixel.v - 128;
  return {pixel.y + 1.772 * u, pixel.y - 0.34413 * u - 0.71414 * v, pixel.y + 1.402 * v};
}
double lumaOf(const Color& c) { return 0.114 * c[0] + 0.587 * c[1] + 0.299 * c[2]; }

template <class Blend>
Color eachChannel(const Color& a, const Color& b, Blend&& blend) {
  return {blend(a[0], b[0]), blend(a[1], b[1]), blend(a[2], b[2])};
}

// Which pixels of a 2 x 2 block its chroma comes from.
enum class Chroma { kMean, kLowerRight, kUpperLeft };

// merge(colour, luma, template pixel) gives a pixel its new colour. Every byte must be the rounded result, or the
// truncated one where the chroma is the upper left pixel's.
template <class Merge>
void expectMerged(const VImage& before, const VImage& after, const VImage& templ, Chroma chroma, Merge&& merge) {
  const int bytes = templ.u32PixelArrayFormat == kPixelGray ? 1 : 4;
  // Steps are 32768ths of a template pixel, rounded down so that no sample lies outside: 13
  // columns over 38 give 425984 / 38 = 11210, and column 37 reads 414770 >> 15 = 12, the last one.
  const int stepX = (templ.i32Width << 15) / before.i32Width, stepY = (templ.i32Height << 15) / before.i32Height;
  const auto expectByte = [&](int byte, double exact) {
    // Rounding to the nearest is off by up to 0.5 either way, truncation by up to 1 downwards.
    // Taking 0.5 off centres the truncated case, so one tolerance fits both and leaves 0.01 for
    // float errors.
    ASSERT_NEAR(byte, std::clamp(exact, 0.0, 255.0) - (chroma == Chroma::kUpperLeft ? 0.5 : 0), 0.51);
  };
  for (int y = 0; y < before.i32Height; y += 2)
    for (int x = 0; x < before.i32Width; x += 2) {
      SCOPED_TRACE(::testing::Message() << "block at " << x << ", " << y);
      bool covered = false;
      double luma[4], u = 0, v = 0;
      for (int i = 0; i < 4; ++i) {
        const int column = x + i % 2, row = y + i / 2;
        const uint8_t* over = plane(templ).row(row * stepY >> 15) + bytes * (column * stepX >> 15);
        // Alpha is the last byte of a BGRA pixel and the only one of a gray pixel. A single
        // covered pixel makes the whole block count, as the four share their chroma.
        covered |= over[bytes - 1] > 0;
        const YuvPixel pixel = pixelAt(before, column, row);
        const Color color = merge(colorOf(pixel), pixel.y, over);
        luma[i] = lumaOf(color);
        if (chroma == Chroma::kUpperLeft) {
          if (i == 0) u = 0.564 * (color[0] - luma[0]) + 128, v = 0.713 * (color[2] - luma[0]) + 128;
          continue;
        }
        // The shares of a block add up to 1 either way, four quarters or the lower right pixel
        // alone, so the offsets of 128 add up to 128 as well.
        const double share = chroma == Chroma::kMean ? 0.25 : i == 3;
        u += share * (128 - 0.16875 * color[2] - 0.33126 * color[1] + 0.5 * color[0]);
        v += share * (128 + 0.5 * color[2] - 0.41869 * color[1] - 0.08131 * color[0]);
      }
      const YuvPixel old = pixelAt(before, x, y), now = pixelAt(after, x, y);
      if (!covered) {
        // No tolerance here: a trip through BGR and back could already shift a byte, and an
        // uncovered block may not show even that.
        ASSERT_TRUE(now.y == old.y && now.u == old.u && now.v == old.v) << "not under the template";
        continue;
      }
      for (int i = 0; i < 4; ++i) expectByte(pixelAt(after, x + i % 2, y + i / 2).y, luma[i]);
      expectByte(now.u, u);
      expectByte(now.v, v);
      // A failed assertion leaves only the lambda it stands in, so without this the walk would go
      // on and report block after block.
      if (::testing::Test::HasFatalFailure()) return;
    }
}

// The template's share at a level: whole 256ths, 256ths of which an opaque template takes 255, or exact.
double wholeShare(int level, int alpha) { return 256 * level / 100 * alpha / (256 * 255.0); }
// Under an opaque pixel at level 35 this gives 8925 / 25600 = 0.3486, while wholeShare gives 89 /
// 256 = 0.3477 and exactShare 0.35.
double nearlyWholeShare(int level, int alpha) { return level * alpha / 25600.0; }
double exactShare(int level, int alpha) { return level * alpha / 25500.0; }

double softLight(double c, double t) {
  const double n = c / 255;
  return t < 128 ? c * t / 128 + (255 - 2 * t) * n * n : c * (255 - t) / 128 + (2 * t - 255) * std::sqrt(n);
}
double overlay(double c, double t) { return c > 128 ? 255 - (255 - c) * (255 - t) / 128 : c * t / 128; }
double colorBurn(double c, double t) { return t == 0 ? (c >= 255 ? 255 : 0) : 255 * std::max(c + t - 255, 0.0) / t; }

// The template's colour with the image's luma, drawn towards gray until it fits.
Color recolored(const Color& c, const Color& t) {
  const double luma = lumaOf(c);
  Color result = eachChannel(t, t, [&](double channel, double) { return channel + luma - lumaOf(t); });
  // With a braced list minmax returns values, not references, so both bounds stay as they were
  // while the loop changes the channels.
  const auto [low, high] = std::minmax({result[0], result[1], result[2]});
  for (double& k : result) {
    if (low < std::min(luma, 0.0)) k = luma + (k - luma) * luma / (luma - low);
    if (high > std::max(luma, 255.0)) k = luma + (k - luma) * (255 - luma) / (high - luma);
  }
  return result;
}

TEST(BlendModes, followsTheFormulaOfEachMode) {
  using enum Chroma;
  // A null blend marks the two modes that need the whole colour, which the functor below works out
  // itself. The choice of share also tells which modes take negative channels for 0.
  const struct {
    uint32_t mode;
    Chroma chroma;
    double (*share)(int level, int alpha);
    double (*blend)(double c, double t);
  } modes[] = {
      {kMergeMultiply, kMean, wholeShare, [](double c, double t) { return c * t / 255; }},
      {kMergeAlpha, kMean, exactShare, [](double, double t) { return t; }},
      {kMergeSoftLight, kUpperLeft, nearlyWholeShare, softLight},
      {kMergeDarken, kMean, nearlyWholeShare, [](double c, double t) { return std::min(c, t); }},
      {kMergeScreen, kLowerRight, wholeShare, [](double c, double t) { return 255 - (255 - c) * (255 - t) / 255; }},
      {kMergeOverlay, kMean, wholeShare, overlay},
      {kMergeColorBurn, kLowerRight, wholeShare, colorBurn},
      {kMergeLinearBurn, kLowerRight, wholeShare, [](double c, double t) { return std::max(c + t - 255, 0.0); }},
      {kMergeDarkerColor, kLowerRight, wholeShare, nullptr},
      {kMergeColor, kLowerRight, wholeShare, nullptr},
      {kMergeLighten, kLowerRight, wholeShare, [](double c, double t) { return std::max(c, t); }},
      {kMergeFacialLight, kMean, nearlyWholeShare, [](double c, double) { return 1.8 * c - 0.0031 * c * c - 2; }},
      {kMergeFacialDark, kMean, nearlyWholeShare, [](double c, double) { return 0.0031 * c * c + 0.2 * c + 2; }},
  };
  const struct {
    uint32_t mode, format;
    int64_t (*merge)(void*, VImage*, const VImage*, int64_t);
  } kernels[] = {
      {kMergeMultiply, kPixelNV21, MergeImg_Multiply_NV21_NEON},
      {kMergeMultiply, kPixelNV12, MergeImg_Multiply_NV12_NEON},
      {kMergeMultiply, kPixelYV12, MergeImg_Multiply_YV12_NEON},
      {kMergeAlpha, kPixelNV21, MergeImg_Alpha_NV21_NEON},
      {kMergeAlpha, kPixelNV12, MergeImg_Alpha_NV12_NEON},
      {kMergeAlpha, kPixelYV12, MergeImg_Alpha_YV12_NEON},
      {kMergeSoftLight, kPixelNV21, MergeImg_SoftLight_NV21_NEON},
      {kMergeSoftLight, kPixelNV12, MergeImg_SoftLight_NV12_NEON},
      {kMergeSoftLight, kPixelYV12, MergeImg_SoftLight_YV12_NEON},
      {kMergeOverlay, kPixelNV21, MergeImg_Overlay_NV21_NEON},
      {kMergeOverlay, kPixelNV12, MergeImg_Overlay_NV12_NEON},
      {kMergeOverlay, kPixelYV12, MergeImg_Overlay_YV12_NEON},
      {kMergeDarken, kPixelNV21, MergeImg_Darken_NV21_NEON},
  };
  std::mt19937 random(1);
  // Level 35 is one where whole 256ths lose a fraction, and 130 takes an opaque template's share
  // past 1, so that the result overshoots the blend and runs into the limits of a byte.
  for (const auto& [mode, chroma, share, blend] : modes)
    for (const int level : {35, 100, 130}) {
      SCOPED_TRACE(::testing::Message() << "mode " << mode << ", level " << level);
      const auto merge = [&, mode = mode, share = share, blend = blend](Color c, int, const uint8_t* templ) {
        const Color t = {double(templ[0]), double(templ[1]), double(templ[2])};
        if (share == nearlyWholeShare)  // these modes take negative channels for 0
          c = eachChannel(c, c, [](double channel, double) { return std::max(channel, 0.0); });
        Color to = c;
        if (blend)
          to = eachChannel(c, t, blend);
        else if (mode == kMergeColor)
          to = recolored(c, t);
        else if (c[0] + c[1] + c[2] > t[0] + t[1] + t[2])
          to = t;
        const double part = share(level, templ[3]);
        return eachChannel(c, to, [=](double a, double b) { return (1 - part) * a + part * b; });
      };
      // 13 x 9 doesn't divide 38 x 22, so the template's pixels are repeated unevenly and a block
      // can lie under several of them. The larger template further down has some of its pixels
      // skipped instead.
      GuardedImage templ = randomTemplate(13, 9, random), before(kPixelNV21, 38, 22), after(kPixelNV21, 38, 22, 3);
      // The merge writes in place, so the input has to be kept apart for the expected values.
      VImgCpy(before.fillRandom(random).get(), after.get());
      ASSERT_EQ(mergeWhole(after, templ, level, mode), kOk);
      ASSERT_NO_FATAL_FAILURE(expectMerged(*before, *after, *templ, chroma, merge));
      EXPECT_TRUE(after.intact());

      for (const auto& kernel : kernels) {
        if (kernel.mode != mode) continue;
        SCOPED_TRACE(::testing::Message() << "format " << kernel.format);
        GuardedImage image(kernel.format, 38, 22), merged(kernel.format, 38, 22, 3),
            large = randomTemplate(50, 31, random);
        VImgCpy(image.fillRandom(random).get(), merged.get());
        ASSERT_EQ(kernel.merge(nullptr, merged.get(), large.get(), level), kOk);
        ASSERT_NO_FATAL_FAILURE(expectMerged(*image, *merged, *large, chroma, merge));
        EXPECT_TRUE(merged.intact());
        // The template stands in as the image: it has pixels, but its BGRA format is one that no
        // entry point in the table merges into.
        EXPECT_EQ(kernel.merge(nullptr, large.get(), large.get(), level), kFormatMismatch);
      }
    }
}

// Over luma 0 a gray template leaves channels and a luma that are 0 but for float rounding. A
// quotient of two such errors could tint the result, and as each gray rounds in its own way, all
// 256 are tried.
TEST(BlendModes, grayTemplatesLeaveBlackGray) {
  for (int gray = 0; gray < 256; ++gray) {
    GuardedImage frame = frameOf(2, 2, 0), templ(kPixelBGRA, 2, 2);
    templ.fill(0, static_cast<uint8_t>(gray));
    ASSERT_EQ(mergeWhole(frame, templ, 100, kMergeColor), kOk);
    ASSERT_EQ(pixelAt(*frame, 0, 0).y, 0) << gray;
    ASSERT_EQ(pixelAt(*frame, 0, 0).u, 128) << gray;
  }
}

// How strongly a tint takes to a luma.
double tintWeight(double y, bool darkening) {
  if (!darkening) return y < 76 ? 0 : y <= 85 ? 0.08 * y - 6 : y <= 150 ? 0.8 + 0.2 * (y - 85) / 65 : 1;
  if (y <= 180) return std::clamp(0.5 + 0.025 * (y - 150), 0.5, 1.0);
  if (y <= 205) return 0.2304 * y - 0.00064 * y * y - 19.736;
  return y <= 215 ? 0.6 - 0.03 * (y - 205) : 0.3;
}

TEST(BlendModes, tintsByLuma) {
  // Each row pairs a mean with the tint that has to come of it. In the first light one red rises
  // to 255 and its lead over the others is halved, from 70 to 35 and from 40 to 20.
  const struct {
    Color mean;  // of the skin
    bool darkening;
    Color tint;
  } cases[] = {
      {{110, 130, 210}, true, {35, 55, 210}},    // red leads: the others fall by 210 - 135
      {{180, 200, 240}, true, {95, 115, 240}},   // by no more than to 155
      {{200, 90, 100}, true, {130, 20, 100}},    // blue leads
      {{100, 220, 160}, true, {10, 130, 160}},   // green leads
      {{250, 250, 230}, true, {250, 250, 230}},  // none does
      {{110, 140, 180}, false, {220, 235, 255}}, {{100, 50, 160}, false, {217, 185, 255}},
      {{0, 100, 200}, false, {179, 217, 255}},
  };
  std::mt19937 random(2);
  for (const auto& c : cases)
    for (const uint32_t format : {kPixelBGRA, kPixelGray}) {
      SCOPED_TRACE(::testing::Message() << "tint of " << c.mean[0] << ", " << c.mean[1] << ", " << c.mean[2]);
      GuardedImage templ = randomTemplate(13, 9, random, format), before(kPixelNV21, 38, 22), after(kPixelNV21, 38, 22);
      VImgCpy(before.fillRandom(random).get(), after.get());
      const auto packed = [](const Color& color, int blue, int red) {
        return uint32_t(color[0]) << blue | uint32_t(color[1]) << 8 | uint32_t(color[2]) << red;
      };
      // Above 100, so that an opaque pixel's share of 1.2 has to be capped at 1 before the luma's
      // weight applies.
      constexpr int kLevel = 120;
      // Gray templates go with the finished tint, blue in the lowest byte, to the entry point for
      // a given colour. BGRA ones go through mergeWhole with the mean, red in the lowest byte,
      // from which the tint is still to be derived.
      const int64_t result = format == kPixelGray
                                 ? MergeImg_AlphaWithRGB_NEON(nullptr, after.get(), templ.get(), packed(c.tint, 0, 16),
                                                              kLevel, c.darkening)
                                 : mergeWhole(after, templ, kLevel, c.darkening ? kMergeDarkeningTint : kMergeLightTint,
                                              packed(c.mean, 16, 0));
      ASSERT_EQ(result, kOk);
      expectMerged(*before, *after, *templ, Chroma::kMean, [&](const Color& color, int luma, const uint8_t* over) {
        const int alpha = over[format == kPixelGray ? 0 : 3];
        const double share = std::min(exactShare(kLevel, alpha), 1.0) * tintWeight(luma, c.darkening);
        return eachChannel(color, c.tint, [&](double from, double to) {
          const double tinted = (1 - share) * from + share * to;
          return c.darkening ? std::min(from, tinted) : tinted;
        });
      });
    }
}

TEST(BlendModes, changesNothingAtLevelZero) {
  std::mt19937 random(11);
  GuardedImage before(kPixelNV21, 16, 16), templ = randomTemplate(16, 16, random);
  before.fillRandom(random);
  // Counting through the numbers reaches modes that have no row in the table above, and the planes
  // are then compared without any tolerance.
  for (uint32_t mode = 1; mode <= 18; ++mode) {
    GuardedImage after(kPixelNV21, 16, 16);
    VImgCpy(before.get(), after.get());
    ASSERT_EQ(mergeWhole(after, templ, 0, mode, 0x808080), kOk);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*before, i), plane(*after, i))) << mode;
  }
}

TEST(BlendModes, hsvPullsOnlyBrightPixelsToTheMean) {
  testing::LogCapture log;
  std::mt19937 random(4);
  constexpr int kLevel = 60;
  // The template has the frame's size, so the alpha over a pixel lies at the same coordinates.
  // Random bytes go into the luma plane alone, which keeps the frame gray.
  GuardedImage templ = randomTemplate(38, 22, random), before = frameOf(38, 22, 0), after = frameOf(38, 22, 0);
  fillRandom(plane(*before), random);
  VImgCpy(before.get(), after.get());
  ASSERT_EQ(mergeWhole(after, templ, kLevel, kMergeAlphaInHsv), kOk);
  const auto alphaAt = [&](int x, int y) { return plane(*templ).row(y)[4 * x + 3]; };
  double sum = 0, count = 0;
  for (int y = 0; y < 22; ++y)
    for (int x = 0; x < 38; ++x)
      if (alphaAt(x, y)) sum += pixelAt(*before, x, y).y, ++count;
  // The limit is nine tenths of the mean over covered pixels, for which alpha counts only as zero
  // or not.
  const double limit = 0.9 * sum / count;
  for (int y = 0; y < 22; ++y)
    for (int x = 0; x < 38; ++x) {
      const double luma = pixelAt(*before, x, y).y;  // of gray pixels, whose brightness it is
      // The minimum leaves pixels below the limit alone. With a limit of 120, a luma of 200 under
      // an opaque pixel falls by 0.6 * 80 to 152.
      const double pulled = luma + exactShare(kLevel, alphaAt(x, y)) * std::min(limit - luma, 0.0);
      ASSERT_NEAR(pixelAt(*after, x, y).y, pulled, 0.51) << x << ", " << y;
    }
  // Without a covered pixel there is no mean to pull towards, which the merge reports as 1.
  templ.fill(0, 0);
  EXPECT_EQ(mergeWhole(after, templ, kLevel, kMergeAlphaInHsv), 1);
}

}  // namespace
}  // namespace kelo
