/*
 * Learns from the faces of a frame which colours are skin and which are hair, and lowers a mask by
 * that. keepSkinTones first lays templates over the preview and collects samples into histograms,
 * in parallel. FaceTones then turns their medians and quartiles into tone sets: one of skin for a
 * face with enough samples, and one of hair where that differs. Last, the mask is multiplied by
 * what skinOf returns. Sampling reads the very mask that the last step changes, so the steps can't
 * be swapped or merged.
 */
#include "engines/face_beauty/soften/masks/skin_tone.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "engines/face_beauty/soften/masks/templates.h"
#include "imagelib/base/histogram.h"
#include "imagelib/base/optional_step.h"
#include "imagelib/filters/median.h"

namespace kelo {
namespace {

// One component of a colour.
struct Tone {
  float spread;
  std::array<float, 256> differences;  // of each value, in spreads, squared

  // Worked out once per value, so that a pixel costs three lookups for a set. With a middle of 120
  // and a spread of 10, the value 145 is 2.5 spreads away and gets 6.25. The spread must not be 0;
  // the limits given to toneOf see to that.
  Tone(float middle, float spread) : spread(spread) {
    for (int i = 0; i < 256; ++i) {
      const float difference = (static_cast<float>(i) - middle) / spread;
      differences[i] = difference * difference;
    }
  }
};

// Of a face's skin, or of the hair around it. Both differ by the spreads of the skin.
struct ToneSet {
  Tone luma, u, v;

  float difference(const YuvBytes& color) const {
    return luma.differences[color.y] + u.differences[color.u] + v.differences[color.v];
  }
  ToneSet movedTo(const YuvBytes& color) const {
    const auto moved = [](uint8_t middle, const Tone& tone) { return Tone(middle, tone.spread); };
    return {moved(color.y, luma), moved(color.u, u), moved(color.v, v)};
  }
};

struct Samples {
  Histogram luma, u, v;

  // Luma stands for the three, as samplesOf adds to them together.
  bool areEnough() const { return luma.count() >= 16; }
  YuvBytes median() const {
    return {static_cast<uint8_t>(luma.median()), static_cast<uint8_t>(u.median()), static_cast<uint8_t>(v.median())};
  }
};

// Of the preview, where a template and a mask of people are clear.
Samples samplesOf(const FramePreview& frame, const PlacedMask& place, const ConstPlane& people) {
  constexpr int kClear = 200;
  Samples samples;
  const auto [left, top] = place.corner;
  const ConstPlane weights = plane(*place.mask);
  // Walks the overlap of template and frame: with a corner at -5, the template's first 5 columns
  // are skipped.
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
  // Quartiles of 110 and 137 give 27 / 1.35 = 20. The limits keep a very even or a mixed sample
  // from making the tone too narrow or too wide.
  const auto spread = static_cast<float>(samples.fromBelow(0.75) - samples.fromBelow(0.25)) / kQuartersOfSpread;
  return {static_cast<float>(samples.median()), std::clamp(spread, least, most)};
}

ToneSet skinTones(const Samples& samples) {
  const auto light = static_cast<float>(std::max(samples.luma.median(), 16));  // colours fade with it
  // At a median luma of 100, luma may spread by 12 to 30 and chroma by 3.5 to 8. The fixed floors
  // keep chroma from becoming too strict in the dark.
  const float leastChroma = std::max(0.035f * light, 1.5f), mostChroma = std::max(0.08f * light, 2.5f);
  return {toneOf(samples.luma, 0.12f * light, 0.3f * light), toneOf(samples.u, leastChroma, mostChroma),
          toneOf(samples.v, leastChroma, mostChroma)};
}

// What the faces of a frame show.
class FaceTones {
 public:
  void add(const Samples& skin, const Samples& hair) {
    constexpr float kBald = 1;  // so near to the skin it is skin
    if (!skin.areEnough()) return;
    skin_.push_back(skinTones(skin));
    const YuvBytes hairColor = hair.median();
    // Both sides are squared, as difference returns a sum of squares.
    if (hair.areEnough() && skin_.back().difference(hairColor) >= kBald * kBald)
      hair_.push_back(skin_.back().movedTo(hairColor));
  }

  bool any() const { return !skin_.empty(); }
  // From 0 to 1. Among hair, what looks more like that isn't skin.
  float skinOf(const YuvBytes& color, float amongHair) const {
    constexpr float kStillSkin = 2.5f, kNoSkin = 4;  // in spreads
    constexpr float kMixed = 0.1f;                   // from halfway between skin and hair, to both sides
    const auto nearest = [&](const std::vector<ToneSet>& tones) {
      float least = 1e6f;
      for (const ToneSet& tone : tones) least = std::min(least, tone.difference(color));
      return std::sqrt(least);
    };
    const float skin = nearest(skin_);
    const float share = std::clamp((kNoSkin - skin) / (kNoSkin - kStillSkin), 0.0f, 1.0f);
    if (share == 0 || amongHair == 0 || hair_.empty()) return share;
    // Skin and hair both 2 spreads away give 0.5, halfway, and so hair = 0.5. With hair at 3 the
    // way is 0.4 and the pixel stays skin in full. The lower bound avoids 0 / 0.
    const float way = skin / std::max(skin + nearest(hair_), 1e-3f);
    const float hair = std::clamp((way - (0.5f - kMixed)) / (2 * kMixed), 0.0f, 1.0f);
    return std::min(share, 1 - amongHair * hair);
  }

 private:
  std::vector<ToneSet> skin_, hair_;
};

}  // namespace

Status keepSkinTones(void* pool, const FramePreview& frame, Faces faces, int frameWidth, int frameHeight,
                     ConstPlane hairMask, Plane mask, Threads threads) {
  OwnedBlock besides;
  KELO_RETURN_IF_ERROR(besides.create(pool, mask.width, mask.height));
  const Plane beside = plane(*besides);
  std::vector<Samples> skin(faces.size()), hair(faces.size());
  const auto sample = [&](const Face& face, const FaceTemplate& place, Samples& samples) -> Status {
    if (face.confidence() < kClearFace) return {};
    PlacedMask placed;
    const Status status = place.lay(pool, face, frameWidth, frameHeight, mask, placed);
    if (status.ok()) samples = samplesOf(frame, placed, mask);
    return unlessForMemory(status);
  };
  const int count = static_cast<int>(faces.size());
  // With two faces, jobs 0 and 1 sample skin, 2 and 3 sample hair, and 4 draws where hair may be.
  // They write to separate samples or to beside, so they need no lock.
  Status status = parallelFor(threads, 2 * count + 1, [&](int i) {
    if (i < count) return sample(faces[i], blotchTemplate(), skin[i]);
    if (i < 2 * count) return sample(faces[i - count], hairTemplate(), hair[i - count]);
    fillPlane(beside, 255);
    return unlessForMemory(
        besideSkinTemplate().layOver(pool, faces, frameWidth, frameHeight, Fuse::kMin, beside, kClearFace));
  });
  KELO_RETURN_IF_ERROR(status);
  FaceTones tones;
  for (int i = 0; i < count; ++i) tones.add(skin[i], hair[i]);
  // Without a clear face to learn from, nothing counts as skin; that is a success, not an error.
  if (!tones.any()) {
    fillPlane(mask, 0);
    return {};
  }
  const VRECT& part = frame.part();
  parallelRows(threads, heightOf(part), 1, [&](int first, int end) {
    for (int y = part.top + first; y < part.top + end; ++y) {
      const uint8_t *luma = frame.luma().row(y), *u = frame.u().row(y), *v = frame.v().row(y);
      const uint8_t *outside = beside.row(y), *named = hairMask.row(y);
      uint8_t* row = mask.row(y);
      for (int x = part.left; x < part.right; ++x)
        if (row[x]) {
          const int amongHair = std::max(outside[x], named[x]);
          const float share = tones.skinOf({luma[x], u[x], v[x]}, static_cast<float>(amongHair) / 255);
          // The share is at most 1, so the rounded value still fits a byte and the mask can't
          // rise.
          row[x] = static_cast<uint8_t>(static_cast<float>(row[x]) * share + 0.5f);
        }
    }
  });
  return {};
}

}  // namespace kelo
