// What layers are told beside their tensors.
#pragma once

#include <cstdint>
#include <vector>

#include "ruva/vtensor.h"

namespace kelo {

using TensorList = std::vector<_vtensor_*>;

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

// How many elements are added around a tensor.
struct pad_param {
  int32_t n_before = 0, c_before = 0, h_before = 0, w_before = 0;
  int32_t n_after = 0, c_after = 0, h_after = 0, w_after = 0;
};

struct power_param {
  float scale = 1, shift = 0;
  float power = 1;  // no other is supported
};

// Boxes are four floats: y1, x1, y2, x2. Deltas, which move and stretch a box, are too: dy, dx, dh, dw.

struct proposal_param {
  int32_t level_count = 1;
  float min_size = 0;  // of a box, in pixels of the image
  int32_t max_proposals = 0;
  float nms_threshold = 0;  // boxes that share more than this part of their area are one
  int32_t crop_height = 1, crop_width = 1;
  int32_t canonical_level = 2;  // 2 more than the feature map for a box of 224 x 224 pixels
  // How far anchors may reach over the image's edges. The first two are coordinates.
  float anchor_clip_top = 0, anchor_clip_left = 0, anchor_clip_bottom = 0, anchor_clip_right = 0;
  const int32_t* level_strides = nullptr;         // pixels between the places of a level
  const int32_t* anchors_per_location = nullptr;  // for each level
  _vtensor_* anchor_templates = nullptr;          // boxes relative to their place, for one level after the other
};

struct detection_param {
  int32_t feature_count = 0;
  int32_t min_size = 0;
  float nms_threshold = 0;
  int32_t max_per_class = 0;
  int32_t top_k = -1;  // of all classes; negative for no limit
  int32_t crop_height = 1, crop_width = 1;
  int32_t canonical_level = 2;
};

}  // namespace kelo
