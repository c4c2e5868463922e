/*
 * Checks the library's pyramid functions against slow versions that work out one sample at a time
 * in double precision. The slow versions return a plain sum or take the rounding as an argument,
 * so the same code serves bytes, wider integers and floats. Analysis is compared with them first,
 * and its detail and coarse plane then feed the checks of synthesis and of work done in strips.
 * Several calls overwrite their own input, so the order of copying, calling and comparing matters.
 * The guarded images also show whether a call wrote outside its plane.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <cstring>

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

// Sixteen times the reduced sample.
template <class T>
double reducedSlowly(const PlaneOf<T>& source, int x, int y) {
  constexpr int kWeights[] = {1, 2, 1};
  double sum = 0;
  for (int dy = -1; dy <= 1; ++dy)
    for (int dx = -1; dx <= 1; ++dx)
      sum += kWeights[dy + 1] * kWeights[dx + 1] *
             source.row(std::clamp(2 * y + dy, 0, source.height - 1))[std::clamp(2 * x + dx, 0, source.width - 1)];
  return sum;
}

// The mean of the one, two or four samples around; mean(sum, count) rounds it.
template <class T, class Mean>
double expandedSlowly(const PlaneOf<T>& coarse, int x, int y, Mean&& mean) {
  // Only the right neighbour is clamped, so the coarse plane must be at least half the size
  // rounded up.
  const int left = x / 2, right = std::min((x + 1) / 2, coarse.width - 1);
  const T *upper = coarse.row(y / 2), *lower = coarse.row(std::min((y + 1) / 2, coarse.height - 1));
  const double corner = upper[left], across = corner + upper[right], down = corner + lower[left];
  // An even column needs no neighbour to the right: it is a coarse sample itself on even rows and
  // the mean of two on odd ones.
  if (x % 2 == 0) return y % 2 ? mean(down, 2) : corner;
  return y % 2 ? mean(across + lower[left] + lower[right], 4) : mean(across, 2);
}

// Halves go up, for negative sums as well: -3 over 2 gives -1.
double roundedMean(double sum, int count) { return std::floor(sum / count + 0.5); }

// Sharpened pyramids round the columns' means before that of the rows.
double expandedInSteps(const Plane& coarse, int x, int y) {
  const int left = x / 2, right = std::min((x + 1) / 2, coarse.width - 1);
  const auto column = [&](int at) {
    return roundedMean(coarse.row(y / 2)[at] + coarse.row(std::min((y + 1) / 2, coarse.height - 1))[at], 2);
  };
  return roundedMean(column(left) + column(right), 2);
}

TEST(Pyramid, splitsAnImageAndPutsItTogether) {
  std::mt19937 random(1);
  // Odd and even sizes differ in whether the last row and column have a coarse neighbour after
  // them. Widths 2050 and 4099 halve to 1025 and 2050, more than the 1024 samples that pyramid.cpp
  // works on at a time.
  const std::pair<int, int> sizes[] = {{2, 2}, {5, 3}, {3, 5}, {34, 18}, {101, 37}, {2050, 6}, {4099, 5}};
  for (const auto& [width, height] : sizes)
    for (const int gain : {0, 256, 300}) {  // 0 for the plain pyramid
      SCOPED_TRACE(::testing::Message() << width << " x " << height << ", gain " << gain);
      GuardedImage source(kPixelGray, width, height), level(kPixelGray, width, height, 3);
      // The analysis below replaces level with its detail, so source keeps the samples to compare
      // with.
      VImgCpy(source.fillRandom(random).get(), level.get());
      GuardedImage reduced = halfOf(*source);
      if (gain)
        ASSERT_EQ(VPyrLaplacian_process(level.get(), level.get(), reduced.get(), gain), 0);
      else
        VPyAnalysisBlk_U8(level.get(), level.get(), reduced.get());

      const Plane before = plane(*source), detail = plane(*level), coarse = plane(*reduced);
      for (int y = 0; y < coarse.height; ++y)
        for (int x = 0; x < coarse.width; ++x)
          ASSERT_EQ(coarse.row(y)[x], std::floor(reducedSlowly(before, x, y) / 16)) << x << ", " << y;
      const auto expanded = [&](int x, int y) {
        return static_cast<int>(gain ? expandedInSteps(coarse, x, y) : expandedSlowly(coarse, x, y, roundedMean));
      };
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
          // The integer division drops the fraction toward zero, as the gain does: 5 * 300 / 256
          // is 5 and -5 gives -5.
          const int difference = (before.row(y)[x] - expanded(x, y)) * (gain ? gain : 256) / 256;
          ASSERT_EQ(static_cast<int8_t>(detail.row(y)[x]), std::clamp(difference, -128, 127)) << x << ", " << y;
        }
      EXPECT_TRUE(level.intact() && reduced.intact());
      // Even a gain of 256 rounds in two steps, which the one-step synthesis does not undo.
      if (gain) continue;

      GuardedImage whole(kPixelGray, width, height), strips(kPixelGray, width, height);
      EXPECT_EQ(VPySynthesisBlk_U8(level.get(), {}, reduced.get(), whole.get()), 0);
      // The result is compared with detail plus expansion, not with the source, because random
      // samples can saturate: 255 over an expansion of 50 is stored as 127 and comes back as 177.
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
          ASSERT_EQ(plane(*whole).row(y)[x],
                    std::clamp(static_cast<int8_t>(detail.row(y)[x]) + expanded(x, y), 0, 255));

      const auto forStrips = [&](auto&& work) {
        // The second strip can start on an odd row, as with a height of 18, where it starts at 9
        // between two coarse rows. The strips must still join to the same plane as one call.
        for (const auto& [top, bottom] : {std::pair{0, height / 2}, {height / 2, height}}) work(top, bottom);
      };
      forStrips([&](int top, int bottom) {
        VAnalysisBlock_U8(nullptr, before.data, plane(*strips).data, before.pitch, 0, width, top, bottom, coarse.data,
                          coarse.pitch, coarse.width, coarse.height);
      });
      EXPECT_TRUE(testing::samePixels(plane(*strips), detail));
      forStrips([&](int top, int bottom) {
        // Reads and writes the same plane, so from here on detail holds the synthesised image.
        VSynthesisBlock_U8(nullptr, detail.data, detail.pitch, detail.data, detail.pitch, 0, width, top, bottom,
                           coarse.data, coarse.pitch, coarse.width, coarse.height);
      });
      EXPECT_TRUE(testing::samePixels(plane(*whole), detail));
      EXPECT_TRUE(whole.intact() && strips.intact() && level.intact());
    }
}

TEST(Pyramid, goesDownLevelByLevel) {
  std::mt19937 random(2);
  GuardedImage source(kPixelGray, 37, 21), half(kPixelGray, 19, 11), quarter(kPixelGray, 10, 6);
  source.fillRandom(random);
  for (const bool plain : {true, false}) {
    VImage* levels = nullptr;
    // The levels have to be built before the expected ones, since the calls below turn source and
    // then half into their own detail. The second round starts from what the first left in source.
    ASSERT_EQ(VBuildGaussPyramid_U8(source.get(), &levels, 3), 0);
    if (plain) {
      VPyAnalysisBlk_U8(source.get(), source.get(), half.get());
      VPyAnalysisBlk_U8(half.get(), half.get(), quarter.get());
    } else {
      // Fills the levels allocated above, which is why they are built in both rounds.
      ASSERT_EQ(VPyrLaplacian(source.get(), 0, 0, &levels, 3, 200), 0);
      VPyrLaplacian_process(source.get(), source.get(), half.get(), 200);
      VPyrLaplacian_process(half.get(), half.get(), quarter.get(), 200);
    }
    // The first two levels are expected to hold detail, and only the last one reduced samples.
    const VImage* expected[] = {source.get(), half.get(), quarter.get()};
    for (int i = 0; i < 3; ++i) {
      EXPECT_TRUE(testing::samePixels(plane(levels[i]), plane(*expected[i]))) << i;
      // The caller owns each level's samples as well as the array, so both are freed, the samples
      // first.
      std::free(levels[i].ppu8Plane[0]);
    }
    std::free(levels);
  }
  VImage* levels = nullptr;
  EXPECT_EQ(VBuildGaussPyramid_U8(source.get(), &levels, 0), 5);
}

TEST(Pyramid, theSkinSoftensOwnComesBackThroughTheVisionBase) {
  std::mt19937 random(3);
  GuardedImage source(kPixelGray, 68, 36), level(kPixelGray, 68, 36, 3), reduced(kPixelGray, 34, 18);
  source.fillRandom(random);
  // Samples from 64 to 191 have means in the same range, so no difference exceeds 127 and the
  // round trip must be exact.
  for (int y = 0; y < 36; ++y)  // in the middle of the range, so that no detail saturates
    for (int x = 0; x < 68; ++x) plane(*source).row(y)[x] = 64 + plane(*source).row(y)[x] / 2;
  VImgCpy(source.get(), level.get());
  const auto block = [](const VImage& image) {
    // The block points at the image's own samples, so what the calls write shows up in level and
    // reduced.
    return VBLK{image.ppu8Plane[0], image.pi32Pitch[0], image.i32Width, image.i32Height};
  };
  VBLK levels[] = {block(*level), block(*reduced)};
  ASSERT_EQ(SkinSoften_ozkPyrLaplacian_Neon(&levels[0], levels, 2, 256), 0);
  // The size travels in one 64-bit number, the width in the lower half and the height in the
  // upper. The cast is needed because an int cannot be shifted by 32.
  ASSERT_EQ(SkinSoften_ozkSynthesisBlock_Neon(&levels[0], 0, 68 | int64_t{36} << 32, &levels[1], &levels[0]), 0);
  EXPECT_TRUE(testing::samePixels(plane(*source), plane(*level)));
  EXPECT_EQ(SkinSoften_ozkPyrLaplacian_Neon(&levels[0], levels, 1, 256), 5);
}

// round(sum, count) is how the type divides when it is halved, mean(sum, count) when it is doubled.
template <class T, class Reduce, class Expand, class Round, class Mean>
void expectRange(Reduce reduce, Expand expand, Round round, Mean mean) {
  SCOPED_TRACE(::testing::PrintToString(T{1}) + " of " + std::to_string(sizeof(T)) + " bytes");
  std::mt19937 random(4);
  // Thirteen by nine halves to 7 x 5, rounded up, and doubles to 25 x 17, so that the last row and
  // column lie on coarse ones.
  GuardedBlock<T> source(13, 9), half(7, 5), twice(25, 17);
  // The values run from -30000 to 30000, which fits int16_t; for uint8_t the conversion wraps them
  // into bytes.
  for (int i = 0; i < 13 * 9; ++i)
    source.at(i % 13, i / 13) = static_cast<T>(static_cast<int>(random() % 60001) - 30000);
  const PlaneOf<T> from = source.plane(), small = half.plane(), large = twice.plane();
  // Only columns 1 to 5 and rows 2 to 4 are asked for, and below columns 3 to 24 and rows 1 to 15,
  // so both calls start away from the corner.
  reduce(nullptr, from.data, from.pitch, 13, 9, 1, 6, 2, 5, small.data, small.pitch);
  expand(nullptr, large.data, large.pitch, 3, 25, 1, 16, from.data, from.pitch, 13, 9);
  T unwritten;
  // Samples outside the range must still hold this byte pattern. As a float it is an ordinary
  // number, not a NaN, so it compares equal to itself.
  memset(&unwritten, 0xCD, sizeof unwritten);
  for (int y = 0; y < 5; ++y)
    for (int x = 0; x < 7; ++x)
      ASSERT_EQ(half.at(x, y), x >= 1 && x < 6 && y >= 2 ? T(round(reducedSlowly(from, x, y), 16)) : unwritten)
          << x << ", " << y;
  for (int y = 0; y < 17; ++y)
    for (int x = 0; x < 25; ++x)
      ASSERT_EQ(twice.at(x, y), x >= 3 && y >= 1 && y < 16 ? T(expandedSlowly(from, x, y, mean)) : unwritten)
          << x << ", " << y;
  EXPECT_TRUE(half.intact() && twice.intact());
}

TEST(Pyramid, eachTypeRoundsInItsOwnWay) {
  // Sums of sixteen such values stay below 2^24, so float holds the quotients exactly and can be
  // compared without tolerance.
  const auto exact = [](double sum, int count) { return sum / count; };
  const auto down = [](double sum, int count) { return std::floor(sum / count); };
  const auto towardZero = [](double sum, int count) { return std::trunc(sum / count); };
  // A sum of -5 over 4 becomes (-5 + 2) / 4 and drops to 0, where roundedMean gives -1.
  const auto upThenTowardZero = [](double sum, int count) { return std::trunc((sum + count / 2) / count); };
  // Halving a sum of 24 over 16 gives 1 for the bytes and int16_t, 2 for int32_t and 1.5 for
  // float; for -20 over 16, int16_t gives -1 where rounding down would give -2.
  expectRange<uint8_t>(VReduceBlock_U8, VExpandBlock_U8, down, roundedMean);
  expectRange<int16_t>(VReduceBlock_i16, VExpandBlock_i16, towardZero, upThenTowardZero);
  expectRange<int32_t>(VReduceBlock_i32, VExpandBlock_i32, roundedMean, upThenTowardZero);
  expectRange<float>(VReduceBlock_f32, VExpandBlock_f32, exact, exact);
}

}  // namespace
}  // namespace kelo
