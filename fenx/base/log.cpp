/*
 * Puts log lines together and decides by one level, held in the default debugger, which of them
 * are printed. Setting the level changes that debugger and passes the same value on to the
 * engines, so that all of them agree.
 */
#include "fenx/base/log.h"

#include <cstdarg>
#include <cstdio>

#include "engines/face_lrot/lrot_log.h"
#include "imagelib/base/shared_word.h"

namespace oqe {
namespace {

constexpr int32_t kFirstLogLevel = 3;

}  // namespace

Debugger::Debugger() : logLevel(kFirstLogLevel), reserved(0) {}
Debugger::~Debugger() = default;

// Built at the first call, which C++ makes safe between threads, so logging works even while other
// globals are still being constructed.
Debugger* Default::getDebugger() {
  static Debugger g_default_debugger;
  return &g_default_debugger;
}

int32_t Default::logger(int32_t priority, const char* tag, const char* format, ...) {
  // Checked here too, for callers that don't come through FENX_LOG.
  if (!kelo::isLogged(priority)) return 0;

  char line[1024];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  return getDebugger()->printLog(priority, tag, line);
}

}  // namespace oqe

int32_t kelo::logLevel() { return loadShared(oqe::Default::getDebugger()->logLevel); }

// At level 3, priority 4 gives 3 and passes, while priority 3 gives 4 and doesn't. Level 0
// silences even errors, as 7 - 6 is 1.
bool kelo::isLogged(int32_t priority) { return 7 - priority <= logLevel(); }

int32_t kelo::setLogLevel(int32_t level) {
  // The level is settled in a local debugger first and stored once, so that other threads never
  // see a value that the property is about to replace.
  oqe::Debugger settings;
  settings.setLogLevel(level, "vendor.kelo.fenx.log_level");
  storeShared(oqe::Default::getDebugger()->logLevel, settings.logLevel);
  setEngineLogLevel(settings.logLevel);
  setLrotLogLevel(settings.logLevel);
  return settings.logLevel;
}

void kelo::logException(const char* what) {
  constexpr int kExceptionCaught = 0x8;
  // %s needs a text, so null gets a line without that part.
  if (what)
    FENX_LOG(Error, "Errorcode = 0x%x catchinfo = %s", kExceptionCaught, what);
  else
    FENX_LOG(Error, "Errorcode = 0x%x", kExceptionCaught);
}
