// Debug dumps of the main interface: files in the folder that keloFenxCreate was given.
#pragma once

#include <cstdint>
#include <string>

#include "kelo/fenx.h"

namespace kelo {

// The key of all dumps and the property that switches them on.
inline constexpr char kDumpKey[] = "vendor.kelo.fenx.dump_enable";

// Bits of its value.
enum DumpLevel {
  kDumpParameters = 1,  // and the finished frame
  kDumpSteps = 2,       // what lies between
};

// Whether an object dumps what it works on; decided once, when it is made, and logged under its name.
bool dumpsEnabled(const char* name, DumpLevel level);

// Where the phone's libraries write their own; empty texts where there are no dumps.
struct DumpPlace {
  std::string folder, prefix;
};
DumpPlace dumpPlace();

// <folder>/<prefix>_<name>
std::string dumpFilePath(const std::string& name);

// Return the path of the file; empty when it wasn't enabled or couldn't be written. `raw` keeps colour and gray images
// from becoming BMP files.
std::string dumpImageIfEnabled(const std::string& name, const VImage& image, bool enabled, bool raw = false);
std::string dumpImageIfEnabled(const std::string& name, const VImageF& image, bool enabled, bool raw = false);
std::string dumpDataIfEnabled(const std::string& name, const void* data, int64_t size, bool enabled);

}  // namespace kelo
