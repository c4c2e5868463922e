/*
 * Checks template merging, masked block mixing and image rebuilding by recomputing the expected
 * pixels in plain, mostly floating-point arithmetic and comparing them with what the library
 * wrote. For the blend and tint modes, a test fills a frame and a template from a fixed seed,
 * keeps an untouched copy, merges into the other one and hands both to expectMerged with a lambda
 * that models the mode. That function turns each pixel into an unclamped colour, applies the
 * lambda and turns the result back into luma and block chroma. Further tests compare two runs that
 * must agree, such as pooled and single, or strips and whole, and pin the return codes for input
 * that is refused.
 */
#include "kelo/blend.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <vector>

#include "imagelib/base/owned.h"
#include "imagelib/base/result.h"
#include "kelo/resize.h"
#include "phone/ozk_cv.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::fillRandom;
using testing::GuardedBlock;
using testing::GuardedImage;

struct YuvPixel {
  int y, u, v;
};

// Reads one pixel whatever the layout, so the checks can treat the formats alike. The four pixels
// of a 2 x 2 block share one chroma sample: columns 4 and 5 both read bytes 4 and 5 of an
// interleaved row. NV21 stores v first in the pair, NV12 stores u first, and YV12 keeps v in plane
// 1 and u in plane 2.
YuvPixel pixelAt(const VImage& image, int x, int y) {
  const int luma = plane(image).row(y)[x];
  const uint8_t* chroma = plane(image, 1).row(y / 2);
  if (image.u32PixelArrayFormat == kPixelYV12) return {luma, plane(image, 2).row(y / 2)[x / 2], chroma[x / 2]};
  const uint8_t* pair = chroma + x / 2 * 2;
  return image.u32PixelArrayFormat == kPixelNV21 ? YuvPixel{luma, pair[1], pair[0]} : YuvPixel{luma, pair[0], pair[1]};
}

// Chroma 128 is the neutral value, so the frame is a uniform gray of the given luma.
GuardedImage frameOf(int width, int height, int y) {
  GuardedImage frame(kPixelNV21, width, height);
  frame.fill(0, static_cast<uint8_t>(y)).fill(1, 128);
  return frame;
}

// Every fourth byte is alpha and is set to 255, so the template is opaque. Merged at level 100
// with kMergeAlpha, it drives luma to 0, which makes the area it touched easy to see.
GuardedImage blackTemplate(int width, int height) {
  GuardedImage templ(kPixelBGRA, width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < 4 * width; ++x) plane(*templ).row(y)[x] = x % 4 == 3 ? 255 : 0;
  return templ;
}

// A third of its pixels covers nothing and a third all; some channels are empty.
GuardedImage randomTemplate(int width, int height, std::mt19937& random, uint32_t format = kPixelBGRA) {
  GuardedImage templ(format, width, height);
  templ.fillRandom(random);
  const Plane bytes = plane(*templ);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < bytes.width; ++x) {
      // A gray template has nothing but coverage, so each of its bytes counts as alpha; in BGRA
      // only byte 3 does.
      const bool isAlpha = format == kPixelGray || x % 4 == 3;
      if (random() % (isAlpha ? 3 : 8) == 0) bytes.row(y)[x] = 0;
      // Runs after the zeroing, and a zero byte stays zero. Of the two thirds that remain, half
      // are raised to 255 and the rest keep their random value, so empty, opaque and partial
      // coverage all occur.
      if (isAlpha && random() % 2) bytes.row(y)[x] |= bytes.row(y)[x] ? 255 : 0;
    }
  return templ;
}

using Color = std::array<double, 3>;  // blue, green, red

// Full-range YCbCr to RGB, deliberately left unclamped: y = 0 with u = 0 gives a blue of about
// -226.8. Clamping here would change the results of modes that work on the out-of-range values.
Color colorOf(const YuvPixel& pixel) {
  const double u = pixel.u - 128, v = pixel.v - 128;
  return {pixel.y + 1.772 * u, pixel.y - 0.34413 * u - 0.71414 * v, pixel.y + 1.402 * v};
}
double lumaOf(const Color& c) { return 0.114 * c[0] + 0.587 * c[1] + 0.299 * c[2]; }

// Applies one scalar formula to blue, green and red in turn. A caller whose formula needs one
// operand can pass the same colour twice.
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
  // The coverage byte is the last of a template pixel in both formats, so over[bytes - 1] finds it
  // for 1 and for 4 bytes.
  const int bytes = templ.u32PixelArrayFormat == kPixelGray ? 1 : 4;
  // Steps through the template in 15-bit fixed point, rounded down. For a template 13 wide over an
  // image 38 wide the step is 425984 / 38 = 11210, and column 37 lands on 414770 >> 15 = 12, the
  // last template column. The expected values depend on this same truncation.
  const int stepX = (templ.i32Width << 15) / before.i32Width, stepY = (templ.i32Height << 15) / before.i32Height;
  const auto expectByte = [&](int byte, double exact) {
    // Rounding allows half a step either way plus a little slack. For truncated results the centre
    // moves down by half, so an exact 99.9 accepts 99 but not 100. The assertion leaves only this
    // lambda when it fails, which is why the loop below asks for fatal failures itself.
    ASSERT_NEAR(byte, std::clamp(exact, 0.0, 255.0) - (chroma == Chroma::kUpperLeft ? 0.5 : 0), 0.51);
  };
  // Works block by block and reads x + 1 and y + 1 without a check, so both sizes of the image
  // must be even.
  for (int y = 0; y < before.i32Height; y += 2)
    for (int x = 0; x < before.i32Width; x += 2) {
      SCOPED_TRACE(::testing::Message() << "block at " << x << ", " << y);
      bool covered = false;
      double luma[4], u = 0, v = 0;
      for (int i = 0; i < 4; ++i) {
        const int column = x + i % 2, row = y + i / 2;
        const uint8_t* over = plane(templ).row(row * stepY >> 15) + bytes * (column * stepX >> 15);
        // One covered pixel is enough to have the whole block recomputed, since its chroma is
        // shared. The uncovered pixels then take part with a share of 0.
        covered |= over[bytes - 1] > 0;
        const YuvPixel pixel = pixelAt(before, column, row);
        const Color color = merge(colorOf(pixel), pixel.y, over);
        luma[i] = lumaOf(color);
        if (chroma == Chroma::kUpperLeft) {
          // The scaled differences blue - luma and red - luma give the chroma of the first pixel.
          // The other three pixels still pass through the loop, because their luma is compared as
          // well.
          if (i == 0) u = 0.564 * (color[0] - luma[0]) + 128, v = 0.713 * (color[2] - luma[0]) + 128;
          continue;
        }
        // Either each pixel gives a quarter, or pixel 3, at x + 1 and y + 1, gives everything and
        // the others nothing.
        const double share = chroma == Chroma::kMean ? 0.25 : i == 3;
        u += share * (128 - 0.16875 * color[2] - 0.33126 * color[1] + 0.5 * color[0]);
        v += share * (128 + 0.5 * color[2] - 0.41869 * color[1] - 0.08131 * color[0]);
      }
      const YuvPixel old = pixelAt(before, x, y), now = pixelAt(after, x, y);
      // A block without coverage must keep its exact bytes. Comparing it with the formula would
      // let a rounding error from the trip through RGB go unnoticed.
      if (!covered) {
        ASSERT_TRUE(now.y == old.y && now.u == old.u && now.v == old.v) << "not under the template";
        continue;
      }
      for (int i = 0; i < 4; ++i) expectByte(pixelAt(after, x + i % 2, y + i / 2).y, luma[i]);
      expectByte(now.u, u);
      expectByte(now.v, v);
      if (::testing::Test::HasFatalFailure()) return;
    }
}

// The template's share at a level: whole 256ths, 256ths of which an opaque template takes 255, or exact.
double wholeShare(int level, int alpha) { return 256 * level / 100 * alpha / (256 * 255.0); }
// At level 100 an opaque template reaches 25500 / 25600, which is 255 / 256. In wholeShare the
// level is first cut to whole 256ths, so level 35 becomes 8960 / 100 = 89 and an opaque pixel
// takes 89 / 256.
double nearlyWholeShare(int level, int alpha) { return level * alpha / 25600.0; }
// Reaches exactly 1 for an opaque pixel at level 100 and 1.3 at level 130. A share above 1
// overshoots the blended colour, and expectByte clamps only the final byte.
double exactShare(int level, int alpha) { return level * alpha / 25500.0; }

// The template's channel picks the branch: below 128 it mixes in the square of the image's
// channel, otherwise its square root. A negative c would make the root NaN, so the caller raises
// negative channels to 0 first.
double softLight(double c, double t) {
  const double n = c / 255;
  return t < 128 ? c * t / 128 + (255 - 2 * t) * n * n : c * (255 - t) / 128 + (2 * t - 255) * std::sqrt(n);
}
// Here the image's channel picks the branch, not the template's. With t = 200, c = 64 gives 100
// and c = 192 gives 255 - 63 * 55 / 128, about 227.9.
double overlay(double c, double t) { return c > 128 ? 255 - (255 - c) * (255 - t) / 128 : c * t / 128; }
// The case t = 0 is split off to avoid dividing by zero. Otherwise c = 200 and t = 100 give 255 *
// 55 / 100 = 140.25, and anything with c + t up to 255 gives 0.
double colorBurn(double c, double t) { return t == 0 ? (c >= 255 ? 255 : 0) : 255 * std::max(c + t - 255, 0.0) / t; }

// The template's colour with the image's luma, drawn towards gray until it fits.
Color recolored(const Color& c, const Color& t) {
  const double luma = lumaOf(c);
  // Adding one offset to all channels moves the luma by just that offset, because the luma weights
  // sum to 1. The result therefore has the luma of c and the channel differences of t.
  Color result = eachChannel(t, t, [&](double channel, double) { return channel + luma - lumaOf(t); });
  // Taken before the loop changes the channels, so that all three shrink by the same factor.
  const auto [low, high] = std::minmax({result[0], result[1], result[2]});
  for (double& k : result) {
    // With luma 50 and a lowest channel of -30, distances from luma shrink by 50 / 80 and that
    // channel lands on 0. Comparing with the smaller of luma and 0 keeps the divisor positive even
    // if luma itself is slightly negative.
    if (low < std::min(luma, 0.0)) k = luma + (k - luma) * luma / (luma - low);
    if (high > std::max(luma, 255.0)) k = luma + (k - luma) * (255 - luma) / (high - luma);
  }
  return result;
}

// Merges in place, with the image as both source and output, at scale 1 and reduction factor 1 and
// without a strip. Callers must copy the image beforehand if they want to compare.
int64_t mergeWhole(GuardedImage& image, GuardedImage& templ, int level, uint32_t mode, uint32_t meanColor = 0) {
  return _MergeImgTempl_ROI(nullptr, nullptr, image.get(), templ.get(), 1, level, mode, image.get(), 1, nullptr,
                            meanColor, nullptr);
}

TEST(TemplateMerge, followsTheFormulaOfEachMode) {
  using enum Chroma;
  // Pairs each mode with its chroma source, its rounding of the share and its channel formula. A
  // null formula marks a mode that has to look at all three channels together; the merge lambda
  // handles those two by hand.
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
  // Format-specific kernels called directly, past the dispatch in _MergeImgTempl_ROI. They are
  // held to the same formulas as the mode they belong to.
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
  for (const auto& [mode, chroma, share, blend] : modes)
    for (const int level : {35, 100, 130}) {
      SCOPED_TRACE(::testing::Message() << "mode " << mode << ", level " << level);
      const auto merge = [&, mode = mode, share = share, blend = blend](Color c, int, const uint8_t* templ) {
        const Color t = {double(templ[0]), double(templ[1]), double(templ[2])};
        // Comparing the function pointer is how these modes are recognised, so a new row that uses
        // nearlyWholeShare gets the clamping too.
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
      // The 13 x 9 template is enlarged over the 38 x 22 frame, while the kernels below get a 50 x
      // 31 one that is reduced, so steps below and above one template pixel are both covered.
      GuardedImage templ = randomTemplate(13, 9, random), before(kPixelNV21, 38, 22), after(kPixelNV21, 38, 22, 3);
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
        // Passes the BGRA template as the target as well, a format these kernels must turn down.
        EXPECT_EQ(kernel.merge(nullptr, large.get(), large.get(), level), kFormatMismatch);
      }
    }
}

TEST(TemplateMerge, grayTemplatesLeaveBlackGray) {
  for (int gray = 0; gray < 256; ++gray) {
    GuardedImage frame = frameOf(2, 2, 0), templ(kPixelBGRA, 2, 2);
    // Fills alpha along with the colours, so coverage rises with the gray value from none to
    // opaque. With luma 0, the recoloured pixel has to stay black with neutral chroma at every one
    // of these shares.
    templ.fill(0, static_cast<uint8_t>(gray));
    ASSERT_EQ(mergeWhole(frame, templ, 100, kMergeColor), kOk);
    ASSERT_EQ(pixelAt(*frame, 0, 0).y, 0) << gray;
    ASSERT_EQ(pixelAt(*frame, 0, 0).u, 128) << gray;
  }
}

// How strongly a tint takes to a luma.
double tintWeight(double y, bool darkening) {
  // Lightening starts at luma 76 with 0.08, reaches 0.8 at 85 and then climbs slowly to 1 at 150.
  if (!darkening) return y < 76 ? 0 : y <= 85 ? 0.08 * y - 6 : y <= 150 ? 0.8 + 0.2 * (y - 85) / 65 : 1;
  // Darkening holds 0.5 up to luma 150 and is full from 170 to 180. The curve after that falls to
  // 0.6 at 205 and the line to 0.3 at 215, so the pieces meet without a jump.
  if (y <= 180) return std::clamp(0.5 + 0.025 * (y - 150), 0.5, 1.0);
  if (y <= 205) return 0.2304 * y - 0.00064 * y * y - 19.736;
  return y <= 215 ? 0.6 - 0.03 * (y - 205) : 0.3;
}

TEST(TemplateMerge, tintsByLuma) {
  const struct {
    Color mean;  // of the skin
    bool darkening;
    // The tint that the BGRA path must derive from the mean by itself; the gray kernel is handed
    // it directly. In the lightening rows the leading channel becomes 255 and the others keep
    // their proportions below it: gaps of 70 and 40 become 35 and 20.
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
      // The two entry points want opposite byte orders. The tint goes in with blue in the low
      // byte, the mean with red there, so the mean {110, 130, 210} becomes 0x6E82D2.
      const auto packed = [](const Color& color, int blue, int red) {
        return uint32_t(color[0]) << blue | uint32_t(color[1]) << 8 | uint32_t(color[2]) << red;
      };
      // Above 100 on purpose: an opaque pixel would get a share of 1.2, and the model below
      // expects it to be held at 1 before the luma weight is applied.
      constexpr int kLevel = 120;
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
          // Darkening must not raise a channel: where the tint is brighter than the pixel, the
          // pixel's own value stays.
          return c.darkening ? std::min(from, tinted) : tinted;
        });
      });
    }
}

TEST(TemplateMerge, meansTheSkinUnderTheTemplate) {
  std::mt19937 random(3);
  // The small frame is averaged over every pixel, the large one over every second row and column.
  // The step is part of the expected result, as random content would give another mean.
  for (const auto& [width, height, step] : {std::tuple{38, 22, 1}, {402, 202, 2}}) {
    GuardedImage region(kPixelNV21, width, height), templ = randomTemplate(13, 9, random);
    region.fillRandom(random);
    double weight = 0, y = 0, u = 0, v = 0;
    for (int row = 0; row <= height - step; row += step)
      for (int x = 0; x <= width - step; x += step) {
        const YuvPixel pixel = pixelAt(*region, x, row);
        const int stepX = (13 << 15) / width, stepY = (9 << 15) / height;
        // Pixels with luma below 80 carry no weight; from 80 on they count by the template's
        // alpha.
        const int alpha = pixel.y < 80 ? 0 : plane(*templ).row(row * stepY >> 15)[4 * (x * stepX >> 15) + 3];
        weight += alpha, y += alpha * pixel.y, u += alpha * pixel.u, v += alpha * pixel.v;
      }
    // Only luma is reduced to nine tenths. The chroma means go into the colour unchanged.
    const double mean = 0.9 * y / weight, du = u / weight - 128, dv = v / weight - 128;
    const uint32_t color = _GetMeanBGR(nullptr, region.get(), templ.get());
    // Red sits in the low byte and blue in the third, the order in which mergeWhole is given its
    // meanColor.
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
    // Luma 200 times 0.9 is 180, or 0xB4, and neutral chroma makes all three channels equal.
    EXPECT_EQ(_GetMeanBGR(nullptr, region.get(), templ.get()), 0xB4B4B4) << format;
  }
  for (const uint32_t format : {kPixelGray, kPixelBGR, kPixelBGRA, kPixelYUV444})
    EXPECT_EQ(_GetMeanBGR(nullptr, GuardedImage(format, 4, 4).get(), templ.get()), 0) << format;
}

TEST(TemplateMerge, tintsThroughGrayTemplates) {
  GuardedImage opaque(kPixelGray, 16, 16), bgra(kPixelBGRA, 16, 16);
  opaque.fill(0, 255);
  bgra.fill(0, 255);
  for (const uint32_t mode : {kMergeDarkeningTint, kMergeLightTint})
    for (const int64_t scale : {1, 4})
      for (const int64_t factor : {1, 2}) {
        SCOPED_TRACE(::testing::Message() << "mode " << mode << ", scale " << scale << ", factor " << factor);
        // At luma 170 both tints have full weight, so neither mode can pass by leaving the frame
        // alone.
        GuardedImage gray = frameOf(32, 32, 170), coloured = frameOf(32, 32, 170), before = frameOf(32, 32, 170);
        for (GuardedImage* image : {&gray, &coloured, &before}) image->fill(1, 120);
        EXPECT_EQ(
            VMergeImgTempl(nullptr, nullptr, gray.get(), opaque.get(), nullptr, scale, 100, mode, gray.get(), factor),
            kOk);
        ASSERT_EQ(VMergeImgTempl(nullptr, nullptr, coloured.get(), bgra.get(), nullptr, scale, 100, mode,
                                 coloured.get(), factor),
                  kOk);
        // Two merges that did nothing would also agree, so first make sure that the luma moved.
        EXPECT_FALSE(testing::samePixels(plane(*gray), plane(*before)));
        for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*gray, i), plane(*coloured, i)));
      }
  // The frame must have chroma even for a tint, and a gray template is accepted for the tints but
  // not for kMergeAlpha.
  EXPECT_EQ(mergeWhole(opaque, opaque, 100, kMergeLightTint), kFormatMismatch);
  GuardedImage frame = frameOf(16, 16, 170);
  EXPECT_EQ(mergeWhole(frame, opaque, 100, kMergeAlpha), kFormatMismatch);
}

// A level of 0 must return the exact bytes, without even the rounding of a conversion to RGB and
// back.
TEST(TemplateMerge, changesNothingAtLevelZero) {
  std::mt19937 random(11);
  GuardedImage before(kPixelNV21, 16, 16), templ = randomTemplate(16, 16, random);
  before.fillRandom(random);
  for (uint32_t mode = 1; mode <= 18; ++mode) {
    GuardedImage after(kPixelNV21, 16, 16);
    VImgCpy(before.get(), after.get());
    ASSERT_EQ(mergeWhole(after, templ, 0, mode, 0x808080), kOk);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*before, i), plane(*after, i))) << mode;
  }
}

TEST(TemplateMerge, handsTheFrameOnWhenAModeFailsOnTheReducedCopy) {
  testing::LogCapture log;
  std::mt19937 random(12);
  GuardedImage frame(kPixelNV21, 32, 32), out(kPixelNV21, 32, 32), transparent(kPixelBGRA, 32, 32);
  frame.fillRandom(random);
  transparent.fill(0, 0);
  // A fully transparent template leaves this mode nothing to average, and it reports 1. With
  // factor 2 the work happens on a reduced copy, yet the separate output must still receive the
  // frame unchanged.
  EXPECT_EQ(_MergeImgTempl_ROI(nullptr, nullptr, frame.get(), transparent.get(), 1, 100, kMergeAlphaInHsv, out.get(), 2,
                               nullptr, 0, nullptr),
            1);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*frame, i), plane(*out, i)));
}

TEST(TemplateMerge, onlyOverlaysRefuseEmptyImages) {
  GuardedImage templ = blackTemplate(2, 2);
  GuardedImage frame = frameOf(2, 2, 0);
  VImage empty = *frame;
  empty.i32Width = 0;
  EXPECT_EQ(MergeImg_Overlay_NV21_NEON(nullptr, &empty, templ.get(), 100), kInvalidValue);
  EXPECT_EQ(MergeImg_Multiply_NV21_NEON(nullptr, &empty, templ.get(), 100), kOk);
}

TEST(TemplateMerge, placesAndClipsTheTemplate) {
  struct Case {
    int x, y;
    int64_t scale, factor;
    // The pixels expected to turn black, right and bottom excluded. Positions are multiplied by
    // the scale: {3, 5} at scale 2 starts at {6, 10}, and 10 template pixels cover 20. With factor
    // 2 the area is 2 pixels smaller on each side. At x = -4 only columns 0 to 5 remain.
    VRECT changed;
  };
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
  // Multiplied by the scale of 4, the second position no longer fits in 32 bits; it must be
  // refused and not wrap round into the frame.
  const int32_t beyond[] = {40, 0}, farBeyond[] = {INT32_MIN, INT32_MAX};
  for (const int32_t* position : {beyond, farBeyond})
    EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), position, 4, 100, kMergeAlpha, frame.get(), 1),
              kInvalidValue);
  // The same kind of position is accepted at level 0, where there is nothing to merge.
  EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), beyond, 1, 0, kMergeAlpha, frame.get(), 1), kOk);
}

// Splitting the work over a pool must not change a byte at any scale. The comparison with the
// source shows that the agreement isn't merely between two untouched frames.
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
      // Modes 2, 16 and 19 return kOk but leave the frame as it was.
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
    const auto merge = [&](GuardedImage& image, const VRECT* strip) {
      // Reads from source and writes elsewhere, so a strip never sees rows that an earlier strip
      // has already merged.
      return _MergeImgTempl_ROI(nullptr, nullptr, source.get(), templ.get(), 2, 80, kMergeMultiply, image.get(), factor,
                                strip, 0, nullptr);
    };
    ASSERT_EQ(merge(whole, nullptr), kOk);
    // Strips of unequal height that together cover all 96 rows. Their borders, 32 and 56, are
    // multiples of 8 and so fall on even rows of the reduced copy even at factor 4.
    for (const VRECT& strip : {VRECT{0, 0, 64, 32}, {0, 32, 64, 56}, {0, 56, 64, 96}})
      ASSERT_EQ(merge(strips, &strip), kOk);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*whole, i), plane(*strips, i))) << factor;
  }
}

TEST(TemplateMerge, hsvPullsOnlyBrightPixelsToTheMean) {
  testing::LogCapture log;
  std::mt19937 random(4);
  constexpr int kLevel = 60;
  GuardedImage templ = randomTemplate(38, 22, random), before = frameOf(38, 22, 0), after = frameOf(38, 22, 0);
  // Randomises the luma plane alone; chroma stays at 128, so each pixel is gray.
  fillRandom(plane(*before), random);
  VImgCpy(before.get(), after.get());
  ASSERT_EQ(mergeWhole(after, templ, kLevel, kMergeAlphaInHsv), kOk);
  const auto alphaAt = [&](int x, int y) { return plane(*templ).row(y)[4 * x + 3]; };
  double sum = 0, count = 0;
  for (int y = 0; y < 22; ++y)
    for (int x = 0; x < 38; ++x)
      if (alphaAt(x, y)) sum += pixelAt(*before, x, y).y, ++count;
  // Nine tenths of the mean luma under the template. Each pixel with any coverage counts once,
  // however faint its alpha.
  const double limit = 0.9 * sum / count;
  for (int y = 0; y < 22; ++y)
    for (int x = 0; x < 38; ++x) {
      const double luma = pixelAt(*before, x, y).y;  // of gray pixels, whose brightness it is
      // The minimum with 0 leaves pixels below the limit alone. With a limit of 110 and an opaque
      // template, luma 210 moves by 0.6 * -100 to 150.
      const double pulled = luma + exactShare(kLevel, alphaAt(x, y)) * std::min(limit - luma, 0.0);
      ASSERT_NEAR(pixelAt(*after, x, y).y, pulled, 0.51) << x << ", " << y;
    }
  templ.fill(0, 0);
  EXPECT_EQ(mergeWhole(after, templ, kLevel, kMergeAlphaInHsv), 1);
}

TEST(BlockMerge, mixesThroughAMaskOfAnyScale) {
  std::mt19937 random(5);
  for (const auto& [maskWidth, maskHeight] : {std::pair{11, 5}, {37, 21}, {50, 60}}) {
    GuardedBlock<uint8_t> base(37, 21), overlay(37, 21), out(37, 21), mask(maskWidth, maskHeight);
    for (const auto* block : {&base, &overlay, &mask}) fillRandom(block->plane(), random);
    // Makes sure that both ends of the mask's range occur, whatever the random fill produced.
    mask.at(0, 0) = 0, mask.at(maskWidth / 2, maskHeight / 2) = 255;
    const VRECT part = {3, 2, 30, 19};  // sees its own part of the mask
    // The part has to come first: pixels outside it are expected to hold the 0xCD the block starts
    // with, and merging the whole block would overwrite them.
    for (const VRECT* rect : {&part, static_cast<const VRECT*>(nullptr)}) {
      ASSERT_EQ(rect ? VMergeBlkByMaskEx(base.get(), overlay.get(), out.get(), mask.get(), rect)
                     : VMergeBlkByMask(base.get(), overlay.get(), out.get(), mask.get()),
                kOk);
      for (int y = 0; y < 21; ++y)
        for (int x = 0; x < 37; ++x) {
          const int step = (maskWidth << 16) / 37;  // also from row to row, as strips are merged under a whole mask
          // Since rows use the step taken from the widths, a flat mask can run out: at 11 x 5 the
          // step is 19483, and row 20 would read mask row 5, so it is held at 4.
          const int share = mask.at(x * step >> 16, std::min(y * step >> 16, maskHeight - 1));
          // Share 0 gives exactly the base and share 255 exactly the overlay, because the added
          // 128 is lost in the division.
          const int mixed = ((255 - share) * base.at(x, y) + share * overlay.at(x, y) + 128) / 255;
          const bool isInside = !rect || (x >= 3 && x < 30 && y >= 2 && y < 19);
          ASSERT_EQ(out.at(x, y), isInside ? mixed : 0xCD) << x << ", " << y;
        }
      EXPECT_TRUE(out.intact());
    }
    // An empty mask counts as full coverage, so the overlay is copied whole.
    const VBLK none = {};
    ASSERT_EQ(VMergeBlkByMask(base.get(), overlay.get(), out.get(), &none), kOk);
    EXPECT_TRUE(testing::samePixels(overlay.plane(), out.plane()));
  }
  GuardedBlock<uint8_t> block(8, 6), other(7, 6);
  EXPECT_EQ(VMergeBlkByMask(block.get(), other.get(), block.get(), block.get()), kInvalidValue);
}

// A sample of a plane enlarged by four, the first pixels on each other.
int fourfold(const Plane& low, int channels, int x, int y) {
  // Splits a byte index into pixel, phase and channel. With 2 channels, byte 11 is pixel 5, so it
  // lies between low columns 1 and 2 with weights 3 and 1. At the right and lower edges the last
  // sample is repeated.
  const int column = x / channels / 4, right = std::min(column + 1, low.width / channels - 1), i = x / channels % 4;
  const int row = y / 4, below = std::min(row + 1, low.height - 1), j = y % 4;
  const auto at = [&](int atRow, int atColumn) { return low.row(atRow)[atColumn * channels + x % channels]; };
  return ((4 - j) * ((4 - i) * at(row, column) + i * at(row, right)) +
          j * ((4 - i) * at(below, column) + i * at(below, right)) + 8) /
         16;
}

// The output must be the frame plus the difference between the enlarged edited and unedited low
// copies. The two copies are filled independently, so edits are large, go both ways and often hit
// the clamp.
TEST(Rebuild, carriesTheEditAndKeepsTheDetail) {
  std::mt19937 random(8);
  for (const auto& [factor, width, height, mode] : {std::tuple{4, 48, 32, kResizeBilinear},
                                                    {4, 2096, 20, kResizeBilinear},  // more than one piece a row
                                                    {2, 48, 16, kResizeBilinear},
                                                    {4, 48, 16, kResizeNearest}}) {
    SCOPED_TRACE(::testing::Message() << "factor " << factor << ", " << height << " rows, mode " << mode);
    GuardedImage frame(kPixelNV21, width, height), out(kPixelNV21, width, height, 3);
    GuardedImage before(kPixelNV21, width / factor, 32 / factor), after(kPixelNV21, width / factor, 32 / factor, 3);
    GuardedImage enlargedBefore(kPixelNV21, width, 32), enlargedAfter(kPixelNV21, width, 32);
    for (GuardedImage* image : {&frame, &before, &after}) image->fillRandom(random);
    // The low copies stand for 32 rows, while the frame may be only the last rows of them. A frame
    // of 20 rows at factor 4 starts at low row 3.
    const int64_t lowRow = (32 - height) / factor;
    ASSERT_EQ(VImgRebuild(nullptr, frame.get(), before.get(), after.get(), lowRow, mode, out.get(), nullptr), kOk);
    VImgResize(nullptr, before.get(), enlargedBefore.get(), mode);
    VImgResize(nullptr, after.get(), enlargedAfter.get(), mode);
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < height >> i; ++y)
        for (int x = 0; x < width; ++x) {
          // Chroma has half the rows, so its offset halves too: 12 luma rows skipped are 6 chroma
          // rows.
          const int row = y + ((32 - height) >> i);
          const auto enlarged = [&](GuardedImage& low, GuardedImage& whole) {
            // Bilinear enlargement by four is checked against its own integer formula, the other
            // cases against VImgResize. The plane index plus one is the number of interleaved
            // channels.
            return factor == 4 && mode == kResizeBilinear ? fourfold(plane(*low, i), i + 1, x, row)
                                                          : plane(*whole, i).row(row)[x];
          };
          const int edit = enlarged(after, enlargedAfter) - enlarged(before, enlargedBefore);
          ASSERT_EQ(plane(*out, i).row(y)[x], std::clamp(plane(*frame, i).row(y)[x] + edit, 0, 255))
              << "plane " << i << ": " << x << ", " << y;
        }
    EXPECT_TRUE(out.intact());
  }
}

TEST(Rebuild, readsTheRecordOfStripsOnlyWhereOthersMayWait) {
  GuardedImage frame(kPixelNV21, 48, 32), out(kPixelNV21, 48, 32), half(kPixelNV21, 24, 16), quarter(kPixelNV21, 12, 8);
  // A null record and an index outside its count would be refused if they were looked at. They go
  // unnoticed at factor 4, and at factor 2 when the output is a separate image.
  VSTRIPSYNC unread = {nullptr, 7, 0};
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), quarter.get(), quarter.get(), 0, 1, frame.get(), &unread), kOk);
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), half.get(), half.get(), 0, 1, out.get(), &unread), kOk);
  int64_t done[2] = {};
  VSTRIPSYNC sync = {done, 1, 2};
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), half.get(), half.get(), 0, 1, frame.get(), &sync), kOk);
  // Rebuilding in place at factor 2 does use the record and marks this strip's entry when it is
  // done.
  EXPECT_EQ(done[1], 1);
}

TEST(Rebuild, refusesWhatDoesntFit) {
  testing::LogCapture log;
  GuardedImage frame(kPixelNV21, 48, 32), low(kPixelNV21, 24, 16), lower(kPixelNV21, 24, 8), gray(kPixelGray, 48, 32),
      lowGray(kPixelGray, 24, 16);
  int64_t done[1] = {};
  // Index 1 in a record with a single entry is out of range.
  VSTRIPSYNC sync = {done, 1, 1};
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), nullptr, low.get(), 0, 1, frame.get(), nullptr), kNullArgument);
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), low.get(), lower.get(), 0, 1, frame.get(), nullptr), kInvalidValue);
  // Eight low rows at factor 2 yield only 16 of the frame's 32 rows.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), lower.get(), lower.get(), 0, 1, frame.get(), nullptr), kInvalidValue);
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), low.get(), low.get(), 0, 1, frame.get(), &sync), kInvalidValue);
  EXPECT_EQ(VImgRebuild(nullptr, gray.get(), lowGray.get(), lowGray.get(), 0, 1, gray.get(), nullptr), kFormatMismatch);
  // Chroma needs even sizes.
  for (const auto& [width, height, lowWidth, lowHeight] :
       {std::array{5, 2, 1, 1}, {4, 2, 1, 1}, {12, 8, 3, 2}, {8, 12, 2, 3}, {8, 5, 2, 2}}) {
    // Either the frame or its low copy has an odd side here: 12 x 8 is even, but a quarter of it
    // is 3 x 2.
    GuardedImage odd(kPixelNV21, width, height), lowOdd(kPixelNV21, lowWidth, lowHeight);
    for (const uint32_t mode : {kResizeNearest, kResizeBilinear})
      EXPECT_EQ(VImgRebuild(nullptr, odd.get(), lowOdd.get(), lowOdd.get(), 0, mode, odd.get(), nullptr), kInvalidValue)
          << width << " x " << height << " from " << lowWidth << " x " << lowHeight;
  }
  // Called directly, this kernel turns down low copies of half size, which VImgRebuild itself
  // accepts.
  EXPECT_EQ(VImageRebuild_Bilinear_NV21_NEON(frame.get(), low.get(), low.get(), frame.get(), 0, nullptr),
            kInvalidValue);
}

}  // namespace
}  // namespace kelo
