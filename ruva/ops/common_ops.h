// What every back end computes in the same way. ruva_layers.h says what the layers do.
#pragma once

#include "ruva/ops_table.h"

namespace kelo {

// `inDoubles` and `always` are where back ends differ: in how they sum up offsets, and in whether codes are rescaled
// when the input has no negative values.
Status common_ops_data(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale,
                       bool inDoubles);
Status common_ops_relu(const OpsContext& context, _vtensor_& input, _vtensor_& output, bool always);

Status common_ops_softmax(const OpsContext& context, _vtensor_& input, _vtensor_& output);
Status common_ops_prelu(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& slopes);
Status common_ops_leakyrelu(const OpsContext& context, _vtensor_& input, _vtensor_& output, float slope);
// The bias is a pointer where the scales are a reference, so the signature lets a caller come
// without one.
Status common_ops_scale(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& scales,
                        _vtensor_* bias);
Status common_ops_channel_affine(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& offsets,
                                 _vtensor_& divisors);
Status common_ops_power(const OpsContext& context, _vtensor_& input, _vtensor_& output, const power_param& param);
Status common_ops_lut(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& table);

Status common_ops_esum(const OpsContext& context, const TensorList& inputs, _vtensor_& output);
Status common_ops_emul(const OpsContext& context, const TensorList& inputs, _vtensor_& output);
Status common_ops_mul(const OpsContext& context, const TensorList& inputs, _vtensor_& output);

// Here too the index is a pointer and can be left out by a caller, while common_ops_unpooling
// takes its index by reference and so needs one.
Status common_ops_maxpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                             const pool_param& param);
Status common_ops_avepooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, const pool_param& param);
Status common_ops_unpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& index);
Status common_ops_interp(const OpsContext& context, _vtensor_& input, _vtensor_& output, bool align_corners);

Status common_ops_copy(const OpsContext& context, _vtensor_& input, _vtensor_& output);
Status common_ops_channel_pad(const OpsContext& context, _vtensor_& input, _vtensor_& output);
Status common_ops_pad(const OpsContext& context, _vtensor_& input, _vtensor_& output, const pad_param& param);
Status common_ops_concat(const OpsContext& context, const TensorList& inputs, _vtensor_& output);
// The reverse shape of common_ops_concat, with one input and a list of outputs. The axis is an
// argument here, which the concat does not have.
Status common_ops_split(const OpsContext& context, _vtensor_& input, const TensorList& outputs, int32_t axis);
Status common_ops_shufflechannel(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t groups);
Status common_ops_depth2space(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t block_size);
Status common_ops_space2depth(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t block_size);
Status common_ops_reorg(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t stride, bool spread);

// The test of ops_proposal passes three tensors for each level (map, deltas, logits) and then the
// image, so 7 for two levels. Its outputs are the boxes and their crops, in this order.
Status common_ops_proposal(const OpsContext& context, const TensorList& inputs, const TensorList& outputs,
                           const proposal_param& param);
// The test of ops_detection passes the map first, then the image, the proposals, their deltas and
// their logits, so 5 inputs for a feature_count of 1. Its five outputs begin with the boxes,
// scores and classes and end with the crops.
Status common_ops_detection(const OpsContext& context, const TensorList& inputs, const TensorList& outputs,
                            const detection_param& param);

}  // namespace kelo
