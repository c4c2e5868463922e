/*
 * Runs a layer on each back end in kBackEnds and compares its codes with a reference. codesOn
 * builds a net, prepares it, runs the layer and reads the result in FMT_NCHW. expectCodes wants
 * exact equality with codes that may depend on the back end. expectValues holds the first back
 * end's codes against real values with a tolerance, then passes them to expectCodes as the
 * reference.
 */
#include "ruva/testing/layer_checks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace kelo::testing {
namespace {

constexpr const char* kBackEnds[] = {"lowp", "LOWP", "QOPT"};
constexpr double kPlanError = 0.1;  // of a code: factors have few bits where results are small

Codes codesOn(const char* name, const LayerCase& layer, const SlowBlob& output, const Run& run) {
  ruva_net net;
  EXPECT_TRUE(net.impl_init(name, layer.threads).ok());
  _vtensor_ result;
  result.n = output.n, result.c = output.c, result.h = output.h, result.w = output.w;
  result.next_quant = output.quant;
  const auto forward = [&] { return run(net, *net.backEndOf(""), result); };
  EXPECT_TRUE(net.prepare(forward).ok()) << name;
  EXPECT_TRUE(forward().ok()) << name;
  EXPECT_EQ(result.quant, output.quant) << name;
  const uint8_t* const codes = result.u8(FMT_NCHW);
  return Codes(codes, codes + result.count());
}

}  // namespace

SlowBlob randomBlob(int n, int c, int h, int w, float scale, std::mt19937& random) {
  // The remainder is 0 to 252, so zero points run from 2 to 254.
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

void expectCodes(const LayerCase& layer, const SlowBlob& output, const Run& run,
                 const std::function<Codes(const BackEnd&)>& expected) {
  for (const char* name : kBackEnds) {
    // Serves only to look up the back end for `expected`; codesOn runs the layer on a net of its
    // own with layer.threads.
    ruva_net net;
    ASSERT_TRUE(net.impl_init(name, 1).ok());
    EXPECT_EQ(codesOn(name, layer, output, run), expected(*net.backEndOf(""))) << name;
  }
}

void expectValues(const LayerCase& layer, SlowBlob output, const std::vector<double>& values, std::mt19937& random,
                  const Run& run) {
  double largest = 0;
  for (const double value : values) largest = std::max(largest, std::abs(value));
  // The largest magnitude lies 127 codes from the zero point. With largest 2.54 the scale is 0.02,
  // and at zero point 200 the value 2.54 would be code 327, so clamping to 255 gets tested too.
  output.quant = {static_cast<float>(largest / 127), static_cast<int32_t>(2 + random() % 253)};
  const Codes codes = codesOn(kBackEnds[0], layer, output, run);
  ASSERT_EQ(codes.size(), values.size());
  for (size_t i = 0; i < values.size(); ++i) {
    const double code = std::clamp(values[i] / output.quant.scale + output.quant.zero_point, 0.0, 255.0);
    ASSERT_NEAR(codes[i], code, 0.5 + kPlanError) << i;
  }
  expectCodes(layer, output, run, [&](const BackEnd&) { return codes; });
}

}  // namespace kelo::testing
