#include "engines/face_beauty/despot/spot_regions.h"

#include <cmath>

namespace kelo {
namespace {

constexpr int kDark = 11;

// Groups of runs that turn out to be one.
class Groups {
 public:
  int add() {
    parents_.push_back(static_cast<int>(parents_.size()));
    return parents_.back();
  }
  int rootOf(int group) {
    while (parents_[group] != group) group = parents_[group] = parents_[parents_[group]];
    return group;
  }
  void join(int a, int b) {
    a = rootOf(a);
    b = rootOf(b);
    parents_[std::max(a, b)] = std::min(a, b);
  }

 private:
  std::vector<int> parents_;
};

// Of the pixels' places; they tell the width of a region from its length.
struct Moments {
  double x = 0, y = 0, xx = 0, xy = 0, yy = 0;

  void add(const RegionRun& run) {
    for (int column = run.first; column < run.end; ++column) {
      x += column;
      y += run.y;
      xx += double{1} * column * column;
      xy += double{1} * column * run.y;
      yy += double{1} * run.y * run.y;
    }
  }
  float slimness(int area) const {
    // A pixel is a twelfth wide itself.
    const double xVariance = xx / area - x * x / area / area + 1.0 / 12,
                 yVariance = yy / area - y * y / area / area + 1.0 / 12;
    const double covariance = xy / area - x * y / area / area;
    const double mean = (xVariance + yVariance) / 2, difference = (xVariance - yVariance) / 2;
    const double spread = std::sqrt(difference * difference + covariance * covariance);
    return static_cast<float>(std::sqrt(std::max(mean - spread, 0.0) / (mean + spread)));
  }
};

void addRuns(const uint8_t* row, int y, int width, int threshold, std::vector<RegionRun>& runs) {
  for (int x = 0; x < width; ++x) {
    if (row[x] <= threshold) continue;
    const int first = x;
    while (x < width && row[x] > threshold) ++x;
    runs.push_back({y, first, x, 0});
  }
}

}  // namespace

DespotLabelInfo ozkConnectivityLabeling_despot(ConstPlane map, int threshold) {
  DespotLabelInfo labels;
  std::vector<RegionRun>& runs = labels.runs;
  Groups groups;
  size_t above = 0, row = 0;  // the first runs of the row before and of this one
  for (int y = 0; y < map.height; ++y) {
    addRuns(map.row(y), y, map.width, threshold, runs);
    size_t neighbour = above;
    for (size_t i = row; i < runs.size(); ++i) {
      runs[i].region = groups.add();
      while (neighbour < row && runs[neighbour].end < runs[i].first) ++neighbour;
      for (size_t k = neighbour; k < row && runs[k].first <= runs[i].end; ++k)
        groups.join(runs[i].region, runs[k].region);
    }
    above = row;
    row = runs.size();
  }

  // Each group's first run comes before the others, and its region with it.
  std::vector<int> regionOf(runs.size());
  for (RegionRun& run : runs) {
    const int root = groups.rootOf(run.region);
    if (root == run.region) {
      regionOf[root] = static_cast<int>(labels.regions.size());
      labels.regions.push_back({.left = run.first, .top = run.y, .right = run.end - 1, .bottom = run.y});
    }
    run.region = regionOf[root];
    DespotRegionStat& region = labels.regions[run.region];
    region.left = std::min(region.left, run.first);
    region.right = std::max(region.right, run.end - 1);
    region.bottom = run.y;
    region.area += run.end - run.first;
  }
  return labels;
}

void getSpotRect(ConstPlane map, ConstPlane zones, ConstPlane texture, DespotLabelInfo& labels) {
  std::vector<Moments> moments(labels.regions.size());
  for (const RegionRun& run : labels.runs) {
    moments[run.region].add(run);
    DespotRegionStat& region = labels.regions[run.region];
    const uint8_t *strength = map.row(run.y), *zone = zones.row(run.y), *detail = texture.row(run.y);
    for (int x = run.first; x < run.end; ++x) {
      region.sum += strength[x];
      region.isHair |= strength[x] == kHairStrength;
      region.zone = std::min<int>(region.zone, zone[x]);
      region.texture += detail[x] >= kTextured;
      region.dark += detail[x] >= kDark;
      region.darkness += detail[x] >= kDark ? detail[x] : 0;
    }
  }
  for (size_t i = 0; i < moments.size(); ++i) labels.regions[i].slimness = moments[i].slimness(labels.regions[i].area);
}

}  // namespace kelo
