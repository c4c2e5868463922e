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

OwnedBlock filledBlock(int width, int height, uint8_t value);

enum Surface { kPerson, kSkin, kHair, kLips, kEyes, kClothes, kEverywhere };

struct Paint {
  Colour colour;
  float opacity = 1;
  float softness = 0;  // how far its edges spread to both sides
  Surface inside = kEverywhere;
};

// Shapes and lengths are given on the standard face's canvas and painted where that lies in the picture.
class PortraitCanvas {
 public:
  PortraitCanvas(int width, int height, Colour background);

  // Moves the canvas's point to a place in the picture; `unit` is how far one unit to the right leads there.
  void move(PointF point, PointF place, PointF unit);
  PointF placed(PointF point) const { return corner_ + unit_ * point.x + PointF{-unit_.y, unit_.x} * point.y; }

  void paint(const Path& shape, const Paint& paint);
  // Paints a surface that hides what lies behind it.
  void cover(Surface surface, const Path& shape, const Paint& paint);
  void softEllipse(PointF centre, float halfWidth, float halfHeight, const Paint& paint);
  // Both cover the box around the points: with random spots about `cell` wide, and with a fade from nothing at the
  // first point to the full paint at the last.
  void mottle(const Path& around, float cell, uint32_t seed, const Paint& paint);
  void fade(const Path& around, const Paint& paint);

  std::array<OwnedBlock, 3> colours;  // red, green, blue
  std::array<OwnedBlock, kEverywhere> masks;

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
  PointF unit_ = {1, 0};
  std::vector<uint8_t> bytes_;  // of the layer being painted
};

}  // namespace kelo::testing
