/*
 * Checks when a convolution takes over the relu behind it, and what that does to the codes. Both
 * tests drive one small quantized network: prepare() first walks through the steps to find the
 * pair, and a later convolve() shows by the quantization of its output whether it has cut the
 * values itself. Without prepare() the relu does its own work, on codes that have already been
 * clipped to 255.
 */
#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <numeric>

#include "ruva/ruva_layers.h"

namespace kelo {
namespace {

_vtensor_ shape(int n, int c, int h, int w) {
  _vtensor_ tensor;
  tensor.n = n, tensor.c = c, tensor.h = h, tensor.w = w;
  return tensor;
}

// A convolution that halves its codes and adds 100, and a relu in place that halves them again.
class Network {
 public:
  Network() {
    EXPECT_TRUE(net.impl_init("QOPT|LOWP", 2).ok());
    std::iota(codes_.begin(), codes_.end(), uint8_t{0});
    values = shape(1, 4, 1, 256);
  }

  Status convolve(const char* layer = "convolution") {
    // Set anew each time, since a relu in place leaves its own cut in the same tensor.
    values.next_quant = kConvolved;
    return ops_conv(layer, net, input_, values, weights_, &bias_, {});
  }
  Status relu(_vtensor_& input, _vtensor_& output) {
    output.next_quant = cut;
    return ops_relu("relu", net, input, output);
  }
  Status pool() { return ops_maxpooling("pool", net, values, other, nullptr, {}); }

  static constexpr quant_param kConvolved = {1, 100};
  quant_param cut = {2, 0};
  ruva_net net;
  _vtensor_ values, other = shape(1, 4, 1, 256);

 private:
  std::array<uint8_t, 256> codes_;
  std::array<uint8_t, 4> ones_ = {1, 1, 1, 1};
  // In units of 0.5, input scale times weight scale, so 200 adds 100. Code 255 of channel 0
  // becomes 127.5 + 100 = 227.5.
  std::array<int32_t, 4> added_ = {200, -200, 0, 0};  // halves
  _vtensor_ input_{codes_.data(), FMT_NHWC, 1, 1, 1, 256, {0.5f, 0}};
  _vtensor_ weights_{ones_.data(), FMT_NHWC, 4, 1, 1, 1, {1, 0}};
  _vtensor_ bias_{added_.data(), FMT_NCHW, 1, 1, 1, 4};
};

TEST(ReluFusion, seesCodesAbove255) {
  // The largest value with the cut {2, 0}: fused, 227.5 / 2 rounds to 114. Alone, 227.5 + 100 is
  // first clipped to code 255, which stands for 155, and 155 / 2 rounds to 78.
  const struct {
    quant_param cut;
    int fused, alone;  // codes of the largest value
    int smallest, small;
  } kCases[] = {
      {{2, 0}, 114, 78, 50, 14},
      {{2, 30}, 144, 108, 80, 44},
      {{2, 100}, 255, 255, 200, 128},  // equal zero points: the scale doesn't count
  };
  for (const auto& row : kCases) {
    for (const bool prepared : {false, true}) {
      Network network;
      network.cut = row.cut;
      const auto relu = [&] { return network.relu(network.values, network.values); };
      if (prepared) {
        ASSERT_TRUE(network.net.prepare([&] { return network.convolve().ok() ? relu() : Cause::kFailed; }).ok());
      }
      ASSERT_TRUE(network.convolve().ok());
      // When prepared, no relu has run before the first round of checks, so the cut must come from
      // the convolution.
      if (!prepared) {
        ASSERT_TRUE(relu().ok());
      }
      for (int times = 0; times < 2; ++times) {  // a relu after that changes nothing
        EXPECT_EQ(network.values.quant, row.cut);
        const uint8_t* const codes = network.values.u8(FMT_NCHW);
        EXPECT_EQ(codes[255], prepared ? row.fused : row.alone);
        EXPECT_EQ(codes[0], row.smallest);
        EXPECT_EQ(codes[256 + 255], row.small);
        // Channel 1 starts at 256. Its code 100 gives 50 - 100 = -50, which is cut to 0, the zero
        // point.
        EXPECT_EQ(codes[256 + 100], row.cut.zero_point);  // of a negative value
        ASSERT_TRUE(relu().ok());
      }
    }
  }
}

TEST(ReluFusion, needsAReluRightBehindTheConvolution) {
  using Step = std::function<Status(Network&)>;
  const Step convolve = [](Network& network) { return network.convolve(); };
  const Step relu = [](Network& network) { return network.relu(network.values, network.values); };
  const Step reluElsewhere = [](Network& network) { return network.relu(network.values, network.other); };
  const Step otherRelu = [](Network& network) { return network.relu(network.other, network.other); };
  const Step pool = [](Network& network) { return network.pool(); };
  // A pool ahead of the relu has to see uncut values, so it prevents the fusion; one behind it
  // does no harm.
  const struct {
    std::vector<Step> steps;
    const char* specs;
    bool fused;
  } kCases[] = {
      {{convolve, relu}, "", true},
      {{convolve, relu, pool}, "", true},
      {{convolve, pool, relu}, "", false},
      {{convolve, reluElsewhere}, "", false},
      {{convolve, otherRelu}, "", false},
      {{convolve, relu, convolve, relu}, "", false},  // nobody knows which of the two is meant
      {{convolve, relu}, "relu:12", false},
      {{convolve, relu}, "convolution:12", false},
  };
  for (const auto& row : kCases) {
    Network network;
    network.net.parse_ops_spec(row.specs);
    ASSERT_TRUE(network.net
                    .prepare([&] {
                      Status status;
                      for (const Step& step : row.steps)
                        if (status.ok()) status = step(network);
                      return status;
                    })
                    .ok());
    // No relu follows here, so the output has the relu's quantization only if the convolution took
    // it over.
    ASSERT_TRUE(network.convolve().ok());
    EXPECT_EQ(network.values.quant, row.fused ? network.cut : Network::kConvolved) << &row - kCases;
  }
}

}  // namespace
}  // namespace kelo
