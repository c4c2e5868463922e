/*
 * Keeps the enabled tags in one atomic for all threads, and the open sections in a stack per
 * thread, pushed by begin and popped by end.
 */
#include "phone/trace.h"

#include <atomic>
#include <string>
#include <vector>

#include "standins/cutils/trace_control.h"

namespace {

std::atomic<uint64_t> enabledTags = 0;
thread_local std::vector<std::string> sections;

}  // namespace

void atrace_begin_body(const char* name) { sections.emplace_back(name); }

void atrace_end_body() {
  if (!sections.empty()) sections.pop_back();
}

uint64_t atrace_get_enabled_tags() { return enabledTags; }

void setTraceTags(uint64_t tags) { enabledTags = tags; }

// The pointer holds only until this thread next begins or ends a section.
const char* openTraceSection() { return sections.empty() ? "" : sections.back().c_str(); }
