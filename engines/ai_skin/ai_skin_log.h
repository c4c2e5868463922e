#pragma once

#include <chrono>

#include "imagelib/base/exception_guard.h"
#include "imagelib/base/log.h"
#include "imagelib/threads/probe_section.h"

namespace kelo {

inline constexpr EngineLog aiSkinLog("OZK_FaceBeauty");

// Does the work of a call to the engine, and logs how it ended.
template <class Work>
Status runCall(const char* function, Work&& work) {
  const ProbeSection section(function);
  const auto start = std::chrono::steady_clock::now();
  const Status status = guarded(work);
  if (!status.ok()) aiSkinLog.failure(function, status);
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  aiSkinLog.progress("AISkin %s    End! res = %d, time = %.2fms\n", function, static_cast<int>(resultOf(status)),
                     time.count());
  return status;
}

}  // namespace kelo
