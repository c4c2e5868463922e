// Levels as callers wish them, but for eyes that are closed or turned away.
#include <algorithm>

#include "engines/face_makeup/levels/levels.h"
#include "imagelib/base/point.h"

namespace kelo {
namespace {

float distance(const Face& face, int a, int b) {
  const OutlinePoint from = face.points[a], to = face.points[b];
  return length({static_cast<float>(to.x - from.x), static_cast<float>(to.y - from.y)});
}

void limit(MakeupParam& levels, bool isEyeClosed) {
  using P = MakeupParam;
  for (const auto level : {&P::iEyebrow, &P::iEyeline, &P::iEyelash, &P::iEyeshadow, &P::iEyelight, &P::iIris,
                           &P::iBlush, &P::iLip, &P::iFaceshadow, &P::iBling, &P::iLightFaceWhole3D, &P::iLightLip3D,
                           &P::iWarp3D, &P::iEyelash3D, &P::iEyeBrighten})
    levels.*level = std::clamp(levels.*level, 0, 100);
  // A closed eye loses its lashes, catch light, iris and brightening, while the other levels stay
  // as they are.
  if (!isEyeClosed) return;
  for (const auto level : {&P::iEyelash, &P::iEyelight, &P::iIris, &P::iEyeBrighten}) levels.*level = 0;
}

}  // namespace

std::vector<FittedMakeup> MakeupLevels::fit(const MakeupFrame& frame) {
  constexpr float kClosedEye = 0.15f, kOpenMouth = 0.05f;  // height over width
  std::vector<FittedMakeup> fitted;
  for (const MakeupSubject& subject : frame.faces) {
    FittedMakeup& makeup = fitted.emplace_back();
    // The entry is added before this, so faces and results stay paired; without irises it keeps
    // its defaults.
    if (!subject.face.hasIrises()) continue;
    const Face& face = subject.face;
    // An eye 40 pixels wide counts as closed when it is less than 6 high.
    makeup.closedEyes = {distance(face, 42, 48) < kClosedEye * distance(face, 39, 45),
                         distance(face, 54, 60) < kClosedEye * distance(face, 51, 57)};
    // A given answer wins over the landmarks, by which a mouth 80 wide is open when it is more
    // than 4 high.
    makeup.hasOpenMouth = subject.openMouth.value_or(distance(face, 89, 93) > kOpenMouth * distance(face, 75, 81));
    auto& [left, right] = makeup.levels;
    left = right = subject.wishes;
    // Has to precede the copying below, so that the words with another meaning are within 0 to 100
    // as well.
    limit(left, makeup.closedEyes[0]);
    limit(right, makeup.closedEyes[1]);
    // These three words have another meaning on the right.
    right.iBlush = right.iBling;
    right.iFaceshadow = right.iWarp3D = right.iLightFaceWhole3D;
  }
  return fitted;
}

}  // namespace kelo
