// What a back end does for each kind of layer.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "ruva/vtensor.h"

namespace kelo {

struct conv_param {
  int32_t kernel_h = 1, kernel_w = 1;
  int32_t pad_top = 0, pad_left = 0, pad_bottom = 0, pad_right = 0;
  int32_t stride_h = 1, stride_w = 1;
  int32_t dilation_h = 1, dilation_w = 1;
  int32_t group = 1;  // 1, or the number of input channels: then each has filters of its own
};

struct pool_param {
  int32_t kernel_h = 1, kernel_w = 1;
  int32_t stride_h = 1, stride_w = 1;
  int32_t pad_top = 0, pad_left = 0, pad_bottom = 0, pad_right = 0;
};

// How a back end computes: in which order of the elements, and on which threads.
struct OpsContext {
  tensor_format format;
  Threads threads;
};

// One function for each kind of layer, null where a back end has none. They read codes in the input's `quant` and write
// the output, whose shape is set, as codes in its `next_quant`. No memory left is a std::bad_alloc.
struct ops_table {
  Status (*data)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale);
  Status (*conv)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& weights, _vtensor_* bias,
                 const conv_param&);
  Status (*relu)(const OpsContext&, _vtensor_& input, _vtensor_& output);
  Status (*maxpooling)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_* index, const pool_param&);
  Status (*softmax)(const OpsContext&, _vtensor_& input, _vtensor_& output);
  Status (*deconv)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& weights, _vtensor_* bias,
                   const conv_param&);
  Status (*unpooling)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& index);
  Status (*innerproduct)(const OpsContext&, _vtensor_& input, _vtensor_& output, _vtensor_& weights, _vtensor_* bias);
};

struct BackEnd {
  const char* name;
  int32_t spec;  // how the texts that assign layers call it
  tensor_format format;
  const ops_table* ops;
};

}  // namespace kelo
