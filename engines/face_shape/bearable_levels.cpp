#include "engines/face_shape/bearable_levels.h"

#include "engines/face_shape/features/feature.h"
#include "face_model/face_outline.h"

namespace kelo {
namespace {

using Level = float ShapeLevels::*;

void scale(ShapeLevels& levels, std::initializer_list<Level> which, float share) {
  for (const Level level : which) levels.*level *= share;
}

// Closed lines through landmarks, inside of which parts of a real face lie.
constexpr int kAroundLeftEye[] = {0, 1, 2, 3, 64, 63, 24, 23, 22, 21, 20, 19};
constexpr int kAroundRightEye[] = {18, 17, 16, 73, 74, 29, 30, 31, 32, 33, 34};
constexpr int kAroundNose[] = {0,  1,  2,  3,  4,  5,  75, 76, 77, 78, 79, 80, 81, 13, 14, 15, 16, 17,
                               18, 57, 58, 59, 60, 61, 62, 51, 38, 25, 45, 46, 47, 48, 49, 50, 39};
constexpr int kAroundMouth[] = {4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 70, 69, 68, 67};

void dropDoubtful(ShapeLevels& levels, OutlinePoints outline) {
  using L = ShapeLevels;
  if (!framesItsFeatures(outline)) {
    for (const ShapeFeature& feature : shapeFeatures()) levels.*feature.level *= 0.5f;
  }
  if (!isFramed(outline, kAroundLeftEye, kLeftEye) || !isFramed(outline, kAroundRightEye, kRightEye))
    scale(levels, {&L::eyeBig, &L::eyeDist, &L::symmetric}, 0);
  if (!isFramed(outline, kAroundNose, kNose)) {
    scale(levels, {&L::noseThin, &L::noseLong, &L::symmetric}, 0);
    scale(levels, {&L::noseHigh}, 0.5f);
  }
  if (!isFramed(outline, kAroundMouth, {kOuterLip.first, kInnerLip.end})) {
    scale(levels, {&L::mouthShape, &L::symmetric}, 0);
    scale(levels, {&L::noseLong, &L::philtrum}, 0.5f);
  }
}

}  // namespace

ShapeLevels bearableLevels(const ShapedFace& shaped, const FaceTurn& turn, const ShapeFrame& frame) {
  using L = ShapeLevels;
  ShapeLevels levels = shaped.levels;
  const OutlinePoints outline = shaped.face.outline();
  const float aside = turn.aside(), thirds = turn.thirds;
  const float loss = frame.isVideo || frame.straightBackground ? 0.2f : 0.4f;
  const float byNod = 1 - loss * along({{1.2f, 0.04f}, {1.9f, 0.5f}, {2.6f, 0.96f}}, thirds);
  const float byTurn = 1 - loss * along({{1, 0.23f}, {4, 0.5f}, {9, 0.9f}}, aside);
  scale(levels,
        {&L::faceCut, &L::faceThin, &L::wholeFaceThin, &L::distortCorrect, &L::bigSmallFace, &L::shortFace,
         &L::chinLong, &L::foreHead, &L::noseLong, &L::mouthShape, &L::philtrum, &L::eyeBig, &L::eyeDist},
        std::min(byTurn, byNod));
  // A nose seen from the side shows its other half.
  levels.noseThin *=
      std::min(along({{1.3f, 1}, {2, 0.75f}, {3, 0.45f}}, aside), along({{1, 1}, {2, 0.8f}, {3.2f, 0.6f}}, thirds));
  if (frame.isVideo) {
    levels.bigSmallFace = levels.symmetric = 0;
    return levels;
  }

  if (frame.straightBackground) {
    // The eyes of a small face have few of the grid's nodes, which lose a part of their growth.
    const float size = length(placeOf(outline[kChin]) - placeOf(outline[kNoseRoot]));
    levels.eyeBig *= along({{0.085f, 2}, {0.14f, 1.4f}, {0.21f, 1.2f}, {0.34f, 1}},
                           size / static_cast<float>(std::max(frame.width, frame.height)));
  }

  // Both sides can only be compared from the front, and when the frame shows them.
  const VRECT box = boxOf(outline);
  const bool isWhole = box.left > 1 && box.top > 1 && box.right < frame.width - 2 && box.bottom < frame.height - 2;
  levels.bigSmallFace *= isWhole ? along({{1.3f, 1}, {1.8f, 0.2f}, {2.2f, 0}}, aside) : 0;
  levels.symmetric *= isWhole ? along({{1.1f, 1}, {1.5f, 0}}, aside) : 0;
  const float certainty = along({{0.4f, 0}, {0.7f, 0.5f}, {0.9f, 1}}, shaped.face.confidence());
  scale(levels, {&L::symmetric, &L::smallHead}, certainty);
  if (!frame.straightBackground) dropDoubtful(levels, outline);
  return levels;
}

}  // namespace kelo
