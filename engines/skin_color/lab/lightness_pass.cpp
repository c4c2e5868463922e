/*
 * Brightens the rows of a band in place, face by face. For each face the light map acts first and
 * the tone curve then reads the lightness which that left, so the order of the two matters. The
 * curves are tabulated once per band, before the rows, and a face whose level for one of the steps
 * is 0 is passed over in that step.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "engines/skin_color/lab/face_rows.h"
#include "engines/skin_color/lab/passes.h"
#include "engines/skin_color/lab/tone_curve.h"

namespace kelo {
namespace {

// Soft light, applied twice. Black stays black, and what is bright already gets less.
void addLight(const uint8_t* __restrict light, const uint8_t* __restrict weights, float level, int width,
              float* __restrict lightness) {
  for (int x = 0; x < width; ++x) {
    const float l = lightness[x], share = l * 0.01f, value = light[x];
    // Rises from 0 at a lightness of 11 to 1 at 33.
    const float guard = std::min(std::max((l - 11) * (1 / 22.0f), 0.0f), 1.0f);
    // 1 up to a lightness of 73, 0.75 at 80 and 0.5 from 84 on. It holds back only the brightening
    // branch.
    const float damping =
        std::min(std::max(std::min(1 - (l - 73) * (1 / 28.0f), 0.75f - (l - 80) * (1 / 16.0f)), 0.5f), 1.0f);
    const float shade = 1.9921875f * (share - share * share);
    // With lightness 50, light 64 and full weight, shade is 0.498 and the change -31.75 of 255, so
    // 50 becomes 37.55.
    const float darker = 2 * shade * shade * (value - 128);
    const float glow = std::sqrt(share) - share;
    const float brighter = glow * (1 + 4 * glow * damping * (2 * value - 255));
    const float change = value < 128 ? darker : brighter;
    // A weight of 255 at level 100 gives the whole guard; the limit of 1 keeps higher levels from
    // overshooting.
    const float weight = std::min(guard * weights[x] * level * (1 / 25500.0f), 1.0f);
    lightness[x] = std::min(std::max(l + weight * change * (100 / 255.0f), 0.0f), 100.0f);
  }
}

// A tone curve at each whole lightness.
struct ToneTable {
  // The entry for 101 lets a lightness of exactly 100 still find a value above it to blend with.
  // Lightness has to lie within 0 to 100 here.
  std::array<float, 102> values;

  explicit ToneTable(const ToneCurve& curve) {
    for (size_t i = 0; i < values.size(); ++i) values[i] = curve(static_cast<float>(i));
  }
  void apply(const uint8_t* __restrict weights, int width, float* __restrict lightness) const {
    for (int x = 0; x < width; ++x) {
      const float l = lightness[x];
      const int below = static_cast<int>(l);
      const float part = l - static_cast<float>(below);
      const float toned = values[below] + (values[below + 1] - values[below]) * part;
      lightness[x] = l + weights[x] * (1 / 255.0f) * (toned - l);
    }
  }
};

}  // namespace

void brightenSkin(const LabSkin& skin, const LabFrame& frame, const LabPlanes& band, const FramePart& place) {
  FaceRows faces(skin, place);
  std::optional<MaskRows> light, lightWeights, toneWeights;
  if (frame.lightMap && frame.lightMap->weight->pu8Data) {
    light.emplace(*frame.lightMap->light, place);
    lightWeights.emplace(*frame.lightMap->weight, place);
  }
  if (frame.lMask) toneWeights.emplace(*frame.lMask, place);
  std::vector<ToneTable> curves;
  for (int i = 0; i < faces.count(); ++i) {
    const float level = skin.levelFactor * static_cast<float>(skin.states[i].toneLevel);
    curves.emplace_back(ToneCurve(skin.states[i], static_cast<int64_t>(level)));
  }

  for (int y = 0; y < band.l.height; ++y) {
    const uint8_t* lit = lightWeights ? lightWeights->row(y) : nullptr;
    const uint8_t* toned = toneWeights ? toneWeights->row(y) : nullptr;
    // Both readers are set together above, so a row of weights means that there is a row of light,
    // too.
    const uint8_t* lights = lit ? light->row(y) : nullptr;
    for (int i = 0; i < faces.count(); ++i) {
      const float level = skin.levelFactor * static_cast<float>(skin.states[i].lightMapLevel);
      if (const uint8_t* weights = lights && level > 0 ? faces.of(i, y, lit) : nullptr)
        addLight(lights, weights, level, band.l.width, band.l.row(y));
      if (const uint8_t* weights = skin.states[i].toneLevel > 0 ? faces.of(i, y, toned) : nullptr)
        curves[i].apply(weights, band.l.width, band.l.row(y));
    }
  }
}

}  // namespace kelo
