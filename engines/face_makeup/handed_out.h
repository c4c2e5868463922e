// What an engine hands out for other renderers.
#pragma once

#include <vector>

#include "engines/face_makeup/paint.h"
#include "kelo/face_makeup.h"

namespace kelo {

// Records that point into the faces and their templates, and stay with them.
class HandedOut {
 public:
  HandedOut() = default;
  HandedOut(std::vector<DressedFace>& faces, bool areTemplatesNew);
  // Once for a photo: leaves out of the artwork what the engine wouldn't paint, since other renderers know neither skin
  // nor lids.
  Status limit(const Canvas& canvas, std::span<const DressedFace> faces);
  MakeupDeformOutput output() { return {entries_.data(), static_cast<int32_t>(entries_.size()), faces_, lips_.data()}; }

 private:
  std::vector<MakeupDeformEntry> entries_;
  std::vector<VImage> artwork_;
  std::vector<OwnedImage> limited_;
  std::vector<MakeupLipSegRecord> lips_ = std::vector(KELOFM_MAX_FACES, MakeupLipSegRecord{{}, {}, -1});
  int faces_ = 0;
};

}  // namespace kelo
