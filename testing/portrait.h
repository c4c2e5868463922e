// A drawn photo of one or more people, with the faces, outlines and masks that a vision library would find in it.
// Nearly every engine's test starts from it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imagelib/base/owned.h"
#include "imagelib/base/point.h"
#include "kelo/faces.h"
#include "testing/guarded_image.h"

namespace kelo::testing {

class PortraitCanvas;

struct FacePlace {
  PointF centre;   // of the face from brows to chin, in pixels
  float width;     // from temple to temple, in pixels
  float roll = 0;  // in degrees; 90 turns the forehead to the picture's left
};

class Portrait {
 public:
  // One upright face that fills the picture as in a passport.
  Portrait(int width, int height);
  // People later in the list stand in front.
  Portrait(int width, int height, const std::vector<FacePlace>& faces);
  // A real photo: its faces are to be added, its masks are empty.
  explicit Portrait(OwnedImage photo);
  // `points` are the 103 of the outline, in pixels. Without confidences, each part is certain.
  void addFace(std::span<const PointF> points, const VRECT& rect, float roll = 0,
               std::span<const float> confidences = {});

  // Records on the portrait's own arrays: 103 points, 10 confidences and 3 pose values a face. A point outside the
  // picture keeps its place.
  VOUTLINES outlines();
  VFACES faces();

  // The picture in NV21: full-range JFIF colours, chroma of the mean of 2 x 2 pixels. Both sides must be even; `gap`
  // bytes follow each row.
  GuardedImage nv21(int gap = 8) const;

  OwnedImage rgb;
  // 255 where the picture shows it, less on its edges.
  OwnedBlock person;
  OwnedBlock skin;  // without eyes and lips
  OwnedBlock hair;
  OwnedBlock lips;
  OwnedBlock eyes;
  std::vector<PointF> spots;  // on the skin, in pixels

 private:
  void addDrawnFace(const FacePlace& place, const PortraitCanvas& canvas);

  std::vector<int32_t> points_;
  std::vector<float> confidences_;
  std::vector<float> poses_;
  std::vector<VRECT> rects_;
  std::vector<int32_t> rolls_;
  std::vector<int32_t> scores_;  // bits of floats
};

}  // namespace kelo::testing
