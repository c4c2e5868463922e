#include "standins/kelo_bokeh/render.h"

#include <algorithm>
#include <cmath>

#include "phone/depth_units.h"
#include "standins/kelo_bokeh/frame.h"
#include "standins/kelo_bokeh/lens.h"

namespace kelo::bokeh {
namespace {

constexpr float kLargestBlur = 0.045f;  // radius of a disc by the photo's longer side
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

Field peopleOf(const VImage& mask) {
  if (!mask.ppu8Plane[0]) return Field(1, 1, 1);
  Field people(mask.i32Width, mask.i32Height, 1);
  for (int y = 0; y < people.height; ++y)
    for (int x = 0; x < people.width; ++x) people.row(y)[x] = 1 - static_cast<float>(plane(mask).row(y)[x]) / 255;
  return people;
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
  // The mask is that by which the depth was found.
  Layers(const Scene& scene, const Field& people, const Field& mask) : depth_(grayDepth(scene.depth)) {
    Field shares = stretched(people, depth_.width, depth_.height, {});
    const int x = std::clamp<int>(int64_t{scene.focusX} * depth_.width / scene.frame.i32Width, 0, depth_.width - 1);
    const int y = std::clamp<int>(int64_t{scene.focusY} * depth_.height / scene.frame.i32Height, 0, depth_.height - 1);
    focus_ = depth_.row(y)[x];
    person_ = weightedMean(depth_, shares, focus_);
    if (shares.row(y)[x] > 0.5f) focus_ = person_;
    range_ = static_cast<float>(std::max(scene.sharpRange, 0));
    const int side = std::max(scene.frame.i32Width, scene.frame.i32Height);
    largest_ = kLargestBlur / 2 * static_cast<float>(side * std::clamp(scene.intensity, 0, 100)) / 100;
    const Field masked = stretched(mask, depth_.width, depth_.height, {});
    std::ranges::transform(shares.values, masked.values, shares.values.begin(), std::ranges::max);
    removePeople(shares);
  }

  // Radii of discs at half the photo's size.
  float personRadius() const { return radiusAt(person_); }
  Field backgroundRadii(int width, int height, Threads threads) const {
    Field radii = stretched(depth_, width, height, threads);
    for (float& value : radii.values) value = radiusAt(value);
    return radii;
  }

 private:
  float radiusAt(float depth) const {
    return largest_ * std::clamp((std::abs(depth - focus_) - range_) / kFarthest, 0.0f, 1.0f);
  }

  // Around them too, since maps of depth are coarse at their edges.
  void removePeople(const Field& shares) {
    Field known = stretched(halved(halved(halved(shares, {}), {}), {}), depth_.width, depth_.height, {});
    for (float& value : known.values) value = value > 0.01f ? 0.0f : 1.0f;
    fillGaps(depth_, known);
    // What is left of them beyond their mask is too small to matter.
    depth_ = stretched(halved(halved(halved(depth_, {}), {}), {}), depth_.width, depth_.height, {});
  }

  Field depth_;  // of the background
  float person_, focus_, range_, largest_;
};

// 1 where no person touches the light: single hairs that a mask misses lie close to the others.
Field awayFrom(const Field& people, Threads threads) {
  constexpr int kCoarse = 250;
  Field around = halved(people, threads);
  while (std::max(around.width, around.height) > kCoarse) around = halved(around, threads);
  Field away = stretched(around, people.width, people.height, threads);
  for (float& share : away.values) share = std::max(1 - 8 * share, 0.0f);
  return away;
}

// Leaves a share of each pixel's light.
void keep(const Field& shares, Field& light, Threads threads) {
  parallelRows(threads, light.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y)
      for (int i = 0; i < light.rowSize(); ++i) light.row(y)[i] *= shares.row(y)[i / 4];
  });
}

// How much of the blurred background shows: none of it where it is sharp itself.
float blurredShare(float radius) { return std::min(radius / kSharp, 1.0f); }

// The sharp people before the blurred background.
void putSharp(const Field& people, const Field& radii, Field& view) {
  for (size_t i = 0; i < radii.values.size(); ++i)
    view.values[4 * i + 3] = blurredShare(radii.values[i]) * (1 - people.values[i]);
}

// People out of focus before the background, which shows through their edges.
void putBlurred(const Field& front, const Field& away, const Field& radii, Field& view) {
  const Field before = stretched(front, view.width, view.height, {});
  for (size_t i = 0; i < radii.values.size(); ++i) {
    float* pixel = view.values.data() + 4 * i;
    const float* person = before.values.data() + 4 * i;
    const float behind = 1 - person[3];
    const float blurred = std::max(blurredShare(radii.values[i]), 1 - away.values[i]);
    const float share = person[3] + behind * blurred;
    for (int c = 0; c < 3 && share > 0; ++c) pixel[c] = (person[c] + behind * blurred * pixel[c]) / share;
    pixel[3] = share;
  }
}

}  // namespace

void render(const Scene& scene, const VImage& out, Threads threads) {
  Field light = lightOf(scene.frame, threads);
  const Field mask = peopleOf(scene.personMask);
  const Field people = cutOut(light, mask, scene.faces, threads);
  const Layers layers(scene, people, mask);
  const Field radii = layers.backgroundRadii(light.width, light.height, threads);

  const bool peopleAreSharp = layers.personRadius() < kSharp;
  Field front;
  if (!peopleAreSharp) {
    front = light;
    keep(people, front, threads);
    front = blurred(front, layers.personRadius(), threads);
  }
  const Field away = awayFrom(people, threads);
  shine(scene.spots, radii, light);
  keep(away, light, threads);
  Field view = blurred(light, radii, threads);
  if (peopleAreSharp)
    putSharp(people, radii, view);
  else
    putBlurred(front, away, radii, view);
  develop(scene.frame, std::move(view), out, threads);
}

}  // namespace kelo::bokeh
