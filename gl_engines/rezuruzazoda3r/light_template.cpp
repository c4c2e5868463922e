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

// Eyes and lips keep their light, and so does all that lies around the face: its outline, made smaller by a share of
// its size, fades over `softness` pixels to both sides.
void keepToSkin(Plane canvas, float share, int softness) {
  std::vector<uint8_t> bytes(size_t{1} * canvas.width * canvas.height);
  const Plane skin = {bytes.data(), canvas.width, canvas.height, canvas.width};
  Path face(kStandardFace.begin() + kContour.first, kStandardFace.begin() + kContour.end);
  face.insert(face.end(), {{300, 150}, {270, 112}, {200, 98}, {130, 112}, {100, 150}});
  for (PointF& point : face) point = point + (PointF{200, 235} - point) * share;
  fill(skin, smoothCurve(face), 255);
  feather(skin, softness);
  fillBoth(skin, ellipse({152, 207}, {27, 0}, 13), 0);
  fill(skin, ellipse({200, 310}, {46, 0}, 18), 0);
  feather(skin, 8);
  intersect(canvas, skin);
}

void drawLight(Plane canvas) {
  fill(canvas, ellipse({200, 215}, {0, 120}, 76), 90);
  feather(canvas, 36);
  glow(canvas, {200, 140}, {100, 0}, 64, 160);
  glowBoth(canvas, {146, 240}, {62, 10}, 48, 180);  // the cheekbones
  glow(canvas, {200, 350}, {44, 0}, 30, 150);
  fill(canvas, softStroke({{200, 160}, {200, 220}, {200, 262}}, {18, 14, 18}), 190);
  feather(canvas, 12);
  keepToSkin(canvas, 0.06f, 6);
}

void drawShadow(Plane canvas) {
  const Path side = {{88, 160}, {82, 185}, {80, 212}, {84, 250}, {96, 304}, {124, 348}, {160, 376}, {200, 386}};
  fill(canvas, ellipse({200, 270}, {0, 110}, 120), 45);
  fillBoth(canvas, softStroke(side, {10, 34, 54, 80, 96, 70, 44, 30}), 230);  // from the temple along the jaw
  feather(canvas, 30);
  fillBoth(canvas, softStroke({{104, 276}, {128, 290}, {150, 304}}, {36, 30, 12}), 110);  // under the cheekbones
  feather(canvas, 30);
  fillBoth(canvas, softStroke({{174, 190}, {184, 215}, {178, 246}, {168, 264}}, {8, 12, 16, 12}), 200);
  feather(canvas, 10);
  // What stands out keeps its light.
  glow(canvas, {200, 140}, {110, 0}, 70, 0);
  glow(canvas, {200, 350}, {50, 0}, 34, 0);
  fill(canvas, softStroke({{200, 150}, {200, 220}, {200, 266}}, {18, 14, 18}), 0);
  feather(canvas, 7);
  keepToSkin(canvas, 0.02f, 12);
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
