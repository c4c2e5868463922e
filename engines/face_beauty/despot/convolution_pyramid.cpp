/*
 * Spreads a plane's values by going down a pyramid of halved planes and up again. On the way down
 * spread() smooths each level in place and reduces it to the next; on the way up it expands the
 * coarser result, smooths it and adds the level's own detail. makeLevels() has to run first for
 * each plane, since all levels and both work planes are slices of memory_.
 */
#include "engines/face_beauty/despot/convolution_pyramid.h"

#include <array>

namespace kelo {
namespace {

using Values = PlaneOf<float>;

// The reach of the five-tap kernels, so that each value inside the margin gets the whole kernel.
constexpr int kMargin = 2;

// The taps don't sum to 1 (these make about 2.7), so a result has a scale of its own. It cancels
// out when spread values are divided by weights spread over a plane of the same size.
constexpr std::array<float, 5> kForward = {0.1504f, 0.6836f, 1.0332f, 0.6836f, 0.1504f};
constexpr std::array<float, 5> kBackward = {0.0244f, 0.1123f, 0.1689f, 0.1123f, 0.0244f};
constexpr std::array<float, 3> kDetail = {0.3115f, 0.7744f, 0.3115f};

// Borrows the memory of a larger plane for a smaller level, with rows packed at the level's pitch.
Values resized(const Values& memory, const Values& like) { return {memory.data, like.width, like.height, like.pitch}; }

// Along the rows, then along the columns. What lies too close to the border for the kernel is only copied.
template <size_t kTaps>
void convolve(const std::array<float, kTaps>& kernel, const Values& source, const Values& scratch,
              const Values& destination) {
  // Margins make each plane at least 5 wide, so the two border copies of up to 2 values don't
  // overlap.
  constexpr int kReach = kTaps / 2;
  const int width = source.width, height = source.height;
  for (int y = 0; y < height; ++y) {
    const float* in = source.row(y);
    float* __restrict out = scratch.row(y);
    std::copy_n(in, kReach, out);
    for (int x = kReach; x < width - kReach; ++x) {
      float sum = 0;
      for (int i = 0; i < int{kTaps}; ++i) sum += kernel[i] * in[x + i - kReach];
      out[x] = sum;
    }
    std::copy_n(in + width - kReach, kReach, out + width - kReach);
  }
  // All rows are in scratch by now, so the destination may be the source, as on the way down.
  for (int y = 0; y < height; ++y) {
    float* __restrict out = destination.row(y);
    const float* in = scratch.row(y);
    if (y < kReach || y >= height - kReach) {
      std::copy_n(in, width, out);
      continue;
    }
    for (int x = 0; x < width; ++x) {
      float sum = 0;
      for (int i = 0; i < int{kTaps}; ++i) sum += kernel[i] * in[x + (i - kReach) * scratch.pitch];
      out[x] = sum;
    }
  }
}

// The margins of both planes correspond: position q of the coarse plane lies at 2 (q - 1) of the fine one. Outermost
// values are 0 in both.
void reduce(const Values& fine, const Values& coarse) {
  fillPlane(coarse, 0);
  for (int q = 1; q < coarse.height - 1; ++q) {
    // The first value inside the margin has index 2 in both planes: q = 2 gives y = 2.
    const int y = 2 * (q - 1);
    const float* centre = fine.row(y);
    const float* above = fine.row(std::max(y - 1, 0));
    // An odd height can end on the last row: 5 rows with margins are 9, the coarse plane has 7,
    // and q = 5 gives y = 8. Repeating that row adds nothing, as it is 0.
    const float* below = fine.row(std::min(y + 1, fine.height - 1));
    const auto column = [&](int x) { return above[x] + 2 * centre[x] + below[x]; };
    float* out = coarse.row(q);
    for (int p = 1; p < coarse.width - 1; ++p) {
      const int x = 2 * (p - 1);
      const float left = x > 0 ? column(x - 1) : 0, right = x + 1 < fine.width ? column(x + 1) : 0;
      // The weights 1, 2, 1 in both directions sum to 16, so an even area keeps its value.
      out[p] = (left + 2 * column(x) + right) / 16;
    }
  }
}

void expand(const Values& coarse, const Values& fine) {
  for (int y = 0; y < fine.height; ++y) {
    // The inverse of the mapping in reduce(): fine row 2 takes coarse row 2 twice, fine row 3 the
    // mean of rows 2 and 3. Columns work alike.
    const float *upper = coarse.row(1 + y / 2), *lower = coarse.row(1 + (y + 1) / 2);
    float* out = fine.row(y);
    for (int x = 0; x < fine.width; ++x) {
      const int left = 1 + x / 2, right = 1 + (x + 1) / 2;
      out[x] = (upper[left] + upper[right] + lower[left] + lower[right]) / 4;
    }
  }
}

}  // namespace

void ConvolutionPyramid::makeLevels(int width, int height) {
  levels_.clear();
  size_t count = 0;
  // Only counts the floats for now; the data pointer follows when the memory has its final size.
  const auto planeFor = [&](int planeWidth, int planeHeight) {
    const Values plane = {nullptr, planeWidth + 2 * kMargin, planeHeight + 2 * kMargin, planeWidth + 2 * kMargin};
    count += size_t(plane.pitch) * plane.height;
    return plane;
  };
  scratch_ = sum_ = planeFor(width, height);
  // For scratch_ and sum_, which are equal in size. This must come before the levels are counted.
  count *= 2;
  // Halves, rounding up, until the shorter side is 1: a side of 5 gives levels of 5, 3 and 2.
  // There is at least one level, which spread() needs for front() and back().
  for (int side = std::min(width, height); levels_.empty() || side > 1; side = (side + 1) / 2) {
    const Values forward = planeFor(width, height), result = planeFor(width, height);
    levels_.push_back({forward, result});
    width = (width + 1) / 2;
    height = (height + 1) / 2;
  }
  // Grows but never shrinks. Resizing can move the memory, so planes are placed only afterwards.
  if (memory_.size() < count) memory_.resize(count);
  float* next = memory_.data();
  const auto place = [&](Values& plane) {
    plane.data = next;
    next += plane.pitch * plane.height;
  };
  place(scratch_);
  place(sum_);
  for (Level& level : levels_) {
    place(level.forward);
    place(level.result);
  }
}

void ConvolutionPyramid::spread(PlaneOf<const float> source, PlaneOf<float> destination) {
  makeLevels(source.width, source.height);
  const Values& first = levels_.front().forward;
  // The memory still holds values of the last plane, and the margin must be 0. Coarser levels are
  // cleared by reduce().
  fillPlane(first, 0);
  copyPlane(source, first.part(kMargin, kMargin, source.width, source.height));
  for (size_t i = 0; i + 1 < levels_.size(); ++i) {
    const Values& level = levels_[i].forward;
    convolve(kForward, level, resized(scratch_, level), level);
    reduce(level, levels_[i + 1].forward);
  }
  const Level& top = levels_.back();
  convolve(kDetail, top.forward, resized(scratch_, top.forward), top.result);
  // Starts below the top level, whose result is complete; with a single level it doesn't run.
  for (size_t i = levels_.size() - 1; i-- > 0;) {
    const Values &level = levels_[i].forward, &result = levels_[i].result;
    const Values scratch = resized(scratch_, level), sum = resized(sum_, level);
    expand(levels_[i + 1].result, sum);
    convolve(kBackward, sum, scratch, result);
    // The expanded values have gone into result, so sum is free for the detail. This reads the
    // level as smoothed on the way down.
    convolve(kDetail, level, scratch, sum);
    for (int y = 0; y < result.height; ++y)
      for (int x = 0; x < result.width; ++x) result.row(y)[x] += sum.row(y)[x];
  }
  // The source was copied at the start, so overwriting it here does no harm.
  copyPlane<const float>(levels_.front().result.part(kMargin, kMargin, source.width, source.height), destination);
}

}  // namespace kelo
