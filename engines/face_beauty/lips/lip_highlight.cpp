/*
 * Gives bright lip pixels their shine back after other effects have dimmed them. addGloss() notes
 * by how much each bright pixel was dimmed, Shine turns the counts into an amount of light for
 * each dimming, and the light is blurred and blended in with the old luma. Whatever can fail comes
 * before the first write to the picture.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "engines/face_beauty/common/masked_luma.h"
#include "engines/face_beauty/lips/lip_effects.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"

namespace kelo {
namespace {

// The light that bright pixels get by how much they have been dimmed: most for the usual amount, and none at all when
// that is 8 or more.
class Shine {
 public:
  // `dimmed` has to be from 1 to 9: it is an index that isn't checked here.
  void add(int dimmed) { ++counts_[dimmed]; }

  std::array<uint8_t, 10> byDimming() const {
    int count = 0, sum = 0;
    for (int i = 1; i < 10; ++i) count += counts_[i], sum += i * counts_[i];
    std::array<uint8_t, 10> added = {};
    if (count == 0) return added;
    // The 7 weighs on small counts: a single pixel dimmed by 3 gives a mean of 10 and so no gain.
    const int mean = (7 + sum) / count, gain = std::max(8 - mean, 0);
    int64_t squares = 1;
    for (int i = 1; i < 10; ++i) squares += int64_t{counts_[i]} * (i - mean) * (i - mean);
    const double variance = count > 1 ? static_cast<double>(squares / (count - 1)) : 1;
    // For 120 pixels all dimmed by 3, mean is 3, gain 5 and variance 1 / 119 = 0, so 3 gets 5 * 3
    // = 15. The 5e-5 keeps the division from being 0 / 0.
    for (int i = 1; i < 10; ++i)
      added[i] = saturate<uint8_t>(gain * i * std::exp(-(i - mean) * (i - mean) / (2 * (variance + 5e-5))));
    return added;
  }

 private:
  std::array<int, 10> counts_ = {};  // by how much
};

}  // namespace

Status addGloss(void* pool, const Mouth& mouth, const VImage& before, float strength, const VImage& picture) {
  KELO_TIME_STAGE(imageLog, "lip high light");
  const ConstPlane mask = plane(*mouth.gloss), bright = plane(before);
  const Plane luma = plane(picture);
  OwnedBlock block;
  KELO_RETURN_IF_ERROR(block.create(pool, luma.width, luma.height));

  const int threshold = lumaUnder(mask, bright).fromAbove(0.1);  // only the brightest pixels shine
  const Plane light = plane(*block);
  Shine shine;
  fillPlane(light, 0);
  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *covered = mask.row(y), *before = bright.row(y), *after = luma.row(y);
    for (int x = 0; x < luma.width; ++x) {
      if (covered[x] == 0) continue;
      const int dimmed = before[x] - after[x];
      if (before[x] <= threshold || dimmed <= 0 || dimmed >= 10) continue;
      light.row(y)[x] = static_cast<uint8_t>(dimmed);
      shine.add(dimmed);
    }
  }
  const auto byDimming = shine.byDimming();
  // Entry 0 is 0, so pixels that were left out stay without light until the blur.
  for (int y = 0; y < luma.height; ++y)
    for (uint8_t* pixel = light.row(y); pixel != light.row(y) + luma.width; ++pixel) *pixel = byDimming[*pixel];
  constexpr int64_t kSoftness = 10;
  KELO_RETURN_IF_ERROR(smoothBox(pool, {}, light, light, kSoftness, Quotient::kStepped));

  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *covered = mask.row(y), *before = bright.row(y), *added = light.row(y);
    uint8_t* __restrict row = luma.row(y);
    for (int x = 0; x < luma.width; ++x) {
      if (added[x] == 0) continue;
      const int share = static_cast<int>(strength * static_cast<float>(covered[x]));
      // Half a share, 127, of 210 + 2 over a pixel of 207 gives 209.
      row[x] = saturateU8((share * (before[x] + added[x]) + (255 - share) * row[x]) / 255);
    }
  }
  return {};
}

}  // namespace kelo
