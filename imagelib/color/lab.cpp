/*
 * Converts RGB channels of 0 to 255 to XYZ and on to Lab, and back again. RGB is first made
 * linear, so that the matrices mix light, and XYZ is scaled to give white a y of 100. Lab is
 * relative to the white point passed in, which must be the same in both directions.
 */
#include <algorithm>
#include <cmath>

#include "kelo/color.h"

namespace {

// Transfer curve of the screen: a line near black and a power above it.
constexpr double kGamma = 2.399993896484375;
constexpr float kSlope = 0.076996f, kScale = 0.947998f, kLift = 0.052002f;

float toLinear(float channel) {
  channel /= 255.0f;
  // Negative channels take the line too, which keeps them away from pow, where they would give
  // NaN.
  if (channel < 0.039001f) return channel * kSlope;
  return static_cast<float>(std::pow(static_cast<double>(channel * kScale + kLift), kGamma));
}

float fromLinear(float channel) {
  // Results are not clamped: colours outside the screen's range come out below 0 or above 255.
  if (channel <= 0.003003f) return channel / kSlope * 255.0f;
  return static_cast<float>((std::pow(static_cast<double>(channel), 0.416668) - kLift) / kScale * 255.0);
}

// Lightness as the eye weighs it: a cube root with a line near black.
float toPerceived(float ratio) {
  // The branches meet at the limit, where both give about 0.2069.
  return ratio > 0.0088565f ? static_cast<float>(std::cbrt(static_cast<double>(ratio))) : 7.7871f * ratio + 0.13793f;
}

// Lightness per unit of ratio on the dark line: 116 * 7.7871 = 903.3.
constexpr float kDarkSlope = 903.3f;

float cube(double value) { return static_cast<float>(value * value * value); }

}  // namespace

void rgb2xyz(float* x, float* y, float* z, float r, float g, float b) {
  r = toLinear(r);
  g = toLinear(g);
  b = toLinear(b);
  *x = (0.4866f * r + 0.2657f * g + 0.1982f * b) * 100.0f;
  *y = (0.229f * r + 0.6917f * g + 0.0793f * b) * 100.0f;
  *z = (0.0451f * g + 1.0439f * b) * 100.0f;
}

void xyz2rgb(float* r, float* g, float* b, float x, float y, float z) {
  x /= 100.0f;
  y /= 100.0f;
  z /= 100.0f;
  *r = fromLinear(2.4935f * x - 0.9316f * y - 0.4027f * z);
  *g = fromLinear(-0.8296f * x + 1.7629f * y + 0.0236f * z);
  *b = fromLinear(0.0358f * x - 0.0762f * y + 0.9569f * z);
}

void xyz2lab(float* l, float* a, float* b, float x, float y, float z, float xn, float yn, float zn) {
  // At black, fy is 0.13793 and 116 * fy - 16 falls just below 0, hence the clamp on lightness.
  const float fx = toPerceived(x / xn), fy = toPerceived(y / yn), fz = toPerceived(z / zn);
  *l = std::clamp(116.0f * fy - 16.0f, 0.0f, 100.0f);
  *a = 500.0f * (fx - fy);
  *b = 200.0f * (fy - fz);
}

void lab2xyz(float* x, float* y, float* z, float l, float a, float b, float xn, float yn, float zn) {
  const float fy = (l + 16.0f) / 116.0f;
  // Adding a / 500 to fy gives fx back. A small cube means the dark line was used, which is then
  // undone instead.
  const float cubeX = cube(fy + a / 500.0f), cubeZ = cube(fy - b / 200.0f);
  *x = xn * (cubeX > 0.008856f ? cubeX : (116.0f * a / 500.0f + l) / kDarkSlope);
  *y = yn * (l > 7.9996f ? cube(fy) : l / kDarkSlope);
  *z = zn * (cubeZ > 0.008856f ? cubeZ : (l - 116.0f * b / 200.0f) / kDarkSlope);
}
