/*
 * Plans the triangles of a head on the plane of the standard face. HeadPlan's constructor sets the
 * closed loops of face, eyes and mouth, adds the other landmarks and fills the face with vertices,
 * then sets the rim and fills the space up to it. This order matters: the face's triangles are
 * made from the first vertices alone. layout() turns the places into whole numbers, triangulates
 * twice and uses the loops to drop what lies in a hole or beyond the border.
 */
#include "face_model/head_layout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "face_model/head_mesh.h"
#include "face_model/standard_face.h"
#include "imagelib/warp/delaunay.h"

namespace kelo {
namespace {

// Steps per pixel when places become whole numbers: a shift of 0.21 pixels survives as 13.
// triangulateFirst multiplies such differences as int, and 400 pixels are 25600 there, with a
// square of 655,360,000, so a much finer scale could overflow.
constexpr float kFineness = 64;
constexpr int kFaceLoop = 51, kEyeLoop = 28, kMouthLoop = 30;

float squaredDistance(PointF a, PointF b) {
  const float x = a.x - b.x, y = a.y - b.y;
  return x * x + y * y;
}

PointF middle(PointF a, PointF b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

// Whether a closed line of edges goes round the place.
bool isInside(const std::vector<PointF>& vertices, const std::vector<int32_t>& loop, PointF place) {
  bool inside = false;
  for (size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++) {
    const PointF a = vertices[loop[i]], b = vertices[loop[last]];
    // Each edge that crosses the place's row to its right flips the answer. Level edges fail the
    // first test, so the division never meets a zero. An empty loop holds nothing.
    if ((a.y > place.y) != (b.y > place.y) && place.x < (b.x - a.x) * (place.y - a.y) / (b.y - a.y) + a.x)
      inside = !inside;
  }
  return inside;
}

// Puts vertices on a plane so that a Delaunay triangulation has every edge of the loops.
class HeadPlan {
 public:
  HeadPlan() {
    // -1 marks landmarks without a vertex, which the loop over all points below looks for.
    landmarks_.fill(-1);
    addFaceLoop();
    leftEye_ = addLoop(kLeftEye, kEyeLoop);
    rightEye_ = addLoop(kRightEye, kEyeLoop);
    addMouth();
    for (int i = 0; i < kFacePoints; ++i)
      if (landmarks_[i] < 0 && !isIris(i)) landmarks_[i] = add(kStandardFace[i]);
    // The eyes are holes in the head, so an iris gets no vertex of its own but shares the nearest
    // one on the edge of its eye.
    for (int i = 0; i < kFacePoints; ++i)
      if (isIris(i)) landmarks_[i] = nearestOf(i < kRightIris.first ? leftEye_ : rightEye_, i);
    fill(HeadMesh::kFaceVertices, [this](PointF at) { return isInside(vertices_, face_, at); });
    addRim();
    fill(HeadMesh::kVertices,
         [this](PointF at) { return isInside(vertices_, rim_, at) && !isInside(vertices_, face_, at); });
  }

  HeadLayout layout() const {
    HeadLayout layout = {.rim = rim_, .landmarks = landmarks_};
    for (const PointF at : vertices_)
      layout.vertices.push_back({static_cast<int32_t>(at.x * kFineness), static_cast<int32_t>(at.y * kFineness)});
    layout.head = triangulateFirst(layout.vertices, HeadMesh::kVertices);
    // The triangulation also covers the holes and the space beyond the rim, so those triangles go.
    std::erase_if(layout.head, [this](const MeshTriangle& triangle) {
      return holds(leftEye_, triangle) || holds(rightEye_, triangle) || holds(mouth_, triangle) ||
             !holds(rim_, triangle);
    });
    // With the face's vertices alone, and without dropping eyes and mouth, this part stays closed.
    layout.face = triangulateFirst(layout.vertices, HeadMesh::kFaceVertices);
    std::erase_if(layout.face, [this](const MeshTriangle& triangle) { return !holds(face_, triangle); });
    return layout;
  }

 private:
  using Loop = std::vector<int32_t>;  // a closed line of edges, by vertex

  // Counter-clockwise where y runs up.
  static std::vector<MeshTriangle> triangulateFirst(const std::vector<Pixel>& vertices, int count) {
    const std::vector<uint32_t> indices = triangulate(OutlinePoints(vertices).first(static_cast<size_t>(count)));
    std::vector<MeshTriangle> triangles;
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
      const auto [a, b, c] = std::array{indices[i], indices[i + 1], indices[i + 2]};
      const Pixel first = vertices[a], second = vertices[b], third = vertices[c];
      // Positive when the corners run clockwise as seen with y downwards: (0, 0), (64, 0), (0, 64)
      // gives 4096, and the last two corners change places.
      const int turn = (second.x - first.x) * (third.y - first.y) - (second.y - first.y) * (third.x - first.x);
      triangles.push_back(turn < 0 ? MeshTriangle{a + 1, b + 1, c + 1} : MeshTriangle{a + 1, c + 1, b + 1});
    }
    return triangles;
  }

  // Whether the middle of the triangle lies in the loop.
  bool holds(const Loop& loop, const MeshTriangle& triangle) const {
    // One point is enough, because the loops' edges are edges of the triangulation and no triangle
    // lies on both sides.
    PointF middle = {};
    for (const uint32_t corner : triangle) {
      middle.x += vertices_[corner - 1].x / 3;
      middle.y += vertices_[corner - 1].y / 3;
    }
    return isInside(vertices_, loop, middle);
  }

  int32_t add(PointF at) {
    vertices_.push_back(at);
    return static_cast<int32_t>(vertices_.size()) - 1;
  }

  int32_t nearestOf(const Loop& loop, int landmark) const {
    return *std::ranges::min_element(
        loop, {}, [&](int32_t vertex) { return squaredDistance(vertices_[vertex], kStandardFace[landmark]); });
  }

  // The landmarks in a circle, with the longest edge split until it has enough vertices.
  Loop addLoop(PointRange range, int count) {
    Loop loop;
    for (int i = range.first; i < range.end; ++i) loop.push_back(landmarks_[i] = add(kStandardFace[i]));
    while (static_cast<int>(loop.size()) < count) {
      size_t longest = 0;
      float length = 0;
      for (size_t i = 0; i < loop.size(); ++i)
        if (const float own = squaredDistance(at(loop, i), at(loop, i + 1)); own > length) length = own, longest = i;
      // The new vertex goes between the ends of the split edge, which keeps the loop in order; for
      // the edge from the last vertex to the first that is the end of the list. Vertices added
      // here belong to no landmark.
      loop.insert(loop.begin() + static_cast<ptrdiff_t>(longest) + 1,
                  add(middle(at(loop, longest), at(loop, longest + 1))));
    }
    return loop;
  }
  PointF at(const Loop& loop, size_t i) const { return vertices_[loop[i % loop.size()]]; }

  // The contour, and the hairline from one temple to the other.
  void addFaceLoop() {
    for (int i = kContour.first; i < kContour.end; ++i) face_.push_back(landmarks_[i] = add(kStandardFace[i]));
    const PointF left = kStandardFace[kTemples[0]], right = kStandardFace[kTemples[1]];
    constexpr float kForehead = 115;  // above the temples
    constexpr int kHairline = kFaceLoop - kContour.end;
    // Half an ellipse from the right temple to the left one. Both ends are left out, since the
    // temples are already in the loop.
    for (int i = 1; i <= kHairline; ++i) {
      const float angle = std::numbers::pi_v<float> * static_cast<float>(i) / (kHairline + 1);
      const PointF centre = middle(left, right);
      face_.push_back(
          add({centre.x + (right.x - left.x) / 2 * std::cos(angle), centre.y - kForehead * std::sin(angle)}));
    }
  }

  // Opened a little. Its upper and lower vertices lie in pairs.
  void addMouth() {
    constexpr int kSteps = kMouthLoop / 2;
    constexpr float kOpening = 2.5f;
    const PointF left = kStandardFace[kGapCorners[0]], right = kStandardFace[kGapCorners[1]];
    Loop upper, lower;
    for (int i = 0; i <= kSteps; ++i) {
      const float part = static_cast<float>(i) / kSteps;
      const float x = left.x + (right.x - left.x) * part;
      const float y = innerLipAt(x), opening = kOpening * std::sin(std::numbers::pi_v<float> * part);
      // The lips share one vertex at each corner. With 15 steps, upper gets 16 vertices and lower
      // 14, together the 30 of kMouthLoop.
      if (i == 0 || i == kSteps) {
        upper.push_back(add({x, y}));
        continue;
      }
      upper.push_back(add({x, y - opening / 2}));
      lower.push_back(add({x, y + opening / 2}));
    }
    mouth_ = upper;
    // Backwards, so that the loop returns from the right corner to the left one.
    mouth_.insert(mouth_.end(), lower.rbegin(), lower.rend());
    // Each landmark searches its own lip alone: the lips are at most 2.5 pixels apart, and the
    // nearest vertex could lie on the wrong one.
    for (int i = kInnerLip.first; i < kInnerLip.end; ++i)
      landmarks_[i] = nearestOf(i <= kGapCorners[1] ? upper : lower, i);
  }
  // Height of the line between the lips.
  static float innerLipAt(float x) {
    // Finds the piece of the upper line that holds x and stops at the last one, so that i + 1
    // doesn't pass the right corner.
    int i = kInnerLip.first;
    while (i < kGapCorners[1] - 1 && kStandardFace[i + 1].x < x) ++i;
    const PointF a = kStandardFace[i], b = kStandardFace[i + 1];
    return a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x);
  }

  void addRim() {
    constexpr PointF kCentre = {199.5f, 225}, kRadius = {185, 225};
    for (int i = 0; i < HeadMesh::kRim; ++i) {
      const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / float{HeadMesh::kRim};
      rim_.push_back(add({kCentre.x + kRadius.x * std::cos(angle), kCentre.y + kRadius.y * std::sin(angle)}));
    }
  }

  // Adds vertices until there are so many, each as far as possible from all others, and never so near to an edge of a
  // loop that a triangulation would pass over that.
  template <class IsAllowed>
  void fill(int count, IsAllowed isAllowed) {
    struct Candidate {
      PointF at;
      float room;  // squared distance to the nearest vertex
    };
    constexpr int kStep = 3;
    std::vector<Candidate> candidates;
    for (int y = -12; y < 460; y += kStep)
      for (int x = 0; x < 400; x += kStep) {
        // Beside each other's rows, so that no four of them lie on a circle.
        const PointF place = {static_cast<float>(x) + static_cast<float>(y % 7) * 0.21f,
                              static_cast<float>(y) + static_cast<float>(x % 5) * 0.17f};
        if (isAllowed(place) && isFree(place)) candidates.push_back({place, std::numeric_limits<float>::max()});
      }
    const auto consider = [&](PointF vertex) {
      for (Candidate& candidate : candidates)
        candidate.room = std::min(candidate.room, squaredDistance(candidate.at, vertex));
    };
    for (const PointF vertex : vertices_) consider(vertex);
    // After each addition the rooms are compared with the new vertex alone, as they already hold
    // the distance to all earlier ones. The chosen candidate's own room falls to 0, so it isn't
    // taken again while others have room. There has to be at least one candidate if vertices are
    // missing.
    while (static_cast<int>(vertices_.size()) < count) {
      const PointF best = std::ranges::max_element(candidates, {}, &Candidate::room)->at;
      add(best);
      consider(best);
    }
  }

  bool isFree(PointF place) const {
    // While the face is being filled the rim is still empty and bars nothing.
    for (const Loop* loop : {&face_, &rim_, &leftEye_, &rightEye_, &mouth_}) {
      for (size_t i = 0; i < loop->size(); ++i) {
        const PointF a = at(*loop, i), b = at(*loop, i + 1);
        // An edge is sure to be in a Delaunay triangulation if no vertex lies in the circle that
        // has it as diameter. The factor adds a margin: for an edge of 10 the squared limit is 30
        // instead of 25, or about 5.5 pixels from its middle.
        if (squaredDistance(place, middle(a, b)) <= squaredDistance(a, b) / 4 * 1.2f) return false;
      }
      const bool isHole = loop != &face_ && loop != &rim_;
      if (isHole && isInside(vertices_, *loop, place)) return false;
    }
    return true;
  }

  std::vector<PointF> vertices_;  // those of the face come first
  Loop face_, rim_, leftEye_, rightEye_, mouth_;
  std::array<int32_t, kFacePoints> landmarks_;
};

}  // namespace

HeadLayout layOutHead() { return HeadPlan().layout(); }

}  // namespace kelo
