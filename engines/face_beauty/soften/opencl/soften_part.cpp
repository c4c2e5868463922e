/*
 * Softens one part of a frame on the graphics processor. read() brings the part's planes and the
 * masks into images and builds the pyramids, runStages calls the stages back through SoftenWorker,
 * and write() puts the result into the frame once all of them have succeeded. Stages with kernels
 * only queue their work, while those of the main processor map the levels they need, which waits
 * for what was queued before. The object holds the processor's lock from its first member's
 * construction to its end, so parts follow one another.
 */
#include "engines/face_beauty/soften/opencl/soften_part.h"

#include <array>
#include <utility>

#include "engines/face_beauty/soften/details.h"
#include "engines/face_beauty/soften/light/texture.h"
#include "engines/face_beauty/soften/opencl/colors.h"
#include "engines/face_beauty/soften/opencl/stages.h"
#include "engines/face_beauty/soften/stages.h"
#include "imagelib/base/call_timer.h"

namespace kelo {
namespace {

// One plane of the part at each size, as BandPyramid has it.
class PyramidCL {
 public:
  PyramidCL(CommandsCL& commands, const BandPlace& place) : commands_(commands), place_(place) {}

  // Fills the level first from every step-th sample of the frame and derives the coarser ones from
  // it. before_ keeps each coarser level as it was before any stage, since the stages change
  // levels_ in place. There is no such copy of the level first itself.
  void read(ConstPlane frame, int step, int first) {
    levels_[first] = commands_.create(SamplesCL::kBytes, place_.blockWidth(first), place_.blockHeight(first));
    if (const MappedCL<uint8_t> mapped(commands_, levels_[first], CL_MAP_WRITE_INVALIDATE_REGION); mapped)
      readBlock(place_, frame, step, first, *mapped);
    for (int i = first + 1; i < place_.levels; ++i) {
      levels_[i] = reduced(commands_, levels_[i - 1]);
      before_[i] = commands_.create(SamplesCL::kBytes, levels_[i].width, levels_[i].height);
      commands_.copy(levels_[i], {}, before_[i], {});
    }
  }
  // Carries changes of the next coarser level into this one: the kernel gets the coarser level as
  // it was and as it is now, besides the level to change. The level must be at least the first
  // that was read, and the one above it must exist.
  void update(int level) {
    commands_.run("image_syn_f", levels_[level], before_[level + 1], levels_[level + 1], levels_[level],
                  place_.changingColumns(level));
  }
  const ImageCL& operator[](int level) const { return levels_[level]; }

 private:
  CommandsCL& commands_;
  const BandPlace& place_;
  std::array<ImageCL, kMaxPyramidLevels> levels_, before_;
};

// The graphics processor. Stages without kernels are the main processor's, on levels that are mapped meanwhile.
class SoftenPart final : public SoftenWorker {
 public:
  SoftenPart(SkinSoftenCL& processor, const SoftenFrame& frame, const SoftenColors& colors, const VRECT& rect)
      : commands_(processor),
        frame_(frame),
        colors_(colors),
        place_{rect, frame.image().i32Width, frame.image().i32Height, frame.param.customPyramid} {}

  Status soften() {
    read();
    const Status status = runStages(frame_, colors_, place_, *this);
    // After a failed stage write() isn't reached, so nothing is copied back into the frame.
    return status.ok() ? write() : status;
  }

  Status sharpen(int level, const LevelWindow& window, int strength) override {
    DetailChange change = {.sharpenLevel = strength};
    // In mode 1 no weights are set, so no skin is protected.
    if (frame_.param.sharpenMode != 1) change.isProtected = weightsAt(window, *frame_.masks.wholeSkin);
    return changeDetails(level, window, std::move(change));
  }
  Status fadeBlackHeads(int level, const LevelWindow& window, int percent) override {
    return changeDetails(level, window, {.fading = percent, .blackHeads = weightsAt(window, *frame_.masks.blackHeads)});
  }
  Status addTexture(int level, const LevelWindow& window) override {
    const MappedCL<uint8_t> fine(commands_, luma_[level], kChange);
    const MappedCL<const uint8_t> coarse(commands_, luma_[level + 1], CL_MAP_READ);
    // One look is enough for both mappings: if either failed, the status says so, and the planes
    // must not be touched.
    if (!commands_.ok()) return commands_.status();
    return kelo::addTexture(frame_, level,
                            {place_.window(level, window, *fine), place_.firstRow(level, window), *coarse});
  }

  Status update(int level) override {
    luma_.update(level);
    // The chroma pyramids begin at kChromaLevel, so they have nothing to update below it.
    if (hasChroma() && level >= kChromaLevel) u_.update(level), v_.update(level);
    return commands_.status();
  }

  Status evenTexture(int level, const LevelWindow& window) override {
    const MappedCL<uint8_t> luma(commands_, luma_[level], kChange);
    if (!commands_.ok()) return commands_.status();
    return evenCoarseTexture(frame_.pool(), place_.window(level, window, *luma), *frame_.masks.skin,
                             *frame_.masks.coarseTexture, frame_.param.noiseLut);
  }
  Status evenSpots(int level, const LevelWindow& window, int strength) override {
    return changeSkin(level, window, [&](const ImageCL& copy) {
      kelo::evenSpots(commands_, window, copy, {spots_, spotSkin_}, frame_.curves, strength);
    });
  }

  Status correctColors(int level, const LevelWindow& window) override {
    const bool changesSkin = colors_.changesSkin(frame_.param, level);
    // This way maps the levels for the main processor and needs no copies of the window.
    if (changesSkin && !colors_.inLab()) return correctInHsv(level, window);
    const PointCL corner = cornerOf(level, window);
    const YuvCL yuv = createYuv(commands_, window.pixels.width, window.pixels.height);
    commands_.copy(luma_[level], corner, yuv.y, {});
    commands_.copy(u_[level], corner, yuv.u, {});
    commands_.copy(v_[level], corner, yuv.v, {});
    // Goes first, so that the correction in Lab starts from colours without the flare. At other
    // levels it is left out, or it would be taken off again.
    if (level == kChromaLevel && colors_.flare().strength > 0) removeFlare(commands_, colors_.flare(), yuv);
    if (changesSkin) correctInLab(level, window, yuv);
    commands_.copy(yuv.y, {}, luma_[level], corner);
    commands_.copy(yuv.u, {}, u_[level], corner);
    commands_.copy(yuv.v, {}, v_[level], corner);
    return commands_.status();
  }

  Status filterNonLocal(int level, const LevelWindow& window, const NonLocalMeans& how) override {
    // Works on the level itself and gets the weights along, unlike filterGuided, which changes a
    // copy that is blended in afterwards.
    kelo::filterNonLocal(commands_, luma_[level], cornerOf(level, window), weightsOf(commands_, skinAt(level), window),
                         how);
    return commands_.status();
  }
  Status filterGuided(int level, const LevelWindow& window, const GuidedFilter& how) override {
    return changeSkin(level, window, [&](const ImageCL& copy) { kelo::filterGuided(commands_, copy, how); });
  }

 private:
  static constexpr cl_map_flags kChange = CL_MAP_READ | CL_MAP_WRITE;

  bool hasChroma() const { return colors_.levels() != 0; }

  void read() {
    const VImage& image = frame_.image();
    luma_.read(plane(image, 0), 1, 0);
    if (hasChroma()) {
      const Plane chroma = plane(image, 1);
      v_.read(chroma, 2, kChromaLevel);
      // The second plane holds pairs with v first: of the bytes v0 u0 v1 u1, the step of 2 takes 0
      // and 2 for v, and a start one byte later takes 1 and 3 for u.
      u_.read({chroma.data + 1, chroma.width, chroma.height, chroma.pitch}, 2, kChromaLevel);
    }
    const SkinMaskSet& masks = frame_.masks;
    // These four are uploaded once because stages use them at several levels. Other masks go up in
    // weightsAt when a stage asks for them.
    skin_ = commands_.upload(plane(*masks.skin));
    coarseSkin_ = commands_.upload(plane(*masks.coarseSkin));
    spots_ = commands_.upload(plane(*masks.spots));
    spotSkin_ = commands_.upload(plane(*masks.spotsInside));
  }

  ImageCL weightsAt(const LevelWindow& window, const VBLK& mask) {
    return weightsOf(commands_, commands_.upload(plane(mask)), window);
  }
  Status changeDetails(int level, const LevelWindow& window, DetailChange change) {
    kelo::changeDetails(commands_, luma_[level], luma_[level + 1], cornerOf(level, window),
                        {window.pixels.width, window.pixels.height}, std::move(change));
    return commands_.status();
  }

  void correctInLab(int level, const LevelWindow& window, const YuvCL& yuv) {
    const LabCL lab = toLab(commands_, yuv);
    // The way to Lab and back rounds, so the planes aren't simply replaced. This copy has made the
    // same trip without any correction, and only the difference to after is applied: if 100 comes
    // back as 101 before and as 104 after, the pixel becomes 100 + (104 - 101) = 103. A pixel that
    // no correction touches keeps its exact value.
    const YuvCL before = toYuv(commands_, lab);
    if (colors_.correctsSkin(level)) {
      // The mappings end with this block, before the kernels below use the same images.
      const MappedCL<float> l(commands_, lab.l, kChange), a(commands_, lab.a, kChange), b(commands_, lab.b, kChange);
      if (commands_.ok()) colors_.correctSkin(frame_, window, {*l, *a, *b});
    }
    if (const std::optional<BlotchFilter> blotches = colors_.blotchFilter(frame_.param, level)) {
      const ImageCL mask = commands_.upload(plane(colors_.blotchMask()));
      evenBlotches(commands_, weightsOf(commands_, mask, window), *blotches, lab);
    }
    const YuvCL after = toYuv(commands_, lab);
    applyChange(commands_, before, after, yuv);
  }

  Status correctInHsv(int level, const LevelWindow& window) {
    const MappedCL<uint8_t> luma(commands_, luma_[level], kChange), u(commands_, u_[level], kChange),
        v(commands_, v_[level], kChange);
    if (!commands_.ok()) return commands_.status();
    const auto pixels = [&](const Plane& block) { return place_.window(level, window, block).pixels; };
    return colors_.process(frame_, level, window, {pixels(*luma), pixels(*u), pixels(*v)});
  }

  // Of a window in the level's image.
  PointCL cornerOf(int level, const LevelWindow& window) const {
    return {window.margin, place_.firstRow(level, window)};
  }

  // Runs change(copy) on a copy of a window, which then replaces it as far as the skin's mask says.
  template <class Change>
  Status changeSkin(int level, const LevelWindow& window, Change&& change) {
    const ImageCL& luma = luma_[level];
    // The filter changes this copy while the level keeps its old samples, as the blend needs both.
    // The copy may go out of scope with its commands still queued; OpenCL keeps its memory until
    // they are done.
    const ImageCL copy = commands_.create(SamplesCL::kBytes, window.pixels.width, window.pixels.height);
    const PointCL corner = cornerOf(level, window);
    commands_.copy(luma, corner, copy, {});
    change(copy);
    commands_.run("mask_blend", copy, copy, weightsOf(commands_, skinAt(level), window), luma, corner);
    return commands_.status();
  }

  const ImageCL& skinAt(int level) const {
    // The frame decides which mask belongs to a level. Comparing addresses tells whether it chose
    // the fine one; anything else is taken as the coarse one.
    return &frame_.skinMask(level) == frame_.masks.skin.get() ? skin_ : coarseSkin_;
  }

  // Once all is mapped, nothing can fail any more that counts.
  Status write() {
    // Mapping alone would wait for the kernels but not tell whether one of them failed.
    commands_.finish();
    const MappedCL<uint8_t> luma(commands_, luma_[0], CL_MAP_READ);
    const auto own = [this](int level, const Plane& block) {
      return place_.window(level, place_.window(level), block);
    };
    if (!hasChroma()) {
      if (commands_.ok()) writeLuma(own(0, *luma), frame_.image());
      return commands_.status();
    }
    // Mapped before the luma is written, so that a failure here can't leave a frame with new luma
    // and old chroma.
    const MappedCL<uint8_t> u(commands_, u_[kChromaLevel], CL_MAP_READ), v(commands_, v_[kChromaLevel], CL_MAP_READ);
    if (commands_.ok()) {
      writeLuma(own(0, *luma), frame_.image());
      writeChroma(own(kChromaLevel, *u), own(kChromaLevel, *v), frame_.image());
    }
    return commands_.status();
  }

  // The order of the members matters. The pyramids keep references to commands_ and place_, which
  // have to exist before them, and the images are released before commands_ gives up the lock.
  CommandsCL commands_;
  const SoftenFrame& frame_;
  const SoftenColors& colors_;
  const BandPlace place_;
  PyramidCL luma_{commands_, place_}, u_{commands_, place_}, v_{commands_, place_};
  ImageCL skin_, coarseSkin_, spots_, spotSkin_;  // masks of the whole frame
};

}  // namespace

Status softenPart(SkinSoftenCL& processor, const SoftenFrame& frame, const SoftenColors& colors, const VRECT& part) {
  const CallTimer timer(beautyLog, "SkinSoftenCL_process");
  // A temporary, so the lock is free again before the timer ends. The time includes waiting for an
  // earlier part and, at first, for the program's build.
  const Status status = SoftenPart(processor, frame, colors, part).soften();
  timer.end(resultOf(status));
  return status;
}

}  // namespace kelo
