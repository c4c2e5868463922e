// Products of matrices of codes by gemmlowp, which is known to gemm.cpp alone.
#pragma once

#include "ruva/ops/code_product.h"
#include "ruva/ops_table.h"

namespace kelo {

// With the weights of a channel lying together. Takes no relu over.
void multiply(const OpsContext& context, const CodeProduct& product, const OutputStage& stage);

// With the weights of all channels for one value lying together.
void multiply(const CodeProduct& product, tensor_format format, const OffsetScale& scale);

}  // namespace kelo
