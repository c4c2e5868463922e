#include "gl_engines/tavrin/head_shape.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "face_model/face_turn.h"
#include "face_model/head_mesh.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

// How far places on a face move at level 1, towards the viewer of an upright head, in the head's own units.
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

struct Profile {
  float nose, mouth, chin;
};

// Of each vertex at level 1.
const std::vector<Profile>& shiftsOfVertices() {
  static const std::vector<Profile> all = [] {
    std::vector<Profile> made;
    for (const PointF at : standardHead().onFace) made.push_back({kTip(at) + kRidge(at), kMouth(at), kChinTip(at)});
    return made;
  }();
  return all;
}

// Less where the head is turned far aside or bowed, since its profile shows enough then.
Profile weightsOf(const ProfileLevels& levels, const FaceTurn& turn, bool isPhoto) {
  const float ahead = 1 / turn.aside(), upright = 1 - 0.3f * rising(turn.thirds, 1.9f, 4.5f);
  const float nose = (0.7f + 0.3f * rising(ahead, 0.1f, 40)) * upright;
  const float mouth = 0.8f * (0.7f + 0.3f * rising(ahead, 0.06f, 12)) * upright;
  const float chin = 0.75f * (0.7f + 0.4f * rising(ahead, 0.06f, 12)) * upright;
  const auto level = [](int given, int least) { return static_cast<float>(std::clamp(given, least, 100)); };
  const Profile weights = {nose * level(levels.noseHigh, 0), mouth * level(levels.mouthBulge, -100),
                           chin * level(levels.chin, -100)};
  if (isPhoto) return {1.2f * weights.nose, 1.5f * weights.mouth, 1.5f * weights.chin};
  return {0.7f * weights.nose, 0.7f * weights.mouth, (levels.chin < 0 ? 1.26f : 0.9f) * weights.chin};
}

}  // namespace

std::vector<Point3> reshapedHead(const FaceMesh& head, OutlinePoints outline, const ProfileLevels& levels,
                                 bool isPhoto) {
  std::vector<Point3> vertices = head.vertices;
  if (!isOutline(static_cast<int>(outline.size()))) return vertices;
  std::array<PointF, kShortOutline> places;
  std::ranges::transform(outline.first(places.size()), places.begin(), placeOf);
  const FaceTurn turn(places);
  const Profile weights = weightsOf(levels, turn, isPhoto);
  // On a turned head, the mouth also gives way to the side.
  const float aside = isPhoto ? std::clamp(1.25f * (turn.cheeks - 1), -0.5f, 0.5f) : 0;
  const std::vector<Profile>& shifts = shiftsOfVertices();
  for (size_t i = 0; i < std::min(vertices.size(), shifts.size()); ++i) {
    const auto& [nose, mouth, chin] = shifts[i];
    vertices[i].x += 0.25f * aside * (weights.mouth * mouth);
    vertices[i].z += weights.nose * nose + weights.mouth * mouth + weights.chin * chin;
  }
  return vertices;
}

}  // namespace kelo
