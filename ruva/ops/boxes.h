// Boxes that a network finds, and what lies in them.
#pragma once

#include <span>
#include <vector>

#include "imagelib/base/status.h"
#include "ruva/layer_params.h"

namespace kelo {

struct Box {
  float y1, x1, y2, x2;
};

// Moves and stretches a box by four deltas and cuts it off at the image. Returns whether each side has `min_size`.
bool decodeBox(const Box& reference, const float* deltas, const _vtensor_& image, float min_size, Box& box);

// The indices of up to `max_keep` boxes, the most probable first, without those that overlap a more probable one by
// more than the threshold, as a part of what the two cover.
std::vector<int> non_max_suppression(const std::vector<Box>& boxes, const std::vector<float>& scores, int max_keep,
                                     float threshold);

void softmax(std::span<const float> values, float* probabilities);

struct roi_align_param {
  int32_t image_width, image_height, crop_height, crop_width, canonical_level;
};

// For each box, which has coordinates from 0 to 1, what one of the maps has there. The first map serves the smallest
// boxes, and each further one those of twice the side. 0 outside of the map.
Status roi_align(const TensorList& maps, const std::vector<Box>& boxes, const roi_align_param& param,
                 _vtensor_& output);

}  // namespace kelo
