// A template as the makeup engine keeps it, whoever read it from a file.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "imagelib/base/owned.h"
#include "imagelib/filters/color_table.h"
#include "kelo/makeup_template.h"

namespace kelo {

struct StoredTemplate {
  int32_t type = kMakeupBlush;  // of MakeupTemplateType; others draw nothing
  int32_t mergeType = 0;        // of MakeupMergeType; 0 draws nothing
  bool enabled = false;
  uint32_t color = 0;  // from the highest byte: blue, green, red, alpha
  OwnedImage artwork;  // BGRA, cut to the feature's own box on its canvas; never larger than 400 x 560 pixels
  std::unique_ptr<ColorTable> colorTable;  // lips: null without one
  std::array<int32_t, MAKEUP_OPTION_LEVELS> optionLevels = {};
  bool isHeavy = false;
  bool isLarge = false;    // lips: drawn on the large canvas
  int32_t images = 1;      // bling: groups of three templates that take turns
  int32_t loopFrames = 1;  // bling: how long each group shows
};

}  // namespace kelo
