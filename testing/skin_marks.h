// What faces have on their skin: blemishes, and what belongs to them. It is painted on a portrait's first face.
#pragma once

#include <span>

#include "testing/portrait.h"
#include "testing/portrait_canvas.h"

namespace kelo::testing {

// Places and sizes are those of the standard face.
struct SkinMark {
  PointF centre;
  float halfWidth;
  Colour colour;
  float opacity = 0.8f;
  float length = 1;  // how much higher than wide it is
};

// 30 pimples, papules and scabs, each a little redder than skin and well apart from the others.
std::span<const SkinMark> blemishes();
std::vector<SkinMark> freckles();
std::vector<SkinMark> stubble();

// On the pixels of a portrait whose first face stands upright.
class MarkPainter {
 public:
  explicit MarkPainter(Portrait& portrait);

  void paint(std::span<const SkinMark> marks) const;
  PointF centreOf(const SkinMark& mark) const { return corner_ + mark.centre * scale_; }
  float halfWidthOf(const SkinMark& mark) const { return mark.halfWidth * scale_; }

 private:
  void paint(const SkinMark& mark) const;

  Plane pixels_;  // RGB
  float scale_;
  PointF corner_;
};

}  // namespace kelo::testing
