// A plane at half its size, to be changed there without touching what is finer.
#pragma once

#include "imagelib/base/owned.h"

namespace kelo {

class CoarseLevel {
 public:
  Status create(void* pool, ConstPlane source);

  // To be changed in place.
  VBLK& block() { return *level_; }
  Plane pixels() { return plane(*level_); }
  // Adds to the source what has changed here.
  void applyTo(Plane source) const;

 private:
  OwnedBlock level_, before_;
  OwnedBuffer<uint8_t> rows_;  // one of each, enlarged
};

}  // namespace kelo
