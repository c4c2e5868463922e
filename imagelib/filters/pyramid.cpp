/*
 * Splits a plane into a half-sized one and signed detail, and joins the two again. Each output row
 * is doubled from two coarse rows by expand(), a chunk at a time, and combined in place with the
 * row already there, by subtraction on the way down and addition on the way up. Detail is stored
 * as the bits of an int8_t in unsigned bytes. Joining rounds in one step, so it undoes only an
 * analysis that did the same, without a gain, and only where no detail was clamped.
 */
#include "imagelib/filters/pyramid.h"

#include <algorithm>

#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

// This also sizes the stack buffers below, so no loop may hand more than this many output samples
// to one pass.
constexpr int kChunk = 1024;  // samples worked on at a time, so that what lies between two steps stays in the cache

template <Expansion kExpansion>
uint8_t between(int upperLeft, int upperRight, int lowerLeft, int lowerRight) {
  // The two ways differ for 0, 0, 0, 1: the sum gives (1 + 2) >> 2 = 0, while the means of the
  // columns are 0 and 1, whose own mean rounds up to 1.
  if constexpr (kExpansion == Expansion::kOneStep) return (upperLeft + upperRight + lowerLeft + lowerRight + 2) >> 2;
  return (((upperLeft + lowerLeft + 1) >> 1) + ((upperRight + lowerRight + 1) >> 1) + 1) >> 1;
}

// The doubled samples from 2 * x on, two for each coarse sample that has a right neighbour.
template <Expansion kExpansion>
void expandPairs(const uint8_t* __restrict upper, const uint8_t* __restrict lower, int count, uint8_t* __restrict out) {
  for (int i = 0; i < count; ++i) {
    // Both expansions agree here, since with left and right equal between() comes down to this
    // same mean.
    const uint8_t even = (upper[i] + lower[i] + 1) >> 1;
    // Reads one sample beyond i, so the caller must stop before the last coarse column.
    const uint8_t odd = between<kExpansion>(upper[i], upper[i + 1], lower[i], lower[i + 1]);
    out[2 * i] = even;
    out[2 * i + 1] = odd;
  }
}

// An even row lies on a coarse row, an odd one between two; a coarse row counted twice gives its own samples.
template <Expansion kExpansion>
void expand(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* out) {
  const int last = coarse.width - 1;
  // The coarse plane may be half the size rounded down, so the last rows can point past its end
  // and take its last row instead.
  const uint8_t* upper = coarse.row(std::min(y / 2, coarse.height - 1));
  const uint8_t* lower = coarse.row(std::min((y + 1) / 2, coarse.height - 1));
  const auto single = [&](int x) {
    const int left = std::min(x / 2, last), right = std::min((x + 1) / 2, last);
    *out++ = between<kExpansion>(upper[left], upper[right], lower[left], lower[right]);
  };
  // An odd start is the right half of a pair, so it is done alone to let the pairs begin on a
  // coarse sample. single() moves out along itself.
  if (x0 % 2 && x0 < x1) single(x0++);
  // With three coarse samples and x from 0 to 5 there are two pairs, for samples 0 to 3; sample 4
  // has no right neighbour and is left to the loop below.
  const int pairs = std::max(std::min(x1 / 2, last) - x0 / 2, 0);
  expandPairs<kExpansion>(upper + x0 / 2, lower + x0 / 2, pairs, out);
  out += 2 * pairs;
  for (int x = x0 + 2 * pairs; x < x1; ++x) single(x);
}

// combine(sample, expanded) replaces each sample of the row.
template <Expansion kExpansion, class Combine>
void combineWithExpansion(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* row, Combine&& combine) {
  uint8_t expanded[kChunk];
  for (int x = x0; x < x1; x += kChunk) {
    const int count = std::min(x1 - x, kChunk);
    expand<kExpansion>(coarse, y, x, x + count, expanded);
    uint8_t* samples = row + x;
    for (int i = 0; i < count; ++i) samples[i] = combine(samples[i], expanded[i]);
  }
}

// Two bytes can differ by up to 255 either way, so a sample of 200 over an expansion of 20 is kept
// as 127, not 180, and adding it back gives only 147.
constexpr uint8_t detailOf(int16_t difference) {
  return static_cast<uint8_t>(std::clamp<int16_t>(difference, INT8_MIN, INT8_MAX));
}

template <Expansion kExpansion>
void detailRowBy(const ConstPlane& coarse, int y, int width, int gain, uint8_t* row) {
  if (gain == 256)
    combineWithExpansion<kExpansion>(coarse, y, 0, width, row, [](int sample, int expanded) {
      return detailOf(static_cast<int16_t>(sample - expanded));
    });
  else
    combineWithExpansion<kExpansion>(coarse, y, 0, width, row, [gain](int sample, int expanded) {
      // The division drops the fraction toward zero: a difference of -3 with a gain of 200 becomes
      // -600 / 256 = -2.
      return static_cast<uint8_t>(saturate<int8_t>((sample - expanded) * gain / 256));
    });
}

}  // namespace

void reduceRow(const ConstPlane& source, int y, int x0, int x1, uint8_t* out) {
  const int lastRow = source.height - 1, lastColumn = source.width - 1;
  const uint8_t* above = source.row(std::clamp(2 * y - 1, 0, lastRow));
  const uint8_t* centre = source.row(std::min(2 * y, lastRow));
  const uint8_t* below = source.row(std::min(2 * y + 1, lastRow));

  // A column sum is at most 4 * 255 = 1020 and three of them weighted at most 4080, which fits 16
  // bits. The extra element is there because count outputs need 2 * count + 1 columns.
  uint16_t sums[2 * kChunk + 1];  // of the columns from 2 * x - 1 on
  for (int x = x0; x < x1; x += kChunk) {
    const int count = std::min(x1 - x, kChunk), left = 2 * x - 1;
    const int first = std::max(left, 0), end = std::min(left + 2 * count + 1, source.width);
    for (int i = first; i < end; ++i) sums[i - left] = above[i] + 2 * centre[i] + below[i];
    // Only the chunk at x = 0 starts at column -1, which repeats column 0. On the right, a source
    // 5 wide needs column 5 for x = 2 and gets column 4 again.
    if (left < 0) sums[0] = sums[1];
    for (int i = end; i < left + 2 * count + 1; ++i) sums[i - left] = sums[lastColumn - left];
    for (int i = 0; i < count; ++i)
      *out++ = static_cast<uint16_t>(sums[2 * i] + 2 * sums[2 * i + 1] + sums[2 * i + 2]) >> 4;
  }
}

void expandRow(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* out) {
  expand<Expansion::kOneStep>(coarse, y, x0, x1, out);
}

void subtractExpansion(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* row) {
  combineWithExpansion<Expansion::kOneStep>(coarse, y, x0, x1, row, [](int sample, int expanded) {
    return detailOf(static_cast<int16_t>(sample - expanded));
  });
}

void addExpansion(const ConstPlane& coarse, int y, int x0, int x1, uint8_t* row) {
  // The byte has to become signed before the sum: 251 stands for -5 here.
  combineWithExpansion<Expansion::kOneStep>(coarse, y, x0, x1, row, [](uint8_t detail, int expanded) {
    return saturateU8(static_cast<int8_t>(detail) + expanded);
  });
}

void detailRow(const ConstPlane& source, const Plane& detail, const ConstPlane& coarse, int y, int gain,
               Expansion expansion) {
  uint8_t* row = detail.row(y);
  // When the detail replaces the source the row is already in place; otherwise it is copied first,
  // because the expansion is subtracted in place.
  if (row != source.row(y)) std::copy_n(source.row(y), detail.width, row);
  if (expansion == Expansion::kOneStep)
    detailRowBy<Expansion::kOneStep>(coarse, y, detail.width, gain, row);
  else
    detailRowBy<Expansion::kTwoSteps>(coarse, y, detail.width, gain, row);
}

void analyse(const ConstPlane& source, const Plane& detail, const Plane& coarse, int gain, Expansion expansion,
             Threads threads) {
  // A larger coarse plane is filled only as far as the detail needs.
  const Plane reduced = coarse.part(0, 0, std::min(coarse.width, (detail.width + 1) / 2),
                                    std::min(coarse.height, (detail.height + 1) / 2));
  const auto reduce = [&](int y) { reduceRow(source, y, 0, reduced.width, reduced.row(y)); };
  const auto subtract = [&](int first, int end) {
    for (int y = first; y < end; ++y) detailRow(source, detail, reduced, y, gain, expansion);
  };
  if (threads.count() > 1) {
    // All reductions come before the first subtraction. When the detail replaces the source, a
    // band would otherwise overwrite rows that the next band still has to reduce.
    parallelRows(threads, reduced.height, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) reduce(y);
    });
    return parallelRows(threads, detail.height, 1, subtract);
  }
  // Alone, rows are best used while they are in the cache. The next reduction reads from source row 2 * y + 1 on.
  int done = 0;
  for (int y = 0; y < reduced.height; ++y) {
    reduce(y);
    // Row 2 * y needs coarse row y alone and row 2 * y - 1 needs y - 1 and y, so both can be
    // finished now. Row 2 * y + 1 also needs coarse row y + 1, and that reduction still reads it
    // as source.
    subtract(done, 2 * y + 1);
    done = 2 * y + 1;
  }
  // An even height leaves its last row: with 6 rows and 3 coarse ones the loop ends after row 4,
  // and row 5 takes the last coarse row twice.
  subtract(done, detail.height);
}

void synthesise(const ConstPlane& detail, const ConstPlane& coarse, const Plane& output, Threads threads) {
  // Rows can be split in any way, as each one reads only its own detail and the coarse plane,
  // which is not written.
  parallelRows(threads, output.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      if (output.data != detail.data) std::copy_n(detail.row(y), output.width, output.row(y));
      addExpansion(coarse, y, 0, output.width, output.row(y));
    }
  });
}

}  // namespace kelo
