// One level of a pyramid: halving with a binomial kernel, doubling, and the detail between a level and the next.
#pragma once

#include <cstdint>

#include "imagelib/base/plane.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// How the sample amid four coarse ones is rounded: their mean at once, or the mean of two rounded means.
enum class Expansion { kOneStep, kTwoSteps };

// Samples [x0, x1) of row y of the halved plane: [1 2 1] x [1 2 1] / 16 around every other sample, edges repeated.
void reduceRow(const ConstPlane& source, int y, int x0, int x1, uint8_t* out);

// Samples [x0, x1) of row y of the doubled plane.
void expandRow(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* out);

// Between a row of samples and the same row of signed detail, in place.
void subtractExpansion(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* row);
void addExpansion(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* row);

// One row of the detail that analyse() makes.
void detailRow(const ConstPlane& source, const Plane& detail, const ConstPlane& coarse, int y, int gain,
               Expansion expansion);

// Fills the coarser plane, of half the size rounded up or down, and the detail, (source - expansion) * gain / 256. The
// detail may replace the source.
void analyse(const ConstPlane& source, const Plane& detail, const Plane& coarse, int gain, Expansion expansion,
             Threads threads = {});

// Gives back the source of an analysis in one step, its detail unchanged by a gain. The output may be the detail.
void synthesise(const ConstPlane& detail, const ConstPlane& coarse, const Plane& output, Threads threads = {});

}  // namespace kelo
