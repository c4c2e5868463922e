// Shows what an ability does at several levels, in four tiles that fill the picture.
#pragma once

#include <functional>

#include "face_model/standard_face.h"
#include "kelo/face_beauty.h"
#include "testing/portrait.h"

namespace kelo {

// Around some of the first face's points, `zoom` times as wide as they are: in the shape of the picture, and inside of
// it.
VRECT rectAround(const VOUTLINES& outlines, PointRange points, float zoom, const VImage& picture);

inline constexpr int kTiles = 4;
inline constexpr int kTileLevels[kTiles] = {0, 25, 50, 100};

// Fills a tile with a part of another picture. The places are counted in rows of two.
void showTile(const VImage& shown, const VRECT& rect, int place, const VImage& picture);

// Fills all tiles with the surroundings of some of the first face's points: the first one as they are, the others after
// paint(tile, picture) has changed the picture.
void showPainted(testing::Portrait& portrait, VImage& picture, PointRange points, float zoom,
                 const std::function<void(int tile, VImage& painted)>& paint);

// What the face-beauty engine does to a part of the first face at these levels: what lies around some of its outline's
// points, `zoom` times as wide as they are.
void showLevels(testing::Portrait& portrait, VImage& picture, PointRange points, float zoom,
                FaceBeautyParam (*paramOf)(int level), const AdvancedDespotParam& despot = {});

}  // namespace kelo
