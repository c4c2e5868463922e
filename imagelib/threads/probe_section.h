// A section of work for the phone's performance library that ends with its block.
#pragma once

#include "kelo/thread_pool.h"

namespace kelo {

class ProbeSection {
 public:
  explicit ProbeSection(const char* name) { PerfProbeSectionBegin(name); }
  ~ProbeSection() { PerfProbeSectionEnd(); }
  ProbeSection(const ProbeSection&) = delete;
  ProbeSection& operator=(const ProbeSection&) = delete;

  // Ends this section and begins the next in its place.
  void next(const char* name) { PerfProbeSectionReset(name); }
};

}  // namespace kelo
