/*
 * Brightens each eye with a layer of its own, drawn as a small mesh around the eye's outline
 * points. Each vertex carries a share, 1 from the middle to the edge and 0 on the outer ring,
 * which GL interpolates between them. Only the outline is needed, so this also works for a face
 * without a head.
 */
#include "gl_engines/dideze3d/eye_brighten.h"

#include <algorithm>

#include "imagelib/base/landmarks.h"

namespace kelo {
namespace {

constexpr char kEyeVertex[] =
#include "../framework/shaders/head.glsl.inc"
#include "shaders/eye.vert.inc"
    ;
constexpr char kBrighten[] =
#include "shaders/eye_brighten.frag.inc"
    ;

constexpr int kEdge = 12;       // points around an eye
constexpr float kReach = 1.4f;  // where the effect ends, in sizes of the eye

// The eye's middle, its edge and a wider ring around that.
struct EyeMesh {
  std::array<PointF, 1 + 2 * kEdge> points;
  std::array<float, 1 + 2 * kEdge> shares;

  // The edge must have at least kEdge points. The middle is their mean, and the ring lies 1.4
  // times as far out: an edge point 10 pixels from the middle gets a ring point at 14.
  explicit EyeMesh(OutlinePoints edge) {
    PointF middle;
    for (const Pixel point : edge) middle = middle + placeOf(point) * (1.0f / kEdge);
    points[0] = middle;
    shares.fill(1);
    for (int i = 0; i < kEdge; ++i) {
      const PointF at = placeOf(edge[i]);
      points[1 + i] = at;
      points[1 + kEdge + i] = middle + (at - middle) * kReach;
      shares[1 + kEdge + i] = 0;
    }
  }
};

const std::vector<MeshTriangle>& eyeTriangles() {
  static const std::vector<MeshTriangle> triangles = [] {
    std::vector<MeshTriangle> made;
    for (uint32_t i = 0; i < kEdge; ++i) {
      // Indices count from 1, so the middle is 1, the edge 2 to 13 and the ring 14 to 25. The
      // remainder closes the circle: for i = 11, here is 13 and next is 2.
      const uint32_t here = 2 + i, next = 2 + (i + 1) % kEdge;
      made.insert(made.end(), {{1, here, next}, {here, here + kEdge, next}, {next, here + kEdge, next + kEdge}});
    }
    return made;
  }();
  return triangles;
}

}  // namespace

Status brightenEyes(MakeupCanvas& canvas, const MadeUpFace& face) {
  if (face.outline.empty()) return {};
  const auto [left, right] = face.levels.brightEyes;
  for (const auto& [part, level] : {std::pair(kLeftEye, left), {kRightEye, right}}) {
    if (level <= 0) continue;
    const EyeMesh eye(face.outline.subspan(part.first, kEdge));
    // Started anew for each eye, so the second one sees the first already brightened.
    GLProgram* brighten = canvas.startLayer(kEyeVertex, kBrighten);
    if (!brighten) return Cause::kFailed;
    brighten->set("level", std::min(static_cast<float>(level) / 100, 1.0f));
    const VertexInput inputs[] = {{"position", &eye.points.data()->x, 2}, {"share", eye.shares.data(), 1}};
    canvas.draw(*brighten, inputs, eye.points.size(), eyeTriangles());
  }
  return {};
}

}  // namespace kelo
