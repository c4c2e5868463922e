// Natural cubic splines with chord-length knots, in Hermite form.
#include "imagelib/warp/curve.h"

#include <algorithm>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/curves.h"

namespace kelo {
namespace {

struct Knot {
  PointF point;
  PointF toNext;
  PointF tangent;    // in the units of the segment that starts here
  PointF rightSide;  // of the tangents' linear system
  PointF relaxed;
  float ratio;  // of this segment's length to the next one's
  float below, diagonal, above;
};

// Callers cut the samples to whole pixels, and so rely on exactly these sweeps: an exact solution would move outlines.
constexpr int kSweeps = 10;

PointF divided(PointF a, float divisor) { return {a.x / divisor, a.y / divisor}; }

void solveTangents(Knot* knots, int64_t count) {
  const auto at = [knots](int64_t i) -> Knot& { return knots[i]; };
  for (int64_t i = 0; i < count; ++i) at(i).tangent = divided(at(i).rightSide, at(i).diagonal);
  for (int sweep = 0; sweep < kSweeps; ++sweep) {
    for (int64_t i = 0; i < count; ++i) {
      PointF rest = at(i).rightSide;
      if (i > 0) rest = rest - at(i - 1).tangent * at(i).below;
      if (i < count - 1) rest = rest - at(i + 1).tangent * at(i).above;
      at(i).relaxed = divided(rest, at(i).diagonal);
    }
    for (int64_t i = 0; i < count; ++i) at(i).tangent = at(i).relaxed;
  }
}

// No two neighbouring knots share a point.
void findTangents(Knot* knots, int64_t count) {
  const int64_t last = count - 1;
  for (int64_t i = 0; i < last; ++i) knots[i].toNext = knots[i + 1].point - knots[i].point;
  for (int64_t i = 0; i < last; ++i)
    knots[i].ratio = i < last - 1 ? length(knots[i].toNext) / length(knots[i + 1].toNext) : 1;

  knots[0].diagonal = 2;
  knots[0].above = knots[0].ratio;
  knots[0].rightSide = knots[0].toNext * 3;
  for (int64_t i = 1; i < last; ++i) {
    const float before = knots[i - 1].ratio;
    knots[i].below = 1;
    knots[i].diagonal = 2 * before * (1 + before);
    knots[i].above = before * before * knots[i].ratio;
    knots[i].rightSide = (knots[i - 1].toNext + knots[i].toNext * (before * before)) * 3;
  }
  knots[last].below = 1;
  knots[last].diagonal = 2;
  knots[last].rightSide = knots[last - 1].toNext * 3;
  solveTangents(knots, count);
}

PointF sampleAt(const Knot* knot, float t) {
  const PointF endTangent = knot[1].tangent * knot[0].ratio;
  return knot->point + knot->toNext * (t * t * (3 - 2 * t)) + knot->tangent * ((t - 1) * (t * (t - 1))) +
         endTangent * (t * t * (t - 1));
}

// put(sample) takes each sample.
template <class Put>
Status sample(void* pool, PixelSpan points, int64_t sampleCount, Put&& put) {
  if (points.size() < 2) return Cause::kInvalid;
  const auto count = static_cast<int64_t>(points.size());
  const OwnedBuffer<Knot> knots(pool, count, "CurveByPointsF");
  if (!knots) return imageLog.allocationFailure(count);

  // A point given twice is one knot; as two, it would make the curve run out to the side and back.
  int64_t knotCount = 0;
  for (int64_t i = 0; i < count; ++i)
    if (i == 0 || points[i] != points[i - 1]) knots[knotCount++].point = placeOf(points[i]);
  if (knotCount > 1) findTangents(knots.get(), knotCount);

  // Every segment has its share of the samples, one without length too, and the last one what is left.
  const int64_t segments = count - 1;
  const Knot* knot = knots.get();
  for (int64_t segment = 0; segment < segments; ++segment) {
    const int64_t share = sampleCount / segments;
    const int64_t own = segment < segments - 1 ? share : sampleCount - share * (segments - 1);
    const bool hasLength = points[segment] != points[segment + 1];
    for (int64_t i = 0; i < own; ++i) {
      const float t = static_cast<float>(i) * (1 / static_cast<float>(own));
      put(hasLength ? sampleAt(knot, t) : knot->point);
    }
    if (hasLength) ++knot;
  }
  return {};
}

}  // namespace

Status sampleCurve(void* pool, PixelSpan points, std::span<PointF> samples) {
  auto out = samples.begin();
  return sample(pool, points, std::ssize(samples), [&](const PointF& sample) { *out++ = sample; });
}

Status sampleCurve(void* pool, PixelSpan points, std::span<Pixel> samples) {
  auto out = samples.begin();
  return sample(pool, points, std::ssize(samples), [&](const PointF& sample) {
    *out++ = {saturate<int32_t>(sample.x), saturate<int32_t>(sample.y)};
  });
}

}  // namespace kelo

using namespace kelo;

int64_t CurveByPointsF(void* pool, const int32_t* points, int64_t count, float* samples, int64_t sampleCount) {
  return resultOf(
      sampleCurve(pool, pointsOf(points, count),
                  {reinterpret_cast<PointF*>(samples), static_cast<size_t>(std::max<int64_t>(sampleCount, 0))}));
}

int64_t CurveByPoints(void* pool, const int32_t* points, int64_t count, int32_t* samples, int64_t sampleCount) {
  if (sampleCount < 1) return resultOf(imageLog.allocationFailure(sampleCount));
  return imageLog.answer("CurveByPoints",
                         sampleCurve(pool, pointsOf(points, count),
                                     {reinterpret_cast<Pixel*>(samples), static_cast<size_t>(sampleCount)}));
}
