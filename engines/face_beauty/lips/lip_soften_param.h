// How strongly each level of the lip soften's pyramid is filtered.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/status.h"

namespace kelo {

struct LipSoftenParam {
  static constexpr int kMaxLevels = 5;
  template <class T>
  using PerLevel = std::array<T, kMaxLevels>;

  int32_t currentPyNum = 0;             // levels in use; 0 is the photo's own size, each further one half of that
  PerLevel<int32_t> NLFilterType = {};  // 0: none, 1 and 2: NL, 3 and 4: SNL, in blocks of 4 and 8 pixels
  PerLevel<int32_t> NLLevel = {};       // strength, 0 to 100
  PerLevel<int32_t> NLNoiseLevel = {};  // how different a neighbour may be and still be averaged
  PerLevel<int32_t> guideLevel = {};    // of the guided filter
  PerLevel<int32_t> guideRadius = {};
};

// Reads a "lipSoften" document. The record stays as it was after a failure.
Status ParseJson(const char* text, LipSoftenParam& param);

// The built-in parameters for a level from 1 to 100.
LipSoftenParam lipSoftenLoadParam(int level);

}  // namespace kelo
