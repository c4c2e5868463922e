/*
 * Tests how a network picks back ends and how its layers answer when something doesn't fit. Most
 * cases share a fixture with a tiny convolution that works as it stands, then spoil one thing: the
 * back end, the memory, the scale or the shape. The expected cause tells the refusals apart.
 * Because the fixture's output is reused within a test, later checks depend on the fields set
 * before them.
 */
#include "ruva/ruva_net.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <vector>

#include "ruva/ruva_layers.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

TEST(Engine, findsTheBackEndOfEachLayer) {
  const testing::LogCapture log;
  ruva_net net;
  // Names have to match as a whole: "ow" is merely part of one, and "lowp2" merely begins with
  // one.
  for (const char* filter : {"", "|", "ow", "lowp2"})
    EXPECT_EQ(net.impl_init(filter, 1), Cause::kUnsupported) << filter;
  EXPECT_EQ(log.count("not support"), 4);

  // Empty pieces are dropped, so "LOWP" comes first and is the default. Zero threads mean no
  // thread pool.
  ASSERT_TRUE(net.impl_init("|LOWP||lowp|", 0).ok());
  // The later line for a wins with 12. The x of b reads as 0, which no back end has; c has a piece
  // too many and gets the default 12; d is trimmed to 4; and 99 for e matches nothing.
  net.parse_ops_spec("\n\ta:4\n\tb:x\n\tc:4:4\n d : 4\n\t:5\na:12\ne:99\n\t");
  const auto specOf = [&](const char* layer) { return net.backEndOf(layer) ? net.backEndOf(layer)->spec : -1; };
  EXPECT_THAT((std::vector{specOf("a"), specOf("b"), specOf("c"), specOf("d"), specOf("e")}),
              ElementsAre(12, -1, 12, 4, -1));
  ASSERT_TRUE(net.impl_init("lowp", 1).ok());
  // The assignments outlive the new filter: a still asks for 12, which is no longer taken, while c
  // follows the new default.
  EXPECT_THAT((std::vector{specOf("a"), specOf("c")}), ElementsAre(-1, 4));
}

// A layer of two outputs over two pixels.
class FailingLayer : public ::testing::Test {
 protected:
  FailingLayer() {
    EXPECT_TRUE(net_.impl_init("lowp|LOWP", 1).ok());
    output_.n = 1, output_.c = 2, output_.h = 1, output_.w = 2;
    output_.next_quant = {1, 7};
  }
  Status convolve(_vtensor_& output) {
    return ops_conv("layer", net_, input_, output, weights_, nullptr, {.group = group_});
  }

  testing::LogCapture log_;
  ruva_net net_;
  std::array<uint8_t, 8> codes_ = {1, 2, 3, 4, 5, 6, 7, 8};
  // Input and weights view the same eight codes, as 4 channels of 2 pixels and as 2 filters of 4
  // channels.
  _vtensor_ input_{codes_.data(), FMT_NCHW, 1, 4, 1, 2, {0.5f, 3}};
  _vtensor_ weights_{codes_.data(), FMT_NCHW, 2, 4, 1, 1, {0.5f, 3}};
  _vtensor_ output_;
  int group_ = 1;
};

TEST_F(FailingLayer, needsABackEnd) {
  // 30 is "QOPT", which the fixture's filter leaves out.
  net_.parse_ops_spec("layer:30");
  EXPECT_EQ(net_.prepare([&] { return convolve(output_); }), Cause::kMissing);
  EXPECT_EQ(log_.count("layer cannot init"), 1);
  net_.parse_ops_spec("layer:12");
  EXPECT_TRUE(net_.prepare([&] { return convolve(output_); }).ok());
  // Preparing already passes next_quant on to the output, though its codes don't exist yet.
  EXPECT_EQ(output_.quant, (quant_param{1, 7}));
  EXPECT_THROW(output_.u8(FMT_NCHW), std::logic_error);  // nothing was computed
  EXPECT_TRUE(convolve(output_).ok());
  EXPECT_NO_THROW(output_.u8(FMT_NCHW));
}

TEST_F(FailingLayer, needsMemory) {
  // Less two headers of 32 bytes, this holds a single block of 32, so the second output fits only
  // after the first is disposed of.
  alignas(32) uint8_t buffer[96];
  ruva_memp pool(buffer, sizeof buffer);
  _vtensor_ first(&pool), second(&pool);
  for (_vtensor_* output : {&first, &second}) output->n = 1, output->c = 2, output->h = 1, output->w = 2;
  EXPECT_TRUE(convolve(first).ok());
  EXPECT_EQ(convolve(second), Cause::kNoMemory);
  first.dispose();
  EXPECT_TRUE(convolve(second).ok());
  _vtensor_ huge;
  // 4 * 2^15 * 2^15 is 2^32 codes, beyond the largest block that mem_alloc gives even from the
  // heap.
  huge.n = 1, huge.c = 4, huge.h = huge.w = 1 << 15;
  EXPECT_EQ(ops_maxpooling("pool", net_, input_, huge, nullptr, {}), Cause::kNoMemory);
}

TEST_F(FailingLayer, needsNoHeapWithAPoolOfItsOwn) {
  alignas(32) static uint8_t buffer[1 << 16];
  const std::array<uint8_t, 16> codes = {};
  for (const char* backEnd : {"LOWP", "QOPT"}) {
    ruva_net net;
    ASSERT_TRUE(net.impl_init(backEnd, 1, buffer, sizeof buffer).ok());
    // Four filters of one channel each, to go with the four groups below.
    _vtensor_ filters(codes.data(), FMT_NCHW, 4, 1, 1, 1, {0.5f, 3}, net.mem_pool());
    _vtensor_ input(codes.data(), FMT_NCHW, 1, 4, 1, 2, {0.5f, 3}, net.mem_pool()), output(net.mem_pool());
    output.n = output.h = 1, output.c = 4, output.w = 2;
    output.next_quant = {1, 7};
    // The layers run in this order on the same output, which is why the last one widens it from 2
    // to 4 itself.
    const std::function<Status()> layers[] = {
        [&] { return ops_conv("", net, input, output, filters, nullptr, {.group = 4}); },
        [&] { return ops_maxpooling("", net, input, output, nullptr, {}); },
        [&] { return ops_avepooling("", net, input, output, {}); },
        [&] { return ops_leakyrelu("", net, input, output, 1); },
        [&] {
          output.w = 4;
          return ops_interp("", net, input, output, false);
        },
    };
    for (const auto& layer : layers) {
      testing::FailingMemory memory;
      ASSERT_TRUE(memory.nextRound());
      // The pointer difference prints the index of the layer that failed.
      EXPECT_TRUE(memory.during(layer).ok()) << &layer - layers;
      EXPECT_FALSE(memory.hasFailed()) << &layer - layers;
    }
  }
  // Even if aligning costs 31 of the 128 bytes, 97 round down to 96, and less the headers 32
  // remain.
  EXPECT_NE(ruva_memp(nullptr, 128).just_alloc(32), nullptr);  // in memory of its own
}

TEST_F(FailingLayer, needsScalesThatGiveCodes) {
  // 0.25 is the product of the input and weight scales, 0.5 * 0.5, so a convolution refuses even a
  // ratio of exactly 1 between that product and the output scale.
  for (const float scale : {0.0f, 0.25f, -1.0f, 1e-30f, std::nanf("")}) {
    output_.next_quant.scale = scale;
    EXPECT_EQ(convolve(output_), Cause::kInvalid) << scale;
  }
  // Relu and pooling get as many channels as the input has, so that the scale is all that's wrong.
  output_.c = 4;
  for (const float scale : {0.0f, 1e-30f, std::nanf("")}) {
    output_.next_quant.scale = scale;
    EXPECT_EQ(ops_relu("relu", net_, input_, output_), Cause::kInvalid) << scale;
    EXPECT_EQ(ops_maxpooling("pool", net_, input_, output_, nullptr, {}), Cause::kInvalid) << scale;
  }
  _vtensor_ product;
  product.n = product.c = product.h = product.w = 1;
  // Eight input codes and one output match the eight weights. Divided by such a scale every sum
  // rounds to 0, which leaves the offset 7 as the code.
  product.next_quant = {1e30f, 7};  // no sum reaches a code
  EXPECT_TRUE(ops_innerproduct("product", net_, input_, product, weights_, nullptr).ok());
  EXPECT_EQ(*product.u8(FMT_NCHW), 7);
  for (const float scale : {-1.0f, std::nanf("")}) {
    product.next_quant.scale = scale;
    EXPECT_EQ(ops_innerproduct("product", net_, input_, product, weights_, nullptr), Cause::kInvalid) << scale;
  }
}

TEST_F(FailingLayer, needsShapesThatFit) {
  // Two groups are neither one nor as many as the four input channels.
  group_ = 2;
  EXPECT_EQ(convolve(output_), Cause::kUnsupported);
  _vtensor_ filters(codes_.data(), FMT_NCHW, 6, 1, 1, 1, {0.5f, 3});  // not as many for each channel
  output_.c = 6;
  EXPECT_EQ(ops_conv("layer", net_, input_, output_, filters, nullptr, {.group = 4}), Cause::kInvalid);
  group_ = 1;
  // A 1x1 filter over two pixels can't give three.
  output_.c = 2, output_.w = 3;
  EXPECT_EQ(convolve(output_), Cause::kInvalid);
  // Eight input codes and two outputs would take sixteen weights, but there are eight. The same
  // output, 2 channels of one pixel, also differs from the input's 4 by 2, which relu and pooling
  // refuse.
  output_.w = 1;
  EXPECT_EQ(ops_innerproduct("product", net_, input_, output_, weights_, nullptr), Cause::kInvalid);
  EXPECT_EQ(ops_relu("relu", net_, input_, output_), Cause::kInvalid);
  EXPECT_EQ(ops_maxpooling("pool", net_, input_, output_, nullptr, {}), Cause::kInvalid);
}

}  // namespace
}  // namespace kelo
