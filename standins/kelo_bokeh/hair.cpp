/*
 * Raises the shares of people where thin details near them look like hair. Small, coarse maps
 * first estimate how bright the background is, how bright people are and how much the background
 * varies by itself, with gaps filled from where each is known. These are stretched over the
 * frame's light, strip by strip, and each pixel is rated by how far it goes from background to
 * person.
 */
#include "standins/kelo_bokeh/hair.h"

#include <algorithm>
#include <cmath>

#include "standins/kelo_bokeh/frame.h"

namespace kelo::bokeh {
namespace {

// The square root of green light, close to what the eye sees.
Field brightnessOf(const Field& light) {
  Field brightness = Field::unset(light.width, light.height, 1);
  for (size_t i = 0; i < brightness.values.size(); ++i) brightness.values[i] = std::sqrt(light.values[4 * i + 1]);
  return brightness;
}

}  // namespace

Field awayFrom(const Field& people, int longest, Threads threads) {
  const Field shares = reduced(people, longest, threads);
  Field away(shares.width, shares.height, 1);
  for (int y = 0; y < away.height; ++y)
    for (int x = 0; x < away.width; ++x) {
      // The largest share of the 3 x 3 pixels around counts, so the zeros reach a pixel beyond
      // people.
      float most = 0;
      for (int near = std::max(y - 1, 0); near <= std::min(y + 1, away.height - 1); ++near)
        for (int i = std::max(x - 1, 0); i <= std::min(x + 1, away.width - 1); ++i)
          most = std::max(most, shares.row(near)[i]);
      away.row(y)[x] = most > 0.03f ? 0.0f : 1.0f;
    }
  away = stretched(away, people.width, people.height, threads);
  // After stretching, everything up to the halfway point becomes 0 and the rest climbs to 1: 0.75
  // gives 0.5.
  for (float& share : away.values) share = std::max(2 * share - 1, 0.0f);
  return away;
}

void addHair(const VImage& frame, const Field& medium, Field& people, Threads threads) {
  constexpr int kAround = 250;   // longest side of a picture whose pixels are wider than hairs
  constexpr float kTexture = 3;  // by which hairs stand out more than the background's own detail
  constexpr float kLeastContrast = 0.1f;
  const Field smooth = brightnessOf(reduced(medium, kAround, threads)), shares = reduced(people, kAround, threads);
  const Field away = stretched(awayFrom(shares, kHair / 2, threads), smooth.width, smooth.height, threads);

  Field texture = brightnessOf(medium);
  const Field around = stretched(smooth, texture.width, texture.height, threads);
  for (size_t i = 0; i < texture.values.size(); ++i) texture.values[i] = std::abs(texture.values[i] - around.values[i]);
  texture = reduced(texture, kAround, threads);
  // Keeps the detail measured well away from people and spreads it beneath them, so their own
  // texture doesn't raise the bar.
  fillGaps(texture, whereAbove(0.999f, away), threads);
  Field person = smooth;
  // The known map is read pixel for pixel, so `medium` and `people` have to reduce to the same
  // size.
  fillGaps(person, whereAbove(0.99f, shares), threads);

  // How bright it is around a place, how much brighter people are, how much hair has to stand out, and how near it is.
  Field places = Field::unset(smooth.width, smooth.height, 4);
  for (size_t i = 0; i < smooth.values.size(); ++i) {
    const float contrast = person.values[i] - smooth.values[i], least = kTexture * texture.values[i];
    const bool shows = std::abs(contrast) > least + kLeastContrast;
    const float place[] = {smooth.values[i], contrast, least, shows ? 1 - away.values[i] : 0};
    std::ranges::copy(place, &places.values[4 * i]);
  }
  parallelStrips(threads, people.height, [&](int first, int end) {
    // `people` is indexed like this light, so it has to be whole and at half the frame's size.
    const Field light = lightOf(frame, first, end);
    Stretcher stretcher(places, light.width, light.height);
    for (int y = first; y < end; ++y) {
      const float* row = stretcher(y);
      const float* pixel = light.row(y);
      float* share = people.row(y);
      for (int x = 0; x < light.width; ++x) {
        const float *place = row + 4 * x, contrast = std::abs(place[1]);
        // Also keeps the divisor below above 0.
        if (place[3] <= 0 || contrast <= place[2] || share[x] >= 1) continue;
        const float change = std::copysign(1.0f, place[1]) * (std::sqrt(pixel[4 * x + 1]) - place[0]);
        // With a background of 0.7, people at 0.2 and a bar of 0.1, a pixel of 0.4 changes by 0.3
        // towards people: (0.3 - 0.1) / (0.5 - 0.1) = 0.5. Pixels that differ the other way come
        // out at 0.
        const float hair = std::clamp((change - place[2]) / (contrast - place[2]), 0.0f, 1.0f);
        share[x] = std::max(share[x], hair * place[3]);
      }
    }
  });
}

}  // namespace kelo::bokeh
