// Folds under the eyes and glasses, as the eye network sees them.
#pragma once

#include <span>

#include "engines/face_lrot/eye_network.h"
#include "engines/face_lrot/eye_view.h"
#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// For one thread at a time.
class EyeSearch {
 public:
  Status load() { return network_.load(); }

  // Fills `folds` and `glasses` of a face, which needs 95 or 103 landmarks. A failure leaves them alone.
  Status look(const VImage& image, Face& face);

 private:
  Status lookAt(const VImage& image, const Face& face, int eye, EyeRegions& folds, EyeRegions& glasses);

  EyeNetwork network_;
  EyeView view_;
};

constexpr int32_t kNoEyes = 5;  // what exported functions return when no face succeeded

// Looks at the first five faces; those without an outline and those that fail have no findings. kUnsupported where the
// network can't be loaded, kNoMemory where any face missed its look for that reason.
Status findEyeRegions(const VImage& image, std::span<Face> faces);

}  // namespace kelo
