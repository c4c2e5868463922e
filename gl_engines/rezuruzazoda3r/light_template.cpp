#include "gl_engines/rezuruzazoda3r/light_template.h"

#include <algorithm>
#include <functional>

#include "face_model/facial_features.h"

namespace kelo {
namespace {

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
  fill(canvas, ellipse({200, 215}, {0, 140}, 96), 110);
  feather(canvas, 22);
  fill(canvas, ellipse({200, 136}, {80, 0}, 44));
  fillBoth(canvas, ellipse({143, 248}, {34, -7}, 21));  // the cheekbones
  fill(canvas, ellipse({200, 350}, {32, 0}, 16));
  feather(canvas, 20);
  fill(canvas, softStroke({{200, 140}, {200, 220}, {200, 264}}, {24, 24, 34}));
  feather(canvas, 9);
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
