// How the light falls on a face, and so how much more light and shadow suits it.
#pragma once

#include "imagelib/base/face.h"

namespace kelo {

// Shares from 0 to 1.
struct LightOnFace {
  float clearness = 1;  // of the view: a veiled face has no deep shadows to begin with
  float shadow = 1;     // less where one side lies in the shade
  float highlight = 1;  // less where the nose shines already
};

// `clearness` is that of the whole photo.
LightOnFace lightOnFace(const VImage& image, ConstPlane skin, const Face& face, float clearness);

}  // namespace kelo
