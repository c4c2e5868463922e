/*
 * Averages, for 128 viewing directions, what 1024 sampled facets mirror: 64 tilts times 16 turns.
 * A facet that counts adds its weight to one sum as it is, and to the other times its Fresnel
 * share.
 */
#include "gl_engines/dideze3d/mirrored_light.h"

#include <cmath>

#include "imagelib/base/saturate.h"

namespace kelo {

// The sum over facets that lie as Trowbridge and Reitz say, and hide each other as Smith says.
MirrorCurve mirroredFromAllSides(float roughness) {
  constexpr int kPlaces = 128, kTilts = 64, kTurns = 16;
  constexpr float kHalfTurn = 3.14159265f;
  const float alpha = roughness * roughness, square = alpha * alpha;
  const auto hidden = [=](float cosine) { return std::sqrt(cosine * cosine * (1 - square) + square); };
  MirrorCurve curve(kPlaces);
  for (int i = 0; i < kPlaces; ++i) {
    // The middle of each step, from 0.5/128 to 127.5/128, so that facing is never 0.
    const float facing = (static_cast<float>(i) + 0.5f) / kPlaces, aside = std::sqrt(1 - facing * facing);
    float glancing = 0, all = 0;
    for (int tilt = 0; tilt < kTilts; ++tilt) {
      const float share = (static_cast<float>(tilt) + 0.5f) / kTilts;
      // Equal shares yield tilts as frequent as the facets are, so their distribution drops out of
      // the weight below. At roughness 1 this is sqrt(1 - share).
      const float up = std::sqrt((1 - share) / (1 + (square - 1) * share)), along = std::sqrt(1 - up * up);
      for (int turn = 0; turn < kTurns; ++turn) {
        const float angle = kHalfTurn * (static_cast<float>(turn) + 0.5f) / kTurns;
        const float toFacet = aside * along * std::cos(angle) + facing * up;
        const float toLight = 2 * toFacet * up - facing;
        if (toFacet <= 0 || toLight <= 0) continue;
        const float seen = 2 * toLight * toFacet / (up * (toLight * hidden(facing) + facing * hidden(toLight)));
        const float away = 1 - toFacet, fresnel = away * away * away * away * away;
        glancing += seen * fresnel;
        all += seen;
      }
    }
    // Skipped samples stay in the divisor, since their light is lost.
    constexpr float kToBytes = 255.0f / (kTilts * kTurns);
    curve[i] = {saturate<uint8_t>(kToBytes * glancing + 0.5f), saturate<uint8_t>(kToBytes * all + 0.5f)};
  }
  return curve;
}

}  // namespace kelo
