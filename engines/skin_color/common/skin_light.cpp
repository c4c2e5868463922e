#include "engines/skin_color/common/skin_light.h"

#include <algorithm>
#include <vector>

#include "engines/skin_color/common/mask_axis.h"
#include "face_model/standard_face.h"
#include "imagelib/base/histogram.h"

namespace kelo {
namespace {

constexpr int kSamples = 400;  // on each axis, about
constexpr uint8_t kSkin = 128;
constexpr int kFewest = 200;  // samples of skin, below which their lumas can't spread

// The half of the picture below a chin: the side of the line along it on which the chin's lowest point lies.
class BelowChin {
 public:
  BelowChin(OutlinePoints landmarks) : from_(landmarks[kChin - 1]), to_(landmarks[kChin + 1]) {
    chinSide_ = side(landmarks[kChin]);
  }
  bool holds(OutlinePoint point) const {
    const int64_t where = side(point);
    return (where > 0 && chinSide_ > 0) || (where < 0 && chinSide_ < 0);
  }

 private:
  int64_t side(OutlinePoint point) const {
    return (int64_t{point.x} - from_.x) * (to_.y - from_.y) - (int64_t{point.y} - from_.y) * (to_.x - from_.x);
  }

  OutlinePoint from_, to_;
  int64_t chinSide_ = 0;
};

}  // namespace

float SkinLight::clearnessByGlare() const {
  if (glare < 10) return 1;
  return glare < 35 ? 1.04f - 0.004f * static_cast<float>(glare) : 0.9f;
}

// Two parabolas, flat at both ends.
float SkinLight::clearnessByEntropy() const {
  constexpr float kVeiled = 1.5f, kMiddle = 1.65f, kClear = 1.72f;
  if (entropy < kVeiled) return 0;
  if (entropy < kMiddle) return 32 * (entropy - kVeiled) * (entropy - kVeiled);
  return entropy < kClear ? 1 - 57.142765f * (kClear - entropy) * (kClear - entropy) : 1;
}

SkinLight measureSkinLight(ConstPlane luma, ConstPlane mask, Faces faces, int frameWidth, int frameHeight) {
  std::vector<BelowChin> bodies;
  for (const Face& face : faces)
    if (face.hasOutline()) bodies.emplace_back(face.outline());

  const MaskAxis across(mask.width, luma.width), down(mask.height, luma.height);
  const int stepX = std::max(luma.width / kSamples, 1), stepY = std::max(luma.height / kSamples, 1);
  Histogram skin, background;
  for (int y = 0; y <= luma.height - stepY; y += stepY) {
    const uint8_t* weights = mask.row(down(y));
    for (int x = 0; x <= luma.width - stepX; x += stepX) {
      const uint8_t value = luma.row(y)[x];
      if (weights[across(x)] >= kSkin) {
        skin.add(value);
        continue;
      }
      const OutlinePoint place = {static_cast<int>(int64_t{x} * frameWidth / luma.width),
                                  static_cast<int>(int64_t{y} * frameHeight / luma.height)};
      if (std::ranges::none_of(bodies, [=](const BelowChin& body) { return body.holds(place); })) background.add(value);
    }
  }
  const int64_t seen = background.count();
  if (seen == 0 || skin.count() < kFewest) return {};
  int64_t blownOut = 0;
  for (int value = 248; value < 256; ++value) blownOut += background.bins[value];
  return {.measured = true, .entropy = skin.entropy(), .glare = static_cast<int>(100 * blownOut / seen)};
}

}  // namespace kelo
