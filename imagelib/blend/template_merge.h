// Lays makeup templates over NV21 frames.
#pragma once

#include <cstdint>

#include "imagelib/base/point.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/blend.h"

namespace kelo {

struct TemplateMerge {
  uint32_t mode = kMergeMultiply;  // of VMergeMode
  int64_t level = 100;             // a percentage
  int64_t scale = 1;               // how many times larger the frame is than the template
  // The merge works on a copy reduced so many times, so that the frame keeps its detail; 1 works on the frame itself.
  int64_t factor = 1;
};

// The template is BGRA, or gray for a tint. Its top left corner lies at `position`, counted in its pixels. kInvalid
// when it misses the frame. `destination` may be the source; with a factor of 1 it has the source's pixels already.
Status mergeTemplate(void* pool, Threads threads, const VImage& source, const VImage& templ, Pixel position,
                     const TemplateMerge& merge, const VImage& destination);

}  // namespace kelo
