#include "fenx/base/rescale.h"

#include <span>

#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

int32_t scaled(int32_t value, int32_t from, int32_t to) {
  return from > 0 ? saturate<int32_t>(int64_t{value} * to / from) : value;
}

}  // namespace

Pixel Rescale::operator()(Pixel point) const {
  return {scaled(point.x, fromWidth_, toWidth_), scaled(point.y, fromHeight_, toHeight_)};
}

VRECT Rescale::operator()(const VRECT& rect) const {
  const Pixel first = (*this)(Pixel{rect.left, rect.top});
  const Pixel last = (*this)(Pixel{rect.right, rect.bottom});
  return {first.x, first.y, last.x, last.y};
}

Face Rescale::operator()(Face face) const {
  for (VRECT* box : {&face.box, &face.maskRect, &face.lips.area}) *box = (*this)(*box);
  using Points = std::span<Pixel>;
  for (const Points points :
       {Points(face.points.begin(), face.points.end()), Points(face.folds.points.begin(), face.folds.points.end()),
        Points(face.glasses.points.begin(), face.glasses.points.end())})
    for (Pixel& point : points) point = (*this)(point);
  return face;
}

}  // namespace kelo
