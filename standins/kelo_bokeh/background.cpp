#include "standins/kelo_bokeh/background.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace kelo::bokeh {
namespace {

struct Place {
  int x, y;
};

// Where the nearest place of the background is, or nearly so: places ask their neighbours, row after row down and up
// again. `across` keeps to the place's own row. Without any such place each is its own.
std::vector<Place> nearestShown(const Field& shown, bool across) {
  constexpr int64_t kNone = std::numeric_limits<int64_t>::max();
  const int width = shown.width, height = shown.height;
  std::vector<Place> nearest;
  std::vector<int64_t> distances;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      nearest.push_back({x, y});
      distances.push_back(shown.row(y)[x] > 0 ? 0 : kNone);
    }
  const auto ask = [&](int x, int y, int otherX, int otherY) {
    if (otherX < 0 || otherX >= width || otherY < 0 || otherY >= height) return;
    const int own = y * width + x, other = otherY * width + otherX;
    if (distances[other] == kNone) return;
    const int64_t right = nearest[other].x - x, down = nearest[other].y - y, distance = right * right + down * down;
    if (distance >= distances[own]) return;
    distances[own] = distance;
    nearest[own] = nearest[other];
  };
  for (const int step : {1, -1})
    for (int i = 0; i < height; ++i) {
      const int y = step > 0 ? i : height - 1 - i;
      for (int x = 0; x < width && !across; ++x)
        for (const int otherX : {x - 1, x, x + 1}) ask(x, y, otherX, y - step);
      for (int x = 0; x < width; ++x) ask(x, y, x - 1, y);
      for (int x = width - 1; x >= 0; --x) ask(x, y, x + 1, y);
    }
  return nearest;
}

struct Texture {
  Field detail;  // 0 where the background is out of focus or plain, 1 where it is crisp
  Field lines;   // how much of that are level lines, as of blinds
};

Texture textureOf(const Field& light, const Field& shown, int width, int height) {
  Field changes(light.width, light.height, 2);  // squared, from pixel to pixel across and down
  const auto luma = [&](int x, int y) { return std::sqrt(light.row(y)[4 * x + 1]); };
  for (int y = 0; y + 1 < light.height; ++y)
    for (int x = 0; x + 1 < light.width; ++x) {
      const float across = luma(x + 1, y) - luma(x, y), down = luma(x, y + 1) - luma(x, y);
      changes.row(y)[2 * x] = across * across;
      changes.row(y)[2 * x + 1] = down * down;
    }
  fillGaps(changes, shown, {});
  changes = stretched(reduced(changes, 30, {}), width, height, {});
  Texture texture = {Field(width, height, 1), Field(width, height, 1)};
  for (size_t i = 0; i < texture.detail.values.size(); ++i) {
    const float across = changes.values[2 * i], down = changes.values[2 * i + 1];
    texture.detail.values[i] = std::clamp(100 * std::sqrt(across + down) - 2, 0.0f, 1.0f);
    texture.lines.values[i] = std::clamp(5 * down / (across + down + 1e-6f) - 3, 0.0f, texture.detail.values[i]);
  }
  return texture;
}

// The surroundings go on behind people as in a mirror along their outline. For each place: how far away is what it
// shows, in widths and heights of the picture, and how much that counts.
Field mirrorOf(const std::vector<Place>& nearest, const Field& weights) {
  Field mirror(weights.width, weights.height, 3);
  for (int y = 0, i = 0; y < mirror.height; ++y)
    for (int x = 0; x < mirror.width; ++x, ++i) {
      float* way = mirror.row(y) + 3 * x;
      way[0] = 2 * static_cast<float>(nearest[i].x - x) / static_cast<float>(mirror.width);
      way[1] = 2 * static_cast<float>(nearest[i].y - y) / static_cast<float>(mirror.height);
      way[2] = weights.row(y)[x];
    }
  return mirror;
}

// Between four pixels. Beyond the edges the picture goes on as at them.
void sampleAt(const Field& field, float x, float y, float* sample) {
  x = std::clamp(x, 0.0f, static_cast<float>(field.width - 1));
  y = std::clamp(y, 0.0f, static_cast<float>(field.height - 1));
  const int left = static_cast<int>(x), top = static_cast<int>(y);
  const int right = std::min(left + 1, field.width - 1), bottom = std::min(top + 1, field.height - 1);
  const float across = x - static_cast<float>(left), down = y - static_cast<float>(top);
  const float *upper = field.row(top), *lower = field.row(bottom);
  for (int c = 0; c < field.channels; ++c) {
    const int first = left * field.channels + c, second = right * field.channels + c;
    const float above = upper[first] + (upper[second] - upper[first]) * across;
    sample[c] = above + (lower[first] + (lower[second] - lower[first]) * across - above) * down;
  }
}

}  // namespace

Background::Background(const Field& light, const Field& away, Threads threads) : light_(light), away_(away) {
  constexpr int kMedium = 1000, kCoarse = 250, kSmooth = 70;  // longest sides
  around_ = reduced(light, kMedium, threads);
  const Field shown = whereAbove(0.999f, reduced(away, kMedium, threads)),
              outline = whereAbove(0.5f, reduced(away, kCoarse, threads));
  const Texture texture = textureOf(around_, shown, outline.width, outline.height);
  // Outlines are never smooth, but a mirror has to be. One that keeps to its rows doesn't show it.
  mirrors_[0] = reduced(mirrorOf(nearestShown(outline, false), texture.detail), kSmooth, threads);
  mirrors_[1] = mirrorOf(nearestShown(outline, true), texture.lines);
  fillGaps(around_, shown, threads);
}

// Lays a row of what the mirror shows over `behind`, as far as that is background.
void Background::reflect(const float* ways, int y, float* behind) const {
  const auto width = static_cast<float>(light_.width), height = static_cast<float>(light_.height);
  for (int x = 0; x < light_.width; ++x) {
    if (away_.row(y)[x] >= 1) continue;
    const float* way = ways + 3 * x;
    const float atX = static_cast<float>(x) + way[0] * width, atY = static_cast<float>(y) + way[1] * height;
    float mirrored[4], share;
    sampleAt(light_, atX, atY, mirrored);
    sampleAt(away_, atX, atY, &share);
    for (int c = 0; c < 4; ++c) behind[4 * x + c] += (mirrored[c] - behind[4 * x + c]) * share * way[2];
  }
}

Field Background::rows(int first, int end) const {
  Field rows = Field::unsetRows(light_.width, light_.height, light_.channels, first, end);
  Stretcher around(around_, rows.width, rows.height), mirror(mirrors_[0], rows.width, rows.height),
      levelMirror(mirrors_[1], rows.width, rows.height);
  for (int y = first; y < end; ++y) {
    float* behind = around(y);
    reflect(mirror(y), y, behind);
    reflect(levelMirror(y), y, behind);
    const float* light = light_.row(y);
    float* out = rows.row(y);
    for (int i = 0; i < light_.rowSize(); ++i) out[i] = behind[i] + (light[i] - behind[i]) * away_.row(y)[i / 4];
  }
  return rows;
}

}  // namespace kelo::bokeh
