// The points of a face's outline by name, and by number in docs/face_points.png. Left and right are the picture's.
#pragma once

namespace kelo {

struct PointRange {
  int first;
  int end;
};

inline constexpr PointRange kContour = {0, 19};  // from the left temple over the chin to the right one
inline constexpr PointRange kLeftBrow = {19, 29};
inline constexpr PointRange kRightBrow = {29, 39};
inline constexpr PointRange kLeftEye = {39, 51};
inline constexpr PointRange kRightEye = {51, 63};
inline constexpr PointRange kNose = {63, 75};
inline constexpr PointRange kNostrils = {67, 71};  // the nose's lower edge, between its wings
inline constexpr PointRange kOuterLip = {75, 87};
inline constexpr PointRange kInnerLip = {87, 95};  // upper edge from left to right, lower edge back
inline constexpr PointRange kLeftIris = {95, 98};  // left edge, centre, right edge
inline constexpr PointRange kRightIris = {98, 101};
constexpr bool isIris(int point) { return point >= kLeftIris.first && point < kRightIris.end; }

inline constexpr int kChin = 9;
inline constexpr int kLeftPupil = 96;
inline constexpr int kRightPupil = 99;
inline constexpr int kNoseRoot = 101;
inline constexpr int kNoseTip = 102;
// The middles of the lips' edges, from the top down.
inline constexpr int kLipTop = 78;
inline constexpr int kGapTop = 89;
inline constexpr int kGapBottom = 93;
inline constexpr int kLipBottom = 84;

// Points on both halves of a face, the left one first.
inline constexpr int kTemples[] = {0, 18};     // the contour's ends
inline constexpr int kCheekEdges[] = {3, 15};  // where the contour passes the nose
inline constexpr int kJawCorners[] = {4, 14};  // between nose and mouth
inline constexpr int kJawSides[] = {5, 13};    // beside the lower lip
inline constexpr int kOuterBrows[] = {19, 34};
inline constexpr int kInnerBrows[] = {24, 29};
inline constexpr int kBrowTops[] = {21, 32};     // their highest points
inline constexpr int kBrowMiddles[] = {22, 31};  // of their upper edges
inline constexpr int kOuterEyeCorners[] = {39, 57};
inline constexpr int kInnerEyeCorners[] = {45, 51};
inline constexpr int kUpperLids[] = {42, 54};  // their middles
inline constexpr int kLowerLids[] = {48, 60};
inline constexpr int kNoseRootSides[] = {63, 74};  // where the nose's line starts and ends
inline constexpr int kUpperNose[] = {64, 73};
inline constexpr int kLowerNose[] = {65, 72};
inline constexpr int kNoseWings[] = {66, 71};
inline constexpr int kNoseBase[] = {68, 69};  // beside the middle of its lower edge
inline constexpr int kMouthCorners[] = {75, 81};
inline constexpr int kGapCorners[] = {87, 91};  // where the inner edges of the lips meet

// The two outlines that the library knows: the short one ends with the lips.
inline constexpr int kShortOutline = kInnerLip.end;
inline constexpr int kFacePoints = 103;
// Points over the forehead, which may follow the whole outline: 11 along the hairline, 13 over the top of the skull.
inline constexpr PointRange kHeadTop = {kFacePoints, kFacePoints + 24};

constexpr bool isOutline(int points) { return points == kShortOutline || points == kFacePoints; }

// How many of a face's points have names; none in a list of any other length.
constexpr int namedPoints(int points) {
  if (points >= kFacePoints) return kFacePoints;
  return isOutline(points) ? points : 0;
}

}  // namespace kelo
