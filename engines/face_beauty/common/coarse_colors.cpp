/*
 * Halves luma and the two separated chroma channels step by step, lets the coarse planes be
 * changed, and then adds only the changes back to the image. create has to succeed before pixels
 * is used, and applyTo comes last, as it writes the changes through the finer levels too.
 */
#include "engines/face_beauty/common/coarse_colors.h"

#include "imagelib/base/saturate.h"

namespace kelo {

Status CoarseColors::Levels::create(void* pool, Threads threads, ConstPlane source, int halvings) {
  levels.resize(halvings);
  for (CoarseLevel& level : levels) {
    KELO_RETURN_IF_ERROR(level.create(pool, source, threads));
    // Each level is made from the one before it.
    source = level.pixels();
  }
  return {};
}

void CoarseColors::Levels::applyTo(Threads threads, Plane source) {
  // Goes from the coarsest level to the finest, so that each passes on what it got from below. In
  // the opposite order, changes of the coarser levels would never reach the source.
  for (size_t i = levels.size(); i > 0; --i) levels[i - 1].applyTo(i > 1 ? levels[i - 2].pixels() : source, threads);
}

Status CoarseColors::create(void* pool, Threads threads, const VImage& image, int halvings) {
  Status status = luma_.create(pool, threads, plane(image), halvings);
  const ConstPlane pairs = plane(image, 1);
  for (int channel = 0; channel < 2 && status.ok(); ++channel) {
    auto& [before, after, coarser] = chroma_[channel];
    status = before.create(pool, pairs.width / 2, pairs.height);
    if (status.ok()) status = after.create(pool, pairs.width / 2, pairs.height);
    KELO_RETURN_IF_ERROR(status);
    const Plane samples = plane(*before);
    for (int y = 0; y < samples.height; ++y)
      for (int x = 0; x < samples.width; ++x) samples.row(y)[x] = pairs.row(y)[2 * x + channel];
    // One copy stays as it was and the other takes the changes; their difference is what the image
    // gets.
    copyPlane<uint8_t>(samples, plane(*after));
    // Chroma starts at half size, so it needs one halving less. With two halvings, a 640 x 480
    // image has luma of 160 x 120, and chroma goes from 320 x 240 to the same. With one, there are
    // no levels and the copy itself is changed.
    status = coarser.create(pool, threads, samples, halvings - 1);
  }
  return status;
}

YuvPlanes CoarseColors::pixels() {
  // Channel 0 is V and channel 1 is U, but the result takes U first.
  return {luma_.levels.back().pixels(), chroma_[1].coarsest(), chroma_[0].coarsest()};
}

void CoarseColors::applyTo(Threads threads, const VImage& image) {
  luma_.applyTo(threads, plane(image));
  // Coarse changes are gathered in the copy first, and reach the interleaved samples only below.
  for (Chroma& channel : chroma_) channel.coarser.applyTo(threads, plane(*channel.after));
  const Plane pairs = plane(image, 1);
  parallelRows(threads, pairs.height, 1, [&](int first, int end) {
    for (int channel = 0; channel < 2; ++channel)
      for (int y = first; y < end; ++y) {
        const uint8_t* __restrict before = plane(*chroma_[channel].before).row(y);
        const uint8_t* __restrict after = plane(*chroma_[channel].after).row(y);
        uint8_t* __restrict row = pairs.row(y) + channel;
        // A sample of 120 that was 100 before and is 110 after becomes 130. Samples without a
        // change keep their value.
        for (int x = 0, width = pairs.width / 2; x < width; ++x)
          row[2 * x] = saturateU8(row[2 * x] + after[x] - before[x]);
      }
  });
}

}  // namespace kelo
