/*
 * Runs the soften's stages as kernels on the graphics processor, through the commands that the
 * caller passes in. Most stages change their plane in place: a first kernel fills an image that
 * lives only for the stage, and a later kernel or copy brings the result back. Tables and missing
 * masks are uploaded as small images. No stage returns a status, so a failure has to be looked up
 * in the commands.
 */
#include "engines/face_beauty/soften/opencl/stages.h"

#include <algorithm>

#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/light/texture.h"
#include "imagelib/filters/sharpen.h"

namespace kelo {

// Sizes are rounded up, so that the last odd column or row keeps a pixel: 61 x 47 becomes 31 x 24.
ImageCL reduced(CommandsCL& commands, const ImageCL& fine) {
  ImageCL coarse = commands.create(SamplesCL::kBytes, (fine.width + 1) / 2, (fine.height + 1) / 2);
  commands.run("pyramid_down_y", coarse, fine, coarse);
  return coarse;
}

void changeDetails(CommandsCL& commands, const ImageCL& fine, const ImageCL& coarse, PointCL corner, PointCL size,
                   DetailChange change) {
  // One table for each sign, both indexed by the size of the detail: what becomes of -30 is in
  // dark[30].
  std::array<float, 256> bright, dark;
  const DetailSharpener sharpener(change.sharpenLevel);
  for (int i = 0; i < 256; ++i)
    bright[i] = static_cast<float>(sharpener(i)), dark[i] = static_cast<float>(sharpener(-i));
  const uint8_t nothing = 0;
  for (ImageCL* mask : {&change.isProtected, &change.blackHeads})
    if (!*mask) *mask = commands.upload(ConstPlane{&nothing, 1, 1, 1});  // its edge goes on
  commands.run("pyramid_syn_y", {size.x, size.y}, fine, coarse, corner, size, commands.upload(tableOf(bright)),
               commands.upload(tableOf(dark)), change.isProtected, change.blackHeads, change.fading);
}

// The kernel gets the window's corner and the frame's size because the mask spans the whole frame
// at a size of its own. The corner may be negative.
ImageCL weightsOf(CommandsCL& commands, const ImageCL& mask, const LevelWindow& window) {
  ImageCL weights = commands.create(SamplesCL::kBytes, window.pixels.width, window.pixels.height);
  commands.run("image_scale_f", weights, mask, weights, PointCL{window.left, window.top},
               PointCL{window.frameWidth, window.frameHeight});
  return weights;
}

void smoothBox(CommandsCL& commands, const ImageCL& plane, int radius) {
  // The sums need an image of their own with wider samples: a radius of 3 adds up to 49 bytes, at
  // most 12495. The plane is overwritten only once they are complete.
  const ImageCL sums = commands.create(SamplesCL::kSums, plane.width, plane.height);
  commands.run("box_sum", sums, plane, sums, radius);
  commands.run("box_mean", plane, sums, plane, radius);
}

void evenSpots(CommandsCL& commands, const LevelWindow& window, const ImageCL& luma, const SpotMasks& masks,
               const LightCurves& curves, int level) {
  const ImageCL strengths = weightsOf(commands, masks.strengths, window),
                skin = weightsOf(commands, masks.skin, window);
  const ImageCL marks = commands.create(SamplesCL::kBytes, luma.width, luma.height);
  const ImageCL before = commands.create(SamplesCL::kBytes, luma.width, luma.height);
  // The dark spots are searched in the luma that the bright ones have already left behind.
  for (const Spot spot : {Spot::kBright, Spot::kDark}) {
    const bool isBright = spot == Spot::kBright;
    const ImageCL weights = commands.upload(tableOf(spotWeights(spot)));
    const ImageCL curve = commands.upload(tableOf(isBright ? curves.darkening : curves.brightening));
    commands.run("cf_gen_mask", marks, luma, skin, weights, marks, SpotSearch::kReach);
    smoothBox(commands, marks, SpotSearch::kSoftness);
    // The next kernel writes the luma, so it reads its surroundings from this copy.
    commands.copy(luma, {}, before, {});
    commands.run("cf_process", luma, before, skin, marks, strengths, curve, luma, SpotSearch::kReach,
                 SpotSearch::kVisible, static_cast<float>(level) / 100, isBright ? 1 : -1);
  }
}

void filterGuided(CommandsCL& commands, const ImageCL& plane, const GuidedFilter& filter) {
  constexpr float kFullScale = 255 * 255;  // from the variance of samples in 0 to 1 to that of bytes
  // Rounded down, so the plane must be at least as large as the factor. With a factor of 4, 88 x
  // 64 is exactly four times 22 x 16 and is reduced, while 91 x 66 has a remainder and is resized.
  // A factor of 1 is resized too.
  const int width = plane.width / filter.factor, height = plane.height / filter.factor;
  const ImageCL small = commands.create(SamplesCL::kBytes, width, height);
  const ImageCL lines = commands.create(SamplesCL::kLines, width, height);
  const auto isPart = [&](int ratio) { return plane.width == ratio * width && plane.height == ratio * height; };
  commands.run(isPart(2) || isPart(4) ? "guide_reduce" : "guide_resize", small, plane, small);
  // A radius of 24 at a factor of 4 becomes 3 on the small plane, and an eps of 9e-4 becomes about
  // 58.5.
  commands.run("guide_gen_inter", lines, small, lines, filter.radius / filter.factor / 2, filter.eps * kFullScale);
  commands.run("guide_process", plane, plane, lines);
}

void filterNonLocal(CommandsCL& commands, const ImageCL& plane, PointCL corner, const ImageCL& weights,
                    const NonLocalMeans& filter) {
  // Filtered into an image of its own, so that neighbours are read as they were, and then copied
  // to the corner.
  const ImageCL result = commands.create(SamplesCL::kBytes, weights.width, weights.height);
  // A radius of -1 tells the kernel that the search is not the full one.
  const int radius = filter.search == NonLocalMeans::Search::kAll ? filter.radius : -1;
  const auto side = static_cast<size_t>(filter.blockSize);
  // The last value is the filter's share of 256: keeping 0 percent gives 256, keeping 50 gives
  // 128.
  commands.runInGroups({side, side}, "nl_filter", result, plane, corner, weights, result, radius, filter.distanceScale,
                       256 - filter.keep * 256 / 100);
  commands.copy(result, {}, plane, corner);
}

}  // namespace kelo
