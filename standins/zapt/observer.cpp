/*
 * Turns a frame into a scene of faces, their outlines and attributes, and the masks of people, and
 * answers from memory when the same frame comes again. Faces are sought upright first and tilted
 * if there are none, then outlined, fitted and measured one by one. The masks need all outlines at
 * once, and the outlines' hair edge needs the masks in turn, so the order of steps in look
 * matters.
 */
#include "standins/zapt/observer.h"

#include <algorithm>
#include <cmath>

#include "standins/zapt/feature_fit.h"
#include "standins/zapt/tilted_faces.h"

namespace kelo::zapt {
namespace {

struct Colour {
  float blue = 0;
  float red = 0;
};

// Mean colour differences of a square patch around a point.
Colour colourAt(const UprightFrame& frame, PointF centre, float radius) {
  // A patch that overhangs the border shrinks to its visible part, and one wholly outside becomes
  // the row or column at the border. So it holds at least one pixel and count can't be 0.
  const auto clip = [](float value, int size) { return std::clamp(static_cast<int>(value), 0, size - 1); };
  const int width = frame.view().width(), height = frame.view().height();
  const int left = clip(centre.x - radius, width), right = clip(centre.x + radius, width);
  const int top = clip(centre.y - radius, height), bottom = clip(centre.y + radius, height);
  int blue = 0, red = 0;
  for (int y = top; y <= bottom; ++y) {
    for (int x = left; x <= right; ++x) {
      // 128 stands for no colour difference, so grey adds nothing and the means are signed.
      blue += frame.blue().row(y)[x] - 128;
      red += frame.red().row(y)[x] - 128;
    }
  }
  const auto count = static_cast<float>((right - left + 1) * (bottom - top + 1));
  return {static_cast<float>(blue) / count, static_cast<float>(red) / count};
}

// Guesses from what is easily measured: made-up lips, a child's proportions, skin without colour.
Attributes attributesOf(const UprightFrame& frame, const OutlinePoints& outline) {
  const PointF left = outline[kLeftPupil], right = outline[kRightPupil];
  const float eyeDistance = length(right - left);
  // Patches scale with the face: with pupils 60 pixels apart, cheeks are sampled 6 pixels to each
  // side and the lip 3.
  const PointF leftCheek = (left + outline[kMouthCorners[0]]) * 0.5f;
  const PointF rightCheek = (right + outline[kMouthCorners[1]]) * 0.5f;
  const Colour cheeks[] = {colourAt(frame, leftCheek, eyeDistance / 10), colourAt(frame, rightCheek, eyeDistance / 10)};
  const float cheekRed = (cheeks[0].red + cheeks[1].red) / 2, cheekBlue = (cheeks[0].blue + cheeks[1].blue) / 2;
  const PointF lowerLip = (outline[kLipBottom] + outline[kGapBottom]) * 0.5f;
  const float lipRed = colourAt(frame, lowerLip, eyeDistance / 20).red;
  const float chinBelowEyes = length(outline[kChin] - (left + right) * 0.5f);

  constexpr float kNaturalLips = 6;  // how much redder than the cheeks
  const bool hasMadeUpLips = lipRed - cheekRed > kNaturalLips;
  // With pupils 60 apart, a chin less than about 88 away from their middle counts as a child's.
  const bool hasChildsFace = eyeDistance > 0.68f * chinBelowEyes;
  const bool isColourless = std::abs(cheekRed) + std::abs(cheekBlue) < 6;
  return {.gender = !hasMadeUpLips, .age = hasChildsFace ? 0 : 2, .statue = isColourless};
}

}  // namespace

Scene* Observer::look(const ZAPTFrame& frame) {
  const std::optional<UprightView> view = UprightView::of(frame);
  std::optional<UprightFrame> upright = view ? UprightFrame::of(*view, frame.image) : std::nullopt;
  if (!upright) return nullptr;
  // Before the first look frame_ is empty and equals no frame that was read.
  if (upright == frame_) return &scene_;

  std::vector<FoundFace> people = finder_.find(upright->luma());
  if (people.empty()) people = findTilted(finder_, upright->luma());
  std::vector<UprightFace> faces;
  std::vector<OutlinePoints> outlines;
  for (const FoundFace& found : people) {
    OutlinePoints outline = outlineThrough(found.landmarks);
    // Skipped before the fit, such a face has no part in the masks either.
    if (isHalfAFace(*upright, outline)) continue;
    fitFeatures(*upright, outline);
    outlines.push_back(outline);
    faces.push_back({found.box, std::min(0.6f + 0.4f * found.score, 1.0f), coveredEyes(*upright, outline), outline,
                     attributesOf(*upright, outline)});
  }
  const PeopleMasks masks = findPeople(*upright, outlines);
  for (UprightFace& face : faces) followHair(masks.people, *view, face.outline);
  scene_ = Scene(*view, faces, [masks] { return masks; });
  // Kept last, because upright is moved from here and the steps above still read it.
  frame_ = std::move(upright);
  return &scene_;
}

}  // namespace kelo::zapt
