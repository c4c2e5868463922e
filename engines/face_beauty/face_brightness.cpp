/*
 * Measures a face on a fixed grid, so that the cost hardly depends on its size. The contour is
 * scaled to the grid and filled as a mask there, and the luma is sampled at the matching places of
 * the image.
 */
#include "engines/face_beauty/face_brightness.h"

#include <algorithm>

#include "face_model/painter.h"
#include "imagelib/base/owned.h"

namespace kelo {
namespace {

constexpr int kSide = 200;  // the face is measured on a grid of this size, whatever its own
constexpr int kPoints = 18;
constexpr int kUnknown = 255;

struct Range {
  int low, high;

  // Over every second value, cut to the image.
  Range(const int32_t* values, int size) : low(values[0]), high(values[0]) {
    for (int i = 1; i < kPoints; ++i) {
      low = std::min(low, values[2 * i]);
      high = std::max(high, values[2 * i]);
    }
    low = std::clamp(low, 0, size - 1);
    high = std::clamp(high, 0, size - 1);
  }
  int size() const { return high - low; }
  float onGrid(int value) const {
    // The added half keeps the divisor above 0 and the highest value just inside the grid: for a
    // size of 100 it lands at about 199.
    const float place = static_cast<float>(value - low) * kSide / (static_cast<float>(size()) + 0.5f);
    return std::clamp(place, 0.0f, kSide - 1.0f);
  }
};

}  // namespace

int CalcFaceYMean(void* pool, const VImage& image, const int32_t* outline) {
  const Range x(outline, image.i32Width), y(outline + 1, image.i32Height);
  OwnedBlock inside;
  // A face wholly beyond one side is cut to size 0 and ends here.
  if (x.size() <= 0 || y.size() <= 0 || inside.create(pool, kSide, kSide) != kOk) return kUnknown;

  Path contour;
  for (int i = 0; i < kPoints; ++i) contour.push_back({x.onGrid(outline[2 * i]), y.onGrid(outline[2 * i + 1])});
  const Plane mask = plane(*inside);
  fillPlane(mask, 0);
  fill(mask, smoothCurve(contour, false));

  const ConstPlane luma = plane(image);
  // Starting at 1 avoids a division by zero when no grid point is inside.
  int64_t sum = 0, count = 1;
  for (int row = 0; row < kSide; ++row) {
    const uint8_t* pixels = luma.row(y.low + row * y.size() / kSide) + x.low;
    for (int column = 0; column < kSide; ++column) {
      // Points that the contour covers only in part are left out.
      if (mask.row(row)[column] != 255) continue;
      sum += pixels[column * x.size() / kSide];
      ++count;
    }
  }
  return static_cast<int>(sum / count);
}

}  // namespace kelo
