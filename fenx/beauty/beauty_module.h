// A module does one kind of beauty work on each frame.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "fenx/beauty/portrait_frame.h"

namespace kelo {

// Owns its engine, and in it all that outlives a frame.
class BeautyModule {
 public:
  virtual ~BeautyModule() = default;

  // What it is called in logs and traces, and the name of the dump after it.
  virtual const char* name() const = 0;
  virtual const char* dumpName() const = 0;

  // Takes the frame's settings and tells the portrait what others must know of them. False where they ask for nothing
  // on its faces: then that was all.
  virtual bool begin(PortraitFrame& portrait) = 0;
  // Looks at the frame and changes nothing in it. Where this fails, the module doesn't paint.
  virtual Status measure(PortraitFrame& portrait) = 0;
  virtual Status paint(PortraitFrame& portrait) = 0;
};

// All modules of a round that have work measure the frame as the rounds before have left it, and only then do they
// paint on it, one after the other.
enum BeautyRound { kRetouchRound, kMakeoverRound, kBeautyRounds };

struct BeautyModuleKind {
  BeautyRound round;
  uint32_t abilities;  // KeloFenxAbility bits, any of which asks for the module
  // Null, with a log line, when its engine can't be made. `pool` is the caller's memory pool or null.
  std::unique_ptr<BeautyModule> (*make)(void* pool);
};

// Those of a round in the order in which they work on a frame.
std::span<const BeautyModuleKind> beautyModules();

}  // namespace kelo
