/*
 * Turns rows of bytes into lines of 16-bit weighted sums, a group of eight samples per step, by
 * shuffling 16-byte windows of the row. create sizes the tables, set records a start and weight
 * for each sample, and prepare turns the starts into windows and shuffle indices, so it has to
 * follow the last set. resample only reads these tables and can then run for row after row.
 */
#include "imagelib/resize/byte_line.h"

#include <algorithm>
#include <cstring>

#include "imagelib/base/interleave.h"

HWY_BEFORE_NAMESPACE();
namespace kelo {
namespace {

constexpr hn::Full128<uint8_t> kBytes;
constexpr hn::Full128<uint16_t> kWords;

}  // namespace

bool ByteLine::create(void* manager, int count, int step, int rowBytes) {
  // Tables cover whole groups: 9 samples make 2 groups and 16 entries, and resample writes all 16
  // sums, which is why a line needs kSlack.
  groups_ = (count + kGroup - 1) / kGroup;
  step_ = step;
  rowBytes_ = rowBytes;
  starts_ = cvBuffer<uint32_t>(manager, groups_ * int64_t{kGroup}, "ByteLine");
  weights_ = cvBuffer<uint16_t>(manager, groups_ * int64_t{kGroup}, "ByteLine");
  windows_ = cvBuffer<Window>(manager, groups_ * int64_t{kGroup}, "ByteLine");
  if (!starts_ || !weights_ || !windows_) return false;
  count_ = count;
  return true;
}

void ByteLine::set(int sample, int start, int weight) {
  starts_[sample] = static_cast<uint32_t>(start);
  weights_[sample] = static_cast<uint16_t>(weight);
}

// The first and second bytes of all samples sharing a window must lie within 16 bytes. With a step
// of 3, starts 0 to 12 span up to byte 15 and fit; a start of 13 would need byte 16.
bool ByteLine::fits(int windowsPerGroup) const {
  const int samples = kGroup / windowsPerGroup;
  for (int i = 0; i < groups_ * kGroup; i += samples) {
    const auto [lowest, highest] = std::minmax_element(&starts_[i], &starts_[i] + samples);
    if (*highest + static_cast<uint32_t>(step_) - *lowest >= Window::kBytes) return false;
  }
  return true;
}

void ByteLine::prepare() {
  // The unused tail of the last group repeats the last start with weight 0, so its lookups stay
  // inside the row.
  for (int i = count_; i < groups_ * kGroup; ++i) set(i, static_cast<int>(starts_[count_ - 1]), 0);
  windowsPerGroup_ = 1;
  while (windowsPerGroup_ < kGroup && !fits(windowsPerGroup_)) windowsPerGroup_ *= 2;

  const int samples = kGroup / windowsPerGroup_;
  for (int w = 0; w < groups_ * windowsPerGroup_; ++w) {
    const uint32_t* starts = &starts_[w * samples];
    Window& window = windows_[w];
    // Pulling the window back keeps its 16-byte load inside the row. In a row of 40 bytes a lowest
    // start of 30 gives a window at 24, and that sample's index becomes 6.
    window.start = std::min(*std::min_element(starts, starts + samples),
                            static_cast<uint32_t>(std::max(rowBytes_ - Window::kBytes, 0)));
    // An index with its top bit set looks up zero, so the windows of a group can be merged with
    // Or.
    memset(window.from, Window::kNone, sizeof window.from);
    uint8_t* from = window.from + w % windowsPerGroup_ * 2 * samples;
    for (int i = 0; i < samples; ++i) {
      from[2 * i] = static_cast<uint8_t>(starts[i] - window.start);
      from[2 * i + 1] = static_cast<uint8_t>(starts[i] - window.start + static_cast<uint32_t>(step_));
    }
  }
}

template <int kWindows>
void ByteLine::resampleGroups(const uint8_t* row, uint16_t* line) const {
  const int groups = groups_;
  const Window* window = windows_.get();
  const uint16_t* weights = weights_.get();
  for (int g = 0; g < groups; ++g, weights += kGroup, line += kGroup) {
    auto pairs = hn::Zero(kBytes);
    for (int w = 0; w < kWindows; ++w, ++window)
      pairs = hn::Or(pairs,
                     hn::TableLookupBytesOr0(hn::LoadU(kBytes, row + window->start), hn::LoadU(kBytes, window->from)));
    const auto first = hn::And(hn::BitCast(kWords, pairs), hn::Set(kWords, 255));
    const auto second = hn::ShiftRight<8>(hn::BitCast(kWords, pairs));
    // A negative difference wraps in 16 bits, and the final addition wraps it back. For bytes 200
    // and 100 with weight 64, 51200 - 6400 = 44800, which equals 192 * 200 + 64 * 100.
    const auto difference = hn::Mul(hn::Sub(second, first), hn::LoadU(kWords, weights));
    hn::StoreU(hn::Add(hn::ShiftLeft<8>(first), difference), kWords, line);
  }
}

void ByteLine::resample(const uint8_t* row, uint16_t* line) const {
  uint8_t padded[Window::kBytes] = {};
  // Loads take 16 bytes, so a shorter row is read from a padded copy; prepare has put all its
  // windows at 0.
  if (rowBytes_ < Window::kBytes) row = static_cast<uint8_t*>(memcpy(padded, row, static_cast<size_t>(rowBytes_)));
  switch (windowsPerGroup_) {
    case 1:
      return resampleGroups<1>(row, line);
    case 2:
      return resampleGroups<2>(row, line);
    case 4:
      return resampleGroups<4>(row, line);
    default:
      return resampleGroups<8>(row, line);
  }
}

}  // namespace kelo
HWY_AFTER_NAMESPACE();
