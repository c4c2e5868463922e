// What a back end does in a way of its own. The other layers are the same on all of them: see ops/common_ops.h.
#pragma once

#include <cstdint>
#include <memory_resource>

#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "ruva/layer_params.h"

namespace kelo {

// How a layer is to be computed.
struct OpsContext {
  tensor_format format;  // the order of the elements
  Threads threads;
  std::pmr::memory_resource* memory;  // for what a layer needs only while it runs
  const quant_param* relu = nullptr;  // what a relu that a convolution takes over gives; null when there is none
};

// Layers read codes in the input's `quant` and write the output, whose shape is set, as codes in its `next_quant`. No
// memory left is a std::bad_alloc.
struct ops_table {
  Status (*data)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale);
  Status (*conv)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& weights, _vtensor_* bias,
                 const conv_param&);
  Status (*relu)(const OpsContext&, _vtensor_& input, _vtensor_& output);
  // Whether a convolution can take over the relu behind it; null when none can.
  bool (*takes_relu)(const _vtensor_& input, const _vtensor_& output, const _vtensor_* bias, const conv_param&);
};

struct BackEnd {
  const char* name;
  int32_t spec;  // how the texts that assign layers call it
  tensor_format format;
  const ops_table* ops;
};

}  // namespace kelo
