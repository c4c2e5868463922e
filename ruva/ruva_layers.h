// The layers that a network is made of. Each returns why it failed; then its output isn't to be read.
#pragma once

#include <string_view>

#include "ruva/ruva_net.h"

namespace kelo {

// output = (input - mean of the channel) * scale; the mean holds one float a channel.
Status ops_data(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& mean,
                float scale);

// Weights are (output channels, input channels, kernel height, kernel width) codes. The bias may be null; it holds an
// int32_t for each output channel, in units of the input's scale times that of the weights.
Status ops_conv(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                _vtensor_* bias, const conv_param& param);

// A transposed convolution. Weights are (input channels, output channels of a group, kernel height, kernel width)
// codes. The bias may be null; it holds a code for each output channel, in the output's quantisation.
Status ops_deconv(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                  _vtensor_* bias, const conv_param& param);

// May work in place.
Status ops_relu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output);

// The index may be null; it receives where in its plane each maximum stood.
Status ops_maxpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                      const pool_param& param);

// Puts codes back to where the index says that they stood, and the zero point everywhere else.
Status ops_unpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& index);

// Keeps the order of the codes and so the largest one, which is all that a class needs: the output is the input.
Status ops_softmax(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output);

// Weights are (1, 1, c * h * w of the input, output channels) codes; they meet the input's elements in the order of the
// back end's format: NCHW on "lowp". The bias may be null; it holds a code for each output channel, in the output's
// quantisation.
Status ops_innerproduct(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                        _vtensor_* bias);

}  // namespace kelo
