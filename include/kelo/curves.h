// Smooth curves through control points, and the triangles between points.
#ifndef KELO_CURVES_H
#define KELO_CURVES_H

#include "kelo/api.h"

// Points are pairs (x, y). The pool is a memory pool or null. After any result but 0 there is nothing to read.

// Samples a cubic spline through `count` points. The first sample is the first point; the last point isn't sampled: a
// closed curve passes its first point again at the end.
KELO_API int64_t CurveByPointsF(void* pool, const int32_t* points, int64_t count, float* samples, int64_t sampleCount);
// The same, truncated to whole pixels.
KELO_API int64_t CurveByPoints(void* pool, const int32_t* points, int64_t count, int32_t* samples, int64_t sampleCount);

typedef struct VTRILIST {
  int32_t* pi32Tri;   // three point indices for each triangle; the caller frees them with the pool
  int64_t i64TriNum;  // triangles
} VTRILIST;
KELO_LAYOUT(sizeof(VTRILIST) == 16);
KELO_LAYOUT(offsetof(VTRILIST, i64TriNum) == 8);

// The Delaunay triangulation of a small set of points. `triangles` arrives without indices.
KELO_API int64_t VCreateTriDelaunay(void* pool, const int32_t* points, int64_t count, VTRILIST* triangles);

#endif
