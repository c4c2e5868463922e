#include "engines/skin_color/common/skin_light.h"

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

#include "engines/skin_color/common/mask_axis.h"
#include "face_model/standard_face.h"
#include "imagelib/base/histogram.h"

namespace kelo {
namespace {

constexpr int kSamples = 400;  // on each axis, about
constexpr uint8_t kSkin = 128, kSurelySkin = 251;
constexpr int kFewest = 200;  // samples of skin, below which their lumas can't spread

// The half of the picture below a chin: the side of the line along it on which the chin's lowest point lies.
class BelowChin {
 public:
  BelowChin(OutlinePoints landmarks) : from_(landmarks[kChin - 1]) {
    const Pixel to = landmarks[kChin + 1], lowest = landmarks[kChin];
    across_ = int64_t{to.y} - from_.y;
    down_ = int64_t{from_.x} - to.x;
    const int64_t side = across_ * (int64_t{lowest.x} - from_.x) + down_ * (int64_t{lowest.y} - from_.y);
    const int sign = (side > 0) - (side < 0);
    across_ *= sign;
    down_ *= sign;
  }
  // Marks those of a row's columns that it holds.
  void mark(int y, std::span<const int64_t> columns, uint8_t* held) const {
    const int64_t across = across_, start = down_ * (int64_t{y} - from_.y) - across_ * from_.x;
    for (size_t i = 0; i < columns.size(); ++i) held[i] |= start + across * columns[i] > 0;
  }

 private:
  Pixel from_;
  int64_t across_, down_;  // how the side of a place changes from one column or row to the next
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
  std::vector<int> maskColumns;
  std::vector<int64_t> frameColumns;
  for (int x = 0; x <= luma.width - stepX; x += stepX) {
    maskColumns.push_back(across(x));
    frameColumns.push_back(int64_t{x} * frameWidth / luma.width);
  }
  std::vector<uint8_t> isBody(frameColumns.size());
  Histogram skin, edges, background;
  for (int y = 0; y <= luma.height - stepY; y += stepY) {
    std::ranges::fill(isBody, uint8_t{0});
    for (const BelowChin& body : bodies)
      body.mark(static_cast<int>(int64_t{y} * frameHeight / luma.height), frameColumns, isBody.data());
    const uint8_t *weights = mask.row(down(y)), *lumas = luma.row(y);
    for (size_t i = 0; i < isBody.size(); ++i, lumas += stepX) {
      const uint8_t weight = weights[maskColumns[i]];
      if (weight >= kSkin)
        (weight >= kSurelySkin ? skin : edges).add(*lumas);
      else if (!isBody[i])
        background.add(*lumas);
    }
  }
  if (skin.count() < kFewest) std::ranges::transform(skin.bins, edges.bins, skin.bins.begin(), std::plus());
  const int64_t seen = background.count();
  if (seen == 0 || skin.count() < kFewest) return {};
  int64_t blownOut = 0;
  for (int value = 248; value < 256; ++value) blownOut += background.bins[value];
  return {.measured = true, .entropy = skin.entropy(), .glare = static_cast<int>(100 * blownOut / seen)};
}

}  // namespace kelo
