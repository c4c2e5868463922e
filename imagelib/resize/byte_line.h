// The horizontal half of bilinear resampling for 8-bit samples, eight samples at a time.
#pragma once

#include <cstdint>

#include "imagelib/base/cv_memory.h"

namespace kelo {

class ByteLine {
 public:
  static constexpr int kSlack = 8;  // a line is written up to this many samples past its end

  // False when there is no memory left. The two source bytes of a sample lie `step` apart.
  bool create(void* manager, int count, int step, int rowBytes);
  // To be called for each sample: where its first source byte lies, and the second one's share in 256ths, 256 included.
  void set(int sample, int start, int weight);
  // To be called when all are set.
  void prepare();

  // line[i] = (256 - weight) * row[start] + weight * row[start + step]
  void resample(const uint8_t* row, uint16_t* line) const;

 private:
  static constexpr int kGroup = 8;

  // 16 bytes of the row, and which of them go where among the eight pairs of source bytes of a group.
  struct Window {
    static constexpr int kBytes = 2 * kGroup;
    static constexpr uint8_t kNone = 0x80;
    uint32_t start;
    uint8_t from[kBytes];
  };

  bool fits(int windowsPerGroup) const;
  template <int kWindows>
  void resampleGroups(const uint8_t* row, uint16_t* line) const;

  int count_ = 0;
  int groups_ = 0;
  int step_ = 0;
  int rowBytes_ = 0;
  int windowsPerGroup_ = 0;  // the more the row is reduced, the fewer samples lie in one window
  CvBuffer<uint32_t> starts_;
  CvBuffer<uint16_t> weights_;
  CvBuffer<Window> windows_;
};

}  // namespace kelo
