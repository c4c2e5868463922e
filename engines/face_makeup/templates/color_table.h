// What artwork does to the colours below it.
#pragma once

#include <optional>

#include "engines/face_makeup/stored_template.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// The merge mode (VMergeMode) of a MakeupMergeType; none for a number without a meaning.
std::optional<uint32_t> mergeModeOf(int32_t mergeType);

// Gives an NV21 image the table's colours as far as the artwork, BGRA and as large, covers it.
Status recolor(void* pool, Threads threads, const ColorTable& table, const VImage& artwork, int level,
               const VImage& image);

}  // namespace kelo
