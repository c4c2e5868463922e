// A face and all that is known of it: the one record of faces inside the library. All places are pixels of its frame,
// left and right are the picture's.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "imagelib/base/landmarks.h"
#include "imagelib/base/list.h"
#include "imagelib/base/mask.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"

namespace kelo {

// The points of one face, in the order of landmarks.h.
using OutlinePoints = PixelSpan;

inline OutlinePoints partOf(OutlinePoints landmarks, PointRange part) {
  return landmarks.subspan(part.first, part.end - part.first);
}

struct FaceAttributes {
  int32_t gender = 0;  // 0 female, else male
  float genderScore = 0;
  int32_t age = 0;  // classes 1 (child) to 6 (elderly); 0 unknown
  float ageScore = 0;
  int32_t statue = 0;  // 1: no living face
};

// What lies around both eyes: of each list, the first half belongs to the left eye.
struct EyeRegions {
  List<int32_t, 2> labels;  // not 0 where the eye has it
  List<Pixel, 24> points;
  List<float, 2> confidences;

  bool isAt(int eye) const { return eye < labels.count && labels[eye] != 0; }
  OutlinePoints pointsOf(int eye) const {
    const auto half = static_cast<size_t>(points.count / 2);
    return {points.begin() + eye * half, half};
  }
};

struct Face {
  int32_t id = -1;
  VRECT box = {};
  float score = 0;
  std::array<float, 3> pose = {};  // roll, yaw and pitch in degrees

  List<Pixel, 300> points;
  int32_t landmarks = 0;        // how many of the points, from the first on, have names: none, 95 or 103
  List<float, 300> scores;      // one a point
  List<float, 32> confidences;  // the first is the face's own; of ten, 4 and 5 are the eyes' and 7 is the lips'

  FaceAttributes attributes;
  bool eyesSearched = false;  // whether somebody looked for these two
  EyeRegions folds;           // under the eyes, 5 points each
  EyeRegions glasses;         // 12 points each
  Mask lips;

  int32_t maskFlag = 0;
  VRECT maskRect = {};

  void setPoints(OutlinePoints found) {
    points.assign(found);
    landmarks = namedPoints(points.count);
  }
  // Whether the library knows where the face's features lie. Every feature asks this of every face.
  bool hasOutline() const { return landmarks != 0; }
  bool hasIrises() const { return landmarks == kFacePoints; }
  OutlinePoints outline() const { return {points.begin(), static_cast<size_t>(landmarks)}; }
  // The points over the forehead; none where nobody found them.
  OutlinePoints headTop() const {
    if (!hasIrises() || points.count < kHeadTop.end) return {};
    return {points.begin() + kHeadTop.first, points.begin() + kHeadTop.end};
  }
  // Of a part of the face, or its own where the parts have none. 0 without any.
  float confidence(int part = 0) const {
    constexpr int kParts = 10, kWithHeadTop = 12;
    if (confidences.empty()) return 0;
    const bool hasParts = confidences.count == kParts || confidences.count == kWithHeadTop;
    return confidences[hasParts ? part : 0];
  }

  // Takes each place on the face to where `to` says, which gets a Pixel and returns one. Masks still cover the same
  // part of the picture.
  template <class To>
  void limit(const To& to) {
    for (const std::span<Pixel> places : {std::span(points), std::span(folds.points), std::span(glasses.points)})
      std::ranges::transform(places, places.begin(), to);
    box = movedBox(box, to);
  }
  // The same where the picture moves, and masks with it.
  template <class To>
  void move(const To& to) {
    limit(to);
    lips.area = movedBox(lips.area, to);
    maskRect = movedBox(maskRect, to);
  }
};

using Faces = std::span<const Face>;

// Indices of Face::confidence.
enum FacePart {
  kWholeFace,
  kContourPart,
  kLeftBrowPart,
  kRightBrowPart,
  kLeftEyePart,
  kRightEyePart,
  kNosePart,
  kLipsPart,
};

}  // namespace kelo
