/*
 * Runs each OpenCL stage of the softening and its counterpart on the main processor over the same
 * generated pictures and compares the results pixel by pixel. The pictures are uploaded before the
 * processor's version runs, because that one often works in place and its block then serves as the
 * expected result. Stages in whole numbers must match exactly; those with means or fractions may
 * be off by one.
 */
#include "engines/skin_soften/opencl/stages.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <random>

#include "engines/skin_soften/light/spots.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {
namespace {

// Each stage beside its namesake on the main processor, which has slow models of its own.
class SoftenStagesCL : public ::testing::Test {
 protected:
  // The working folder is set before the shared processor is asked for, and it stays set for
  // whatever runs later in the same process.
  static SkinSoftenCL& processor() {
    std::filesystem::current_path(OPENCL_FOLDER);
    return SkinSoftenCL::shared();
  }

  // Soft shapes with noise, as skin has them.
  OwnedBlock picture(int width, int height, int noise = 6) {
    // With the default noise the values stay within 120 - 96 = 24 and 120 + 96 = 216, so the cast
    // to a byte can't wrap. Much more noise would need a clamp.
    OwnedBlock block;
    EXPECT_TRUE(block.create(nullptr, width, height).ok());
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        plane(*block).row(y)[x] = static_cast<uint8_t>(120 + 90 * std::sin(x * 0.09) * std::cos(y * 0.07) +
                                                       static_cast<int>(random_() % (2 * noise + 1)) - noise);
    return block;
  }

  void expectNear(const ImageCL& image, const OwnedBlock& expected, int tolerance) {
    const MappedCL<const uint8_t> mapped(commands_, image, CL_MAP_READ);
    ASSERT_TRUE(mapped) << commands_.status().foreign;
    // The sizes come first, since the loop reads both blocks by the image's size. A failed
    // assertion leaves only this helper; the test itself goes on.
    ASSERT_EQ((*mapped).width, expected->i32Width);
    ASSERT_EQ((*mapped).height, expected->i32Height);
    for (int y = 0; y < image.height; ++y)
      for (int x = 0; x < image.width; ++x)
        ASSERT_NEAR((*mapped).row(y)[x], plane(*expected).row(y)[x], tolerance) << x << ", " << y;
  }

  // The fixed seed gives each test the same pictures in each run, as long as the order of its
  // calls to picture stays the same.
  std::mt19937 random_{1};
  CommandsCL commands_{processor()};
};

TEST_F(SoftenStagesCL, pyramidGoesDownAndChangesComeUp) {
  // Odd sides and a single column test the rounding up of halves: 61 by 47 becomes 31 by 24, and 1
  // by 7 becomes 1 by 4.
  for (const auto& [width, height] : {std::pair(61, 47), std::pair(40, 33), std::pair(1, 7)}) {
    const OwnedBlock fine = picture(width, height), coarse = picture((width + 1) / 2, (height + 1) / 2);
    const ImageCL image = commands_.upload(plane(*fine)), before = reduced(commands_, image);
    OwnedBlock expected;
    ASSERT_TRUE(expected.create(nullptr, coarse->i32Width, coarse->i32Height).ok());
    for (int y = 0; y < coarse->i32Height; ++y)
      reduceRow(plane(*fine), y, 0, coarse->i32Width, plane(*expected).row(y));
    expectNear(before, expected, 0);

    // An unrelated picture stands in for the changed coarse level. The image is input and output
    // at once: each pixel gains the enlarged new level less the enlarged old one, clamped to a
    // byte as in the loop below.
    commands_.run("image_syn_f", image, before, commands_.upload(plane(*coarse)), image);
    std::vector<uint8_t> from(width), to(width);
    for (int y = 0; y < height; ++y) {
      expandRow(plane(*expected), y, 0, width, from.data());
      expandRow(plane(*coarse), y, 0, width, to.data());
      uint8_t* row = plane(*fine).row(y);
      for (int x = 0; x < width; ++x) row[x] = static_cast<uint8_t>(std::clamp(row[x] + to[x] - from[x], 0, 255));
    }
    expectNear(image, fine, 0);
  }
}

TEST_F(SoftenStagesCL, masksAreReadWithoutSteps) {
  const OwnedBlock mask = picture(13, 9);
  LevelWindow window = {.left = -3, .top = 20, .frameWidth = 97, .frameHeight = 71};
  OwnedBlock expected;
  // The window covers columns -3 to 99 and rows 20 to 79 of a frame of 97 by 71, so it leaves the
  // frame at the left, at the right and at the bottom.
  ASSERT_TRUE(expected.create(nullptr, 103, 60).ok());  // reaches beyond the frame
  window.pixels = plane(*expected);
  copyWeights(*mask, window, plane(*expected));
  expectNear(weightsOf(commands_, commands_.upload(plane(*mask)), window), expected, 0);
}

TEST_F(SoftenStagesCL, boxMeans) {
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
  // The brightening curve reaches its cap of 255 at 197, as 196 * 1.3 is still 254.8.
  for (int i = 0; i < 256; ++i) curves.brightening[i] = std::min(i * 1.3f, 255.0f), curves.darkening[i] = i * 0.8f;
  const ImageCL image = commands_.upload(plane(*luma));
  evenSpots(commands_, window, image, {commands_.upload(plane(*strengths)), commands_.upload(plane(*skin))}, curves,
            90);
  ASSERT_TRUE(CFLightCurvePorcess(nullptr, window, *strengths, *skin, curves, 90).ok());
  expectNear(image, luma, 1);
}

TEST_F(SoftenStagesCL, guidedFilter) {
  for (const GuidedFilter how : {GuidedFilter{24, 4, 9e-4f}, GuidedFilter{12, 2, 3e-4f}, GuidedFilter{4, 1, 5e-4f}}) {
    const OwnedBlock block = picture(88, 64);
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
    // Ten rows without weight make both versions meet pixels that carry none beside pixels that
    // do.
    for (int y = 0; y < 10; ++y) std::fill_n(plane(*weights).row(y), kWidth, uint8_t{0});
    const ImageCL image = commands_.upload(plane(*block));
    filterNonLocal(commands_, image, {kMargin, kMargin}, commands_.upload(plane(*weights)), how);
    const VRECT region = {kMargin, kMargin, kMargin + kWidth, kMargin + kHeight};
    ASSERT_TRUE(filterNonLocal(nullptr, {}, plane(*block), region, how, weights.get()).ok());
    // Compares the margin as well, so a stage that treated pixels outside the region differently
    // would show.
    expectNear(image, block, 1);
  }
}

}  // namespace
}  // namespace kelo
