// Folds under the eyes and glasses, as the eye network sees them.
#pragma once

#include <array>
#include <span>

#include "engines/face_lrot/eye_network.h"
#include "engines/face_lrot/eye_view.h"
#include "imagelib/base/face.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/faces.h"

namespace kelo {

class EyeSearch {
 public:
  Status load();

  // Fills `folds` and `glasses` of a face, which needs 95 or 103 landmarks. A failure leaves them alone.
  Status look(const VImage& image, Face& face, Threads threads = {});

 private:
  // All that the look at one eye needs, so that both can be looked at side by side.
  struct OneEye {
    EyeNetwork network;
    EyeView view;
    EyePlace place;
    EyeFindings found;
    float foldScore, rimScore;

    Status look(const VImage& image, const Face& face, int eye);
  };
  std::array<OneEye, 2> eyes_;
};

// What the search reads of a caller's record. The rest needn't be set.
inline VOUTLINES withPointsOnly(const VOUTLINES& outlines) {
  return {outlines.pptOutlines, outlines.iOutlineNumOneFace, outlines.iFacesNum};
}

constexpr int32_t kNoEyes = 5;  // what exported functions return when no face succeeded

// Looks at the first five faces. Those without an outline and those that fail have no findings, but count as searched
// like the others, unless all fail. kUnsupported where the network can't be loaded.
Status findEyeRegions(const VImage& image, std::span<Face> faces, Threads threads = {});

}  // namespace kelo
