/*
 * Draws antialiased shapes, gradients and noise into planes of 8-bit values, and softens and
 * combines such masks. smoothCurve, ellipse and stroke only make points; fill turns an outline
 * into edges, gathers their coverage row by row in RowCoverage and blends the value in through
 * layRow, which lay and fillSoftEllipse use too. fillGradient and fillNoise replace what the plane
 * held, while feather and intersect change a mask in place. Nothing is kept between calls.
 */
#include "face_model/painter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "imagelib/base/divide_by_255.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

constexpr int kCurveSteps = 8;  // straight pieces between two points of a curve

// Coverage 0 keeps the target and 255 replaces it. With target 100, value 200 and coverage 51 the
// result is (100 * 204 + 200 * 51) / 255 = 120.
void layRow(uint8_t* target, const uint8_t* coverage, int width, uint8_t value) {
  for (int x = 0; x < width; ++x)
    target[x] = static_cast<uint8_t>(divideBy255(target[x] * (255 - coverage[x]) + value * coverage[x]));
}

void multiplyRow(uint8_t* target, const uint8_t* factors, int width) {
  for (int x = 0; x < width; ++x) target[x] = static_cast<uint8_t>(divideBy255(target[x] * factors[x]));
}

// Pixels of a plane that lie between two coordinates, in full or in part.
struct Span {
  // Must be declared before `end`, whose initializer uses it as lower bound so that the size never
  // becomes negative.
  int first;
  int end;

  // Rounds outwards and cuts off at the plane: from 2.3 to 5.1 gives the columns 2 to 5, with
  // `end` at 6.
  Span(float low, float high, int size)
      : first(std::clamp(saturate<int>(std::floor(low)), 0, size)),
        end(std::clamp(saturate<int>(std::ceil(high)), first, size)) {}
  int size() const { return end - first; }
};

float smoothStep(float t) { return t * t * (3 - 2 * t); }

// Between evenly spread values, at a share from 0 to 1 of the way.
float valueAlong(std::initializer_list<float> values, float share) {
  // Needs at least one value. For {0, 4, 2} and a share of 0.75 the place is 1.5, halfway from 4
  // to 2, which gives 3. At a share of 1 both neighbours are the last value.
  const size_t last = values.size() - 1;
  const float place = share * static_cast<float>(last);
  const size_t before = std::min(static_cast<size_t>(place), last);
  const float from = values.begin()[before], to = values.begin()[std::min(before + 1, last)];
  return from + (to - from) * (place - static_cast<float>(before));
}

// A side of a shape.
struct Edge {
  float top;
  float bottom;
  float x;  // at the top
  float slope;
  float direction;  // 1 on the way down, -1 on the way up
};

// The last point is joined to the first, so outlines needn't repeat it. Level sides are left out:
// they cover no height, and their slope would divide by zero. The order by top is what lets fill
// stop looking at the first edge that starts below its row.
std::vector<Edge> edgesFromTop(const Path& shape) {
  std::vector<Edge> edges;
  for (size_t i = 0; i < shape.size(); ++i) {
    const PointF from = shape[i], to = shape[(i + 1) % shape.size()];
    if (from.y == to.y) continue;
    const bool down = from.y < to.y;
    const PointF top = down ? from : to, bottom = down ? to : from;
    edges.push_back({top.y, bottom.y, top.x, (bottom.x - top.x) / (bottom.y - top.y), down ? 1.0f : -1.0f});
  }
  std::stable_sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.top < b.top; });
  return edges;
}

// One row of pixels, each with the part of it that a shape covers more than its left neighbour.
class RowCoverage {
 public:
  // With `first_` at the width and `end_` at 0 the range of touched columns is empty, and the
  // first edge sets both.
  explicit RowCoverage(int width) : steps_(width), coverage_(width), first_(width) {}

  // Cuts the edge down to its part within row y and adds nothing if there is none, so edges that
  // are already over may be passed again.
  void add(const Edge& edge, int y) {
    const float top = std::max(edge.top, static_cast<float>(y));
    const float bottom = std::min(edge.bottom, static_cast<float>(y + 1));
    if (top >= bottom) return;
    const float x0 = edge.x + (top - edge.top) * edge.slope;
    const float x1 = edge.x + (bottom - edge.top) * edge.slope;
    // addSlope needs its columns in ascending order. Which way the edge runs survives in the sign
    // of the height.
    addSlope(std::min(x0, x1), std::max(x0, x1), (bottom - top) * edge.direction);
  }

  // Lays the value over the target's row and starts anew.
  void lay(uint8_t* target, uint8_t value) {
    float covered = 0;
    for (int x = first_; x < end_; ++x) {
      // The running sum turns steps back into coverage, and the exchange clears them for the next
      // row.
      covered += std::exchange(steps_[x], 0.0f);
      // An outline may run either way round, so the sum may be negative. Where parts with the same
      // direction overlap it exceeds 1 and is capped.
      coverage_[x] = static_cast<uint8_t>(std::min(std::abs(covered), 1.0f) * 255 + 0.5f);
    }
    if (first_ < end_) layRow(target + first_, coverage_.data() + first_, end_ - first_, value);
    first_ = static_cast<int>(steps_.size());
    end_ = 0;
  }

 private:
  // An edge between two columns, over `height` of the row.
  void addSlope(float left, float right, float height) {
    // The area between the edge and a vertical line, for a height of 1.
    const auto areaUpTo = [&](int column) {
      const auto x = static_cast<float>(column);
      // These two cases also take care of an upright edge, where left equals right, so the
      // division below never sees a width of 0.
      if (x <= left) return 0.0f;
      if (x >= right) return x - (left + right) / 2;
      return (x - left) * (x - left) / (2 * (right - left));
    };
    const int width = static_cast<int>(steps_.size());
    const int first = std::clamp(saturate<int>(left), 0, width);
    // Two columns past the right end take in the first pixel that is covered in full. An edge left
    // of the plane still marks column 0, as the whole row lies to its right; one beyond the right
    // border marks nothing.
    const int end = std::clamp(saturate<int>(right + 2), std::min(first + 1, width), width);
    float area = areaUpTo(first);
    float covered = 0;
    for (int x = first; x < end; ++x) {
      const float nextArea = areaUpTo(x + 1);
      // For an upright edge at 2.25 and a height of 1, column 2 is covered by 0.75 and gets the
      // step 0.75; column 3 is covered by 1 and gets the remaining 0.25.
      steps_[x] += height * (nextArea - area - covered);
      covered = nextArea - area;
      area = nextArea;
    }
    first_ = std::min(first_, first);
    end_ = std::max(end_, end);
  }

  std::vector<float> steps_;
  std::vector<uint8_t> coverage_;
  int first_;  // columns that edges have touched since the row was laid
  int end_ = 0;
};

// Mean over 2 * radius + 1 values of a running sum, rounded. The quotient is a product with 24 fractional bits.
class Mean {
 public:
  // The sum is at most 255 times the count, so the product stays within 255 * 2^24 and, with the
  // half added for rounding, still fits 32 bits.
  explicit Mean(int radius) : inverse_((1u << 24) / (2 * radius + 1)) {}
  uint8_t operator()(uint32_t sum) const { return static_cast<uint8_t>((sum * inverse_ + (1u << 23)) >> 24); }

 private:
  uint32_t inverse_;
};

// Box means of the rows, then of the columns. Beyond the border its pixels repeat.
template <class Sum>
void smoothRows(ConstPlane from, Plane to, int radius) {
  const Mean mean(radius);
  const int width = from.width, count = 2 * radius + 1;
  // Each padded row has `radius` pixels before it and one more than that after it, so the box
  // around pixel x starts at index x.
  std::vector<Sum> runs(static_cast<size_t>(width) + count), longerRuns(runs.size()), sums(static_cast<size_t>(width));
  for (int y = 0; y < from.height; ++y) {
    const uint8_t* in = from.row(y);
    std::fill_n(runs.begin(), radius, in[0]);
    std::copy_n(in, width, runs.begin() + radius);
    std::fill(runs.begin() + radius + width, runs.end(), in[width - 1]);
    // Runs of 1, 2, 4 and so on pixels make up each box. Unlike a sum that moves along the row, they fit vectors.
    std::ranges::fill(sums, 0);
    // runs[i] holds the sum of `length` pixels from i on, and the binary digits of the count tell
    // which lengths to add. For radius 2 the count is 5 = 1 + 4: the run of 1 at x, then the run
    // of 4 at x + 1, where `done` points.
    Sum* __restrict sum = sums.data();
    for (int length = 1, done = 0; length <= count; length *= 2) {
      if (count & length) {
        const Sum* __restrict run = &runs[done];
        for (int x = 0; x < width; ++x) sum[x] += run[x];
        done += length;
      }
      const Sum* __restrict run = runs.data();
      Sum* __restrict longer = longerRuns.data();
      for (int x = 0; x < width + count - length; ++x) longer[x] = run[x] + run[x + length];
      std::swap(runs, longerRuns);
    }
    uint8_t* __restrict out = to.row(y);
    for (int x = 0; x < width; ++x) out[x] = mean(sum[x]);
  }
}

// Source and target must be different planes, because rows above the current one are read again
// when they leave the box.
template <class Sum>
void smoothColumns(ConstPlane from, Plane to, int radius) {
  const Mean mean(radius);
  const int last = from.height - 1;
  std::vector<Sum> sums(from.width);
  // Sums the box around row 0, in which the first row stands in for those above it.
  for (int y = -radius; y <= radius; ++y)
    for (int x = 0; x < from.width; ++x) sums[x] += from.row(std::clamp(y, 0, last))[x];
  for (int y = 0; y < from.height; ++y) {
    const uint8_t* __restrict leaving = from.row(std::max(y - radius, 0));
    const uint8_t* __restrict entering = from.row(std::min(y + radius + 1, last));
    uint8_t* __restrict out = to.row(y);
    Sum* __restrict sum = sums.data();
    for (int x = 0; x < from.width; ++x) {
      out[x] = mean(sum[x]);
      // The difference may be negative. Unsigned sums wrap around, and as the true sum fits the
      // type, the result is right.
      sum[x] += entering[x] - leaving[x];
    }
  }
}

template <class Sum>
void smooth(Plane mask, Plane rows, int radius) {
  smoothRows<Sum>(mask, rows, radius);
  smoothColumns<Sum>(rows, mask, radius);
}

// The same place and seed give the same number, with no generator whose state would depend on the
// order of calls. The products are meant to wrap.
uint32_t hash(uint32_t x, uint32_t y, uint32_t seed) {
  uint32_t h = x * 0x9E3779B1u ^ y * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  h = (h ^ h >> 12) * 0x297A2D39u;
  return h ^ h >> 15;
}

}  // namespace

// Catmull-Rom: at each point the curve runs parallel to the line between its neighbours.
Path smoothCurve(const Path& points, bool closed) {
  // An open curve needs at least one point. Its end points serve as their own missing neighbours,
  // while a closed curve takes them from the other end.
  const int count = static_cast<int>(points.size());
  const auto at = [&](int i) { return points[closed ? (i + count) % count : std::clamp(i, 0, count - 1)]; };
  Path curve;
  const int pieces = closed ? count : count - 1;
  curve.reserve(pieces * kCurveSteps + 1);
  for (int i = 0; i < pieces; ++i) {
    const PointF a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
    // A piece starts exactly on its point b and stops short of c, where the next one starts, so no
    // point comes twice. Four points make 32 when closed, and 24 plus the last one when open.
    for (int step = 0; step < kCurveSteps; ++step) {
      const float t = static_cast<float>(step) / kCurveSteps;
      const PointF bend = (a * 2 - b * 5 + c * 4 - d) + (b * 3 - a - c * 3 + d) * t;
      curve.push_back(b + ((c - a) + bend * t) * (t / 2));
    }
  }
  if (!closed) curve.push_back(points.back());
  return curve;
}

// `halfAxis` leads from the centre to one end, so it gives both length and tilt. If it is zero,
// all points fall on the centre and fill draws nothing.
Path ellipse(PointF centre, PointF halfAxis, float halfAcross) {
  const float axis = length(halfAxis);
  const PointF across = axis > 0 ? PointF{-halfAxis.y, halfAxis.x} * (halfAcross / axis) : PointF{};
  constexpr int kQuarterSteps = 24;
  Path outline;
  PointF along = halfAxis, next = across;
  for (int quarter = 0; quarter < 4; ++quarter) {
    // The quarter circle as a quotient of polynomials, which needs no sine.
    for (int step = 0; step < kQuarterSteps; ++step) {
      // On a unit circle t = 0.5 gives (0.75 / 1.25, 1 / 1.25) = (0.6, 0.8), which lies on it
      // exactly.
      const float t = static_cast<float>(step) / kQuarterSteps;
      outline.push_back(centre + (along * (1 - t * t) + next * (2 * t)) * (1 / (1 + t * t)));
    }
    // Turns both axes by a quarter, so that the next piece starts where this one ends.
    std::swap(along, next);
    next = next * -1;
  }
  return outline;
}

// The widths are full ones, spread evenly over the line's points and not over its length. Half
// goes to each side.
Path stroke(const Path& line, std::initializer_list<float> widths) {
  const int last = static_cast<int>(line.size()) - 1;
  Path outline(2 * line.size());
  for (int i = 0; i <= last; ++i) {
    // The direction comes from the neighbours on both sides, or from one at an end. If they
    // coincide there is no direction, and the outline gets the point itself.
    const PointF direction = line[std::min(i + 1, last)] - line[std::max(i - 1, 0)];
    const float size = length(direction);
    const float width = valueAlong(widths, static_cast<float>(i) / static_cast<float>(std::max(last, 1)));
    const PointF side = size > 0 ? PointF{-direction.y, direction.x} * (width / (2 * size)) : PointF{};
    outline[i] = line[i] + side;
    // The second side is stored backwards so that the outline closes: with three points, indices
    // 0, 1, 2 go out and 3, 4, 5 come back.
    outline[2 * last + 1 - i] = line[i] - side;
  }
  return outline;
}

// The coverage must be at least as large as the target, whose size sets the loops.
void lay(Plane target, ConstPlane coverage, uint8_t value) {
  for (int y = 0; y < target.height; ++y) layRow(target.row(y), coverage.row(y), target.width, value);
}

void fill(Plane target, const Path& shape, uint8_t value) {
  const std::vector<Edge> edges = edgesFromTop(shape);
  if (edges.empty()) return;
  RowCoverage coverage(target.width);
  size_t open = 0;  // edges before this one end above the row
  // Rows above the shape or the plane are skipped. An edge that starts above the plane is cut to
  // the row by add.
  for (int y = std::max(saturate<int>(edges[0].top), 0); y < target.height && open < edges.size(); ++y) {
    const auto bottom = static_cast<float>(y + 1);
    for (size_t i = open; i < edges.size() && edges[i].top < bottom; ++i) coverage.add(edges[i], y);
    coverage.lay(target.row(y), value);
    while (open < edges.size() && edges[open].bottom <= bottom) ++open;
  }
}

// Coverage falls from the centre to nothing at the rim as (1 - u² - v²)², so halfway out it is
// 0.75² = 0.5625, or 143 of 255.
void fillSoftEllipse(Plane target, PointF centre, PointF halfAxis, float halfAcross, uint8_t value) {
  const float axis = length(halfAxis);
  // Written as a negation so that NaN is turned away too.
  if (!(axis > 0 && halfAcross > 0)) return;
  // Scaled so that u and v below are 1 at the ends of the axes.
  const PointF along = halfAxis * (1 / (axis * axis));
  const PointF across = PointF{-halfAxis.y, halfAxis.x} * (1 / (axis * halfAcross));
  // The longer half axis reaches far enough in both directions however the ellipse is tilted.
  const float reach = std::max(axis, halfAcross);
  const Span columns(centre.x - reach, centre.x + reach, target.width);
  const Span rows(centre.y - reach, centre.y + reach, target.height);
  std::vector<uint8_t> coverage(columns.size());
  uint8_t* covered = coverage.data();
  for (int y = rows.first; y < rows.end; ++y) {
    const float dy = static_cast<float>(y) + 0.5f - centre.y;
    for (int x = 0; x < columns.size(); ++x) {
      const float dx = static_cast<float>(columns.first + x) + 0.5f - centre.x;
      const float u = dx * along.x + dy * along.y;
      const float v = dx * across.x + dy * across.y;
      const float inside = std::max(1 - u * u - v * v, 0.0f);
      covered[x] = static_cast<uint8_t>(inside * inside * 255 + 0.5f);
    }
    layRow(target.row(y) + columns.first, covered, columns.size(), value);
  }
}

void fillGradient(Plane target, PointF from, PointF to, uint8_t value) {
  const PointF way = to - from;
  const float squared = way.x * way.x + way.y * way.y;
  // Makes t run from 0 at `from` to 1 at `to`. If both are the same point, t is 0 throughout and
  // the plane is filled with 0.
  const PointF slope = squared > 0 ? way * (1 / squared) : PointF{};
  const int width = target.width;
  for (int y = 0; y < target.height; ++y) {
    const float start = (static_cast<float>(y) + 0.5f - from.y) * slope.y + (0.5f - from.x) * slope.x;
    uint8_t* row = target.row(y);
    for (int x = 0; x < width; ++x) {
      // For a level way from x = 0 to 4 and value 200, pixel 1 has its centre at 1.5, so t =
      // 0.375, the smooth step is 0.316 and the result 63.
      const float t = std::clamp(start + static_cast<float>(x) * slope.x, 0.0f, 1.0f);
      row[x] = static_cast<uint8_t>(smoothStep(t) * value + 0.5f);
    }
  }
}

void fillNoise(Plane target, float cell, uint32_t seed, uint8_t value) {
  if (target.width < 1 || !(cell > 0)) return;
  // The last pixel needs the corner to its right too. For width 10 and cells of 4 that makes 4
  // corners, and pixel 9 at 2.25 lies between corners 2 and 3.
  const int cells = static_cast<int>(static_cast<float>(target.width) / cell) + 2;
  std::vector<float> corners(cells);  // the random values of the row's cells, between those above and below
  for (int y = 0; y < target.height; ++y) {
    const float cellY = static_cast<float>(y) / cell;
    const int top = static_cast<int>(cellY);
    const float down = smoothStep(cellY - static_cast<float>(top));
    for (int i = 0; i < cells; ++i) {
      // The upper 8 bits of the hash are scaled to 0 up to `value`. Cells one above the other
      // share the corners between them, so the noise has no seams.
      const auto above = static_cast<float>((hash(i, top, seed) >> 24) * value / 255);
      const auto below = static_cast<float>((hash(i, top + 1, seed) >> 24) * value / 255);
      corners[i] = above + (below - above) * down;
    }
    for (int x = 0; x < target.width; ++x) {
      const float cellX = static_cast<float>(x) / cell;
      const int left = static_cast<int>(cellX);
      const float right = smoothStep(cellX - static_cast<float>(left));
      target.row(y)[x] = static_cast<uint8_t>(corners[left] + (corners[left + 1] - corners[left]) * right + 0.5f);
    }
  }
}

void feather(Plane mask, int radius) {
  if (radius < 1 || mask.width < 1 || mask.height < 1) return;
  std::vector<uint8_t> bytes(size_t{1} * mask.width * mask.height);
  const Plane rows = {bytes.data(), mask.width, mask.height, mask.width};
  // Three box means in a row come close to a bell curve.
  for (int pass = 0; pass < 3; ++pass) {
    // The three radii add up to the whole: 10 splits into 3, 3 and 4. A part of 0 leaves the mask
    // as it is.
    const int part = (radius + pass) / 3;
    // A box's sum fits 16 bits up to a part of 128, as 255 * 257 = 65535. Wider boxes need 32.
    const bool isSmall = 255 * (2 * part + 1) <= UINT16_MAX;
    isSmall ? smooth<uint16_t>(mask, rows, part) : smooth<uint32_t>(mask, rows, part);
  }
}

// Values multiply as shares of 255: 255 in the other mask keeps a pixel, 0 clears it, and 128 with
// 128 gives 64. The other mask must cover at least this one's size.
void intersect(Plane mask, ConstPlane other) {
  for (int y = 0; y < mask.height; ++y) multiplyRow(mask.row(y), other.row(y), mask.width);
}

}  // namespace kelo
