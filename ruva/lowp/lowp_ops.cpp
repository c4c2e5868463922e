/*
 * Fills the table of the gemmlowp back end: data and relu adapt the common versions to this back
 * end, conv is its own, and takes_relu stays null.
 */
#include "ruva/lowp/lowp_ops.h"

#include "ruva/ops/common_ops.h"

namespace kelo {

const ops_table lowp_ops = {
    .data =
        [](const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale) {
          return common_ops_data(context, input, output, mean, scale, context.format == FMT_NHWC);
        },
    .conv = lowp_ops_conv,
    .relu = [](const OpsContext& context, _vtensor_& input,
               _vtensor_& output) { return common_ops_relu(context, input, output, false); },
    .takes_relu = nullptr,
};

}  // namespace kelo
