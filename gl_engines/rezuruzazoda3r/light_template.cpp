#include "gl_engines/rezuruzazoda3r/light_template.h"

#include <algorithm>
#include <functional>

#include "face_model/painter.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

PointF mirrored(PointF point) { return {kStandardWidth - point.x, point.y}; }

// Draws a shape on both sides of the face.
void fillBoth(Plane canvas, Path shape, uint8_t value) {
  fill(canvas, shape, value);
  std::ranges::transform(shape, shape.begin(), mirrored);
  fill(canvas, shape, value);
}

void glow(Plane canvas, PointF centre, PointF halfAxis, float halfAcross, uint8_t value) {
  fillSoftEllipse(canvas, centre, halfAxis, halfAcross, value);
}

void glowBoth(Plane canvas, PointF centre, PointF halfAxis, float halfAcross, uint8_t value) {
  glow(canvas, centre, halfAxis, halfAcross, value);
  glow(canvas, mirrored(centre), {-halfAxis.x, halfAxis.y}, halfAcross, value);
}

Path softStroke(const Path& points, std::initializer_list<float> widths) {
  return stroke(smoothCurve(points, false), widths);
}

// Wide enough to keep their light when the edges of heads are smoothed.
void spareEyesAndLips(Plane canvas) {
  std::vector<uint8_t> bytes(size_t{1} * canvas.width * canvas.height, 255);
  const Plane skin = {bytes.data(), canvas.width, canvas.height, canvas.width};
  fillBoth(skin, ellipse({149, 205}, {37, 0}, 17), 0);
  fill(skin, ellipse({200, 310}, {48, 0}, 21), 0);
  feather(skin, 9);
  intersect(canvas, skin);
}

// Heads end at about the 50th row, foreheads sometimes above it: light has to run out before.
void drawLight(Plane canvas) {
  glow(canvas, {200, 225}, {0, 170}, 125, 110);
  glow(canvas, {200, 145}, {125, 0}, 88, 120);
  feather(canvas, 14);
  glowBoth(canvas, {144, 244}, {66, 12}, 50, 190);  // the cheekbones
  glow(canvas, {200, 350}, {44, 0}, 30, 150);
  fill(canvas, softStroke({{200, 150}, {200, 220}, {200, 262}}, {12, 14, 18}), 200);
  feather(canvas, 12);
  spareEyesAndLips(canvas);
}

// Deepest along the face's outline, so that no light rim is left between it and the hair, and fading to both sides.
void drawShadow(Plane canvas) {
  const Path side = {{88, 165}, {86, 200}, {90, 245}, {103, 290}, {127, 327}, {160, 353}, {200, 366}};
  fillBoth(canvas, softStroke(side, {10, 34, 46, 56, 52, 32, 14}), 255);  // from the temple along the jaw
  feather(canvas, 30);
  feather(canvas, 20);
  fillBoth(canvas, softStroke({{100, 272}, {124, 288}, {146, 302}}, {36, 28, 12}), 130);  // under the cheekbones
  feather(canvas, 26);
  fillBoth(canvas, softStroke({{176, 200}, {182, 222}, {176, 248}, {168, 264}}, {8, 12, 16, 12}), 230);
  feather(canvas, 12);
  fill(canvas, softStroke({{200, 150}, {200, 220}, {200, 266}}, {16, 12, 16}), 0);  // the ridge keeps its light
  feather(canvas, 7);
  spareEyesAndLips(canvas);
}

LightTemplate drawn() {
  LightTemplate both;
  both.pairs.resize(size_t{2} * LightTemplate::kWidth * LightTemplate::kHeight);
  std::vector<uint8_t> canvas(both.pairs.size() / 2);
  size_t channel = 0;
  for (const auto draw : {drawLight, drawShadow}) {
    std::ranges::fill(canvas, uint8_t{0});
    draw({canvas.data(), LightTemplate::kWidth, LightTemplate::kHeight, LightTemplate::kWidth});
    for (size_t i = 0; i < canvas.size(); ++i) both.pairs[2 * i + channel] = canvas[i];
    ++channel;
  }
  return both;
}

}  // namespace

const LightTemplate& lightTemplate() {
  static const LightTemplate both = drawn();
  return both;
}

}  // namespace kelo
