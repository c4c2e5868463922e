// Keeps exceptions inside the library: callers of C functions can't catch them.
#pragma once

#include <new>
#include <stdexcept>

#include "imagelib/base/status.h"

namespace kelo {

// The operation's own status, or why it was cut short. Stands in front of the work of every exported function.
template <class Operation>
Status guarded(Operation&& operation) noexcept {
  try {
    return operation();
  } catch (const std::bad_alloc&) {
    return Cause::kNoMemory;
  } catch (const std::length_error&) {  // a container that would need more than there is
    return Cause::kNoMemory;
  } catch (...) {
    return Cause::kFailed;
  }
}

}  // namespace kelo
