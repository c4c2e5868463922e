// How a face shows itself in its frame, as far as its landmarks tell.
#pragma once

#include <array>

#include "imagelib/base/face.h"

namespace kelo {

class FaceView {
 public:
  // All 103 landmarks, which outlive the view.
  FaceView(OutlinePoints landmarks, int frameWidth, int frameHeight);

  float frontal;                       // the narrower half of the face over the wider one: 1 from the front
  float size;                          // of the face from the eyes down, as a share of the frame
  std::array<float, 2> eyeOpenings;    // height over width, as if both halves were as wide as the wider one
  std::array<bool, 2> isCornerLifted;  // the outer corner of an eye lies as high as its upper lid
  float mouthGap;                      // between the lips, as a share of the wider half of the mouth
  float lipGap;                        // the same, as a share of a lip's thickness
  bool isPlausible;                    // eyes, nose and mouth lie inside the face
  bool isClosed(int eye) const { return eyeOpenings[eye] <= 0.15f; }

  // How far a part of the face stays away from the frame's border, in 32nds of the frame; 0 for one that is cut.
  float distanceToBorder(PointRange part) const;

 private:
  OutlinePoints landmarks_;
  int width_, height_;
};

}  // namespace kelo
