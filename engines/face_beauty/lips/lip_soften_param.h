// How strongly each level of the lip soften's pyramid is filtered.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "imagelib/base/status.h"

namespace kelo {

struct LipSoftenParam {
  static constexpr int kMaxLevels = 5;
  template <class T>
  using PerLevel = std::array<T, kMaxLevels>;

  bool bDeLipWrinkles = false;          // kept for those who wrote it, and switches nothing
  int32_t currentPyNum = 0;             // levels in use; 0 is the photo's own size, each further one half of that
  PerLevel<int32_t> NLFilterType = {};  // 0: none, 1 and 2: NL, 3 and 4: SNL, in blocks of 4 and 8 pixels
  PerLevel<int32_t> NLLevel = {};       // strength, 0 to 100
  PerLevel<int32_t> NLNoiseLevel = {};  // how different a neighbour may be and still be averaged
  PerLevel<int32_t> guideLevel = {};    // of the guided filter
  PerLevel<int32_t> guideRadius = {};

  bool operator==(const LipSoftenParam&) const = default;
};

// Reads a "lipSoften" document. What it lacks stays as it was, and after a failure all of the record.
Status readLipSoftenParam(const char* text, LipSoftenParam& param);
// Only tests call this today. Empty when memory runs out.
std::string lipSoftenParamToJson(const LipSoftenParam& param);

// The built-in parameters for a level from 1 to 100.
LipSoftenParam lipSoftenParamFor(int level);

}  // namespace kelo
