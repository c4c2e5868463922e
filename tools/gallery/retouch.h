#pragma once

#include <memory>

#include "kelo/face_beauty.h"
#include "testing/portrait.h"

namespace kelo {

using OwnedBeautyEngine = std::unique_ptr<FaceBeautyEngine, decltype(&OZKFB_ReleaseEngine)>;

// The face-beauty engine, which has seen the portrait's faces and only lacks its settings.
OwnedBeautyEngine beautyEngineFor(testing::Portrait& portrait);
// Retouches the picture, which shows the portrait.
void retouch(testing::Portrait& portrait, const FaceBeautyParam& param, VImage& picture);

}  // namespace kelo
