// Keeps exceptions inside the library: callers of C functions can't catch them.
#pragma once

#include <new>
#include <stdexcept>

#include "imagelib/base/status.h"

namespace kelo {

// Runs the work of an exported function: its own status, or the cause that stands for the exception that ended it.
// `report` gets the exception's message, or null where it has none.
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
