/*
 * Takes the place of the log's sink and keeps copies of its lines, under one lock because lines
 * may come from other threads while a test reads.
 */
#include "testing/log_capture.h"

#include <algorithm>

#include "standins/log/log_sink.h"

namespace kelo::testing {

LogCapture::LogCapture() { setLogSink(collect, this); }
// Captures don't nest: the end of one leaves no sink, also for another that still lives.
LogCapture::~LogCapture() { setLogSink(nullptr, nullptr); }

void LogCapture::collect(void* user, int priority, const char* tag, const char* line) {
  auto* capture = static_cast<LogCapture*>(user);
  std::lock_guard guard(capture->lock_);
  capture->lines_.push_back({priority, tag, line});
}

std::vector<LogCapture::Line> LogCapture::lines() const {
  std::lock_guard guard(lock_);
  return lines_;
}

int LogCapture::count(const std::string& text) const {
  std::lock_guard guard(lock_);
  return static_cast<int>(std::count_if(lines_.begin(), lines_.end(),
                                        [&](const Line& line) { return line.text.find(text) != std::string::npos; }));
}

void LogCapture::clear() {
  std::lock_guard guard(lock_);
  lines_.clear();
}

}  // namespace kelo::testing
