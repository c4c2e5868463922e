// A plane at half its size, to be changed there without touching what is finer.
#pragma once

#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// Each sample is a mean around every other one of the source, whose first samples lie on each other.
Status halvePlane(void* pool, Threads threads, ConstPlane source, OwnedBlock& half);

// Adds to rows [first, end) of a plane what has changed in its halved copy.
void addChange(ConstPlane before, ConstPlane after, Plane source, int first, int end);

class CoarseLevel {
 public:
  Status create(void* pool, ConstPlane source, Threads threads = {});

  // To be changed in place.
  VBLK& block() { return *level_; }
  Plane pixels() { return plane(*level_); }
  // Adds to the source what has changed here.
  void applyTo(Plane source, Threads threads = {}) const;

 private:
  OwnedBlock level_, before_;
};

}  // namespace kelo
