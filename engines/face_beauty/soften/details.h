// What the soften changes in a level's own detail, on the main processor.
#pragma once

#include "engines/face_beauty/soften/band_pyramid.h"

namespace kelo {

void sharpen(const SoftenFrame& frame, int strength, const DetailLevel& luma);
// Dark details fade, bright ones stay.
void fadeBlackHeads(const VBLK& mask, int percent, const DetailLevel& luma);
// Where the luma is flat.
Status addTexture(const SoftenFrame& frame, int level, const DetailLevel& luma);

}  // namespace kelo
