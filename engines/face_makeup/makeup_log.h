#pragma once

#include <type_traits>

#include "imagelib/base/log.h"
#include "imagelib/base/stopwatch.h"

namespace kelo {

inline constexpr EngineLog makeupLog("RareVuvaro");

// What the log says around a step. The end gets its name, its result where that counts, the milliseconds and a number.
struct StepLines {
  const char* start;  // may be null
  const char* end;
  bool hasResult = true;
};
inline constexpr StepLines kPassLines = {"%s start!!!\n", "%s End,res=%d,time=%.2fms\n"},
                           kPaintLines = {"%s Start!\n", "%s End! res=%d, time=%.2fms\n"},
                           kPartLines = {"%s Start!\n", "%s End! time=%.2fms\n", false},
                           kLookLines = {"%s start!!!\n", "%s End,time=%.2f\n", false},
                           kRatioLines = {"%s start!!!\n", "%s End,res=%d,time=%.2f\n"};

// Does some work with the lines around it, and returns what the work returns. As its result the log shows a status, and
// 0 for anything else. The number is read afterwards, so that the work may set it.
template <class Work>
auto logged(const StepLines& lines, const char* name, const Work& work, const int32_t& number = 0) {
  const Stopwatch stopwatch;
  if (lines.start) makeupLog.progress(lines.start, name);
  auto made = work();
  const double milliseconds = stopwatch.milliseconds();
  int64_t result = kOk;
  if constexpr (std::is_same_v<decltype(made), Status>) result = resultOf(made);
  if (lines.hasResult)
    makeupLog.progress(lines.end, name, static_cast<int>(result), milliseconds, number);
  else
    makeupLog.progress(lines.end, name, milliseconds);
  return made;
}

}  // namespace kelo
