// Where a program's time and memory go, step by step: to its own code, to libpng, to what stands in for the phone's
// libraries or to the graphics driver. For benchmarks that link `work_probe`, which counts the allocations of the whole
// process.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace kelo::testing {

enum Worker { kOwnCode, kLibPng, kStandIns, kGraphicsDriver, kWorkers };

struct WorkStep {
  std::string name;
  std::array<double, kWorkers> milliseconds;  // of its fastest round
  // The most that was held at one time of what came since the first round began: by the program's own code with
  // libpng, and by them and the stand-ins.
  int64_t ownBytes, bytes;
};

// Watches the thread that makes it: its clock says how long each step takes, samples of its stack for whom it works or
// waits. Only one at a time.
class WorkProbe {
 public:
  WorkProbe();
  ~WorkProbe();
  WorkProbe(const WorkProbe&) = delete;
  WorkProbe& operator=(const WorkProbe&) = delete;

  // Between rounds only memory is counted.
  void beginRound();
  void endRound();
  // Steps of a round may lie in each other; the time of the inner one isn't the outer one's. Outside of all there is a
  // step without a name.
  void begin(const std::string& step);
  void end();

  std::vector<WorkStep> steps() const;
  int64_t ownBytes() const;  // held now
};

}  // namespace kelo::testing
