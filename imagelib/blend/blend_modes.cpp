/*
 * Works out the merge modes one pixel at a time. The image is walked in strips together with the
 * template over it; a pixel's YUV becomes BGR floats, a formula gives the template's effect, a
 * share from the level and the template's alpha mixes it in, and the result goes back as YUV.
 * mergeBlocks chooses the formula, the share and the pixels that chroma comes from, while
 * mergeTint lays one colour over the image by luma. meanBrightness only reads, and pullBrightness
 * scales down pixels above a limit that its caller supplies.
 */
#include "imagelib/blend/blend_modes.h"

#include <algorithm>
#include <cmath>

#include "kelo/blend.h"

namespace kelo {
namespace {

// How much of a template pixel's alpha, 255 when opaque, reaches the image at a level of 100: the modes differ.
enum class Strength {
  kFull,    // an opaque template pixel replaces the image's, 256 of 256; levels count whole 256ths
  kNearly,  // 255 of 256 stay
  kExact,   // as kFull, without rounding the level
};

// 256ths of the template's colour for each step of its alpha.
float sharePerAlpha(Strength strength, int64_t level) {
  switch (strength) {
    case Strength::kFull:
      // The integer division cuts the level to a whole 256th before the float: level 35 gives 8960
      // / 100 = 89, where kExact keeps 89.6 for an opaque pixel.
      return static_cast<float>(256 * level / 100) / 255;
    case Strength::kNearly:
      return static_cast<float>(level) / 100;
    default:
      return static_cast<float>(256 * level) / 25500;
  }
}

template <ChromaFrom kChroma = ChromaFrom::kAll, class Recolor>
void recolor(const VImage& image, const TemplateSampler& templ, Recolor recolor) {
  forEachStrip(image, templ, [&](BlockStrip& strip) { strip.recolor<kChroma>(recolor); });
}

// blend(colour, template colour) gives the template's effect.
template <ChromaFrom kChroma, class Blend>
void mergeColors(const VImage& image, const TemplateSampler& templ, float share, Blend blend) {
  recolor<kChroma>(image, templ, [=](const Yuv& yuv, const TemplatePixel& over) {
    const Bgr color = toBgr(yuv);
    // The share has no cap here: at level 130 an opaque pixel gets 332 of 256 in whole 256ths and
    // ends up beyond the blended colour.
    return toYuv(mix(color, blend(color, over.color), share * over.alpha));
  });
}

// blend(channel, template channel) does.
template <ChromaFrom kChroma, class Blend>
void mergeChannels(const VImage& image, const TemplateSampler& templ, float share, Blend blend) {
  mergeColors<kChroma>(image, templ, share,
                       [=](const Bgr& color, const Bgr& over) { return blendChannels(color, over, blend); });
}

Bgr withoutNegatives(const Bgr& color) {
  return {std::max(color.b, 0.0f), std::max(color.g, 0.0f), std::max(color.r, 0.0f)};
}

// As above, for modes that take negative channels, which strong chroma gives, for 0.
template <class Blend>
void mergeFromZero(const VImage& image, const TemplateSampler& templ, float share, Blend blend) {
  recolor(image, templ, [=](const Yuv& yuv, const TemplatePixel& over) {
    const Bgr color = withoutNegatives(toBgr(yuv));
    // The clamped colour is also the one mixed from, so negative channels go even where the blend
    // itself changes nothing.
    return toYuv(mix(color, blendChannels(color, over.color, blend), share * over.alpha));
  });
}

// Both halves are computed before one is picked, and the root needs c at 0 or above, which the
// caller sees to. White stays almost white: c = 255 under t = 64 gives 127.5 + 127 = 254.5.
float softLight(float c, float t) {
  const float unit = c / 255;
  const float dark = c * t / 128 + (255 - 2 * t) * unit * unit;
  const float light = c * (255 - t) / 128 + (2 * t - 255) * std::sqrt(unit);
  return t < 128 ? dark : light;
}

// How strongly a tint takes to pixels of each luma: skin gets it, shadows and lights less.
float darkeningTintWeight(float y) {
  const float rising = std::clamp(0.5f + 0.025f * (y - 150), 0.5f, 1.0f);
  // The pieces meet without a step: 41.472 - 20.736 - 19.736 is 1 at luma 180, where rising has
  // already reached its cap, and the curve is down to 0.6 at 205, where light starts its way to
  // 0.3 at 215.
  const float falling = 0.2304f * y - 0.00064f * y * y - 19.736f;
  const float light = std::max(0.6f - 0.03f * (y - 205), 0.3f);
  return y <= 180 ? rising : y <= 205 ? falling : light;
}

// Lumas below 76 get no tint. From there the steep line climbs from 0.08 to 0.8 at 85, where the
// gentler one takes over and reaches 1 at 150.
float lightTintWeight(float y) {
  const float rising = std::min(0.8f + 0.2f * (y - 85) / 65, 1.0f);
  return y < 76 ? 0 : y <= 85 ? 0.08f * y - 6 : rising;
}

// The value of the colour in HSV, 0 to 255.
float brightnessOf(const Bgr& color) { return std::max(std::max(color.b, color.g), color.r); }

// The weights add up to 1, so adding the same amount to all three channels raises the luma by that
// amount, which recolored relies on.
float lumaOf(const Bgr& color) { return 0.114f * color.b + 0.587f * color.g + 0.299f * color.r; }

// The template's colour at the luma of the image's, pulled towards gray as far as needed to stay in range.
Bgr recolored(const Bgr& color, const Bgr& templ) {
  // Blue 255 alone, for example, has luma 29.07. Over a luma of 200 it is lifted by 170.93 to
  // 425.93, 170.93, 170.93, then drawn in by 55 / 225.93 to about 255, 193, 193, with the luma
  // still 200.
  const float difference = lumaOf(color) - lumaOf(templ);
  const Bgr bright = {templ.b + difference, templ.g + difference, templ.r + difference};
  const float luma = lumaOf(bright);
  const float lowest = std::min(std::min(bright.b, bright.g), bright.r);
  const float highest = std::max(std::max(bright.b, bright.g), bright.r);
  // A gray's channels differ from its luma by rounding alone.
  const float fromBelow = lowest < std::min(luma, 0.0f) ? luma / (luma - lowest) : 1.0f;
  const float fromAbove = highest > std::max(luma, 255.0f) ? (255 - luma) / (highest - luma) : 1.0f;
  return blendChannels(bright, bright, [=](float c, float) { return luma + (c - luma) * fromBelow * fromAbove; });
}

// Rounds down where the other modes round to the nearest.
void mergeSoftLight(const VImage& image, const TemplateSampler& templ, float share) {
  constexpr ColorFactors kFactors = {0.16875f, 0.33126f, 0.41869f, 0.08131f, 0.34414f, 0.71414f};
  recolor<ChromaFrom::kUpperLeft>(image, templ, [=](const Yuv& yuv, const TemplatePixel& over) {
    // Half a step less turns rounding to the nearest into rounding down: 100.7 becomes 100.2 and
    // is stored as 100.
    constexpr float kDown = -0.5f;
    const Bgr color = withoutNegatives(toBgr(yuv, kFactors));
    const Bgr result = mix(color, blendChannels(color, over.color, softLight), share * over.alpha);
    const float luma = lumaOf(result);
    return Yuv{luma + kDown, 0.564f * (result.b - luma) + 128 + kDown, 0.713f * (result.r - luma) + 128 + kDown};
  });
}

}  // namespace

void mergeBlocks(uint32_t mode, const VImage& image, const TemplateSampler& templ, int64_t level) {
  using enum ChromaFrom;
  const float full = sharePerAlpha(Strength::kFull, level), nearly = sharePerAlpha(Strength::kNearly, level),
              exact = sharePerAlpha(Strength::kExact, level);
  switch (mode) {
    case kMergeMultiply:
      return mergeChannels<kAll>(image, templ, full, [](float c, float t) { return c * t / 255; });
    case kMergeAlpha:
      return mergeChannels<kAll>(image, templ, exact, [](float, float t) { return t; });
    case kMergeSoftLight:
      return mergeSoftLight(image, templ, nearly);
    case kMergeOverlay:
      return mergeChannels<kAll>(image, templ, full, [](float c, float t) {
        const float light = 255 - (255 - c) * (255 - t) / 128, dark = c * t / 128;
        return c > 128 ? light : dark;
      });
    case kMergeDarken:
      return mergeFromZero(image, templ, nearly, [](float c, float t) { return std::min(c, t); });
    case kMergeFacialLight:
      // The two facial modes use the template's alpha alone and mirror each other about c: 100
      // becomes 147 here and 53 in the dark one.
      return mergeFromZero(image, templ, nearly, [](float c, float) { return 1.8f * c - 0.0031f * c * c - 2; });
    case kMergeFacialDark:
      return mergeFromZero(image, templ, nearly, [](float c, float) { return 0.0031f * c * c + 0.2f * c + 2; });
    case kMergeScreen:
      return mergeChannels<kLowerRight>(image, templ, full,
                                        [](float c, float t) { return 255 - (255 - c) * (255 - t) / 255; });
    case kMergeColorBurn:
      return mergeChannels<kLowerRight>(image, templ, full, [](float c, float t) {
        // The divisor of at least 1 avoids 0 / 0 under a black template, where white stays white
        // and all else turns black.
        const float burnt = 255 * std::max(c + t - 255, 0.0f) / std::max(t, 1.0f);
        return t == 0 && c >= 255 ? 255.0f : burnt;
      });
    case kMergeLinearBurn:
      return mergeChannels<kLowerRight>(image, templ, full,
                                        [](float c, float t) { return std::max(c + t - 255, 0.0f); });
    case kMergeLighten:
      return mergeChannels<kLowerRight>(image, templ, full, [](float c, float t) { return std::max(c, t); });
    case kMergeDarkerColor:
      return mergeColors<kLowerRight>(image, templ, full, [](const Bgr& color, const Bgr& over) {
        const bool isDarker = color.b + color.g + color.r > over.b + over.g + over.r;
        return blendChannels(color, over, [=](float c, float t) { return isDarker ? t : c; });
      });
    case kMergeColor:
      return mergeColors<kLowerRight>(image, templ, full,
                                      [](const Bgr& color, const Bgr& over) { return recolored(color, over); });
    default:
      return;
  }
}

void mergeTint(const VImage& image, const TemplateSampler& templ, uint32_t color, int64_t level, bool darkening) {
  const Bgr tint = {static_cast<float>(color & 255), static_cast<float>(color >> 8 & 255),
                    static_cast<float>(color >> 16 & 255)};
  const float perAlpha = static_cast<float>(level) / 25500;
  const auto tinted = [=](const Bgr& from, float alpha, float weight) {
    // The cap comes before the weight: at level 120 an opaque pixel's 1.2 counts as 1, and the
    // luma still scales it.
    return mix(from, tint, 256 * std::min(perAlpha * alpha, 1.0f) * weight);
  };
  if (darkening)
    recolor(image, templ, [=](const Yuv& yuv, const TemplatePixel& over) {
      const Bgr from = toBgr(yuv), to = tinted(from, over.alpha, darkeningTintWeight(yuv.y));
      return toYuv(blendChannels(from, to, [](float a, float b) { return std::min(a, b); }));
    });
  else
    recolor(image, templ, [=](const Yuv& yuv, const TemplatePixel& over) {
      return toYuv(tinted(toBgr(yuv), over.alpha, lightTintWeight(yuv.y)));
    });
}

std::optional<float> meanBrightness(const VImage& image, const TemplateSampler& templ) {
  constexpr int kParts = 256;
  int64_t sum = 0, count = 0;
  forEachStrip(image, templ, [&](const BlockStrip& strip) {
    // A strip's sum is a plain int, which limits the size of strips: a brightness of 255 adds
    // 65280, so some 32,000 such pixels fill it.
    int stripSum = 0, stripCount = 0;
    strip.forEachPixel([&](const Yuv& yuv, const TemplatePixel& over) {
      const int isCovered = over.alpha > 0;
      stripSum += isCovered * static_cast<int>(brightnessOf(toBgr(yuv)) * kParts);
      stripCount += isCovered;
    });
    sum += stripSum;
    count += stripCount;
  });
  if (count == 0) return {};
  return static_cast<float>(static_cast<double>(sum) / static_cast<double>(kParts * count));
}

void pullBrightness(const VImage& image, const TemplateSampler& templ, float limit, int64_t level) {
  const float perAlpha = static_cast<float>(level) / 25500;
  recolor<ChromaFrom::kUpperLeft>(image, templ, [=](const Yuv& yuv, const TemplatePixel& over) {
    const Bgr color = toBgr(yuv);
    const float brightness = std::max(brightnessOf(color), 1.0f), share = perAlpha * over.alpha;
    // Scaling the channels alike keeps the hue. With a share of 0.5 and a limit of 150, a
    // brightness of 200 gets 0.5 + 0.375 = 0.875 and lands on 175.
    const float pulled = (1 - share) + share * limit / brightness;
    const float kept = brightness > limit ? pulled : 1.0f;
    return toYuv({color.b * kept, color.g * kept, color.r * kept});
  });
}

}  // namespace kelo
