// Collects what is logged while it lives, in place of standard error.
#pragma once

#include <mutex>
#include <string>
#include <vector>

namespace kelo::testing {

class LogCapture {
 public:
  struct Line {
    int priority;
    std::string tag;
    std::string text;
  };

  LogCapture();
  ~LogCapture();
  LogCapture(const LogCapture&) = delete;
  LogCapture& operator=(const LogCapture&) = delete;

  std::vector<Line> lines() const;
  // How many lines hold the text.
  int count(const std::string& text) const;
  void clear();

 private:
  static void collect(void* user, int priority, const char* tag, const char* line);

  mutable std::mutex lock_;
  std::vector<Line> lines_;
};

}  // namespace kelo::testing
