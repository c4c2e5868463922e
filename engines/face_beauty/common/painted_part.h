#pragma once

#include "imagelib/base/owned.h"

namespace kelo {

// A part of the frame on which a feature paints in several steps. It gets its old pixels back unless the last step was
// reached: nobody keeps half a retouch when memory runs out.
class PaintedPart {
 public:
  PaintedPart() = default;
  ~PaintedPart();
  PaintedPart(const PaintedPart&) = delete;
  PaintedPart& operator=(const PaintedPart&) = delete;

  Status begin(void* pool, const VImage& picture);
  // The part as it was.
  const VImage& before() const { return *before_; }
  void finish() { isFinished_ = true; }

 private:
  VImage picture_ = {};
  OwnedImage before_;
  bool isFinished_ = false;
};

}  // namespace kelo
