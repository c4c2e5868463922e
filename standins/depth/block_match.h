// How far things lie apart in the two pictures of a rectified pair.
#pragma once

#include "standins/depth/maps.h"

namespace kelo::standins {

struct Disparities {
  Map pixels;      // a point at x in the master is at x - pixels in the slave
  Map confidence;  // 255 where both pictures agree, else 0; there the background beside it goes on
};

// Both maps have one size; disparities from `least` to `most`.
Disparities matchBlocks(const Map& master, const Map& slave, int least, int most);

// As the phone's libraries give them: `most` pixels are the largest disparity.
Map inPhoneUnits(Map pixels, int least, int most);

}  // namespace kelo::standins
