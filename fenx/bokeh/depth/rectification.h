// Brings the pictures of both cameras into one view, in which both show a point on the same row, and what was found
// there back into the view of the main camera.
#pragma once

#include "fenx/bokeh/depth/dualcam_library.h"
#include "fenx/bokeh/depth/view_change.h"

namespace kelo {

struct RectifiedPair {
  ImageBuffer master;
  ImageBuffer slave;
  ImageBuffer reference;   // the photo in the same view, where it is to guide a network
  float minDisparity = 0;  // in the library's unit
  float maxDisparity = 0;
  // Whether the cameras' motion was known for their pictures.
  uint8_t oisIsMatched = 0;
  uint8_t gyroIsMatched = 0;
};

class Rectification {
 public:
  Rectification(const BokehContext& context, const DualCamLibrary& library, FoundDepth& depth);

  // Finds the lens too.
  Status rectify();
  // Once the photo is there.
  Status addReference();
  const RectifiedPair& pair() const { return pair_; }

 private:
  Status fetchPair();
  Status fetch(uint32_t firstKey, const char* const (&names)[4], uint32_t imageKey, ImageBuffer& image) const;
  void dumpKeypointImages() const;

  const BokehContext& context_;
  FoundDepth& depth_;
  ViewChange view_;
  RectifiedPair pair_;
};

// Writes the sparse maps.
Status returnToMainView(const BokehContext& context, const DualCamLibrary& library, const ImageBuffer& disparity,
                        const ImageBuffer& confidence, FoundDepth& depth);

}  // namespace kelo
