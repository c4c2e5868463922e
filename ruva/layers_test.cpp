// One table of layers: every back end gives the codes of the slow reference, in either order of a tensor's elements and
// on any number of threads.
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "ruva/ruva_layers.h"
#include "ruva/slow_layers.h"

namespace kelo::testing {
namespace {

using Codes = std::vector<uint8_t>;

// One row of the table. `check` builds the tensors that the row describes, works out the expected
// codes and runs the layer, so `param`, `biased` and `outputs` matter only as far as that function
// reads them: maxPooling, for instance, takes its channels from `c` and its kernel, strides and
// pads from `param`.
struct LayerCase {
  void (*check)(const LayerCase&, std::mt19937& random);
  int n, c, h, w;  // of the input
  int outputs;     // channels
  conv_param param = {};
  bool biased = true;
  int threads = 1;
};

// Draws the zero point first, between 2 and 254, and then a code for each element from the low
// eight bits of a draw. The order of the draws is part of the test data: changing it changes every
// blob that follows.
SlowBlob randomBlob(int n, int c, int h, int w, float scale, std::mt19937& random) {
  SlowBlob blob = {n, c, h, w, {scale, static_cast<int32_t>(2 + random() % 253)}};
  blob.codes.resize(static_cast<size_t>(blob.count()));
  for (uint8_t& code : blob.codes) code = static_cast<uint8_t>(random());
  return blob;
}

SlowBlob inputOf(const LayerCase& layer, std::mt19937& random) {
  return randomBlob(layer.n, layer.c, layer.h, layer.w, 0.02f, random);
}

_vtensor_ tensorOf(const SlowBlob& blob) {
  return {blob.codes.data(), FMT_NCHW, blob.n, blob.c, blob.h, blob.w, blob.quant};
}

// Gives the output a scale that the sums fill, and returns what turns them into codes.
float fill(const std::vector<int64_t>& sums, const SlowBlob& input, const SlowBlob& weights, std::mt19937& random,
           SlowBlob& output) {
  // Starts at 1 so that sums which are all 0 still give a scale above 0, since the return value
  // divides by it.
  int64_t largest = 1;
  for (const int64_t sum : sums) largest = std::max(largest, std::abs(sum));
  // Puts the largest sum 127 codes away from the zero point. If it is 12700, the multiplier
  // returned is 127 / 12700 = 0.01, and a sum of -6350 lies 63.5 codes below the zero point. As
  // the zero point may be anything from 2 to 254, some sums still fall outside the codes, so
  // cutting off is tested as well.
  output.quant = {static_cast<float>(largest) * input.quant.scale * weights.quant.scale / 127,
                  static_cast<int32_t>(2 + random() % 253)};
  return input.quant.scale * weights.quant.scale / output.quant.scale;
}

using Run = std::function<Status(ruva_net&, tensor_format, _vtensor_& output)>;

// Runs the layer on a fresh net for each back end and compares the result with what `expected`
// gives for that back end's order of elements. A failed ASSERT leaves only this function: the
// other back end is then skipped, but the next row of the table still runs.
void expectCodes(const LayerCase& layer, const SlowBlob& output, const Run& run,
                 const std::function<Codes(tensor_format)>& expected) {
  for (const char* backEnd : {"lowp", "LOWP"}) {
    ruva_net net;
    ASSERT_TRUE(net.impl_init(backEnd, layer.threads).ok());
    const tensor_format format = net.backEndOf("")->format;
    _vtensor_ result;
    // The caller of a layer gives the shape and the quantisation of the output beforehand. The
    // layers check the shape against their input, and use next_quant to scale their sums.
    result.n = output.n, result.c = output.c, result.h = output.h, result.w = output.w;
    result.next_quant = output.quant;
    ASSERT_TRUE(run(net, format, result).ok()) << backEnd;
    EXPECT_EQ(result.quant, output.quant);
    // Reads the result as NCHW whatever order the back end worked in, because the expected codes
    // stand in that order.
    const uint8_t* const codes = result.u8(FMT_NCHW);
    EXPECT_EQ(Codes(codes, codes + result.count()), expected(format)) << backEnd;
  }
}

// Takes the sums of the slow reference, chooses an output scale from them, adds the bias to the
// sums and only then turns them into codes. The bias here is in the units of the sums, unlike the
// one in CodeBias.
void convolution(const LayerCase& layer, std::mt19937& random) {
  const conv_param& p = layer.param;
  const SlowBlob input = inputOf(layer, random);
  const SlowBlob weights = randomBlob(layer.outputs, layer.c / p.group, p.kernel_h, p.kernel_w, 0.003f, random);
  SlowBlob output = {layer.n, layer.outputs};
  // The number of places where the dilated kernel fits, rounded down. Height 8 with a pad of 1 at
  // the top, a kernel of 3 and a stride of 2 gives (8 + 1 - 2 - 1) / 2 + 1 = 4; width 9 with a pad
  // of 1 at the right, a kernel of 2 and a stride of 3 gives 8 / 3 + 1 = 3, and the remainder is
  // dropped.
  output.h = (layer.h + p.pad_top + p.pad_bottom - (p.kernel_h - 1) * p.dilation_h - 1) / p.stride_h + 1;
  output.w = (layer.w + p.pad_left + p.pad_right - (p.kernel_w - 1) * p.dilation_w - 1) / p.stride_w + 1;
  const std::vector<int64_t> sums = convolvedSums(input, weights, p, output);
  const float multiplier = fill(sums, input, weights, random, output);

  // Stays all 0 for a layer without bias, so the loop below can add it in either case.
  std::vector<int32_t> bias(static_cast<size_t>(layer.outputs));
  if (layer.biased)
    for (int32_t& value : bias) value = static_cast<int32_t>(random() % 200000) - 100000;
  Codes codes;
  forEachElement(output, [&](int, int channel, int, int) {
    // The number of codes made so far is the index of the next sum, which holds only while
    // forEachElement visits the output in the order of the sums. The scale was chosen without the
    // bias, which can therefore push a sum past the range that the scale was made for.
    const int64_t sum = sums[codes.size()] + bias[static_cast<size_t>(channel)];
    codes.push_back(convolutionCode(sum, multiplier, output.quant.zero_point));
  });

  _vtensor_ in = tensorOf(input), w = tensorOf(weights), b(bias.data(), FMT_NCHW, 1, 1, 1, layer.outputs);
  const Run run = [&](ruva_net& net, tensor_format, _vtensor_& out) {
    return ops_conv("", net, in, out, w, layer.biased ? &b : nullptr, p);
  };
  expectCodes(layer, output, run, [&](tensor_format) { return codes; });
}

// The bias of layers that add it to finished codes.
struct CodeBias {
  CodeBias(const LayerCase& layer, const SlowBlob& output, std::mt19937& random)
      : zero(output.quant.zero_point), codes(randomBlob(1, 1, 1, layer.outputs, 1, random).codes) {
    // Keeps the bias within 20 codes below and 19 above the zero point, so that it shifts the
    // result without swamping it. With a zero point of 200, a random code of 79 gives 200 - 20 +
    // 39 = 219; with one of 10, a random code of 5 gives -5, which becomes 0. Without bias each
    // code is the zero point, and addedTo changes nothing.
    for (uint8_t& code : codes) code = layer.biased ? clamped(zero - 20 + code % 40) : clamped(zero);
    // `given` points into this very object, so a copy of it would still point at the tensor of the
    // original.
    if (layer.biased) given = &tensor.emplace(codes.data(), FMT_NCHW, 1, 1, 1, layer.outputs);
  }

  // Adds the distance of the bias from the zero point to codes that are already rounded, and cuts
  // off again. With a zero point of 100, a code of 250 and a bias of 110 give 260, which becomes
  // 255.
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
  // Null when the layer has no bias, and passed to the layer as it is.
  _vtensor_* given = nullptr;
};

// A convolution whose kernel covers the input. Its weights stand in the order in which the back end sees the input.
void innerProduct(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  const SlowBlob weights = randomBlob(layer.outputs, layer.c, layer.h, layer.w, 0.003f, random);
  SlowBlob output = {layer.n, layer.outputs, 1, 1};
  // The kernel is as high and wide as the input, so it fits in one place and gives one sum for
  // each image and output.
  const std::vector<int64_t> sums = convolvedSums(input, weights, {layer.h, layer.w}, output);
  const float multiplier = fill(sums, input, weights, random, output);
  Codes codes;
  for (const int64_t sum : sums) codes.push_back(productCode(sum, multiplier, output.quant.zero_point));
  CodeBias bias(layer, output, random);

  _vtensor_ in = tensorOf(input);
  const Run run = [&](ruva_net& net, tensor_format format, _vtensor_& out) {
    Codes rows(weights.codes.size());
    forEachElement(weights, [&](int o, int c, int y, int x) {
      // The index of an input element in the order in which the back end walks the input; the
      // weights of all outputs for that element follow one another. With 3 channels, height 2 and
      // width 5, the element c = 1, y = 1, x = 2 is number (1 * 2 + 1) * 5 + 2 = 17 in NCHW and (1
      // * 5 + 2) * 3 + 1 = 22 in NHWC. With 10 outputs, the weight for output 4 is then at 174 or
      // 224.
      const int row = format == FMT_NCHW ? (c * layer.h + y) * layer.w + x : (y * layer.w + x) * layer.c + c;
      rows[static_cast<size_t>(row * layer.outputs + o)] = static_cast<uint8_t>(weights.code(o, c, y, x));
    });
    // With one image and one channel both orders of elements are the same, so the back end sees
    // the rows just as they were laid out above.
    _vtensor_ w(rows.data(), FMT_NCHW, 1, 1, layer.c * layer.h * layer.w, layer.outputs, weights.quant);
    return ops_innerproduct("", net, in, out, w, bias.given);
  };
  expectCodes(layer, output, run, [&](tensor_format) { return bias.addedTo(output, codes); });
}

// Gets the expected codes in the steps the back end takes: the products of each input pixel with
// the kernel become codes first, these are then overlapped on the output, and the bias is added
// last. Rounding only once at the end would give other codes.
void transposedConvolution(const LayerCase& layer, std::mt19937& random) {
  const conv_param& p = layer.param;
  const int taps = p.kernel_h * p.kernel_w, groupOutputs = layer.outputs / p.group, groupInputs = layer.c / p.group;
  const SlowBlob input = inputOf(layer, random);
  const SlowBlob weights = randomBlob(layer.c, groupOutputs, p.kernel_h, p.kernel_w, 0.003f, random);
  SlowBlob output = {layer.n, layer.outputs};
  // The size of a convolution turned round: height 5 with a stride of 2, a kernel of 3 and pads of
  // 1 gives 4 * 2 + 2 + 1 - 1 - 1 = 9.
  output.h = (layer.h - 1) * p.stride_h + (p.kernel_h - 1) * p.dilation_h + 1 - p.pad_top - p.pad_bottom;
  output.w = (layer.w - 1) * p.stride_w + (p.kernel_w - 1) * p.dilation_w + 1 - p.pad_left - p.pad_right;

  // What each input pixel adds: a pointwise convolution with an output for each channel and tap.
  SlowBlob pointwise = {layer.outputs * taps, groupInputs, 1, 1, weights.quant};
  forEachElement(pointwise, [&](int output, int from, int, int) {
    const int channel = output / taps, tap = output % taps;
    // Finds the weight behind a pointwise output. With 6 inputs, 4 outputs, 2 groups and a 4x2
    // kernel there are 8 taps, so output 29 is channel 3 and tap 5: input 3 + `from`, the second
    // output of its group, row 2 and column 1 of the kernel.
    const int code = weights.code(channel / groupOutputs * groupInputs + from, channel % groupOutputs, tap / p.kernel_w,
                                  tap % p.kernel_w);
    pointwise.codes.push_back(static_cast<uint8_t>(code));
  });
  SlowBlob kernels = {layer.n, pointwise.n, layer.h, layer.w};
  const std::vector<int64_t> sums = convolvedSums(input, pointwise, {.group = p.group}, kernels);
  // The scale comes from the single products, not from what they add up to where kernels overlap.
  const float multiplier = fill(sums, input, weights, random, output);
  kernels.quant = output.quant;
  for (const int64_t sum : sums) kernels.codes.push_back(productCode(sum, multiplier, output.quant.zero_point));
  CodeBias bias(layer, output, random);

  _vtensor_ in = tensorOf(input), w = tensorOf(weights);
  const Run run = [&](ruva_net& net, tensor_format, _vtensor_& out) {
    return ops_deconv("", net, in, out, w, bias.given, p);
  };
  expectCodes(layer, output, run,
              [&](tensor_format format) { return bias.addedTo(output, overlapped(kernels, p, output, format)); });
}

// The output is large enough for windows that reach over the edge.
void maxPooling(const LayerCase& layer, std::mt19937& random) {
  const conv_param& p = layer.param;
  const pool_param pool = {p.kernel_h, p.kernel_w, p.stride_h,   p.stride_w,
                           p.pad_top,  p.pad_left, p.pad_bottom, p.pad_right};
  const SlowBlob input = inputOf(layer, random);
  SlowBlob output = {layer.n, layer.c};
  // Rounds up, unlike the convolution. Height 8 with a kernel of 3 and a stride of 2 gives (8 - 3
  // + 1) / 2 + 1 = 4 windows, the last of which starts at row 6 and reaches one row over the edge.
  output.h = (layer.h + p.pad_top + p.pad_bottom - p.kernel_h + p.stride_h - 1) / p.stride_h + 1;
  output.w = (layer.w + p.pad_left + p.pad_right - p.kernel_w + p.stride_w - 1) / p.stride_w + 1;
  const Codes largest = largestCodes(input, pool, output);

  _vtensor_ in = tensorOf(input);
  const Run run = [&](ruva_net& net, tensor_format, _vtensor_& out) {
    return ops_maxpooling("", net, in, out, nullptr, pool);
  };
  // With the quantisation of the input, the largest codes must come out as they are. The second
  // run below asks for another one and so makes the layer rescale.
  output.quant = input.quant;
  expectCodes(layer, output, run, [&](tensor_format) { return largest; });

  output.quant = {0.029f, 77};
  Codes rescaled;
  // 0.02 is the scale that inputOf gives, so the two must change together. With an input zero
  // point of 50, code 108 becomes 58 * 0.02 / 0.029 + 77 = 117.
  for (const int code : largest)
    rescaled.push_back(clamped(std::llround(0.02 / 0.029 * (code - input.quant.zero_point) + 77)));
  expectCodes(layer, output, run, [&](tensor_format) { return rescaled; });
}

// The parameters are: kernel height and width; pads at the top, left, bottom and right; strides; dilations; groups.
constexpr LayerCase kLayers[] = {
    {convolution, 1, 3, 13, 11, 20, {5, 5, 2, 2, 2, 2, 1, 1, 1, 1, 1}},
    {convolution, 1, 20, 9, 7, 48, {5, 5, 2, 2, 2, 2, 1, 1, 1, 1, 1}, false},
    {convolution, 1, 48, 7, 5, 17, {3, 3, 0, 0, 0, 0, 1, 1, 1, 1, 1}},
    {convolution, 1, 1, 8, 9, 5, {3, 2, 1, 0, 0, 1, 2, 3, 1, 1, 1}},
    {convolution, 1, 5, 17, 14, 9, {3, 3, 2, 3, 1, 2, 1, 2, 2, 3, 1}, true, 3},
    {convolution, 7, 6, 6, 5, 8, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}, true, 4},
    {convolution, 2, 13, 5, 3, 33, {1, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1}, true, 8},
    {convolution, 1, 6, 9, 8, 7, {1, 1, 0, 0, 0, 0, 2, 2, 1, 1, 1}},
    {convolution, 1, 6, 4, 5, 7, {1, 1, 1, 0, 2, 1, 1, 1, 1, 1, 1}},
    {convolution, 1, 64, 33, 35, 8, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}, true, 3},  // columns for several bands
    {convolution, 1, 19, 9, 7, 19, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 19}},
    {convolution, 3, 5, 8, 7, 15, {3, 5, 0, 2, 1, 1, 2, 1, 2, 1, 5}, false, 4},
    {innerProduct, 1, 80, 5, 5, 256},
    {innerProduct, 7, 3, 2, 5, 10, {}, false},
    {innerProduct, 3, 31, 1, 1, 2},
    {transposedConvolution, 2, 6, 5, 4, 7, {3, 3, 1, 1, 1, 1, 2, 2, 1, 1, 1}},
    {transposedConvolution, 1, 6, 3, 5, 4, {4, 2, 1, 0, 0, 1, 1, 2, 2, 1, 2}, false, 3},
    {transposedConvolution, 1, 9, 4, 3, 5, {1, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1}},
    {maxPooling, 2, 20, 9, 7, 20, {2, 2, 0, 0, 0, 0, 2, 2}, false, 3},
    {maxPooling, 1, 3, 8, 11, 3, {3, 3, 0, 0, 0, 0, 2, 2}},
    {maxPooling, 1, 3, 17, 19, 3, {1, 1, 0, 0, 0, 0, 1, 1}},  // every code on its own
    {maxPooling, 1, 33, 6, 5, 33, {3, 2, 2, 1, 2, 1, 1, 3}},
};

TEST(Layers, giveTheSameCodesOnEveryBackEnd) {
  // One generator with a fixed seed serves all rows, so a run can be repeated, but a row added in
  // the middle changes the data of the rows after it.
  std::mt19937 random(1);
  for (const LayerCase& layer : kLayers) {
    SCOPED_TRACE("row " + std::to_string(&layer - kLayers + 1));
    layer.check(layer, random);
  }
}

// A layer of one row of codes on both back ends.
Codes codesAfter(const Codes& codes, const quant_param& from, const quant_param& to,
                 const std::function<Status(ruva_net&, _vtensor_& input, _vtensor_& output)>& run) {
  std::vector<Codes> results;
  for (const char* backEnd : {"lowp", "LOWP"}) {
    ruva_net net;
    EXPECT_TRUE(net.impl_init(backEnd, 1).ok());
    // The codes are pixels of three channels each, so their number must be a multiple of 3: nine
    // codes make a row of three pixels.
    const int width = static_cast<int>(codes.size()) / 3;
    _vtensor_ input(codes.data(), FMT_NHWC, 1, 3, 1, width, from), output;
    output.n = 1, output.c = 3, output.h = 1, output.w = width;
    output.next_quant = to;
    EXPECT_TRUE(run(net, input, output).ok());
    const uint8_t* const result = output.u8(FMT_NHWC);
    results.emplace_back(result, result + codes.size());
  }
  // Both back ends must agree, so the caller need only compare one result with its own numbers.
  EXPECT_EQ(results[0], results[1]);
  return results[0];
}

TEST(Layers, normaliseAnImage) {
  // The output has scale 1/128 and zero point 128, so a code becomes code - mean + 128. A mean of
  // 127.5 leaves a half: 0 gives 0.5 and ends as 1. In the third channel 100 gives 228, and 255
  // gives 383, which is cut off at 255.
  const float means[] = {127.5f, 127.5f, 0};
  _vtensor_ mean(means, FMT_NCHW, 1, 1, 1, 3);
  const auto run = [&](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    return ops_data("data", net, input, output, mean, 1 / 128.0f);
  };
  // Exact values end up one code higher.
  EXPECT_EQ(codesAfter({0, 1, 0, 127, 254, 100, 255, 200, 255}, {1, 0}, {1 / 128.0f, 128}, run),
            (Codes{1, 2, 128, 128, 255, 228, 255, 201, 255}));
}

TEST(Layers, cutOffNegativeValues) {
  const auto run = [](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    return ops_relu("relu", net, input, output);
  };
  // Codes up to the zero point of 122 stand for nothing above 0 and become the new zero point, 0.
  // The others grow by 0.0359875 / 0.018712, about 1.923: 123 becomes 2, 200 becomes 78 * 1.923 =
  // 150, and 255 would become 256 and is cut off.
  const Codes codes = {0, 121, 122, 123, 200, 255};
  EXPECT_EQ(codesAfter(codes, {0.0359875f, 122}, {0.018712f, 0}, run), (Codes{0, 0, 0, 2, 150, 255}));
  // Neither back end looks at the scale when the zero points are equal, or when no code is negative.
  EXPECT_EQ(codesAfter(codes, {0.1f, 122}, {0.2f, 122}, run), (Codes{122, 122, 122, 123, 200, 255}));
  EXPECT_EQ(codesAfter(codes, {0.1f, 0}, {0.2f, 9}, run), codes);
}

// Pools on one back end and puts the codes back on the other.
Codes unpooled(const Codes& codes, const pool_param& pool, int pooledSize, const char* specs) {
  ruva_net net;
  EXPECT_TRUE(net.impl_init("lowp|LOWP", 1).ok());
  net.parse_ops_spec(specs);
  _vtensor_ input(codes.data(), FMT_NCHW, 1, 2, 3, 3, {1, 7}), pooled, index, output;
  pooled.n = output.n = 1, pooled.c = output.c = 2;
  pooled.h = pooled.w = pooledSize, output.h = output.w = 3;
  // The same quantisation everywhere, so codes pass through unscaled. Its zero point of 7 is what
  // the test expects wherever no code is put back.
  pooled.next_quant = output.next_quant = input.quant;
  EXPECT_TRUE(ops_maxpooling("pool", net, input, pooled, &index, pool).ok());
  EXPECT_TRUE(ops_unpooling("unpool", net, pooled, output, index).ok());
  const uint8_t* const result = output.u8(FMT_NCHW);
  return Codes(result, result + codes.size());
}

TEST(Layers, putPooledCodesBackWhereTheyStood) {
  const Codes codes = {1, 5, 2,  //
                       5, 3, 9,  //
                       0, 0, 4,  //
                       0, 0, 0,  //
                       0, 0, 0,  //
                       0, 0, 0};
  const Codes largest = {7, 5, 7,  //
                         7, 7, 9,  //
                         0, 7, 4,  //
                         0, 7, 0,  //
                         7, 7, 7,  //
                         0, 7, 0};
  for (const char* specs : {"pool:4\nunpool:12", "pool:12\nunpool:4"}) {
    // In the first channel the top left window holds two 5s, and the one that comes first by rows
    // is put back. The windows at the right and at the bottom reach over the edge and see only
    // what is left: 2 and 9, 0 and 0, and 4.
    EXPECT_EQ(unpooled(codes, {2, 2, 2, 2}, 2, specs), largest);
    // Of the 25 windows of one pixel, 16 lie wholly in the padding and 9 each hold one code, so
    // the whole input returns.
    EXPECT_EQ(unpooled(codes, {1, 1, 1, 1, 1, 1}, 5, specs), codes);  // the windows in the padding have no code
  }
}

TEST(Layers, cutOffSumsThatFitNoCode) {
  const Codes weights(12 * 2, 255);
  ruva_net net;
  ASSERT_TRUE(net.impl_init("lowp", 1).ok());
  _vtensor_ w(weights.data(), FMT_NCHW, 1, 1, 12, 2, {0.1f, 0});
  // One image and several images take different ways through the lowp inner product, and both must
  // cut off.
  for (const int images : {1, 2}) {
    for (const auto& [code, zero, expected] : {std::tuple{255, 0, 255}, {0, 255, 0}}) {
      // Twelve equal terms of 25.5 * 25.5 add up to 7803, or to -7803 when the code is 0 and the
      // zero point 255. At an output scale of 1 both lie far outside the codes, so 255 and 0 are
      // expected.
      const Codes same(24, static_cast<uint8_t>(code));
      _vtensor_ input(same.data(), FMT_NCHW, images, 12, 1, 1, {0.1f, zero}), output;
      output.n = images, output.c = 2, output.h = output.w = 1;
      output.next_quant = {1, 128};
      ASSERT_TRUE(ops_innerproduct("product", net, input, output, w, nullptr).ok());
      EXPECT_EQ(output.u8(FMT_NCHW)[1], expected) << images;
    }
  }
}

}  // namespace
}  // namespace kelo::testing
