// Shows what the face-beauty engine does at several levels.
#pragma once

#include "face_model/standard_face.h"
#include "kelo/face_beauty.h"
#include "testing/portrait.h"

namespace kelo {

// Around some of the first face's points, `zoom` times as wide as they are: in the shape of the picture, and inside of
// it.
VRECT rectAround(const VOUTLINES& outlines, PointRange points, float zoom, const VImage& picture);

// A part of the first face before and with three levels, 25, 50 and 100: what lies around some of its outline's points,
// `zoom` times as wide as they are.
void showLevels(testing::Portrait& portrait, VImage& picture, PointRange points, float zoom,
                FaceBeautyParam (*paramOf)(int level), const AdvancedDespotParam& despot = {});

}  // namespace kelo
