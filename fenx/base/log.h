// How the main interface logs: FENX_LOG(Error, "unsupported key 0x%x", key) puts the source file and line in front.
#pragma once

#include <cstdint>
#include <source_location>

#include "imagelib/base/log.h"
#include "imagelib/base/source_name.h"
#include "phone/oqe.h"

namespace oqe {

class KELO_EXPORT Default {
 public:
  static Debugger* getDebugger();
  // Prints when 7 - priority is at most the debugger's level, which at first lets infos and what is worse through.
  static int32_t logger(int32_t priority, const char* tag, const char* format, ...)
      __attribute__((format(printf, 3, 4)));
};

}  // namespace oqe

namespace kelo {

// Sets the level of the default debugger and of the engines, where the property vendor.kelo.fenx.log_level wins, and
// returns what it is now. Other threads may log meanwhile.
int32_t setLogLevel(int32_t level);
int32_t logLevel();

// Whether the default debugger's level lets a priority through.
bool isLogged(int32_t priority);

// What an exception said that was kept inside; null: nothing. The report of `guarded` for the main interface.
void logException(const char* what);

}  // namespace kelo

// The level is Verbose, Debug, Info, Warning or Error.
#define FENX_LOG(level, ...) FENX_LOG_AS("OQE_FENX", level, __VA_ARGS__)
// For what lies below the main interface and works on images alone.
#define ALGO_LOG(level, ...) FENX_LOG_AS("ALGO_BASE", level, __VA_ARGS__)

// What isn't printed isn't put together either.
#define FENX_LOG_AS(tag, level, format, ...)                                      \
  do {                                                                            \
    if (::kelo::isLogged(::kelo::kLog##level))                                    \
      ::oqe::Default::logger(::kelo::kLog##level, tag, "[%s:%d] " format,         \
                             ::kelo::sourceName(std::source_location::current()), \
                             __LINE__ __VA_OPT__(, ) __VA_ARGS__);                \
  } while (false)

// Leaves the function with the result, and a log line, where the condition doesn't hold.
#define FENX_CHECK_OR_RETURN(condition, result) FENX_CHECK_AS(#condition, condition, result)
// The same for words that readers of logs look for, which stay when a name in the condition changes.
#define FENX_CHECK_AS(text, condition, result)          \
  do {                                                  \
    if (!(condition)) {                                 \
      FENX_LOG(Error, "check cond '%s' failed!", text); \
      return result;                                    \
    }                                                   \
  } while (false)
