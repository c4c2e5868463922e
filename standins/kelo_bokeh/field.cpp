/*
 * Halves, stretches and patches fields of floats, with the rows shared among threads. Halving
 * takes the mean of 2 x 2 pixels and rounds sizes up, so repeated halving comes down to 1 x 1. Gap
 * filling builds on both: it averages the known values at half the size, calls itself there for
 * what is still missing, then stretches the result back up beneath the known values. A field may
 * hold only the rows from `first` to before `end`; row(y) still counts in rows of the whole.
 */
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {
namespace {

// Calls the function with the number of channels, as a constant where it is a usual one: so loops over them unroll.
template <class Function>
void withChannels(int channels, Function&& function) {
  if (channels == 1) return function(std::integral_constant<int, 1>());
  if (channels == 4) return function(std::integral_constant<int, 4>());
  // Here the callback gets a plain int, so its body has to compile for both kinds of `channels`.
  function(channels);
}

}  // namespace

Field halved(const Field& field, Threads threads) {
  // Rows 96 to 191 give rows 48 to 95. An odd `first` would not do: the first row of the result
  // would then read a row before those that are here.
  Field half = Field::unsetRows((field.width + 1) / 2, (field.height + 1) / 2, field.channels, field.first / 2,
                                (field.end + 1) / 2);
  parallelRows(threads, half.end - half.first, 1, [&](int first, int end) {
    withChannels(field.channels, [&](auto channels) {
      for (int y = half.first + first; y < half.first + end; ++y) {
        const float *top = field.row(2 * y), *bottom = field.row(std::min(2 * y + 1, field.height - 1));
        float* out = half.row(y);
        const auto setPixel = [&](int x, int left, int right) {
          for (int c = 0; c < channels; ++c)
            out[x * channels + c] = (top[left * channels + c] + top[right * channels + c] +
                                     bottom[left * channels + c] + bottom[right * channels + c]) /
                                    4;
        };
        for (int x = 0; x < field.width / 2; ++x) setPixel(x, 2 * x, 2 * x + 1);
        // An odd last column has no partner and counts twice, as an odd last row does above: at
        // width 5, pixel 2 comes from column 4 alone.
        if (field.width % 2) setPixel(half.width - 1, field.width - 1, field.width - 1);
      }
    });
  });
  return half;
}

// `longest` has to be at least 1, since a side of 1 halves to 1 again and the loop would not end.
void reduce(Field& field, int longest, Threads threads) {
  while (std::max(field.width, field.height) > longest) field = halved(field, threads);
}

Field reduced(const Field& field, int longest, Threads threads) {
  if (std::max(field.width, field.height) <= longest) return field;
  Field half = halved(field, threads);
  reduce(half, longest, threads);
  return half;
}

// Keeps a reference, so the field has to outlive the stretcher. The horizontal taps are worked out
// once here, as each row uses the same ones.
Stretcher::Stretcher(const Field& field, int width, int height) : field_(field), down_(field.height, height) {
  const CentreAxis across(field.width, width);
  for (int x = 0; x < width; ++x) across_.push_back(across.exact(x));
}

void Stretcher::draw(int y, int left, int right, float* row) {
  const ExactTap down = down_.exact(y);
  const float *top = field_.row(down.first), *bottom = field_.row(down.second);
  line_.resize(field_.rowSize());
  withChannels(field_.channels, [&](auto channels) {
    float* const line = line_.data();
    // Mixes the two source rows only over the columns that the wanted pixels reach. `right` has to
    // be greater than `left`, or the index is wrong.
    const int end = (across_[right - 1].second + 1) * channels;
    for (int i = across_[left].first * channels; i < end; ++i) line[i] = top[i] + (bottom[i] - top[i]) * down.weight;
    for (int x = left; x < right; ++x) {
      const auto [first, second, weight] = across_[x];
      const float *before = line + first * channels, *after = line + second * channels;
      for (int c = 0; c < channels; ++c) row[x * channels + c] = before[c] + (after[c] - before[c]) * weight;
    }
  });
}

Field stretchedRows(const Field& field, int width, int height, int first, int end) {
  Field result = Field::unsetRows(width, height, field.channels, first, end);
  Stretcher stretcher(field, width, height);
  for (int y = first; y < end; ++y) stretcher.draw(y, result.row(y));
  return result;
}

Field stretched(const Field& field, int width, int height, Threads threads) {
  Field result = Field::unset(width, height, field.channels);
  parallelRows(threads, height, 1, [&](int first, int end) {
    // draw() writes to the stretcher's own line, so each task needs one of its own.
    Stretcher stretcher(field, width, height);
    for (int y = first; y < end; ++y) stretcher.draw(y, result.row(y));
  });
  return result;
}

Field partOf(const Field& field, int first, int end) {
  Field part = Field::unsetRows(field.width, field.height, field.channels, first, end);
  // One copy is enough because rows lie without gaps; all rows asked for have to be in `field`.
  std::copy_n(field.row(first), part.values.size(), part.values.data());
  return part;
}

Field whereAbove(float least, Field field) {
  for (float& value : field.values) value = value > least ? 1.0f : 0.0f;
  return field;
}

Field gapFilling(const Field& field, const Field& known, Threads threads) {
  const int channels = field.channels;
  // Means of what is known, which are whole themselves before they fill the gaps here.
  Field sums = halvedRows(field.width, field.height, channels, threads, [&](int first, int end) {
    Field rows = Field::unsetRows(field.width, field.height, channels, first, end);
    for (int y = first; y < end; ++y)
      for (int i = 0; i < field.rowSize(); ++i) rows.row(y)[i] = field.row(y)[i] * known.row(y)[i / channels];
    return rows;
  });
  Field coarseKnown = halved(known, threads);
  for (size_t i = 0; i < coarseKnown.values.size(); ++i) {
    float& share = coarseKnown.values[i];
    // Dividing by the share makes a mean of the known values alone: with one known 8 among four,
    // the sum is 8 / 4 = 2, the share 0.25, and 2 / 0.25 = 8. This has to come before the share is
    // raised, here to 1, so that one sure pixel of four counts as fully known.
    for (int c = 0; c < channels && share > 0; ++c) sums.values[i * channels + c] /= share;
    share = std::min(4 * share, 1.0f);
  }
  fillGaps(sums, coarseKnown, threads);
  return sums;
}

void fillGaps(const Field& filling, const Field& known, Field& field, Threads threads) {
  parallelRows(threads, field.end - field.first, 1, [&](int first, int end) {
    Stretcher stretcher(filling, field.width, field.height);
    withChannels(field.channels, [&](auto channels) {
      for (int y = field.first + first; y < field.first + end; ++y) {
        const float *coarse = stretcher(y), *shares = known.row(y);
        float* row = field.row(y);
        // A share of 1 keeps the value, 0 takes the filling, and 0.25 goes a quarter of the way
        // from the filling to the value.
        for (int i = 0; i < field.width * channels; ++i)
          row[i] = coarse[i] + (row[i] - coarse[i]) * shares[i / channels];
      }
    });
  });
}

void fillGaps(Field& field, const Field& known, Threads threads) {
  // Ends the recursion. If nothing was known anywhere, the pixel that gapFilling left here is 0,
  // and that spreads.
  if (field.width == 1 && field.height == 1) return;
  fillGaps(gapFilling(field, known, threads), known, field, threads);
}

}  // namespace kelo::bokeh
