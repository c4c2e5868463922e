/*
 * Shrinks an NV21 frame to the size of its masks by averaging all samples that a pixel covers. For
 * each row of means, the source rows are first added up column by column, then these sums are
 * gathered across and divided. Luma and the interleaved chroma share this code, and threads divide
 * the rows among themselves.
 */
#include "engines/face_beauty/soften/masks/frame_preview.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "imagelib/base/point.h"

namespace kelo {
namespace {

struct Range {
  int first, end;  // at least one

  // Ten samples for 3 means are split into 0 to 3, 3 to 6 and 6 to 10, without gaps. With 2
  // samples for 4 means the ends would fall on the starts, so each range is kept at one sample and
  // neighbours share it.
  Range(int position, int size, int sourceSize)
      : first(position * sourceSize / size), end(std::max((position + 1) * sourceSize / size, first + 1)) {}
  int count() const { return end - first; }
};

// Makes rows of means from a plane whose channels lie pixel by pixel.
template <int kChannels>
class MeanRows {
 public:
  MeanRows(const Plane& source, int width, int height, const VRECT& part) : source_(source), height_(height) {
    // The first entry belongs to part.left, which is why write() expects pointers already moved
    // there.
    for (int x = part.left; x < part.right; ++x) columns_.emplace_back(x, width, source.width / kChannels);
  }

  // `sums` is memory that goes from row to row.
  void write(int y, std::vector<uint32_t>& sums, const std::array<uint8_t*, kChannels>& out) const {
    const Range rows(y, height_, source_.height);
    const int first = columns_.front().first * kChannels;
    // Only samples between the first and last column are summed, so indices into the sums are less
    // by `first`. The part must have at least one column.
    sums.assign(static_cast<size_t>(columns_.back().end * kChannels - first), 0);
    for (int row = rows.first; row < rows.end; ++row) {
      const uint8_t* __restrict samples = source_.row(row) + first;
      for (size_t x = 0; x < sums.size(); ++x) sums[x] += samples[x];
    }
    const std::span<const Range> columns = columns_;
    const uint32_t* __restrict sum = sums.data();
    int area = 0;
    double share = 0;
    for (size_t x = 0; x < columns.size(); ++x) {
      std::array<int, kChannels> totals = {};
      for (int column = columns[x].first; column < columns[x].end; ++column)
        for (int channel = 0; channel < kChannels; ++channel)
          totals[channel] += sum[column * kChannels + channel - first];
      // The division is repeated only when the count changes. Four samples with a total of 10 give
      // (10 + 2 + 0.5) / 4 = 3.125, stored as 3.
      if (const int count = columns[x].count() * rows.count(); count != area) area = count, share = 1.0 / count;
      // Another half keeps whole quotients clear of the share's rounding.
      for (int channel = 0; channel < kChannels; ++channel)
        out[channel][x] = static_cast<uint8_t>((totals[channel] + area / 2 + 0.5) * share);
    }
  }

 private:
  const Plane source_;
  const int height_;  // of the means
  std::vector<Range> columns_;
};

}  // namespace

Status FramePreview::create(void* pool, Threads threads, const VImage& frame, int width, int height,
                            const VRECT& part) {
  part_ = part;
  for (OwnedBlock* block : {&luma_, &u_, &v_}) KELO_RETURN_IF_ERROR(block->create(pool, width, height));
  const MeanRows<1> lumas(plane(frame, 0), width, height, part);
  const MeanRows<2> chromas(plane(frame, 1), width, height, part);
  parallelRows(threads, heightOf(part), 1, [&](int first, int end) {
    // Each run of rows has its own sums, since threads would overwrite shared ones.
    std::vector<uint32_t> sums;
    for (int y = part.top + first; y < part.top + end; ++y) {
      lumas.write(y, sums, {luma().row(y) + part.left});
      // NV21 stores V before U.
      chromas.write(y, sums, {v().row(y) + part.left, u().row(y) + part.left});
    }
  });
  return {};
}

}  // namespace kelo
