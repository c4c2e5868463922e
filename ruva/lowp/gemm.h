// Products of matrices of codes by gemmlowp, which is known to gemm.cpp alone.
#pragma once

#include "ruva/ops/code_product.h"
#include "ruva/ops_table.h"

namespace kelo {

// The weights of a channel lie together. Takes no relu over.
void multiplyChannelMajor(const OpsContext& context, const CodeProduct& product, const OutputStage& stage);

// The weights of all channels for one value lie together.
void multiplyDepthMajor(const CodeProduct& product, tensor_format format, const OffsetScale& scale);

}  // namespace kelo
