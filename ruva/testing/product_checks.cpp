// Layers that multiply with weights.
#include <optional>

#include "ruva/qopt/qopt_ops.h"
#include "ruva/testing/layer_checks.h"

namespace kelo::testing {
namespace {

// Gives the output a scale that the sums fill, and returns what turns them into codes.
float fill(const std::vector<int64_t>& sums, const SlowBlob& input, const SlowBlob& weights, std::mt19937& random,
           SlowBlob& output) {
  // Starts at 1 so that the scale is not 0 when all sums are.
  int64_t largest = 1;
  for (const int64_t sum : sums) largest = std::max(largest, std::abs(sum));
  output.quant = {static_cast<float>(largest) * input.quant.scale * weights.quant.scale / 127,
                  static_cast<int32_t>(2 + random() % 253)};
  // This comes to about 127 / largest: with a largest sum of 25400 it is 0.005, which puts that
  // sum 127 codes from the zero point.
  return input.quant.scale * weights.quant.scale / output.quant.scale;
}

// The bias of layers that add it to finished codes.
struct CodeBias {
  CodeBias(const LayerCase& layer, const SlowBlob& output, std::mt19937& random)
      : zero(output.quant.zero_point), codes(randomBlob(1, 1, 1, layer.outputs, 1, random).codes) {
    // Bias codes share the output's zero point and lie from 20 below it to 19 above, as far as 0
    // to 255 allows. Without a bias each is the zero point itself, so addedTo changes nothing.
    for (uint8_t& code : codes) code = layer.biased ? clamped(zero - 20 + code % 40) : clamped(zero);
    // `given` points into this object, so a copy would still point at the tensor of the one it
    // came from. It stays null without a bias.
    if (layer.biased) given = &tensor.emplace(codes.data(), FMT_NCHW, 1, 1, 1, layer.outputs);
  }

  // Adds each channel's distance from the zero point and clamps once more: at zero point 100, code
  // 250 with bias code 110 makes 260, cut off to 255. The sums are a copy, so the caller can use
  // its codes again for the next back end.
  Codes addedTo(const SlowBlob& output, Codes sums) const {
    auto sum = sums.begin();
    forEachElement(output, [&](int, int channel, int, int) {
      *sum = clamped(*sum + codes[static_cast<size_t>(channel)] - zero);
      ++sum;
    });
    return sums;
  }

  int zero;
  Codes codes;
  std::optional<_vtensor_> tensor;
  _vtensor_* given = nullptr;
};

}  // namespace

void convolution(const LayerCase& layer, std::mt19937& random) {
  const conv_param& p = layer.param;
  const SlowBlob input = inputOf(layer, random);
  const SlowBlob weights = randomBlob(layer.outputs, layer.c / p.group, p.kernel_h, p.kernel_w, 0.003f, random);
  SlowBlob output = {layer.n, layer.outputs};
  // A dilated kernel spans (kernel - 1) * dilation + 1 pixels, and a window that does not fit is
  // dropped. Height 10, padding 1 on both sides, kernel 3, dilation 2 and stride 2 give (12 - 4 -
  // 1) / 2 + 1 = 4.
  output.h = (layer.h + p.pad_top + p.pad_bottom - (p.kernel_h - 1) * p.dilation_h - 1) / p.stride_h + 1;
  output.w = (layer.w + p.pad_left + p.pad_right - (p.kernel_w - 1) * p.dilation_w - 1) / p.stride_w + 1;
  const std::vector<int64_t> sums = convolvedSums(input, weights, p, output);
  // Sets output.quant, which `expected` reads, so it has to come before the codes are worked out.
  const float multiplier = fill(sums, input, weights, random, output);

  // Stays 0 without a bias, so the reference can add it in each case. These are in units of the
  // sums, added before the multiplier, unlike those of CodeBias.
  std::vector<int32_t> bias(static_cast<size_t>(layer.outputs));
  if (layer.biased)
    for (int32_t& value : bias) value = static_cast<int32_t>(random() % 200000) - 100000;
  const auto expected = [&](const BackEnd& backEnd) {
    Codes codes;
    forEachElement(output, [&](int, int channel, int, int) {
      // One code is pushed for each element, so codes.size() is the index of the current one.
      const int64_t sum = sums[codes.size()] + bias[static_cast<size_t>(channel)];
      const bool tiesUp = backEnd.ops == &qopt_ops && channel < layer.tiesUp;
      codes.push_back(convolutionCode(sum, multiplier, output.quant.zero_point, tiesUp));
    });
    return codes;
  };

  _vtensor_ in = tensorOf(input), w = tensorOf(weights), b(bias.data(), FMT_NCHW, 1, 1, 1, layer.outputs);
  const Run run = [&](ruva_net& net, const BackEnd&, _vtensor_& out) {
    return ops_conv("", net, in, out, w, layer.biased ? &b : nullptr, p);
  };
  expectCodes(layer, output, run, expected);
}

// A convolution whose kernel covers the input. Its weights stand in the order in which the back end sees the input.
void innerProduct(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  const SlowBlob weights = randomBlob(layer.outputs, layer.c, layer.h, layer.w, 0.003f, random);
  SlowBlob output = {layer.n, layer.outputs, 1, 1};
  const std::vector<int64_t> sums = convolvedSums(input, weights, {layer.h, layer.w}, output);
  const float multiplier = fill(sums, input, weights, random, output);
  Codes codes;
  for (const int64_t sum : sums) codes.push_back(productCode(sum, multiplier, output.quant.zero_point));
  // Needs the zero point that fill has just chosen.
  CodeBias bias(layer, output, random);

  _vtensor_ in = tensorOf(input);
  const Run run = [&](ruva_net& net, const BackEnd& backEnd, _vtensor_& out) {
    Codes rows(weights.codes.size());
    forEachElement(weights, [&](int o, int c, int y, int x) {
      // The place of a weight's input element once the input is flattened in the back end's order.
      // With 3 channels of 2 x 2, channel 1 at y = 0, x = 1 is row 5 in FMT_NCHW and row 4
      // otherwise.
      const int row = backEnd.format == FMT_NCHW ? (c * layer.h + y) * layer.w + x : (y * layer.w + x) * layer.c + c;
      // A row holds the weights of one input element for all outputs, so the output index runs
      // fastest.
      rows[static_cast<size_t>(row * layer.outputs + o)] = static_cast<uint8_t>(weights.code(o, c, y, x));
    });
    _vtensor_ w(rows.data(), FMT_NCHW, 1, 1, layer.c * layer.h * layer.w, layer.outputs, weights.quant);
    return ops_innerproduct("", net, in, out, w, bias.given);
  };
  expectCodes(layer, output, run, [&](const BackEnd&) { return bias.addedTo(output, codes); });
}

void transposedConvolution(const LayerCase& layer, std::mt19937& random) {
  const conv_param& p = layer.param;
  const int taps = p.kernel_h * p.kernel_w, groupOutputs = layer.outputs / p.group, groupInputs = layer.c / p.group;
  const SlowBlob input = inputOf(layer, random);
  // The input channel comes first here, where a convolution's weights start with the output
  // channel.
  const SlowBlob weights = randomBlob(layer.c, groupOutputs, p.kernel_h, p.kernel_w, 0.003f, random);
  SlowBlob output = {layer.n, layer.outputs};
  // The inverse of a convolution's size: height 4, stride 2, kernel 3 and padding 1 on both sides
  // give 6 + 2 + 1 - 2 = 7.
  output.h = (layer.h - 1) * p.stride_h + (p.kernel_h - 1) * p.dilation_h + 1 - p.pad_top - p.pad_bottom;
  output.w = (layer.w - 1) * p.stride_w + (p.kernel_w - 1) * p.dilation_w + 1 - p.pad_left - p.pad_right;

  // What each input pixel adds: a pointwise convolution with an output for each channel and tap.
  SlowBlob pointwise = {layer.outputs * taps, groupInputs, 1, 1, weights.quant};
  forEachElement(pointwise, [&](int output, int from, int, int) {
    const int channel = output / taps, tap = output % taps;
    // Finds the channel's group and its place therein. With 4 inputs, 6 outputs, 2 groups and a 2
    // x 2 kernel, output 17 is channel 4, tap 1: it reads input channel 2 + from, group output 1,
    // row 0, column 1.
    const int code = weights.code(channel / groupOutputs * groupInputs + from, channel % groupOutputs, tap / p.kernel_w,
                                  tap % p.kernel_w);
    pointwise.codes.push_back(static_cast<uint8_t>(code));
  });
  SlowBlob kernels = {layer.n, pointwise.n, layer.h, layer.w};
  const std::vector<int64_t> sums = convolvedSums(input, pointwise, {.group = p.group}, kernels);
  const float multiplier = fill(sums, input, weights, random, output);
  // overlapped subtracts this zero point from each code, so a tap adds only its distance from it.
  kernels.quant = output.quant;
  // Each tap is rounded and clamped to a code by itself, before kernels overlap; rounding the
  // final sum instead could give other codes.
  for (const int64_t sum : sums) kernels.codes.push_back(productCode(sum, multiplier, output.quant.zero_point));
  CodeBias bias(layer, output, random);

  _vtensor_ in = tensorOf(input), w = tensorOf(weights);
  const Run run = [&](ruva_net& net, const BackEnd&, _vtensor_& out) {
    return ops_deconv("", net, in, out, w, bias.given, p);
  };
  // Clamping after each addition makes the result depend on the order of the taps, which differs
  // by format, so the reference is computed for each back end.
  expectCodes(layer, output, run, [&](const BackEnd& backEnd) {
    return bias.addedTo(output, overlapped(kernels, p, output, backEnd.format));
  });
}

}  // namespace kelo::testing
