// Delaunay triangulation of small point sets: points join one by one, and edges flip until every triangle's circle is
// empty again.
#include "imagelib/warp/delaunay.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <list>
#include <new>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/curves.h"

namespace kelo {
namespace {

// The triangle around all points, whose corners are the first three of the mesh.
constexpr int kCorners = 3;

struct Vector {
  double x, y;

  friend Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y}; }
  double squared() const { return x * x + y * y; }
};

double cross(Vector a, Vector b) { return a.x * b.y - a.y * b.x; }

class DelaunayMesh {
 public:
  // `points` has room for the three corners and the given points.
  DelaunayMesh(Vector* points, OutlinePoints given) : points_(points) {
    const auto count = static_cast<int64_t>(given.size());
    double reach = 0;
    for (int64_t i = 0; i < count; ++i) {
      points_[kCorners + i] = {static_cast<double>(given[i].x), static_cast<double>(given[i].y)};
      reach = std::max({reach, std::abs(points_[kCorners + i].x), std::abs(points_[kCorners + i].y)});
    }
    if (reach == 0) return;
    // The corners must be outside the circle of the flattest triangle on the hull, whose radius grows with the cube of
    // the reach; but cross products of corners and points have to stay exact.
    const double far = std::min(16 * reach * reach * reach, std::ldexp(1.0, 49) / reach);
    points_[0] = {0, 4 * far};
    points_[1] = {-4 * far, -4 * far};
    points_[2] = {4 * far, 0};
    triangles_.push_back({0, 1, 2});
    for (int64_t i = 0; i < count; ++i) insert(static_cast<int32_t>(kCorners + i));
    triangles_.remove_if([](const Triangle& t) { return std::ranges::min(t) < kCorners; });
  }

  // Of the given points.
  std::vector<uint32_t> indices() const {
    std::vector<uint32_t> indices;
    indices.reserve(3 * triangles_.size());
    for (const Triangle& triangle : triangles_)
      for (const int32_t index : triangle) indices.push_back(static_cast<uint32_t>(index - kCorners));
    return indices;
  }

 private:
  using Triangle = std::array<int32_t, 3>;  // the point that made it comes last
  using Triangles = std::list<Triangle>;
  using Place = Triangles::iterator;

  double orientation(const Triangle& t) const {
    return cross(points_[t[1]] - points_[t[0]], points_[t[2]] - points_[t[1]]);
  }

  // A point that coincides with an earlier one belongs to no triangle and is left out.
  void insert(int32_t index) {
    const Vector p = points_[index];
    const Place none = triangles_.end();
    Place inside = none, firstOnEdge = none, lastOnEdge = none;
    for (Place t = triangles_.begin(); t != none; ++t) {
      const Vector a = points_[(*t)[0]], b = points_[(*t)[1]], c = points_[(*t)[2]];
      const std::array<double, 3> sides = {cross(b - a, p - b), cross(c - b, p - c), cross(a - c, p - a)};
      const auto positive = std::ranges::count_if(sides, [](double side) { return side > 0; });
      if (positive == 3) {
        inside = t;
      } else if (positive == 2 && std::ranges::count(sides, 0.0) == 1) {
        (firstOnEdge == none ? firstOnEdge : lastOnEdge) = t;
      }
    }
    if (lastOnEdge != none) {
      split(firstOnEdge, index);
      split(lastOnEdge, index);
    } else if (inside != none) {
      split(inside, index);
    }
  }

  void split(Place old, int32_t index) {
    const auto [a, b, c] = *old;
    std::array<Place, 3> parts;
    int count = 0;
    Place last = old;
    for (const Triangle& part : {Triangle{a, b, index}, Triangle{b, c, index}, Triangle{c, a, index}})
      if (orientation(part) != 0) parts[count++] = last = triangles_.insert(std::next(last), part);
    triangles_.erase(old);
    for (int i = 0; i < count; ++i) legalise(parts[i]);
  }

  // The triangle on the other side of the edge between the first two vertices of `t`, and its third vertex.
  Place neighbour(const Triangle& t, int32_t& opposite) {
    return std::ranges::find_if(triangles_, [&](const Triangle& other) {
      if (std::ranges::count(other, t[0]) + std::ranges::count(other, t[1]) < 2) return false;
      opposite = *std::ranges::find_if(other, [&](int32_t vertex) { return vertex != t[0] && vertex != t[1]; });
      return cross(points_[t[1]] - points_[t[0]], points_[opposite] - points_[t[1]]) < 0;
    });
  }

  bool isInCircle(int32_t vertex, const Triangle& t) const {
    // Seen from the new point, which is never a corner: near distances stay exact beside the far ones.
    const Vector u = points_[t[0]] - points_[t[2]], v = points_[t[1]] - points_[t[2]],
                 w = points_[vertex] - points_[t[2]];
    return u.squared() * cross(v, w) + v.squared() * cross(w, u) + w.squared() * cross(u, v) < 0;
  }

  void legalise(Place t) {
    int32_t d = 0;
    const Place other = neighbour(*t, d);
    if (other == triangles_.end() || !isInCircle(d, *t)) return;
    const auto [a, b, c] = *t;
    const Triangle left = {a, d, c}, right = {d, b, c};
    if (orientation(left) == 0 || orientation(right) == 0) return;
    const Place leftPlace = triangles_.insert(std::next(t), left);
    const Place rightPlace = triangles_.insert(std::next(leftPlace), right);
    triangles_.erase(t);
    triangles_.erase(other);
    legalise(leftPlace);
    legalise(rightPlace);
  }

  Vector* points_;
  Triangles triangles_;
};

}  // namespace

std::vector<uint32_t> triangulate(OutlinePoints points) {
  std::vector<Vector> positions(kCorners + points.size());
  return DelaunayMesh(positions.data(), points).indices();
}

}  // namespace kelo

using namespace kelo;

int64_t VCreateTriDelaunay(void* pool, const int32_t* points, int64_t count, VTRILIST* triangles) {
  constexpr char kName[] = "VCreateTriDelaunay";
  constexpr int64_t kCannotStart = 4;
  triangles->i64TriNum = 0;
  // A list that arrives with indices isn't ours to free.
  const bool taken = std::exchange(triangles->pi32Tri, nullptr) != nullptr;
  const OwnedBuffer<Vector> positions(nullptr, std::max<int64_t>(count, 0) + kCorners, kName);
  if (!positions) return imageLog.failure(kName, kCannotStart);
  try {
    const std::vector<uint32_t> indices = DelaunayMesh(positions.get(), pointsOf(points, count)).indices();
    triangles->i64TriNum = static_cast<int64_t>(indices.size() / 3);
    const auto bytes = static_cast<int64_t>(indices.size() * sizeof(int32_t));
    if (!taken) triangles->pi32Tri = static_cast<int32_t*>(poolAlloc(pool, bytes, kName));
    if (!triangles->pi32Tri) return resultOf(imageLog.allocationFailure(std::ssize(indices)));
    std::ranges::copy(indices, triangles->pi32Tri);
    return kOk;
  } catch (const std::bad_alloc&) {
    return resultOf(imageLog.allocationFailure(3 * count));
  }
}
