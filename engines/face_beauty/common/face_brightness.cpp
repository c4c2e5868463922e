/*
 * Measures a face's mean luma on a fixed grid, so that the work hardly depends on the face's size.
 * The bounding box of the contour is stretched to the grid, the contour is filled there as a mask,
 * and each grid point inside it reads one pixel of the image.
 */
#include "engines/face_beauty/common/face_brightness.h"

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

  // Of one coordinate, cut to the image.
  Range(OutlinePoints points, int32_t OutlinePoint::*place, int size) {
    // The projection only does the comparing: what comes back are whole points, so the coordinate
    // is read from them again.
    const auto [least, most] = std::ranges::minmax(points, {}, place);
    low = std::clamp(least.*place, 0, size - 1);
    high = std::clamp(most.*place, 0, size - 1);
  }
  // Zero when the points share a coordinate, or when the face lies wholly beyond one edge and both
  // ends are clamped to it.
  int size() const { return high - low; }
  float onGrid(int value) const {
    // The added half keeps the division defined at size 0. From a size of 100 on, the far end
    // would still pass 199, so it is clamped.
    const float place = static_cast<float>(value - low) * kSide / (static_cast<float>(size()) + 0.5f);
    return std::clamp(place, 0.0f, kSide - 1.0f);
  }
};

}  // namespace

Status CalcFaceYMean(void* pool, const VImage& image, OutlinePoints outline, int& mean) {
  const OutlinePoints points = outline.first(kPoints);
  const Range x(points, &OutlinePoint::x, image.i32Width), y(points, &OutlinePoint::y, image.i32Height);
  // Set before the first return, so the caller finds 255 also when the mask can't be made.
  mean = kUnknown;
  if (x.size() <= 0 || y.size() <= 0) return {};
  OwnedBlock inside;
  KELO_RETURN_IF_ERROR(inside.create(pool, kSide, kSide));

  Path contour;
  for (const OutlinePoint& point : points) contour.push_back({x.onGrid(point.x), y.onGrid(point.y)});
  const Plane mask = plane(*inside);
  fillPlane(mask, 0);
  fill(mask, smoothCurve(contour, false));

  const ConstPlane luma = plane(image);
  // Counting from one avoids a division by zero when no grid point is inside; the mean is 0 then.
  int64_t sum = 0, count = 1;
  for (int row = 0; row < kSide; ++row) {
    // Row 199 of a box 400 high reads 398 rows below its top, so the index stays within the box.
    // Small faces have pixels read repeatedly, large ones have some skipped.
    const uint8_t* pixels = luma.row(y.low + row * y.size() / kSide) + x.low;
    for (int column = 0; column < kSide; ++column) {
      // Points that the contour covers only partly are left out.
      if (mask.row(row)[column] != 255) continue;
      sum += pixels[column * x.size() / kSide];
      ++count;
    }
  }
  mean = static_cast<int>(sum / count);
  return {};
}

}  // namespace kelo
