/*
 * Each paint turns a shape into a layer of coverage, a rectangle cut to the picture, and lays a
 * colour through it. place() carries the shape into the picture, layerAround() sizes the layer,
 * and lay() limits it to a surface and blends it. cover() also writes the masks, which the other
 * ways to paint just read. All layers share bytes_, so each has to be laid before the next is
 * made.
 */
#include "testing/portrait_canvas.h"

#include <algorithm>

#include "imagelib/base/saturate.h"

namespace kelo::testing {
namespace {

uint8_t covering(const Paint& paint) { return saturate<uint8_t>(paint.opacity * 255 + 0.5f); }

}  // namespace

OwnedBlock filledBlock(int width, int height, uint8_t value) {
  OwnedBlock block;
  if (!block.create(nullptr, width, height).ok()) throw std::bad_alloc();
  fillPlane(plane(*block), value);
  return block;
}

PortraitCanvas::PortraitCanvas(int width, int height, Colour background)
    : colours{filledBlock(width, height, background.red), filledBlock(width, height, background.green),
              filledBlock(width, height, background.blue)} {
  for (OwnedBlock& mask : masks) mask = filledBlock(width, height, 0);
}

void PortraitCanvas::move(PointF point, PointF place, PointF unit) {
  // placed() adds the corner, so it is zero while the new one is worked out. For (200, 270) to
  // land on (500, 600) with a unit of (2, 0), the corner becomes (100, 60).
  corner_ = {};
  unit_ = unit;
  corner_ = place - placed(point);
}

Path PortraitCanvas::place(Path shape) const {
  for (PointF& point : shape) point = placed(point);
  return shape;
}

// An empty layer as large as the shape with a margin around it; the shape's points become places in the layer.
PortraitCanvas::Layer PortraitCanvas::layerAround(Path& shape, float margin) {
  const Plane picture = plane(*masks[kPerson]);
  // The shape needs at least one point.
  PointF low = shape[0], high = shape[0];
  for (const PointF point : shape) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y)};
  }
  // For x from 10 to 20 and a margin of 2 the layer takes columns 8 to 22. A shape beside the
  // picture gets a layer without pixels.
  const int left = std::clamp(saturate<int>(low.x - margin), 0, picture.width);
  const int top = std::clamp(saturate<int>(low.y - margin), 0, picture.height);
  const int width = std::clamp(saturate<int>(high.x + margin + 1), left, picture.width) - left;
  const int height = std::clamp(saturate<int>(high.y + margin + 1), top, picture.height) - top;
  for (PointF& point : shape) point = point - PointF{static_cast<float>(left), static_cast<float>(top)};
  bytes_.assign(size_t{1} * width * height, 0);
  return {{bytes_.data(), width, height, width}, left, top};
}

void PortraitCanvas::lay(const Layer& layer, const Paint& paint) {
  const auto under = [&](const OwnedBlock& block) {
    return plane(*block).part(layer.left, layer.top, layer.coverage.width, layer.coverage.height);
  };
  // Cuts the layer itself, so cover() changes the masks only where the paint was let through.
  if (paint.inside != kEverywhere) intersect(layer.coverage, under(masks[paint.inside]));
  kelo::lay(under(colours[0]), layer.coverage, paint.colour.red);
  kelo::lay(under(colours[1]), layer.coverage, paint.colour.green);
  kelo::lay(under(colours[2]), layer.coverage, paint.colour.blue);
}

PortraitCanvas::Layer PortraitCanvas::fillLayer(const Path& shape, const Paint& paint) {
  // Softness is given in canvas units: at a scale of 2, 1.5 becomes a margin and a feather of 3
  // pixels.
  const float softness = paint.softness * length(unit_);
  Path placed = place(shape);
  const Layer layer = layerAround(placed, softness);
  fill(layer.coverage, placed, covering(paint));
  feather(layer.coverage, saturate<int>(softness + 0.5f));
  return layer;
}

void PortraitCanvas::paint(const Path& shape, const Paint& paint) { lay(fillLayer(shape, paint), paint); }

void PortraitCanvas::cover(Surface surface, const Path& shape, const Paint& paint) {
  const Layer layer = fillLayer(shape, paint);
  lay(layer, paint);
  // The own surface and the person move towards 255 and the others towards 0 by the coverage, so
  // at a soft edge one mask rises as another falls.
  for (int i = 0; i < kEverywhere; ++i)
    kelo::lay(plane(*masks[i]).part(layer.left, layer.top, layer.coverage.width, layer.coverage.height), layer.coverage,
              i == surface || i == kPerson ? 255 : 0);
}

void PortraitCanvas::softEllipse(PointF centre, float halfWidth, float halfHeight, const Paint& paint) {
  Path placed = place({centre});
  // The path is one point, so the margin has to hold the whole ellipse, at any roll.
  const Layer layer = layerAround(placed, std::max(halfWidth, halfHeight) * length(unit_));
  fillSoftEllipse(layer.coverage, placed[0], unit_ * halfWidth, halfHeight * length(unit_), covering(paint));
  lay(layer, paint);
}

void PortraitCanvas::mottle(const Path& around, float cell, uint32_t seed, const Paint& paint) {
  Path placed = place(around);
  const Layer layer = layerAround(placed, 0);
  fillNoise(layer.coverage, cell * length(unit_), seed, covering(paint));
  lay(layer, paint);
}

void PortraitCanvas::fade(const Path& around, const Paint& paint) {
  Path placed = place(around);
  const Layer layer = layerAround(placed, 0);
  fillGradient(layer.coverage, placed.front(), placed.back(), covering(paint));
  lay(layer, paint);
}

}  // namespace kelo::testing
