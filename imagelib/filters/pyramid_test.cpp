#include <gtest/gtest.h>

#include "imagelib/filters/pyramid.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// Half the size, rounded up.
GuardedImage halfOf(const VImage& image) {
  return GuardedImage(kPixelGray, (image.i32Width + 1) / 2, (image.i32Height + 1) / 2, 5);
}

int reducedSlowly(const Plane& source, int x, int y) {
  constexpr int kWeights[] = {1, 2, 1};
  int sum = 0;
  for (int dy = -1; dy <= 1; ++dy)
    for (int dx = -1; dx <= 1; ++dx)
      sum += kWeights[dy + 1] * kWeights[dx + 1] *
             source.row(std::clamp(2 * y + dy, 0, source.height - 1))[std::clamp(2 * x + dx, 0, source.width - 1)];
  return sum;
}

// Samples in the middle of the range, so that no detail saturates.
void fillSoftly(GuardedImage& image, std::mt19937& random) {
  image.fillRandom(random);
  const Plane pixels = plane(*image);
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = 64 + pixels.row(y)[x] / 2;
}

TEST(Pyramid, givesTheSourceBack) {
  std::mt19937 random(1);
  const std::pair<int, int> sizes[] = {{2, 2}, {5, 3}, {3, 5}, {34, 18}, {101, 37}, {2050, 6}, {4099, 5}};
  for (const auto& [width, height] : sizes) {
    SCOPED_TRACE(::testing::Message() << width << " x " << height);
    GuardedImage source(kPixelGray, width, height), level(kPixelGray, width, height, 3);
    fillSoftly(source, random);
    VImgCpy(source.get(), level.get());
    GuardedImage reduced = halfOf(*source);
    VPyAnalysisBlk_U8(level.get(), level.get(), reduced.get());

    const Plane coarse = plane(*reduced);
    for (int y = 0; y < coarse.height; ++y)
      for (int x = 0; x < coarse.width; ++x)
        ASSERT_EQ(coarse.row(y)[x], reducedSlowly(plane(*source), x, y) / 16) << x << ", " << y;
    EXPECT_FALSE(testing::samePixels(plane(*source), plane(*level)));
    EXPECT_EQ(VPySynthesisBlk_U8(level.get(), {}, reduced.get(), level.get()), 0);
    EXPECT_TRUE(testing::samePixels(plane(*source), plane(*level)));
    EXPECT_TRUE(level.intact() && reduced.intact());
  }
}

TEST(Pyramid, theSkinSoftensOwnComesBackThroughTheVisionBase) {
  std::mt19937 random(2);
  GuardedImage source(kPixelGray, 68, 36), level(kPixelGray, 68, 36, 3), reduced(kPixelGray, 34, 18);
  fillSoftly(source, random);
  VImgCpy(source.get(), level.get());
  const auto block = [](const VImage& image) {
    return VBLK{image.ppu8Plane[0], image.pi32Pitch[0], image.i32Width, image.i32Height};
  };
  VBLK levels[] = {block(*level), block(*reduced)};
  ASSERT_EQ(SkinSoften_ozkPyrLaplacian_Neon(&levels[0], levels, 2, 256), 0);
  ASSERT_EQ(SkinSoften_ozkSynthesisBlock_Neon(&levels[0], 0, 68 | int64_t{36} << 32, &levels[1], &levels[0]), 0);
  EXPECT_TRUE(testing::samePixels(plane(*source), plane(*level)));
  EXPECT_EQ(SkinSoften_ozkPyrLaplacian_Neon(&levels[0], levels, 1, 256), 5);
}

TEST(Pyramid, aBrightDotSaturates) {
  for (const auto& [at, restored] : {std::pair{8, 190}, std::pair{9, 142}}) {
    GuardedImage image(kPixelGray, 20, 20);
    image.fill(0, 0);
    plane(*image).row(at)[at] = 255;
    GuardedImage reduced = halfOf(*image);
    VPyAnalysisBlk_U8(image.get(), image.get(), reduced.get());
    VPySynthesisBlk_U8(image.get(), {}, reduced.get(), image.get());
    EXPECT_EQ(plane(*image).row(at)[at], restored);
  }
}

TEST(Pyramid, rangesAndTypesKeepTheirRounding) {
  GuardedBlock<uint8_t> bytes(9, 9), halfBytes(5, 5);
  GuardedBlock<int32_t> words(9, 9), halfWords(5, 5);
  for (int i = 0; i < 81; ++i) bytes.at(i % 9, i / 9) = 0, words.at(i % 9, i / 9) = 0;
  bytes.at(4, 4) = 255, words.at(4, 4) = 255;
  VReduceBlock_U8(nullptr, bytes.plane().data, 12, 9, 9, 1, 5, 2, 3, halfBytes.plane().data, 8);
  VReduceBlock_i32(nullptr, words.plane().data, 12, 9, 9, 1, 5, 2, 3, halfWords.plane().data, 8);
  EXPECT_EQ(halfBytes.at(2, 2), 63);
  EXPECT_EQ(halfWords.at(2, 2), 64);
  EXPECT_EQ(halfBytes.at(0, 2), 0xCD) << "outside the range";
  EXPECT_EQ(halfBytes.at(2, 1), 0xCD) << "outside the range";

  const int16_t below[] = {-1, -1};
  int16_t doubled[4];
  VExpandBlock_i16(nullptr, doubled, 4, 0, 4, 0, 1, below, 2, 2, 1);
  EXPECT_EQ(doubled[0], -1);
  EXPECT_EQ(doubled[1], 0);

  std::mt19937 random(3);
  GuardedBlock<uint8_t> coarse(7, 4), wide(13, 8);
  GuardedBlock<float> coarseF(7, 4), wideF(13, 8);
  testing::fillRandom(coarse.plane(), random);
  for (int i = 0; i < 28; ++i) coarseF.at(i % 7, i / 7) = coarse.at(i % 7, i / 7);
  VExpandBlock_U8(nullptr, wide.plane().data, 16, 1, 13, 0, 8, coarse.plane().data, 10, 7, 4);
  VExpandBlock_f32(nullptr, wideF.plane().data, 16, 1, 13, 0, 8, coarseF.plane().data, 10, 7, 4);
  for (int y = 0; y < 8; ++y)
    for (int x = 1; x < 13; ++x) EXPECT_EQ(wide.at(x, y), static_cast<int>(wideF.at(x, y) + 0.5f)) << x << ", " << y;
  EXPECT_EQ(wide.at(0, 0), 0xCD);
}

}  // namespace
}  // namespace kelo
