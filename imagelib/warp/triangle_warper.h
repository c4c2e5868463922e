// The rasteriser behind every triangle warp: fills destination triangles of an image of any layout from their source
// triangles.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"
#include "imagelib/warp/affine.h"
#include "imagelib/warp/warp_spans.h"

namespace kelo {

// The weights of vertices 1 and 2 of a destination triangle at a pixel, each as (x, y, constant); vertex 0 has the
// rest.
struct TriangleWeights {
  std::array<double, 3> first, second;

  AffineMap mapTo(const float* sourceTriangle) const;
};

// Twice the area, negative when the vertices go the other way round.
inline double doubleArea(const PixelTriangle& t) {
  const auto from0 = [&t](int32_t Pixel::*axis, int vertex) {
    return static_cast<double>(int64_t{t[vertex].*axis} - t[0].*axis);
  };
  return from0(&Pixel::x, 1) * from0(&Pixel::y, 2) - from0(&Pixel::x, 2) * from0(&Pixel::y, 1);
}

inline bool liesIn(const PixelTriangle& triangle, const VImage& image) {
  return std::ranges::all_of(triangle, [&](const Pixel& point) {
    return point.x >= 0 && point.x < image.i32Width && point.y >= 0 && point.y < image.i32Height;
  });
}

// Whether triangles can be warped in images of a format.
bool isWarped(uint32_t format);

struct RowRange {
  int first, end;
};

class TriangleWarper {
 public:
  // The images must outlive the warper. When they are one, it samples from a copy made with the pool.
  Status prepare(void* pool, Threads threads, const VImage& source, const VImage& destination);

  // Fills those rows of the triangle that lie in the range, which starts at an even row. The triangle lies in the
  // destination. Columns are inclusive at both ends, and so are rows, except that of a horizontal bottom edge: it
  // belongs to the triangle below.
  void fill(const float* sourceTriangle, const PixelTriangle& triangle, RowRange rows) const;

  RowRange allRows() const { return {0, height_}; }

 private:
  struct Layer {
    ConstPlane source;
    Plane target;
    int channels;
    bool halved;  // chroma of a 4:2:0 image
  };

  std::array<Layer, 3> layers_;
  int layerCount_ = 0;
  int width_ = 0, height_ = 0;
  OwnedImage copy_;
};

}  // namespace kelo
