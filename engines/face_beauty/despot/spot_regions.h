// Connected pixels that may be a spot, and what is known of them.
#pragma once

#include <vector>

#include "imagelib/base/plane.h"

namespace kelo {

// In a map of spots, what lies in dark hair and doesn't stand out from it.
inline constexpr uint8_t kHairStrength = 255;

// How much darker than its surroundings a pixel of texture is, at least.
inline constexpr int kTextured = 4;

struct SpotRegion {
  int left = 0, top = 0, right = 0, bottom = 0;  // its box, the last column and row included
  int area = 0;
  int sum = 0;     // of its pixels in the map of spots
  int zone = 255;  // the lowest FaceZone that it touches
  // Its pixels that stand out from fine texture, those that do so strongly, and how much the latter do.
  int texture = 0, dark = 0, darkness = 0;
  float roughAround = 0;  // the share of textured pixels around it
  bool isHair = false;    // it has pixels of kHairStrength

  // From its first column or row to its last.
  int width() const { return right - left; }
  int height() const { return bottom - top; }
  int shorter() const { return std::min(width(), height()); }
  int longer() const { return std::max(width(), height()); }
  float mean() const { return static_cast<float>(sum) / static_cast<float>(std::max(area, 1)); }
  float roundness() const { return static_cast<float>(shorter()) / static_cast<float>(std::max(longer(), 1)); }
};

// Neighbouring pixels of a row.
struct RegionRun {
  int y, first, end;
  int region;
};

struct SpotRegions {
  std::vector<RegionRun> runs;  // from top to bottom
  std::vector<SpotRegion> regions;
};

// The regions of all pixels above the threshold; pixels that touch at a corner belong together. Boxes and areas are
// known afterwards.
SpotRegions findRegions(ConstPlane map, int threshold);

// Adds what the map of spots, the zones and the texture say of the regions.
void describeRegions(ConstPlane map, ConstPlane zones, ConstPlane texture, SpotRegions& labels);

// The share of textured pixels close around a region, among those that belong to none.
float roughnessAround(const SpotRegion& region, ConstPlane texture, ConstPlane map, int threshold);

}  // namespace kelo
