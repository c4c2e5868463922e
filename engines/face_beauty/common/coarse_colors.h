// An NV21 image at a fraction of its size, to be changed there without touching what is finer.
#pragma once

#include <array>
#include <vector>

#include "imagelib/filters/coarse_level.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

class CoarseColors {
 public:
  // At 1 / 2^halvings of the image's size, which is even; at least once.
  Status create(void* pool, Threads threads, const VImage& image, int halvings);

  // The coarsest level, to be changed in place.
  YuvPlanes pixels();
  // Luma after fewer halvings, which may be changed too.
  Plane luma(int halvings) { return luma_.levels[halvings - 1].pixels(); }

  // Adds to the image what has changed here. That ends the use of this object.
  void applyTo(Threads threads, const VImage& image);

 private:
  struct Levels {
    std::vector<CoarseLevel> levels;

    Status create(void* pool, Threads threads, ConstPlane source, int halvings);
    void applyTo(Threads threads, Plane source);
  };
  // One channel of the chroma. It has half the image's size already.
  struct Chroma {
    OwnedBlock before, after;
    Levels coarser;

    Plane coarsest() { return coarser.levels.empty() ? plane(*after) : coarser.levels.back().pixels(); }
  };

  Levels luma_;
  std::array<Chroma, 2> chroma_;  // V and U, as they lie in the image
};

}  // namespace kelo
