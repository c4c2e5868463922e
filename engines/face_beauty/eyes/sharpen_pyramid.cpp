/*
 * Sharpens the luma of an eye at half its size. What sets that level apart from a coarser one is
 * enlarged by clarity and by how dark or bright the area is, with a limit on thin bright lines.
 * The result waits in a second block until the guided filter, or a plain copy at very low clarity,
 * brings it back into the half-size level, which is then applied to the eye. Both blocks are read
 * and overwritten in turn, so the steps can't change places.
 */
#include "engines/face_beauty/eyes/sharpen_pyramid.h"

#include <algorithm>

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/coarse_level.h"
#include "imagelib/filters/guided_filter.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

// How much an area gains by its luma: pupils, lashes and highlights most, middle tones nothing.
constexpr uint8_t kWeights[256] = {
    250, 250, 249, 249, 249, 248, 248, 247, 247, 246, 246, 245, 245, 244, 243, 243, 242, 241, 240, 239, 238, 237,
    236, 235, 234, 233, 232, 230, 229, 228, 226, 224, 223, 221, 219, 217, 215, 213, 211, 209, 206, 204, 202, 199,
    196, 193, 191, 188, 185, 182, 178, 175, 172, 168, 165, 161, 158, 154, 150, 147, 143, 139, 135, 131, 128, 124,
    120, 116, 112, 108, 105, 101, 97,  94,  90,  87,  83,  80,  77,  73,  70,  67,  64,  62,  59,  56,  53,  51,
    49,  46,  44,  42,  40,  38,  36,  34,  32,  31,  29,  27,  26,  25,  23,  22,  21,  20,  19,  18,  17,  16,
    15,  14,  13,  12,  12,  11,  10,  10,  9,   9,   8,   8,   7,   7,   6,   6,   6,   5,   0,   0,   0,   0,
    0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   1,   1,   1,   1,   1,   1,   2,   2,
    2,   2,   3,   3,   4,   4,   5,   6,   6,   7,   8,   9,   10,  12,  13,  15,  17,  19,  21,  23,  26,  29,
    32,  36,  40,  44,  49,  53,  59,  64,  70,  77,  83,  90,  97,  105, 112, 120, 128, 135, 143, 150, 158, 165,
    172, 178, 185, 191, 196, 202, 206, 211, 215, 219, 223, 226, 229, 232, 234, 236, 238, 240, 242, 243, 245, 246,
    247, 248, 249, 249, 250, 251, 251, 252, 252, 253, 253, 253, 253, 254, 254, 254, 254, 254, 254, 255, 255, 255,
    255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255};

// From 0 over `half` at clarity 50 to `full` at 100.
int byClarity(int clarity, int half, int full) {
  // With 100 and 180, clarity 25 gives 50, and 75 gives (100 * 25 + 180 * 25) / 50 = 140.
  return clarity < 50 ? half * clarity / 50 : (half * (100 - clarity) + full * (clarity - 50)) / 50;
}

// Whether a bright pixel lies on a thin line, as hair does and what shows between hairs: it is much darker on both
// sides of it, and not along it.
bool isOnLine(ConstPlane level, int x, int y) {
  constexpr int kReach = 4, kAxes[][2] = {{kReach, 0}, {kReach, kReach}, {0, kReach}, {-kReach, kReach}};
  const auto darker = [&](int dx, int dy) {
    // Beyond the border the nearest pixel counts, so a pixel at the very edge is compared with
    // itself there and that axis finds no line.
    const int column = std::clamp(x + dx, 0, level.width - 1), row = std::clamp(y + dy, 0, level.height - 1);
    return level.row(y)[x] - level.row(row)[column];
  };
  return std::ranges::any_of(kAxes, [&](const int(&across)[2]) {
    const auto [dx, dy] = across;
    // (dy, -dx) is at right angles to (dx, dy). With 60 darker across and 10 along, 60 > 20 makes
    // a line; a round spot, 60 darker all round, fails with 60 > 120.
    return std::min(darker(dx, dy), darker(-dx, -dy)) > 2 * std::max(std::min(darker(dy, -dx), darker(-dy, dx)), 0);
  });
}

// Moves the level away from the coarser one, which `out` holds at the level's size before it gets the result.
void amplify(ConstPlane level, ConstPlane coarse, int gain, Plane out) {
  constexpr int kMostOnHair = 40;  // it would turn white
  for (int y = 0; y < level.height; ++y) {
    const uint8_t *row = level.row(y), *area = coarse.row(y / 2);
    uint8_t* middle = out.row(y);
    for (int x = 0; x < level.width; ++x) {
      // Where `more` is 0, adding the contrast just gives the level back. With gain 100, an area
      // of luma 64 (weight 128) and a contrast of 16, `more` is 50 * 16 / 32 = 25.
      const int contrast = row[x] - middle[x], more = gain * kWeights[area[x / 2]] / 256 * contrast / 32;
      const bool isHair = more > kMostOnHair && isOnLine(level, x, y);
      middle[x] = saturateU8(middle[x] + std::clamp(contrast + (isHair ? kMostOnHair : more), -128, 127));
    }
  }
}

}  // namespace

Status sharpenPyramid(void* pool, int clarity, VImage& eye) {
  KELO_TIME_STAGE(beautyLog, "sharpen By Pyramid");
  constexpr int kRadius = 3;
  if (clarity < 1) clarity = 50;
  clarity = std::min(clarity, 100);

  CoarseLevel half, quarter;
  OwnedBlock smooth;
  Status status = half.create(pool, plane(eye));
  // It is made from the half-size level, so that one has to exist first; after a failure the later
  // steps are skipped.
  if (status.ok()) status = quarter.create(pool, half.pixels());
  if (status.ok()) status = smooth.create(pool, half.block().i32Width, half.block().i32Height);
  KELO_RETURN_IF_ERROR(status);

  const VBLK& coarse = quarter.block();
  // The coarse level is brought to the half level's size in `smooth`, where amplify expects it.
  VExpandBlock_U8(pool, smooth->pu8Data, smooth->i32Pitch, 0, smooth->i32Width, 0, smooth->i32Height, coarse.pu8Data,
                  coarse.i32Pitch, coarse.i32Width, coarse.i32Height);
  amplify(half.pixels(), quarter.pixels(), byClarity(clarity, 100, 180), plane(*smooth));
  // It rises to 12 at clarity 50 and falls to 6 at 100. Below clarity 5 the integer division
  // leaves 0, and the result is copied unfiltered.
  if (const int strength = byClarity(clarity, 12, 6); strength > 0)
    KELO_RETURN_IF_ERROR(
        filterGuided({}, plane(*smooth), half.pixels(), {kRadius, 1, static_cast<float>(strength) * 0.0001f}));
  else
    copyPlane<uint8_t>(plane(*smooth), half.pixels());
  half.applyTo(plane(eye));
  return {};
}

}  // namespace kelo
