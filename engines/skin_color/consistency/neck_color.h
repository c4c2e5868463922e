// How far the skin of neck and body lies off the face's colour, and how much of that is made up for.
#pragma once

#include "engines/skin_color/hsv/tuning.h"

namespace kelo {

struct HsvBodyShift {
  Hsv neck = {};   // its median colour
  Hsv delta = {};  // what is added to it in full strength
  Hsv strength = {1, 1, 1};

  bool any() const { return delta.h != 0 || delta.s != 0 || delta.v != 0; }
};

struct LabBodyShift {
  float neckL = 0;  // of its median colour
  float deltaL = 0, deltaA = 0, deltaB = 0;

  bool any() const { return deltaL != 0 || deltaA != 0 || deltaB != 0; }
};

// Both measure an NV21 image under the mask of its necks, and compare that with the face. Without a neck to see they
// fail.
Status compareNeckInHsv(const VImage& nv21, const VBLK& neck, const Hsv& face, HsvBodyShift& param);
Status compareNeckInLab(const VImage& nv21, const VBLK& neck, float faceL, float faceA, float faceB,
                        LabBodyShift& param);

// What of a difference is corrected: small ones in full, those to other colours than skin not at all.
Hsv correctedPart(const Hsv& face, const Hsv& neck);
void keepCorrectedPart(LabBodyShift& param);

}  // namespace kelo
