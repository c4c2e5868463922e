#include <array>
#include <vector>

#include "engines/face_beauty/lips/lip_effects.h"
#include "engines/face_beauty/lips/lip_soften_param.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/blend/block_merge.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {
namespace {

// Copies a rectangle of the frame with a margin around it, mirrored where the frame ends.
void copyAround(ConstPlane frame, const VRECT& rect, int margin, Plane out) {
  const auto inside = [](int at, int size) { return insideBorder(at, size, Border::kMirroredTwice); };
  std::vector<int> columns(out.width);
  for (int x = 0; x < out.width; ++x) columns[x] = inside(rect.left - margin + x, frame.width);
  for (int y = 0; y < out.height; ++y) {
    const uint8_t* source = frame.row(inside(rect.top - margin + y, frame.height));
    for (int x = 0; x < out.width; ++x) out.row(y)[x] = source[columns[x]];
  }
}

Status guide(void* pool, Plane pixels, ConstPlane lips, int radius, int level) {
  OwnedBlock smooth;
  KELO_RETURN_IF_ERROR(smooth.create(pool, pixels.width, pixels.height));
  KELO_RETURN_IF_ERROR(filterGuided({}, pixels, plane(*smooth), {radius, 1, static_cast<float>(level) * 1e-5f}));
  mergeThroughMask(pixels, plane(*smooth), lips, pixels);
  return {};
}

// Filters the lips on one level of the pyramid, inside of its margin.
Status soften(void* pool, const LipSoftenParam& param, int level, int margin, const VBLK& lips, VBLK& block) {
  const int filter = param.NLFilterType[level];
  if (filter == 0) return {};
  const VRECT region = {margin, margin, block.i32Width - margin, block.i32Height - margin};
  if (param.NLLevel[level] > 0) {
    constexpr int kRadius = 3;
    // A block takes its weight from a single pixel of a mask, so that of the lips would leave parts of them rough.
    uint8_t whole = 255;
    const VBLK everywhere = {&whole, 1, 1, 1};
    const NonLocalMeans how = {
        .search = filter < 3 ? NonLocalMeans::Search::kAll : NonLocalMeans::Search::kOutward,
        .blockSize = filter % 2 ? 4 : 8,
        .radius = kRadius,
        .distanceScale = 100 - param.NLNoiseLevel[level] * 99 / 100,
        .keep = 100 - param.NLLevel[level],
    };
    KELO_RETURN_IF_ERROR(filterNonLocal(pool, {}, plane(block), region, how, &everywhere));
  }
  if (param.guideLevel[level] == 0 || param.guideRadius[level] == 0) return {};
  const Plane pixels = plane(block).part(margin, margin, region.right - margin, region.bottom - margin);
  return guide(pool, pixels, plane(lips), param.guideRadius[level], param.guideLevel[level]);
}

// Small mouths have fewer levels: a block higher than the lips would mix them with skin.
int levelsFor(const LipSoftenParam& param, float mouthWidth) {
  constexpr int kBlock = 8;
  const float height = mouthWidth / 3;
  int levels = param.currentPyNum;
  while (levels > 1 && static_cast<float>(kBlock << (levels - 1)) > height) --levels;
  return levels;
}

}  // namespace

Status moistenLips(void* pool, const Mouth& mouth, int level, const VImage& frame) {
  KELO_TIME_STAGE(imageLog, "lip soften");
  const LipSoftenParam param = lipSoftenParamFor(level);
  const VRECT& rect = mouth.rect;
  const int levels = levelsFor(param, mouth.width), margin = 9 << levels;
  const int width = widthOf(rect), height = heightOf(rect);

  std::array<OwnedBlock, LipSoftenParam::kMaxLevels> pyramid;
  for (int i = 0; i < levels; ++i)
    KELO_RETURN_IF_ERROR(pyramid[i].create(pool, (width + 2 * margin) >> i, (height + 2 * margin) >> i));
  copyAround(plane(frame), rect, margin, plane(*pyramid[0]));
  for (int i = 0; i + 1 < levels; ++i) {
    constexpr int kUnchangedGain = 256;
    const Plane detail = plane(*pyramid[i]);
    analyse(detail, detail, plane(*pyramid[i + 1]), kUnchangedGain, Expansion::kOneStep);
  }
  for (int i = levels - 1; i >= 0; --i) {
    const Plane detail = plane(*pyramid[i]);
    if (i + 1 < levels)
      for (int y = 0; y < detail.height; ++y) addExpansion(plane(*pyramid[i + 1]), y, 0, detail.width, detail.row(y));
    KELO_RETURN_IF_ERROR(soften(pool, param, i, margin >> i, *mouth.lips, *pyramid[i]));
  }
  // Filters work in whole blocks, which reach beyond the lips.
  const Plane picture = plane(frame).part(rect.left, rect.top, width, height);
  mergeThroughMask(picture, plane(*pyramid[0]).part(margin, margin, width, height), plane(*mouth.lips), picture);
  return {};
}

}  // namespace kelo
