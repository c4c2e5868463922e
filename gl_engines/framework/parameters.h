// The numbers that callers set an engine by.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>

#include "gl_engines/framework/picture_colors.h"
#include "imagelib/base/log.h"

namespace kelo {

// The log's levels, from nothing to everything. Engines answer any other with kBadLogLevel.
constexpr bool isLogLevel(int64_t level) { return level >= 0 && level <= 4; }
inline constexpr int32_t kBadLogLevel = 1;

// What every engine is told of its frames. Each numbers the types of pictures in its own way.
struct FrameSettings {
  int32_t inputType = 0, outputType = 0;
  int32_t inputLocation = kInTexture, outputLocation = kInTexture;
  int32_t isPhoto = 1;  // or a preview
};

// A row of an engine's table.
template <class Settings>
struct Parameter {
  int32_t key;
  const char* name;  // in the log
  int32_t Settings::*value;
  int32_t most = -1;        // values from 0 on; any for -1
  bool isOpposite = false;  // callers say 0 where we say 1
};

// Both log it, under the name of the function that was called, and return kInvalid.
Status refuseKey(const EngineLog& log, const char* function, int32_t key);
Status refuseValue(const EngineLog& log, const char* function, const char* name, int32_t value);

template <class Settings, size_t kCount>
Status setParameter(const EngineLog& log, const char* function, const Parameter<Settings> (&table)[kCount],
                    Settings& settings, int32_t key, int32_t value) {
  const auto* row = std::ranges::find(table, key, &Parameter<Settings>::key);
  if (row == std::end(table)) return refuseKey(log, function, key);
  if (row->most >= 0 && (value < 0 || value > row->most)) return refuseValue(log, function, row->name, value);
  settings.*row->value = row->isOpposite ? 1 - value : value;
  return {};
}

}  // namespace kelo
