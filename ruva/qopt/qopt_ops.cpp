/*
 * Fills the back end's table with its own convolution and relu decision, and with shared data and
 * relu layers whose last argument is fixed here.
 */
#include "ruva/qopt/qopt_ops.h"

#include "ruva/ops/common_ops.h"

namespace kelo {

const ops_table qopt_ops = {
    .data = [](const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& mean,
               float scale) { return common_ops_data(context, input, output, mean, scale, false); },
    .conv = qopt_ops_conv,
    .relu = [](const OpsContext& context, _vtensor_& input,
               _vtensor_& output) { return common_ops_relu(context, input, output, true); },
    .takes_relu = qopt_takes_relu,
};

}  // namespace kelo
