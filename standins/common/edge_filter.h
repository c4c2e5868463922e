// Smooths maps of a picture without crossing the picture's edges.
#pragma once

#include <cstddef>
#include <vector>

namespace kelo::standins {

struct Map {
  Map(int mapWidth, int mapHeight) : width(mapWidth), height(mapHeight), values(size_t{1} * mapWidth * mapHeight) {}
  size_t size() const { return values.size(); }
  float& operator[](size_t i) { return values[i]; }
  float operator[](size_t i) const { return values[i]; }

  int width;
  int height;
  std::vector<float> values;
};

// Of the window of (2 * radius + 1)^2 pixels around each; beyond the edges there are none.
Map boxMean(const Map& map, int radius);

// A guided filter: within each window of (2 * radius + 1)^2 pixels the map becomes a line over the guide. Windows whose
// guide varies by less than `flatness`, in squares of its unit, are averaged.
class EdgeFilter {
 public:
  EdgeFilter(Map guide, int radius, float flatness);
  // The map has the guide's size.
  Map operator()(const Map& map) const;

 private:
  Map guide_;
  int radius_;
  Map mean_;
  Map variance_;
};

}  // namespace kelo::standins
