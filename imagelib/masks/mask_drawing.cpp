/*
 * Draws lines into masks, fills connected regions from a seed and cuts out parts. The entry points
 * check pointers and coordinates before anything is written, since the helpers index without
 * checks. A line is first turned into a view along its longer side, so the same loops serve flat
 * and steep lines. A fill works on whole runs of a row, kept in one list that is also its queue.
 */
#include "imagelib/masks/mask_drawing.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/masks.h"

namespace kelo {
namespace {

struct Point {
  int64_t along, across;
};

// A block seen from a line that leads along its rows or its columns.
struct LineView {
  uint8_t* data;
  // Along the rows the steps are 1 and the pitch, so the point {3, 1} is column 3 of row 1; along
  // the columns they change places and it is column 1 of row 3.
  int64_t alongStep, acrossStep;
  int64_t breadth;  // elements across

  uint8_t& at(Point point) const { return data[point.along * alongStep + point.across * acrossStep]; }
};

// The steps may end one element beside the last point, which is set all the same.
void drawThin(const LineView& view, Point first, Point last, uint8_t value) {
  constexpr int64_t kOne = 1 << 15;
  // From {0, 0} to {3, 1} the step is 32768 / 3 = 10922, and after three steps 32766 >> 15 is
  // still 0. The loop alone would miss the last point.
  view.at(last) = value;
  // A thin line may be a single point, whose length of 0 must not become the divisor.
  const int64_t length = std::max<int64_t>(last.along - first.along, 1);
  // Rounding toward zero keeps the steps between the two ends, so they stay inside the block.
  const int64_t step = (last.across - first.across) * kOne / length;
  int64_t across = first.across * kOne;
  for (int64_t along = first.along; along <= last.along; ++along, across += step)
    view.at({along, across >> 15}) = value;
}

// Needs last.along above first.along, as the length is a divisor. From {0, 3} to {3, 0} the
// centres are 3, 2, 1, 0; with a half width of 1 and a breadth of 4 the first column takes rows 2
// and 3, the second 1 to 3.
void drawWide(const LineView& view, Point first, Point last, uint8_t value, int64_t halfWidth) {
  const int64_t length = last.along - first.along;
  for (int64_t along = first.along; along <= last.along; ++along) {
    const int64_t centre = ((along - first.along) * (last.across - first.across) + first.across * length) / length;
    const int64_t end = std::min(centre + halfWidth + 1, view.breadth);
    for (int64_t across = std::max<int64_t>(centre - halfWidth, 0); across < end; ++across)
      view.at({along, across}) = value;
  }
}

// Takes 64 bits, so a seed is compared before it is narrowed to int.
bool contains(const VBLK& block, int64_t x, int64_t y) {
  return x >= 0 && x < block.i32Width && y >= 0 && y < block.i32Height;
}

// The part of one row that a fill has taken.
struct Run {
  // Half open: left is the first column taken, right the one after the last.
  int32_t y, left, right;
};

// Spreads run by run: takeRuns appends what it fills, and from() goes through the same list in
// order, looking above and below each run. A sample is open while the source has the region value
// and the destination lacks the fill value, so nothing is taken twice, even when both planes are
// one. Destination samples that hold the fill value beforehand count as taken.
class Filling {
 public:
  Filling(Run* runs, ConstPlane source, Plane destination, uint8_t regionValue, uint8_t fillValue)
      : runs_(runs), source_(source), destination_(destination), regionValue_(regionValue), fillValue_(fillValue) {}

  // Returns the count of filled elements.
  int64_t from(int x, int y) {
    takeRuns(y, x, x + 1);
    // runCount_ grows inside the loop, which ends once no run has found new neighbours.
    for (int64_t i = 0; i < runCount_; ++i) {
      const Run run = runs_[i];
      if (run.y > 0) takeRuns(run.y - 1, run.left, run.right);
      if (run.y + 1 < source_.height) takeRuns(run.y + 1, run.left, run.right);
    }
    return filled_;
  }

 private:
  // Takes all that touches columns [left, right) of a row.
  void takeRuns(int y, int left, int right) {
    const uint8_t* in = source_.row(y);
    uint8_t* out = destination_.row(y);
    const auto isOpen = [&](int x) { return in[x] == regionValue_ && out[x] != fillValue_; };
    for (int x = left; x < right; ++x) {
      if (!isOpen(x)) continue;
      // The run may grow beyond [left, right) on both sides; this is how the fill gets around
      // walls.
      int first = x, end = x + 1;
      while (first > 0 && isOpen(first - 1)) --first;
      while (end < source_.width && isOpen(end)) ++end;
      std::fill(out + first, out + end, fillValue_);
      runs_[runCount_++] = {y, first, end};
      filled_ += end - first;
      // The element at end is closed or past the row, so the loop's increment may skip it.
      x = end;
    }
  }

  // Borrowed from the caller and written without a check, so it must have room for the most runs
  // possible.
  Run* runs_;
  ConstPlane source_;
  Plane destination_;
  uint8_t regionValue_, fillValue_;
  int64_t runCount_ = 0;
  int64_t filled_ = 0;
};

}  // namespace

std::optional<int64_t> fillRegion(void* pool, ConstPlane source, Plane target, int x, int y, uint8_t regionValue,
                                  uint8_t fillValue) {
  // A row of 5 has at most (5 + 1) / 2 = 3 runs, in columns 0, 2 and 4.
  const int64_t mostRuns = (int64_t{source.width} + 1) / 2 * source.height;  // runs of one row have a gap between them
  const OwnedBuffer<Run> runs(pool, mostRuns, "VMskFillBySeed");
  if (!runs) {
    imageLog.allocationFailure(mostRuns);
    return {};
  }
  return Filling(runs.get(), source, target, regionValue, fillValue).from(x, y);
}

}  // namespace kelo

using namespace kelo;

int64_t VMskDrawLine(VBLK* mask, const int32_t* from, const int32_t* to, uint8_t value, uint64_t halfWidth) {
  constexpr int64_t kOutside = -4;
  if (!mask || !from || !to || !mask->pu8Data) return kNullArgument;
  if (!contains(*mask, from[0], from[1]) || !contains(*mask, to[0], to[1])) return kOutside;
  const bool isPoint = from[0] == to[0] && from[1] == to[1];
  // With a half width a point draws nothing, as drawWide would divide by its length of 0; without
  // one it sets its single element.
  if (halfWidth == 0 ? mask->i32Pitch < mask->i32Width : isPoint) return kOk;

  const int width = std::abs(to[0] - from[0]), height = std::abs(to[1] - from[1]);
  // Thin diagonals lead along the columns, wide ones along the rows.
  const bool alongRows = halfWidth == 0 ? width > height : width >= height;
  const int along = alongRows ? 0 : 1;
  Point first = {from[along], from[1 - along]}, last = {to[along], to[1 - along]};
  // The loops count upwards, so both directions of a line give the same elements.
  if (first.along > last.along) std::swap(first, last);

  const LineView view = alongRows ? LineView{mask->pu8Data, 1, mask->i32Pitch, mask->i32Height}
                                  : LineView{mask->pu8Data, mask->i32Pitch, 1, mask->i32Width};
  if (halfWidth == 0)
    drawThin(view, first, last, value);
  else
    drawWide(view, first, last, value, static_cast<int64_t>(std::min<uint64_t>(halfWidth, INT32_MAX)));
  return kOk;
}

int64_t VMskFillBySeed(void* pool, const VBLK* source, VBLK* destination, int64_t x, int64_t y, uint8_t regionValue,
                       uint8_t fillValue) {
  if (!source || !destination || !source->pu8Data || !destination->pu8Data) return 0;
  if (!contains(*source, x, y) || destination->i32Width < source->i32Width ||
      destination->i32Height < source->i32Height)
    return 0;
  // A failed allocation ends as 0 here, the same as a refused seed or one outside the region.
  return fillRegion(pool, plane(*source), plane(*destination), static_cast<int>(x), static_cast<int>(y), regionValue,
                    fillValue)
      .value_or(0);
}

VBLK VMskCrop(const VBLK* mask, const VRECT* rect) {
  return mask && rect && mask->pu8Data ? VBlkValid(mask, rect) : VBLK{};
}
