#include "engines/face_shape/straight_background.h"

#include <Eigen/Dense>
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "engines/face_shape/band_solver.h"
#include "engines/face_shape/face_shape_log.h"
#include "engines/face_shape/free_lines.h"

namespace kelo {
namespace {

// What pulls at a node, per square of a cell. Where something moves sideways, all above and below it goes with it, and
// an upright line stays straight; where it moves up or down, its row does.
constexpr double kAlongLine = 60, kAcrossLine = 1, kBorder = 1e9;
// Lines through a head soften what happens in a few cells. Stored levels count on it: an eye grows less than its mesh.
constexpr double kHead = 3.5 * kAlongLine;
// What keeps a head that may shift in its place.
constexpr double kPlace = 10;

constexpr int kSamples = 4;  // along each side of a cell
constexpr double kSample = kHead / (kSamples * kSamples);

// Lines of nodes along the shorter side, which keeps the numbers of neighbours close to each other.
class Lines {
 public:
  explicit Lines(const WarpGrid& grid)
      : nodes(std::min(grid.rows(), grid.columns())),
        count(std::max(grid.rows(), grid.columns())),
        areUpright_(grid.rows() < grid.columns()) {}

  // Of a node of the grid, line by line.
  int numberOf(int node) const { return areUpright_ ? node % count * nodes + node / count : node; }
  int nodeAt(int line, int place) const { return areUpright_ ? place * count + line : line * nodes + place; }
  // For moves sideways, or up and down. What lies on the frame's border stays on it.
  LineTies ties(bool sideways) const {
    return sideways == areUpright_ ? LineTies{kAlongLine, kAcrossLine, false} : LineTies{kAcrossLine, kAlongLine, true};
  }

  // Whether a node lies on the border that it must not leave.
  bool stays(int line, int place, const LineTies& ties) const {
    return ties.endsStay ? place == 0 || place == nodes - 1 : line == 0 || line == count - 1;
  }

  const int nodes, count;  // of each line, and of lines

 private:
  bool areUpright_;
};

// Calls use(place, where it goes) for places that lie evenly on a head.
template <class Use>
void forEachSample(const Deformation& head, PointF cell, Use&& use) {
  const PointF step = cell * (1.0f / kSamples);
  for (size_t i = 0; i < head.triangles.size(); i += 3) {
    const auto corners = head.triangles.subspan(i, 3);
    if (std::ranges::any_of(corners, [&](uint32_t point) { return head.distances[point] >= kFarFromHead; })) continue;
    const PointF a = head.from[corners[0]], toB = head.from[corners[1]] - a, toC = head.from[corners[2]] - a;
    const float area = toB.x * toC.y - toB.y * toC.x;
    if (area == 0) continue;
    const PointF perX = PointF{toC.y, -toB.y} * (1 / area), perY = PointF{-toC.x, toB.x} * (1 / area);
    std::array<PointF, 3> moves;
    std::ranges::transform(corners, moves.begin(), [&](uint32_t point) { return head.to[point] - head.from[point]; });
    const float distances[] = {head.distances[corners[0]], head.distances[corners[1]], head.distances[corners[2]]};

    const auto [left, right] = std::minmax({a.x, a.x + toB.x, a.x + toC.x});
    const auto [top, bottom] = std::minmax({a.y, a.y + toB.y, a.y + toC.y});
    for (float y = (std::floor(top / step.y) + 0.5f) * step.y; y <= bottom; y += step.y)
      for (float x = (std::floor(left / step.x) + 0.5f) * step.x; x <= right; x += step.x) {
        const auto [ofB, ofC] = perX * (x - a.x) + perY * (y - a.y);  // what the corners have to say
        const float ofA = 1 - ofB - ofC;
        if (std::min({ofA, ofB, ofC}) < kLeastShare) continue;
        if (distances[0] * ofA + distances[1] * ofB + distances[2] * ofC > 1) continue;
        use(PointF{x, y}, PointF{x, y} + moves[0] * ofA + moves[1] * ofB + moves[2] * ofC);
      }
  }
}

template <class Use>
void forEachSample(const HeadShape& head, PointF cell, Use&& use) {
  Deformation skullBack = head.skull;
  std::swap(skullBack.from, skullBack.to);
  forEachSample(head.face, cell, [&](PointF raised, PointF moved) { use(skullBack(raised), moved); });
  forEachSample(skullBack, cell, [&](PointF raised, PointF place) { use(place, head.face(raised)); });
}

// What the heads ask of the nodes, in the order of `Lines`: how far to go, and how much each head that may shift has to
// say.
struct HeadPulls {
  HeadPulls(std::span<const HeadShape> heads, const WarpGrid& grid, const Lines& lines);

  // An entry of a symmetric matrix. Only nodes that share a triangle have any.
  void hold(int a, int b, double value) {
    const auto [first, last] = std::minmax(a, b);
    held[first][std::ranges::find(steps, last - first) - steps.begin()] += value;
  }
  bool reaches(const Lines& lines, int line) const {
    const auto nodes = std::span(held).subspan(static_cast<size_t>(line) * lines.nodes, lines.nodes);
    return std::ranges::any_of(nodes, [](const auto& entries) { return entries[0] != 0; });
  }

  std::array<int, 4> steps;                 // to a node itself, and to those that come after it
  std::vector<std::array<double, 4>> held;  // a node with each of them
  Eigen::MatrixX2d ofNodes, ofHeads;
  Eigen::MatrixXd says;
  Eigen::ArrayXd looseness;    // of the heads that may shift
  int firstLine = 0, endLine;  // all others are free
};

bool isLoose(const HeadShape& head) { return head.looseness > 0; }

HeadPulls::HeadPulls(std::span<const HeadShape> heads, const WarpGrid& grid, const Lines& lines)
    : steps{0, 1, lines.nodes, lines.nodes + 1},
      held(grid.from.size()),
      ofNodes(Eigen::MatrixX2d::Zero(std::ssize(grid.from), 2)),
      ofHeads(Eigen::MatrixX2d::Zero(std::ranges::count_if(heads, isLoose), 2)),
      says(Eigen::MatrixXd::Zero(std::ssize(grid.from), ofHeads.rows())),
      looseness(ofHeads.rows()),
      endLine(lines.count) {
  int shifting = 0;
  for (const HeadShape& head : heads) {
    forEachSample(head, grid.cell(), [&](PointF place, PointF moved) {
      const Eigen::RowVector2d pull = kSample * Eigen::RowVector2d(moved.x - place.x, moved.y - place.y);
      if (isLoose(head)) ofHeads.row(shifting) += pull;
      const auto corners = grid.around(place);
      for (size_t i = 0; i < corners.size(); ++i) {
        const auto [corner, share] = corners[i];
        const int node = lines.numberOf(corner);
        ofNodes.row(node) += share * pull;
        if (isLoose(head)) says(node, shifting) += kSample * share;
        for (size_t j = 0; j <= i; ++j) hold(node, lines.numberOf(corners[j].node), kSample * share * corners[j].share);
      }
    });
    if (isLoose(head)) looseness(shifting++) = head.looseness;
  }
  while (firstLine < endLine - 1 && !reaches(lines, firstLine)) ++firstLine;
  while (firstLine < endLine - 1 && !reaches(lines, endLine - 1)) --endLine;
}

// The equations of the lines that heads reach.
BandSolver equationsOf(const HeadPulls& heads, const Lines& lines, const LineTies& ties) {
  const int nodes = lines.nodes, first = heads.firstLine * nodes, count = heads.endLine * nodes - first;
  BandSolver solver(count, nodes + 1);
  // Makes it cost energy when two nodes move differently.
  const auto tie = [&](int node, int step, double strength) {
    solver.column(node)[0] += strength;
    solver.column(node + step)[0] += strength;
    solver.column(node)[step] -= strength;
  };
  for (int node = 0; node < count; ++node) {
    for (size_t i = 0; i < heads.steps.size(); ++i) solver.column(node)[heads.steps[i]] += heads.held[first + node][i];
    if (node % nodes < nodes - 1) tie(node, 1, ties.within);
    if (node + nodes < count) tie(node, nodes, ties.between);
    if (lines.stays(heads.firstLine + node / nodes, node % nodes, ties)) solver.column(node)[0] += kBorder;
  }
  return solver;
}

// How far each node goes in one direction.
Status findMoves(const HeadPulls& heads, const Lines& lines, int axis, Eigen::VectorXd& moves) {
  const LineTies ties = lines.ties(axis == 0);
  const int nodes = lines.nodes, first = heads.firstLine * nodes, count = heads.endLine * nodes - first;
  const int before = heads.firstLine, after = lines.count - heads.endLine;
  const Stopwatch building;
  const FreeLines freeLines(nodes, std::max(before, after), ties);
  BandSolver solver = equationsOf(heads, lines, ties);
  freeLines.tie(before, 0, solver);
  freeLines.tie(after, count - nodes, solver);
  shapeLog.progress("Martix Building time=%.2fms\n", building.milliseconds());
  const Stopwatch factorization;
  if (!solver.factorize()) return Cause::kFailed;
  shapeLog.progress("Matrix factorization time=%.2fms\n", factorization.milliseconds());

  Eigen::VectorXd found = heads.ofNodes.col(axis).segment(first, count);
  solver.solve(found.data());
  if (heads.says.cols() > 0) {
    // Every node gives way to a shift of a head, and each head shifts to where the least gives way.
    const auto says = heads.says.middleRows(first, count);
    Eigen::MatrixXd givingWay = says;
    for (int head = 0; head < says.cols(); ++head) solver.solve(givingWay.col(head).data());
    Eigen::MatrixXd effort = -says.transpose() * givingWay;
    effort.diagonal() += says.colwise().sum().transpose();
    effort.diagonal() = effort.diagonal().array() / heads.looseness + kPlace;
    found += givingWay * effort.ldlt().solve(says.transpose() * found - heads.ofHeads.col(axis));
  }

  moves = Eigen::VectorXd::Zero(heads.ofNodes.rows());
  moves.segment(first, count) = found;
  freeLines.follow(&moves[first], before, -nodes);
  freeLines.follow(&moves[first + count - nodes], after, nodes);
  return {};
}

}  // namespace

Status carry(std::span<const HeadShape> heads, Threads threads, WarpGrid& grid) {
  const Stopwatch timer;
  const Lines lines(grid);
  const HeadPulls pulls(heads, grid, lines);
  KELO_RETURN_IF_ERROR(parallelFor(threads, 2, [&](int axis) -> Status {
    Eigen::VectorXd moves;
    KELO_RETURN_IF_ERROR(findMoves(pulls, lines, axis, moves));
    const auto coordinate = axis == 0 ? &PointF::x : &PointF::y;
    const float last = grid.from.back().*coordinate;
    for (int line = 0, number = 0; line < lines.count; ++line)
      for (int place = 0; place < lines.nodes; ++place, ++number) {
        if (lines.stays(line, place, lines.ties(axis == 0))) continue;
        float& to = grid.to[lines.nodeAt(line, place)].*coordinate;
        to = std::clamp(to + static_cast<float>(moves[number]), 0.0f, last);
      }
    return {};
  }));
  grid.unfold();
  shapeLog.progress("%s time=%.2fms\n", "FS10OptimizeMesh", timer.milliseconds());
  return {};
}

}  // namespace kelo
