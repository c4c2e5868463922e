// Writes the pixels of an image to a file, for a look from outside.
#pragma once

#include <string>

#include "kelo/image.h"

namespace kelo {

// How the paths of one run's dumps begin: a folder and the time.
std::string newDumpBase(const std::string& folder);

// Grey, BGR, NV21 and BGRA images become "<base>_<width>X<height>.Gray" and the like, without gaps between the rows.
// Returns the path; empty when nothing was written.
std::string dumpRaw(const VImage& image, const std::string& base);

}  // namespace kelo
