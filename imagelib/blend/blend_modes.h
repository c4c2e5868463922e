// The merge modes, each on an image with the template that lies over it.
#pragma once

#include <cstdint>
#include <optional>

#include "imagelib/blend/template_walk.h"

namespace kelo {

// The modes of VMergeMode that look at one 2 x 2 block after another; others do nothing. The level is a percentage.
void mergeBlocks(uint32_t mode, const VImage& image, const TemplateSampler& templ, int64_t level);

// The colour's lowest byte is blue. The darkening tint raises no channel.
void mergeTint(const VImage& image, const TemplateSampler& templ, uint32_t color, int64_t level, bool darkening);

// Brightness is a colour's value in HSV, 0 to 255. Nothing when the template covers no pixel.
std::optional<float> meanBrightness(const VImage& image, const TemplateSampler& templ);
// Pulls pixels that are brighter towards the limit.
void pullBrightness(const VImage& image, const TemplateSampler& templ, float limit, int64_t level);

}  // namespace kelo
