#include <dlfcn.h>

#include <cstdio>

#include "kelo/thread_pool.h"

namespace {

constexpr char kLibraryPath[] = "/vendor/lib64/libperf_utils.so";

// A phone's library may lack some of the functions; the others still work.
struct PerfLibrary {
  void* handle = dlopen(kLibraryPath, RTLD_LAZY);
  void (*sectionBegin)(const char*) = find<void(const char*)>("PerfProbeSectionBegin");
  void (*sectionReset)(const char*) = find<void(const char*)>("PerfProbeSectionReset");
  void (*sectionEnd)() = find<void()>("PerfProbeSectionEnd");
  void (*attachThreads)(const int32_t*, int32_t) = find<void(const int32_t*, int32_t)>("PerfProbeAttachThreads");

  PerfLibrary() {
    if (!handle) puts(dlerror());
  }
  ~PerfLibrary() {
    if (handle) dlclose(handle);
  }

  template <class Function>
  Function* find(const char* name) const {
    return handle ? reinterpret_cast<Function*>(dlsym(handle, name)) : nullptr;
  }
};

const PerfLibrary& perfLibrary() {
  static const PerfLibrary library;
  return library;
}

}  // namespace

void PerfProbeSectionBegin(const char* name) {
  if (perfLibrary().sectionBegin) perfLibrary().sectionBegin(name);
}

void PerfProbeSectionReset(const char* name) {
  if (perfLibrary().sectionReset) perfLibrary().sectionReset(name);
}

void PerfProbeSectionEnd() {
  if (perfLibrary().sectionEnd) perfLibrary().sectionEnd();
}

void PerfProbeAttachThreads(const int32_t* threadIds, int32_t count) {
  if (perfLibrary().attachThreads) perfLibrary().attachThreads(threadIds, count);
}
