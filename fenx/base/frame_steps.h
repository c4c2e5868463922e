// How the steps of a frame end. One that fails is the caller's to log and leaves the frame to the next. But what was
// cut short by an exception or by a lack of memory is the frame's own result too, since the picture lacks something.
#pragma once

#include "fenx/base/log.h"
#include "imagelib/base/exception_guard.h"

namespace kelo {

class FrameSteps {
 public:
  template <class Step>
  Status run(Step&& step) {
    bool thrown = false;
    const Status status = guarded(step, [&](const char* what) {
      thrown = true;
      logException(what);
    });
    if (result_.ok() && (thrown || status == Cause::kNoMemory)) result_ = status;
    return status;
  }

  Status result() const { return result_; }

 private:
  Status result_;
};

}  // namespace kelo
