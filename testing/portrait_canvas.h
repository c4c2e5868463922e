// What the portrait is painted on: colours and, beside them, masks that say what the picture shows where.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "face_model/painter.h"
#include "imagelib/base/owned.h"

namespace kelo::testing {

struct Colour {
  uint8_t red;
  uint8_t green;
  uint8_t blue;
};

enum Surface { kPerson, kSkin, kHair, kLips, kEyes, kClothes, kSurfaces };

struct Paint {
  Colour colour;
  float opacity = 1;
  float softness = 0;          // how far its edges spread to both sides
  Surface inside = kSurfaces;  // paints only on this surface; kSurfaces: everywhere
};

// Shapes and lengths are given on the standard face's canvas and painted where that lies in the picture.
class PortraitCanvas {
 public:
  PortraitCanvas(int width, int height, Colour background);

  // Where the canvas's own corner lies, and where one unit to its right leads.
  void moveTo(PointF corner, PointF right);
  PointF placed(PointF point) const { return corner_ + right_ * point.x + PointF{-right_.y, right_.x} * point.y; }

  void paint(const Path& shape, const Paint& paint);
  // Paints a surface that hides what lies behind it.
  void cover(Surface surface, const Path& shape, const Paint& paint);
  void softEllipse(PointF centre, float halfWidth, float halfHeight, const Paint& paint);
  // Random spots about `cell` wide over the box around a shape.
  void mottle(const Path& around, float cell, uint32_t seed, const Paint& paint);

  std::array<OwnedBlock, 3> colours;  // red, green, blue
  std::array<OwnedBlock, kSurfaces> masks;

 private:
  // Coverage of the part of the picture that a shape takes.
  struct Layer {
    Plane coverage;
    int left;
    int top;
  };
  Path place(Path shape) const;
  Layer layerAround(Path& placedShape, float margin);
  void lay(const Layer& layer, const Paint& paint);
  Layer fillLayer(const Path& shape, const Paint& paint);

  PointF corner_;
  PointF right_ = {1, 0};
  std::vector<uint8_t> bytes_;  // of the layer being painted
};

}  // namespace kelo::testing
