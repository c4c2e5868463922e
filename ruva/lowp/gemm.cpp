/*
 * Wraps gemmlowp's matrix product for two layouts of the weights. Each entry point builds a
 * pipeline that turns 32-bit sums into codes, multiplyAs picks the storage order of values and
 * result from the tensor format, and multiplyMaps runs the product.
 */
#include "ruva/lowp/gemm.h"

#define GEMMLOWP_ENABLE_AVX2  // where the compiler may use it; the codes are the same
#include <gemmlowp/public/gemmlowp.h>

#include <tuple>

namespace kelo {
namespace {

using gemmlowp::MapOrder;

// Multiplies channels x depth weights by depth x pixels values. gemmlowp adds its offsets to the
// codes, so the zero points go in negated.
template <MapOrder kWeights, MapOrder kValues, class Pipeline>
void multiplyMaps(const CodeProduct& product, const Pipeline& pipeline) {
  const gemmlowp::MatrixMap<const uint8_t, kWeights> weights(product.weights, product.channels, product.depth);
  const gemmlowp::MatrixMap<const uint8_t, kValues> values(product.values, product.depth, product.pixels,
                                                           product.valueStride);
  gemmlowp::MatrixMap<uint8_t, kValues> result(product.result, product.channels, product.pixels, product.resultStride);
  gemmlowp::GemmContext context;
  // Callers such as lowp_ops_deconv already spread their products over threads.
  context.set_max_num_threads(1);
  gemmlowp::GemmWithOutputPipeline<uint8_t, uint8_t, gemmlowp::DefaultL8R8BitDepthParams>(
      &context, weights, values, &result, -product.weightZero, -product.valueZero, pipeline);
}

template <MapOrder kWeights, class Pipeline>
void multiplyAs(tensor_format format, const CodeProduct& product, const Pipeline& pipeline) {
  if (format == FMT_NHWC)
    multiplyMaps<kWeights, MapOrder::ColMajor>(product, pipeline);
  else
    multiplyMaps<kWeights, MapOrder::RowMajor>(product, pipeline);
}

}  // namespace

void multiplyChannelMajor(const OpsContext& context, const CodeProduct& product, const OutputStage& stage) {
  using Biases = gemmlowp::VectorMap<const int32_t, gemmlowp::VectorShape::Col>;
  // The stages run in this order: the bias joins the raw sum before scaling, and the clamp works
  // on finished codes.
  const auto pipeline = std::make_tuple(
      gemmlowp::OutputStageBiasAddition<Biases>{Biases(stage.bias.data(), product.channels)},
      gemmlowp::OutputStageQuantizeDownInt32ByFixedPoint{stage.scale.multiplier, stage.scale.shift, stage.zero_point},
      gemmlowp::OutputStageClamp{0, 255}, gemmlowp::OutputStageSaturatingCastToUint8());
  multiplyAs<MapOrder::RowMajor>(context.format, product, pipeline);
}

void multiplyDepthMajor(const CodeProduct& product, tensor_format format, const OffsetScale& scale) {
  // Here the clamp comes first and limits the raw sum, before the offset is added and the result
  // multiplied and shifted down.
  const auto pipeline =
      std::make_tuple(gemmlowp::OutputStageClamp{scale.lowest, scale.highest},
                      gemmlowp::OutputStageQuantizeDownInt32ToUint8Scale{scale.offset, scale.multiplier, scale.shift},
                      gemmlowp::OutputStageSaturatingCastToUint8());
  multiplyAs<MapOrder::ColMajor>(format, product, pipeline);
}

}  // namespace kelo
