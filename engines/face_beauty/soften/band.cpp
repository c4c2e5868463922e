#include "engines/face_beauty/soften/band.h"

#include <algorithm>

#include "engines/face_beauty/soften/level_steps.h"
#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/light/texture.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Lays a changed copy over a window as far as the mask says.
void VBlendBlkByMask(const Plane& changed, const VBLK& mask, const LevelWindow& window) {
  MaskRows weights(mask, window);
  for (int y = 0; y < window.pixels.height; ++y) {
    const uint8_t* weight = weights.row(y);
    if (!weight) continue;
    const uint8_t* from = changed.row(y);
    uint8_t* to = window.pixels.row(y);
    for (int x = 0; x < window.pixels.width; ++x)
      to[x] = static_cast<uint8_t>(((255 - weight[x]) * to[x] + weight[x] * from[x] + 127) / 255);
  }
}

// Runs change(copy) on a copy of the window, which then replaces it as far as the mask says.
template <class Change>
Status changeUnder(const SoftenFrame& frame, int level, const VBLK& mask, const LevelWindow& window, Change&& change) {
  OwnedBlock memory;
  Status status = memory.create(frame.pool(), window.pixels.width, window.pixels.height);
  KELO_RETURN_IF_ERROR(status);
  LevelWindow copy = window;
  copy.pixels = plane(*memory);
  copyPlane<uint8_t>(window.pixels, copy.pixels);
  status = change(copy);
  if (status.ok()) status = keepTexture(frame.pool(), window.pixels, copy.pixels, frame.keptTexture(level));
  if (status.ok()) VBlendBlkByMask(copy.pixels, mask, window);
  return status;
}

}  // namespace

Status SoftenBand::evenLight(const SoftenFrame& frame, int level) {
  const LevelWindow window = lightWindow(frame, level, luma_.window(level));
  if (const Status status = evenTexture(frame, level, window); !status.ok() || frame.param.cfLevel[level] < 1)
    return status;
  return changeUnder(frame, level, skinMask(frame, level), window, [&](const LevelWindow& copy) {
    return CFLightCurvePorcess(frame.pool(), copy, *frame.masks.mskCF, *frame.masks.mskCFInside, frame.curves,
                               frame.param.cfLevel[level]);
  });
}

Status SoftenBand::filter(const SoftenFrame& frame, int level) {
  const LevelWindow own = luma_.window(level);
  const VBLK& mask = skinMask(frame, level);
  if (const std::optional<NonLocalMeans> how = nonLocalFilter(frame.param, level)) {
    const int size = frame.keptTexture(level);
    const LevelWindow window = own.withRows(KeptTexture::reach(size), how->blockSize);
    const auto [width, height] = std::pair(window.pixels.width, window.pixels.height);
    OwnedBlock weights, before;
    Status status = weights.create(frame.pool(), width, height);
    if (status.ok()) status = before.create(frame.pool(), width, height);
    KELO_RETURN_IF_ERROR(status);
    copyWeights(mask, window, plane(*weights));
    copyPlane<uint8_t>(window.pixels, plane(*before));
    const int left = own.margin, top = own.margin + window.top - own.top;
    status = filterNonLocal(frame.pool(), {}, luma_.block(level), {left, top, left + width, top + height}, *how,
                            weights.get());
    if (status.ok()) status = keepTexture(frame.pool(), plane(*before), window.pixels, size);
    KELO_RETURN_IF_ERROR(status);
  }
  const std::optional<GuidedStep> guided = guidedFilter(frame, level, own);
  if (!guided) return {};
  return changeUnder(frame, level, mask, guided->window,
                     [&](const LevelWindow& copy) { return filterGuided({}, copy.pixels, copy.pixels, guided->how); });
}

Status SoftenBand::soften(const SoftenFrame& frame, const SoftenColors& colors, const VRECT& rect) {
  const VImage& image = frame.image();
  const SkinSoftenParam& param = frame.param;
  place_ = {rect, image.i32Width, image.i32Height, param.customPyramid};
  hasChroma_ = colors.levels() != 0;

  Status status = luma_.read(frame.pool(), place_, plane(image, 0), 1, 0);
  const Plane chroma = plane(image, 1);
  if (hasChroma_ && status.ok()) status = v_.read(frame.pool(), place_, chroma, 2, kChromaLevel);
  if (hasChroma_ && status.ok())
    status =
        u_.read(frame.pool(), place_, {chroma.data + 1, chroma.width, chroma.height, chroma.pitch}, 2, kChromaLevel);

  const int coarsest = param.customPyramid - 1;
  for (int i = 0; i < coarsest && status.ok(); ++i) status = changeDetails(frame, i, luma_.detail(i));
  for (int i = coarsest; i >= 0 && status.ok(); --i) {
    if (i < coarsest) {
      luma_.update(i);
      if (hasChroma_ && i >= kChromaLevel) u_.update(i), v_.update(i);
    }
    status = evenLight(frame, i);
    if (status.ok() && colors.levels() >> i & 1)
      status = processColors(frame, colors, i, {luma_.window(i), u_.window(i), v_.window(i)});
    if (status.ok()) status = filter(frame, i);
  }
  return status;
}

void SoftenBand::write(const VImage& image) const {
  writeLuma(luma_.window(0), image);
  if (hasChroma_) writeChroma(u_.window(kChromaLevel), v_.window(kChromaLevel), image);
}

}  // namespace kelo
