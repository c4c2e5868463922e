/*
 * Counts the luma under the mask pixel by pixel; the mask sets the bounds, so luma must be at
 * least as large.
 */
#include "engines/face_beauty/common/masked_luma.h"

namespace kelo {

Histogram lumaUnder(ConstPlane mask, ConstPlane luma) {
  Histogram histogram;
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x)
      if (mask.row(y)[x]) histogram.add(luma.row(y)[x]);
  return histogram;
}

}  // namespace kelo
