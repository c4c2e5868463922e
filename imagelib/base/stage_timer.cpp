/*
 * Sums up the runs of a stage and logs their mean.
 */
#include "imagelib/base/stage_timer.h"

namespace kelo {

void StageTotal::add(const EngineLog& log, double milliseconds) {
  // Takes this addition's own result, whatever other threads add meanwhile.
  const int64_t total = microseconds_ += static_cast<int64_t>(milliseconds * 1000);
  const int64_t runs = ++runs_;
  log.error("%-40s time: %8.3f ms avg %5.3f ms\n", label_, milliseconds,
            static_cast<double>(total) / 1000 / static_cast<double>(runs));
}

}  // namespace kelo
