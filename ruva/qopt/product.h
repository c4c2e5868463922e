#pragma once

#include "ruva/ops/code_product.h"
#include "ruva/ops_table.h"

namespace kelo {

// Gives the codes that gemmlowp does, for FMT_NHWC and weights of a channel lying together, in less time.
void qopt_multiply(const OpsContext& context, const CodeProduct& product, const OutputStage& stage);

}  // namespace kelo
