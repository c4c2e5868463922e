/*
 * Dims bright spots on an iris in three passes over the luma: the first learns the iris's mean,
 * the second gives weight to what is far brighter, and the third blends those pixels towards the
 * mean.
 */
#include "engines/face_makeup/eye_reflections.h"

#include <algorithm>
#include <vector>

#include "face_model/painter.h"
#include "imagelib/base/histogram.h"

namespace kelo {

void calmReflections(Plane luma, ConstPlane eyeball, PointF centre, float radius, int level) {
  std::vector<uint8_t> samples(size_t{1} * luma.width * luma.height);
  const Plane weights = {samples.data(), luma.width, luma.height, luma.width};
  const float inner = 0.8f * radius;  // a dark ring around the iris would lower its mean
  fill(weights, ellipse(centre, {inner, 0}, inner));
  intersect(weights, eyeball);
  Histogram iris;
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x)
      if (weights.row(y)[x] == 255) iris.add(luma.row(y)[x]);
  const int mean = iris.mean(), bright = 3 * mean / 2;

  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) {
      const int excess = luma.row(y)[x] - bright;
      uint8_t& weight = weights.row(y)[x];
      // Weights run from 128 to 179. With a mean of 60, bright is 90; a luma of 200 weighs 128 +
      // 110 / 5 = 150 and, before feathering, falls to 118 at level 100.
      weight = weight == 255 && excess > 0 ? static_cast<uint8_t>(128 + excess / 5) : 0;
    }
  feather(weights, std::max(static_cast<int>(radius / 8), 1));
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) {
      uint8_t& value = luma.row(y)[x];
      value = static_cast<uint8_t>(value + (mean - value) * weights.row(y)[x] * level / 25500);
    }
}

}  // namespace kelo
