// Glasses and the folds under the eyes of an image's faces, as the local rotation finds them.
#pragma once

#include <array>
#include <cstdint>

#include "kelo/face_beauty.h"
#include "kelo/face_lrot.h"

namespace kelo {

class LocalRotation {
 public:
  // Nothing of an earlier image stays, also when it fails.
  int64_t find(void* pool, const VImage& image, const VOUTLINES& outlines);
  void clear() { found_ = false, silkworms_ = {}, glasses_ = {}; }

  // One a face; null when there are no results.
  const VLROT_SILKWORM* silkworms() const { return found_ ? silkworms_.data() : nullptr; }
  const VLROT_GLASS* glasses() const { return found_ ? glasses_.data() : nullptr; }

  // The results of the first faces in the form that callers get, on arrays of this object.
  void handOut(int faces, FBLRotParam& silkworms, FBLRotParam& glasses);

 private:
  bool found_ = false;
  std::array<VLROT_SILKWORM, FB_MAX_FACES> silkworms_ = {};
  std::array<VLROT_GLASS, FB_MAX_FACES> glasses_ = {};

  struct Arrays {
    int32_t classes[LROT_MAX_FACES][2];
    int32_t points[LROT_MAX_FACES * 24][2];
    float probabilities[LROT_MAX_FACES][2];
  };
  Arrays forSilkworms_;
  Arrays forGlasses_;
};

}  // namespace kelo
