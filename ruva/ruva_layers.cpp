#include "ruva/ruva_layers.h"

#include <string>
#include <utility>

#include "imagelib/base/exception_guard.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

// Runs the back end's function for a kind of layer, unless this is a run without computing.
template <class Function, class... Arguments>
Status runLayer(std::string_view layer, const ruva_net& net, Function ops_table::*kind, _vtensor_& input,
                _vtensor_& output, Arguments&&... arguments) {
  const BackEnd* const backEnd = net.backEndOf(layer);
  if (!backEnd || !(backEnd->ops->*kind)) {
    RUVA_LOG("%s cannot init", std::string(layer).c_str());
    return Cause::kMissing;
  }
  Status status;
  if (!net.skip_compute()) {
    status = guarded([&] {
      const OpsContext context = {backEnd->format, net.threads()};
      return (backEnd->ops->*kind)(context, input, output, std::forward<Arguments>(arguments)...);
    });
  }
  if (!status.ok()) RUVA_LOG("%s failed, Errorcode = 0x%x", std::string(layer).c_str(), ruvaStatusOf(status));
  output.quant = output.next_quant;
  return status;
}

}  // namespace

Status ops_data(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& mean,
                float scale) {
  return runLayer(layer, net, &ops_table::data, input, output, mean, scale);
}

Status ops_conv(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                _vtensor_* bias, const conv_param& param) {
  return runLayer(layer, net, &ops_table::conv, input, output, weights, bias, param);
}

Status ops_deconv(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                  _vtensor_* bias, const conv_param& param) {
  return runLayer(layer, net, &ops_table::deconv, input, output, weights, bias, param);
}

Status ops_relu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output) {
  return runLayer(layer, net, &ops_table::relu, input, output);
}

Status ops_maxpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                      const pool_param& param) {
  return runLayer(layer, net, &ops_table::maxpooling, input, output, index, param);
}

Status ops_unpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& index) {
  return runLayer(layer, net, &ops_table::unpooling, input, output, index);
}

Status ops_softmax(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output) {
  return runLayer(layer, net, &ops_table::softmax, input, output);
}

Status ops_innerproduct(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                        _vtensor_* bias) {
  return runLayer(layer, net, &ops_table::innerproduct, input, output, weights, bias);
}

}  // namespace kelo
