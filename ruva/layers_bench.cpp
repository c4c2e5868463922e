// The layers of a network that looks at one eye, on one thread. OpenCV computes the same convolutions with floats.
#include <benchmark/benchmark.h>

#include <functional>
#include <opencv2/dnn.hpp>
#include <random>

#include "ruva/ruva_layers.h"

namespace kelo {
namespace {

// With random codes.
_vtensor_ tensor(int n, int c, int h, int w, quant_param quant) {
  _vtensor_ tensor;
  tensor.n = n, tensor.c = c, tensor.h = h, tensor.w = w;
  // A layer gives its output the next_quant found there, so one helper serves for inputs and
  // outputs.
  tensor.quant = tensor.next_quant = quant;
  std::mt19937 random(1);
  uint8_t* const codes = tensor.new_u8(FMT_NHWC);
  for (int64_t i = 0; i < tensor.count(); ++i) codes[i] = static_cast<uint8_t>(random());
  return tensor;
}

void run(benchmark::State& state, const char* backEnd, const std::function<Status(ruva_net&)>& layer) {
  ruva_net net;
  Status status = net.impl_init(backEnd, 1);
  for (auto _ : state)
    if (status.ok()) status = layer(net);
  if (!status.ok()) state.SkipWithError("the layer failed");
}

struct Convolution {
  // In the order of the arguments that eyeConvolutions() lists.
  int channels, size, outputs, kernel, pad;

  explicit Convolution(const benchmark::State& state)
      : channels(static_cast<int>(state.range(0))),
        size(static_cast<int>(state.range(1))),
        outputs(static_cast<int>(state.range(2))),
        kernel(static_cast<int>(state.range(3))),
        pad(static_cast<int>(state.range(4))) {}
};

void convolution(benchmark::State& state, const char* backEnd) {
  const Convolution layer(state);
  // For stride 1: a size of 16 with kernel 3 and no padding gives 16 + 0 - 3 + 1 = 14; 64 with
  // kernel 5 and padding 2 stays 64.
  const int outputSize = layer.size + 2 * layer.pad - layer.kernel + 1;
  _vtensor_ input = tensor(1, layer.channels, layer.size, layer.size, {0.02f, 120});
  _vtensor_ weights = tensor(layer.outputs, layer.channels, layer.kernel, layer.kernel, {0.002f, 130});
  _vtensor_ output = tensor(1, layer.outputs, outputSize, outputSize, {0.5f, 120});
  // The padding goes top, left, bottom, right; strides, dilations and group keep their default of
  // 1.
  const conv_param param = {layer.kernel, layer.kernel, layer.pad, layer.pad, layer.pad, layer.pad};
  run(state, backEnd, [&](ruva_net& net) { return ops_conv("", net, input, output, weights, nullptr, param); });
}

void convolutionOpenCV(benchmark::State& state) {
  cv::setNumThreads(1);
  const Convolution layer(state);
  cv::dnn::LayerParams params;
  params.set("num_output", layer.outputs);
  params.set("kernel_size", layer.kernel);
  params.set("pad", layer.pad);
  params.set("bias_term", false);
  const int weights[] = {layer.outputs, layer.channels, layer.kernel, layer.kernel};
  params.blobs = {cv::Mat(4, weights, CV_32F, cv::Scalar(0.01))};
  cv::dnn::Net net;
  net.addLayerToPrev("convolution", "Convolution", params);
  const int input[] = {1, layer.channels, layer.size, layer.size};
  net.setInput(cv::Mat(4, input, CV_32F, cv::Scalar(0.5)));
  for (auto _ : state) {
    // Making and filling the input is part of the time measured here, while the quantized
    // convolutions build their tensors once, ahead of the loop.
    net.setInput(cv::Mat(4, input, CV_32F, cv::Scalar(0.5)));
    benchmark::DoNotOptimize(net.forward());
  }
}

void eyeConvolutions(benchmark::internal::Benchmark* rows) {
  rows->Unit(benchmark::kMicrosecond)->ArgNames({"channels", "size", "outputs", "kernel", "pad"});
  // From the second row on, each takes up the outputs of the one before at half their size, as
  // after 2 x 2 pooling: 16 shrinks to 14, then 7.
  rows->Args({3, 64, 20, 5, 2})->Args({20, 32, 48, 5, 2})->Args({48, 16, 64, 3, 0})->Args({64, 7, 80, 3, 0});
  rows->Args({64, 56, 64, 3, 1})->Args({64, 56, 64, 1, 0})->Args({256, 14, 256, 1, 0});
}
// The three get the same tensors, so rows with equal arguments differ only in the back end.
BENCHMARK_CAPTURE(convolution, qopt, "QOPT")->Apply(eyeConvolutions);
BENCHMARK_CAPTURE(convolution, nhwc, "LOWP")->Apply(eyeConvolutions);
BENCHMARK_CAPTURE(convolution, nchw, "lowp")->Apply(eyeConvolutions);
BENCHMARK(convolutionOpenCV)->Apply(eyeConvolutions);

void depthwise(benchmark::State& state) {
  _vtensor_ input = tensor(1, 64, 56, 56, {0.02f, 120}), weights = tensor(64, 1, 3, 3, {0.002f, 130});
  _vtensor_ output = tensor(1, 64, 56, 56, {0.05f, 120});
  // With 64 groups for 64 channels each filter sees one channel, which is why the weights have c =
  // 1. Padding 1 keeps the size at 56.
  const conv_param param = {
      .kernel_h = 3, .kernel_w = 3, .pad_top = 1, .pad_left = 1, .pad_bottom = 1, .pad_right = 1, .group = 64};
  run(state, "LOWP", [&](ruva_net& net) { return ops_conv("", net, input, output, weights, nullptr, param); });
}
BENCHMARK(depthwise)->Unit(benchmark::kMicrosecond);

void innerProduct(benchmark::State& state) {
  // The input has 80 * 5 * 5 = 2000 elements, as many as the 7-pixel convolution above puts out,
  // and each has a weight for each of the 256 outputs.
  _vtensor_ input = tensor(1, 80, 5, 5, {0.02f, 120}), weights = tensor(1, 1, 2000, 256, {0.002f, 130});
  _vtensor_ output = tensor(1, 256, 1, 1, {0.5f, 120});
  run(state, "LOWP", [&](ruva_net& net) { return ops_innerproduct("", net, input, output, weights, nullptr); });
}
BENCHMARK(innerProduct)->Unit(benchmark::kMicrosecond);

void relu(benchmark::State& state) {
  // The zero points differ, so codes have to be converted: 222 stands for 100 * 0.036 = 3.6 and
  // becomes 3.6 / 0.018 = 200.
  _vtensor_ input = tensor(1, 20, 64, 64, {0.036f, 122}), output = tensor(1, 20, 64, 64, {0.018f, 0});
  run(state, "LOWP", [&](ruva_net& net) { return ops_relu("", net, input, output); });
}
BENCHMARK(relu)->Unit(benchmark::kMicrosecond);

void maxPooling(benchmark::State& state) {
  // With equal quantization on both sides, the largest code of a window is also the right one for
  // the output.
  _vtensor_ input = tensor(1, 20, 64, 64, {0.018f, 0}), output = tensor(1, 20, 32, 32, {0.018f, 0});
  run(state, "LOWP", [&](ruva_net& net) { return ops_maxpooling("", net, input, output, nullptr, {2, 2, 2, 2}); });
}
BENCHMARK(maxPooling)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kelo
