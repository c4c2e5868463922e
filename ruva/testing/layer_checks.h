// Checks that a layer gives the codes of its slow reference on every back end, in either order of a tensor's elements
// and on any number of threads.
#pragma once

#include <functional>
#include <random>
#include <vector>

#include "ruva/ruva_layers.h"
#include "ruva/testing/slow_layers.h"

namespace kelo::testing {

struct LayerCase {
  void (*check)(const LayerCase&, std::mt19937& random);
  int n, c, h, w;  // of the input
  int outputs;     // channels; other layers than convolutions and products say what it is
  conv_param param = {};
  bool biased = true;
  int threads = 1;
  int tiesUp = 0;  // channels whose ties the second back end rounds up
};

void convolution(const LayerCase& layer, std::mt19937& random);
void innerProduct(const LayerCase& layer, std::mt19937& random);
void transposedConvolution(const LayerCase& layer, std::mt19937& random);

void maxPooling(const LayerCase& layer, std::mt19937& random);
void averagePooling(const LayerCase& layer, std::mt19937& random);
void interpolation(const LayerCase& layer, std::mt19937& random);  // to a size of `outputs` x `outputs`

void relu(const LayerCase& layer, std::mt19937& random);
void slopes(const LayerCase& layer, std::mt19937& random);
void scaling(const LayerCase& layer, std::mt19937& random);
void power(const LayerCase& layer, std::mt19937& random);

void sum(const LayerCase& layer, std::mt19937& random);  // of `outputs` tensors
void product(const LayerCase& layer, std::mt19937& random);
void concatenation(const LayerCase& layer, std::mt19937& random);  // with a tensor of `outputs` channels

void splitting(const LayerCase& layer, std::mt19937& random);  // `outputs` elements from the start of each axis
void padding(const LayerCase& layer, std::mt19937& random);
void shuffling(const LayerCase& layer, std::mt19937& random);  // of `outputs` groups
void blocks(const LayerCase& layer, std::mt19937& random);     // of `outputs` x `outputs` pixels

using Codes = std::vector<uint8_t>;

SlowBlob randomBlob(int n, int c, int h, int w, float scale, std::mt19937& random);
SlowBlob inputOf(const LayerCase& layer, std::mt19937& random);
_vtensor_ tensorOf(const SlowBlob& blob);

using Run = std::function<Status(ruva_net&, const BackEnd&, _vtensor_& output)>;

// `output` says which shape and quantisation the layer gives.
void expectCodes(const LayerCase& layer, const SlowBlob& output, const Run& run,
                 const std::function<Codes(const BackEnd&)>& expected);
// The nearest codes for these values. Where there are two, any will do, but the same on all back ends.
void expectValues(const LayerCase& layer, SlowBlob output, const std::vector<double>& values, std::mt19937& random,
                  const Run& run);

}  // namespace kelo::testing
