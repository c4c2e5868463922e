/*
 * Both maps are fitted once, in their constructors, and then applied to one point at a time by
 * calling them. Similarity sums how the paired points lie around their two centres and keeps a
 * pair of factors. ThinPlate turns the pairs into linear equations with pulls(), has solve() work
 * them out and keeps the weights. Its call sums the same pulls with those weights, so the order in
 * which pulls() lists them ties both steps together.
 */
#include "standins/zapt/point_maps.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace kelo::zapt {
namespace {

PointF centreOf(std::span<const PointF> points) {
  return std::accumulate(points.begin(), points.end(), PointF{}) * (1 / static_cast<float>(points.size()));
}

// Gauss and Jordan, the largest pivot first: afterwards the columns behind the square hold the solutions.
void solve(std::vector<std::vector<double>>& rows) {
  for (size_t pivot = 0; pivot < rows.size(); ++pivot) {
    const auto size = [&](const std::vector<double>& row) { return std::abs(row[pivot]); };
    // A fixed point's pull on itself is 0, so the plate's diagonal starts with zeros; without this
    // swap the first factor would divide by one.
    std::swap(rows[pivot], *std::max_element(rows.begin() + pivot, rows.end(),
                                             [&](const auto& a, const auto& b) { return size(a) < size(b); }));
    const std::vector<double>& top = rows[pivot];
    for (auto& row : rows) {
      if (&row == &top) continue;
      const double factor = row[pivot] / top[pivot];
      for (size_t i = pivot; i < row.size(); ++i) row[i] -= factor * top[i];
    }
  }
  for (size_t i = 0; i < rows.size(); ++i)
    for (size_t j = rows.size(); j < rows[i].size(); ++j) rows[i][j] /= rows[i][i];
}

}  // namespace

Similarity::Similarity(std::span<const PointF> from, std::span<const PointF> to)
    : centreFrom_(centreOf(from)), centreTo_(centreOf(to)) {
  // Starting above zero keeps the divisions defined for a single pair, where a is zero: both
  // factors become 0 and every point maps to centreTo_.
  float spread = 1e-6f;
  for (size_t i = 0; i < from.size(); ++i) {
    const PointF a = from[i] - centreFrom_, b = to[i] - centreTo_;
    along_ += a.x * b.x + a.y * b.y;
    // For (-1, 0) and (1, 0) going to (0, -1) and (0, 1), along_ sums to 0 and across_ to 2;
    // divided by the spread of 2 that is a quarter turn.
    across_ += a.x * b.y - a.y * b.x;
    spread += a.x * a.x + a.y * a.y;
  }
  along_ /= spread;
  across_ /= spread;
}

PointF Similarity::operator()(PointF point) const {
  const PointF p = point - centreFrom_;
  return centreTo_ + PointF{along_ * p.x - across_ * p.y, across_ * p.x + along_ * p.y};
}

ThinPlate::ThinPlate(std::span<const PointF> from, std::span<const PointF> to) : from_(from.begin(), from.end()) {
  std::vector<std::vector<double>> rows;
  for (size_t i = 0; i < from.size(); ++i) {
    rows.push_back(pulls(from[i]));
    rows.back().insert(rows.back().end(), {to[i].x, to[i].y});
  }
  // The pulls cancel out far away, so that only the tilt is left there.
  for (size_t tilt = from.size(); tilt < from.size() + 3; ++tilt) {
    // The last two columns stay 0, which makes the weights, and their products with x and y, sum
    // to zero. The points must be distinct and not all on one line, or the system has no single
    // solution.
    std::vector<double> row(from.size() + 5);
    for (size_t i = 0; i < from.size(); ++i) row[i] = rows[i][tilt];
    rows.push_back(row);
  }
  solve(rows);
  for (const std::vector<double>& row : rows) weights_.push_back({row[row.size() - 2], row.back()});
}

// That of each fixed point, then those that tilt the plate as a whole.
std::vector<double> ThinPlate::pulls(PointF point) const {
  std::vector<double> pulls;
  for (const PointF fixed : from_) {
    const PointF way = point - fixed;
    const double squared = double{way.x} * way.x + double{way.y} * way.y;
    // At a fixed point the logarithm would be minus infinity and the product NaN, so the limit, 0,
    // is used.
    pulls.push_back(squared > 0 ? squared * std::log(squared) : 0);
  }
  pulls.insert(pulls.end(), {1, point.x, point.y});
  return pulls;
}

PointF ThinPlate::operator()(PointF point) const {
  double x = 0, y = 0;
  const std::vector<double> pulls = this->pulls(point);
  for (size_t i = 0; i < pulls.size(); ++i) {
    x += weights_[i][0] * pulls[i];
    y += weights_[i][1] * pulls[i];
  }
  return {static_cast<float>(x), static_cast<float>(y)};
}

}  // namespace kelo::zapt
