/*
 * Fills one destination triangle from its source triangle: the images go to the warper, the
 * destination corners are brought to whole pixels, and all rows are filled in one call.
 */
#include "imagelib/base/log.h"
#include "imagelib/warp/triangle_warper.h"
#include "kelo/warp.h"

using namespace kelo;

int64_t WarpInTriangle(void* pool, const float* sourceTriangle, const float* destinationTriangle, const VImage* source,
                       VImage* destination) {
  TriangleWarper warper;
  const Status status = warper.prepare(pool, {}, *source, *destination);
  if (!status.ok()) return imageLog.failure("WarpInTriangle", resultOf(status));
  PixelTriangle triangle;
  for (int i = 0; i < 3; ++i)
    triangle[i] = {saturate<int32_t>(destinationTriangle[2 * i] + 0.5f),
                   saturate<int32_t>(destinationTriangle[2 * i + 1] + 0.5f)};
  // Checked after rounding, because fill relies on corners inside the destination.
  if (!liesIn(triangle, *destination)) return kInvalidValue;
  warper.fill(sourceTriangle, triangle, warper.allRows());
  return kOk;
}
