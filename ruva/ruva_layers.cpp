/*
 * Runs one layer of a network at a time, on the back end that the net gives for the layer's name.
 * Each public function hands runLayer either an entry of that back end's ops table or a function
 * common to the back ends, together with the tensors and the layer's own arguments. runLayer looks
 * the back end up, builds the memory and context for the call, logs a failure and turns the
 * output's `next_quant` into its `quant`, so that the next layer reads the codes rightly. In a run
 * without computing no layer function is called; the layers tell the net's deferred ReLUs what
 * passes instead, and a computing run gives each layer its entry from there through the context.
 * Both kinds of run share that state through the net.
 */
#include "ruva/ruva_layers.h"

#include <string>
#include <utility>

#include "imagelib/base/exception_guard.h"
#include "ruva/lowp/lowp_ops.h"
#include "ruva/ops/common_ops.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

// Reads the function out of the back end's table. For an argument such as &ops_table::conv both
// overloads fit, but this one is more specialised and so wins.
template <class Function>
Function functionOf(const ops_table& ops, Function ops_table::*own) {
  return ops.*own;
}
// Takes the table only so that runLayer can call both overloads alike; a common function is the
// same for each back end.
template <class Function>
Function functionOf(const ops_table&, Function common) {
  return common;
}

// Until this runs, `quant` tells how to read the codes that are there and `next_quant` how to
// write the new ones.
void commitQuant(_vtensor_& output) { output.quant = output.next_quant; }
// The list may hold the same tensor twice, as a second commit changes nothing, but its pointers
// must not be null.
void commitQuant(const TensorList& outputs) {
  for (_vtensor_* output : outputs) commitQuant(*output);
}

// Runs the function for a kind of layer, a common one or the back end's own, unless this is a run without computing.
template <class Function, class Input, class Output, class... Arguments>
Status runLayer(std::string_view layer, ruva_net& net, Function function, Input& input, Output& output,
                Arguments&&... arguments) {
  // Without a back end the function returns before commitQuant, so the output keeps its old
  // `quant`.
  const BackEnd* const backEnd = net.backEndOf(layer);
  if (!backEnd) {
    RUVA_LOG("%s cannot init", std::string(layer).c_str());
    return Cause::kMissing;
  }
  // A run without computing returns this status as it is constructed; ops_conv counts on that
  // being ok.
  Status status;
  if (net.skip_compute()) {
    // This is called for convolutions and ReLUs too. Therefore ops_conv makes its own report after
    // runLayer and ops_relu before it: for a ReLU right behind a convolution, no passOther comes
    // between the two reports.
    net.deferred_relus().passOther();
  } else {
    status = guarded([&] {
      // Lives only for this call. The context holds its address, so a layer function must not keep
      // the context or what it gets from this memory.
      LayerMemory memory(net.mem_pool(), net.memory());
      const OpsContext context = {backEnd->format, net.threads(), &memory, net.deferred_relus().of(layer)};
      return functionOf(*backEnd->ops, function)(context, input, output, std::forward<Arguments>(arguments)...);
    });
  }
  // A failure is logged here once for all layers, with the layer's name and the numeric code, and
  // still goes back to the caller.
  if (!status.ok()) {
    const ruva_status code = ruvaStatusOf(status);
    RUVA_LOG("%s failed, Errorcode = 0x%x: %s", std::string(layer).c_str(), code, ruva_status_text(code));
  }
  // Has to come after the function: in place, input and output are one tensor, whose `quant` must
  // describe the old codes until they are read. It also runs after a failure and in a run without
  // computing, where later layers need the quantisation of their input although no codes exist.
  commitQuant(output);
  return status;
}

}  // namespace

// The function comes from the back end's table, as for ops_conv and ops_relu; the other layers
// share one function among the back ends.
Status ops_data(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& mean,
                float scale) {
  return runLayer(layer, net, &ops_table::data, input, output, mean, scale);
}

Status ops_conv(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                _vtensor_* bias, const conv_param& param) {
  const Status status = runLayer(layer, net, &ops_table::conv, input, output, weights, bias, param);
  if (status.ok() && net.skip_compute()) {
    // The back end can't be null here, since runLayer would have returned kMissing. A null
    // takes_relu means that the back end can't take in a ReLU; otherwise it decides by the tensors
    // and parameters. The convolution is reported either way, with the answer as a flag.
    const auto takesRelu = net.backEndOf(layer)->ops->takes_relu;
    net.deferred_relus().passConvolution(layer, output, takesRelu && takesRelu(input, output, bias, param));
  }
  return status;
}

// Uses the lowp function on each back end; only the format in the context differs.
Status ops_deconv(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                  _vtensor_* bias, const conv_param& param) {
  return runLayer(layer, net, lowp_ops_deconv, input, output, weights, bias, param);
}

Status ops_innerproduct(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                        _vtensor_* bias) {
  return runLayer(layer, net, lowp_ops_innerproduct, input, output, weights, bias);
}

Status ops_relu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output) {
  const BackEnd* const backEnd = net.backEndOf(layer);
  // Only a ReLU in place counts, as a separate output would leave the values before the ReLU to be
  // read by other layers. The report comes before runLayer also because that commits the
  // quantisation: here `quant` is still the one that the convolution left and `next_quant` the one
  // that the ReLU is to give. A missing back end is left to runLayer to report.
  if (net.skip_compute() && &input == &output && backEnd && backEnd->ops->takes_relu)
    net.deferred_relus().passReluInPlace(output);
  return runLayer(layer, net, &ops_table::relu, input, output);
}

Status ops_prelu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& slopes) {
  return runLayer(layer, net, common_ops_prelu, input, output, slopes);
}

Status ops_leakyrelu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, float slope) {
  return runLayer(layer, net, common_ops_leakyrelu, input, output, slope);
}

Status ops_softmax(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output) {
  return runLayer(layer, net, common_ops_softmax, input, output);
}

Status ops_scale(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& scales,
                 _vtensor_* bias) {
  return runLayer(layer, net, common_ops_scale, input, output, scales, bias);
}

Status ops_channel_affine(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output,
                          _vtensor_& offsets, _vtensor_& divisors) {
  return runLayer(layer, net, common_ops_channel_affine, input, output, offsets, divisors);
}

Status ops_power(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, const power_param& param) {
  return runLayer(layer, net, common_ops_power, input, output, param);
}

Status ops_lut(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& table) {
  return runLayer(layer, net, common_ops_lut, input, output, table);
}

Status ops_esum(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output) {
  return runLayer(layer, net, common_ops_esum, inputs, output);
}

Status ops_emul(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output) {
  return runLayer(layer, net, common_ops_emul, inputs, output);
}

Status ops_mul(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output) {
  return runLayer(layer, net, common_ops_mul, inputs, output);
}

// The index travels as a further argument and not as an output, so commitQuant leaves its
// quantisation alone.
Status ops_maxpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                      const pool_param& param) {
  return runLayer(layer, net, common_ops_maxpooling, input, output, index, param);
}

Status ops_avepooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output,
                      const pool_param& param) {
  return runLayer(layer, net, common_ops_avepooling, input, output, param);
}

Status ops_unpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& index) {
  return runLayer(layer, net, common_ops_unpooling, input, output, index);
}

Status ops_interp(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, bool align_corners) {
  return runLayer(layer, net, common_ops_interp, input, output, align_corners);
}

Status ops_concat(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output) {
  return runLayer(layer, net, common_ops_concat, inputs, output);
}

// With a list as output, the overload of commitQuant for lists commits each piece.
Status ops_split(std::string_view layer, ruva_net& net, _vtensor_& input, const TensorList& outputs, int32_t axis) {
  return runLayer(layer, net, common_ops_split, input, outputs, axis);
}

Status ops_copy(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output) {
  return runLayer(layer, net, common_ops_copy, input, output);
}

Status ops_channel_pad(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output) {
  return runLayer(layer, net, common_ops_channel_pad, input, output);
}

Status ops_pad(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, const pad_param& param) {
  return runLayer(layer, net, common_ops_pad, input, output, param);
}

Status ops_shufflechannel(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t groups) {
  return runLayer(layer, net, common_ops_shufflechannel, input, output, groups);
}

Status ops_depth2space(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t block_size) {
  return runLayer(layer, net, common_ops_depth2space, input, output, block_size);
}

Status ops_space2depth(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t block_size) {
  return runLayer(layer, net, common_ops_space2depth, input, output, block_size);
}

Status ops_reorg(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t stride,
                 bool spread) {
  return runLayer(layer, net, common_ops_reorg, input, output, stride, spread);
}

Status ops_proposal(std::string_view layer, ruva_net& net, const TensorList& inputs, const TensorList& outputs,
                    const proposal_param& param) {
  return runLayer(layer, net, common_ops_proposal, inputs, outputs, param);
}

Status ops_detection(std::string_view layer, ruva_net& net, const TensorList& inputs, const TensorList& outputs,
                     const detection_param& param) {
  return runLayer(layer, net, common_ops_detection, inputs, outputs, param);
}

}  // namespace kelo
