#include "standins/kelo_bokeh/render.h"

#include <algorithm>
#include <cmath>

#include "phone/depth_units.h"
#include "standins/kelo_bokeh/frame.h"
#include "standins/kelo_bokeh/lens.h"

namespace kelo::bokeh {
namespace {

constexpr float kLargestBlur = 0.025f;  // radius of a disc by the photo's longer side
constexpr float kFarthest = 160;        // levels of gray depth from the focus to the largest disc
constexpr float kSharp = 1.5f;          // radius of a disc that the eye still takes for a point

Field grayDepth(const VImage& image) {
  Field depth(image.i32Width, image.i32Height, 1);
  for (int y = 0; y < depth.height; ++y) {
    const uint8_t* row = image.ppu8Plane[0] + int64_t{y} * image.pi32Pitch[0];
    for (int x = 0; x < depth.width; ++x)
      depth.row(y)[x] =
          image.u32PixelArrayFormat == kPixelGray
              ? row[x]
              : 255 - static_cast<float>(std::min<int>(reinterpret_cast<const uint16_t*>(row)[x], kMostDisparity)) / 10;
  }
  return depth;
}

float weightedMean(const Field& field, const Field& weights, float otherwise) {
  double sum = 0, total = 0;
  for (size_t i = 0; i < field.values.size(); ++i) {
    sum += field.values[i] * weights.values[i];
    total += weights.values[i];
  }
  return total > 0 ? static_cast<float>(sum / total) : otherwise;
}

// Depth in two layers: people, and what is behind and beside them.
class Layers {
 public:
  Layers(const Scene& scene, const People& people) : depth_(grayDepth(scene.depth)) {
    const Field shares = people.coarse(depth_.width, depth_.height);
    const int x = std::clamp<int>(int64_t{scene.focusX} * depth_.width / scene.frame.i32Width, 0, depth_.width - 1);
    const int y = std::clamp<int>(int64_t{scene.focusY} * depth_.height / scene.frame.i32Height, 0, depth_.height - 1);
    focus_ = depth_.row(y)[x];
    person_ = weightedMean(depth_, shares, focus_);
    if (shares.row(y)[x] > 0.5f) focus_ = person_;
    range_ = static_cast<float>(std::max(scene.sharpRange, 0));
    const int side = std::max(scene.frame.i32Width, scene.frame.i32Height);
    largest_ = kLargestBlur / 2 * static_cast<float>(side * std::clamp(scene.intensity, 0, 100)) / 100;
    removePeople(shares);
  }

  // Radii of discs at half the photo's size.
  float personRadius() const { return radiusAt(person_); }
  Field backgroundRadii(int width, int height, Threads threads) const {
    Field radii(width, height, 1);
    parallelRows(threads, height, 1, [&](int first, int end) {
      std::vector<float> row;
      for (int y = first; y < end; ++y) {
        stretchedRow(depth_, y, width, height, row);
        std::ranges::transform(row, radii.row(y), [&](float depth) { return radiusAt(depth); });
      }
    });
    return radii;
  }

 private:
  float radiusAt(float depth) const {
    return largest_ * std::clamp((std::abs(depth - focus_) - range_) / kFarthest, 0.0f, 1.0f);
  }

  // Around them too, since maps of depth are coarse at their edges.
  void removePeople(const Field& shares) {
    const Field around = halved(halved(halved(shares, {}), {}), {});
    Field known(depth_.width, depth_.height, 1);
    std::vector<float> row;
    for (int y = 0; y < depth_.height; ++y) {
      stretchedRow(around, y, depth_.width, depth_.height, row);
      std::ranges::transform(row, known.row(y), [](float share) { return share > 0.01f ? 0.0f : 1.0f; });
    }
    fillGaps(depth_, known);
  }

  Field depth_;  // of the background
  float person_, focus_, range_, largest_;
};

// The part of the light that belongs to people, or to the rest. Where both mix in a pixel, the rest leaves it out.
Field lightOf(const Field& light, const Field& people, bool ofPeople) {
  Field part = light;
  for (size_t i = 0; i < people.values.size(); ++i) {
    const float share = ofPeople ? people.values[i] : std::max(1 - 4 * people.values[i], 0.0f);
    for (int c = 0; c < 4; ++c) part.values[4 * i + c] *= share;
  }
  return part;
}

// How much of the blurred background shows: none of it where it is sharp itself.
float blurredShare(float radius) { return std::min(radius / kSharp, 1.0f); }

// People out of focus before the background, whose own light shows through their edges.
void putBefore(const Field& front, const Field& people, const Field& radii, Field& view) {
  std::vector<float> row;
  for (int y = 0; y < view.height; ++y) {
    stretchedRow(front, y, view.width, view.height, row);
    for (int x = 0; x < view.width; ++x) {
      float* pixel = view.row(y) + 4 * x;
      const float* before = row.data() + 4 * x;
      const float behind = 1 - before[3];
      const float blurred = std::max(blurredShare(radii.row(y)[x]), std::min(4 * people.row(y)[x], 1.0f));
      const float share = before[3] + behind * blurred;
      for (int c = 0; c < 3 && share > 0; ++c) pixel[c] = (before[c] + behind * blurred * pixel[c]) / share;
      pixel[3] = share;
    }
  }
}

}  // namespace

void render(const Scene& scene, const VImage& out, Threads threads) {
  const People people(scene.personMask, scene.matte, scene.matteBox, scene.frame.i32Width, scene.frame.i32Height);
  const Layers layers(scene, people);
  Field light = lightOf(scene.frame, threads);
  const Field shares = people.halved(threads);
  const Field radii = layers.backgroundRadii(light.width, light.height, threads);
  shine(scene.spots, radii, light);

  Field view = blurred(lightOf(light, shares, false), radii, threads);
  const bool peopleAreSharp = layers.personRadius() < kSharp;
  if (peopleAreSharp) {
    for (size_t i = 0; i < radii.values.size(); ++i) view.values[4 * i + 3] = blurredShare(radii.values[i]);
  } else {
    putBefore(blurred(lightOf(light, shares, true), layers.personRadius(), threads), shares, radii, view);
  }
  develop(scene.frame, view, peopleAreSharp ? &people : nullptr, out, threads);
}

}  // namespace kelo::bokeh
