// Features that make the head, the face or what is in it smaller.
#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

// From 1 to 1.3: how broad the nose is for its face.
float breadthOfNose(const UprightFace& face) {
  const auto widthOf = [&](int left, int right) { return std::abs(face[right].x - face[left].x); };
  float nose = 0, cheeks = 0;
  for (int i = kUpperNose[0]; i <= kNostrils.first; ++i) nose += widthOf(i, acrossNose(i)) / 4;
  for (int i = kTemples[0] + 1; i <= kCheekEdges[0]; ++i) cheeks += widthOf(i, opposite(i));
  // A nose of 40 between cheeks of 200 gives 5 * 40 / 200 = 1, and the middle of the rise, 1.26,
  // is reached at 50.4. The lower bound on the cheeks keeps the division defined when their points
  // coincide.
  return std::clamp(0.8f + rising(5 * nose / std::max(cheeks / 3, 1e-3f), 1.26, 10), 1.0f, 1.3f);
}

// By how much the parts of a face shrink.
struct PartShares {
  // Shares of the way to the face's centre. The one for the eyes holds for the brows too; nose
  // counts sideways and noseHeight up and down.
  float eyes, nose, noseHeight, mouth;
};

// Brows and eyes keep their size and come closer to the face's middle.
void shrinkParts(const UprightFace& face, const PartShares& shares, float breadth, ShapePoints& moved) {
  const PointF centre = face.middle(kInsideRings);
  const PointF eyes = {shares.eyes, 0.8f * shares.eyes};
  pull(face, {kLeftBrow.first, kRightBrow.end}, centre, eyes, moved);
  for (const PointRange& eye : {kLeftEye, kRightEye}) pullWhole(face, eye, centre, eyes, moved);

  const float size = 0.6f + 0.4f * rising(face.shareOfFrame, 0.07, 100);  // less in small faces
  // A breadth of 1.1 becomes 1.165 here, so across is 1.36 times size and upright 1.21 times. From
  // a breadth of about 1.18 on the limit of 1.3 holds, and across stays at 1.69 times size.
  const float broader = std::min(static_cast<float>(std::pow(double{breadth}, 1.6)), 1.3f);
  const float across = size * broader * broader, upright = size * breadth * breadth;
  pull(face, kNose, centre, {shares.nose * across, shares.noseHeight * across}, moved);
  pull(face, kMouth, centre, {0.9f * shares.mouth * across, 0.6f * shares.mouth * upright}, moved);
}

}  // namespace

void shrinkHead(const UprightFace& face, float strength, ShapePoints& moved) {
  // At strength 1 the points of kInsideRings go 10 % of their way to the head's centre, and those
  // of kInnerRing 5 %.
  const float share = 0.1f * strength;
  pull(face, kInsideRings, face.headCentre, {share, share}, moved);
  pull(face, kInnerRing, face.headCentre, {share / 2, share / 2}, moved);
}

// Contour, forehead and the parts inside all go towards the middle of kInsideRings, each with
// shares of its own. The contour's shares blend from temple to jaw, so that neighbouring points
// move by similar amounts.
void shrinkFace(const UprightFace& face, float strength, ShapePoints& moved) {
  // From the side, a face is narrow already.
  const bool isVideo = face.frame.isVideo;
  // With aside at 4, a photo gets a quarter of the shares and a video half of them.
  const float aside = face.turn.aside(), narrowness = isVideo ? std::sqrt(aside) : aside;
  const float temple = 0.05f * strength / narrowness, jaw = 0.095f * strength / narrowness;

  const auto squareAt = [&](int contourPoint) {
    const float width = face[opposite(contourPoint)].x - face[contourPoint].x;
    return width * width + 1e-3f;
  };
  const float cheeks = squareAt(1) + squareAt(2);
  const float noseBase = face[kNoseBase[0]].y;
  const float toNose = std::abs(face[kChin].y - noseBase), toBrows = std::abs(noseBase - face[kBrowTops[0]].y);
  // Two squared widths are compared with one, so 3.2 lets the cheeks be about 1.26 times as wide
  // as the jaw: 2 * 1.26 * 1.26 is about 3.2.
  const bool isUsual = !isVideo && aside <= 1.6f && cheeks < 3.2f * squareAt(kJawSides[0]) &&
                       std::max(toNose, toBrows) <= 1.6f * std::min(toNose, toBrows);
  // The jaw is first to get thinner, and most where it is broad.
  const float first = 1 - rising(strength * kFullLevel, 50, 0.2), later = 1 - first;
  // Takes from the upper points what it gives to the lower ones. With first at 1 it is 0.5: the
  // top entry is halved and the last one becomes 1.5 * jaw.
  const float ofUsual = isUsual ? first / 2 : 0;
  const float broad = 1 / std::clamp((3.4f - cheeks / (squareAt(7) + squareAt(6))) * 1.2f + 1, 0.8f, 1.0f);
  const float shares[] = {(1 - ofUsual) * (jaw + temple) / 2,
                          later * (2 * jaw + temple) / 3 + (first - ofUsual) * (3 * jaw + temple) / 3,
                          later * (3 * jaw + temple) / 4 + (first - ofUsual) * (3 * jaw + temple) / 3,
                          (1 + ofUsual) * (2 * jaw + temple) / 3,
                          (1 + ofUsual) * (later + first * broad) * jaw,
                          (1 + ofUsual) * (later + first * broad) * jaw,
                          (1 + ofUsual) * jaw};
  const PointF centre = face.middle(kInsideRings);
  for (int i = kContour.first; i < kContour.end; ++i) {
    // Points further than 6 from a temple use the last entry, so the table needs exactly these
    // seven. The chin comes up by only 0.8 of its share.
    const float share = shares[std::min(fromTemple(i), 6)];
    pull(face, {i, i + 1}, centre, {share, i == kChin ? 0.8f * share : share}, moved);
  }
  // The forehead, from a temple to its middle.
  static constexpr PointF kForeheadShares[] = {{1, 0.75f},   {1, 0.75f},   {1, 0.75f}, {0.75f, 0.6f},
                                               {0.5f, 0.5f}, {0.5f, 0.5f}, {1, 0.8f},  {1, 0.8f}};
  // Counting from the nearer end gives both halves the same entries; eight of them are enough for
  // up to 16 points.
  for (int i = kForehead.first; i < kForehead.end; ++i)
    pull(face, {i, i + 1}, centre, kForeheadShares[std::min(i - kForehead.first, kForehead.end - 1 - i)] * temple,
         moved);

  const float inside = strength / (isVideo ? 1 : aside), nose = (isVideo ? 0.05f : 0.025f) * inside;
  // A breadth of 1 leaves the shares of nose and mouth to the face's size alone.
  shrinkParts(face, {.eyes = 0.045f * inside, .nose = nose, .noseHeight = 0.75f * nose, .mouth = 0.095f * inside},
              isVideo || aside >= 2 ? 1 : breadthOfNose(face), moved);
}

// Uses shrinkParts like shrinkFace, but leaves contour and forehead alone and moves less: at
// strength 1 in a video the nose's share is 0.03 * 1.2 = 0.036 instead of 0.05.
void shrinkFeatures(const UprightFace& face, float strength, ShapePoints& moved) {
  const bool isVideo = face.frame.isVideo;
  const float share = isVideo ? 1.2f * strength : strength / face.turn.aside();
  const float nose = (isVideo ? 0.03f : 0.02f) * share;
  shrinkParts(face, {.eyes = 0.015f * share, .nose = nose, .noseHeight = 0.6f * nose, .mouth = 0.025f * share},
              face.turn.aside() >= 2 ? 1 : breadthOfNose(face), moved);
}

}  // namespace kelo
