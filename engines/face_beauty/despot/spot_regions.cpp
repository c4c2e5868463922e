/*
 * Splits the pixels of a map above a threshold into connected regions and measures each region.
 * findRegions cuts the rows into runs, joins touching runs of neighbouring rows through Groups,
 * then turns each group into a region. describeRegions walks those same runs, so it has to come
 * after findRegions, and only once for the same labels because it adds to the sums.
 * roughnessAround needs just a region's box and the maps.
 */
#include "engines/face_beauty/despot/spot_regions.h"

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

// Lies above kTextured, so a dark pixel counts as textured too: a detail of 11 adds 1 to texture,
// 1 to dark and 11 to darkness, while 10 adds to texture alone.
constexpr int kDark = 11;

// Groups of runs that turn out to be one.
class Groups {
 public:
  int add() {
    parents_.push_back(static_cast<int>(parents_.size()));
    return parents_.back();
  }
  // Each step also links the group to its grandparent, which shortens the way for later calls.
  int rootOf(int group) {
    while (parents_[group] != group) group = parents_[group] = parents_[parents_[group]];
    return group;
  }
  void join(int a, int b) {
    a = rootOf(a);
    b = rootOf(b);
    // The lower number becomes the root, so a root is the earliest run of its group, which
    // findRegions relies on. Joining a group with itself changes nothing.
    parents_[std::max(a, b)] = std::min(a, b);
  }

 private:
  std::vector<int> parents_;
};

// The first sample above the threshold, or the end.
const uint8_t* findAbove(const uint8_t* samples, const uint8_t* end, int threshold) {
  constexpr int kBlock = 32;  // most of them have no spot
  // Skips whole blocks without a spot. The block that ends the loop, or a rest of fewer than 32
  // samples, is then searched one by one.
  for (; end - samples >= kBlock; samples += kBlock) {
    uint8_t most = 0;
    for (int i = 0; i < kBlock; ++i) most = std::max(most, samples[i]);
    if (most > threshold) break;
  }
  while (samples != end && *samples <= threshold) ++samples;
  return samples;
}

void addRuns(const uint8_t* row, int y, int width, int threshold, std::vector<RegionRun>& runs) {
  const uint8_t* const end = row + width;
  for (const uint8_t* next = findAbove(row, end, threshold); next != end; next = findAbove(next, end, threshold)) {
    const auto first = static_cast<int>(next - row);
    while (next != end && *next > threshold) ++next;
    runs.push_back({y, first, static_cast<int>(next - row), 0});
  }
}

}  // namespace

SpotRegions findRegions(ConstPlane map, int threshold) {
  KELO_TIME_STAGE(beautyLog, "            ozkConnectivityLabeling");
  SpotRegions labels;
  std::vector<RegionRun>& runs = labels.runs;
  Groups groups;
  size_t above = 0, row = 0;  // the first runs of the row before and of this one
  for (int y = 0; y < map.height; ++y) {
    addRuns(map.row(y), y, map.width, threshold, runs);
    // Never has to move back within a row: a run above that ends before this run begins also ends
    // before those further right.
    size_t neighbour = above;
    for (size_t i = row; i < runs.size(); ++i) {
      // One group is added for each run, in order, so a group's number is the index of its first
      // run.
      runs[i].region = groups.add();
      while (neighbour < row && runs[neighbour].end < runs[i].first) ++neighbour;
      // Ends lie outside the runs, so equality is a touch at a corner: a run above with end 5 has
      // its last pixel in column 4, diagonal to a run that begins at 5.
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
    // From here on the run holds a region's index instead of a group's number. Runs still to come
    // keep their group's number, which rootOf needs.
    run.region = regionOf[root];
    SpotRegion& region = labels.regions[run.region];
    region.left = std::min(region.left, run.first);
    region.right = std::max(region.right, run.end - 1);
    // Runs come from top to bottom, so the latest one sets the bottom, and the top stays that of
    // the first.
    region.bottom = run.y;
    region.area += run.end - run.first;
  }
  return labels;
}

void describeRegions(ConstPlane map, ConstPlane zones, ConstPlane texture, SpotRegions& labels) {
  KELO_TIME_STAGE(beautyLog, "            getSpotRect_1");
  for (const RegionRun& run : labels.runs) {
    const uint8_t *strength = map.row(run.y), *zone = zones.row(run.y), *detail = texture.row(run.y);
    SpotRegion found;
    for (int x = run.first; x < run.end; ++x) {
      found.sum += strength[x];
      found.isHair |= strength[x] == kHairStrength;
      found.zone = std::min<int>(found.zone, zone[x]);
      found.texture += detail[x] >= kTextured;
      found.dark += detail[x] >= kDark;
      found.darkness += detail[x] * (detail[x] >= kDark);
    }
    SpotRegion& region = labels.regions[run.region];
    region.sum += found.sum;
    region.isHair |= found.isHair;
    region.zone = std::min(region.zone, found.zone);
    region.texture += found.texture;
    region.dark += found.dark;
    region.darkness += found.darkness;
  }
}

float roughnessAround(const SpotRegion& region, ConstPlane texture, ConstPlane map, int threshold) {
  constexpr int kReach = 3;
  int count = 0, rough = 0;
  for (int y = std::max(region.top - kReach, 0); y < std::min(region.bottom + kReach, map.height); ++y)
    for (int x = std::max(region.left - kReach, 0); x < std::min(region.right + kReach, map.width); ++x) {
      // Leaves out the pixels of other regions as well. A box from 10 to 17 is looked at from 7 to
      // 19, less what lies outside the map.
      if (map.row(y)[x] > threshold) continue;
      ++count;
      rough += texture.row(y)[x] >= kTextured;
    }
  // Gives 0 if no pixel is left to count.
  return static_cast<float>(rough) / static_cast<float>(std::max(count, 1));
}

}  // namespace kelo
