/*
 * Averages maps over square windows and builds from such means a filter that follows a guide
 * picture. The constructor works out the guide's mean and variance once; each call then fits slope
 * * guide + offset to the map in every window and averages the lines of the windows that cover a
 * pixel. Running sums keep the cost per pixel independent of the radius.
 */
#include "standins/common/edge_filter.h"

#include <algorithm>
#include <utility>

namespace kelo::standins {
namespace {

// How many of the pixels from `at - radius` to `at + radius` exist.
float windowSize(int at, int radius, int size) {
  return static_cast<float>(std::min(at + radius, size - 1) - std::max(at - radius, 0) + 1);
}

Map product(const Map& a, const Map& b) {
  Map result(a.width, a.height);
  for (size_t i = 0; i < a.size(); ++i) result[i] = a[i] * b[i];
  return result;
}

}  // namespace

Map boxMean(const Map& map, int radius) {
  const int width = map.width, height = map.height;
  Map rows(width, height), means(width, height);
  for (int y = 0; y < height; ++y) {
    const float* in = &map.values[size_t{1} * y * width];
    float* out = &rows.values[size_t{1} * y * width];
    float sum = 0;
    // The sum starts one pixel short; each step adds the right end and drops what has left the
    // window. With radius 1 and width 5, x = 0 averages two pixels and x = 1 three.
    for (int x = 0; x < std::min(radius, width); ++x) sum += in[x];
    for (int x = 0; x < width; ++x) {
      if (x + radius < width) sum += in[x + radius];
      if (x > radius) sum -= in[x - radius - 1];
      out[x] = sum / windowSize(x, radius, width);
    }
  }
  std::vector<float> sums(width);
  const auto add = [&](int y, float sign) {
    const float* in = &rows.values[size_t{1} * y * width];
    for (int x = 0; x < width; ++x) sums[x] += sign * in[x];
  };
  for (int y = 0; y < std::min(radius, height); ++y) add(y, 1);
  for (int y = 0; y < height; ++y) {
    if (y + radius < height) add(y + radius, 1);
    if (y > radius) add(y - radius - 1, -1);
    const float share = 1 / windowSize(y, radius, height);
    float* out = &means.values[size_t{1} * y * width];
    for (int x = 0; x < width; ++x) out[x] = sums[x] * share;
  }
  return means;
}

// The means read guide_, not the moved argument, so guide_ has to stay declared before them.
EdgeFilter::EdgeFilter(Map guide, int radius, float flatness)
    : guide_(std::move(guide)),
      radius_(radius),
      mean_(boxMean(guide_, radius)),
      variance_(boxMean(product(guide_, guide_), radius)) {
  // Rounding can bring the difference below 0. A positive flatness then keeps the later division
  // away from 0.
  for (size_t i = 0; i < guide_.size(); ++i)
    variance_[i] = std::max(variance_[i] - mean_[i] * mean_[i], 0.0f) + flatness;
}

Map EdgeFilter::operator()(const Map& map) const {
  Map slope = boxMean(product(map, guide_), radius_);
  Map offset = boxMean(map, radius_);
  for (size_t i = 0; i < map.size(); ++i) {
    // Covariance over variance. offset still holds the map's mean here, and the next line needs
    // the finished slope.
    slope[i] = (slope[i] - mean_[i] * offset[i]) / variance_[i];
    offset[i] -= slope[i] * mean_[i];
  }
  slope = boxMean(slope, radius_);
  offset = boxMean(offset, radius_);
  for (size_t i = 0; i < map.size(); ++i) offset[i] += slope[i] * guide_[i];
  return offset;
}

}  // namespace kelo::standins
