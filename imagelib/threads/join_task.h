// Single tasks for a task pool of the camera stack's computer-vision library.
#pragma once

#include "imagelib/base/exception_guard.h"
#include "phone/ozk_cv.h"

namespace kelo {

// Gives the id to wait for. A pool that can't take the task throws.
inline Status joinTask(void* taskPool, ozkTaskFunction* function, void* argument, int64_t& id) {
  return guarded([&]() -> Status {
    id = ozkJoinTask(taskPool, function, argument);
    return {};
  });
}

}  // namespace kelo
