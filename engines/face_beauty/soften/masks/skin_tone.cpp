#include "engines/face_beauty/soften/masks/skin_tone.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "engines/face_beauty/soften/masks/templates.h"
#include "imagelib/base/histogram.h"

namespace kelo {
namespace {

// One component of a face's skin.
struct Tone {
  float middle, spread;

  // In the spreads of skin, squared.
  float difference(uint8_t value) const {
    const float difference = (static_cast<float>(value) - middle) / spread;
    return difference * difference;
  }
};

struct SkinTone {
  Tone luma, u, v;
};

Tone toneOf(const Histogram& samples, float least, float most) {
  constexpr float kQuartersOfSpread = 1.35f;  // the middle half of a normal distribution
  const auto spread = static_cast<float>(samples.fromBelow(0.75) - samples.fromBelow(0.25)) / kQuartersOfSpread;
  return {static_cast<float>(samples.median()), std::clamp(spread, least, most)};
}

bool measure(const FramePreview& frame, const PlacedMask& skin, SkinTone& tone) {
  constexpr int kClearlySkin = 200, kFewest = 16;
  Histogram luma, u, v;
  const auto [left, top] = skin.corner;
  const ConstPlane weights = plane(*skin.mask);
  for (int y = std::max(-top, 0); y < std::min(weights.height, frame.luma().height - top); ++y)
    for (int x = std::max(-left, 0); x < std::min(weights.width, frame.luma().width - left); ++x) {
      if (weights.row(y)[x] < kClearlySkin) continue;
      luma.add(frame.luma().row(top + y)[left + x]);
      u.add(frame.u().row(top + y)[left + x]);
      v.add(frame.v().row(top + y)[left + x]);
    }
  if (luma.count() < kFewest) return false;
  const auto light = static_cast<float>(std::max(luma.median(), 16));  // colours fade with it
  const float leastChroma = std::max(0.035f * light, 1.5f), mostChroma = std::max(0.08f * light, 2.5f);
  tone = {toneOf(luma, 0.12f * light, 0.3f * light), toneOf(u, leastChroma, mostChroma),
          toneOf(v, leastChroma, mostChroma)};
  return true;
}

}  // namespace

Status keepSkinTones(void* pool, const FramePreview& frame, Faces faces, int frameWidth, int frameHeight, Plane mask) {
  std::vector<SkinTone> tones;
  for (const Face& face : faces) {
    if (face.confidence() < kClearFace) continue;
    PlacedMask skin;
    SkinTone tone;
    if (decolorTemplate().lay(pool, face, frameWidth, frameHeight, mask, skin).ok() && measure(frame, skin, tone))
      tones.push_back(tone);
  }
  if (tones.empty()) {
    fillPlane(mask, 0);
    return {};
  }

  constexpr float kStillSkin = 2.5f, kNoSkin = 4;  // in spreads
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) {
      if (mask.row(y)[x] == 0) continue;
      float nearest = kNoSkin * kNoSkin;
      for (const SkinTone& tone : tones)
        nearest =
            std::min(nearest, tone.luma.difference(frame.luma().row(y)[x]) + tone.u.difference(frame.u().row(y)[x]) +
                                  tone.v.difference(frame.v().row(y)[x]));
      const float share = std::clamp((kNoSkin - std::sqrt(nearest)) / (kNoSkin - kStillSkin), 0.0f, 1.0f);
      mask.row(y)[x] = static_cast<uint8_t>(static_cast<float>(mask.row(y)[x]) * share + 0.5f);
    }
  return {};
}

}  // namespace kelo
