// A client of the phone's vision library, and the questions that it answers.
#pragma once

#include <cstdint>

#include "fenx/base/runtime_library.h"
#include "imagelib/base/status.h"
#include "kelo/fenx.h"
#include "phone/zapt.h"

namespace kelo {

struct ZaptQuestion {
  uint32_t ability;
  const char* failure;   // logged when the library can't answer
  const char* noAnswer;  // and when it has nothing to say
};

class ZaptClient {
 public:
  ZaptClient() = default;
  ~ZaptClient();
  ZaptClient(const ZaptClient&) = delete;
  ZaptClient& operator=(const ZaptClient&) = delete;

  // Opens the library. Where that fails, so does every question, and frames go on without faces.
  void create(const KeloFenxCreateParam& param, bool dumpEnable);
  // Logged where there is none.
  bool ready() const;

  // Records hold until the next question.
  template <class Record, class Input>
  Status ask(const ZaptQuestion& question, const Input& input, const Record*& record) {
    ZAPTResult* result = nullptr;
    KELO_RETURN_IF_ERROR(process(question, &input, result));
    record = data<Record>(result, question.ability);
    return record ? Status() : nothing(question);
  }

  // For a question with several records.
  Status process(const ZaptQuestion& question, const void* input, ZAPTResult*& result);
  template <class Record>
  const Record* data(ZAPTResult* result, uint32_t identifier) {
    return static_cast<const Record*>(getData(result, identifier));
  }

 private:
  struct Library : RuntimeLibrary {
    using RuntimeLibrary::RuntimeLibrary;
    KELO_SYMBOL(zaptClientCreate);
    KELO_SYMBOL(zaptClientDestroy);
    KELO_SYMBOL(zaptClientProcess);
    KELO_SYMBOL(zaptClientGetData);
    KELO_SYMBOL(zaptClientPreload);
    KELO_SYMBOL(zaptClientUnload);
    KELO_SYMBOL(zaptSessionCreate);
    KELO_SYMBOL(zaptSessionDestroy);
    KELO_SYMBOL(zaptPlatformInit);
    KELO_SYMBOL(zaptPlatformDeinit);
  };

  const void* getData(ZAPTResult* result, uint32_t identifier);
  static Status nothing(const ZaptQuestion& question);

  Library library_;
  ZAPTSession* session_ = nullptr;
  ZAPTClient* client_ = nullptr;
};

}  // namespace kelo
