#pragma once

#include <source_location>

#include "imagelib/base/call_timer.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/log.h"
#include "imagelib/threads/probe_section.h"

namespace kelo {

inline constexpr EngineLog aiSkinLog("OZK_FaceBeauty");

// Does the work of a call to the engine, and logs how it ended.
template <class Work>
Status runCall(const char* function, Work&& work, std::source_location at = std::source_location::current()) {
  const ProbeSection section(function);
  const CallTimer timer(aiSkinLog, function, "AISkin %s    End! res = %d, time = %.2fms\n");
  const Status status = guarded(work);
  if (!status.ok()) aiSkinLog.failure(function, status, at);
  timer.end(resultOf(status));
  return status;
}

}  // namespace kelo
