#include "imagelib/base/log.h"
#include "imagelib/warp/triangle_warper.h"
#include "kelo/warp.h"

using namespace kelo;

int64_t WarpInTriangle(void* pool, const float* sourceTriangle, const float* destinationTriangle, const VImage* source,
                       VImage* destination) {
  TriangleWarper warper;
  const int64_t result = warper.prepare(pool, *source, *destination);
  if (result != kOk) return imageLog.failure("WarpInTriangle", result);
  return warper.fill(sourceTriangle, destinationTriangle, warper.allRows());
}
