// Features that give the face another outline.
#include "engines/face_shape/features/feature.h"

namespace kelo {

void cutJaw(const UprightFace& face, float strength, ShapePoints& moved) {
  // Half the face's width at each point, counted from the temple to the chin, of a jaw that runs to a point.
  static constexpr std::initializer_list<PointF> kPointedJaw = {{0, 1},        {1.5f, 0.93f}, {3, 0.82f},
                                                                {4.5f, 0.64f}, {6.5f, 0.35f}, {9, 0}};
  const PointF chin = face[kChin];
  const float lip = face[84].y;
  for (int i = kContour.first; i < kContour.end; ++i) {
    const PointF temple = face[i < kChin ? kContour.first : kContour.end - 1];
    const float target = chin.x + (temple.x - chin.x) * along(kPointedJaw, fromTemple(i));
    // A jaw that is narrower already stays.
    const float inward = i < kChin ? std::max(target - face[i].x, 0.0f) : std::min(target - face[i].x, 0.0f);
    moved[i].x = face[i].x + 0.8f * strength * face.breadthAt(i) * inward;
  }
  moved[kChin].y = chin.y - 0.1f * strength * (chin.y - lip);
  // The rest of the lower face follows.
  enlargeMouth(face, -0.25f * strength, moved);
  thinNose(face, 0.2f * strength, moved);
}

void thinFace(const UprightFace& face, float strength, ShapePoints& moved) {
  const float chin = face[kChin].x;
  const auto narrow = [&](PointRange range, float share) {
    for (int i = range.first; i < range.end; ++i) moved[i].x = face[i].x + (chin - face[i].x) * share * strength;
  };
  for (int i = kContour.first; i < kContour.end; ++i)
    narrow({i, i + 1}, along({{0, 0}, {4, 0.17f}}, fromTemple(i)) * face.breadthAt(i));
  narrow({kOuterLip.first, kInnerLip.end}, 0.08f);
  thinNose(face, 0.2f * strength, moved);
  spreadEyes(face, -0.25f * strength, moved);
}

void shortenFace(const UprightFace& face, float strength, ShapePoints& moved) {
  const float cheeks = face.middle(2, 16).y;
  for (int i = 2; i <= 16; ++i) moved[i].y = face[i].y - 0.14f * strength * std::max(face[i].y - cheeks, 0.0f);
  for (int i = kOuterLip.first; i < kInnerLip.end; ++i)
    moved[i].y = face[i].y - 0.11f * strength * (face[i].y - cheeks);
  const float noseRoot = face.middle(64, 73).y;
  for (int i = 65; i <= 72; ++i) moved[i].y = face[i].y - 0.11f * strength * (face[i].y - noseRoot);
}

void lengthenChin(const UprightFace& face, float strength, ShapePoints& moved) {
  const float jaw = face.middle(4, 14).y;
  const float height = std::max(face[kChin].y - jaw, 1.0f);
  for (int i = 5; i <= 13; ++i) {
    // Most at the tip, so that the jaw stays round.
    const float below = std::max(face[i].y - jaw, 0.0f) / height;
    moved[i].y = face[i].y + 0.2f * strength * below * below * height;
  }
}

void thinCheekbones(const UprightFace& face, float strength, ShapePoints& moved) {
  for (int i = kContour.first; i < kContour.end; ++i) {
    const float middle = face.middle(i, kContour.end - 1 - i).x;
    const float share = along({{0, 0.04f}, {2, 0.1f}, {4, 0.075f}, {7, 0}}, fromTemple(i)) * face.breadthAt(i);
    moved[i].x = face[i].x + (middle - face[i].x) * share * strength;
  }
}

void raiseForehead(const UprightFace& face, float strength, ShapePoints& moved) {
  const float temples = face.middle(kForehead.first, kForehead.end - 1).y;
  for (int i = kForehead.first; i < kForehead.end; ++i)
    moved[i].y = face[i].y - 0.25f * strength * std::max(temples - face[i].y, 0.0f);
}

}  // namespace kelo
