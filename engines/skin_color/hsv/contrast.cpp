#include "engines/skin_color/hsv/contrast.h"

#include <algorithm>

namespace kelo {
namespace {

constexpr int kNeutral = 50;

// Moves the values between two ends to 0 and 1.
struct Stretch {
  float low, scale;

  Stretch(int level, const Contrast& contrast) {
    constexpr int kWidest = 40;  // how far beyond black and white the ends lie at level 0
    level = std::clamp(level, 0, 2 * kNeutral);
    const int above = level - kNeutral;
    const int first = (above < 0 ? kWidest * above : above * contrast.shadow) / kNeutral;
    const int last = 255 - (above < 0 ? kWidest * above : above * (255 - contrast.highlight)) / kNeutral;
    low = static_cast<float>(first) / 255;
    scale = 255.0f / static_cast<float>(last - first);
  }
  // Moves a value by a share of its way, which may lead beyond both ends.
  float operator()(float value, float share) const {
    const float moved = value + ((value - low) * scale - value) * share;
    return std::min(std::max(moved, 0.0f), 1.0f);
  }
};

}  // namespace

void adjustContrast(const Contrast& contrast, const uint8_t* weights, int width, float* values) {
  if (contrast.backgroundLevel == kNeutral && contrast.skinLevel == kNeutral) return;
  const Stretch background(contrast.backgroundLevel, contrast), skin(contrast.skinLevel, contrast);
  for (int x = 0; x < width; ++x) {
    const float share = weights ? static_cast<float>(weights[x]) * (1 / 255.0f) : 0;
    values[x] = skin(background(values[x], 1 - share), share);
  }
}

}  // namespace kelo
