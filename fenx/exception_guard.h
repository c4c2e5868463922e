// Keeps exceptions inside the library: its callers can't catch them.
#pragma once

#include <cstdint>
#include <exception>

#include "fenx/base/log.h"
#include "kelo/fenx.h"

namespace kelo {

// The operation's own result, or kFenxFailed for an exception.
template <class Operation>
int32_t guarded(Operation operation) {
  constexpr int kExceptionCaught = 0x8;
  try {
    return operation();
  } catch (const std::exception& exception) {
    FENX_LOG(Error, "Errorcode = 0x%x catchinfo = %s", kExceptionCaught, exception.what());
  } catch (...) {
    FENX_LOG(Error, "Errorcode = 0x%x", kExceptionCaught);
  }
  return kFenxFailed;
}

}  // namespace kelo
