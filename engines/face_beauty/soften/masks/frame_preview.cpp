#include "engines/face_beauty/soften/masks/frame_preview.h"

#include <algorithm>
#include <array>
#include <vector>

namespace kelo {
namespace {

struct Range {
  int first, end;  // at least one

  Range(int position, int size, int sourceSize)
      : first(position * sourceSize / size), end(std::max((position + 1) * sourceSize / size, first + 1)) {}
  int count() const { return end - first; }
};

// Makes rows of means from a plane whose channels lie pixel by pixel.
template <int kChannels>
class MeanRows {
 public:
  MeanRows(const Plane& source, int width, int height) : source_(source), height_(height) {
    for (int x = 0; x < width; ++x) columns_.emplace_back(x, width, source.width / kChannels);
  }

  // `sums` is memory that goes from row to row.
  void write(int y, std::vector<uint32_t>& sums, const std::array<uint8_t*, kChannels>& out) const {
    const Range rows(y, height_, source_.height);
    sums.assign(static_cast<size_t>(source_.width), 0);
    for (int row = rows.first; row < rows.end; ++row) {
      const uint8_t* __restrict samples = source_.row(row);
      for (size_t x = 0; x < sums.size(); ++x) sums[x] += samples[x];
    }
    for (size_t x = 0; x < columns_.size(); ++x) {
      std::array<uint32_t, kChannels> totals = {};
      for (int column = columns_[x].first; column < columns_[x].end; ++column)
        for (int channel = 0; channel < kChannels; ++channel) totals[channel] += sums[column * kChannels + channel];
      const uint32_t count = columns_[x].count() * rows.count();
      for (int channel = 0; channel < kChannels; ++channel)
        out[channel][x] = static_cast<uint8_t>((totals[channel] + count / 2) / count);
    }
  }

 private:
  const Plane source_;
  const int height_;  // of the means
  std::vector<Range> columns_;
};

}  // namespace

Status FramePreview::create(void* pool, Threads threads, const VImage& frame, int width, int height) {
  for (OwnedBlock* block : {&luma_, &u_, &v_}) KELO_RETURN_IF_ERROR(block->create(pool, width, height));
  const MeanRows<1> lumas(plane(frame, 0), width, height);
  const MeanRows<2> chromas(plane(frame, 1), width, height);
  parallelRows(threads, height, 1, [&](int first, int end) {
    std::vector<uint32_t> sums;
    for (int y = first; y < end; ++y) {
      lumas.write(y, sums, {luma().row(y)});
      chromas.write(y, sums, {v().row(y), u().row(y)});
    }
  });
  return {};
}

}  // namespace kelo
