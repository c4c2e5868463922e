// What the two skin-colour engines find out about the skin of a frame's faces. Whoever measures it gives it out to be
// read: the skin soften moves the skin to the colour that is wanted, blush and facial stereo look at its light.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engines/skin_color/common/skin_light.h"
#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"
#include "kelo/face_beauty.h"

namespace kelo {

// What there is to measure.
struct SkinScene {
  const VImage& image;  // of any format that turns into NV21
  Faces faces;
  Mask skin = {};          // of any size; none when nobody looked for it
  ConstPlane people = {};  // a label for each of them, where colours differ by face
  bool isPreview = false;  // looked at less closely than a photo, for the sake of speed
  Faces bystanders = {};   // who get no colour of their own
};

struct Hsv {
  float h, s, v;
};

// How strongly hue, saturation and value move towards their targets, and the statistics that decide it. All shares lie
// in 0 to 1.
struct HsvTune {
  float offsetH = 0.04f, offsetS = 0.11f;
  float offsetV = 0.14f;  // taken off the measured value before it is compared with the target
  // Of the skin, what lies off the target.
  float ratioLowHS = 0, ratioLowH = 0, ratioHighH = 0, ratioHighS = 0;
  float skinRatio = 0;  // of the picture
  float lumaRange = 0;  // of the skin
  float maxH = 0, maxS = 0, maxV = 0;
  float minH = 0, minS = 0, minV = 0;
  int64_t levelH = 0, levelS = 0, levelV = 0;  // percent
  float levelFactor = 0;
};

// For corrections in HSV. Hues are turned by half a circle, so that those of skin lie side by side.
struct HsvSkin {
  Hsv color = {0.52f, 0.21f, 0.85f};  // its median
  HsvTune tune;
  std::vector<Hsv> samples;           // colours of its pixels, to be compared with a target
  OwnedBlock mask;                    // weight of the correction; without samples nothing was measured
  uint8_t shadow = 0, highlight = 0;  // ends of the frame's luma
  SkinLight light;                    // of photos
  float backLightZoom = 1;            // 1 in good light, less against the light and far from the target
  float sizeFactor = 1;               // what is left of a correction that shall be weaker on small faces
  float certainty = 0;                // how much of any correction the faces allow
};

// What the Lab engine measured on one face, and where its skin shall go.
struct LabFace {
  float shadowLimit = 0;  // ends of the tone curve
  float highlightLimit = 0;
  float targetA = 20, targetB = 20;
  float colorStrength = 1;
  float skinL = 0;  // the median colour
  float targetL = 0;
  float skinA = 20, skinB = 20;
  int64_t lumaMin = 0, lumaLow = 0, lumaHigh = 100, lumaMax = 100;  // percentiles of luma on a scale of 100
  // Of the skin's L and chroma. Only a face that is alone has them.
  bool hasHistograms = false;
  std::array<int64_t, 101> histogramL = {}, histogramC = {};
  int64_t lightMapLevel = 0, toneLevel = 0;  // of the light map and the tone curve, which brighten the skin
};

// For corrections in CIE Lab.
struct LabSkin {
  // Where colours differ by face, the first three faces have a state each, and all other skin has the next one.
  static constexpr int kStates = 4;

  std::array<LabFace, kStates> states;
  int32_t count = 0;                      // states in use; 0: nothing was measured, and nothing is corrected
  OwnedBlock faceMap;                     // whose skin it is, an index of a state; without samples: all the first one's
  std::array<float, kStates> zooms = {};  // of the light map on each face
  float levelFactor = 1;                  // fades a preview in
  float clarity = 1;                      // 0 to 1: how clear the light on the skin is
};

}  // namespace kelo
