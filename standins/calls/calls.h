// What the phone's libraries are asked. Tests read it, and let calls fail.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kelo/api.h"

namespace kelo::standins {

// The calls since the last time, like "keloMonoDepthInit 4000x3000 zoom 1.0".
KELO_EXPORT std::vector<std::string> takeCalls();

// From now on calls fail whose first words are these: all of a function, or those of one key as in
// "keloAIRefineSetParam 4". An empty text ends it.
KELO_EXPORT void failCalls(const std::string& words);
inline constexpr int32_t kForcedFailure = 77;  // their result, where it is a number
inline int32_t resultOf(bool works) { return works ? 0 : kForcedFailure; }

// From now on, this is what `name` is said to be; usually it is what a library finds.
KELO_EXPORT void setFinding(const std::string& name, std::optional<double> number);
KELO_EXPORT double findingOr(const std::string& name, double found);

// Those that were created and not destroyed.
KELO_EXPORT int livingHandles();

// For the libraries: notes a call, in printf's words. False when it is to fail.
KELO_EXPORT bool noteCall(const char* format, ...) __attribute__((format(printf, 1, 2)));

// What a handle leads to derives from this.
struct KELO_EXPORT Living {
  Living();
  ~Living();
  Living(const Living&) = delete;
  Living& operator=(const Living&) = delete;
};

}  // namespace kelo::standins
