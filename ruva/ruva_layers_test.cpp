// One table of layers: every back end gives the codes of the slow reference.
#include <gtest/gtest.h>

#include "ruva/testing/layer_checks.h"
#include "testing/log_capture.h"

namespace kelo::testing {
namespace {

// The parameters are: kernel height and width; pads at the top, left, bottom and right; strides; dilations; groups.
constexpr LayerCase kLayers[] = {
    {convolution, 1, 3, 13, 11, 20, {5, 5, 2, 2, 2, 2, 1, 1, 1, 1, 1}},
    {convolution, 1, 20, 9, 7, 48, {5, 5, 2, 2, 2, 2, 1, 1, 1, 1, 1}, false},
    {convolution, 1, 48, 7, 5, 17, {3, 3, 0, 0, 0, 0, 1, 1, 1, 1, 1}},
    {convolution, 1, 1, 8, 9, 5, {3, 2, 1, 0, 0, 1, 2, 3, 1, 1, 1}},
    {convolution, 1, 5, 17, 14, 9, {3, 3, 2, 3, 1, 2, 1, 2, 2, 3, 1}, true, 3},
    {convolution, 7, 6, 6, 5, 8, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}, true, 4},
    {convolution, 1, 3, 5, 16, 3, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}, true, 8},
    {convolution, 2, 3, 14, 16, 8, {3, 3, 0, 0, 1, 1, 2, 2, 1, 1, 1}},
    {convolution, 1, 3, 15, 17, 12, {5, 5, 2, 1, 2, 2, 2, 2, 1, 1, 1}},
    {convolution, 1, 3, 16, 8, 8, {5, 1, 2, 0, 2, 0, 2, 1, 1, 1, 1}, true, 3},
    {convolution, 1, 3, 17, 8, 8, {3, 1, 0, 0, 0, 0, 2, 1, 1, 1, 1}},
    {convolution, 1, 8, 3, 3, 16, {3, 3, 0, 0, 0, 0, 1, 1, 1, 1, 1}, true, 3},  // one pixel
    {convolution, 2, 8, 5, 9, 16, {1, 3, 1, 1, 0, 2, 1, 2, 1, 1, 1}},
    {convolution, 1, 4, 7, 9, 4, {4, 2, 3, 0, 1, 1, 2, 2, 1, 1, 1}},
    {convolution, 2, 13, 5, 3, 33, {1, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1}, true, 8},
    {convolution, 3, 16, 6, 6, 24, {1, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1}, false},
    {convolution, 1, 6, 9, 8, 7, {1, 1, 0, 0, 0, 0, 2, 2, 1, 1, 1}},
    {convolution, 2, 3, 15, 15, 4, {1, 1, 0, 0, 0, 0, 2, 2, 1, 1, 1}},
    {convolution, 1, 6, 4, 5, 7, {1, 1, 1, 0, 2, 1, 1, 1, 1, 1, 1}},
    {convolution, 1, 64, 33, 35, 8, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}, true, 3},  // columns for several bands
    {convolution, 1, 700, 9, 11, 5, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}},           // and for few pixels at a time
    {convolution, 1, 19, 9, 7, 19, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 19}, true, 1, 16},
    {convolution, 2, 16, 9, 17, 16, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 16}, true, 4, 0},
    {convolution, 2, 16, 9, 17, 16, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 16}, false, 1, 16},
    {convolution, 1, 16, 19, 17, 16, {3, 3, 0, 0, 0, 0, 1, 1, 1, 1, 16}, true, 1, 16},
    {convolution, 1, 24, 19, 17, 24, {3, 3, 1, 1, 1, 1, 2, 2, 1, 1, 24}, true, 3, 24},
    {convolution, 1, 8, 19, 17, 8, {3, 3, 2, 2, 2, 2, 1, 1, 2, 2, 8}, true, 1, 8},
    {convolution, 3, 5, 8, 7, 15, {3, 5, 0, 2, 1, 1, 2, 1, 2, 1, 5}, false, 4},
    {convolution, 1, 8, 39, 37, 16, {3, 3, 1, 1, 1, 1, 1, 1, 1, 1, 8}, false},
    {innerProduct, 1, 80, 5, 5, 256},
    {innerProduct, 7, 3, 2, 5, 10, {}, false},
    {innerProduct, 3, 31, 1, 1, 2},
    {transposedConvolution, 2, 6, 5, 4, 7, {3, 3, 1, 1, 1, 1, 2, 2, 1, 1, 1}},
    {transposedConvolution, 1, 6, 3, 5, 4, {4, 2, 1, 0, 0, 1, 1, 2, 2, 1, 2}, false, 3},
    {transposedConvolution, 1, 9, 4, 3, 5, {1, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1}},
    {maxPooling, 2, 20, 9, 7, 0, {2, 2, 0, 0, 0, 0, 2, 2}, false, 3},
    {maxPooling, 1, 3, 8, 11, 0, {3, 3, 0, 0, 0, 0, 2, 2}},
    {maxPooling, 1, 3, 17, 19, 0, {1, 1, 0, 0, 0, 0, 1, 1}},  // every code on its own
    {maxPooling, 1, 33, 6, 5, 0, {3, 2, 2, 1, 2, 1, 1, 3}},
    {averagePooling, 2, 20, 9, 7, 0, {3, 3, 1, 1, 1, 1, 2, 2}, false, 3},
    {averagePooling, 1, 3, 17, 19, 0, {17, 19, 0, 0, 0, 0, 1, 1}},
    {averagePooling, 1, 5, 6, 5, 0, {1, 2, 0, 1, 0, 1, 2, 3}},  // with windows that are empty
    {averagePooling, 1, 9, 7, 7, 0, {3, 3, 1, 1, 0, 0, 2, 2}},
    {averagePooling, 1, 9, 8, 8, 0, {3, 3, 0, 0, 0, 0, 2, 2}},
    {interpolation, 2, 3, 5, 7, 13, {}, true, 3},
    {interpolation, 1, 17, 9, 12, 4},
    {relu, 2, 5, 9, 113, 0, {}, true, 3},
    {slopes, 2, 19, 7, 5, 0, {}, true, 4},
    {scaling, 2, 19, 7, 5, 0, {}, true, 3},
    {scaling, 1, 3, 33, 45, 0, {}, false},
    {power, 1, 5, 9, 7, 0},
    {sum, 1, 5, 9, 7, 1},
    {sum, 2, 5, 19, 17, 2, {}, true, 3},
    {sum, 1, 3, 9, 7, 8},
    {product, 2, 5, 4, 7, 0, {}, true, 3},
    {concatenation, 2, 5, 4, 3, 8},
    {splitting, 3, 4, 5, 6, 2},
    {padding, 2, 3, 4, 5, 0},
    {shuffling, 2, 6, 3, 4, 3},
    {blocks, 2, 12, 3, 5, 2},
    {blocks, 1, 9, 2, 3, 3},
};

// A row holds its check as well as its shapes, so a new case needs only a new row.
TEST(Layers, giveTheSameCodesOnEveryBackEnd) {
  for (const LayerCase& layer : kLayers) {
    // Counts from 1 and also seeds the random numbers. A failing row can thus be repeated without
    // those before it, but a row put in the middle changes the numbers for all rows behind it.
    const auto row = static_cast<uint32_t>(&layer - kLayers + 1);
    SCOPED_TRACE("row " + std::to_string(row));
    std::mt19937 random(row);
    layer.check(layer, random);
  }
}

using Layer = std::function<Status(ruva_net&, _vtensor_& input, _vtensor_& output)>;

// A layer of one row of codes with three channels.
Codes codesAfter(const char* backEnd, const Codes& codes, const quant_param& from, const quant_param& to,
                 const Layer& run) {
  // Each call has a net of its own, so no state passes from one back end to the next.
  ruva_net net;
  EXPECT_TRUE(net.impl_init(backEnd, 1).ok());
  // The codes are pixels of three channels, so their number has to be a multiple of 3: six codes
  // are two pixels.
  const int width = static_cast<int>(codes.size()) / 3;
  _vtensor_ input(codes.data(), FMT_NHWC, 1, 3, 1, width, from), output;
  // As a host does, sets only the shape and `next_quant`; the layer has to make the codes.
  output.n = 1, output.c = 3, output.h = 1, output.w = width;
  output.next_quant = to;
  // The ASSERT macros return without a value and can't be used in a function that returns one.
  EXPECT_TRUE(run(net, input, output).ok());
  // Asks for the order of the input, whichever format the back end worked in, so that results can
  // be compared code by code.
  const uint8_t* const result = output.u8(FMT_NHWC);
  return Codes(result, result + codes.size());
}

TEST(Layers, roundAsNetworksExpect) {
  const float means[] = {127.5f, 127.5f, 0};
  _vtensor_ mean(means, FMT_NCHW, 1, 1, 1, 3);
  const Layer normalise = [&](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // With an output scale of 1/128 and a zero point of 128, a code becomes code - 127.5 + 128 in
    // the first two channels, a half above itself, and rounds up: 0 gives 1 and 254 gives 255. 255
    // would give 256 and is cut off. The third channel has no mean, so 100 gives 228.
    return ops_data("data", net, input, output, mean, 1 / 128.0f);
  };
  const Layer relu = [](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // In the first case one step is 0.0359875 / 0.018712 = 1.923 output steps. The code 123, one
    // above the zero point, gives 2; 200 gives 78 * 1.923 = 150; 255 would give 256 and is cut
    // off.
    return ops_relu("relu", net, input, output);
  };
  const Layer reluInPlace = [](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // The copy only moves codes, so its output has to carry the input's quantisation. The one that
    // the test wants is put aside meanwhile.
    const quant_param to = std::exchange(output.next_quant, input.quant);
    EXPECT_TRUE(ops_copy("copy", net, input, output).ok());
    // Only now does the output get its final quantisation, which the ReLU reads as `next_quant`
    // while `quant` still describes the copied codes.
    output.next_quant = to;
    return ops_relu("relu", net, output, output);
  };
  const Layer leakyRelu = [](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // Codes below the zero point come four times nearer to it: 0 gives 128 - 128 / 4 = 96, and 127
    // gives 127.75, which rounds to 128.
    return ops_leakyrelu("relu", net, input, output, 0.25f);
  };
  const Layer twice = [](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // Doubling the scale cancels the doubled value, so only the zero point moves: 10 gives 10 -
    // 100 + 99 = 9.
    return ops_esum("sum", net, {&input, &input}, output);
  };
  const Layer square = [](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // With a scale of 0.02 and a zero point of 128, the code 28 stands for -2. Its square 4 is 100
    // steps of 0.04, which gives 228.
    return ops_emul("square", net, {&input, &input}, output);
  };
  // The least and the largest code, and those just below, at and above the zero point of 122 that
  // most ReLU cases use.
  const Codes codes = {0, 121, 122, 123, 200, 255};
  const struct {
    const Layer& layer;
    quant_param from, to;
    Codes codes, expected;
  } kCases[] = {
      // Exact values end up one code higher.
      {normalise,
       {1, 0},
       {1 / 128.0f, 128},
       {0, 1, 0, 127, 254, 100, 255, 200, 255},
       {1, 2, 128, 128, 255, 228, 255, 201, 255}},
      {relu, {0.0359875f, 122}, {0.018712f, 0}, codes, {0, 0, 0, 2, 150, 255}},
      {relu, {0.1f, 122}, {0.2f, 122}, codes, {122, 122, 122, 123, 200, 255}},  // the scale doesn't count
      {reluInPlace, {0.1f, 122}, {0.2f, 122}, codes, {122, 122, 122, 123, 200, 255}},
      {reluInPlace, {0.1f, 0}, {0.2f, 0}, codes, codes},
      {leakyRelu, {0.02f, 128}, {0.02f, 128}, {0, 64, 127, 128, 200, 255}, {96, 112, 128, 128, 200, 255}},
      {twice, {0.02f, 100}, {0.04f, 99}, {10, 11, 255}, {9, 10, 254}},
      {square, {0.02f, 128}, {0.04f, 128}, {28, 100, 178}, {228, 136, 153}},
      // So dark that their sums would leave 32 bits if they were as fine as those of other codes.
      {twice, {0.02f, 255}, {0.04f, 255}, {0, 100, 255}, {0, 100, 255}},
      {square, {0.02f, 255}, {0.2f, 0}, {0, 100, 255}, {130, 48, 0}},
  };
  // One expected row serves all three back ends, so they have to agree to the last code. A failure
  // shows the case's index and the back end.
  for (const auto& row : kCases)
    for (const char* backEnd : {"lowp", "LOWP", "QOPT"})
      EXPECT_EQ(codesAfter(backEnd, row.codes, row.from, row.to, row.layer), row.expected) << &row - kCases << backEnd;

  // Halves end up on one side or the other, by how a back end sums up.
  const float ninety[] = {90, 90, 90};
  _vtensor_ even(ninety, FMT_NCHW, 1, 1, 1, 3);
  const Layer centre = [&](ruva_net& net, _vtensor_& input, _vtensor_& output) {
    // The code 91 stands for (91 - 90) * 0.01, exactly half of the output's step of 0.02, while 90
    // and 92 give whole steps. So only the middle code can tell the back ends apart.
    return ops_data("data", net, input, output, even, 0.01f);
  };
  EXPECT_EQ(codesAfter("lowp", {90, 91, 92}, {1, 0}, {0.02f, 0}, centre), (Codes{0, 0, 1}));
  // Here the half goes up to 1; on the other two it goes down to 0.
  EXPECT_EQ(codesAfter("LOWP", {90, 91, 92}, {1, 0}, {0.02f, 0}, centre), (Codes{0, 1, 1}));
  EXPECT_EQ(codesAfter("QOPT", {90, 91, 92}, {1, 0}, {0.02f, 0}, centre), (Codes{0, 0, 1}));

  // Where no code is negative, only one back end looks at the zero points.
  EXPECT_EQ(codesAfter("LOWP", codes, {0.1f, 0}, {0.2f, 9}, relu), codes);
  // This back end does convert: 200 gives 200 * 0.1 / 0.2 + 9 = 109. Halves go up, as 121 gives
  // 69.5 and so 70.
  EXPECT_EQ(codesAfter("QOPT", codes, {0.1f, 0}, {0.2f, 9}, relu), (Codes{9, 70, 70, 71, 109, 137}));
}

// The input is a plane of 2 by 2, {0, 100} above {50, 250}. Unaligned, size 4 samples at steps of
// 2 / 4: 0, 0.5, 1 and 1.5, the last held at the edge, which is why each row ends with a code
// twice. Aligned, size 3 steps by (2 - 1) / (3 - 1) = 0.5 and ends exactly on the corner. The
// middle is the mean of all four codes, 400 / 4 = 100.
TEST(Layers, stretchToTheCorners) {
  const Codes codes = {0, 100, 50, 250};
  const struct {
    int size;
    bool aligned;
    Codes expected;
  } kCases[] = {
      {4, false, {0, 50, 100, 100, 25, 100, 175, 175, 50, 150, 250, 250, 50, 150, 250, 250}},
      {3, true, {0, 50, 100, 25, 100, 175, 50, 150, 250}},
      {2, true, codes},
      {1, true, {0}},
  };
  for (const auto& row : kCases) {
    ruva_net net;
    ASSERT_TRUE(net.impl_init("QOPT", 1).ok());
    _vtensor_ input(codes.data(), FMT_NCHW, 1, 1, 2, 2, {0.1f, 7}), output;
    // Size 1 has no second corner to align with and takes the first code.
    output.n = output.c = 1, output.h = output.w = row.size;
    output.next_quant = {0.2f, 7};  // equal zero points: the scale doesn't count
    ASSERT_TRUE(ops_interp("interp", net, input, output, row.aligned).ok());
    const uint8_t* const result = output.u8(FMT_NCHW);
    EXPECT_EQ(Codes(result, result + output.count()), row.expected) << row.size;
  }
}

// Pools on one back end and puts the codes back on the other.
Codes unpooled(const Codes& codes, const pool_param& pool, int pooledSize, const char* specs) {
  ruva_net net;
  EXPECT_TRUE(net.impl_init("lowp|LOWP", 1).ok());
  // The specs give each of the two layers its back end by the names "pool" and "unpool" that the
  // calls below use.
  net.parse_ops_spec(specs);
  // Two planes of 3 by 3 codes, with a zero point of 7 that stands out from the codes put back.
  _vtensor_ input(codes.data(), FMT_NCHW, 1, 2, 3, 3, {1, 7}), pooled, index, output;
  pooled.n = output.n = 1, pooled.c = output.c = 2;
  pooled.h = pooled.w = pooledSize, output.h = output.w = 3;
  // Unpooling moves codes without converting them, so all three tensors have to share one
  // quantisation.
  pooled.next_quant = output.next_quant = input.quant;
  EXPECT_TRUE(ops_maxpooling("pool", net, input, pooled, &index, pool).ok());
  EXPECT_TRUE(ops_unpooling("unpool", net, pooled, output, index).ok());
  const uint8_t* const result = output.u8(FMT_NCHW);
  return Codes(result, result + codes.size());
}

TEST(Layers, putPooledCodesBackWhereTheyStood) {
  // The first plane has 5 twice in its first window and the second has nothing but equal codes, so
  // the result also shows which of several maxima the index names.
  const Codes codes = {1, 5, 2,  //
                       5, 3, 9,  //
                       0, 0, 4,  //
                       0, 0, 0,  //
                       0, 0, 0,  //
                       0, 0, 0};
  // Of equal codes the first in reading order wins: the 5 in the top row comes back, the one below
  // it becomes the zero point 7. The windows at the right and bottom reach over the edge and use
  // only the codes inside, so the corner's 4 is a maximum on its own.
  const Codes largest = {7, 5, 7,  //
                         7, 7, 9,  //
                         0, 7, 4,  //
                         0, 7, 0,  //
                         7, 7, 7,  //
                         0, 7, 0};
  // Both directions are tried, so each back end writes the index once and reads it once.
  for (const char* specs : {"pool:4\nunpool:12", "pool:12\nunpool:4"}) {
    EXPECT_EQ(unpooled(codes, {2, 2, 2, 2}, 2, specs), largest);
    // With a pad of 1 around the plane, windows of one pixel make 3 + 2 = 5 rows and columns. The
    // inner nine hold one code each, so the whole input comes back.
    EXPECT_EQ(unpooled(codes, {1, 1, 1, 1, 1, 1}, 5, specs), codes);  // the windows in the padding have no code
  }
}

TEST(Layers, refuseWhatDoesntFit) {
  // Has to exist before the layers run, as the messages are counted at the end.
  const testing::LogCapture log;
  // 24 codes, just enough for the six channels of 2 by 2 pixels that input and output have.
  const Codes codes(6 * 4);
  // One for each of the six channels. The last is 0, which is fine as a scale or bias but not as a
  // divisor.
  const std::vector<float> factors = {1, 1, 1, 1, 1, 0};
  // Has half the height and so 12 elements, fewer than the output's 24.
  _vtensor_ input(codes.data(), FMT_NCHW, 1, 6, 2, 2, {0.1f, 7}),
      smaller(codes.data(), FMT_NCHW, 1, 6, 1, 2, {0.1f, 7});
  _vtensor_ half(codes.data(), FMT_NCHW, 1, 3, 2, 2, {0.1f, 7});
  // `few` lacks a float for the sixth channel. It also stands for an input of the wrong type where
  // a layer wants codes.
  _vtensor_ floats(factors.data(), FMT_NCHW, 1, 1, 1, 6), few(factors.data(), FMT_NCHW, 1, 1, 1, 5), output;
  const std::function<Status(ruva_net&)> layers[] = {
      [&](ruva_net& net) { return ops_esum("", net, TensorList(9, &input), output); },
      [&](ruva_net& net) { return ops_esum("", net, {}, output); },
      [&](ruva_net& net) {
        // The heights 2 and 1 differ, and a sum doesn't stretch dimensions.
        return ops_esum("", net, {&input, &smaller}, output);
      },
      [&](ruva_net& net) { return ops_emul("", net, {&input}, output); },
      [&](ruva_net& net) {
        return ops_emul("", net, {&input, &smaller}, output);
      },
      [&](ruva_net& net) { return ops_mul("", net, {&input}, output); },
      [&](ruva_net& net) {
        // A height of 1 could be stretched, but here both inputs have it and the output has 2.
        return ops_mul("", net, {&smaller, &smaller}, output);
      },
      [&](ruva_net& net) {
        // 3 channels are neither as many as 6 nor the single one that could serve them all.
        return ops_mul("", net, {&input, &half}, output);
      },
      [&](ruva_net& net) { return ops_scale("", net, input, output, few, nullptr); },
      [&](ruva_net& net) { return ops_scale("", net, input, output, floats, &few); },
      [&](ruva_net& net) { return ops_channel_affine("", net, input, output, floats, floats); },  // divides by 0
      [&](ruva_net& net) { return ops_prelu("", net, input, output, few); },
      [&](ruva_net& net) { return ops_leakyrelu("", net, smaller, output, 1); },
      [&](ruva_net& net) { return ops_power("", net, smaller, output, {}); },
      [&](ruva_net& net) { return ops_lut("", net, input, output, input); },
      [&](ruva_net& net) { return ops_avepooling("", net, few, output, {}); },
      [&](ruva_net& net) { return ops_interp("", net, few, output, false); },
      [&](ruva_net& net) {
        // Would need 6 + 6 = 12 channels, and the output has 6.
        return ops_concat("", net, {&input, &input}, output);
      },
      [&](ruva_net& net) { return ops_concat("", net, {&smaller}, output); },
      [&](ruva_net& net) { return ops_split("", net, input, {&output}, 4); },
      [&](ruva_net& net) {
        // Two pieces of 6 channels need 12, and the input has 6.
        return ops_split("", net, input, {&output, &output}, 1);
      },
      [&](ruva_net& net) { return ops_copy("", net, smaller, output); },
      [&](ruva_net& net) { return ops_channel_pad("", net, smaller, output); },
      [&](ruva_net& net) { return ops_pad("", net, input, output, {.h_before = 1}); },
      [&](ruva_net& net) { return ops_pad("", net, input, output, {.h_before = 1, .h_after = -1}); },
      [&](ruva_net& net) { return ops_shufflechannel("", net, input, output, 4); },
      [&](ruva_net& net) { return ops_shufflechannel("", net, input, output, 0); },
      [&](ruva_net& net) { return ops_depth2space("", net, input, output, 0); },
      [&](ruva_net& net) { return ops_space2depth("", net, input, output, 2); },
      [&](ruva_net& net) { return ops_reorg("", net, input, output, 2, true); },
  };
  for (const auto& layer : layers) {
    ruva_net net;
    ASSERT_TRUE(net.impl_init("QOPT", 1).ok());
    // Set anew for each layer, because all share the output and runLayer commits its quantisation
    // even after a failure.
    output.n = 1, output.c = 6, output.h = output.w = 2;
    output.next_quant = {0.2f, 9};
    EXPECT_EQ(layer(net), Cause::kInvalid) << &layer - layers;
  }
  // Nine tensors are one more than a sum takes, and 4 groups don't divide 6 channels: 6 / 4 leaves
  // a group_column of 1.
  for (const char* reason : {"num is too large, 9", "group_column = 1, group_row = 4, chs = 6"})
    EXPECT_EQ(log.count(reason), 1) << reason;
  // The two products that get a single tensor.
  EXPECT_EQ(log.count("input size 1, ErrorCode = 0xf000b003"), 2);
  EXPECT_EQ(log.count("Errorcode = 0xf0005003: Invalid Arg"), 2);  // shuffled channels
  // All the others fail with the general code. The 4 taken off are the two products with one input
  // and the two shuffles, which have codes of their own.
  EXPECT_EQ(log.count("Errorcode = 0xf0000003: Invalid Arg"), static_cast<int>(std::size(layers)) - 4);
}

TEST(Layers, takeMoreThanTheyNeed) {
  ruva_net net;
  ASSERT_TRUE(net.impl_init("QOPT", 1).ok());
  const uint8_t codes[] = {1, 2, 3, 4, 5, 6};
  const float ones[] = {1, 1, 1, 1, 1, 1, 1, 1};
  // Eight floats for six channels: the last two have no channel to go to.
  _vtensor_ input(codes, FMT_NCHW, 1, 6, 1, 1), many(ones, FMT_NCHW, 1, 1, 1, 8), output, part;
  output.n = part.n = output.h = output.w = part.h = part.w = 1;
  output.c = 6, part.c = 2;
  EXPECT_TRUE(ops_scale("", net, input, output, many, &many).ok());
  // 6 * 1 + 1 = 7, with the same tensor as scales and bias.
  EXPECT_EQ(output.u8(FMT_NCHW)[5], 7);
  EXPECT_TRUE(ops_prelu("", net, input, output, many).ok());
  // Positive values don't meet the slopes, so the code stays 6.
  EXPECT_EQ(output.u8(FMT_NCHW)[5], 6);
  EXPECT_TRUE(ops_split("", net, input, {&part, &part}, 1).ok());  // the last two are left
  // Both pieces are the same tensor, so the second, with the codes 3 and 4, has replaced the
  // first.
  EXPECT_EQ(part.u8(FMT_NCHW)[1], 4);
  const testing::LogCapture log;
  // A power other than 1 is known but not computed here, which is told apart from an invalid
  // argument.
  EXPECT_EQ(ops_power("", net, input, output, {.power = 2}), Cause::kUnsupported);
  EXPECT_TRUE(ops_concat("", net, {}, output).ok());
  // Still the code that ops_prelu left: neither the refused power nor the concatenation of nothing
  // wrote to the output.
  EXPECT_EQ(output.u8(FMT_NCHW)[5], 6);
}

TEST(Layers, cutOffSumsThatFitNoCode) {
  // Twelve inputs by two output channels, each weight as large as a code allows: 255 * 0.1 = 25.5.
  const Codes weights(12 * 2, 255);
  ruva_net net;
  ASSERT_TRUE(net.impl_init("lowp", 1).ok());
  _vtensor_ w(weights.data(), FMT_NCHW, 1, 1, 12, 2, {0.1f, 0});
  for (const int images : {1, 2}) {
    // An input code stands for 25.5 in the first case and for -25.5 in the second, so the sums are
    // 12 * 25.5 * 25.5 = 7803 and -7803. The output's scale of 1 and zero point of 128 reach only
    // from -128 to 127, so the codes must stop at 255 and 0 and not wrap around.
    for (const auto& [code, zero, expected] : {std::tuple{255, 0, 255}, {0, 255, 0}}) {
      // Enough for two images of 12 channels; a single image uses the first half.
      const Codes same(24, static_cast<uint8_t>(code));
      _vtensor_ input(same.data(), FMT_NCHW, images, 12, 1, 1, {0.1f, zero}), output;
      output.n = images, output.c = 2, output.h = output.w = 1;
      output.next_quant = {1, 128};
      ASSERT_TRUE(ops_innerproduct("product", net, input, output, w, nullptr).ok());
      // The second output channel of the first image; its weights equal those of the first
      // channel.
      EXPECT_EQ(output.u8(FMT_NCHW)[1], expected) << images;
    }
  }
}

}  // namespace
}  // namespace kelo::testing
