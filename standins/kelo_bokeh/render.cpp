#include "standins/kelo_bokeh/render.h"

#include <algorithm>
#include <cmath>

#include "phone/depth_units.h"
#include "standins/kelo_bokeh/background.h"
#include "standins/kelo_bokeh/cut_out.h"
#include "standins/kelo_bokeh/frame.h"
#include "standins/kelo_bokeh/hair.h"
#include "standins/kelo_bokeh/lens.h"

namespace kelo::bokeh {
namespace {

constexpr float kLargestBlur = 0.045f;  // radius of a disc by the photo's longer side
constexpr float kFarthest = 160;        // levels of gray depth from the focus to the largest disc
constexpr float kSharp = 1.5f;          // radius of a disc that the eye still takes for a point
constexpr float kGrain = 0.004f;        // of white; about that of a photo taken in good light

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
  Layers(const Scene& scene, const Field& people) : depth_(grayDepth(scene.depth)) {
    const Field shares = stretched(people, depth_.width, depth_.height, {});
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
    Field radii = stretched(depth_, width, height, threads);
    for (float& value : radii.values) value = radiusAt(value);
    return radii;
  }

 private:
  // Who stands before the focus is still to be recognised.
  float radiusAt(float depth) const {
    constexpr float kNearer = 0.5f;
    const float largest = depth < focus_ ? kNearer * largest_ : largest_;
    return largest * std::clamp((std::abs(depth - focus_) - range_) / kFarthest, 0.0f, 1.0f);
  }

  // Around them too, since maps of depth are coarse at their edges.
  void removePeople(const Field& shares) {
    Field known = stretched(halved(halved(halved(shares, {}), {}), {}), depth_.width, depth_.height, {});
    for (float& value : known.values) value = value > 0.01f ? 0.0f : 1.0f;
    fillGaps(depth_, known, {});
    // What is left of them beyond their mask is too small to matter.
    depth_ = stretched(halved(halved(halved(depth_, {}), {}), {}), depth_.width, depth_.height, {});
  }

  Field depth_;  // of the background
  float person_, focus_, range_, largest_;
};

constexpr int kMedium = 1000;  // longest side of a picture that may be coarse

// How much the background changes within a few pixels, 0 on a plain wall and 1 where it is crisp. Behind people it is
// as it is beside them.
Field structureOf(const Field& light, Field away, Threads threads) {
  const Field smooth = stretched(halved(halved(light, threads), threads), light.width, light.height, threads);
  Field structure(light.width, light.height, 1);
  for (size_t i = 0; i < structure.values.size(); ++i) {
    structure.values[i] = std::abs(std::sqrt(light.values[4 * i + 1]) - std::sqrt(smooth.values[4 * i + 1]));
    away.values[i] = away.values[i] > 0.999f ? 1.0f : 0.0f;
  }
  fillGaps(structure, away, threads);
  structure = stretched(reduced(structure, kMedium / 8, threads), light.width, light.height, threads);
  constexpr float kPlain = 0.007f, kCrisp = 0.014f;
  for (float& value : structure.values) value = std::clamp((value - kPlain) / (kCrisp - kPlain), 0.0f, 1.0f);
  return structure;
}

// Before plain backgrounds each stray hair shows, before others how much of them is replaced.
Field awayFromHair(const Field& people, const Field& light, Threads threads) {
  Field away = awayFrom(people, kHair, threads);
  const Field close = awayFrom(people, 250, threads), structure = structureOf(light, away, threads);
  for (size_t i = 0; i < away.values.size(); ++i)
    away.values[i] += (close.values[i] - away.values[i]) * structure.values[i];
  return away;
}

// How much of the blur is to show around sharp people. Nobody sees where a plain background begins to be blurred, so
// there it leaves room for all of their hair.
Field roomForHair(const Field& people, const Field& light, Threads threads) {
  Field shown = awayFrom(people, kHair / 3, threads);
  const Field structure = structureOf(light, shown, threads);
  for (size_t i = 0; i < shown.values.size(); ++i) shown.values[i] += (1 - shown.values[i]) * structure.values[i];
  return shown;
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
void putSharp(const Field& people, const Field& shown, const Field& radii, Field& view) {
  std::vector<float> room;
  for (int y = 0; y < view.height; ++y) {
    stretchedRow(shown, y, view.width, view.height, room);
    for (int x = 0; x < view.width; ++x)
      view.row(y)[4 * x + 3] = blurredShare(radii.row(y)[x]) * (1 - people.row(y)[x]) * room[x];
  }
}

// People out of focus. Their soft edges have their own colours, not those of what shines through.
Field blurredPeople(const Field& light, const Field& people, float radius, Threads threads) {
  constexpr float kFine = 8;  // pixels
  if (radius > kFine) return blurredPeople(halved(light, threads), halved(people, threads), radius / 2, threads);
  Field inside = people;
  for (float& share : inside.values) share = share > 0.99f ? 1.0f : 0.0f;
  Field front = light;
  fillGaps(front, inside, threads);
  keep(people, front, threads);
  return blurred(front, radius, threads);
}

// People out of focus before the background, which shows through their edges. `sharp` is that without them.
void putBlurred(const Field& front, const Field& sharp, const Field& away, const Field& radii, Field& view,
                Threads threads) {
  parallelRows(threads, view.height, 1, [&](int first, int end) {
    std::vector<float> people;
    for (int y = first; y < end; ++y) {
      stretchedRow(front, y, view.width, view.height, people);
      for (int x = 0; x < view.width; ++x) {
        float* pixel = view.row(y) + 4 * x;
        const float *person = people.data() + 4 * x, *behind = sharp.row(y) + 4 * x;
        const float blurred = blurredShare(radii.row(y)[x]);
        const float rest = (1 - person[3]) * std::max(blurred, 1 - away.row(y)[x]);
        const float share = person[3] + rest;
        for (int c = 0; c < 3 && share > 0; ++c)
          pixel[c] = (person[c] + rest * (behind[c] + (pixel[c] - behind[c]) * blurred)) / share;
        pixel[3] = share;
      }
    }
  });
}

}  // namespace

void render(const Scene& scene, const VImage& out, Threads threads) {
  Field light = lightOf(scene.frame, threads);
  Field people = cutOut(light, peopleOf(scene.personMask), threads);
  addHair(light, people, threads);
  const Layers layers(scene, people);
  const Field radii = layers.backgroundRadii(light.width, light.height, threads);
  const Field coarsePeople = reduced(people, kMedium, threads);

  Field view;
  if (layers.personRadius() < kSharp) {
    const Field shown = roomForHair(coarsePeople, reduced(light, kMedium, threads), threads);
    shine(scene.spots, radii, light);
    keep(stretched(awayFrom(coarsePeople, kHair, threads), light.width, light.height, threads), light, threads);
    view = blurred(light, radii, threads);
    putSharp(people, shown, radii, view);
  } else {
    const Field front = blurredPeople(light, people, layers.personRadius(), threads);
    const Field away = stretched(awayFromHair(coarsePeople, reduced(light, kMedium, threads), threads), light.width,
                                 light.height, threads);
    light = backgroundOf(light, away, threads);
    shine(scene.spots, radii, light);
    view = blurred(light, radii, threads);
    putBlurred(front, light, away, radii, view, threads);
  }
  develop(scene.frame, std::move(view), scene.grain ? kGrain : 0, out, threads);
}

}  // namespace kelo::bokeh
