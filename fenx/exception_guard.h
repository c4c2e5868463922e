// Keeps exceptions inside the library: its callers can't catch them.
#pragma once

#include <exception>
#include <type_traits>

#include "fenx/base/log.h"
#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

// The operation's own result, a Status or a code of the main interface, or a failure for an exception.
template <class Operation>
auto guarded(Operation operation) {
  constexpr int kExceptionCaught = 0x8;
  using Result = std::invoke_result_t<Operation&>;
  try {
    return operation();
  } catch (const std::exception& exception) {
    FENX_LOG(Error, "Errorcode = 0x%x catchinfo = %s", kExceptionCaught, exception.what());
  } catch (...) {
    FENX_LOG(Error, "Errorcode = 0x%x", kExceptionCaught);
  }
  if constexpr (std::is_same_v<Result, Status>)
    return Result(Cause::kFailed);
  else
    return Result{kFenxFailed};
}

}  // namespace kelo
