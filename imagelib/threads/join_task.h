// Single tasks for a task pool of the camera stack's computer-vision library.
#pragma once

#include <optional>

#include "imagelib/base/exception_guard.h"
#include "phone/ozk_cv.h"

namespace kelo {

// The id to wait for; none where the pool can't take the task, which it tells by an exception.
inline std::optional<int32_t> joinTask(void* taskPool, ozkTaskFunction* function, void* argument) {
  int32_t id = 0;
  const Status status = guarded([&]() -> Status {
    id = ozkJoinTask(taskPool, function, argument);
    return {};
  });
  return status.ok() ? std::optional(id) : std::nullopt;
}

}  // namespace kelo
