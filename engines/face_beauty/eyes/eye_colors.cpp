/*
 * Recolours a dark iris and the white of an eye, both by one path: the eye is copied, the copy
 * goes through a colour table and is blended back through a mask. Where enough of the iris is
 * dark, a contrast curve changes the copy's luma first. Masks and eye are matched pixel by pixel,
 * so their sizes must agree.
 */
#include "engines/face_beauty/eyes/eye_colors.h"

#include <algorithm>
#include <array>

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/face_beauty/common/masked_blend.h"
#include "engines/face_beauty/common/masked_luma.h"
#include "engines/face_beauty/eyes/eye_tables.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

// Equalises the histogram, its peaks cut and their excess spread over the values from the mean on.
std::array<uint8_t, 256> contrastCurve(const Histogram& luma) {
  constexpr int64_t kParts = 256;  // of a pixel, so that the limit of a small iris isn't rounded away
  const int mean = luma.mean();
  // With 64 pixels, all is 16384 and limit 224, or 0.875 of a pixel; in whole pixels, 64 * 7 / 512
  // would be 0.
  const int64_t all = luma.count() * kParts, limit = all * 7 / 512;  // 3.5 times an even bin
  int64_t excess = 0;
  for (const uint32_t bin : luma.bins) excess += std::max<int64_t>(bin * kParts - limit, 0);
  // The divisor is at least 127, as brightenIris lets no mean above 128 through. The 256 - mean
  // values can share slightly more than the excess, hence the cap at 255 below.
  const int64_t share = excess / (255 - mean);

  std::array<uint8_t, 256> curve;
  int64_t sum = 0;
  for (int i = 0; i < 256; ++i) {
    sum += std::min(luma.bins[i] * kParts, limit) + (i < mean ? 0 : share);
    curve[i] = static_cast<uint8_t>(std::min<int64_t>(sum * 255 / all, 255));
  }
  return curve;
}

void applyCurve(const std::array<uint8_t, 256>& curve, ConstPlane mask, int level, Plane luma) {
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) {
      uint8_t& pixel = luma.row(y)[x];
      // Stays within 255 for levels up to 100: under a mask of 255, level 100 gives the curve
      // alone and level 50 gives 127, about half of it.
      const int a = mask.row(y)[x] * level / 100;
      pixel = static_cast<uint8_t>((a * curve[pixel] + (255 - a) * pixel) / 255);
    }
}

// Colours the copy and lays it over the eye.
Status color(void* pool, EyePart part, int level, VImage& copy, const VBLK& mask, VImage& eye) {
  const Status status = applyColorTable(pool, eyeTable(part, level), copy);
  // Level 25 lays the copy on at half strength, 50 and more at full; beyond 50 only the table
  // still changes.
  if (status.ok()) blendThroughMask(copy, mask, static_cast<float>(std::min(level, 50)) / 50, eye);
  return status;
}

Status copyTo(void* pool, const VImage& eye, OwnedImage& copy) {
  const Status status = copy.create(pool, eye.i32Width, eye.i32Height, eye.u32PixelArrayFormat);
  if (status.ok()) copyPlanes(eye, *copy);
  return status;
}

}  // namespace

Status brightenIris(void* pool, int level, const VBLK& pupil, VImage& eye, float& darkShare) {
  KELO_TIME_STAGE(beautyLog, "pupil beauty");
  constexpr int kBrightIris = 128, kDark = 50;
  constexpr float kEnoughDark = 0.15f;
  const Histogram luma = lumaUnder(plane(pupil), plane(eye));
  if (luma.count() == 0 || luma.mean() > kBrightIris) return {};

  OwnedImage copy;
  KELO_RETURN_IF_ERROR(copyTo(pool, eye, copy));
  darkShare = luma.shareBelow(kDark);
  if (darkShare >= kEnoughDark) applyCurve(contrastCurve(luma), plane(pupil), level, plane(*copy));
  return color(pool, EyePart::kPupil, level, *copy, pupil, eye);
}

Status whitenEye(void* pool, int level, const VBLK& pupil, const VBLK& open, VImage& eye) {
  KELO_TIME_STAGE(beautyLog, "pupil Beauty and eyewhite process");
  OwnedImage copy;
  OwnedBlock white;
  Status status = copyTo(pool, eye, copy);
  if (status.ok()) status = white.create(pool, open.i32Width, open.i32Height);
  KELO_RETURN_IF_ERROR(status);
  for (int y = 0; y < open.i32Height; ++y) {
    const uint8_t *covered = plane(open).row(y), *iris = plane(pupil).row(y);
    uint8_t* __restrict out = plane(*white).row(y);
    // A pupil value other than 0 shuts the pixel out, so even a faint rim isn't whitened.
    for (int x = 0, width = open.i32Width; x < width; ++x) out[x] = iris[x] ? uint8_t{0} : covered[x];
  }
  return color(pool, EyePart::kWhite, level, *copy, *white, eye);
}

}  // namespace kelo
