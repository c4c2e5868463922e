/*
 * Makes dlopen return null for the one library named in a variable of the whole program, so just
 * one MissingLibrary can be in force at a time.
 */
#include "testing/missing_library.h"

#include <mutex>
#include <utility>

#include "kelo/api.h"

namespace {

std::mutex lock;
std::string missing;

bool isMissing(const char* path) {
  const std::lock_guard guard(lock);
  // The whole string must match; a null path, which asks for the program itself, goes through.
  return path && !missing.empty() && missing == path;
}

}  // namespace

// The linker turns the program's calls of dlopen into these.
extern "C" {
void* __real_dlopen(const char* path, int flags);
KELO_EXPORT void* __wrap_dlopen(const char* path, int flags) {
  return isMissing(path) ? nullptr : __real_dlopen(path, flags);
}
}

namespace kelo::testing {

MissingLibrary::MissingLibrary(std::string name) {
  const std::lock_guard guard(lock);
  missing = std::move(name);
}

MissingLibrary::~MissingLibrary() {
  const std::lock_guard guard(lock);
  missing.clear();
}

}  // namespace kelo::testing
