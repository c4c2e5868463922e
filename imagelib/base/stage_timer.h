// Times the stages of a routine and logs each with its average over the calls so far.
//
//   Status findSkin(...) {
//     KELO_TIME_STAGE(imageLog, "Preprocess-->findSkin");  // until the function returns
#pragma once

#include <atomic>
#include <cstdint>

#include "imagelib/base/log.h"
#include "imagelib/base/stopwatch.h"

#define KELO_TIME_STAGE(log, label)                      \
  static constinit ::kelo::StageTotal stageTotal(label); \
  const ::kelo::StageTimer stageTimer(log, stageTotal)

namespace kelo {

// One for each timed stage, kept for the life of the process; several threads may add to it.
class StageTotal {
 public:
  explicit constexpr StageTotal(const char* label) : label_(label) {}
  // Logs "<label> time: <this run> ms avg <all runs> ms".
  void add(const EngineLog& log, double milliseconds);

 private:
  const char* label_;
  std::atomic<int64_t> microseconds_ = 0;
  std::atomic<int64_t> runs_ = 0;
};

// Adds the time from its making to its end to a total.
class StageTimer {
 public:
  StageTimer(const EngineLog& log, StageTotal& total) : log_(log), total_(total) {}
  ~StageTimer() { total_.add(log_, stopwatch_.milliseconds()); }
  StageTimer(const StageTimer&) = delete;
  StageTimer& operator=(const StageTimer&) = delete;

 private:
  const EngineLog& log_;
  StageTotal& total_;
  Stopwatch stopwatch_;
};

}  // namespace kelo
