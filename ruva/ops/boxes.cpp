/*
 * Turns a network's raw numbers into boxes and cuts out what lies in them. decodeBox makes a box
 * from a reference and its deltas, softmax makes probabilities from logits, and
 * non_max_suppression picks boxes by score, with Area as its measure of overlap. roi_align works
 * on boxes in parts of the image: for each one levelOf chooses a map and crop samples it, with a
 * CropAxis for each direction. No state is kept between calls.
 */
#include "ruva/ops/boxes.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

// With its corners in order.
struct Area {
  Box box;
  // Has to follow the box, because members are initialised in the order of declaration and the
  // size is computed from the sorted corners.
  float size;

  explicit Area(const Box& b)
      : box{std::min(b.y1, b.y2), std::min(b.x1, b.x2), std::max(b.y1, b.y2), std::max(b.x1, b.x2)},
        size((box.y2 - box.y1) * (box.x2 - box.x1)) {}

  // Compares the shared area with the area that both cover together. Boxes of 100 and 50 that
  // share 50 give 50 / (100 + 50 - 50) = 0.5, which overlaps at a threshold of 0.49 but not at
  // 0.5.
  bool overlaps(const Area& other, float threshold) const {
    // A box without area overlaps nothing, not even its equal, which also keeps 0 / 0 out of the
    // division below. Written as a negation so that a size of NaN ends here too.
    if (!(size > 0 && other.size > 0)) return false;
    const float height = std::max(std::min(box.y2, other.box.y2) - std::max(box.y1, other.box.y1), 0.0f);
    const float width = std::max(std::min(box.x2, other.box.x2) - std::max(box.x1, other.box.x1), 0.0f);
    const float both = height * width;
    return both / (size + other.size - both) > threshold;
  }
};

// Where along an axis of a map the cells of a crop lie.
class CropAxis {
 public:
  // Maps 0 to 1 onto the centres of the first and last cell of the map. The crop's first cell lies
  // at `from` and its last at `to`; a single cell lies halfway, as there is no step to divide by.
  // From 0.25 to 1.25 with three cells on a map of 3, the places are 0.5, 1.5 and 2.5, and the
  // last is outside.
  CropAxis(float from, float to, int cells, int mapSize)
      : last_(static_cast<float>(mapSize - 1)),
        step_(cells > 1 ? (to - from) * last_ / static_cast<float>(cells - 1) : 0),
        start_(cells > 1 ? from * last_ : static_cast<float>(0.5 * (from + to) * last_)) {}

  // The two neighbours and how far the cell is from the first; false outside of the map.
  bool at(int cell, int& first, int& second, float& part) const {
    const float place = static_cast<float>(cell) * step_ + start_;
    // Also turns away NaN, whose conversion to int would be undefined.
    if (!(place >= 0 && place <= last_)) return false;
    first = static_cast<int>(place);
    // On a whole number both neighbours are the same cell, so the second one never goes past the
    // end of the map.
    second = static_cast<int>(std::ceil(place));
    part = place - static_cast<float>(first);
    return true;
  }

 private:
  // The order matters: step_ and start_ are initialised from last_.
  float last_, step_, start_;
};

struct FeatureMap {
  const float* values;
  int h, w, c;

  const float* at(int y, int x) const { return values + (int64_t{y} * w + x) * c; }
};

// Writes the crop's cells row by row, each a blend of the four map cells around it. Cells outside
// of the map are skipped and not written, so the caller has to fill `out` with zeros first.
void crop(const FeatureMap& map, const Box& box, const roi_align_param& param, float* out) {
  const CropAxis rows(box.y1, box.y2, param.crop_height, map.h), columns(box.x1, box.x2, param.crop_width, map.w);
  for (int y = 0; y < param.crop_height; ++y) {
    // The output moves on in the loop's header, so that a skipped cell still takes up its place.
    for (int x = 0; x < param.crop_width; ++x, out += map.c) {
      int top = 0, bottom = 0, left = 0, right = 0;
      float down = 0, across = 0;
      if (!rows.at(y, top, bottom, down) || !columns.at(x, left, right, across)) continue;
      const float *topLeft = map.at(top, left), *topRight = map.at(top, right);
      const float *bottomLeft = map.at(bottom, left), *bottomRight = map.at(bottom, right);
      for (int i = 0; i < map.c; ++i) {
        const float upper = topLeft[i] + across * (topRight[i] - topLeft[i]);
        const float lower = bottomLeft[i] + across * (bottomRight[i] - bottomLeft[i]);
        out[i] = upper + down * (lower - upper);
      }
    }
  }
}

// Needs at least one map, or the upper bound of the clamp would be below the lower one. With a
// canonical_level of 2 a box of 224 x 224 pixels gets map 0 and one of 448 x 448 map 1; with a
// level of 4 they get maps 2 and 3, if there are that many.
size_t levelOf(const Box& box, const roi_align_param& param, size_t maps) {
  constexpr float kCanonicalSide = 224;
  const float area = (box.y2 - box.y1) * (box.x2 - box.x1) * static_cast<float>(param.image_width) *
                     static_cast<float>(param.image_height);
  const float level = std::log2(std::sqrt(area) / kCanonicalSide) + static_cast<float>(param.canonical_level) - 2;
  return static_cast<size_t>(std::clamp<int64_t>(saturate<int>(level), 0, static_cast<int64_t>(maps) - 1));
}

}  // namespace

// The deltas are the shift of the centre in y and x, in tenths of the side, and the logarithm of
// the stretch in height and width, in fifths. For y from 10 to 30 and deltas[0] = 1 the centre
// goes from 20 to 20 + 20 * 0.1 = 22, so without a stretch the box spans 12 to 32. `box` is
// written even if the result is false.
bool decodeBox(const Box& reference, const float* deltas, const _vtensor_& image, float min_size, Box& box) {
  const float height = reference.y2 - reference.y1, width = reference.x2 - reference.x1;
  const float y = (reference.y1 + height * 0.5f) + height * (deltas[0] * 0.1f);
  const float x = (reference.x1 + width * 0.5f) + width * (deltas[1] * 0.1f);
  const float halfHeight = height * std::exp(deltas[2] * 0.2f) * 0.5f;
  const float halfWidth = width * std::exp(deltas[3] * 0.2f) * 0.5f;
  // NaN fails the comparison and becomes 0. If the exponential overflows, the box reaches from one
  // edge of the image to the other.
  const auto inside = [](float place, int size) { return place > 0 ? std::min(place, static_cast<float>(size)) : 0; };
  box = {inside(y - halfHeight, image.h), inside(x - halfWidth, image.w), inside(y + halfHeight, image.h),
         inside(x + halfWidth, image.w)};
  // Measured after the cut, so a large box of which only a sliver lies in the image can fail.
  return box.y2 - box.y1 >= min_size && box.x2 - box.x1 >= min_size;
}

std::vector<int> non_max_suppression(const std::vector<Box>& boxes, const std::vector<float>& scores, int max_keep,
                                     float threshold) {
  std::vector<int> order(boxes.size());
  std::iota(order.begin(), order.end(), 0);
  const auto score = [&](int index) { return scores[static_cast<size_t>(index)]; };
  // Boxes of equal score keep the order of their indices. NaN needs its own clause: it would
  // otherwise count as equal to every score, which is no valid ordering for a sort.
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) {  // without a score comes last
    return score(a) > score(b) || (std::isnan(score(b)) && !std::isnan(score(a)));
  });
  std::vector<int> kept;
  std::vector<Area> areas;
  for (const int index : order) {
    // Compared as signed numbers, so that a negative max_keep keeps nothing instead of turning
    // into a huge limit.
    if (static_cast<int64_t>(kept.size()) >= max_keep) break;
    const Area area(boxes[static_cast<size_t>(index)]);
    // Only boxes that were kept can rule out others. If A removes B, a box C that overlaps B but
    // not A stays.
    if (std::ranges::any_of(areas, [&](const Area& other) { return area.overlaps(other, threshold); })) continue;
    kept.push_back(index);
    areas.push_back(area);
  }
  return kept;
}

void softmax(std::span<const float> values, float* probabilities) {
  // There has to be at least one value. With the largest subtracted, finite values give
  // exponentials of at most 1 and a sum of at least 1, so nothing overflows. Logits of 0, 1 and 5
  // become exp(-5), exp(-4) and 1, and the last probability is 1 / 1.025 = 0.976.
  const float largest = *std::ranges::max_element(values);
  float sum = 0;
  for (size_t i = 0; i < values.size(); ++i) sum += probabilities[i] = std::exp(values[i] - largest);
  for (size_t i = 0; i < values.size(); ++i) probabilities[i] /= sum;
}

Status roi_align(const TensorList& maps, const std::vector<Box>& boxes, const roi_align_param& param,
                 _vtensor_& output) {
  std::vector<FeatureMap> features;
  for (_vtensor_* map : maps) {
    // Checked before the output is touched, so a refusal leaves it as it was. The channels have to
    // agree because all crops share one output tensor, whichever map they come from.
    if (map->c != maps[0]->c || map->n < 1) return Cause::kInvalid;
    features.push_back({map->f32(FMT_NHWC), map->h, map->w, map->c});
  }
  // Without maps the caller's own channel count stays and sizes the zeros that are returned.
  if (!maps.empty()) output.c = maps[0]->c;
  output.n = static_cast<int>(boxes.size()), output.h = param.crop_height, output.w = param.crop_width;
  float* crops = output.new_f32(FMT_NHWC);
  // crop relies on this for the cells outside of the map.
  std::fill_n(crops, output.count(), 0.0f);
  if (maps.empty()) return {};
  for (const Box& box : boxes) {
    crop(features[levelOf(box, param, features.size())], box, param, crops);
    crops += int64_t{output.h} * output.w * output.c;
  }
  return {};
}

}  // namespace kelo
