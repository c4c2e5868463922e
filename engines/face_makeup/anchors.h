// The points by which makeup hangs on a face: as many on the face that its artwork was drawn on as on those of a photo.
#pragma once

#include <array>
#include <vector>

#include "engines/face_makeup/frame.h"

namespace kelo {

using AnchorPoints = std::vector<OutlinePoint>;
using EyeRing = std::array<OutlinePoint, 12>;  // in the order of the outline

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

  FaceAnchors(OutlinePoints landmarks, const Setting& setting, PointF up);

  OutlinePoint middle(int a, int b) const;
  PointF upright(int landmark) const;
  PointF upright(PointF place) const;
  OutlinePoint inPicture(PointF place) const;
  EyeRing ringAround(int side, Reach reach) const;
  AnchorPoints hairline() const;
  AnchorPoints noseLine() const;
  AnchorPoints outerLip() const;

  OutlinePoints landmarks_;
  Setting setting_;
  PointF up_;
};

}  // namespace kelo
