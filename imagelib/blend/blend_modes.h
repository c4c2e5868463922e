// The merge modes, each on a whole image with the template that lies over it.
#pragma once

#include <cstdint>

#include "imagelib/blend/template_walk.h"

namespace kelo {

// How much of a template pixel's alpha, 255 when opaque, reaches the image at a level of 100: the modes differ.
enum class Strength {
  kFull,    // an opaque template pixel replaces the image's, 256 of 256; levels count whole 256ths
  kNearly,  // 255 of 256 stay
  kExact,   // as kFull, without rounding the level
};

void mergeMultiply(const VImage& image, const TemplateSampler& templ, int64_t level);
void mergeAlpha(const VImage& image, const TemplateSampler& templ, int64_t level);
void mergeSoftLight(const VImage& image, const TemplateSampler& templ, int64_t level);
void mergeOverlay(const VImage& image, const TemplateSampler& templ, int64_t level);
void mergeDarken(const VImage& image, const TemplateSampler& templ, int64_t level);
void mergeFacialLight(const VImage& image, const TemplateSampler& templ, int64_t level);
void mergeFacialDark(const VImage& image, const TemplateSampler& templ, int64_t level);

// The colour's lowest byte is blue. The darkening tint raises no channel.
void mergeTint(const VImage& image, const TemplateSampler& templ, uint32_t color, int64_t level, bool darkening);

// kMergeScreen, kMergeColorBurn, kMergeLinearBurn, kMergeDarkerColor, kMergeColor and kMergeLighten, pixel by pixel: a
// block takes the chroma of its lower right pixel. False for other modes.
bool mergeByPixel(const VImage& image, const TemplateSampler& templ, int64_t level, uint32_t mode);

// Needs memory for the whole image in HSV. kInvalidTemplate when the template covers no pixel.
constexpr int64_t kNothingCovered = 1;
int64_t mergeInHsv(const VImage& image, const TemplateSampler& templ, int64_t level);

}  // namespace kelo
