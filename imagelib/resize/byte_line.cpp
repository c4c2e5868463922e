#include "imagelib/resize/byte_line.h"

#include <algorithm>
#include <cstring>

#include "imagelib/base/interleave.h"

HWY_BEFORE_NAMESPACE();
namespace kelo {
namespace {

constexpr int kGroup = 8;
constexpr hn::Full128<uint8_t> kBytes;
constexpr hn::Full128<uint16_t> kWords;

// Each word of `pairs` holds the first source byte of a sample below the second.
template <class Vector>
void storeProducts(Vector pairs, const uint16_t* weights, uint16_t* line) {
  const auto first = hn::And(pairs, hn::Set(kWords, 255)), second = hn::ShiftRight<8>(pairs);
  const auto difference = hn::Mul(hn::Sub(second, first), hn::LoadU(kWords, weights));
  hn::StoreU(hn::Add(hn::ShiftLeft<8>(first), difference), kWords, line);
}

}  // namespace

bool ByteLine::create(void* manager, int count, int step, int rowBytes) {
  groups_ = (count + kGroup - 1) / kGroup;
  step_ = step;
  rowBytes_ = rowBytes;
  starts_ = cvBuffer<uint32_t>(manager, groups_ * int64_t{kGroup}, "ByteLine");
  weights_ = cvBuffer<uint16_t>(manager, groups_ * int64_t{kGroup}, "ByteLine");
  windows_ = cvBuffer<Window>(manager, groups_, "ByteLine");
  pairs_ = cvBuffer<uint8_t>(manager, groups_ * int64_t{2 * kGroup}, "ByteLine");
  if (!starts_ || !weights_ || !windows_ || !pairs_) return false;
  count_ = count;
  return true;
}

void ByteLine::set(int sample, int start, int weight) {
  starts_[sample] = static_cast<uint32_t>(start);
  weights_[sample] = static_cast<uint16_t>(weight);
}

void ByteLine::prepare() {
  for (int i = count_; i < groups_ * kGroup; ++i) set(i, static_cast<int>(starts_[count_ - 1]), 0);
  usesWindows_ = rowBytes_ >= kWindowBytes;
  for (int g = 0; g < groups_ && usesWindows_; ++g) {
    const uint32_t* starts = starts_.get() + g * kGroup;
    const auto [lowest, highest] = std::minmax_element(starts, starts + kGroup);
    Window& window = windows_[g];
    window.start = std::min(*lowest, static_cast<uint32_t>(rowBytes_ - kWindowBytes));
    usesWindows_ = *highest + static_cast<uint32_t>(step_) - window.start < kWindowBytes;
    for (int i = 0; i < 2 * kGroup; ++i) {
      const uint32_t place = starts[i / 2] + static_cast<uint32_t>(i % 2 * step_) - window.start;
      window.low[i] = place < 16 ? static_cast<uint8_t>(place) : kElsewhere;
      window.high[i] = place < 16 ? kElsewhere : static_cast<uint8_t>(place - 16);
    }
  }
}

void ByteLine::resample(const uint8_t* row, uint16_t* line) const {
  if (usesWindows_) {
    for (int g = 0; g < groups_; ++g) {
      const Window& window = windows_[g];
      const uint8_t* bytes = row + window.start;
      const auto low = hn::TableLookupBytesOr0(hn::LoadU(kBytes, bytes), hn::LoadU(kBytes, window.low));
      const auto high = hn::TableLookupBytesOr0(hn::LoadU(kBytes, bytes + 16), hn::LoadU(kBytes, window.high));
      storeProducts(hn::BitCast(kWords, hn::Or(low, high)), weights_.get() + g * kGroup, line + g * kGroup);
    }
    return;
  }
  const uint32_t* starts = starts_.get();
  uint8_t* pairs = pairs_.get();
  if (step_ == 1) {
    for (int i = 0; i < groups_ * kGroup; ++i) memcpy(pairs + 2 * i, row + starts[i], 2);
  } else {
    for (int i = 0; i < groups_ * kGroup; ++i) {
      pairs[2 * i] = row[starts[i]];
      pairs[2 * i + 1] = row[starts[i] + step_];
    }
  }
  for (int g = 0; g < groups_; ++g)
    storeProducts(hn::BitCast(kWords, hn::LoadU(kBytes, pairs + 2 * kGroup * g)), weights_.get() + g * kGroup,
                  line + g * kGroup);
}

}  // namespace kelo
HWY_AFTER_NAMESPACE();
