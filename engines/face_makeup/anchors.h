// The points by which makeup hangs on a face: as many on the face that its artwork was drawn on as on those of a photo.
#pragma once

#include <array>
#include <vector>

#include "engines/face_makeup/frame.h"
#include "face_model/upright.h"

namespace kelo {

using AnchorPoints = std::vector<Pixel>;
using EyeRing = std::array<Pixel, 12>;  // in the order of the outline

// Anchors by name. Those of lips and mouths start with the outer edge, and go on with the inner one without its
// corners.
struct LipAnchor {
  enum { kLeftCorner = 0, kTop = 3, kRightCorner = 6, kBottom = 9 };
  enum { kGapTopLeft = 12, kGapTop, kGapTopRight, kGapBottomRight, kGapBottom, kGapBottomLeft };
};
// The line around what lies between the lips.
inline constexpr std::array<uint32_t, 8> kMouthGap = {
    LipAnchor::kLeftCorner,  LipAnchor::kGapTopLeft,     LipAnchor::kGapTop,    LipAnchor::kGapTopRight,
    LipAnchor::kRightCorner, LipAnchor::kGapBottomRight, LipAnchor::kGapBottom, LipAnchor::kGapBottomLeft};
// Those of an iris and of a catch light start alike.
struct IrisAnchor {
  enum { kLeft, kCentre, kRight, kBottom, kTop };
};
struct EyelightAnchor : IrisAnchor {
  enum { kEyeEdge = 9, kPupil = 22 };  // the edge starts at the left corner, with the upper lid
};

class FaceAnchors {
 public:
  struct Setting {
    float hairline = kUsualHairline;
    bool isVideo = false;          // irises lie a little higher, and the bridge of the nose has no points
    bool isMouthAtBorder = false;  // its corners lie at least as far out as what is beside them
  };

  // All 103 landmarks are needed.
  FaceAnchors(OutlinePoints landmarks, const Setting& setting);
  // Of a standard face, which stands upright whatever its landmarks say.
  static FaceAnchors ofStandardFace(OutlinePoints landmarks, bool isVideo);

  // Side 0 is the picture's left.
  AnchorPoints brow(int side) const;
  AnchorPoints eyeRings(int side) const;  // the eye's edge and a ring around it
  AnchorPoints eyelid(int side) const;    // and more rings, up to the brow
  AnchorPoints eyelight(int side) const;  // the iris in front, then the eye's edge and the iris again
  AnchorPoints iris(int side) const;      // the iris in a wider box, then the eye's edge and a narrow ring around it
  AnchorPoints cheeks(int side = 0) const;
  AnchorPoints lips(int side = 0) const;
  AnchorPoints mouth(int side = 0) const;  // without what lies around it
  AnchorPoints wholeFace(int side = 0) const;
  AnchorPoints eyesOrMouth(int part) const { return part < 2 ? eyeRings(part) : mouth(); }

 private:
  enum Reach { kClose, kWide, kWidest };
  using Corners = std::array<PointF, 4>;  // left top, left bottom, right bottom, right top

  FaceAnchors(OutlinePoints landmarks, const Setting& setting, const Upright& view);

  Pixel middle(int a, int b) const;
  PointF upright(int landmark) const { return view_(placeOf(landmarks_[landmark])); }
  Pixel inPicture(PointF place) const { return pixelOf(view_.inPicture(place)); }
  EyeRing ringAround(int side, Reach reach) const;
  AnchorPoints hairline() const;
  AnchorPoints noseLine() const;
  AnchorPoints outerLip() const;

  OutlinePoints landmarks_;
  Setting setting_;
  Upright view_;  // from the picture's corner
};

}  // namespace kelo
