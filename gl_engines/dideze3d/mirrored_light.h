// What a rough layer mirrors when light comes from all sides.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace kelo {

// For places that the viewer sees from the side (the first) to ahead (the last), two values from 0 to 255: what a layer
// without any colour mirrors because he looks along it, and what a white one mirrors.
using MirrorCurve = std::vector<std::array<uint8_t, 2>>;

// The roughness is above 0, and at most 1.
MirrorCurve mirroredFromAllSides(float roughness);

}  // namespace kelo
