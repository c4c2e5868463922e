#include "standins/kelo_bokeh/field.h"

#include <algorithm>

#include "imagelib/resize/taps.h"

namespace kelo::bokeh {

Field halved(const Field& field, Threads threads) {
  Field half = Field::unset((field.width + 1) / 2, (field.height + 1) / 2, field.channels);
  parallelRows(threads, half.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      const float *top = field.row(2 * y), *bottom = field.row(std::min(2 * y + 1, field.height - 1));
      float* out = half.row(y);
      for (int x = 0; x < half.width; ++x) {
        const int left = 2 * x * field.channels, right = std::min(2 * x + 1, field.width - 1) * field.channels;
        for (int c = 0; c < field.channels; ++c)
          *out++ = (top[left + c] + top[right + c] + bottom[left + c] + bottom[right + c]) / 4;
      }
    }
  });
  return half;
}

Field reduced(const Field& field, int longest, Threads threads) {
  if (std::max(field.width, field.height) <= longest) return field;
  return reduced(halved(field, threads), longest, threads);
}

void stretchedRow(const Field& field, int y, int width, int height, std::vector<float>& row) {
  const int channels = field.channels;
  const ExactTap vertical = CentreAxis(field.height, height).exact(y);
  std::vector<float> line(field.rowSize());
  const float *top = field.row(vertical.first), *bottom = field.row(vertical.second);
  for (size_t i = 0; i < line.size(); ++i) line[i] = top[i] + (bottom[i] - top[i]) * vertical.weight;
  if (width == field.width) {
    row.swap(line);
    return;
  }
  row.resize(size_t{1} * width * channels);
  float* out = row.data();
  const CentreAxis across(field.width, width);
  for (int x = 0; x < width; ++x) {
    const ExactTap tap = across.exact(x);
    const float *left = line.data() + tap.first * channels, *right = line.data() + tap.second * channels;
    for (int c = 0; c < channels; ++c) *out++ = left[c] + (right[c] - left[c]) * tap.weight;
  }
}

Field stretched(const Field& field, int width, int height, Threads threads) {
  Field result = Field::unset(width, height, field.channels);
  parallelRows(threads, height, 1, [&](int first, int end) {
    std::vector<float> row;
    for (int y = first; y < end; ++y) {
      stretchedRow(field, y, width, height, row);
      std::ranges::copy(row, result.row(y));
    }
  });
  return result;
}

Field whereAbove(float least, Field field) {
  for (float& value : field.values) value = value > least ? 1.0f : 0.0f;
  return field;
}

void fillGaps(Field& field, const Field& known, Threads threads) {
  if (field.width == 1 && field.height == 1) return;
  const int channels = field.channels;
  // Means of what is known, which are whole themselves before they fill the gaps here.
  Field sums = field;
  for (size_t i = 0; i < sums.values.size(); ++i) sums.values[i] *= known.values[i / channels];
  sums = halved(sums, threads);
  Field coarseKnown = halved(known, threads);
  for (size_t i = 0; i < coarseKnown.values.size(); ++i) {
    float& share = coarseKnown.values[i];
    for (int c = 0; c < channels && share > 0; ++c) sums.values[i * channels + c] /= share;
    share = std::min(4 * share, 1.0f);
  }
  fillGaps(sums, coarseKnown, threads);
  parallelRows(threads, field.height, 1, [&](int first, int end) {
    std::vector<float> coarse;
    for (int y = first; y < end; ++y) {
      stretchedRow(sums, y, field.width, field.height, coarse);
      float* row = field.row(y);
      for (int i = 0; i < field.rowSize(); ++i) row[i] = coarse[i] + (row[i] - coarse[i]) * known.row(y)[i / channels];
    }
  });
}

}  // namespace kelo::bokeh
