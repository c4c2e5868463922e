// The engine's log lines, all of which are errors.
#pragma once

#include <cstdint>
#include <source_location>

#include "imagelib/base/source_name.h"
#include "imagelib/base/status.h"

namespace kelo {

// How its log names what went wrong.
enum ruva_status : uint32_t {
  kRuvaOutOfMemory = 0xF0000001,
  kRuvaUnknownError = 0xF0000002,
  kRuvaInvalidArg = 0xF0000003,
  kRuvaArgNotImplemented = 0xF0000004,
  kRuvaOpsNotInit = 0xF0000014,
  kRuvaInvalidShuffle = 0xF0005003,
  kRuvaInvalidProduct = 0xF000B003,
};

const char* ruva_status_text(ruva_status status);

// What a layer answers that has a code of its own for tensors that don't fit.
constexpr Status refusal(ruva_status code) {
  Status status = Cause::kInvalid;
  status.foreign = code;
  return status;
}

constexpr ruva_status ruvaStatusOf(Status failure) {
  if (failure.foreign) return static_cast<ruva_status>(failure.foreign);
  switch (failure.cause) {
    case Cause::kNoMemory:
      return kRuvaOutOfMemory;
    case Cause::kInvalid:
      return kRuvaInvalidArg;
    case Cause::kUnsupported:
      return kRuvaArgNotImplemented;
    case Cause::kMissing:
      return kRuvaOpsNotInit;
    default:
      return kRuvaUnknownError;
  }
}

void ruva_log(const char* file, const char* function, int line, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

}  // namespace kelo

#define RUVA_LOG(...) \
  ::kelo::ruva_log(::kelo::sourceName(std::source_location::current()), __func__, __LINE__, __VA_ARGS__)
