/*
 * Passes probe calls on to the phone's performance library, which is opened at the first of them.
 * Each call looks for its own function and does nothing where that is null, so callers needn't
 * know what the phone has.
 */
#include <cstdio>

#include "imagelib/base/symbol_library.h"
#include "kelo/thread_pool.h"

namespace {

// A phone's library may lack some of the functions; the others still work.
struct PerfLibrary : kelo::SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(PerfProbeSectionBegin);
  KELO_SYMBOL(PerfProbeSectionReset);
  KELO_SYMBOL(PerfProbeSectionEnd);
  KELO_SYMBOL(PerfProbeAttachThreads);
};

const PerfLibrary& perfLibrary() {
  // A local static is set up once even when several threads arrive together, so an error in
  // opening is printed a single time.
  static const PerfLibrary library = [] {
    PerfLibrary opened("/vendor/lib64/libperf_utils.so");
    if (!opened.handle()) puts(opened.error());
    return opened;
  }();
  return library;
}

}  // namespace

void PerfProbeSectionBegin(const char* name) {
  if (perfLibrary().PerfProbeSectionBegin) perfLibrary().PerfProbeSectionBegin(name);
}

void PerfProbeSectionReset(const char* name) {
  if (perfLibrary().PerfProbeSectionReset) perfLibrary().PerfProbeSectionReset(name);
}

void PerfProbeSectionEnd() {
  if (perfLibrary().PerfProbeSectionEnd) perfLibrary().PerfProbeSectionEnd();
}

void PerfProbeAttachThreads(const int32_t* threadIds, int32_t count) {
  if (perfLibrary().PerfProbeAttachThreads) perfLibrary().PerfProbeAttachThreads(threadIds, count);
}
