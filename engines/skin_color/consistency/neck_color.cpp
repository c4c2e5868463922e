/*
 * Measures the neck's colour in an NV21 image as the median under a mask and works out how far it
 * should move towards the face's, in HSV or in Lab. Both ways share medianUnder, convert its
 * result and then reduce the plain difference: small ones are kept, larger ones are capped and
 * fade out, as a neck that differs too much is left alone. Without a usable pixel they fail before
 * param is written.
 */
#include "engines/skin_color/consistency/neck_color.h"

#include <algorithm>
#include <cmath>

#include "engines/skin_color/common/mask_axis.h"
#include "engines/skin_color/common/yuv_histogram.h"
#include "engines/skin_color/hsv/skin_statistics.h"
#include "imagelib/color/color_model.h"
#include "kelo/color.h"

namespace kelo {
namespace {

constexpr uint8_t kNeck = 200;

// The median of all pixels under the mask that are neither darker nor brighter than this.
Status medianUnder(const VImage& nv21, const VBLK& mask, int darkest, int brightest, Bgr& median) {
  constexpr int kSamples = 400;  // on each axis, at most
  const ConstPlane luma = plane(nv21), chroma = plane(nv21, 1);
  const MaskAxis across(mask.i32Width, luma.width), down(mask.i32Height, luma.height);
  // Rounded up, so that the limit holds: a width of 1000 gives steps of 3 and 334 samples.
  const int stepX = (luma.width + kSamples - 1) / kSamples, stepY = (luma.height + kSamples - 1) / kSamples;
  YuvHistogram skin;
  for (int row = 0; row < luma.height; row += stepY) {
    const uint8_t *weights = plane(mask).row(down(row)), *lumas = luma.row(row), *vu = chroma.row(row / 2);
    for (int x = 0; x < luma.width; x += stepX) {
      if (weights[across(x)] < kNeck || lumas[x] < darkest || lumas[x] > brightest) continue;
      // Two columns share a VU pair that starts at the even one, so column 7 reads from 6. The
      // medians are taken per channel, and together may form a colour that no pixel has.
      skin.add(lumas[x], vu + (x & ~1));
    }
  }
  if (skin.count() == 0) return Status::ofLibrary(kNoSkin);
  yuv2bgr(&median.b, &median.g, &median.r, static_cast<float>(skin.y.median()), static_cast<float>(skin.u.median()),
          static_cast<float>(skin.v.median()));
  return {};
}

}  // namespace

Status compareNeckInHsv(const VImage& nv21, const VBLK& neck, const Hsv& face, HsvBodyShift& param) {
  constexpr int kDarkest = 55, kBrightest = 230;
  constexpr float kHueShift = 0.5f;
  Bgr color;
  KELO_RETURN_IF_ERROR(medianUnder(nv21, neck, kDarkest, kBrightest, color));
  // correctedPart subtracts hues without wrapping round, so the face's hue must carry the same
  // shift of 0.5.
  bgr2hsv(&param.neck.h, &param.neck.s, &param.neck.v, color.b, color.g, color.r, kHueShift);
  param.delta = correctedPart(face, param.neck);
  return {};
}

Status compareNeckInLab(const VImage& nv21, const VBLK& neck, float faceL, float faceA, float faceB,
                        LabBodyShift& param) {
  Bgr color;
  // Unlike in HSV, lumas of any brightness count here.
  KELO_RETURN_IF_ERROR(medianUnder(nv21, neck, 0, 255, color));
  float x, y, z, l, a, b;
  rgb2xyz(&x, &y, &z, color.r, color.g, color.b);
  xyz2lab(&l, &a, &b, x, y, z, 95.05f, 100, 108.9f);
  param = {l, faceL - l, faceA - a, faceB - b};
  keepCorrectedPart(param);
  return {};
}

Hsv correctedPart(const Hsv& face, const Hsv& neck) {
  constexpr float kDegree = 1 / 360.0f;
  const float turn = face.h - neck.h;
  // Up to 23 degrees the whole turn is corrected, up to 25 it stays at 23, and then it fades: 28.5
  // degrees give 11.5, and 32 or more give 0.
  const float corrected =
      along({{0, 0}, {23 * kDegree, 23 * kDegree}, {25 * kDegree, 23 * kDegree}, {32 * kDegree, 0}}, std::abs(turn));
  // Necks are only made paler and brighter.
  Hsv delta = {std::copysign(corrected, turn), std::clamp(face.s - neck.s, -0.045f, 0.0f),
               std::clamp(face.v - neck.v, 0.0f, 0.04f)};
  // Dim faces correct less: a value of 0.68 halves all three parts.
  const float lit = along({{0.66f, 0}, {0.7f, 1}}, face.v);
  delta = {delta.h * lit, delta.s * lit, delta.v * lit};
  if (delta.h >= 0) return delta;

  // Towards red less is enough.
  if (face.h < 0.5f) {
    delta.h *= 0.5f;
  } else if (face.h < 0.55f) {
    // The share grows from 0.5 at a hue of 0.5 to 0.5 + 0.05 + 0.45 = 1 at 0.55, where it meets
    // the uncut correction without a jump.
    const float yellow = face.h - 0.5f, share = 0.5f + yellow + 180 * yellow * yellow;
    delta = {delta.h * share, delta.s * (1 + share) / 2, delta.v * (1 + share) / 2};
  }
  // A neck's hue up to 0.565 keeps the whole turn, one from 0.6 on a tenth; 0.58 gives 0.1 + 0.9 *
  // 0.327 = 0.39.
  const float toYellow = std::clamp((0.6f - neck.h) / 0.035f, 0.0f, 1.0f);
  delta.h *= 0.1f + 0.9f * toYellow * toYellow;
  delta.h *= along({{0.36f, 1}, {0.42f, 0.5f}, {0.58f, 0.3f}}, neck.s);
  return delta;
}

void keepCorrectedPart(LabBodyShift& param) {
  // Only a neck darker than the face is limited here; a negative deltaL passes unchanged.
  if (const float missing = param.deltaL; missing > 0) {
    const bool bends = missing > 20 && missing < 40;
    // The parabola meets the table at both ends, 0.5 at 20 and 0.12 at 40. With the cut to 20, a
    // lack of 20 gives 10, one of 30 gives 4.3 and one of 46 nothing.
    const float share = bends ? 0.12f + 0.00095f * (40 - missing) * (40 - missing)
                              : along({{3, 1}, {17, 0.62f}, {20, 0.5f}, {40, 0.12f}, {46, 0}}, missing);
    param.deltaL = std::min(missing, 20.0f) * share;
  }
  // The tables work on sizes, and copysign gives the direction back: -12 becomes -2.5.
  param.deltaA = std::copysign(along({{0, 0}, {5, 5}, {9, 5}, {15, 0}}, std::abs(param.deltaA)), param.deltaA);
  param.deltaB = std::copysign(along({{0, 0}, {4, 4}, {6, 4}, {10, 0}}, std::abs(param.deltaB)), param.deltaB);
}

}  // namespace kelo
