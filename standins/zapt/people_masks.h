// Tells people from the background, and their skin and hair from the rest of them.
#pragma once

#include <vector>

#include "imagelib/base/plane.h"
#include "standins/zapt/face_outline.h"
#include "standins/zapt/upright_frame.h"

namespace kelo::zapt {

// 255 on its subject.
struct Mask {
  Mask() = default;
  Mask(int maskWidth, int maskHeight)
      : width(maskWidth), height(maskHeight), samples(size_t{1} * maskWidth * maskHeight) {}
  Plane plane() { return {samples.data(), width, height, width}; }
  ConstPlane plane() const { return {samples.data(), width, height, width}; }

  int width = 0;
  int height = 0;
  std::vector<uint8_t> samples;
};

// Each is stretched over the whole view.
struct PeopleMasks {
  Mask people;  // without a face: what stands out in the middle
  Mask skin;
  Mask hair;
  Mask matte;  // people in finer detail
};

PeopleMasks findPeople(const UprightFrame& frame, const std::vector<OutlinePoints>& faces);
// Where people with these faces would be; no pixel is read.
PeopleMasks expectPeople(const UprightView& view, const std::vector<OutlinePoints>& faces);

// Moves the points along the hair to where the people mask ends, as seen from the middle of the head.
void followHair(const Mask& people, const UprightView& view, OutlinePoints& outline);

}  // namespace kelo::zapt
