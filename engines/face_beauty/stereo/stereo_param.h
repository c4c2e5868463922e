#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "imagelib/base/status.h"

namespace kelo {

struct FacialStereoParam {
  static constexpr int kMostTemplates = 4;

  int templNumber = 0;
  std::array<int, kMostTemplates> mergeLevel = {};  // 0 to 100: light, then shadow

  std::span<const int> levels() const { return std::span(mergeLevel).first(templNumber); }
  bool areLevelsValid() const {
    return templNumber > 0 && std::ranges::all_of(levels(), [](int level) { return level >= 0 && level <= 100; });
  }
};

// Reads the "FacialStereo" section of a document. The record stays as it was without one, or after a failure.
Status readFacialStereoParam(const char* text, FacialStereoParam& param);

// The built-in parameters.
const FacialStereoParam& facialStereoParam();

}  // namespace kelo
