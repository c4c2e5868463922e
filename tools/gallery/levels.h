// Shows what the face-beauty engine does at several levels.
#pragma once

#include "face_model/standard_face.h"
#include "kelo/face_beauty.h"
#include "testing/portrait.h"

namespace kelo {

// A part of the first face before and with three levels, 25, 50 and 100: what lies around some of its outline's points,
// `zoom` times as wide as they are.
void showLevels(testing::Portrait& portrait, VImage& picture, PointRange points, float zoom,
                FaceBeautyParam (*paramOf)(int level), const AdvancedDespotParam& despot = {});

}  // namespace kelo
