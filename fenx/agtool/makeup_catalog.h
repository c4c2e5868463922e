// The makeup templates that a phone carries: which files there are for each kind of makeup, and which go together in a
// style.
#pragma once

#include <string>
#include <string_view>

namespace kelo {

inline constexpr int kMakeupKinds = 14;

// In the order of KeloFenxMakeup's levels. A fixed kind has one file, which only a style chooses.
const char* makeupKindName(int kind);
bool isFixedMakeupKind(int kind);

inline constexpr int kNoMakeupStyle = -1;
// Of styles that may be asked for by name.
int findMakeupStyle(std::string_view name);

// File names; empty when the kind has no such template, or the style nothing for the kind.
std::string makeupFile(int kind, std::string_view shortName);
std::string makeupStyleFile(int kind, int style);

}  // namespace kelo
