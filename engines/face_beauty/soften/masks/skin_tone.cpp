#include "engines/face_beauty/soften/masks/skin_tone.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engines/face_beauty/soften/masks/templates.h"
#include "imagelib/base/histogram.h"

namespace kelo {
namespace {

// One component of a colour.
struct Tone {
  float middle, spread;

  // In spreads, squared.
  float difference(uint8_t value) const {
    const float difference = (static_cast<float>(value) - middle) / spread;
    return difference * difference;
  }
};

// Of a face's skin, or of the hair around it. Both differ by the spreads of the skin.
struct ToneSet {
  Tone luma, u, v;

  float difference(int otherLuma, int otherU, int otherV) const {
    return luma.difference(static_cast<uint8_t>(otherLuma)) + u.difference(static_cast<uint8_t>(otherU)) +
           v.difference(static_cast<uint8_t>(otherV));
  }
};

struct Samples {
  Histogram luma, u, v;

  bool areEnough() const { return luma.count() >= 16; }
};

// Of the preview, where a template and a mask of people are clear.
Samples samplesOf(const FramePreview& frame, const PlacedMask& place, const ConstPlane& people) {
  constexpr int kClear = 200;
  Samples samples;
  const auto [left, top] = place.corner;
  const ConstPlane weights = plane(*place.mask);
  for (int y = std::max(-top, 0); y < std::min(weights.height, people.height - top); ++y)
    for (int x = std::max(-left, 0); x < std::min(weights.width, people.width - left); ++x) {
      if (std::min(weights.row(y)[x], people.row(top + y)[left + x]) < kClear) continue;
      samples.luma.add(frame.luma().row(top + y)[left + x]);
      samples.u.add(frame.u().row(top + y)[left + x]);
      samples.v.add(frame.v().row(top + y)[left + x]);
    }
  return samples;
}

Tone toneOf(const Histogram& samples, float least, float most) {
  constexpr float kQuartersOfSpread = 1.35f;  // the middle half of a normal distribution
  const auto spread = static_cast<float>(samples.fromBelow(0.75) - samples.fromBelow(0.25)) / kQuartersOfSpread;
  return {static_cast<float>(samples.median()), std::clamp(spread, least, most)};
}

ToneSet skinTones(const Samples& samples) {
  const auto light = static_cast<float>(std::max(samples.luma.median(), 16));  // colours fade with it
  const float leastChroma = std::max(0.035f * light, 1.5f), mostChroma = std::max(0.08f * light, 2.5f);
  return {toneOf(samples.luma, 0.12f * light, 0.3f * light), toneOf(samples.u, leastChroma, mostChroma),
          toneOf(samples.v, leastChroma, mostChroma)};
}

// What the faces of a frame show.
class FaceTones {
 public:
  Status measure(void* pool, const FramePreview& frame, Faces faces, int frameWidth, int frameHeight,
                 const ConstPlane& people) {
    constexpr float kBald = 1;  // so near to the skin it is skin
    for (const Face& face : faces) {
      if (face.confidence() < kClearFace) continue;
      const auto samplesIn = [&](const FaceTemplate& place, Samples& samples) {
        PlacedMask placed;
        const Status status = place.lay(pool, face, frameWidth, frameHeight, people, placed);
        if (status.ok()) samples = samplesOf(frame, placed, people);
        return status == Cause::kNoMemory ? status : Status();
      };
      Samples skin, hair;
      Status status = samplesIn(decolorTemplate(), skin);
      if (status.ok()) status = samplesIn(hairTemplate(), hair);
      KELO_RETURN_IF_ERROR(status);
      if (!skin.areEnough()) continue;
      skin_.push_back(skinTones(skin));
      const int luma = hair.luma.median(), u = hair.u.median(), v = hair.v.median();
      if (!hair.areEnough() || skin_.back().difference(luma, u, v) < kBald * kBald) continue;
      hair_.push_back(skin_.back());
      hair_.back().luma.middle = static_cast<float>(luma);
      hair_.back().u.middle = static_cast<float>(u);
      hair_.back().v.middle = static_cast<float>(v);
    }
    return {};
  }

  bool any() const { return !skin_.empty(); }
  // From 0 to 1. Beside faces, what looks more like their hair isn't skin.
  float skinAt(const FramePreview& frame, int x, int y, float beside) const {
    constexpr float kStillSkin = 2.5f, kNoSkin = 4;  // in spreads
    constexpr float kMixed = 0.1f;                   // from halfway between skin and hair, to both sides
    const auto nearest = [&](const std::vector<ToneSet>& tones) {
      float least = 1e6f;
      for (const ToneSet& tone : tones)
        least = std::min(least, tone.difference(frame.luma().row(y)[x], frame.u().row(y)[x], frame.v().row(y)[x]));
      return std::sqrt(least);
    };
    const float skin = nearest(skin_);
    const float share = std::clamp((kNoSkin - skin) / (kNoSkin - kStillSkin), 0.0f, 1.0f);
    if (share == 0 || beside == 0 || hair_.empty()) return share;
    const float way = skin / std::max(skin + nearest(hair_), 1e-3f);
    const float hair = std::clamp((way - (0.5f - kMixed)) / (2 * kMixed), 0.0f, 1.0f);
    return std::min(share, 1 - beside * hair);
  }

 private:
  std::vector<ToneSet> skin_, hair_;
};

}  // namespace

Status keepSkinTones(void* pool, const FramePreview& frame, Faces faces, int frameWidth, int frameHeight, Plane mask) {
  FaceTones tones;
  OwnedBlock besides;
  Status status = tones.measure(pool, frame, faces, frameWidth, frameHeight, mask);
  if (status.ok()) status = besides.create(pool, mask.width, mask.height);
  KELO_RETURN_IF_ERROR(status);
  if (!tones.any()) {
    fillPlane(mask, 0);
    return {};
  }
  const Plane beside = plane(*besides);
  fillPlane(beside, 255);
  status = besideSkinTemplate().layOver(pool, faces, frameWidth, frameHeight, Fuse::kMin, beside, kClearFace);
  if (status == Cause::kNoMemory) return status;
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x)
      if (uint8_t& weight = mask.row(y)[x])
        weight = static_cast<uint8_t>(
            static_cast<float>(weight) * tones.skinAt(frame, x, y, static_cast<float>(beside.row(y)[x]) / 255) + 0.5f);
  return {};
}

}  // namespace kelo
