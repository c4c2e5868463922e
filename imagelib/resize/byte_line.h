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
  // Both source bytes of eight samples lie in 32 bytes of the row, unless it is reduced a lot. A byte's place is told
  // to the half of the window that it lies in, kElsewhere to the other.
  struct Window {
    uint32_t start;
    uint8_t low[16];
    uint8_t high[16];
  };
  static constexpr int kWindowBytes = 32;
  static constexpr uint8_t kElsewhere = 0x80;

  int count_ = 0;
  int groups_ = 0;
  int step_ = 0;
  int rowBytes_ = 0;
  bool usesWindows_ = false;
  CvBuffer<uint32_t> starts_;
  CvBuffer<uint16_t> weights_;
  CvBuffer<Window> windows_;
  CvBuffer<uint8_t> pairs_;  // where there are no windows, the source bytes are collected here first
};

}  // namespace kelo
