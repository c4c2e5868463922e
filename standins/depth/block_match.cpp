#include "standins/depth/block_match.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "imagelib/filters/box_sums.h"
#include "phone/depth_units.h"

namespace kelo::standins {
namespace {

constexpr int kRadius = 3;       // blocks of 7 x 7
constexpr float kNoMatch = 255;  // beyond the slave's edge

// The best match of each pixel of one picture.
struct Best {
  explicit Best(int pixels)
      : cost(pixels, std::numeric_limits<float>::max()), before(cost), after(cost), disparity(pixels) {}

  std::vector<float> cost;
  std::vector<float> before, after;  // the costs of one pixel less and one more
  std::vector<int> disparity;
};

// Where a parabola through the best cost and its neighbours is lowest.
float refined(const Best& best, size_t i) {
  const float before = best.before[i], after = best.after[i], centre = best.cost[i];
  constexpr float kNone = std::numeric_limits<float>::max();
  if (before == kNone || after == kNone || before + after <= 2 * centre) return static_cast<float>(best.disparity[i]);
  return static_cast<float>(best.disparity[i]) + (before - after) / (2 * (before + after - 2 * centre));
}

// Uncertain pixels mostly lie beside somebody, who hides them from one camera: they belong to what is farther.
void fillFromBackground(Map& pixels, const Map& confidence) {
  for (int y = 0; y < pixels.height; ++y) {
    float* row = &pixels.values[size_t{1} * y * pixels.width];
    const float* sure = &confidence.values[size_t{1} * y * pixels.width];
    for (int x = 0; x < pixels.width; ++x) {
      if (sure[x] > 0) continue;
      int end = x;
      while (end < pixels.width && sure[end] == 0) ++end;
      const float left = x > 0 ? row[x - 1] : std::numeric_limits<float>::max();
      const float right = end < pixels.width ? row[end] : std::numeric_limits<float>::max();
      if (x > 0 || end < pixels.width) std::fill(row + x, row + end, std::min(left, right));
      x = end;
    }
  }
}

}  // namespace

Disparities matchBlocks(const Map& master, const Map& slave, int least, int most) {
  const int width = master.width, height = master.height;
  Best inMaster(width * height), inSlave(width * height);
  std::vector<float> last(size_t{1} * width * height, std::numeric_limits<float>::max());  // costs of one pixel less
  for (int disparity = least; disparity <= most; ++disparity) {
    BoxSums<float> sums(nullptr, width, height, kRadius, Border::kNothing, "matchBlocks");
    for (int y = 0; y < height; ++y) {
      const float* costs = sums.at(y, [&](int row) {
        const float* a = &master.values[size_t{1} * row * width];
        const float* b = &slave.values[size_t{1} * row * width];
        return [=](int x) {
          const int other = x - disparity;
          return other >= 0 && other < width ? std::abs(a[x] - b[other]) : kNoMatch;
        };
      });
      for (int x = 0; x < width; ++x) {
        const size_t i = size_t{1} * y * width + x;
        if (costs[x] < inMaster.cost[i]) {
          inMaster.cost[i] = costs[x];
          inMaster.before[i] = last[i];
          inMaster.after[i] = std::numeric_limits<float>::max();
          inMaster.disparity[i] = disparity;
        } else if (inMaster.disparity[i] == disparity - 1) {
          inMaster.after[i] = costs[x];
        }
        last[i] = costs[x];
        const int other = x - disparity;
        if (other < 0 || other >= width) continue;
        const size_t j = i - disparity;
        if (costs[x] < inSlave.cost[j]) inSlave.cost[j] = costs[x], inSlave.disparity[j] = disparity;
      }
    }
  }

  Disparities result = {Map(width, height), Map(width, height)};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const size_t i = size_t{1} * y * width + x;
      result.pixels[i] = refined(inMaster, i);
      const int disparity = inMaster.disparity[i], other = x - disparity;
      const bool agrees = other >= 0 && other < width && std::abs(inSlave.disparity[i - disparity] - disparity) <= 1;
      result.confidence[i] = agrees ? 255.0f : 0.0f;
    }
  fillFromBackground(result.pixels, result.confidence);
  return result;
}

Map inPhoneUnits(Map pixels, int least, int most) {
  const float scale = static_cast<float>(kMostDisparity) / static_cast<float>(std::max(most - least, 1));
  for (float& value : pixels.values)
    value = std::clamp((value - static_cast<float>(least)) * scale, 0.0f, static_cast<float>(kMostDisparity));
  return pixels;
}

}  // namespace kelo::standins
