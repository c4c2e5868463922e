/*
 * Faces found in an upright view are brought back into the frame as it came. The constructor
 * measures pose, confidences, head and body on the upright outline, where up is up, and only then
 * turns the results, so faces, heads and bodies share one index. Masks follow another path:
 * masks() calls the stored function on first use, turns its results back and keeps them for later
 * calls.
 */
#include "standins/zapt/scene.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "imagelib/base/saturate.h"

namespace kelo::zapt {
namespace {

// Which points each confidence after the face's own is about.
constexpr std::array<PointRange, 11> kParts = {kContour,  kLeftBrow, kRightBrow, kLeftEye, kRightEye, kNose,
                                               kOuterLip, kLeftIris, kRightIris, kSkull,   kHairEdge};

// A part that the frame cuts off or hair hides is less certain.
std::vector<float> confidencesOf(const UprightFace& face, const UprightView& view) {
  const auto isInside = [&](PointF p) {
    return p.x >= 0 && p.y >= 0 && p.x < static_cast<float>(view.width()) && p.y < static_cast<float>(view.height());
  };
  std::vector<float> confidences = {face.confidence};
  for (const PointRange part : kParts) {
    const auto begin = face.outline.begin();
    const auto inside = std::count_if(begin + part.first, begin + part.end, isInside);
    confidences.push_back(face.confidence * static_cast<float>(inside) / static_cast<float>(part.end - part.first));
  }
  for (const int eye : {0, 1})
    if (face.coveredEyes[eye])
      for (const int part : {2, 4, 8}) confidences[part + eye] *= 0.2f;  // brow, eye and iris
  return confidences;
}

VRECT boundsOf(const OutlinePoints& outline) {
  const auto [left, right] = std::ranges::minmax(outline, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(outline, {}, &PointF::y);
  // Rounding outwards keeps every point in the box: x from 10.2 to 19.5 gives 10 to 20.
  return {saturate<int32_t>(std::floor(left.x)), saturate<int32_t>(std::floor(top.y)),
          saturate<int32_t>(std::ceil(right.x)), saturate<int32_t>(std::ceil(bottom.y))};
}

// Shoulders are three heads wide, and a standing person is seven heads tall.
VRECT bodyBelow(const VRECT& head) {
  const int width = widthOf(head), height = heightOf(head);
  // A head from 100 to 200 across and 50 to 200 down gives a body from 0 to 300 and 50 to 1100,
  // which may reach beyond the frame.
  return {head.left - width, head.top, head.right + width, head.top + 7 * height};
}

Mask turnedBack(Mask upright, int rotation) {
  if (rotation == 0) return upright;
  Mask mask = upright;
  if (rotation % 180) std::swap(mask.width, mask.height);
  // The copy gives turn() a target apart from its source. Rows are packed, so the stride is the
  // width after the swap.
  turn(upright.plane(), {mask.samples.data(), mask.width, mask.height, mask.width}, 360 - rotation);
  return mask;
}

}  // namespace

Scene::Scene(const UprightView& view, const std::vector<UprightFace>& upright, FindMasks findMasks)
    : rotation_(view.rotation()), findMasks_(std::move(findMasks)) {
  for (const UprightFace& found : upright) {
    SceneFace face;
    face.box = view.toFrame(found.box);
    face.pose = poseOf(found.outline);
    face.confidences = confidencesOf(found, view);
    // The outline was measured upright, so a roll of 10 in a view turned by 90 is 100 in the
    // frame.
    face.pose.roll += static_cast<float>(rotation_);
    for (const PointF point : found.outline) face.outline.push_back(view.toFrame(point) - PointF{0.5f, 0.5f});
    face.attributes = found.attributes;
    faces.push_back(std::move(face));

    const VRECT head = boundsOf(found.outline);
    heads.push_back(view.toFrame(head));
    bodies.push_back(view.toFrame(bodyBelow(head)));
  }
}

const PeopleMasks& Scene::masks() {
  // Turning happens only together with finding; a second pass would turn the kept masks again. If
  // findMasks_ throws, masks_ stays empty and the next call tries anew.
  if (!masks_) {
    masks_ = findMasks_();
    for (Mask* mask : {&masks_->people, &masks_->skin, &masks_->hair, &masks_->matte})
      *mask = turnedBack(*mask, rotation_);
  }
  return *masks_;
}

}  // namespace kelo::zapt
