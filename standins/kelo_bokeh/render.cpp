#include "standins/kelo_bokeh/render.h"

#include <algorithm>
#include <cmath>
#include <span>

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
  // A map finer than the frame only takes time.
  Layers(const Scene& scene, const Field& people)
      : depth_(reduced(grayDepth(scene.depth), std::max(scene.frame.i32Width, scene.frame.i32Height), {})) {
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
  Field backgroundRadii(int width, int height, int first, int end) const {
    Field radii = stretchedRows(depth_, width, height, first, end);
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

// How much the background changes within a few pixels, 0 on a plain wall and 1 where it is crisp. Behind people it is
// as it is beside them.
Field structureOf(const Field& light, const Field& away, Threads threads) {
  const Field smooth = halved(halved(light, threads), threads);
  Field structure = Field::unset(light.width, light.height, 1);
  parallelRows(threads, light.height, 1, [&](int first, int end) {
    Stretcher stretcher(smooth, light.width, light.height);
    for (int y = first; y < end; ++y) {
      const float *fine = light.row(y), *coarse = stretcher(y);
      for (int x = 0; x < light.width; ++x)
        structure.row(y)[x] = std::abs(std::sqrt(fine[4 * x + 1]) - std::sqrt(coarse[4 * x + 1]));
    }
  });
  fillGaps(structure, whereAbove(0.999f, away), threads);
  structure = stretched(reduced(structure, kMedium / 8, threads), light.width, light.height, threads);
  constexpr float kPlain = 0.007f, kCrisp = 0.014f;
  for (float& value : structure.values) value = std::clamp((value - kPlain) / (kCrisp - kPlain), 0.0f, 1.0f);
  return structure;
}

// How far it is from people, which isn't the same before plain backgrounds and crisp ones.
template <class CrispAt>
Field byBackground(Field plain, const Field& light, Threads threads, CrispAt&& crispAt) {
  const Field structure = structureOf(light, plain, threads);
  for (size_t i = 0; i < plain.values.size(); ++i)
    plain.values[i] += (crispAt(i) - plain.values[i]) * structure.values[i];
  return plain;
}

// Before plain backgrounds each stray hair shows, before others how much of them is replaced.
Field awayFromHair(const Field& people, const Field& light, Threads threads) {
  const Field close = awayFrom(people, 250, threads);
  return byBackground(awayFrom(people, kHair, threads), light, threads, [&](size_t i) { return close.values[i]; });
}

// How much of the blur is to show around sharp people. Nobody sees where a plain background begins to be blurred, so
// there it leaves room for all of their hair.
Field roomForHair(const Field& people, const Field& light, Threads threads) {
  return byBackground(awayFrom(people, kHair / 3, threads), light, threads, [](size_t) { return 1.0f; });
}

// How much the light around sharp people counts in the blur behind them: little where hair may be in it, but where that
// is all there is, light from farther away would make a halo.
Field lightBeside(const Field& people, Threads threads) {
  constexpr int kClose = 500;
  constexpr float kDoubtful = 0.3f;
  Field counts = awayFrom(people, kHair, threads);
  const Field close = awayFrom(people, kClose, threads);
  for (size_t i = 0; i < counts.values.size(); ++i)
    counts.values[i] = std::max(counts.values[i], kDoubtful * close.values[i]);
  return counts;
}

// Leaves a share of each pixel's light.
void keep(const Field& shares, Field& light) {
  for (int y = light.first; y < light.end; ++y) {
    const float* share = shares.row(y);
    float* pixel = light.row(y);
    for (int x = 0; x < light.width; ++x)
      for (int c = 0; c < 4; ++c) pixel[4 * x + c] *= share[x];
  }
}

// How much of the blurred background shows: none of it where it is sharp itself.
float blurredShare(float radius) { return std::min(radius / kSharp, 1.0f); }

// People in focus.
class SharpPeople {
 public:
  SharpPeople(const VImage& frame, const Field& people, const Field& coarsePeople, const Field& medium, Threads threads)
      : frame_(frame),
        people_(people),
        counts_(lightBeside(coarsePeople, threads)),
        room_(roomForHair(coarsePeople, medium, threads)) {}

  // What may be blurred behind them.
  Field light(int first, int end, std::span<const Lamp> lamps) const {
    Field light = lightOf(frame_, first, end);
    shine(lamps, light);
    keep(stretchedRows(counts_, light.width, light.height, first, end), light);
    return light;
  }

  // Where the blurred background shows.
  Field shown(const Field& radii, int first, int end) const {
    Field shown = stretchedRows(room_, people_.width, people_.height, first, end);
    for (int y = first; y < end; ++y) {
      const float *radius = radii.row(y), *people = people_.row(y);
      float* share = shown.row(y);
      for (int x = 0; x < shown.width; ++x) share[x] *= blurredShare(radius[x]) * (1 - people[x]);
    }
    return shown;
  }

  void put(const Field&, const Field& shown, Field& view) const {
    for (size_t i = 0; i < shown.values.size(); ++i) view.values[4 * i + 3] = shown.values[i];
  }

 private:
  const VImage& frame_;
  const Field& people_;
  const Field counts_, room_;
};

// People out of focus. The background shows through their soft edges, which have their own colours.
class BlurredPeople {
 public:
  BlurredPeople(const VImage& frame, const Field& people, const Field& coarsePeople, const Field& medium, float radius,
                Threads threads)
      : light_(wholeLight(frame, threads)),
        away_(stretched(awayFromHair(coarsePeople, medium, threads), light_.width, light_.height, threads)),
        background_(light_, away_, threads),
        front_(light_, people, radius, threads) {}

  Field light(int first, int end, std::span<const Lamp> lamps) const {
    Field light = background_.rows(first, end);
    shine(lamps, light);
    return light;
  }

  Field shown(const Field& radii, int first, int end) const {
    Field shown = Field::unsetRows(radii.width, radii.height, 1, first, end);
    for (int y = first; y < end; ++y)
      for (int x = 0; x < shown.width; ++x) shown.row(y)[x] = blurredShare(radii.row(y)[x]);
    return shown;
  }

  void put(const Field& light, const Field& shown, Field& view) const {
    const Field front = front_.rows(view.first, view.end, view.height);
    Stretcher stretcher(front, view.width, view.height);
    for (int y = view.first; y < view.end; ++y) {
      const float* people = stretcher(y);
      for (int x = 0; x < view.width; ++x) {
        float* pixel = view.row(y) + 4 * x;
        const float *person = people + 4 * x, *behind = light.row(y) + 4 * x;
        const float blurred = shown.row(y)[x];
        const float rest = (1 - person[3]) * std::max(blurred, 1 - away_.row(y)[x]);
        const float share = person[3] + rest;
        for (int c = 0; c < 3 && share > 0; ++c)
          pixel[c] = (person[c] + rest * (behind[c] + (pixel[c] - behind[c]) * blurred)) / share;
        pixel[3] = share;
      }
    }
  }

 private:
  static Field wholeLight(const VImage& frame, Threads threads) {
    Field light = Field::unset((frame.i32Width + 1) / 2, (frame.i32Height + 1) / 2, 4);
    parallelStrips(threads, light.height,
                   [&](int first, int end) { std::ranges::copy(lightOf(frame, first, end).values, light.row(first)); });
    return light;
  }

  // The people alone.
  class Front {
   public:
    Front(const Field& light, const Field& people, float radius, Threads threads)
        : light_(&light), people_(&people), radius_(radius) {
      constexpr float kFine = 8;  // pixels
      for (; radius_ > kFine; radius_ /= 2) {
        reducedLight_ = halved(*light_, threads);
        reducedPeople_ = halved(*people_, threads);
        light_ = &reducedLight_;
        people_ = &reducedPeople_;
      }
      filling_ = gapFilling(*light_, whereAbove(kWhole, *people_), threads);
    }
    Front(const Front&) = delete;

    // Those that make the given rows of a picture of another height.
    Field rows(int first, int end, int height) const {
      const CentreAxis axis(light_->height, height);
      const int top = axis.exact(first).first, bottom = axis.exact(end - 1).second + 1;
      const int reach = static_cast<int>(radius_) + 1;
      Field rows = partOf(*light_, std::max(top - reach, 0), std::min(bottom + reach, light_->height));
      const Field shares = partOf(*people_, rows.first, rows.end);
      fillGaps(filling_, whereAbove(kWhole, shares), rows, {});
      keep(shares, rows);
      return blurred(rows, radius_, top, bottom);
    }

   private:
    static constexpr float kWhole = 0.99f;

    const Field *light_, *people_;
    float radius_;
    Field reducedLight_, reducedPeople_;
    Field filling_;  // of what isn't theirs
  };

  const Field light_, away_;
  const Background background_;
  const Front front_;
};

// Blurs what is behind people, and puts them before it.
template <class People>
void renderBehind(const People& people, const Scene& scene, const Layers& layers, const VImage& out, Threads threads) {
  const int width = (scene.frame.i32Width + 1) / 2, height = (scene.frame.i32Height + 1) / 2;
  const auto radiiOf = [&](int first, int end) { return layers.backgroundRadii(width, height, first, end); };
  const std::vector<Lamp> lamps =
      lampsOf(scene.spots, width, height, [&](int x, int y) { return radiiOf(y, y + 1).row(y)[x]; });
  const auto lightOf = [&](int first, int end) { return people.light(first, end, lamps); };
  const Lens lens(halvedRows(width, height, 4, threads, lightOf), halvedRows(width, height, 1, threads, radiiOf),
                  threads);
  parallelStrips(threads, height, [&](int first, int end) {
    const int top = std::max(first - 1, 0), bottom = std::min(end + 1, height);
    const int highest = std::max(top - Lens::kReach, 0), lowest = std::min(bottom + Lens::kReach, height);
    const Field light = lightOf(highest, lowest), radii = radiiOf(highest, lowest);
    const Field shown = people.shown(radii, top, bottom);
    Field view = lens.blurred(light, radii, shown);
    people.put(light, shown, view);
    develop(scene.frame, view, first, end, scene.grain ? kGrain : 0, out);
  });
}

Field mediumLight(const VImage& frame, Threads threads) {
  const int width = (frame.i32Width + 1) / 2, height = (frame.i32Height + 1) / 2;
  if (std::max(width, height) <= kMedium) return lightOf(frame, 0, height);
  Field light = halvedRows(width, height, 4, threads, [&](int first, int end) { return lightOf(frame, first, end); });
  reduce(light, kMedium, threads);
  return light;
}

}  // namespace

void render(const Scene& scene, const VImage& out, Threads threads) {
  Field medium = mediumLight(scene.frame, threads);
  Field people = cutOut(scene.frame, peopleOf(scene.personMask), threads);
  addHair(scene.frame, medium, people, threads);
  const Layers layers(scene, people);
  const Field coarsePeople = reduced(people, kMedium, threads);
  const float radius = layers.personRadius();
  if (radius < kSharp) {
    const SharpPeople sharp(scene.frame, people, coarsePeople, medium, threads);
    medium = {};  // the rest needs its memory
    renderBehind(sharp, scene, layers, out, threads);
  } else {
    const BlurredPeople blurred(scene.frame, people, coarsePeople, medium, radius, threads);
    medium = {};
    renderBehind(blurred, scene, layers, out, threads);
  }
}

}  // namespace kelo::bokeh
