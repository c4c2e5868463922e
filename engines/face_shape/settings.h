// What callers wish for the faces of a frame.
#pragma once

#include <array>

#include "kelo/face_shape.h"

namespace kelo {

inline constexpr float kFullLevel = OFS_MAX_LEVEL;

// How strongly each feature works on a face, up to the full level: 0 is not at all. Those that go both ways have a
// sign.
struct ShapeLevels {
  float faceCut = 0;
  float faceThin = 0;
  float eyeBig = 0;
  float eyeDist = 0;
  float noseThin = 0;
  float noseLong = 0;
  float mouthShape = 0;
  float chinLong = 0;
  float foreHead = 0;
  float noseHigh = 0;
  float bigSmallFace = 0;
  float wholeFaceThin = 0;
  float distortCorrect = 0;
  float shortFace = 0;
  float cheekbones = 0;
  float philtrum = 0;
  float symmetric = 0;
  float smallHead = 0;
  float higherCalva = 0;

  friend bool operator==(const ShapeLevels&, const ShapeLevels&) = default;
  bool any() const { return *this != ShapeLevels(); }
};

struct ShapeSettings {
  struct OneFace {
    ShapeLevels levels;
    int fadeFrames = 20;
    bool straightBackground = false;

    friend bool operator==(const OneFace&, const OneFace&) = default;
  };
  std::array<OneFace, OFS_MAX_FACES> faces;

  friend bool operator==(const ShapeSettings&, const ShapeSettings&) = default;
};

}  // namespace kelo
