// A module does one kind of beauty work on each frame. On a frame, all modules that have work measure it as it came,
// and only then do they paint on it, one after the other.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "fenx/beauty/portrait.h"

namespace kelo {

// Owns its engine, and in it all that outlives a frame.
class BeautyModule {
 public:
  virtual ~BeautyModule() = default;

  // What it is called in logs and traces, and the name of the dump after it.
  virtual const char* name() const = 0;
  virtual const char* dumpName() const = 0;

  // Takes the frame's settings. False where they ask for nothing on its faces: then that was all.
  virtual bool begin(const Portrait& portrait) = 0;
  // Looks at the frame and changes nothing in it. Where this fails, the module doesn't paint.
  virtual Status measure(Portrait& portrait) = 0;
  virtual Status paint(Portrait& portrait) = 0;
};

struct BeautyModuleKind {
  uint32_t abilities;  // KeloFenxAbility bits, any of which asks for the module
  // Null, with a log line, when its engine can't be made. `pool` is the caller's memory pool or null.
  std::unique_ptr<BeautyModule> (*make)(void* pool);
};

// In the order in which they work on a frame.
std::span<const BeautyModuleKind> beautyModules();

}  // namespace kelo
