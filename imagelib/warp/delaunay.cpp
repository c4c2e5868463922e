// Delaunay triangulation of small point sets: points join one by one, and edges flip until every triangle's circle is
// empty again.
#include "imagelib/warp/delaunay.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <list>
#include <span>

#include "imagelib/base/exception_guard.h"
#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/curves.h"

namespace kelo {
namespace {

// Further out than any picture reaches. Up to here 64 bits hold the products of two distances, 128 those of four.
constexpr int64_t kReach = int64_t{1} << 29;

struct Vector {
  int64_t x, y;

  friend Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y}; }
  friend Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y}; }
};

int64_t dot(Vector a, Vector b) { return a.x * b.x + a.y * b.y; }
int64_t cross(Vector a, Vector b) { return a.x * b.y - a.y * b.x; }

// The mesh starts as one triangle around the whole plane, whose corners are its first three vertices. They lie
// infinitely far away, all equally far, in these directions.
constexpr std::array<Vector, 3> kCorners = {{{0, 5}, {-4, -3}, {4, -3}}};
constexpr int32_t kFirstPoint = kCorners.size();

bool isCorner(int32_t vertex) { return vertex < kFirstPoint; }

class DelaunayMesh {
 public:
  // `vertices` has room for the corners and the given points.
  DelaunayMesh(Vector* vertices, PixelSpan given) : vertices_(vertices) {
    std::ranges::copy(kCorners, vertices_);
    triangles_.push_back({0, 1, 2});
    int32_t vertex = kFirstPoint;
    for (const auto [x, y] : given) {
      vertices_[vertex] = {std::clamp<int64_t>(x, -kReach, kReach), std::clamp<int64_t>(y, -kReach, kReach)};
      insert(vertex++);
    }
    triangles_.remove_if([](const Triangle& t) { return std::ranges::any_of(t, isCorner); });
  }

  // Of the given points.
  std::vector<uint32_t> indices() const {
    std::vector<uint32_t> indices;
    indices.reserve(3 * triangles_.size());
    for (const Triangle& triangle : triangles_)
      for (const int32_t vertex : triangle) indices.push_back(static_cast<uint32_t>(vertex - kFirstPoint));
    return indices;
  }

 private:
  using Triangle = std::array<int32_t, 3>;  // counterclockwise where y points up; the point that made it comes last
  using Triangles = std::list<Triangle>;
  using Place = Triangles::iterator;

  // Above 0 to the left of the edge from one vertex to another, 0 on its line.
  int64_t side(int32_t from, int32_t to, Vector p) const {
    if (isCorner(from) && isCorner(to)) return 1;
    if (isCorner(to)) return cross(vertices_[to], p - vertices_[from]);
    if (isCorner(from)) return cross(p - vertices_[to], vertices_[from]);
    return cross(vertices_[to] - vertices_[from], p - vertices_[from]);
  }

  void insert(int32_t vertex) {
    const Vector p = vertices_[vertex];
    std::array<Place, 2> around;  // two when the point lies on their common edge
    int count = 0;
    for (Place t = triangles_.begin(); t != triangles_.end(); ++t) {
      const auto [a, b, c] = *t;
      const std::array<int64_t, 3> sides = {side(a, b, p), side(b, c, p), side(c, a, p)};
      if (std::ranges::min(sides) < 0) continue;
      if (std::ranges::count(sides, 0) > 1) return;  // coincides with an earlier point and belongs to no triangle
      around[count++] = t;
    }

    std::array<Place, 4> parts;
    int partCount = 0;
    for (const Place old : std::span(around).first(count)) {
      const Place next = std::next(old);
      for (int i = 0; i < 3; ++i) {
        const int32_t from = (*old)[i], to = (*old)[(i + 1) % 3];
        if (side(from, to, p) != 0) parts[partCount++] = triangles_.insert(next, {from, to, vertex});
      }
      triangles_.erase(old);
    }
    for (const Place part : std::span(parts).first(partCount)) legalise(part);
  }

  // Flips the edge that lies opposite the newest point if the circle of the triangle behind it holds that point.
  void legalise(Place t) {
    const auto [a, b, p] = *t;
    for (Place other = triangles_.begin(); other != triangles_.end(); ++other)
      for (int i = 0; i < 3; ++i) {
        if ((*other)[i] != b || (*other)[(i + 1) % 3] != a) continue;
        const int32_t opposite = (*other)[(i + 2) % 3];
        if (!isInCircle({b, a, opposite}, vertices_[p])) return;
        const Place left = triangles_.insert(std::next(t), {a, opposite, p});
        const Place right = triangles_.insert(std::next(left), {opposite, b, p});
        triangles_.erase(t);
        triangles_.erase(other);
        legalise(left);
        legalise(right);
        return;
      }
  }

  bool isInCircle(Triangle t, Vector p) const {
    // Corners last.
    while (isCorner(t[0]) || (isCorner(t[1]) && !isCorner(t[2]))) std::ranges::rotate(t, t.begin() + 1);
    const Vector a = vertices_[t[0]], b = vertices_[t[1]], c = vertices_[t[2]];
    // A circle through a corner is so large that its rim is a straight line.
    if (isCorner(t[1])) return dot(b + c, p - a) > 0;
    if (isCorner(t[2])) return cross(b - a, p - a) > 0;
    const Vector u = a - p, v = b - p, w = c - p;
    const auto product = [](int64_t x, int64_t y) { return static_cast<__int128>(x) * y; };
    return product(dot(u, u), cross(v, w)) + product(dot(v, v), cross(w, u)) + product(dot(w, w), cross(u, v)) > 0;
  }

  Vector* vertices_;
  Triangles triangles_;
};

}  // namespace

std::vector<uint32_t> triangulate(PixelSpan points) {
  std::vector<Vector> vertices(kCorners.size() + points.size());
  return DelaunayMesh(vertices.data(), points).indices();
}

}  // namespace kelo

using namespace kelo;

int64_t VCreateTriDelaunay(void* pool, const int32_t* points, int64_t count, VTRILIST* triangles) {
  constexpr char kName[] = "VCreateTriDelaunay";
  constexpr int64_t kCannotStart = 4;
  triangles->i64TriNum = 0;
  // A list that arrives with indices isn't ours to free.
  const bool taken = std::exchange(triangles->pi32Tri, nullptr) != nullptr;
  const OwnedBuffer<Vector> vertices(nullptr, std::max<int64_t>(count, 0) + kFirstPoint, kName);
  if (!vertices) return imageLog.failure(kName, kCannotStart);
  const Status status = guarded([&]() -> Status {
    const std::vector<uint32_t> indices = DelaunayMesh(vertices.get(), pointsOf(points, count)).indices();
    triangles->i64TriNum = static_cast<int64_t>(indices.size() / 3);
    const auto bytes = static_cast<int64_t>(indices.size() * sizeof(int32_t));
    if (!taken) triangles->pi32Tri = static_cast<int32_t*>(poolAlloc(pool, bytes, kName));
    if (!triangles->pi32Tri) return Cause::kNoMemory;
    std::ranges::copy(indices, triangles->pi32Tri);
    return {};
  });
  return resultOf(status.ok() ? status : imageLog.allocationFailure(3 * triangles->i64TriNum));
}
