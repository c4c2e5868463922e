#include "engines/face_shape/reshape.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engines/face_shape/bearable_levels.h"
#include "engines/face_shape/face_shape_log.h"
#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/frame_bounds.h"
#include "engines/face_shape/mesh_points.h"
#include "engines/face_shape/near_border.h"
#include "engines/face_shape/outline.h"
#include "face_model/face_turn.h"
#include "face_model/upright.h"

namespace kelo {
namespace {

// The Delaunay triangulation of the standard face with edges along contour, rings, brows, eyes, nose and lips; from the
// features outward.
constexpr uint32_t kTriangles[] = {
#include "engines/face_shape/triangles.inc"
};
static_assert(std::size(kTriangles) == 3 * 354);

// Landmarks that lie on or between the triangles' corners: the mouth's corners, the irises and the nose's middle.
constexpr int kCarriedPoints[] = {kGapCorners[0], kGapCorners[1], 95, 96, 97, 98, 99, 100, kNoseRoot, kNoseTip};

// Where features would turn a triangle over, as on heads that are seen from the side, its corners move more alike: just
// so much that a part of its area is left.
void unfold(const FrameBounds& bounds, Deformation& deformation) {
  constexpr int kSweeps = 20;  // neighbours may be turned over by what helps a triangle
  constexpr float kLeastLeft = 0.05f;
  const std::vector<PointF>& from = deformation.from;
  std::vector<PointF>& to = deformation.to;
  const auto stays = [&](uint32_t point) { return point >= kInnerRing.end || bounds.roomAt(from[point]) <= 0; };
  bool isFolded = true;
  for (int sweep = 0; isFolded && sweep < kSweeps; ++sweep) {
    isFolded = false;
    for (size_t i = 0; i < std::size(kTriangles); i += 3) {
      const uint32_t* corners = &kTriangles[i];
      if (std::any_of(corners, corners + 3, [&](uint32_t corner) { return corner >= to.size(); })) continue;
      const auto areaOf = [corners](const std::vector<PointF>& points) {
        return doubleArea(points[corners[0]], points[corners[1]], points[corners[2]]);
      };
      const float area = areaOf(from), left = areaOf(to);
      if (area <= 0 || left >= kLeastLeft * area) continue;
      isFolded = true;
      std::array<PointF, 3> moves;
      for (int k = 0; k < 3; ++k) moves[k] = to[corners[k]] - from[corners[k]];
      // With a share of the moves, the area is area + share * slope + share^2 * square.
      const float square = doubleArea(moves[0], moves[1], moves[2]), slope = left - area - square;
      const float excess = (1 - kLeastLeft) * area;
      const float share = 2 * excess / (std::sqrt(std::max(0.0f, slope * slope - 4 * square * excess)) - slope);
      const bool isHeld = std::any_of(corners, corners + 3, stays);
      const PointF mean = isHeld ? PointF() : (moves[0] + moves[1] + moves[2]) * (1.0f / 3);
      for (int k = 0; k < 3; ++k) to[corners[k]] = bounds.inside(from[corners[k]] + mean + (moves[k] - mean) * share);
    }
  }
}

void logEnd(const char* step, const ShapeFrame& frame, const Stopwatch& timer) {
  shapeLog.progress("\t%s End! lisVideo=%d, res=%d, time=%.2fms\n", step, frame.isVideo, 0, timer.milliseconds());
}

// What the other faces of a frame mean for one.
struct Company {
  bool isAlone = true;
  bool isLargest = true;
  float largestHead = 1;  // area of the largest that is to shrink
};

// Of the box around a face that stands upright.
float areaOf(const Face& face) {
  std::array outline = outlineOf(face);
  std::ranges::transform(outline, outline.begin(), Upright(outline));
  const auto [left, right] = std::ranges::minmax(outline, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(outline, {}, &PointF::y);
  return (right.x - left.x) * (bottom.y - top.y);
}

// Between the brows, the eyes and the nose, and a little towards the side to which the face is turned.
PointF headCentreOf(const UprightFace& face) {
  const float cheeks = face.turn.cheeks, halfNose = (face[kNoseRootSides[1]].x - face[kNoseRootSides[0]].x) / 2;
  const float aside = halfNose * (cheeks > 1 ? 1 - 1 / cheeks : cheeks - 1);
  float height = 0;
  for (int i = kLeftBrow.first; i < kNose.end; ++i)
    if (i != kNoseBase[0] && i != kNoseBase[1]) height += face[i].y / 54;
  const float nose = face.between(kNoseRootSides).x;
  const float browsAndEyes = face.middle({kLeftBrow.first, kRightEye.end}).x;
  return {(nose + aside + browsAndEyes) / 2, height};
}

// Small heads beside large ones that shrink as well keep their size.
float shrinking(float level, float shareOfLargest) {
  const float softened = level > 50 ? 50 + 0.75f * (level - 50) : level;
  return softened * rising(shareOfLargest, 0.625, 16);
}

// The head ends with its contour, and over the forehead where its hair does.
std::vector<float> distancesFrom(const FaceTurn& turn) {
  constexpr float kBesideTemples = 0.1f;  // shares of the way to the inner ring
  const float hair = along({{1 / 1.4f, 0.4f}, {1 / 1.2f, 0.6f}, {1.2f, 0.6f}, {1.4f, 0.8f}}, turn.thirds);
  std::vector<float> distances(kShapePoints, kFarFromHead);
  std::fill_n(distances.begin(), kForehead.end, 0.0f);
  constexpr int kOverForehead = kInnerRing.first + kContour.end;
  distances[kInnerRing.first] = distances[kOverForehead - 1] = 1 / kBesideTemples;
  std::fill(distances.begin() + kOverForehead, distances.begin() + kInnerRing.end, 1 / hair);
  return distances;
}

Deformation reshape(const Face& found, ShapeLevels levels, const ShapeFrame& frame, const Company& company) {
  std::array outline = outlineOf(found);
  const FrameBounds bounds(frame.width, frame.height);
  const PointF centre = bounds.middleOf(outline);
  const Upright upright(outline);
  const FaceTurn turn(outline);
  std::ranges::transform(outline, outline.begin(), upright);
  const auto inPicture = [&](MeshPoints mesh) {
    std::ranges::transform(mesh, mesh.begin(), [&](PointF point) { return upright.inPicture(point); });
    return mesh;
  };
  const MeshPoints points = meshPointsOf(outline, frame.isVideo, !company.isAlone), from = inPicture(points);

  // Nobody's head moves only because somebody else comes in.
  const MeshPoints alone = inPicture(meshPointsOf(outline, frame.isVideo, false));
  const NearBorder border(alone, frame);
  const float area = areaOf(found);
  UprightFace face = {.points = {},
                      .found = found,
                      .turn = turn,
                      .frame = frame,
                      .shareOfFrame = area / (static_cast<float>(frame.width) * static_cast<float>(frame.height)),
                      .headCentre = {}};
  std::copy_n(points.begin(), face.points.size(), face.points.begin());
  face.headCentre = upright(border.centreOfShrinking(upright.inPicture(headCentreOf(face))));
  levels.smallHead = border.shrinking() * shrinking(levels.smallHead, area / company.largestHead);

  const auto apply = [&](const ShapeFeature& feature) {
    const float level = levels.*feature.level;
    if (level == 0) return;
    const Stopwatch timer;
    ShapePoints moved = face.points;
    feature.move(face, level / kFullLevel, moved);
    face.points = moved;
    if (feature.timedAs) logEnd(feature.timedAs, frame, timer);
  };
  apply(shapeFeatures().front());
  const ShapePoints shrunk = face.points;
  for (const ShapeFeature& feature : shapeFeatures().subspan(1)) apply(feature);
  border.weaken(shrunk, face.points);

  Deformation deformation = {.triangles = kTriangles, .distances = distancesFrom(turn)};
  for (size_t i = 0; i < points.size(); ++i)
    bounds.add(deformation, centre, from[i], i < face.points.size() ? upright.inPicture(face.points[i]) : from[i]);
  unfold(bounds, deformation);
  // Renderers draw several meshes into a frame: only the largest face's covers all of it.
  bounds.addCorners(deformation, upright, company.isLargest);
  for (const int i : kCarriedPoints) deformation.to[i] = deformation(deformation.from[i]);
  return deformation;
}

}  // namespace

bool isSeen(const Face& face) {
  return face.hasIrises() && std::ranges::any_of(face.outline(), [](Pixel p) { return p.x > 0 || p.y > 0; });
}

std::vector<ShapedFace> facesToShape(Faces faces, const ShapeSettings& settings) {
  std::vector<ShapedFace> shaped;
  for (size_t i = 0; i < std::min(faces.size(), settings.faces.size()); ++i)
    if (isSeen(faces[i])) shaped.push_back({faces[i], settings.faces[i].levels});
  return shaped;
}

std::vector<Deformation> reshape(std::span<const ShapedFace> faces, const ShapeFrame& frame) {
  const Stopwatch timer;
  Company company = {.isAlone = faces.size() == 1};
  std::vector<ShapeLevels> levels;
  for (const ShapedFace& face : faces) {
    levels.push_back(bearableLevels(face, frame, !company.isAlone));
    if (levels.back().smallHead != 0) company.largestHead = std::max(company.largestHead, areaOf(face.face));
  }
  if (!frame.isVideo) logEnd("FS10UpdateLevel", frame, timer);

  const auto largest = std::ranges::max_element(faces, {}, [](const ShapedFace& face) { return areaOf(face.face); });
  std::vector<Deformation> deformations;
  for (size_t i = 0; i < faces.size(); ++i) {
    company.isLargest = &faces[i] == &*largest;
    deformations.push_back(reshape(faces[i].face, levels[i], frame, company));
  }
  logEnd("GetDeformPoint", frame, timer);
  return deformations;
}

}  // namespace kelo
