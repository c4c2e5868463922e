/*
 * Tests the level as bits of the debugger's dump level and logs number and outcome on each call,
 * enabled or not.
 */
#include "fenx/base/dump_switch.h"

#include "fenx/base/debugger.h"
#include "fenx/base/log.h"

namespace kelo {

bool dumpsEnabled(const char* name, DumpLevel level) {
  const int32_t dumpLevel = oqe::DefaultEx::getDebugger()->getDumpLevel(kDumpKey);
  const bool enabled = dumpLevel & level;
  FENX_LOG(Info, "%s dumpLevel %d dumpEnable %d", name, dumpLevel, enabled);
  return enabled;
}

}  // namespace kelo
