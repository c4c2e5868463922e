/*
 * Logs when a scope begins and ends and how long it took, and marks it as a section in the
 * system's trace. The constructor decides from the property, the trace library and the active tags
 * what there is to do, and the destructor follows what was noted then.
 */
#include "fenx/base/scope_trace.h"

#include <cstdio>

#include "fenx/base/runtime_library.h"
#include "imagelib/base/log.h"
#include "imagelib/base/property.h"
#include "phone/log_wrapper.h"
#include "phone/oqe.h"
#include "phone/trace.h"

namespace fenx {
namespace {

constexpr uint64_t kCameraTags = 0x400 | 0x800;  // the system's trace tags of the camera and of hardware layers

struct Tracer : kelo::SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(atrace_begin_body);
  KELO_SYMBOL(atrace_end_body);
  KELO_SYMBOL(atrace_get_enabled_tags);
};

// Null where the phone has none; then scopes aren't logged either.
const Tracer* tracer() {
  // Both statics are set up once, at the first enabled scope, so a failed load isn't tried again.
  static const Tracer library("libcutils.so");
  static const bool complete = kelo::isComplete(library);
  return complete ? &library : nullptr;
}

}  // namespace

ScopeTrace::ScopeTrace(const char* property, const char* name) : name_(name) {
  if (!isEnabled(property)) return;
  const Tracer* trace = tracer();
  if (!trace) return;

  traced_ = true;
  start_ = oqe::TimeCounter::getUTime();
  inSystemTrace_ = (trace->atrace_get_enabled_tags() & kCameraTags) != 0;
  if (inSystemTrace_) trace->atrace_begin_body(name_);
  __v_android_log_print(kelo::kLogInfo, "Trace", "%s scope trace...Beg", name_);
}

ScopeTrace::~ScopeTrace() {
  if (!traced_) return;
  // Goes by the tags of the beginning, not those of now, so that a begun section gets its end.
  if (inSystemTrace_) tracer()->atrace_end_body();
  __v_android_log_print(kelo::kLogInfo, "Trace", "%s scope trace...End. timecost %.2f ms", name_,
                        static_cast<double>(oqe::TimeCounter::getUTime() - start_) / 1000);
}

bool ScopeTrace::isEnabled(const char* property) { return *property && kelo::intProperty(property, 0) != 0; }

const char* MethodTrace::join(const char* before, const char* className, const char* after) {
  // Cuts names after 127 characters. The trace keeps this pointer, which works because name_ is
  // declared before trace_ and outlives it.
  snprintf(name_, sizeof name_, "%s%s%s", before, className, after);
  return name_;
}

}  // namespace fenx
