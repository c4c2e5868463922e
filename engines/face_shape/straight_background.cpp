#include "engines/face_shape/straight_background.h"

#include <Eigen/Dense>
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "engines/face_shape/band_solver.h"

namespace kelo {
namespace {

// What pulls at a node, per square of a cell. Where something moves sideways, all above and below it goes with it, and
// an upright line stays straight; where it moves up or down, its row does.
constexpr double kAlongLine = 60, kAcrossLine = 1, kHead = 800, kBorder = 1e9;
// What keeps a whole head in its place: little beside a border or another head, whose background would have to stretch.
constexpr double kPlace = 10;

constexpr int kSamples = 4;  // along each side of a cell
constexpr double kSample = kHead / (kSamples * kSamples);

// Numbers the nodes along the shorter side, which keeps neighbours close to each other.
class Numbers {
 public:
  explicit Numbers(const WarpGrid& grid) : columns_(grid.columns()), rows_(grid.rows()) {}
  int operator[](int node) const { return rows_ < columns_ ? node % columns_ * rows_ + node / columns_ : node; }
  // How far the numbers of two neighbours may lie apart.
  int width() const { return std::min(rows_, columns_) + 1; }

 private:
  int columns_, rows_;
};

// A symmetric matrix over the nodes. Only those that share a triangle have entries.
class NodeMatrix {
 public:
  explicit NodeMatrix(const WarpGrid& grid) : columns_(grid.columns()), entries_(grid.from.size()) {}

  void add(int a, int b, double value) {
    const int step = std::abs(a - b);
    entries_[std::min(a, b)][step < 2 ? step : step - columns_ + 2] += value;
  }
  // Makes it cost energy when two nodes move differently.
  void tie(int a, int b, double strength) {
    add(a, a, strength);
    add(b, b, strength);
    add(a, b, -strength);
  }

  void numbered(const Numbers& numbers, BandSolver& solver) const {
    const int steps[] = {0, 1, columns_, columns_ + 1};
    for (int node = 0; node < static_cast<int>(entries_.size()); ++node) {
      for (int i = 0; i < 4; ++i) {
        if (entries_[node][i] == 0) continue;
        const auto [column, row] = std::minmax({numbers[node], numbers[node + steps[i]]});
        solver.at(row, column) = entries_[node][i];
      }
    }
  }

 private:
  int columns_;
  std::vector<std::array<double, 4>> entries_;  // with itself, and with the next to the right, below and below that
};

// Calls use(place, where it goes) for places that lie evenly on a head.
template <class Use>
void forEachSample(const Deformation& head, PointF cell, Use&& use) {
  const PointF step = cell * (1.0f / kSamples);
  for (size_t i = 0; i < head.triangles.size(); i += 3) {
    const auto corners = head.triangles.subspan(i, 3);
    if (std::ranges::any_of(corners, [&](uint32_t point) { return static_cast<int>(point) >= head.headPoints; }))
      continue;
    const PointF a = head.from[corners[0]], b = head.from[corners[1]], c = head.from[corners[2]];
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    for (float y = (std::floor(top / step.y) + 0.5f) * step.y; y <= bottom; y += step.y)
      for (float x = (std::floor(left / step.x) + 0.5f) * step.x; x <= right; x += step.x)
        if (const std::optional<PointF> moved = head.moved(i, {x, y})) use(PointF{x, y}, *moved);
  }
}

template <class Use>
void forEachSample(const HeadShape& head, PointF cell, Use&& use) {
  Deformation skullBack = head.skull;
  std::swap(skullBack.from, skullBack.to);
  forEachSample(head.face, cell, [&](PointF raised, PointF moved) { use(skullBack(raised), moved); });
  forEachSample(skullBack, cell, [&](PointF raised, PointF place) { use(place, head.face(raised)); });
}

// Whether a node has to stay in its column, or its row.
bool isOnBorder(const WarpGrid& grid, int node, bool sideways) {
  const int place = sideways ? node % grid.columns() : node / grid.columns();
  return place == 0 || place == (sideways ? grid.columns() : grid.rows()) - 1;
}

// Ties the nodes to their neighbours, for moves sideways or up and down.
void tieNodes(const WarpGrid& grid, bool sideways, NodeMatrix& matrix) {
  for (int row = 0, node = 0; row < grid.rows(); ++row) {
    for (int column = 0; column < grid.columns(); ++column, ++node) {
      if (column > 0) matrix.tie(node - 1, node, sideways ? kAcrossLine : kAlongLine);
      if (row > 0) matrix.tie(node - grid.columns(), node, sideways ? kAlongLine : kAcrossLine);
      if (isOnBorder(grid, node, sideways)) matrix.add(node, node, kBorder);
    }
  }
}

}  // namespace

Status carry(std::span<const HeadShape> heads, WarpGrid& grid) {
  const auto nodes = static_cast<int>(grid.from.size()), headCount = static_cast<int>(heads.size());
  const Numbers numbers(grid);
  // What the heads ask of the nodes: how far to go, and how much each head has to say.
  NodeMatrix hold(grid);
  Eigen::MatrixX2d pulls = Eigen::MatrixX2d::Zero(nodes, 2), headPulls = Eigen::MatrixX2d::Zero(headCount, 2);
  Eigen::MatrixXd says = Eigen::MatrixXd::Zero(nodes, headCount);
  for (int head = 0; head < headCount; ++head) {
    forEachSample(heads[head], grid.cell(), [&](PointF place, PointF moved) {
      const Eigen::RowVector2d pull = kSample * Eigen::RowVector2d(moved.x - place.x, moved.y - place.y);
      headPulls.row(head) += pull;
      const auto corners = grid.around(place);
      for (size_t i = 0; i < corners.size(); ++i) {
        const auto [node, share] = corners[i];
        pulls.row(numbers[node]) += share * pull;
        says(numbers[node], head) += kSample * share;
        for (size_t j = 0; j <= i; ++j) hold.add(node, corners[j].node, kSample * share * corners[j].share);
      }
    });
  }

  BandSolver solver(nodes, numbers.width());
  for (const int axis : {0, 1}) {
    NodeMatrix matrix = hold;
    tieNodes(grid, axis == 0, matrix);
    solver.clear();
    matrix.numbered(numbers, solver);
    if (!solver.factorize()) return Cause::kFailed;
    // Every node gives way to a shift of a head, and each head shifts to where the least gives way.
    Eigen::VectorXd still = pulls.col(axis);
    solver.solve(still.data());
    Eigen::MatrixXd givingWay = says;
    for (int head = 0; head < headCount; ++head) solver.solve(givingWay.col(head).data());
    Eigen::MatrixXd effort = -says.transpose() * givingWay;
    effort.diagonal() += says.colwise().sum().transpose();
    effort.diagonal().array() += kPlace;
    const Eigen::VectorXd shifts = effort.ldlt().solve(says.transpose() * still - headPulls.col(axis));
    const Eigen::VectorXd moves = still + givingWay * shifts;
    const auto coordinate = axis == 0 ? &PointF::x : &PointF::y;
    for (int node = 0; node < nodes; ++node) {
      if (isOnBorder(grid, node, axis == 0)) continue;
      float& place = grid.to[node].*coordinate;
      place = std::clamp(place + static_cast<float>(moves[numbers[node]]), 0.0f, grid.from.back().*coordinate);
    }
  }
  grid.unfold();
  return {};
}

}  // namespace kelo
