/*
 * Holds each stage on the graphics processor against the main processor's result for the same
 * random picture. A test uploads a block, runs the stage on the image, does the same to the block
 * and compares the two with expectNear. The pyramid and the details are worked out here row by
 * row, while the other tests call the namesake. Pyramid and masks must agree exactly, the filters
 * within 1. The upload has to come before the block is changed, since most blocks serve as input
 * and as expected result.
 */
#include "engines/face_beauty/soften/opencl/stages.h"

#include <cstdlib>

#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/opencl/testing/planes.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/pyramid.h"
#include "imagelib/filters/sharpen.h"

namespace kelo {
namespace {

// Each stage beside its namesake on the main processor, which has slow models of its own.
using SoftenStagesCL = testing::StageTestCL;

TEST_F(SoftenStagesCL, pyramidGoesDownAndChangesComeUp) {
  // Odd and even sides, and a width of a single pixel: they halve to 31 x 24, 20 x 17 and 1 x 4.
  for (const auto& [width, height] : {std::pair(61, 47), std::pair(40, 33), std::pair(1, 7)}) {
    // The coarse picture has nothing to do with the fine one. It stands for a coarse level after
    // its filters, with large changes to carry up.
    const OwnedBlock fine = picture(width, height), coarse = picture((width + 1) / 2, (height + 1) / 2);
    const ImageCL image = commands_.upload(plane(*fine)), before = reduced(commands_, image);
    OwnedBlock expected;
    ASSERT_TRUE(expected.create(nullptr, coarse->i32Width, coarse->i32Height).ok());
    for (int y = 0; y < coarse->i32Height; ++y)
      reduceRow(plane(*fine), y, 0, coarse->i32Width, plane(*expected).row(y));
    expectNear(before, expected, 0);

    commands_.run("image_syn_f", image, before, commands_.upload(plane(*coarse)), image, width);
    std::vector<uint8_t> from(width), to(width);
    for (int y = 0; y < height; ++y) {
      expandRow(plane(*expected), y, 0, width, from.data());
      expandRow(plane(*coarse), y, 0, width, to.data());
      uint8_t* row = plane(*fine).row(y);
      // Only the change of the coarse level is added: 100 with 120 before and 130 after becomes
      // 110. The two are expanded separately, each with its own rounding, which a tolerance of 0
      // makes part of the result.
      for (int x = 0; x < width; ++x) row[x] = static_cast<uint8_t>(std::clamp(row[x] + to[x] - from[x], 0, 255));
    }
    expectNear(image, fine, 0);
  }
}

TEST_F(SoftenStagesCL, detailsAreSharpenedAndBlackHeadsFade) {
  // The margin gives the expansion real neighbours around the part. It is compared as well, so a
  // kernel that writes beyond the part fails the test.
  constexpr int kMargin = 4, kWidth = 41, kHeight = 27, kSharpen = 70, kFading = 90;
  const OwnedBlock fine = picture(kWidth + 2 * kMargin, kHeight + 2 * kMargin), kept = picture(kWidth, kHeight),
                   spots = picture(kWidth, kHeight);
  const ImageCL image = commands_.upload(plane(*fine)), coarse = reduced(commands_, image);
  // Mapped for reading only, so the kernel may read the coarse level in the meantime.
  const MappedCL<const uint8_t> mapped(commands_, coarse, CL_MAP_READ);
  // A view into the fine block, so the loop below turns that block into the expected result.
  const Plane own = plane(*fine).part(kMargin, kMargin, kWidth, kHeight);
  changeDetails(commands_, image, coarse, {kMargin, kMargin}, {kWidth, kHeight},
                {kSharpen, kFading, commands_.upload(plane(*kept)), commands_.upload(plane(*spots))});

  const DetailSharpener sharpener(kSharpen);
  std::vector<uint8_t> line(kWidth);
  for (int y = 0; y < kHeight; ++y) {
    expandRow(*mapped, kMargin + y, kMargin, kMargin + kWidth, line.data());
    for (int x = 0; x < kWidth; ++x) {
      const int before = own.row(y)[x] - line[x];
      // A mask of 255 keeps the detail as it was, and 0 takes the sharpened one in full.
      const int sharp = before + (sharpener(before) - before) * (255 - plane(*kept).row(y)[x]) / 255;
      // Limited before the fading, so that the detail is one that the sample can really show.
      const int detail = std::clamp(line[x] + sharp, 0, 255) - line[x];
      // Only dark details fade. 25500 is 100 percent of a full mask: with a fading of 90 and a
      // mask of 255, a detail of -40 is left with 2550 / 25500 of itself, which is -4.
      const int faded = detail < 0 ? detail * (25500 - kFading * plane(*spots).row(y)[x]) / 25500 : detail;
      own.row(y)[x] = static_cast<uint8_t>(line[x] + faded);
    }
  }
  expectNear(image, fine, 0);
}

TEST_F(SoftenStagesCL, masksAreReadWithoutSteps) {
  const OwnedBlock mask = picture(13, 9);
  // With 103 x 60 pixels the window covers columns -3 to 99 of 97 and rows 20 to 79 of 71, so it
  // leaves the frame on the left, on the right and below.
  LevelWindow window = {.left = -3, .top = 20, .frameWidth = 97, .frameHeight = 71};
  OwnedBlock expected;
  ASSERT_TRUE(expected.create(nullptr, 103, 60).ok());  // reaches beyond the frame
  window.pixels = plane(*expected);
  copyWeights(*mask, window, plane(*expected));
  expectNear(weightsOf(commands_, commands_.upload(plane(*mask)), window), expected, 0);
}

TEST_F(SoftenStagesCL, boxMeans) {
  // At a radius of 12 the box is 25 rows high in a picture of 29, so it is clipped almost
  // everywhere.
  for (const int radius : {1, 3, 12}) {
    const OwnedBlock block = picture(53, 29);
    const ImageCL image = commands_.upload(plane(*block));
    ASSERT_TRUE(smoothBox(nullptr, {}, plane(*block), plane(*block), radius, Quotient::kRounded).ok());
    smoothBox(commands_, image, radius);
    expectNear(image, block, 1);
  }
}

TEST_F(SoftenStagesCL, spotsMoveTowardsTheCurves) {
  const OwnedBlock luma = picture(80, 60, 9), strengths = picture(10, 8), skin = picture(10, 8);
  const LevelWindow window = {plane(*luma), 7, 5, 100, 90, 0};
  LightCurves curves;
  // Curves that differ clearly from each other: 100 goes to 130 or to 80. Brightening reaches its
  // limit of 255 from 197 on.
  for (int i = 0; i < 256; ++i) curves.brightening[i] = std::min(i * 1.3f, 255.0f), curves.darkening[i] = i * 0.8f;
  const ImageCL image = commands_.upload(plane(*luma));
  evenSpots(commands_, window, image, {commands_.upload(plane(*strengths)), commands_.upload(plane(*skin))}, curves,
            90);
  // Works on the luma block itself, through the window's pixels.
  ASSERT_TRUE(evenSpots(nullptr, window, *strengths, *skin, curves, 90).ok());
  expectNear(image, luma, 1);
}

TEST_F(SoftenStagesCL, guidedFilter) {
  for (const GuidedFilter how : {GuidedFilter{24, 4, 9e-4f}, GuidedFilter{12, 2, 3e-4f}, GuidedFilter{4, 1, 5e-4f}})
    for (const auto& [width, height] : {std::pair(88, 64), std::pair(91, 66)}) {
      const OwnedBlock block = picture(width, height);
      const ImageCL image = commands_.upload(plane(*block));
      filterGuided(commands_, image, how);
      ASSERT_TRUE(filterGuided({}, plane(*block), plane(*block), how).ok());
      expectNear(image, block, 1);
    }
}

TEST_F(SoftenStagesCL, nonLocalMeans) {
  using Search = NonLocalMeans::Search;
  constexpr int kMargin = 12, kWidth = 45, kHeight = 35;
  for (const NonLocalMeans how :
       {NonLocalMeans{Search::kOutward, 8, 3, 37, 20}, NonLocalMeans{Search::kOutward, 4, 3, 80, 0},
        NonLocalMeans{Search::kAll, 8, 5, 50, 10}, NonLocalMeans{Search::kAll, 4, 2, 10, 50}}) {
    const OwnedBlock block = picture(kWidth + 2 * kMargin, kHeight + 2 * kMargin), weights = picture(kWidth, kHeight);
    // Rows without any weight, beside others that have some.
    for (int y = 0; y < 10; ++y) std::fill_n(plane(*weights).row(y), kWidth, uint8_t{0});
    const ImageCL image = commands_.upload(plane(*block));
    filterNonLocal(commands_, image, {kMargin, kMargin}, commands_.upload(plane(*weights)), how);
    const VRECT region = {kMargin, kMargin, kMargin + kWidth, kMargin + kHeight};
    ASSERT_TRUE(filterNonLocal(nullptr, {}, plane(*block), region, how, weights.get()).ok());
    // The whole block is compared, including the margin that the filter must leave alone.
    expectNear(image, block, 1);
  }
}

}  // namespace
}  // namespace kelo
