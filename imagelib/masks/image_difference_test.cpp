/*
 * Subtracts images, adds the differences back and compares the results with the originals or with
 * values computed per sample. Other cases cover wrong formats, rows that are too short and regions
 * with odd edges.
 */
#include "kelo/masks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "testing/guarded_image.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

TEST(ImageDifference, SixteenBitsBringTheImageBack) {
  std::mt19937 random(7);
  GuardedImage a(kPixelNV21, 38, 22), b(kPixelNV21, 38, 22, 2), sum(kPixelNV21, 38, 22, 5);
  GuardedImage difference(kPixelNV21_16, 38, 22);
  a.fillRandom(random);
  b.fillRandom(random);
  ASSERT_EQ(VImgSub_I16(a.get(), b.get(), difference.get()), 0);
  ASSERT_EQ(VImgAdd_I16(b.get(), difference.get(), sum.get()), 0);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(samePixels(plane(*sum, i), plane(*a, i)));
  // Here b is both input and output, and must equal a afterwards.
  ASSERT_EQ(VImgAdd_I16(b.get(), difference.get(), b.get()), 0);
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(samePixels(plane(*b, i), plane(*a, i)));
  EXPECT_TRUE(difference.intact() && sum.intact() && b.intact());

  // A byte image in place of the 16-bit difference gives -1, but a first image other than NV21
  // gives -4.
  EXPECT_EQ(VImgSub_I16(a.get(), b.get(), sum.get()), -1);
  EXPECT_EQ(VImgSub_I16(difference.get(), b.get(), difference.get()), -4);
  EXPECT_EQ(VImgAdd_I16(a.get(), b.get(), sum.get()), -4) << "a difference of half the bytes";
}

TEST(ImageDifference, ImagesWhoseRowsAreTooShortAreRefused) {
  const auto refuses = [](auto* combine, uint32_t second, uint32_t third) {
    for (int shortened = 0; shortened < 3; ++shortened)
      for (int plane = 0; plane < 2; ++plane) {
        GuardedImage images[] = {{kPixelNV21, 38, 22}, {second, 38, 22}, {third, 38, 22}};
        // A row needs 38 samples, so 37 is one too few. The images are made anew for each case,
        // which leaves one bad pitch at a time.
        images[shortened]->pi32Pitch[plane] = 37;
        EXPECT_EQ(combine(images[0].get(), images[1].get(), images[2].get()), -4) << shortened << ", plane " << plane;
      }
  };
  refuses(VImgSub, kPixelNV21, kPixelNV21);
  refuses(VImgAdd, kPixelNV21, kPixelNV21);
  refuses(VImgSub_I16, kPixelNV21, kPixelNV21_16);
  refuses(VImgAdd_I16, kPixelNV21_16, kPixelNV21);
}

TEST(ImageDifference, SignedBytesSaturate) {
  std::mt19937 random(8);
  GuardedImage a(kPixelNV21, 38, 22), b(kPixelNV21, 38, 22, 2), difference(kPixelNV21, 38, 22), sum(kPixelNV21, 38, 22);
  ASSERT_EQ(VImgSub(a.fillRandom(random).get(), b.fillRandom(random).get(), difference.get()), 0);
  ASSERT_EQ(VImgAdd(b.get(), difference.get(), sum.get()), 0);
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < 22 >> i; ++y)
      for (int x = 0; x < 38; ++x) {
        // With 200 in a and 50 in b the step is 127 instead of 150 and the sum 177. It lies
        // between the two samples, so the expected sum needs no clamping.
        const int from = plane(*b, i).row(y)[x], step = std::clamp(plane(*a, i).row(y)[x] - from, -128, 127);
        ASSERT_EQ(static_cast<int8_t>(plane(*difference, i).row(y)[x]), step) << x << "," << y;
        ASSERT_EQ(plane(*sum, i).row(y)[x], from + step) << x << "," << y;
      }
  ASSERT_EQ(VImgAdd(a.get(), difference.get(), a.get()), 0);
  EXPECT_TRUE(difference.intact() && sum.intact() && a.intact());
}

TEST(ImageDifference, RegionsAreTakenInPairs) {
  GuardedImage a(kPixelNV21, 8, 8), b(kPixelNV21, 8, 8), difference(kPixelNV21_16, 8, 8);
  for (int i = 0; i < 2; ++i) {
    a.fill(i, 3);
    b.fill(i, 5);
  }
  // The second region has a single row, less than a pair, so it must change nothing.
  const VRECT region = {1, 1, 6, 6}, empty = {0, 5, 8, 6};
  ASSERT_EQ(VImgSub_I16_ROI(a.get(), b.get(), &empty, difference.get()), 0);
  ASSERT_EQ(VImgSub_I16_ROI(a.get(), b.get(), &region, difference.get()), 0);
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < 8 >> i; ++y)
      for (int x = 0; x < 8; ++x) {
        const auto* row = reinterpret_cast<const int16_t*>(plane(*difference, i).row(y));
        // Five columns and rows are cut to four: luma 1 to 4 both ways, chroma the same columns in
        // rows 0 and 1. The difference there is 3 - 5 = -2.
        const bool isInside = x >= 1 && x < 5 && (i ? y < 2 : y >= 1 && y < 5);
        EXPECT_EQ(row[x] == -2, isInside) << "plane " << i << ": " << x << "," << y;
      }

  GuardedImage odd(kPixelNV21, 7, 4), oddDifference(kPixelNV21_16, 7, 4);
  // Of 7 columns 6 can be paired; from column 1 on that leaves 5, cut to 4.
  const VRECT toTheEdge = {1, 0, 7, 4};
  ASSERT_EQ(VImgSub_I16_ROI(odd.get(), odd.get(), &toTheEdge, oddDifference.get()), 0);
  EXPECT_TRUE(oddDifference.intact());
}

}  // namespace
