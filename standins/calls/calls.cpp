/*
 * Logs calls for tests, decides which of them fail and hands out findings set by name. One mutex
 * guards the log, the failing words and the findings; the count of handles is atomic and does
 * without it.
 */
#include "standins/calls/calls.h"

#include <atomic>
#include <cctype>
#include <cstdarg>
#include <cstdio>
#include <map>
#include <mutex>
#include <utility>

namespace kelo::standins {
namespace {

std::mutex lock;
std::vector<std::string> calls;
std::string failing;
std::map<std::string, double> findings;
std::atomic<int> handles = 0;

bool beginsWith(const std::string& call, const std::string& words) {
  // The match has to end at a word's end: "f 4" fits "f 4 1" but not "f 40". When the call ends
  // there too, the index meets the closing null, which isn't alphanumeric.
  return call.starts_with(words) && !std::isalnum(static_cast<unsigned char>(call.c_str()[words.size()]));
}

}  // namespace

std::vector<std::string> takeCalls() {
  const std::lock_guard guard(lock);
  return std::exchange(calls, {});
}

void failCalls(const std::string& words) {
  const std::lock_guard guard(lock);
  failing = words;
}

void setFinding(const std::string& name, std::optional<double> number) {
  const std::lock_guard guard(lock);
  findings.erase(name);
  if (number) findings[name] = *number;
}

double findingOr(const std::string& name, double found) {
  const std::lock_guard guard(lock);
  const auto given = findings.find(name);
  return given == findings.end() ? found : given->second;
}

int livingHandles() { return handles; }

// A call is logged even when it is to fail. Text beyond 511 characters is cut off.
bool noteCall(const char* format, ...) {
  char line[512];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  const std::lock_guard guard(lock);
  calls.push_back(line);
  return failing.empty() || !beginsWith(line, failing);
}

Living::Living() { ++handles; }
Living::~Living() { --handles; }

}  // namespace kelo::standins
