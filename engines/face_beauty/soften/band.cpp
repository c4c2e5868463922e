/*
 * Softens one rectangular part of a frame: soften() reads luma, and chroma if the colours have
 * levels to work on, into pyramids with margins, and write() puts their finest levels back. The
 * worker in between owns no pixels; its methods, which serve runStages(), change the pyramids in
 * place. Changes made on a coarse level reach the finer ones through update(). write() is to
 * follow a successful soften(), whose choice about chroma it keeps to.
 */
#include "engines/face_beauty/soften/band.h"

#include <deque>
#include <string>

#include "engines/face_beauty/soften/details.h"
#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/light/texture.h"
#include "engines/face_beauty/soften/stages.h"
#include "imagelib/base/divide_by_255.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Lays a changed copy over a window as far as the mask says.
void blendByMask(const Plane& changed, const VBLK& mask, const LevelWindow& window) {
  MaskRows weights(mask, window);
  for (int y = 0; y < window.pixels.height; ++y) {
    const uint8_t* __restrict weight = weights.row(y);
    if (!weight) continue;
    const uint8_t* __restrict from = changed.row(y);
    uint8_t* __restrict to = window.pixels.row(y);
    // Weight 51 with 200 laid over 100 gives (204 * 100 + 51 * 200) / 255 = 120.
    for (int x = 0, width = window.pixels.width; x < width; ++x)
      to[x] = static_cast<uint8_t>(divideBy255((255 - weight[x]) * to[x] + weight[x] * from[x]));
  }
}

// Of a stage, one for each pyramid level. The log counts them from 1.
class LevelTotals {
 public:
  explicit LevelTotals(const char* stage) {
    for (int i = 1; i <= kMaxPyramidLevels; ++i)
      totals_.emplace_back(labels_.emplace_back(stage + std::to_string(i)).c_str());
  }
  StageTotal& operator[](int level) { return totals_[level]; }

 private:
  // Deques, because a growing deque does not move its elements: the c_str() pointers given to the
  // totals could dangle if a vector moved short strings, which may hold their characters inside
  // themselves.
  std::deque<std::string> labels_;
  std::deque<StageTotal> totals_;
};

// The main processor.
class BandWorker final : public SoftenWorker {
 public:
  BandWorker(const SoftenFrame& frame, const SoftenColors& colors, const BandPlace& place, BandPyramid& luma,
             BandPyramid& u, BandPyramid& v)
      : frame_(frame), colors_(colors), place_(place), luma_(luma), u_(u), v_(v) {}

  // detail() also takes the next coarser level, so `level` cannot be the coarsest, and that next
  // level must not have changed yet.
  Status sharpen(int level, const LevelWindow& window, int strength) override {
    kelo::sharpen(frame_, strength, luma_.detail(level, window));
    return {};
  }
  Status fadeBlackHeads(int level, const LevelWindow& window, int percent) override {
    kelo::fadeBlackHeads(*frame_.masks.blackHeads, percent, luma_.detail(level, window));
    return {};
  }
  Status addTexture(int level, const LevelWindow& window) override {
    return kelo::addTexture(frame_, level, luma_.detail(level, window));
  }

  Status update(int level) override {
    // Static, so one set of totals serves all bands, and C++ builds it only once even when bands
    // arrive side by side.
    static LevelTotals totals("    Lumin  _VPySynthesisBlk_U8 pyramidLevel = ");
    const StageTimer timer(beautyLog, totals[level]);
    luma_.update(level);
    // The chroma pyramids have no blocks finer than kChromaLevel, and none are read when the
    // colours have no levels.
    if (colors_.levels() != 0 && level >= kChromaLevel) u_.update(level), v_.update(level);
    return {};
  }

  Status evenTexture(int level, const LevelWindow& window) override {
    return evenCoarseTexture(frame_.pool(), luma_.window(level, window), *frame_.masks.skin,
                             *frame_.masks.coarseTexture, frame_.param.noiseLut);
  }
  Status evenSpots(int level, const LevelWindow& window, int strength) override {
    static LevelTotals totals("    CfFilter pyramidLevel = ");
    const StageTimer timer(beautyLog, totals[level]);
    return changeSkin(level, window, [&](const LevelWindow& copy) {
      return kelo::evenSpots(frame_.pool(), copy, *frame_.masks.spots, *frame_.masks.spotsInside, frame_.curves,
                             strength);
    });
  }
  Status correctColors(int level, const LevelWindow& window) override {
    KELO_TIME_STAGE(beautyLog, "    proColorBlock_neon end ");
    // One window serves all three planes, as their blocks have the same size on a level. This
    // needs a level from kChromaLevel up, where u_ and v_ have blocks.
    const auto pixels = [&](const BandPyramid& channel) { return channel.window(level, window).pixels; };
    return colors_.process(frame_, level, window, {pixels(luma_), pixels(u_), pixels(v_)});
  }

  Status filterNonLocal(int level, const LevelWindow& window, const NonLocalMeans& how) override {
    static LevelTotals totals("    NLFilter pyramidLevel = ");
    const StageTimer timer(beautyLog, totals[level]);
    // The filter gets the whole block and the window as a rectangle in it, so that the margin's
    // pixels are within its reach as neighbours.
    const Plane block = luma_.block(level), pixels = luma_.window(level, window).pixels;
    const int left = window.margin, top = place_.firstRow(level, window);
    OwnedBlock weights;
    KELO_RETURN_IF_ERROR(weights.create(frame_.pool(), pixels.width, pixels.height));
    copyWeights(frame_.skinMask(level), window, plane(*weights));
    return kelo::filterNonLocal(frame_.pool(), {}, block, {left, top, left + pixels.width, top + pixels.height}, how,
                                weights.get());
  }
  Status filterGuided(int level, const LevelWindow& window, const GuidedFilter& how) override {
    static LevelTotals totals("    GuideFilter pyramidLevel = ");
    const StageTimer timer(beautyLog, totals[level]);
    return changeSkin(level, window,
                      [&](const LevelWindow& copy) { return kelo::filterGuided({}, copy.pixels, copy.pixels, how); });
  }

 private:
  // Runs change(copy) on a copy of a window, which then replaces it as far as the skin's mask says.
  template <class Change>
  Status changeSkin(int level, const LevelWindow& place, Change&& change) {
    const LevelWindow window = luma_.window(level, place);
    OwnedBlock memory;
    KELO_RETURN_IF_ERROR(memory.create(frame_.pool(), window.pixels.width, window.pixels.height));
    LevelWindow copy = window;
    copy.pixels = plane(*memory);
    // The change works on the copy alone, so the original is still there to blend with, and a
    // failing change leaves the window as it was.
    copyPlane<uint8_t>(window.pixels, copy.pixels);
    KELO_RETURN_IF_ERROR(change(copy));
    blendByMask(copy.pixels, frame_.skinMask(level), window);
    return {};
  }

  const SoftenFrame& frame_;
  const SoftenColors& colors_;
  const BandPlace& place_;
  BandPyramid &luma_, &u_, &v_;
};

}  // namespace

Status SoftenBand::soften(const SoftenFrame& frame, const VImage& image, const SoftenColors& colors,
                          const VRECT& rect) {
  const BandPlace place = {rect, image.i32Width, image.i32Height, frame.param.customPyramid};
  hasChroma_ = colors.levels() != 0;
  KELO_RETURN_IF_ERROR(luma_.read(frame.pool(), place, plane(image, 0), 1, 0));
  if (hasChroma_) {
    // Chroma samples are interleaved with v first, so u starts one byte on and both are read with
    // step 2. The width stays that of the whole row; readBlock() halves it.
    const Plane v = plane(image, 1), u = {v.data + 1, v.width, v.height, v.pitch};
    KELO_RETURN_IF_ERROR(v_.read(frame.pool(), place, v, 2, kChromaLevel));
    KELO_RETURN_IF_ERROR(u_.read(frame.pool(), place, u, 2, kChromaLevel));
  }
  BandWorker worker(frame, colors, place, luma_, u_, v_);
  return runStages(frame, colors, place, worker);
}

void SoftenBand::write(const VImage& image) const {
  writeLuma(luma_.window(0), image);
  if (hasChroma_) writeChroma(u_.window(kChromaLevel), v_.window(kChromaLevel), image);
}

}  // namespace kelo
