#pragma once

#include "kelo/face_beauty.h"
#include "testing/portrait.h"

namespace kelo {

// Retouches the picture, which shows the portrait, with the face-beauty engine.
void retouch(testing::Portrait& portrait, const FaceBeautyParam& param, VImage& picture);

}  // namespace kelo
