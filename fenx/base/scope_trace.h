// Times the operations of the main interface, each from the first statement of its function on:
//
//   fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::abort()");
#pragma once

#include <cstdint>

#include "kelo/api.h"

namespace fenx {

inline constexpr char kTraceKey[] = "vendor.kelo.fenx.trace";

// While the property is set, logs the scope's begin and end and shows it in the system's trace. Otherwise a scope costs
// one look at the property. The names are what readers of traces look for: they stay when a function's signature
// changes.
class KELO_EXPORT ScopeTrace {
 public:
  ScopeTrace(const char* property, const char* name);
  ~ScopeTrace();
  ScopeTrace(const ScopeTrace&) = delete;
  ScopeTrace& operator=(const ScopeTrace&) = delete;

  // Never by an empty name.
  static bool isEnabled(const char* property);

 private:
  const char* name_;
  int64_t start_ = 0;  // microseconds
  bool traced_ = false;
  bool inSystemTrace_ = false;
};

// The same for an operation that several classes share: its name is put together from what stands before the class,
// the class, and the rest.
class MethodTrace {
 public:
  MethodTrace(const char* before, const char* className, const char* after)
      : trace_(kTraceKey, join(before, className, after)) {}

 private:
  const char* join(const char* before, const char* className, const char* after);

  char name_[128];
  ScopeTrace trace_;
};

}  // namespace fenx
