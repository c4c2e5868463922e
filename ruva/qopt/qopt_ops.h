// The back end whose convolutions are faster and take over the relu behind them. It works in FMT_NHWC only.
#pragma once

#include "ruva/ops_table.h"

namespace kelo {

extern const ops_table qopt_ops;

Status qopt_ops_conv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                     _vtensor_* bias, const conv_param& param);
bool qopt_takes_relu(const _vtensor_& input, const _vtensor_& output, const _vtensor_* bias, const conv_param& param);

}  // namespace kelo
