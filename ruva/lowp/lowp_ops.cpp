#include "ruva/lowp/lowp_ops.h"

#include "ruva/ops/common_ops.h"

namespace kelo {

const ops_table lowp_ops = {
    .data = common_ops_data,
    .conv = lowp_ops_conv,
    .relu = common_ops_relu,
    .maxpooling = common_ops_maxpooling,
    .softmax = common_ops_softmax,
    .deconv = lowp_ops_deconv,
    .unpooling = common_ops_unpooling,
    .innerproduct = lowp_ops_innerproduct,
};

}  // namespace kelo
