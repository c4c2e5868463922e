// What the engine got for a frame and what it made of it, written to files while a property asks for it.
#pragma once

#include <array>

#include "engines/face_makeup/frame.h"

struct MakeupEngine;
struct VOUTLINES;

namespace kelo {

class MakeupDumps {
 public:
  // After every frame, whether it is written or not. Nothing that goes wrong here matters to the frame.
  void follow(MakeupEngine& engine, const VImage& image, const VOUTLINES& outlines) noexcept;

 private:
  enum Mode { kOff, kVideo, kPhotos };

  Mode mode_ = kOff;  // stays without the property
  uint64_t videoFrames_ = 0;
  std::array<MakeupParam, kMadeUpFaces> lastWishes_ = {};
};

}  // namespace kelo
