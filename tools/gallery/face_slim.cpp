// Slims the faces: cheeks move inward, eyes, nose, mouth and everything around the face stay.
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <vector>

#include "face_model/standard_face.h"
#include "kelo/curves.h"
#include "kelo/warp.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

constexpr float kStrength = 0.1f;  // share of the way to the nose
constexpr int kRingPoints = 24;

// Two lists of equal length with x and y in turn. The same index means the same vertex in both, so
// triangles made from the first hold for the second; add keeps them in step.
struct Mesh {
  std::vector<int32_t> from, to;

  void add(PointF point, PointF moved) {
    for (const auto& [points, place] : {std::pair(&from, point), std::pair(&to, moved)})
      points->insert(points->end(),
                     {static_cast<int32_t>(std::lround(place.x)), static_cast<int32_t>(std::lround(place.y))});
  }
  void add(PointF still) { add(still, still); }
};

// Not at all at the temples and the chin, and most in between.
float strengthAt(int contourPoint) {
  // The sine makes one full turn along the contour, and its square has two humps: 0 at both ends
  // and in the middle, the full 0.1 at a quarter and three quarters, 0.05 at an eighth.
  constexpr float kTurn = 2 * std::numbers::pi_v<float> / (kContour.end - 1);
  const float wave = std::sin(kTurn * static_cast<float>(contourPoint));
  return kStrength * wave * wave;
}

Mesh meshOf(const int32_t* outline, const VImage& picture) {
  const auto point = [outline](int i) {
    return PointF{static_cast<float>(outline[2 * i]), static_cast<float>(outline[2 * i + 1])};
  };
  Mesh mesh;
  const PointF nose = point(kNoseTip);
  // Moves each contour point its share of the way to the nose tip: one 200 pixels away moves 20
  // where the strength is full.
  for (int i = kContour.first; i < kContour.end; ++i) mesh.add(point(i), point(i) + (nose - point(i)) * strengthAt(i));
  for (int i = kLeftEye.first; i < kOuterLip.end; ++i) mesh.add(point(i));

  const float right = static_cast<float>(picture.i32Width - 1), bottom = static_cast<float>(picture.i32Height - 1);
  // A ring of still points, half as far again from the nose as the chin is. It confines the pull,
  // so that the room beyond it isn't dragged along.
  const float radius = length(point(kChin) - nose) * 1.5f;
  for (int i = 0; i < kRingPoints; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / kRingPoints;
    const PointF place = nose + PointF{std::cos(angle), std::sin(angle)} * radius;
    mesh.add({std::clamp(place.x, 0.0f, right), std::clamp(place.y, 0.0f, bottom)});
  }
  // With the corners the triangles cover the whole picture.
  for (const PointF corner : {PointF{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}) mesh.add(corner);
  return mesh;
}

const GalleryRow kFaceSlim("face_slim", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  const VOUTLINES outlines = portrait.outlines();
  for (int face = 0; face < outlines.iFacesNum; ++face) {
    // Each outline takes two numbers per point, so with 100 points the second face would begin at
    // 200.
    const Mesh mesh = meshOf(outlines.pptOutlines + 2 * face * outlines.iOutlineNumOneFace, picture);
    const auto count = static_cast<int64_t>(mesh.from.size() / 2);
    VTRILIST list = {};
    if (VCreateTriDelaunay(nullptr, mesh.from.data(), count, &list) != kOk) continue;
    // Copied so that the list, which is freed by hand, can go before the warp.
    const std::vector<uint32_t> triangles(list.pi32Tri, list.pi32Tri + 3 * list.i64TriNum);
    std::free(list.pi32Tri);
    // Warps in place: with several faces, each one starts from what the previous ones have left.
    WarpInTriSeries(nullptr, nullptr, mesh.from.data(), mesh.to.data(), count, triangles.data(), list.i64TriNum,
                    &picture, &picture, 1, 0);
  }
});

}  // namespace
}  // namespace kelo
