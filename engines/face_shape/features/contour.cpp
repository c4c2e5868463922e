// Features that give the face another outline.
#include <cmath>
#include <numbers>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

// How much the half of a photo's face that is turned away resists being thinned.
float resistanceAt(const UprightFace& face, int contourPoint) {
  const float aside = face.turn.aside();
  // The comparisons are strict, so the chin itself belongs to neither half and always gets 1.
  const bool isTurnedAway = face.turn.cheeks > 1 ? contourPoint > kChin : contourPoint < kChin;
  if (!isTurnedAway || aside >= 2 || face.frame.isVideo) return 1;
  // The caller divides by this: an aside of 1.5 gives about 3.2, so such a point moves less than a
  // third as far.
  return ((5.34f * aside - 25.1f) * aside + 41.9f) * aside - 21.2f;
}

// A cheek that bends sharply below the eye keeps more of its width.
float softnessOf(const UprightFace& face, std::array<int, 4> cheek) {
  const auto way = [&](int from, int to) { return face[cheek[to]] - face[cheek[from]]; };
  const PointF above = way(0, 1), below = way(2, 3);
  if (face.turn.aside() >= 1.6f || std::abs(way(1, 2).x) <= 1.5f * std::abs(above.x)) return 1;
  // Cross and dot product of the two steps give the signed angle between them. Only its size
  // counts below, so both cheeks can use the same code with mirrored points.
  const double sine = above.x * below.y - above.y * below.x, cosine = above.x * below.x + above.y * below.y;
  const double bend = std::atan2(sine, cosine);
  return 1 - 0.2f * rising(std::abs(bend) * 180 / std::numbers::pi, 9, 5);
}

}  // namespace

void thinFace(const UprightFace& face, float strength, ShapePoints& moved) {
  float width = 0;
  for (int i = 0; i < kChin; ++i) width += std::abs(face[i].x - face[opposite(i)].x) / kChin;
  // The lower bound keeps the division below from failing when brows and chin lie at one height.
  const float height = std::max(std::abs(face.between(kBrowTops).y - face[kChin].y), 1e-3f);
  // At full strength a ratio of 0.7 already reaches the limit of 1, so still wider faces get no
  // more.
  const float ofWidth = std::min((width / height + 0.3f) * strength, 1.0f);  // wide faces get thinner

  const float chin = face[kChin].x;
  const auto narrow = [&](PointRange range, float share) {
    // Reads the face as it was and overwrites x, so whatever an earlier step wrote there is lost;
    // y stays untouched.
    for (int i = range.first; i < range.end; ++i) moved[i].x = face[i].x + (chin - face[i].x) * share;
  };
  const float whole = ofWidth * face.inVideo(1.1f);
  // Goes point by point because the resistance differs along the contour.
  for (int i = kContour.first; i < kContour.end; ++i)
    narrow({i, i + 1}, whole * (fromTemple(i) == 0 ? 0.0625f : 0.065f) / resistanceAt(face, i));
  narrow({kLeftBrow.first, kRightBrow.end}, 0.041f * whole);
  narrow(kMouth, 0.051f * strength * face.inVideo(1.1f));
  thinNose(face, 0.2f * ofWidth, moved);
  // The negative strength draws the eyes towards the nose to suit the narrower face. It is built
  // on ofWidth, not whole, since spreadEyes applies a video factor of its own.
  spreadEyes(face, -0.29f * ofWidth, moved);
}

void shortenFace(const UprightFace& face, float strength, ShapePoints& moved) {
  const float more = strength * face.inVideo(1.2f);
  const float cheeks = face.middle(2, 16).y, upperNose = face.between(kUpperNose).y;
  const auto lift = [&](int first, int last, float from, float share) {
    // The distance has no sign, so points on either side of the reference height go up. A contour
    // point 100 below the cheeks rises by 7 in a photo at full strength.
    for (int i = first; i <= last; ++i) moved[i].y = face[i].y - share * more * std::abs(face[i].y - from);
  };
  lift(2, 16, cheeks, 0.07f);
  lift(kMouth.first, kMouth.end - 1, cheeks, 0.06f);
  lift(kLowerNose[0], kLowerNose[1], upperNose, 0.06f);
  // Widens the lower contour slightly about the chin, whose own x stays.
  for (int i = 2; i <= 16; ++i) moved[i].x = face[i].x + 0.01f * more * (face[i].x - face[kChin].x);
}

void lengthenChin(const UprightFace& face, float strength, ShapePoints& moved) {
  const float share = (strength > 0 ? 0.11f : 0.132f) * strength * face.inVideo(1.1f);
  const float jaw = face.between(kJawCorners).y;
  // The chin and two points on each side move down by their distance from the jaw corners and
  // close in on the chin's x. A negative strength reverses both.
  for (int i = kChin - 2; i <= kChin + 2; ++i)
    moved[i] = face[i] + PointF{0.4f * (face[kChin].x - face[i].x), std::abs(face[i].y - jaw)} * share;
}

void thinCheekbones(const UprightFace& face, float strength, ShapePoints& moved) {
  // What is turned away moves less: the bones a little, the temple more.
  const float front = 1 / face.turn.aside();
  const float awayBones = rising(front, 0.2, 30), awayTemple = awayBones * rising(front, 0.5, 20);
  const bool isLeftAway = face.turn.cheeks < 1;
  const float full = 0.07f * strength * face.inVideo(1.2f);
  const float turned = face.turn.aside() > 1.6f ? 1 - 0.3f * rising(face.turn.aside(), 2, 10) : 1;
  // The lower value serves both cheeks, so that one sharp bend softens the two sides alike.
  const float soft = std::min(softnessOf(face, {0, 1, 2, 3}), softnessOf(face, {18, 17, 16, 15}));

  // From the temple downwards, x and y apart. The topmost pair only moves sideways.
  const PointF shares[] = {{turned / 2.5f, 0}, {1 / 1.5f, 0.1f}, {soft / 1.5f, 1 / 7.0f}, {soft / 4, 1 / 15.0f}};
  for (int i = 0; i < 4; ++i) {
    const PointF share = shares[i] * full;
    const PointF target = {face.middle(i, opposite(i)).x, face.chin().y};
    pull(face, {i, i + 1}, target, share * (isLeftAway ? awayBones : 1), moved);
    pull(face, {opposite(i), opposite(i) + 1}, target, share * (isLeftAway ? 1 : awayBones), moved);
  }
  const float middle = face.middle(kForehead.first, kForehead.end - 1).x;
  for (int i = 0; i < 2; ++i) {
    const float share = full * (i == 0 ? 0.25f : 0.1f);
    const int left = kForehead.first + i, right = kForehead.end - 1 - i;
    // Adds to what moved already holds, unlike thinFace, which overwrites it.
    moved[left].x += (middle - face[left].x) * share * (isLeftAway ? awayTemple : 1);
    moved[right].x += (middle - face[right].x) * share * (isLeftAway ? 1 : awayTemple);
  }
}

void raiseForehead(const UprightFace& face, float strength, ShapePoints& moved) {
  const int first = kForehead.first + 1, last = kForehead.end - 2;
  const float height = std::abs(face[kForeheadTop].y - face.middle(first, last).y);
  const float share = 0.2f * strength * (strength > 0 ? face.inVideo(1.2f) : 1);
  // One shift for all these points keeps the curve of the hairline; the outermost point at each
  // end stays. With a height of 50, full strength raises them by 10 in a photo and 12 in a video.
  shift(face, {first, last + 1}, {0, -share * height}, moved);
}

}  // namespace kelo
