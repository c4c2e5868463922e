/*
 * Matches two rectified pictures by sums of absolute differences over blocks. Each disparity in
 * turn gives a cost per pixel, which is offered to the master's pixel and to the slave's pixel it
 * falls on, so one pass finds the best matches of both. Where the two disagree the confidence is
 * 0, and the disparity is replaced by that of the background beside it. Results are in pixels
 * until inPhoneUnits scales them.
 */
#include "standins/depth/block_match.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "imagelib/filters/box_sums.h"
#include "phone/depth_units.h"

namespace kelo::standins {
namespace {

constexpr int kRadius = 3;  // blocks of 7 x 7
constexpr float kNone = std::numeric_limits<float>::max();

// The best match of each pixel of one picture. Disparities are offered in rising order.
struct Matches {
  // costs is declared first and so is filled first; the other vectors copy it.
  explicit Matches(size_t pixels) : costs(pixels, kNone), last(costs), before(costs), after(costs), best(pixels) {}

  // Offered 9, 4 and 6 for disparities 10, 11 and 12, a pixel ends with best 11, before 9 and
  // after 6. On a tie the smaller disparity stays.
  void offer(size_t i, int disparity, float cost) {
    if (cost < costs[i])
      costs[i] = cost, best[i] = disparity, before[i] = last[i], after[i] = kNone;
    else if (best[i] == disparity - 1)
      after[i] = cost;
    last[i] = cost;
  }

  // Where a parabola through the best cost and its neighbours is lowest.
  float refined(size_t i) const {
    const auto whole = static_cast<float>(best[i]);
    // A best match at the end of the range lacks a neighbour and stays whole.
    if (before[i] == kNone || after[i] == kNone) return whole;
    // With costs 9, 4 and 6 around 11 the bend is 7, and the result 11 + 3 / 14, about 11.2. Equal
    // costs give no bend, and nothing to divide by.
    const float bend = before[i] + after[i] - 2 * costs[i];
    return bend > 0 ? whole + (before[i] - after[i]) / (2 * bend) : whole;
  }

  std::vector<float> costs, last;
  std::vector<float> before, after;  // the costs of the best one's neighbours
  std::vector<int> best;
};

// Uncertain pixels mostly lie beside somebody, who hides them from one camera: they belong to what is farther.
void fillFromBackground(Map& pixels, const Map& confidence) {
  for (int y = 0; y < pixels.height; ++y) {
    float* row = &pixels.values[size_t{1} * y * pixels.width];
    const float* sure = &confidence.values[size_t{1} * y * pixels.width];
    for (int x = 0; x < pixels.width; ++x) {
      if (sure[x] > 0) continue;
      int end = x;
      while (end < pixels.width && sure[end] == 0) ++end;
      // A missing side counts as kNone, so the minimum takes the other one. Between 20 and 5 the
      // gap gets 5, the farther. A row with no certain pixel stays as it is.
      const float left = x > 0 ? row[x - 1] : kNone;
      const float right = end < pixels.width ? row[end] : kNone;
      if (x > 0 || end < pixels.width) std::fill(row + x, row + end, std::min(left, right));
      // The pixel at end is certain, so the loop may step over it.
      x = end;
    }
  }
}

}  // namespace

Disparities matchBlocks(const Map& master, const Map& slave, int least, int most) {
  const int width = master.width, height = master.height;
  Matches ofMaster(master.size()), ofSlave(slave.size());
  for (int disparity = least; disparity <= most; ++disparity) {
    BoxSums<float> sums(nullptr, width, height, kRadius, Border::kNothing, "matchBlocks");
    for (int y = 0; y < height; ++y) {
      const float* costs = sums.at(y, [&](int row) {
        const float* a = &master.values[size_t{1} * row * width];
        const float* b = &slave.values[size_t{1} * row * width];
        // Blocks reach beyond the columns offered below, so the slave's column is held inside the
        // row.
        return [=](int x) { return std::abs(a[x] - b[std::clamp(x - disparity, 0, width - 1)]); };
      });
      // Only columns whose partner lies in the slave: from 5 on for disparity 5, up to width - 5
      // for -5. This keeps i - disparity in the same row.
      for (int x = std::max(disparity, 0); x < std::min(width + disparity, width); ++x) {
        const size_t i = size_t{1} * y * width + x;
        ofMaster.offer(i, disparity, costs[x]);
        ofSlave.offer(i - disparity, disparity, costs[x]);
      }
    }
  }

  Disparities result = {Map(width, height), Map(width, height)};
  for (size_t i = 0; i < master.size(); ++i) {
    // Stays 0 where nothing was offered, so the index into the slave's matches is valid there too.
    const int disparity = ofMaster.best[i];
    result.pixels[i] = ofMaster.refined(i);
    result.confidence[i] = std::abs(ofSlave.best[i - disparity] - disparity) <= 1 ? 255.0f : 0.0f;
  }
  fillFromBackground(result.pixels, result.confidence);
  return result;
}

Map inPhoneUnits(Map pixels, int least, int most) {
  // The 1 avoids a division by zero for an empty range.
  const float scale = static_cast<float>(kMostDisparity) / static_cast<float>(std::max(most - least, 1));
  for (float& value : pixels.values)
    value = std::clamp((value - static_cast<float>(least)) * scale, 0.0f, static_cast<float>(kMostDisparity));
  return pixels;
}

}  // namespace kelo::standins
