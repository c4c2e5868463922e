// The phone's blur library; see phone/kelo_bokeh.h.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "fenx/base/image_buffer.h"
#include "fenx/base/runtime_library.h"
#include "phone/kelo_bokeh.h"

namespace kelo {

struct BokehLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(VBokehCreate);
  KELO_SYMBOL(VBokehSetParam);
  KELO_SYMBOL(VBokehSetInputData);
  KELO_SYMBOL(VBokehDetectHighSpot);
  KELO_SYMBOL(VBokehDetectHighSpot_16Bit);
  KELO_SYMBOL(VBokehPreprocess);
  KELO_SYMBOL(VBokehProcess);
  KELO_SYMBOL(VBokehGetInnerParam);
  KELO_SYMBOL(VBokehDestroy);
  KELO_SYMBOL(VBokehSetDebugLevel);
  KELO_SYMBOL(VBokehAbort);
  KELO_SYMBOL(VBokehGetVersion);
};

// One piece of work with the library.
class BokehSession {
 public:
  explicit BokehSession(const BokehLibrary& library);
  ~BokehSession();
  BokehSession(const BokehSession&) = delete;
  BokehSession& operator=(const BokehSession&) = delete;

  // Whether the library has begun it.
  explicit operator bool() const { return handle_ != nullptr; }

  // Something that lasts until the work is done: the library may keep any address that it is given.
  template <class T, class... Arguments>
  T& keep(Arguments&&... arguments) {
    const auto kept = std::make_shared<T>(std::forward<Arguments>(arguments)...);
    kept_.push_back(kept);
    return *kept;
  }

  // Where the library refuses a value it goes on with its own. BOKEH_SET gives the name for the log.
  template <class T>
  void set(BokehKey key, const char* name, const T& value) {
    send(key, name, &keep<T>(value));
  }
  void set(BokehKey key, const char* name, const std::string& text) {
    send(key, name, keep<std::string>(text).c_str());
  }

  // The log names a failure by the last two, as statusOf does.
  Status setInput(BokehInput input, const VImage& image, const char* call = "VBokehSetInputData",
                  const char* words = "failed ret =");
  Status detectSpots();
  Status detectSpots16Bit(int32_t width, int32_t height);
  // Before the first picture is processed, and again for one that differs from it.
  Status preprocess();
  Status process(const VImage& output);
  // Results stay the library's.
  template <class T>
  Status get(BokehResultKey key, const char* name, T& result) {
    return fetch(key, name, &result);
  }

 private:
  void send(BokehKey key, const char* name, const void* value);
  Status fetch(BokehResultKey key, const char* name, void* result);

  const BokehLibrary& library_;
  void* handle_;
  bool isPrepared_ = false;  // the log words refusals differently from then on
  std::vector<std::shared_ptr<const void>> kept_;
};

#define BOKEH_SET(session, key, ...) (session).set(key, #key, __VA_ARGS__)

}  // namespace kelo
