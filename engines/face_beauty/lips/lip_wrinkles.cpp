#include <algorithm>
#include <array>
#include <cmath>

#include "engines/face_beauty/common/certainty.h"
#include "engines/face_beauty/lips/lip_effects.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"

namespace kelo {
namespace {

constexpr int kRadius = 8;    // of what counts as a pixel's surroundings
constexpr int kWrinkle = 10;  // so much darker than its surroundings a pixel surely belongs to a wrinkle

// How much a pixel looks like part of a wrinkle that is darker than its surroundings by so much.
uint8_t wrinkleWeight(int darker) {
  static const auto table = [] {
    std::array<uint8_t, kWrinkle> weights;
    for (int i = 0; i < kWrinkle; ++i) weights[i] = saturate<uint8_t>(255 * std::exp(0.25 * (i - kWrinkle)));
    return weights;
  }();
  return darker < 1 ? 0 : darker < kWrinkle ? table[darker] : 255;
}

// How much of the effect a lip gets: half where this many of 255 pixels are darker than all that surrounds them, skin
// included. So a lip that is dark beside its skin changes less, too.
float strengthOn(ConstPlane lip, ConstPlane luma, ConstPlane around, int half) {
  int pixels = 1, wrinkled = 0;
  for (int y = 0; y < lip.height; ++y)
    for (int x = 0; x < lip.width; ++x) {
      if (lip.row(y)[x] == 0) continue;
      ++pixels;
      wrinkled += around.row(y)[x] - luma.row(y)[x] >= kWrinkle;
    }
  return static_cast<float>(1 - logistic(255.0 * wrinkled / pixels, half, 0.25));
}

}  // namespace

Status smoothWrinkles(void* pool, const Mouth& mouth, float strength, const VImage& picture) {
  KELO_TIME_STAGE(imageLog, "lip deWrinkles");
  const Plane luma = plane(picture);
  const ConstPlane upper = plane(*mouth.upper), lower = plane(*mouth.lower);
  OwnedBlock smoothed;
  Status status = smoothed.create(pool, luma.width, luma.height);
  if (status.ok()) status = smoothBox(pool, {}, luma, plane(*smoothed), kRadius, Quotient::kStepped);
  KELO_RETURN_IF_ERROR(status);
  const ConstPlane smooth = plane(*smoothed);
  const float onUpper = strengthOn(upper, luma, smooth, 55), onLower = strengthOn(lower, luma, smooth, 65);

  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *upperRow = upper.row(y), *lowerRow = lower.row(y), *target = smooth.row(y);
    uint8_t* row = luma.row(y);
    for (int x = 0; x < luma.width; ++x) {
      if (!upperRow[x] && !lowerRow[x]) continue;
      const float cover = upperRow[x] ? onUpper * upperRow[x] : onLower * lowerRow[x];
      const int darker = target[x] - row[x];
      const float share = strength * cover * wrinkleWeight(darker) / (255 * 255);
      row[x] = static_cast<uint8_t>(row[x] + static_cast<int>(share * static_cast<float>(darker) + 0.5f));
    }
  }
  return {};
}

}  // namespace kelo
