// The back end that computes products of matrices with gemmlowp. It works in either order of a tensor's elements.
#pragma once

#include "ruva/ops_table.h"

namespace kelo {

extern const ops_table lowp_ops;

Status lowp_ops_conv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                     _vtensor_* bias, const conv_param& param);
Status lowp_ops_deconv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                       _vtensor_* bias, const conv_param& param);
Status lowp_ops_innerproduct(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                             _vtensor_* bias);

}  // namespace kelo
