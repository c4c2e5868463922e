// Layers of networks for faces, on one thread. OpenCV computes the same convolutions with floats.
#include <benchmark/benchmark.h>

#include <array>
#include <functional>
#include <opencv2/dnn.hpp>
#include <random>

#include "ruva/ruva_layers.h"

namespace kelo {
namespace {

// With random codes.
_vtensor_ tensor(int n, int c, int h, int w, quant_param quant) {
  // The caller gets a tensor that can serve as input, weights or output.
  _vtensor_ tensor;
  tensor.n = n, tensor.c = c, tensor.h = h, tensor.w = w;
  // Setting both makes the commit after each layer change nothing, so every iteration starts with
  // the same quantisation.
  tensor.quant = tensor.next_quant = quant;
  // The fixed seed gives the same codes in each run, and equal codes to tensors of equal size.
  std::mt19937 random(1);
  uint8_t* const codes = tensor.new_u8(FMT_NHWC);
  for (int64_t i = 0; i < tensor.count(); ++i) codes[i] = static_cast<uint8_t>(random());
  return tensor;
}

// Sets the net up outside the timed loop, with one thread. After a failure the remaining
// iterations do nothing, and the error keeps their time from passing for a result.
void run(benchmark::State& state, const char* backEnd, const std::function<Status(ruva_net&)>& layer) {
  ruva_net net;
  Status status = net.impl_init(backEnd, 1);
  for (auto _ : state)
    if (status.ok()) status = layer(net);
  if (!status.ok()) state.SkipWithError("the layer failed");
}

// Reads the arguments by position, so the order here has to match the names and rows in
// convolutions().
struct Convolution {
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
  // Holds for strides and dilations of 1: size 64 with kernel 5 and pad 2 gives 64 + 4 - 5 + 1 =
  // 64, and size 7 with kernel 3 and no pad gives 5.
  const int outputSize = layer.size + 2 * layer.pad - layer.kernel + 1;
  _vtensor_ input = tensor(1, layer.channels, layer.size, layer.size, {0.02f, 120});
  _vtensor_ weights = tensor(layer.outputs, layer.channels, layer.kernel, layer.kernel, {0.002f, 130});
  _vtensor_ output = tensor(1, layer.outputs, outputSize, outputSize, {0.5f, 120});
  // Kernel height and width, then the four pads; what follows keeps its defaults.
  const conv_param param = {layer.kernel, layer.kernel, layer.pad, layer.pad, layer.pad, layer.pad};
  run(state, backEnd, [&](ruva_net& net) { return ops_conv("", net, input, output, weights, nullptr, param); });
}

void convolutionOpenCV(benchmark::State& state) {
  // Matches the single thread that run() gives to the back ends. The setting holds for the whole
  // process.
  cv::setNumThreads(1);
  const Convolution layer(state);
  cv::dnn::LayerParams params;
  params.set("num_output", layer.outputs);
  params.set("kernel_size", layer.kernel);
  params.set("pad", layer.pad);
  // The counterpart of the null bias above, so that both sides do the same work.
  params.set("bias_term", false);
  const int weights[] = {layer.outputs, layer.channels, layer.kernel, layer.kernel};
  params.blobs = {cv::Mat(4, weights, CV_32F, cv::Scalar(0.01))};
  cv::dnn::Net net;
  net.addLayerToPrev("convolution", "Convolution", params);
  const int input[] = {1, layer.channels, layer.size, layer.size};
  for (auto _ : state) {
    // The input is made and filled inside the loop, so its cost is part of the time: 3 * 64 * 64 =
    // 12288 floats in the first row.
    net.setInput(cv::Mat(4, input, CV_32F, cv::Scalar(0.5)));
    // Keeps the compiler from dropping a result that nobody reads.
    benchmark::DoNotOptimize(net.forward());
  }
}

// The first four are those of the network that looks at an eye.
void convolutions(benchmark::internal::Benchmark* rows) {
  rows->Unit(benchmark::kMicrosecond)->ArgNames({"channels", "size", "outputs", "kernel", "pad"});
  rows->Args({3, 64, 20, 5, 2})->Args({20, 32, 48, 5, 2})->Args({48, 16, 64, 3, 0})->Args({64, 7, 80, 3, 0});
  // These pads keep the size: 56 + 2 - 3 + 1 = 56 for kernel 3, and 56 for kernel 1 without a pad.
  rows->Args({64, 56, 64, 3, 1})->Args({256, 14, 256, 3, 1})->Args({64, 56, 64, 1, 0})->Args({256, 14, 256, 1, 0});
}
// The same rows run on three back ends and on OpenCV. Case counts in the names: "LOWP" and "lowp"
// are different back ends.
BENCHMARK_CAPTURE(convolution, qopt, "QOPT")->Apply(convolutions);
BENCHMARK_CAPTURE(convolution, gemmlowp, "LOWP")->Apply(convolutions);
BENCHMARK_CAPTURE(convolution, gemmlowpPlanes, "lowp")->Apply(convolutions);
BENCHMARK(convolutionOpenCV)->Apply(convolutions);

void innerProduct(benchmark::State& state) {
  // The weights have a row for each input element, 80 * 5 * 5 = 2000, and a column for each of the
  // 256 outputs.
  _vtensor_ input = tensor(1, 80, 5, 5, {0.02f, 120}), weights = tensor(1, 1, 2000, 256, {0.002f, 130});
  _vtensor_ output = tensor(1, 256, 1, 1, {0.5f, 120});
  run(state, "LOWP", [&](ruva_net& net) { return ops_innerproduct("", net, input, output, weights, nullptr); });
}
BENCHMARK(innerProduct)->Unit(benchmark::kMicrosecond);

// What the other layers work on.
struct Maps {
  // The inputs differ in scale and zero point, so a layer that joins them can't just work on the
  // codes.
  _vtensor_ a = tensor(1, 64, 56, 56, {0.02f, 120}), b = tensor(1, 64, 56, 56, {0.03f, 110});
  _vtensor_ half = tensor(1, 64, 28, 28, {0.02f, 120}), pixel = tensor(1, 64, 1, 1, {0.03f, 110});
  // 256 * 28 * 28 is as many elements as 64 * 56 * 56, which the block layers need; 128 channels
  // are those of `a` and `b` together.
  _vtensor_ deep = tensor(1, 256, 28, 28, {0.02f, 120}), joined = tensor(1, 128, 56, 56, {0.02f, 120});
  _vtensor_ out = tensor(1, 64, 56, 56, {0.05f, 130});
  _vtensor_ filters = tensor(64, 1, 3, 3, {0.002f, 130}), transposed = tensor(64, 64, 2, 2, {0.002f, 130});
  // Has to stand before `floats`, whose initialiser takes its address.
  std::array<float, 64> channelFloats = {};
  _vtensor_ floats{channelFloats.data(), FMT_NCHW, 1, 1, 1, 64}, index;

  // Must not be 0, because channel_affine also divides by these floats.
  Maps() { channelFloats.fill(0.5f); }
};

using Layer = Status (*)(ruva_net&, Maps&);

// Each call gets new maps, so what one layer writes never reaches another's benchmark.
void layer(benchmark::State& state, Layer layer) {
  Maps maps;
  run(state, "QOPT", [&](ruva_net& net) { return layer(net, maps); });
}

constexpr struct {
  const char* name;
  Layer layer;
} kLayers[] = {
    {"depthwise",
     [](ruva_net& net, Maps& m) {
       // One filter for each of 64 groups; kernel, pads, strides and dilations come before the
       // groups.
       return ops_conv("", net, m.a, m.out, m.filters, nullptr, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 64});
     }},
    {"deconv",
     [](ruva_net& net, Maps& m) {
       // A stride of 2 with a kernel of 2 gives (28 - 1) * 2 + 2 = 56 pixels.
       return ops_deconv("", net, m.half, m.out, m.transposed, nullptr, {2, 2, 0, 0, 0, 0, 2, 2});
     }},
    {"data", [](ruva_net& net, Maps& m) { return ops_data("", net, m.a, m.out, m.floats, 0.5f); }},
    {"relu", [](ruva_net& net, Maps& m) { return ops_relu("", net, m.a, m.out); }},
    {"prelu", [](ruva_net& net, Maps& m) { return ops_prelu("", net, m.a, m.out, m.floats); }},
    {"leakyrelu", [](ruva_net& net, Maps& m) { return ops_leakyrelu("", net, m.a, m.out, 0.1f); }},
    {"scale", [](ruva_net& net, Maps& m) { return ops_scale("", net, m.a, m.out, m.floats, nullptr); }},
    {"channel_affine",
     [](ruva_net& net, Maps& m) { return ops_channel_affine("", net, m.a, m.out, m.floats, m.floats); }},
    {"power", [](ruva_net& net, Maps& m) { return ops_power("", net, m.a, m.out, {2}); }},
    {"lut", [](ruva_net& net, Maps& m) { return ops_lut("", net, m.a, m.out, m.b); }},
    {"esum",
     [](ruva_net& net, Maps& m) {
       return ops_esum("", net, {&m.a, &m.b}, m.out);
     }},
    {"emul",
     [](ruva_net& net, Maps& m) {
       return ops_emul("", net, {&m.a, &m.b}, m.out);
     }},
    {"mul",
     [](ruva_net& net, Maps& m) {
       // The one pixel of each channel serves all 56 * 56 of the other tensor.
       return ops_mul("", net, {&m.a, &m.pixel}, m.out);
     }},
    {"maxpooling",
     [](ruva_net& net, Maps& m) {
       return ops_maxpooling("", net, m.a, m.half, nullptr, {2, 2, 2, 2});
     }},
    {"avepooling",
     [](ruva_net& net, Maps& m) {
       return ops_avepooling("", net, m.a, m.half, {2, 2, 2, 2});
     }},
    {"unpooling",
     [](ruva_net& net, Maps& m) {
       // The first iteration with new maps finds the index empty and pools to fill it, which also
       // writes `half`. Only the iterations after it unpool.
       if (m.index.n == 0) return ops_maxpooling("", net, m.a, m.half, &m.index, {2, 2, 2, 2});
       return ops_unpooling("", net, m.half, m.out, m.index);
     }},
    {"interp", [](ruva_net& net, Maps& m) { return ops_interp("", net, m.half, m.out, true); }},
    {"concat",
     [](ruva_net& net, Maps& m) {
       return ops_concat("", net, {&m.a, &m.b}, m.joined);
     }},
    {"split",
     [](ruva_net& net, Maps& m) {
       // Writes over `b`, which nothing else in this benchmark reads.
       return ops_split("", net, m.joined, {&m.out, &m.b}, 1);
     }},
    {"copy", [](ruva_net& net, Maps& m) { return ops_copy("", net, m.a, m.out); }},
    {"channel_pad", [](ruva_net& net, Maps& m) { return ops_channel_pad("", net, m.a, m.joined); }},
    {"pad",
     [](ruva_net& net, Maps& m) {
       // Pads of 14 on each side make 28 + 14 + 14 = 56.
       return ops_pad("", net, m.half, m.out, {0, 0, 14, 14, 0, 0, 14, 14});
     }},
    {"shufflechannel", [](ruva_net& net, Maps& m) { return ops_shufflechannel("", net, m.a, m.out, 4); }},
    {"depth2space", [](ruva_net& net, Maps& m) { return ops_depth2space("", net, m.deep, m.out, 2); }},
    {"space2depth", [](ruva_net& net, Maps& m) { return ops_space2depth("", net, m.a, m.deep, 2); }},
    {"reorg", [](ruva_net& net, Maps& m) { return ops_reorg("", net, m.deep, m.out, 2, true); }},
};

// Its value is of no use: initialising it registers the rows before main() starts. The table is
// constexpr and so is ready by then.
const bool kRegistered = [] {
  for (const auto& row : kLayers)
    benchmark::RegisterBenchmark(row.name, layer, row.layer)->Unit(benchmark::kMicrosecond);
  return true;
}();

}  // namespace
}  // namespace kelo
