#pragma once

#include <cstdint>
#include <optional>

namespace kelo {

// The merge mode (VMergeMode) of a MakeupMergeType; none for a number without a meaning.
std::optional<uint32_t> mergeModeOf(int32_t mergeType);

}  // namespace kelo
