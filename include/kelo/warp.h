// Warps of single triangles and whole triangle meshes, and the small matrices behind affine maps.
#ifndef KELO_WARP_H
#define KELO_WARP_H

#include "kelo/image.h"

// A triangle is three vertices (x, y); vertex k of the source lands on vertex k of the destination. A mesh is two
// arrays of points (x, y) and triples of indices into both. The memory pool and the task pool, a handle of
// `ozkMultithreadInit`, may be null.
//
// Images are BGR, RGB, BGRA, gray, NV12, NV21, planar YUV 4:4:4 or YV12, both of one format. A pixel whose source lies
// outside the source image keeps its value.

KELO_API int64_t WarpInTriangle(void* pool, const float* sourceTriangle, const float* destinationTriangle,
                                const VImage* source, VImage* destination);

// `removeIdentity` leaves out triangles that don't move between images of one size, `removeFlipped` those that are
// folded over or have no area. With a task pool, source and destination are different images.
KELO_API int64_t WarpInTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                 const int32_t* destinationPoints, int64_t pointCount, const uint32_t* triangles,
                                 int64_t triangleCount, const VImage* source, VImage* destination,
                                 int32_t removeIdentity, int32_t removeFlipped);
KELO_API int64_t WarpInTriSeries_SingleThread(void* pool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                                              int64_t pointCount, const uint32_t* triangles, int64_t triangleCount,
                                              const VImage* source, VImage* destination);
// Source and destination are different images here.
KELO_API int64_t WarpInTriSeries_MultiThreads(void* pool, void* taskPool, const int32_t* sourcePoints,
                                              const int32_t* destinationPoints, int64_t pointCount,
                                              const uint32_t* triangles, int64_t triangleCount, const VImage* source,
                                              VImage* destination);

// These create an image or mask around the destination points and warp into it. `origin` receives the place (x, y) of
// its first pixel; without it, the destination points count from that pixel already. The caller releases the output,
// also after a failure.
KELO_API int64_t CreateWarpedImgByTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                            const int32_t* destinationPoints, int64_t pointCount,
                                            const uint32_t* triangles, int64_t triangleCount, const VImage* source,
                                            uint8_t fill, VImage* output, int32_t* origin);
KELO_API int64_t CreateWarpedMaskByTriSeries(void* pool, void* taskPool, const int32_t* sourcePoints,
                                             const int32_t* destinationPoints, int64_t pointCount,
                                             const uint32_t* triangles, int64_t triangleCount, const VBLK* source,
                                             uint8_t fill, VBLK* output, int32_t* origin);
// Maps the whole mask as the three source points go to the three destination points.
KELO_API int64_t CreateWarpedMaskBy3Pts(void* pool, const int32_t* sourcePoints, const int32_t* destinationPoints,
                                        const VBLK* source, uint8_t fill, VBLK* output, int32_t* origin);

// Adds to the 2 x 3 matrix `transform`, zeroed by the caller, the affine map that takes the source points to the
// destination points. 2 when the source points lie on one line; the matrix is left alone then.
KELO_API int64_t _SetLeftMatrix(const int32_t* sourcePoints, const int32_t* destinationPoints, float* transform);
// Matrices are stored row by row. 2 when there is no inverse; up to order 3 the destination is left alone then.
KELO_API int64_t VMatrixInverse(const float* source, float* destination, int64_t order);
// result (m x p) = a (m x n) * b (n x p)
KELO_API void VMatrixMulti(const float* a, int64_t m, int64_t n, const float* b, int64_t bRows, int64_t p,
                           float* result);

// Each fills pixels x0 to x1, both included, of row y of a destination triangle. For a destination pixel (x, y) the
// coefficients c give the weights of vertex 1, c0 x + c1 y + c2, and of vertex 2, c3 x + c4 y + c5. Pitches are in
// bytes.
KELO_API void _WarpSect_line(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* sourceTriangle,
                             const uint8_t* source, int64_t sourcePitch, uint8_t* destination, int64_t destinationPitch,
                             int64_t sourceWidth, int64_t sourceHeight, int64_t channels);
KELO_API void WarpSect_line_Gray_opt(int64_t y, int64_t x0, int64_t x1, const float* coefficients,
                                     const float* sourceTriangle, const uint8_t* source, int64_t sourcePitch,
                                     uint8_t* destination, int64_t destinationPitch, int64_t sourceWidth,
                                     int64_t sourceHeight, int64_t channels);
KELO_API void WarpSect_line_bgra_opt(int64_t y, int64_t x0, int64_t x1, const float* coefficients,
                                     const float* sourceTriangle, const uint8_t* source, int64_t sourcePitch,
                                     uint8_t* destination, int64_t destinationPitch, int64_t sourceWidth,
                                     int64_t sourceHeight, int64_t channels);
// NV12 and NV21. The fast form leaves the chroma of long even rows to the odd row below.
KELO_API void _WarpSect_line_nv21(int64_t y, int64_t x0, int64_t x1, const float* coefficients,
                                  const float* sourceTriangle, const VImage* source, VImage* destination,
                                  int64_t pairBytes);
KELO_API void WarpSect_line_nv21_opt(int64_t y, int64_t x0, int64_t x1, const float* coefficients,
                                     const float* sourceTriangle, const VImage* source, VImage* destination,
                                     int64_t pairBytes);

#endif
