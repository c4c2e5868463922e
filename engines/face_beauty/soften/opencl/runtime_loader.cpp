/*
 * Defines the OpenCL functions themselves, so that the program can start on a phone without the
 * library. Each call asks openCL() for the opened library, which looks through a list of paths on
 * first use, and passes its arguments on to the function of the same name there. Without a library
 * or without that function the call returns a failure and leaves its output parameters untouched.
 */
#include "engines/face_beauty/soften/opencl/runtime_loader.h"

#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <memory>
#include <type_traits>

#include "imagelib/base/property.h"
#include "imagelib/base/symbol_library.h"
#include "phone/opencl.h"

namespace kelo {
namespace {

struct OpenCLLibrary : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
// One symbol for each entry of the list, under the function's own name; PASS_ON relies on these
// names.
#define LOOK_UP(result, name, parameters, arguments) KELO_SYMBOL(name);
  KELO_OPENCL_FUNCTIONS(LOOK_UP)
#undef LOOK_UP
};

std::unique_ptr<const OpenCLLibrary> loadOpenCLLibrary() {
  const std::string path = firstExisting(openCLLibraries(textProperty("vendor.kelo.fenx.opencl_app")));
  if (path.empty()) return nullptr;
  // Just the first file that exists is tried. If it can't be opened, the reason is printed and the
  // later paths are left alone.
  auto library = std::make_unique<const OpenCLLibrary>(path.c_str());
  if (library->handle()) return library;
  std::puts(library->error());
  return nullptr;
}

// Null without one; then the next call looks again. An open library stays until the process ends.
const OpenCLLibrary* openCL() {
  static std::atomic<const OpenCLLibrary*> opened = nullptr;
  if (const OpenCLLibrary* library = opened) return library;
  std::unique_ptr<const OpenCLLibrary> library = loadOpenCLLibrary();
  const OpenCLLibrary* known = nullptr;
  // Two threads may both get here with a library. The first to store its own wins; for the other
  // the exchange fails and puts the winner into known, and its own object is destroyed. Without a
  // library known is still null.
  if (!library || !opened.compare_exchange_strong(known, library.get())) return known;
  return library.release();
}

template <class Result>
Result failure() {
  // Functions that create something return a pointer, the others an error code.
  if constexpr (std::is_pointer_v<Result>)
    return nullptr;
  else
    return CL_INVALID_PLATFORM;
}

}  // namespace

std::vector<std::string> openCLLibraries(const std::string& poclApp) {
  std::vector<std::string> paths;
  // Four paths for each folder, or five with an app, and one at the end: 9 or 11 in all, those for
  // 64 bits first.
  for (const std::string folder : {"lib64", "lib"}) {
    paths.push_back("/system/" + folder + "/libOpenCL.so");
    for (const char* name : {"/libOpenCL.so", "/egl/libGLES_mali.so", "/libPVROCL.so"})
      paths.push_back("/system/vendor/" + folder + name);
    if (!poclApp.empty()) paths.push_back("/data/data/" + poclApp + "/files/" + folder + "/libpocl.so");
  }
  paths.emplace_back("libOpenCL.so");  // in the current folder; the loader takes it only from its own ones
  return paths;
}

std::string firstExisting(const std::vector<std::string>& paths) {
  const auto exists = [](const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0;
  };
  const auto found = std::ranges::find_if(paths, exists);
  return found == paths.end() ? "" : *found;
}

}  // namespace kelo

// The arguments come with their parentheses, so that name and arguments side by side make the
// call. This stands outside the namespace because the functions have to be the global ones that
// callers link to.
#define PASS_ON(result, name, parameters, arguments)                                     \
  result name parameters {                                                               \
    const kelo::OpenCLLibrary* library = kelo::openCL();                                 \
    return library && library->name ? library->name arguments : kelo::failure<result>(); \
  }
KELO_OPENCL_FUNCTIONS(PASS_ON)
#undef PASS_ON
