// Glasses and the folds under the eyes that a caller had looked for itself.
#pragma once

#include <span>
#include <vector>

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"
#include "kelo/face_beauty.h"
#include "kelo/face_lrot.h"

namespace kelo {

class CallersEyes {
 public:
  // From now on every image takes what is found here. Nothing of an earlier image stays, also when it fails.
  Status find(const VImage& image, const VOUTLINES& outlines);
  bool wereSearched() const { return searched_; }
  void writeTo(std::span<Face> faces) const;

  // The results in the form that callers get, on arrays of this object.
  void handOut(FBLRotParam& silkworms, FBLRotParam& glasses);

 private:
  struct Arrays {
    int32_t classes[LROT_MAX_FACES][2];
    int32_t points[LROT_MAX_FACES * 24][2];
    float probabilities[LROT_MAX_FACES][2];
  };
  static FBLRotParam gather(std::span<const Face> faces, EyeRegions Face::*regions, int points, Arrays& arrays);

  bool searched_ = false;
  std::vector<Face> faces_;
  Arrays forSilkworms_;
  Arrays forGlasses_;
};

}  // namespace kelo
