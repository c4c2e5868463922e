/*
 * Offers the model's float conversions through pointers; results are neither rounded nor clamped,
 * and the first pointer comes back.
 */
#include "imagelib/color/color_model.h"

#include "kelo/color.h"

using namespace kelo;

float* bgr2yuv(float* y, float* u, float* v, float b, float g, float r) {
  const Yuv yuv = toYuv({b, g, r});
  *y = yuv.y;
  *u = yuv.u;
  *v = yuv.v;
  return y;
}

float* yuv2bgr(float* b, float* g, float* r, float y, float u, float v) {
  const Bgr bgr = toBgr(Yuv{y, u, v});
  *b = bgr.b;
  *g = bgr.g;
  *r = bgr.r;
  return b;
}
