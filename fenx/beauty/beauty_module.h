// A module does one kind of beauty work on each frame.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "fenx/base/vision.h"
#include "fenx/beauty/picture.h"
#include "kelo/fenx.h"

namespace kelo {

// A frame on its way through the modules.
struct Portrait {
  Picture& picture;
  const Vision& vision;
  const KeloFenxBeautyParams& settings;
  uint32_t abilities;  // KeloFenxAbility bits that have a module in this handle

  Faces faces() const { return vision.wantedFaces(); }
};

// Owns its engine, and in it all that outlives a frame.
class BeautyModule {
 public:
  virtual ~BeautyModule() = default;

  // What it is called in logs, and the name of the dump after it.
  virtual const char* name() const = 0;
  virtual const char* dumpName() const = 0;
  // By settings and faces alone.
  virtual bool isWanted(const Portrait& portrait) const = 0;
  virtual Status process(Portrait& portrait) = 0;
};

struct BeautyModuleKind {
  uint32_t abilities;  // KeloFenxAbility bits, any of which asks for the module
  // Null, with a log line, when its engine can't be made. `pool` is the caller's memory pool or null.
  std::unique_ptr<BeautyModule> (*make)(void* pool);
};

// In the order in which they work on a frame.
std::span<const BeautyModuleKind> beautyModules();

}  // namespace kelo
