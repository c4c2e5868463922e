// Works out how the skin would look where a single spot is.
#pragma once

#include <array>
#include <vector>

#include "engines/face_beauty/despot/convolution_pyramid.h"
#include "engines/face_beauty/despot/despot_params.h"

namespace kelo {

// The luma of a face, or its chroma pairs.
struct SkinSamples {
  ConstPlane bytes;
  int channels;

  int width() const { return bytes.width / channels; }
  int height() const { return bytes.height; }
};

// The mask of spots, which has a size of its own, as seen from the samples.
class PlacedSpots {
 public:
  PlacedSpots(ConstPlane mask, const SkinSamples& skin);

  VRECT place(const VRECT& rect) const;
  // From sample (x, y) on, 1 on spots.
  void read(int x, int y, int count, uint8_t* out) const;

 private:
  ConstPlane mask_;
  int height_;
  std::vector<int> columns_;
};

struct SpotPatch {
  VRECT rect = {};                             // right and bottom lie outside
  std::vector<uint8_t> region;                 // not 0 where samples are to be replaced
  std::array<std::vector<uint8_t>, 2> values;  // of each channel

  int width() const { return rect.right - rect.left; }
  int height() const { return rect.bottom - rect.top; }
};

// Keeps its memory from spot to spot.
class SpotSolver {
 public:
  // `dilation` is how far a repair goes beyond its spot, at most.
  SpotSolver(const SkinSamples& skin, const PlacedSpots& spots, int dilation, const DespotParam& param)
      : skin_(skin), spots_(spots), dilation_(dilation), param_(param) {}

  // False for a spot that has to stay: at the border, too small or too large, or amid edges.
  bool solve(const VRECT& spot, SpotPatch& patch);

 private:
  bool place(const VRECT& spot, SpotPatch& patch);
  void findRegion(SpotPatch& patch);
  void read(int channel, const SpotPatch& patch);
  bool isRingEven(int channel);
  void findTexture(int channel, const SpotPatch& patch);
  void fill(int channel, SpotPatch& patch);
  void dilate(const std::vector<uint8_t>& mask, int width, int height, int radius, std::vector<uint8_t>& out);

  const SkinSamples& skin_;
  const PlacedSpots& spots_;
  const int dilation_;
  const DespotParam& param_;

  int textureRadius_ = 0, margin_ = 0;  // of what counts as fine texture, and around the spot
  // All in the patch's size.
  std::array<std::vector<uint8_t>, 2> samples_;
  std::vector<uint8_t> mask_, dilated_;
  std::vector<int> texture_;  // what fine detail adds to the smooth fill
  std::vector<float> ring_, weights_, values_;

  std::vector<float> ringSamples_;  // of the skin around the spot, from dark to bright
  std::vector<uint32_t> sums_;
  ConvolutionPyramid pyramid_;
};

}  // namespace kelo
