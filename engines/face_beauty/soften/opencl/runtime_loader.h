// A phone's OpenCL library, which may be missing or have its maker's name. The functions that the soften calls are our
// own: each passes its call on, or fails when there is nothing to pass it to.
#pragma once

#include <string>
#include <vector>

namespace kelo {

// Where the library is looked for, in this order. An app's folder is among them only when the property names that app:
// whatever the app puts there would run in the camera.
std::vector<std::string> openCLLibraries(const std::string& poclApp);

// The first of these files that exists; empty for none.
std::string firstExisting(const std::vector<std::string>& paths);

}  // namespace kelo
