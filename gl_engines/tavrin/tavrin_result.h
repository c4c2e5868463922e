// What the engine's exported functions answer.
#pragma once

#include "imagelib/base/status.h"

namespace kelo {

enum TavrinResult : int {
  kTavrinOk = 0,
  kTavrinGpuFailed = 1,
  kTavrinBadValue = 2,
  kTavrinNoRecord = 4,
};

inline int tavrinResultOf(const Status& status) {
  if (status.ok()) return kTavrinOk;
  return status == Cause::kInvalid ? kTavrinBadValue : kTavrinGpuFailed;
}

}  // namespace kelo
