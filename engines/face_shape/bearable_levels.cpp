/*
 * Weakens the wished levels of one face by how far it is turned or nodding, how near it lies to
 * the frame's edge and how believable its outline is. bearableLevels works on a copy and narrows
 * it step by step: videos leave after the fades for turning, photos with a straight background
 * after a check of the head's certainty, and other photos go on through dropDoubtful. The factors
 * multiply up, so a level that reached 0 stays there.
 */
#include "engines/face_shape/bearable_levels.h"

#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/frame_bounds.h"
#include "engines/face_shape/outline.h"
#include "face_model/face_outline.h"
#include "face_model/face_turn.h"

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

// How sure it is that a head is one and lies where its outline says.
float certaintyOf(const Face& face) {
  // The weights add up to 1: 0.3 for each of two, 0.1 for each of four. With full confidence
  // everywhere the result is about 0.95, and at a sum of 0.7 it is one half.
  float sum = 0.3f * (face.confidence(kWholeFace) + face.confidence(kContourPart));
  for (const int part : {kLeftEyePart, kRightEyePart, kNosePart, kLipsPart}) sum += 0.1f * face.confidence(part);
  return rising(sum, 0.7, 10);
}

void dropDoubtful(ShapeLevels& levels, const Face& face) {
  using L = ShapeLevels;
  const OutlinePoints outline = face.outline();
  if (framesItsFeatures(outline)) {
    levels.smallHead *= certaintyOf(face);
  } else {
    for (const ShapeFeature& feature : shapeFeatures()) levels.*feature.level *= 0.5f;
  }
  // Symmetry compares both sides, so one doubtful part is enough to switch it off.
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

ShapeLevels bearableLevels(const ShapedFace& shaped, const ShapeFrame& frame, bool amongOthers) {
  using L = ShapeLevels;
  ShapeLevels levels = shaped.levels;
  const OutlinePoints outline = shaped.face.outline();
  const FaceTurn turn(outlineOf(shaped.face));
  const float aside = turn.aside(), thirds = turn.thirds;
  const float loss = frame.isVideo || frame.straightBackground ? 0.2f : 0.4f;
  // Falls from 1 towards 1 - loss and is halfway at middle: with a loss of 0.4, a thirds of 1.9
  // leaves 0.8.
  const auto left = [&](float turned, float middle, float steepness) {
    return 1 - loss * rising(turned, middle, steepness);
  };
  const float byNod = left(thirds, 1.9f, 4.5f), byTurn = left(aside, 4, 0.4f);
  // A video gets a tenth back, capped at 1 so that no level grows.
  const float share = frame.isVideo ? std::min(1.1f * std::min(byTurn, byNod), 1.0f) : std::min(byTurn, byNod);
  scale(levels,
        {&L::faceCut, &L::faceThin, &L::wholeFaceThin, &L::distortCorrect, &L::bigSmallFace, &L::shortFace,
         &L::chinLong, &L::foreHead, &L::noseLong},
        share);
  if (frame.isVideo) {
    levels.noseThin *= share;
    levels.bigSmallFace = levels.symmetric = 0;
    return levels;
  }

  scale(levels, {&L::mouthShape, &L::philtrum}, share);
  scale(levels, {&L::eyeBig, &L::eyeDist}, std::min(left(aside, 3, 0.4f), byNod));
  // A nose seen from the side shows its other half.
  if (frame.straightBackground)
    levels.noseThin *= std::min(1.1f - 0.7f * rising(aside, 2, 2.5), 1 - 0.4f * rising(thirds, 2, 2.5));

  // Both sides can only be compared when the frame shows them. Without a fade, faces would hop there in a preview.
  const VRECT box = boxOf(outline);
  const PointF low = placeOf({box.left, box.top}), high = placeOf({box.right, box.bottom});
  const FrameBounds bounds(frame.width, frame.height);
  const float room = std::min(bounds.roomAt(low), bounds.roomAt(high)) - 1;
  // Full from a margin of a twentieth of the box's height: at a height of 400, a room of 10 gives
  // 20 * 10 / 400 = 0.5, and a room of 0 or less gives 0.
  levels.symmetric *= std::clamp(20 * room / std::max(high.y - low.y, 1.0f), 0.0f, 1.0f);
  if (frame.straightBackground) {
    levels.smallHead *= certaintyOf(shaped.face);
    return levels;
  }

  dropDoubtful(levels, shaped.face);
  // Only what exceeds 50 is halved: 100 becomes 75, while 40 stays, as min(40, 45).
  if (amongOthers)
    for (const Level level : {&L::faceThin, &L::wholeFaceThin})
      levels.*level = std::min(levels.*level, (levels.*level + 50) / 2);
  return levels;
}

}  // namespace kelo
