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

// Eyes and lips keep their light, and so does all that lies around the face.
void keepToSkin(Plane canvas) {
  std::vector<uint8_t> bytes(size_t{1} * canvas.width * canvas.height);
  const Plane skin = {bytes.data(), canvas.width, canvas.height, canvas.width};
  Path face(kStandardFace.begin() + kContour.first, kStandardFace.begin() + kContour.end);
  face.insert(face.end(), {{300, 150}, {270, 112}, {200, 98}, {130, 112}, {100, 150}});
  for (PointF& point : face) point = point + (PointF{200, 235} - point) * 0.06f;
  fill(skin, smoothCurve(face), 255);
  fillBoth(skin, ellipse({152, 207}, {27, 0}, 13), 0);
  fill(skin, ellipse({200, 310}, {42, 0}, 14), 0);
  feather(skin, 8);
  intersect(canvas, skin);
}

void drawLight(Plane canvas) {
  fill(canvas, ellipse({200, 220}, {0, 130}, 84), 60);
  feather(canvas, 30);
  glow(canvas, {200, 138}, {92, 0}, 48, 230);
  glowBoth(canvas, {138, 240}, {52, 8}, 31, 175);  // the cheekbones
  glow(canvas, {200, 350}, {38, 0}, 22, 170);
  fill(canvas, softStroke({{200, 165}, {200, 220}, {200, 262}}, {20, 16, 20}), 200);
  feather(canvas, 11);
  keepToSkin(canvas);
}

void drawShadow(Plane canvas) {
  const Path side = {{96, 150}, {98, 200}, {101, 250}, {112, 296}, {138, 336}, {172, 358}};
  fillBoth(canvas, softStroke(side, {18, 22, 26, 34, 30, 12}), 200);  // from the temple along the jaw
  fillBoth(canvas, softStroke({{104, 264}, {128, 276}, {150, 290}}, {20, 18, 6}), 200);  // under the cheekbones
  feather(canvas, 20);
  fillBoth(canvas, softStroke({{174, 190}, {184, 215}, {179, 246}, {170, 262}}, {8, 9, 10, 8}), 120);
  feather(canvas, 9);
  keepToSkin(canvas);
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
