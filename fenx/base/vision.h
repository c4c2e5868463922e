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
  List<Face, kMaxFaces> faces;  // in the order of detection, those that the caller meant first
  int32_t wanted = 0;           // how many those are; entry i of all settings belongs to face i
  int32_t orientation = 0;      // device rotation that the faces refer to, in degrees
  std::array<Mask, kSegTypes> masks;
  List<VRECT, kMaxFaces> matted;  // what the matte cuts out

  Faces wantedFaces() const { return {faces.begin(), static_cast<size_t>(wanted)}; }
  const Mask& mask(SegmentationType type) const { return masks[type]; }
};

// For those outside of the library who take a mask as an image; a missing one gives an empty record.
inline VImage imageOf(const Mask& mask) {
  if (!mask) return {};
  VImage image = {kPixelGray, mask.samples.width, mask.samples.height};
  image.ppu8Plane[0] = const_cast<uint8_t*>(mask.samples.data);  // which nobody changes
  image.pi32Pitch[0] = static_cast<int32_t>(mask.samples.pitch);
  return image;
}

}  // namespace kelo
