// Keeps exceptions inside the library: callers of C functions can't catch them.
#pragma once

#include <new>
#include <stdexcept>

#include "imagelib/base/status.h"

namespace kelo {

// The operation's own status, or why it was cut short. Stands in front of the work of every exported function. `report`
// is told what the exception says; null where it says nothing.
template <class Operation, class Report>
Status guarded(Operation&& operation, Report&& report) noexcept {
  try {
    return operation();
  } catch (const std::bad_alloc& exception) {
    report(exception.what());
    return Cause::kNoMemory;
  } catch (const std::length_error& exception) {  // a container that would need more than there is
    report(exception.what());
    return Cause::kNoMemory;
  } catch (const std::exception& exception) {
    report(exception.what());
    return Cause::kFailed;
  } catch (...) {
    report(nullptr);
    return Cause::kFailed;
  }
}

template <class Operation>
Status guarded(Operation&& operation) noexcept {
  return guarded(operation, [](const char*) {});
}

}  // namespace kelo
