// What training found out: the numbers of eye_network.bin, in its order.
#pragma once

#include <cstdint>

#include "engines/face_lrot/eye_network.h"
#include "engines/face_lrot/gradients.h"

namespace kelo {

template <int kInputs, int kOutputs, int kKernel>
struct ConvolutionCodes {
  uint8_t weights[kOutputs * kKernel * kKernel * kInputs];
  int32_t bias[kOutputs];
};

template <int kInputs, int kOutputs>
struct ProductCodes {
  uint8_t weights[kInputs * kOutputs];
  uint8_t bias[kOutputs];
};

struct Trained {
  // How much each gradient around the points speaks for a finding, in 1024ths.
  int16_t foldScore[kFoldPoints * kGradients];
  int16_t rimScore[kRimPoints * kGradients];

  ConvolutionCodes<3, 20, 5> conv1;
  ConvolutionCodes<20, 48, 5> conv2;
  ConvolutionCodes<48, 64, 3> conv3;
  ConvolutionCodes<64, 80, 3> conv4;
  ProductCodes<80 * 5 * 5, 256> dense;
  ProductCodes<256, 2 * kRimPoints> rim;
  ProductCodes<256, 2 * kFoldPoints> fold;
  ProductCodes<256, 3> glasses;
  ProductCodes<256, 2> hasFold;
};

extern "C" const Trained kelo_eye_network;

}  // namespace kelo
