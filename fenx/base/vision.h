// What was found in a frame: its faces, and masks of its people.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/face.h"
#include "imagelib/base/list.h"

namespace kelo {

// Masks of the whole frame, but for the matte, which covers a box. Instances have none yet.
enum SegmentationType { kSegBody, kSegSkin, kSegHair, kSegBodyGray, kSegInstances, kSegMatting, kSegTypes };

inline constexpr int kMaxFaces = 30;

struct Vision {
  List<Face, kMaxFaces> faces;        // in the order of detection, those that the caller meant first
  int32_t wanted = 0;                 // how many those are; entry i of all settings belongs to face i
  int32_t orientation = 0;            // device rotation that the faces refer to, in degrees
  std::array<Mask, kSegTypes> masks;  // those that were found
  // For the phone's libraries, which take the vision library's own bytes: 0 on the body, 255 on hair, either on skin,
  // and 255 all over where nothing was found.
  std::array<VImage, kSegTypes> rawMasks = {};
  List<VRECT, kMaxFaces> matted;  // what the matte cuts out

  Faces wantedFaces() const { return {faces.begin(), static_cast<size_t>(wanted)}; }
  const Mask& mask(SegmentationType type) const { return masks[type]; }
};

}  // namespace kelo
