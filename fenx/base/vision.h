// What was found in a frame: its faces, and masks of its people.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/face.h"
#include "imagelib/base/list.h"
#include "imagelib/base/owned.h"

namespace kelo {

// Masks of the whole frame, but for the matte, which covers a box. Instances have none yet.
enum SegmentationType { kSegBody, kSegSkin, kSegHair, kSegBodyGray, kSegInstances, kSegMatting, kSegTypes };

inline constexpr int kMaxFaces = 30;

struct FoundMask {
  // The vision library's own bytes, as the phone's other libraries take them: 0 on the body, 255 on hair, either on
  // skin, and 255 all over where nothing was found. Without planes where nobody looked.
  VImage pixels = {};
  VRECT area = {};       // what they cover; empty: the whole frame
  uint8_t subject = 0;   // the sample value on what the mask names, 0 or 255
  bool isFound = false;  // whether they show anything
  OwnedImage moved;      // behind the pixels, once people have moved out of their first area

  bool coversFrame() const { return Mask{.area = area}.coversFrame(); }
};

struct Vision {
  List<Face, kMaxFaces> faces;  // in the order of detection, those that the caller meant first
  int32_t wanted = 0;           // how many those are; entry i of all settings belongs to face i
  int32_t orientation = 0;      // device rotation that the faces refer to, in degrees
  std::array<FoundMask, kSegTypes> masks;
  List<VRECT, kMaxFaces> matted;  // what the matte cuts out

  Faces wantedFaces() const { return {faces.begin(), static_cast<size_t>(wanted)}; }
  // Empty where nothing was found.
  Mask mask(SegmentationType type) const {
    const FoundMask& mask = masks[type];
    return mask.isFound ? Mask{plane(mask.pixels), mask.area, mask.subject} : Mask();
  }
};

}  // namespace kelo
