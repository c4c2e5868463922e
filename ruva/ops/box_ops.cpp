// Layers that turn what a network says about places of an image into boxes.
#include <algorithm>
#include <numeric>

#include "ruva/ops/boxes.h"
#include "ruva/ops/common_ops.h"

namespace kelo {
namespace {

// The two lists run in parallel: an index from non_max_suppression is used for both, so they may
// only grow together, through `add`.
struct ScoredBoxes {
  std::vector<Box> boxes;
  std::vector<float> scores;

  void add(const Box& box, float score) {
    boxes.push_back(box);
    scores.push_back(score);
  }
};

// As parts of the image.
std::vector<Box> normalised(const std::vector<Box>& boxes, const _vtensor_& image) {
  // In an image 600 high and 800 wide, y1 = 150 and x1 = 200 both become 0.25.
  const auto height = static_cast<float>(image.h), width = static_cast<float>(image.w);
  std::vector<Box> parts;
  for (const Box& box : boxes) parts.push_back({box.y1 / height, box.x1 / width, box.y2 / height, box.x2 / width});
  return parts;
}

// Gives the tensor an element for each value.
template <class T>
void write(const std::vector<T>& values, _vtensor_& output) {
  // T must consist of floats alone: a Box gives 4 channels and a float 1. The shape is set before
  // new_f32 is asked for the memory, and no values give n = 0.
  output.n = static_cast<int>(values.size()), output.c = sizeof(T) / sizeof(float), output.h = output.w = 1;
  std::copy_n(values.data(), values.size(), reinterpret_cast<T*>(output.new_f32(FMT_NHWC)));
}

// A network's answers for one size of boxes: at each place, a box for each of the anchors.
struct Level {
  _vtensor_ &deltas, &logits;  // four deltas and two logits an anchor
  int stride, anchors;
  const Box* templates;

  // Makes sure that `find` can walk both tensors in step, with four deltas and two logits for each
  // anchor at the same places.
  bool fits() const {
    return anchors >= 0 && deltas.n > 0 && logits.n > 0 && deltas.c == 4 * anchors && logits.c == 2 * anchors &&
           deltas.h == logits.h && deltas.w == logits.w;
  }

  void find(const _vtensor_& image, const proposal_param& param, ScoredBoxes& found) const {
    // In NHWC the numbers of one place lie together, so both pointers can simply advance through
    // places and, within them, anchors.
    const float* delta = deltas.f32(FMT_NHWC);
    const float* logit = logits.f32(FMT_NHWC);
    const float bottom = param.anchor_clip_bottom + static_cast<float>(image.h);
    const float right = param.anchor_clip_right + static_cast<float>(image.w);
    for (int place = 0; place < deltas.h * deltas.w; ++place) {
      // Moves the templates to their place in the image: place 7 in a map 5 wide with a stride of
      // 16 is y = 16, x = 32.
      const auto y = static_cast<float>(int64_t{place / deltas.w} * stride);
      const auto x = static_cast<float>(int64_t{place % deltas.w} * stride);
      for (int i = 0; i < anchors; ++i, delta += 4, logit += 2) {
        const Box anchor = {std::max(templates[i].y1 + y, param.anchor_clip_top),
                            std::max(templates[i].x1 + x, param.anchor_clip_left),
                            std::min(templates[i].y2 + y, bottom), std::min(templates[i].x2 + x, right)};
        Box box;
        // A box that decodeBox turns down is left out, while the loop header still moves the
        // pointers past its numbers.
        if (!decodeBox(anchor, delta, image, param.min_size, box)) continue;
        float probabilities[2];  // of the background and of an object
        softmax({logit, 2}, probabilities);
        found.add(box, probabilities[1]);
      }
    }
  }
};

}  // namespace

Status common_ops_proposal(const OpsContext&, const TensorList& inputs, const TensorList& outputs,
                           const proposal_param& param) {
  const int levels = param.level_count;
  // A negative level count is taken as 0 here, because as a size_t it would become huge; the next
  // line then refuses it. Each level has three inputs, and the image follows them.
  const size_t tensorsOfLevels = 3 * static_cast<size_t>(std::max(levels, 0));
  if (levels < 1 || inputs.size() <= tensorsOfLevels || outputs.size() < 2) return Cause::kInvalid;
  const _vtensor_& image = *inputs[tensorsOfLevels];
  const int32_t* const anchors = param.anchors_per_location;
  const int64_t templates = std::accumulate(anchors, anchors + levels, int64_t{0});
  if (param.anchor_templates->count() < 4 * templates) return Cause::kInvalid;
  // The templates of all levels lie one after another. The pointer starts at their end and steps
  // back by a level's anchors before use: with 3 and 3 anchors, level 1 gets templates 3 to 5 and
  // level 0 gets 0 to 2.
  const auto* next = reinterpret_cast<const Box*>(param.anchor_templates->f32(FMT_NCHW)) + templates;

  // From the last level to the first, whose map shows only in crops when there is no other.
  ScoredBoxes found;
  TensorList maps;
  for (int i = levels - 1; i >= 0; --i) {
    _vtensor_* const* const tensors = inputs.data() + 3 * i;
    next -= anchors[i];
    const Level level = {*tensors[1], *tensors[2], param.level_strides[i], anchors[i], next};
    if (!level.fits()) return Cause::kInvalid;
    level.find(image, param, found);
    if (i > 0 || levels == 1) maps.push_back(tensors[0]);
  }
  std::vector<Box> proposals;
  for (const int index : non_max_suppression(found.boxes, found.scores, param.max_proposals, param.nms_threshold))
    proposals.push_back(found.boxes[static_cast<size_t>(index)]);
  // The boxes are written in pixels of the image, while roi_align below gets them as parts of it.
  write(proposals, *outputs[0]);
  return roi_align(maps, normalised(proposals, image),
                   {image.w, image.h, param.crop_height, param.crop_width, param.canonical_level}, *outputs[1]);
}

Status common_ops_detection(const OpsContext&, const TensorList& inputs, const TensorList& outputs,
                            const detection_param& param) {
  // The feature maps come first, followed by the image, proposals, deltas and logits.
  if (param.feature_count < 0 || inputs.size() < static_cast<size_t>(param.feature_count) + 4 || outputs.size() < 5)
    return Cause::kInvalid;
  _vtensor_* const* const tensors = inputs.data() + param.feature_count;
  const _vtensor_& image = *tensors[0];
  _vtensor_ &proposals = *tensors[1], &deltas = *tensors[2], &logits = *tensors[3];
  // The background has logits but no deltas. With 3 classes, a proposal has 3 logits and 2 * 4 = 8
  // deltas.
  const int64_t count = proposals.n, classes = logits.c, objects = classes - 1;  // the first one is the background
  if (classes < 1 || proposals.count() != 4 * count || deltas.count() != 4 * objects * count ||
      logits.count() != classes * count)
    return Cause::kInvalid;

  const auto* const references = reinterpret_cast<const Box*>(proposals.f32(FMT_NHWC));
  const float* const logit = logits.f32(FMT_NHWC);
  std::vector<float> probabilities(static_cast<size_t>(logits.count()));
  for (int64_t i = 0; i < count; ++i)
    softmax({logit + i * classes, static_cast<size_t>(classes)}, probabilities.data() + i * classes);

  ScoredBoxes kept;
  std::vector<float> keptClasses;
  for (int64_t object = 0; object < objects; ++object) {
    ScoredBoxes found;
    for (int64_t i = 0; i < count; ++i) {
      Box box;
      // With 3 classes, proposal 2 and object 1 read their deltas from 4 * (2 * 2 + 1) = 20 and
      // their probability from 2 * 3 + 1 + 1 = 8, where the extra 1 steps over the background.
      const float* const delta = deltas.f32(FMT_NHWC) + 4 * (i * objects + object);
      if (decodeBox(references[i], delta, image, static_cast<float>(param.min_size), box))
        found.add(box, probabilities[static_cast<size_t>(i * classes + object + 1)]);
    }
    // Each class is suppressed by itself, so boxes of different classes may overlap.
    for (const int index : non_max_suppression(found.boxes, found.scores, param.max_per_class, param.nms_threshold)) {
      kept.add(found.boxes[static_cast<size_t>(index)], found.scores[static_cast<size_t>(index)]);
      keptClasses.push_back(static_cast<float>(object));
    }
  }

  // Class by class, unless there are too many: then the best ones, the most probable first.
  std::vector<size_t> order(kept.boxes.size());
  std::iota(order.begin(), order.end(), size_t{0});
  // A negative top_k sets no limit. The stable sort keeps equally probable boxes in the order of
  // their classes.
  if (param.top_k >= 0 && order.size() > static_cast<size_t>(param.top_k)) {
    std::ranges::stable_sort(order, std::greater<>(), [&](size_t index) { return kept.scores[index]; });
    order.resize(static_cast<size_t>(param.top_k));
  }
  // Boxes, scores and classes all go through the same `order`, so that element i of each output
  // belongs to the same detection.
  const auto inOrder = [&](const auto& values) {
    std::remove_cvref_t<decltype(values)> ordered;
    for (const size_t index : order) ordered.push_back(values[index]);
    return ordered;
  };
  const std::vector<Box> boxes = normalised(inOrder(kept.boxes), image);
  write(boxes, *outputs[0]);
  write(inOrder(kept.scores), *outputs[1]);
  write(inOrder(keptClasses), *outputs[2]);
  outputs[3]->n = outputs[0]->n;
  TensorList maps(inputs.begin(), inputs.begin() + param.feature_count);
  // roi_align gets the last map first, as in common_ops_proposal.
  std::ranges::reverse(maps);
  return roi_align(maps, boxes, {image.w, image.h, param.crop_height, param.crop_width, param.canonical_level},
                   *outputs[4]);
}

}  // namespace kelo
