// A module does one kind of beauty work on each frame.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "fenx/beauty/beauty_records.h"
#include "kelo/fenx.h"

namespace kelo {

class BeautyModuleBase {
 public:
  virtual ~BeautyModuleBase() = default;

  // What it is called in logs and dumps.
  virtual const char* name() const = 0;
  // Whether the frame's settings ask for it; `faceNum` is that of the selected faces.
  virtual bool isWanted(const KeloFenxBeautyParams& params, int faceNum) const = 0;
  // Both return a KeloFenxResult or the engine's own code.
  virtual int32_t init(const BeautyInitParam& param) = 0;
  virtual int32_t process(const BeautyProcParam& param) = 0;
};

struct BeautyModuleKind {
  uint32_t abilities;  // KeloFenxAbility bits, any of which asks for the module
  // Null, with a log line, when its engine can't be made. `pool` is the caller's memory pool or null.
  std::unique_ptr<BeautyModuleBase> (*make)(void* pool);
};

// In the order in which they work on a frame.
std::span<const BeautyModuleKind> beautyModules();

}  // namespace kelo
