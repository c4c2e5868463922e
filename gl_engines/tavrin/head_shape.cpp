#include "gl_engines/tavrin/head_shape.h"

#include <algorithm>
#include <cmath>

#include "face_model/head_mesh.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

// How far each vertex moves at level 1, towards the viewer of an upright head, in the head's own units.
struct Shift {
  PointF at;  // the middle, on the standard face's canvas
  PointF size;
  float height;

  float operator()(PointF onFace) const {
    const float x = (onFace.x - at.x) / size.x, y = (onFace.y - at.y) / size.y;
    return height * std::exp(-(x * x + y * y) / 2);
  }
};
constexpr Shift kTip = {{200, 256}, {15, 17}, 0.085f}, kRidge = {{200, 225}, {11, 24}, 0.05f};
constexpr Shift kMouth = {{200, 309}, {27, 17}, 0.055f};
constexpr Shift kChinTip = {{200, 350}, {26, 20}, 0.075f};

float distance(PointF a, PointF b) { return length(a - b); }

// Less where the head is turned far aside or bowed, since its profile shows enough then.
struct Turn {
  float aside = 0;  // 1 straight ahead, 0 in profile
  float skew = 0;   // the wider half of the face over the other one; below 1 when it is turned to the left
  float upright = 1;

  explicit Turn(OutlinePoints outline) {
    const auto at = [&](int i) { return placeOf(outline[i]); };
    const auto middle = [](PointF a, PointF b) { return PointF{(a.x + b.x) / 2, (a.y + b.y) / 2}; };
    constexpr float kNothing = 1e-5f;
    const auto cheek = [&](int side) { return distance(at(kCheekEdges[side]), at(kNoseWings[side])); };
    const float left = cheek(0), right = cheek(1);
    skew = left / (right + kNothing);
    aside = std::min(skew, right / (left + kNothing));
    const PointF brows = middle(at(22), at(31)), nose = middle(at(kNoseBase[0]), at(kNoseBase[1]));
    const float ratio = distance(brows, nose) / (distance(nose, at(kChin)) + kNothing);
    upright = 1 - 0.3f * rising(ratio, 1.9f, 4.5f);
  }
};

struct Weights {
  float nose, mouth, chin;
};

Weights weightsOf(const ProfileLevels& levels, const Turn& turn, bool isPhoto) {
  const float nose = (0.7f + 0.3f * rising(turn.aside, 0.1f, 40)) * turn.upright;
  const float mouth = 0.8f * (0.7f + 0.3f * rising(turn.aside, 0.06f, 12)) * turn.upright;
  const float chin = 0.75f * (0.7f + 0.4f * rising(turn.aside, 0.06f, 12)) * turn.upright;
  const auto level = [](int given, int least) { return static_cast<float>(std::clamp(given, least, 100)); };
  const Weights weights = {nose * level(levels.noseHigh, 0), mouth * level(levels.mouthBulge, -100),
                           chin * level(levels.chin, -100)};
  if (isPhoto) return {1.2f * weights.nose, 1.5f * weights.mouth, 1.5f * weights.chin};
  return {0.7f * weights.nose, 0.7f * weights.mouth, (levels.chin < 0 ? 1.26f : 0.9f) * weights.chin};
}

}  // namespace

std::vector<Point3> reshapedHead(const FaceMesh& head, OutlinePoints outline, const ProfileLevels& levels,
                                 bool isPhoto) {
  std::vector<Point3> vertices = head.vertices;
  if (!isOutline(static_cast<int>(outline.size()))) return vertices;
  const Turn turn(outline);
  const Weights weights = weightsOf(levels, turn, isPhoto);
  const std::vector<PointF>& onFace = standardHead().onFace;
  // On a turned head, the mouth also gives way to the side.
  const float aside = isPhoto ? std::clamp(1.25f * (turn.skew - 1), -0.5f, 0.5f) : 0;
  for (size_t i = 0; i < std::min(vertices.size(), onFace.size()); ++i) {
    const float mouth = weights.mouth * kMouth(onFace[i]);
    vertices[i].x += 0.25f * aside * mouth;
    vertices[i].z += weights.nose * (kTip(onFace[i]) + kRidge(onFace[i])) + mouth + weights.chin * kChinTip(onFace[i]);
  }
  return vertices;
}

}  // namespace kelo
