// The people in a frame.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "standins/zapt/face_outline.h"
#include "standins/zapt/people_masks.h"
#include "standins/zapt/upright_frame.h"

namespace kelo::zapt {

// Values of the tags.
struct Attributes {
  int gender = 0;
  int age = 0;
  int statue = 0;
};

// A face as it was found in the upright view.
struct UprightFace {
  VRECT box = {};
  float confidence = 1;
  std::array<bool, 2> coveredEyes = {};  // the picture's left and right
  OutlinePoints outline = {};
  Attributes attributes;
};

// In the frame as it came. The points count from pixel centres, as callers do; boxes from pixel corners.
struct SceneFace {
  VRECT box = {};
  std::vector<PointF> outline;
  // The face, its contour, brows, eyes, nose and mouth, irises, the skull and the hair's edge.
  std::vector<float> confidences;
  Pose pose;
  Attributes attributes;
};

class Scene {
 public:
  using FindMasks = std::function<PeopleMasks()>;

  Scene() = default;
  // Masks take the longest and few questions need them, so they are found when first asked for.
  Scene(const UprightView& view, const std::vector<UprightFace>& upright, FindMasks findMasks);

  const PeopleMasks& masks();  // turned as the frame

  std::vector<SceneFace> faces;
  std::vector<VRECT> heads;
  std::vector<VRECT> bodies;

 private:
  int rotation_ = 0;
  FindMasks findMasks_;
  std::optional<PeopleMasks> masks_;
};

}  // namespace kelo::zapt
