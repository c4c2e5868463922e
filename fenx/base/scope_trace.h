// Times the operations of the main interface: `fenx::ScopeTrace trace;` as the first statement of a function.
#pragma once

#include <cstdint>
#include <source_location>

#include "kelo/api.h"

namespace fenx {

// While the property is set, logs the scope's begin and end and shows it in the system's trace. Otherwise a scope costs
// one look at the property.
class KELO_EXPORT ScopeTrace {
 public:
  explicit ScopeTrace(const char* property = "vendor.kelo.fenx.trace",
                      const char* name = std::source_location::current().function_name());
  ~ScopeTrace();
  ScopeTrace(const ScopeTrace&) = delete;
  ScopeTrace& operator=(const ScopeTrace&) = delete;

 private:
  const char* name_;
  int64_t start_ = 0;  // microseconds
  bool traced_ = false;
  bool inSystemTrace_ = false;
};

}  // namespace fenx
