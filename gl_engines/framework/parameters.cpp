/*
 * Logs refused keys and values for setParameter, which returns their kInvalid before it writes
 * anything, so the settings keep their old value.
 */
#include "gl_engines/framework/parameters.h"

namespace kelo {

Status refuseKey(const EngineLog& log, const char* function, int32_t key) {
  log.error("Fail to %s : wrong key = %d \n", function, key);
  return Cause::kInvalid;
}

Status refuseValue(const EngineLog& log, const char* function, const char* name, int32_t value) {
  log.error("Fail to %s : wrong value=%d of key:%s \n", function, value, name);
  return Cause::kInvalid;
}

}  // namespace kelo
