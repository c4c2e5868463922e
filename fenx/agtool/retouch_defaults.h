// How a face is retouched when nothing else is asked for, by its size.
#pragma once

#include <array>
#include <cstdint>

#include "kelo/fenx.h"

namespace kelo {

// Minimum, medium, maximum and super: the smallest faces of each, by the side of a square or by one side alone.
struct FaceTier {
  int32_t minSize;
  int32_t minWid;
  int32_t minHei;
};
inline constexpr int kFaceTiers = 4;
using FaceTierTable = std::array<FaceTier, kFaceTiers>;
inline constexpr FaceTierTable kDefaultFaceTiers = {
    {{130, 128, 160}, {700, 400, 550}, {790, 655, 930}, {2500, 1800, 2800}}};

// The largest tier that a face reaches; -1: none. The roll is in degrees.
int faceTier(int64_t width, int64_t height, int32_t roll, const FaceTierTable& tiers);

KeloFenxGtrParam retouchDefaults(int tier);

}  // namespace kelo
