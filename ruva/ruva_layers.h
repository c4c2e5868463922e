// The layers that a network is made of. Only tests call those that the eye search can do without. Each returns why it
// failed; then its output isn't to be read.
//
// The host sets the output's shape and `next_quant`. Some layers that only move codes take their input's quantisation
// over; for ops_copy, ops_channel_pad, ops_reorg, ops_avepooling and ops_unpooling the host has to give the input's.
// ops_relu and ops_interp bring codes into the output's quantisation only where its zero point differs from the input's:
// where the scale alone does, codes stay as they are.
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

// Weights are (1, 1, c * h * w of the input, output channels) codes; they meet the input's elements in the order of the
// back end's format: NCHW on "lowp". The bias may be null; it holds a code for each output channel, in the output's
// quantisation.
Status ops_innerproduct(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                        _vtensor_* bias);

// The following ones may work in place, down to the look-up table.
Status ops_relu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output);

// Multiplies negative values by a slope: one float a channel, or one for all.
Status ops_prelu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& slopes);
Status ops_leakyrelu(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, float slope);

// Keeps the order of the codes and so the largest one, which is all that a class needs: the output is the input.
Status ops_softmax(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output);

// output = input * scale + bias, with one float a channel each; the bias may be null.
Status ops_scale(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& scales,
                 _vtensor_* bias);

// output = (input - offset) / divisor, with one float a channel each.
Status ops_channel_affine(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output,
                          _vtensor_& offsets, _vtensor_& divisors);

// output = input * scale + shift
Status ops_power(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, const power_param& param);

// Replaces each code by the one that the table, of 256 codes, has for it.
Status ops_lut(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& table);

// The sum of up to 8 tensors.
Status ops_esum(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output);

// The product of two tensors. In ops_mul a dimension of one element serves all those of the other tensor.
Status ops_emul(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output);
Status ops_mul(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output);

// The index may be null; it receives where in its plane each maximum stood.
Status ops_maxpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                      const pool_param& param);

// Averages codes.
Status ops_avepooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output,
                      const pool_param& param);

// Puts codes back to where the index says that they stood, and the zero point everywhere else.
Status ops_unpooling(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, _vtensor_& index);

// Stretches each plane to the output's size. With aligned corners, those of the input stay corners.
Status ops_interp(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, bool align_corners);

// Puts the channels of several tensors behind each other.
Status ops_concat(std::string_view layer, ruva_net& net, const TensorList& inputs, _vtensor_& output);

// Cuts a tensor into pieces along an axis: 0 for n, 1 for c, 2 for h, 3 for w.
Status ops_split(std::string_view layer, ruva_net& net, _vtensor_& input, const TensorList& outputs, int32_t axis);

// As many elements as the output has, whatever its shape.
Status ops_copy(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output);

// Adds channels of zeros behind the input's.
Status ops_channel_pad(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output);

// Surrounds a tensor with codes of 0, which is not the zero point.
Status ops_pad(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, const pad_param& param);

// Takes one channel of each group after the other.
Status ops_shufflechannel(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t groups);

// Lays groups of channels out as the pixels of square blocks, and back.
Status ops_depth2space(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t block_size);
Status ops_space2depth(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t block_size);

// The same for blocks of `stride` pixels. The input always has the shape of the tensor with more channels, and the
// output the number of channels of the other one.
Status ops_reorg(std::string_view layer, ruva_net& net, _vtensor_& input, _vtensor_& output, int32_t stride,
                 bool spread);

// Finds boxes that may hold an object, and what the feature maps show in them. Inputs are, for each level, a feature
// map, four deltas and two logits (background, object) for each anchor, and last a tensor with the size of the image.
// Outputs are the boxes in pixels and the crops, both floats.
Status ops_proposal(std::string_view layer, ruva_net& net, const TensorList& inputs, const TensorList& outputs,
                    const proposal_param& param);

// Finds objects in such boxes. Inputs are the feature maps, a tensor with the size of the image, the boxes, four deltas
// for each class but the background, and a logit for each class. Outputs are boxes from 0 to 1, probabilities, classes
// without the background, a tensor that only learns their number, and crops, all floats.
Status ops_detection(std::string_view layer, ruva_net& net, const TensorList& inputs, const TensorList& outputs,
                     const detection_param& param);

}  // namespace kelo
