#include "standins/kelo_fra/head_fit.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "face_model/head_mesh.h"

namespace kelo {
namespace {

// Which landmarks say how a head is turned: the contour of a turned one lies elsewhere on it, and irises move.
bool isRigid(int landmark) { return landmark >= kLeftBrow.first && landmark < kLeftIris.first; }

// Which line through the landmarks' vertices gives one coordinate of theirs: dot(along, vertex) + at.
struct Line {
  Point3 along;
  float at;
};

// Least squares by Gauss' elimination. A head's depth is doubtful on a face that looks ahead.
Line fitLine(OutlinePoints outline, int32_t Pixel::*coordinate) {
  constexpr int kSize = 4;
  constexpr double kDoubt = 400;
  double sums[kSize][kSize + 1] = {{}, {}, {0, 0, kDoubt}, {}};
  const HeadMesh& head = standardHead();
  for (int i = 0; i < kFacePoints; ++i) {
    if (!isRigid(i)) continue;
    const Point3 vertex = head.vertices[head.landmarks[i]];
    const double row[] = {vertex.x, vertex.y, vertex.z, 1, double(outline[i].*coordinate)};
    for (int a = 0; a < kSize; ++a)
      for (int b = 0; b <= kSize; ++b) sums[a][b] += row[a] * row[b];
  }
  for (int a = 0; a < kSize; ++a)
    for (int b = 0; b < kSize; ++b) {
      if (a == b) continue;
      const double factor = sums[b][a] / sums[a][a];
      for (int c = a; c <= kSize; ++c) sums[b][c] -= factor * sums[a][c];
    }
  const auto solution = [&](int a) { return static_cast<float>(sums[a][kSize] / sums[a][a]); };
  return {{solution(0), solution(1), solution(2)}, solution(3)};
}

// The camera looks along z, with y down.
struct Pose {
  Point3 right, down, ahead;  // its axes in the head's space
  Point3 translation;

  Point3 inCamera(Point3 vertex) const {
    return Point3{dot(right, vertex), dot(down, vertex), dot(ahead, vertex)} + translation;
  }
};

Pose poseOf(OutlinePoints outline, const OfraCamera& camera) {
  const Line x = fitLine(outline, &Pixel::x), y = fitLine(outline, &Pixel::y);
  const float scale = (length(x.along) + length(y.along)) / 2;
  Pose pose;
  pose.right = x.along * (1 / length(x.along));
  const Point3 ahead = cross(pose.right, y.along);
  pose.ahead = ahead * (1 / length(ahead));
  pose.down = cross(pose.ahead, pose.right);
  pose.translation = {(x.at - camera.centre[0]) / scale, (y.at - camera.centre[1]) / scale,
                      camera.focalLength[0] / scale};
  return pose;
}

// Axis times angle, of the rotation with these rows.
Point3 rotationOf(const Pose& pose) {
  const Point3 a = pose.right, b = pose.down, c = pose.ahead;
  const float cosine = std::clamp((a.x + b.y + c.z - 1) / 2, -1.0f, 1.0f), angle = std::acos(cosine);
  const Point3 axis = {c.y - b.z, a.z - c.x, b.x - a.y};
  constexpr float kHalfTurn = 1e-3f;  // the axis vanishes there, as for a face that looks ahead
  if (length(axis) > kHalfTurn) return axis * (angle / length(axis));
  const Point3 diagonal = {std::sqrt(std::max(a.x + 1, 0.0f) / 2), std::sqrt(std::max(b.y + 1, 0.0f) / 2),
                           std::sqrt(std::max(c.z + 1, 0.0f) / 2)};
  return Point3{diagonal.x, std::copysign(diagonal.y, a.y + b.x), std::copysign(diagonal.z, a.z + c.x)} *
         (angle / std::max(length(diagonal), 1e-6f));
}

// Which vertices each one goes with: those around it, or at the edge of the mouth and the eyes the next ones there.
const std::vector<std::vector<uint32_t>>& neighbours() {
  static const std::vector<std::vector<uint32_t>> all = [] {
    const HeadMesh& head = standardHead();
    std::vector<std::vector<uint32_t>> found(HeadMesh::kVertices);
    for (const auto& [a, b, c] : head.head)
      for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, a}}) {
        found[from - 1].push_back(to - 1);
        found[to - 1].push_back(from - 1);
      }
    for (size_t i = 0; i < found.size(); ++i) {
      if (std::ranges::find(head.rim, static_cast<int32_t>(i)) != head.rim.end()) continue;
      // Only an edge with one triangle is found once.
      std::vector<uint32_t> alongEdge;
      std::ranges::copy_if(found[i], std::back_inserter(alongEdge),
                           [&](uint32_t to) { return std::ranges::count(found[i], to) == 1; });
      if (!alongEdge.empty()) found[i] = alongEdge;
    }
    for (std::vector<uint32_t>& around : found) {
      std::ranges::sort(around);
      around.erase(std::ranges::unique(around).begin(), around.end());
    }
    return found;
  }();
  return all;
}

using LipEdge = std::array<int, 5>;  // landmarks

using Landmarks = std::array<PointF, kFacePoints>;

// Finders agree on the inner edges of lips, but not on where along them the landmarks lie: they are spread as they
// would be on the standard head.
void spread(const LipEdge& line, const Landmarks& standard, Landmarks& landmarks) {
  std::array<float, 5> own = {}, usual = {};
  for (size_t i = 1; i < line.size(); ++i) {
    own[i] = own[i - 1] + length(landmarks[line[i]] - landmarks[line[i - 1]]);
    usual[i] = usual[i - 1] + length(standard[line[i]] - standard[line[i - 1]]);
  }
  const Landmarks given = landmarks;
  for (size_t i = 1; i + 1 < line.size(); ++i) {
    const float way = own.back() * usual[i] / std::max(usual.back(), 1e-3f);
    size_t next = 1;
    while (next + 1 < line.size() && own[next] < way) ++next;
    const float part = (way - own[next - 1]) / std::max(own[next] - own[next - 1], 1e-3f);
    const PointF from = given[line[next - 1]], to = given[line[next]];
    landmarks[line[i]] = from + (to - from) * std::clamp(part, 0.0f, 1.0f);
  }
}

// Among means of their neighbours, landmarks stand out like tent poles. Here the face's vertices between them follow as
// a thin plate would: each looks after its neighbours' distances from their means as well as after its own.
void smooth(std::vector<Point3>& moves, const std::vector<bool>& isLandmark) {
  const auto& around = neighbours();
  const auto shareIn = [&](size_t mean, size_t vertex) {
    return static_cast<float>(std::ranges::count(around[mean], vertex)) / static_cast<float>(around[mean].size());
  };
  std::vector<Point3> bends(moves.size());  // from each vertex to the mean of its neighbours
  for (size_t i = 0; i < moves.size(); ++i)
    for (const uint32_t neighbour : around[i])
      bends[i] = bends[i] + (moves[neighbour] - moves[i]) * (1 / static_cast<float>(around[i].size()));
  constexpr int kRounds = 60;
  for (int round = 0; round < kRounds; ++round)
    for (size_t i = 0; i < HeadMesh::kFaceVertices; ++i) {
      if (isLandmark[i]) continue;
      Point3 way = bends[i];
      float weights = 1;
      for (const uint32_t neighbour : around[i]) {
        const float share = shareIn(neighbour, i);
        way = way - bends[neighbour] * share;
        weights += share * share;
      }
      way = way * (1 / weights);
      moves[i] = moves[i] + way;
      bends[i] = bends[i] - way;
      for (const uint32_t neighbour : around[i]) bends[neighbour] = bends[neighbour] + way * shareIn(neighbour, i);
    }
}

// Moves the landmarks' vertices so that they lie on the face's, and each other one like the mean of its neighbours.
void shape(OutlinePoints outline, const OfraCamera& camera, const Pose& pose, std::vector<Point3>& vertices) {
  const HeadMesh& head = standardHead();
  std::vector<Point3> moves(vertices.size());
  std::vector<bool> isLandmark(vertices.size());
  Landmarks landmarks, standard;
  for (int i = 0; i < kFacePoints; ++i) {
    const Point3 at = pose.inCamera(head.vertices[head.landmarks[i]]);
    standard[i] = {at.x / at.z * camera.focalLength[0] + camera.centre[0],
                   at.y / at.z * camera.focalLength[1] + camera.centre[1]};
    landmarks[i] = placeOf(outline[i]);
  }
  for (const LipEdge& line : {LipEdge{87, 88, 89, 90, 91}, {87, 94, 93, 92, 91}}) spread(line, standard, landmarks);
  for (int i = 0; i < kFacePoints; ++i) {
    if (isIris(i)) continue;
    const int32_t vertex = head.landmarks[i];
    const float depth = pose.inCamera(head.vertices[vertex]).z;
    const PointF way = landmarks[i] - standard[i];
    moves[vertex] =
        pose.right * (way.x * depth / camera.focalLength[0]) + pose.down * (way.y * depth / camera.focalLength[1]);
    isLandmark[vertex] = true;
  }
  constexpr int kRounds = 150;
  constexpr float kBeyond = 1.8f;  // a little more than the mean gets there sooner
  for (int round = 0; round < kRounds; ++round)
    for (size_t i = 0; i < moves.size(); ++i) {
      const std::vector<uint32_t>& around = neighbours()[i];
      if (isLandmark[i] || around.empty()) continue;
      Point3 sum;
      for (const uint32_t neighbour : around) sum = sum + moves[neighbour];
      moves[i] = moves[i] * (1 - kBeyond) + sum * (kBeyond / static_cast<float>(around.size()));
    }
  smooth(moves, isLandmark);
  for (size_t i = 0; i < vertices.size(); ++i) vertices[i] = vertices[i] + moves[i];
}

// A curtain along the upper lid: columns from corner to corner, rows from the roots to the tips.
void addLashes(const HeadMesh& standard, FaceMesh& head) {
  constexpr int kColumns = 17, kRows = 9, kLid = 7;  // landmarks along a lid
  for (const int first : {kLeftEye.first, kRightEye.first}) {
    const auto lidAt = [&](int i) { return head.vertices[standard.landmarks[first + i]]; };
    const Point3 across = lidAt(kLid - 1) - lidAt(0);
    const float lashLength = 0.28f * length(across);
    const auto start = static_cast<uint32_t>(head.lashes.size()) + 1;
    for (int row = 0; row < kRows; ++row)
      for (int column = 0; column < kColumns; ++column) {
        const float place = static_cast<float>(column) / (kColumns - 1), out = static_cast<float>(row) / (kRows - 1);
        const int segment = std::min(static_cast<int>(place * (kLid - 1)), kLid - 2);
        const float part = place * (kLid - 1) - static_cast<float>(segment);
        const Point3 root = lidAt(segment) * (1 - part) + lidAt(segment + 1) * part;
        const Point3 curl = {(place - 0.5f) * 0.8f * out, out * out, 0.7f * out + 0.05f};
        head.lashes.push_back(root + curl * lashLength);
        const float eye = first == kLeftEye.first ? 0.0f : 0.5f;
        head.lashTextureCoordinates.push_back({eye + place / 2, 1 - out});
        if (row == 0 || column == 0) continue;
        const uint32_t here = start + static_cast<uint32_t>(row * kColumns + column), below = here - kColumns;
        head.lashTriangles.push_back({below - 1, below, here});
        head.lashTriangles.push_back({below - 1, here, here - 1});
      }
  }
}

}  // namespace

bool fitHead(OutlinePoints outline, const OfraCamera& camera, FaceMesh& head) {
  const VRECT box = boxOf(outline);
  if (widthOf(box) < 2 || heightOf(box) < 2) return false;
  const HeadMesh& standard = standardHead();
  const Pose pose = poseOf(outline, camera);
  if (!std::isfinite(pose.translation.z) || !std::isfinite(pose.down.y)) return false;

  head = {.vertices = standard.vertices, .normals = standard.normals};
  shape(outline, camera, pose, head.vertices);
  constexpr PointF kCanvas = {400, 480};
  for (const auto& [x, y] : standard.onFace) head.textureCoordinates.push_back({x / kCanvas.x, y / kCanvas.y});
  head.head = standard.head;
  head.border = standard.border;
  head.face = standard.face;
  head.eyes = standard.eyes;
  head.landmarks.assign(standard.landmarks.begin(), standard.landmarks.end());
  head.rotation = rotationOf(pose);
  head.translation = pose.translation;
  const auto row = [&](float focalLength, Point3 axis, float at, float centre) {
    const Point3 turned = axis * focalLength + pose.ahead * centre;
    return std::array{turned.x, turned.y, turned.z, focalLength * at + centre * pose.translation.z};
  };
  const std::array rows = {row(camera.focalLength[0], pose.right, pose.translation.x, camera.centre[0]),
                           row(camera.focalLength[1], pose.down, pose.translation.y, camera.centre[1]),
                           row(0, {}, 0, 1)};
  for (int i = 0; i < 12; ++i) head.projection[i] = rows[i / 4][i % 4];
  head.imageTransform = {1, 0, 0, 0, 1, 0};
  addLashes(standard, head);
  return true;
}

}  // namespace kelo
