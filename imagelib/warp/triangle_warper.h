// The rasteriser behind every triangle warp: fills destination triangles of an image of any layout from their source
// triangles.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/owned.h"
#include "imagelib/warp/warp_spans.h"

namespace kelo {

// The weights of vertices 1 and 2 of a destination triangle at a pixel, each as (x, y, constant); vertex 0 has the
// rest.
struct TriangleWeights {
  std::array<double, 3> first, second;

  // Leaves out an end that lies outside the triangle, if there is something between the ends.
  Span trimmed(Span span, int y) const;
  AffineMap mapTo(const float* sourceTriangle) const;

 private:
  bool contains(int x, int y) const;
};

struct RowRange {
  int first, end;
};

class TriangleWarper {
 public:
  // The images must outlive the warper. When they are one, it samples from a copy made with the pool.
  int64_t prepare(void* pool, const VImage& source, const VImage& destination);

  // Fills those rows of the triangle that lie in the range, which starts at an even row. Columns are inclusive at both
  // ends, and so are rows, except that of a horizontal bottom edge: it belongs to the triangle below.
  int64_t fill(const float* sourceTriangle, const float* destinationTriangle, RowRange rows) const;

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
