// What every back end computes in the same way.
#pragma once

#include "ruva/ops_table.h"

namespace kelo {

Status common_ops_data(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale);
Status common_ops_relu(const OpsContext&, _vtensor_& input, _vtensor_& output);
Status common_ops_softmax(const OpsContext&, _vtensor_& input, _vtensor_& output);
Status common_ops_maxpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                             const pool_param& param);
Status common_ops_unpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& index);

}  // namespace kelo
