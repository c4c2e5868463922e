// Raises the top of the head: hair is stretched between the hairline, which stays, and the skull's outline.
#include <algorithm>
#include <array>

#include "engines/face_shape/face_shape_log.h"
#include "engines/face_shape/frame_bounds.h"
#include "engines/face_shape/outline.h"
#include "engines/face_shape/reshape.h"
#include "face_model/upright.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

constexpr size_t kMostSkulls = 3;
constexpr int kHairline = 11, kTop = 13;  // points of Face::headTop

// The mesh: the place between the brows, which no triangle has, the moving points of the top, its two ends, the
// hairline, and a line twice as far out as the top.
constexpr int kFirstEnd = kTop - 1, kLastEnd = kTop, kHair = kTop + 1, kOutside = kHair + kHairline;
constexpr uint32_t topPoint(int i) { return i == 0 ? kFirstEnd : i == kTop - 1 ? kLastEnd : i; }

constexpr auto kTriangles = [] {
  std::array<uint32_t, 3 * (4 * (kTop - 1) - 2)> triangles = {};
  auto next = triangles.begin();
  const auto add = [&](uint32_t a, uint32_t b, uint32_t c) {
    for (const uint32_t point : {a, b, c}) *next++ = point;
  };
  for (int i = 0; i + 1 < kTop; ++i) {
    // The hairline has two points less.
    const int hair = kHair + std::clamp(i - 1, 0, kHairline - 1), nextHair = kHair + std::min(i, kHairline - 1);
    add(hair, topPoint(i), topPoint(i + 1));
    if (hair != nextHair) add(hair, topPoint(i + 1), nextHair);
    add(topPoint(i), kOutside + i, kOutside + i + 1);
    add(topPoint(i), kOutside + i + 1, topPoint(i + 1));
  }
  return triangles;
}();

// Of the moving points, from either end to the middle.
constexpr float kRise[] = {0.2f, 0.6f, 0.75f, 0.8f, 0.82f, 0.95f};

// Low heads are raised, high ones are not.
float lowness(std::span<const PointF> outline, OutlinePoints headTop) {
  const Upright upright(outline);
  const float eyes = (upright(outline[kLeftPupil]).y + upright(outline[kRightPupil]).y) / 2;
  float top = eyes;
  for (const Pixel point : headTop) top = std::min(top, upright(placeOf(point)).y);
  const float above = std::max(eyes - top, 1.0f), below = upright(outline[kChin]).y - eyes;
  return along({{0.7f, 0}, {0.8f, 0.1f}, {1, 0.5f}, {1.2f, 0.8f}, {1.3f, 0.9f}, {1.5f, 1}}, below / above);
}

Deformation raise(const ShapedFace& shaped, const FrameBounds& bounds) {
  const OutlinePoints headTop = shaped.face.headTop();
  if (headTop.empty() || shaped.levels.higherCalva == 0) return {};
  const std::array outline = outlineOf(shaped.face);

  const PointF centre = bounds.middleOf(outline), brows = outline[kNoseRoot];
  const float strength = 0.144f * shaped.levels.higherCalva / kFullLevel * lowness(outline, headTop);
  Deformation deformation = {.triangles = kTriangles};
  const auto add = [&](PointF from, float share) {
    bounds.add(deformation, centre, from, from + (from - brows) * share);
  };
  const auto top = [&](int i) { return placeOf(headTop[kHairline + i]); };
  add(brows, 0);
  for (int i = 1; i + 1 < kTop; ++i) add(top(i), strength * kRise[std::min(i, kTop - 1 - i) - 1]);
  add(top(0), 0);
  add(top(kTop - 1), 0);
  for (int i = 0; i < kHairline; ++i) add(placeOf(headTop[i]), 0);
  deformation.distances.assign(deformation.from.size(), 0);
  for (int i = 0; i < kTop; ++i) add(top(i) * 2 - brows, 0);
  deformation.distances.resize(deformation.from.size(), kFarFromHead);
  return deformation;
}

}  // namespace

std::vector<Deformation> raiseSkulls(std::span<const ShapedFace> faces, int width, int height) {
  const Stopwatch timer;
  const FrameBounds bounds(width, height);
  std::vector<Deformation> deformations(faces.size());
  if (std::ranges::none_of(faces, [](const ShapedFace& face) { return face.levels.higherCalva != 0; }))
    return deformations;
  for (size_t i = 0; i < std::min(faces.size(), kMostSkulls); ++i) deformations[i] = raise(faces[i], bounds);
  shapeLog.progress("%s End! res=%d, time=%.2fms\n", "GetDeformPointCalva", 0, timer.milliseconds());
  return deformations;
}

}  // namespace kelo
