#include "imagelib/blend/blend_modes.h"

#include <array>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/blend.h"
#include "kelo/color.h"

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
      return static_cast<float>(256 * level / 100) / 255;
    case Strength::kNearly:
      return static_cast<float>(level) / 100;
    default:
      return static_cast<float>(256 * level) / 25500;
  }
}

// blend(channel, template channel) gives the template's effect. A block takes the mean chroma of its pixels.
template <class Blend>
void mergeEvenly(const VImage& image, const TemplateSampler& templ, float share, Blend blend) {
  forEachBlock(image, templ, [&](const TemplateBlock& block) {
    recolorBlock(block, [&](const Bgr& color, const uint8_t* pixel, uint8_t) {
      return mix(color, blendChannels(color, pixel, blend), share * pixel[3]);
    });
  });
}

// As above, for modes that take negative channels, which strong chroma gives, for 0.
template <class Blend>
void mergeFromZero(const VImage& image, const TemplateSampler& templ, float share, Blend blend) {
  forEachBlock(image, templ, [&](const TemplateBlock& block) {
    recolorBlock(block, [&](const Bgr& color, const uint8_t* pixel, uint8_t) {
      const Bgr positive = withoutNegatives(color);
      return mix(positive, blendChannels(positive, pixel, blend), share * pixel[3]);
    });
  });
}

float softLight(float c, float t) {
  const float unit = c / 255;
  if (t < 128) return c * t / 128 + (255 - 2 * t) * unit * unit;
  return c * (255 - t) / 128 + (2 * t - 255) * std::sqrt(unit);
}

// How strongly a tint takes to pixels of each luma: skin gets it, shadows and lights less.
float darkeningTintWeight(int luma) {
  const auto y = static_cast<float>(luma);
  if (luma <= 150) return 0.5f;
  if (luma <= 170) return 0.5f + 0.025f * (y - 150);
  if (luma <= 180) return 1.0f;
  if (luma <= 205) return 0.2304f * y - 0.00064f * y * y - 19.736f;
  return luma <= 215 ? 0.6f - 0.03f * (y - 205) : 0.3f;
}

float lightTintWeight(int luma) {
  const auto y = static_cast<float>(luma);
  if (luma < 76) return 0;
  if (luma <= 85) return 0.08f * y - 6;
  return luma <= 150 ? 0.8f + 0.2f * (y - 85) / 65 : 1.0f;
}

float lumaOf(const Bgr& color) { return 0.114f * color.b + 0.587f * color.g + 0.299f * color.r; }

// The template's colour at the luma of the image's, pulled towards gray as far as needed to stay in range.
Bgr recolored(const Bgr& color, const Bgr& templ) {
  const float difference = lumaOf(color) - lumaOf(templ);
  Bgr result = {templ.b + difference, templ.g + difference, templ.r + difference};
  const float luma = lumaOf(result);
  const float lowest = std::min({result.b, result.g, result.r}), highest = std::max({result.b, result.g, result.r});
  const auto pull = [&](float share) {
    for (float* channel : {&result.b, &result.g, &result.r}) *channel = luma + (*channel - luma) * share;
  };
  // A gray's channels differ from its luma by rounding alone.
  if (lowest < std::min(luma, 0.0f)) pull(luma / (luma - lowest));
  if (highest > std::max(luma, 255.0f)) pull((255 - luma) / (highest - luma));
  return result;
}

// blend(colour, template pixel, mixed) sets the blended colour, or returns false to leave the pixel alone. A block
// takes the chroma of its lower right pixel.
template <class Blend>
void mergePixels(const VImage& image, const TemplateSampler& templ, float share, Blend&& blend) {
  const Plane luma = plane(image);
  const Chroma chroma(image);
  for (int y = 0; y < luma.height; ++y) {
    const uint8_t* row = templ.row(y);
    for (int x = 0; x < luma.width; ++x) {
      const uint8_t* pixel = templ.at(row, x);
      if (pixel[3] == 0) continue;
      uint8_t &out = luma.row(y)[x], &u = chroma.u(x, y), &v = chroma.v(x, y);
      const Bgr color = toBgr({static_cast<float>(out), static_cast<float>(u), static_cast<float>(v)});
      Bgr blended;
      if (!blend(color, pixel, &blended)) continue;
      const Yuv result = toYuv(mix(color, blended, share * pixel[3]));
      out = toByte(result.y);
      if (y % 2 && x % 2) {
        u = toByte(result.u);
        v = toByte(result.v);
      }
    }
  }
}

template <class Blend>
void mergePixelChannels(const VImage& image, const TemplateSampler& templ, float share, Blend blend) {
  mergePixels(image, templ, share, [&](const Bgr& color, const uint8_t* pixel, Bgr* blended) {
    *blended = blendChannels(color, pixel, blend);
    return true;
  });
}

// Truncates where the other modes round, and a block takes the chroma of its upper left pixel.
void mergeSoftLight(const VImage& image, const TemplateSampler& templ, float share) {
  constexpr ColorFactors kFactors = {0.16875f, 0.33126f, 0.41869f, 0.08131f, 0.34414f, 0.71414f};
  const auto truncated = [](float value) { return static_cast<uint8_t>(std::clamp(value, 0.0f, 255.0f)); };
  forEachBlock(image, templ, [&](const TemplateBlock& block) {
    const float u = *block.u, v = *block.v;
    for (int i = 0; i < 4; ++i) {
      const uint8_t* pixel = block.templ[i];
      const Bgr color = withoutNegatives(toBgr({static_cast<float>(*block.luma[i]), u, v}, kFactors));
      const Bgr result = mix(color, blendChannels(color, pixel, softLight), share * pixel[3]);
      const float luma = lumaOf(result);
      *block.luma[i] = truncated(luma);
      if (i > 0) continue;
      *block.u = truncated(0.564f * (result.b - luma) + 128);
      *block.v = truncated(0.713f * (result.r - luma) + 128);
    }
  });
}

}  // namespace

void mergeBlocks(uint32_t mode, const VImage& image, const TemplateSampler& templ, int64_t level) {
  const float full = sharePerAlpha(Strength::kFull, level), nearly = sharePerAlpha(Strength::kNearly, level),
              exact = sharePerAlpha(Strength::kExact, level);
  switch (mode) {
    case kMergeMultiply:
      return mergeEvenly(image, templ, full, [](float c, float t) { return c * t / 255; });
    case kMergeAlpha:
      return mergeEvenly(image, templ, exact, [](float, float t) { return t; });
    case kMergeSoftLight:
      return mergeSoftLight(image, templ, nearly);
    case kMergeOverlay:
      return mergeEvenly(image, templ, full,
                         [](float c, float t) { return c > 128 ? 255 - (255 - c) * (255 - t) / 128 : c * t / 128; });
    case kMergeDarken:
      return mergeFromZero(image, templ, nearly, [](float c, float t) { return std::min(c, t); });
    case kMergeFacialLight:
      return mergeFromZero(image, templ, nearly, [](float c, float) { return 1.8f * c - 0.0031f * c * c - 2; });
    case kMergeFacialDark:
      return mergeFromZero(image, templ, nearly, [](float c, float) { return 0.0031f * c * c + 0.2f * c + 2; });
    case kMergeScreen:
      return mergePixelChannels(image, templ, full, [](float c, float t) { return 255 - (255 - c) * (255 - t) / 255; });
    case kMergeColorBurn:
      return mergePixelChannels(image, templ, full, [](float c, float t) {
        if (t == 0) return c >= 255 ? 255.0f : 0.0f;
        return 255 * std::max(c + t - 255, 0.0f) / t;
      });
    case kMergeLinearBurn:
      return mergePixelChannels(image, templ, full, [](float c, float t) { return std::max(c + t - 255, 0.0f); });
    case kMergeLighten:
      return mergePixelChannels(image, templ, full, [](float c, float t) { return std::max(c, t); });
    case kMergeDarkerColor:
      return mergePixels(image, templ, full, [](const Bgr& color, const uint8_t* pixel, Bgr* blended) {
        *blended = blendChannels(color, pixel, [](float, float t) { return t; });
        return color.b + color.g + color.r > static_cast<float>(pixel[0] + pixel[1] + pixel[2]);
      });
    case kMergeColor:
      return mergePixels(image, templ, full, [](const Bgr& color, const uint8_t* pixel, Bgr* blended) {
        *blended = recolored(color, blendChannels(color, pixel, [](float, float t) { return t; }));
        return true;
      });
    default:
      return;
  }
}

void mergeTint(const VImage& image, const TemplateSampler& templ, uint32_t color, int64_t level, bool darkening) {
  std::array<float, 256> weights;
  for (int i = 0; i < 256; ++i) weights[i] = 256 * (darkening ? darkeningTintWeight(i) : lightTintWeight(i));
  const Bgr tint = {static_cast<float>(color & 255), static_cast<float>(color >> 8 & 255),
                    static_cast<float>(color >> 16 & 255)};
  const float perAlpha = static_cast<float>(level) / 25500;
  const int alpha = templ.alphaByte();
  forEachBlock(image, templ, [&](const TemplateBlock& block) {
    recolorBlock(block, [&](const Bgr& from, const uint8_t* pixel, uint8_t luma) {
      const Bgr result = mix(from, tint, std::min(perAlpha * pixel[alpha], 1.0f) * weights[luma]);
      if (!darkening) return result;
      return Bgr{std::min(from.b, result.b), std::min(from.g, result.g), std::min(from.r, result.r)};
    });
  });
}

Status mergeInHsv(const VImage& image, const TemplateSampler& templ, int64_t level) {
  constexpr int64_t kNothingCovered = 1;  // a code of this mode alone
  const int width = image.i32Width, height = image.i32Height;
  const int64_t samples = 3 * int64_t{width} * height;
  const OwnedBuffer<float> hsv(nullptr, samples, "_MergeImg_AlphaWithHSV");
  if (!hsv) return imageLog.allocationFailure(samples);
  _NV212HSV_NEON(&image, hsv.get());

  // Calls visit(value, alpha) for each pixel under the template.
  const auto forEachCovered = [&](auto&& visit) {
    for (int y = 0; y < height; ++y) {
      const uint8_t* row = templ.row(y);
      for (int x = 0; x < width; ++x)
        if (const uint8_t alpha = templ.at(row, x)[3]) visit(hsv[3 * (int64_t{y} * width + x) + 2], alpha);
    }
  };
  double sum = 0;
  int64_t count = 0;
  forEachCovered([&](float value, uint8_t) {
    sum += value;
    ++count;
  });
  if (count == 0) return imageLog.failure("_MergeImg_AlphaWithHSV", Status::ofLibrary(kNothingCovered));
  const auto limit = static_cast<float>(0.9 * sum / static_cast<double>(count));
  forEachCovered([&](float& value, uint8_t alpha) {
    const float share = static_cast<float>(alpha * level) / 25500;
    if (value > limit) value = (1 - share) * value + share * limit;
  });
  VImage result = image;
  return statusOf(_HSV2NV21_NEON(hsv.get(), &result));
}

}  // namespace kelo
