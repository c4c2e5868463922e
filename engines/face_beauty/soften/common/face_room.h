#pragma once

#include <cmath>

#include "imagelib/base/face.h"

namespace kelo {

// How far hair and neck reach beyond a face's box, in its pixels: most along the face's own height.
struct FaceRoom {
  int aside, above;

  FaceRoom(const Face& face, const VRECT& box) {
    const float turn = std::abs(std::remainder(face.pose[0], 180.0f)) / 90;
    const float lying = turn > 0 ? turn : 0;  // also for an angle that is no number
    const auto room = [](float share, int size) {
      return static_cast<int>((std::sqrt(share) * 0.4f + 0.05f) * static_cast<float>(size));
    };
    aside = room(lying, widthOf(box));
    above = room(1 - lying, heightOf(box));
  }
};

}  // namespace kelo
