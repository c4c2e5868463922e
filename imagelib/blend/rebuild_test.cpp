/*
 * Compares rebuilt frames with the sum of the source and a separately computed edit, sample by
 * sample. For the bilinear factor 4 the reference is the formula in fourfold; for the rest it is
 * VImgResize, on which the rebuild's other way is expected to agree. Further tests pin down when
 * the record of strips is read and which arguments are refused with which code.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <tuple>

#include "imagelib/base/result.h"
#include "kelo/blend.h"
#include "kelo/resize.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::fillRandom;
using testing::GuardedImage;

// A sample of a plane enlarged by four, the first pixels on each other.
int fourfold(const Plane& low, int channels, int x, int y) {
  // Neighbours beyond the right or lower edge fall back on the last pixel. In a chroma row, x = 13
  // is the second channel of pixel 6, which lies in reduced column 1 at phase 2.
  const int column = x / channels / 4, right = std::min(column + 1, low.width / channels - 1), i = x / channels % 4;
  const int row = y / 4, below = std::min(row + 1, low.height - 1), j = y % 4;
  const auto at = [&](int atRow, int atColumn) { return low.row(atRow)[atColumn * channels + x % channels]; };
  // Rounds once, over both directions together, as the rebuild does: its step between rows keeps
  // the full sum.
  return ((4 - j) * ((4 - i) * at(row, column) + i * at(row, right)) +
          j * ((4 - i) * at(below, column) + i * at(below, right)) + 8) /
         16;
}

TEST(Rebuild, carriesTheEditAndKeepsTheDetail) {
  std::mt19937 random(8);
  // The first two rows take the fourfold way. Factor 2 and the nearest mode each miss one of its
  // conditions and take the general one.
  for (const auto& [factor, width, height, mode] : {std::tuple{4, 48, 32, kResizeBilinear},
                                                    {4, 2096, 20, kResizeBilinear},  // more than one piece a row
                                                    {2, 48, 16, kResizeBilinear},
                                                    {4, 48, 16, kResizeNearest}}) {
    SCOPED_TRACE(::testing::Message() << "factor " << factor << ", " << height << " rows, mode " << mode);
    GuardedImage frame(kPixelNV21, width, height), out(kPixelNV21, width, height, 3);
    // The reduced images stand for 32 rows whatever the frame's height, so a lower frame is a
    // strip of a larger picture.
    GuardedImage before(kPixelNV21, width / factor, 32 / factor), after(kPixelNV21, width / factor, 32 / factor, 3);
    GuardedImage enlargedBefore(kPixelNV21, width, 32), enlargedAfter(kPixelNV21, width, 32);
    for (GuardedImage* image : {&frame, &before, &after}) image->fillRandom(random);
    // The strip is the lowest one. With 20 rows and factor 4 it begins at reduced row 3, an odd
    // one, so its chroma starts between two reduced rows.
    const int64_t lowRow = (32 - height) / factor;
    ASSERT_EQ(VImgRebuild(nullptr, frame.get(), before.get(), after.get(), lowRow, mode, out.get(), nullptr), kOk);
    VImgResize(nullptr, before.get(), enlargedBefore.get(), mode);
    VImgResize(nullptr, after.get(), enlargedAfter.get(), mode);
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < height >> i; ++y)
        for (int x = 0; x < width; ++x) {
          // The row in the enlarged plane, where the strip's offset is halved for chroma: 12 for
          // luma is 6 there.
          const int row = y + ((32 - height) >> i);
          const auto enlarged = [&](GuardedImage& low, GuardedImage& whole) {
            return factor == 4 && mode == kResizeBilinear ? fourfold(plane(*low, i), i + 1, x, row)
                                                          : plane(*whole, i).row(row)[x];
          };
          const int edit = enlarged(after, enlargedAfter) - enlarged(before, enlargedBefore);
          // The edit is added unclamped and cut to a byte at the end; clamping it earlier would
          // lose negative edits.
          ASSERT_EQ(plane(*out, i).row(y)[x], std::clamp(plane(*frame, i).row(y)[x] + edit, 0, 255))
              << "plane " << i << ": " << x << ", " << y;
        }
    EXPECT_TRUE(out.intact());
  }
}

TEST(Rebuild, readsTheRecordOfStripsOnlyWhereOthersMayWait) {
  GuardedImage frame(kPixelNV21, 48, 32), out(kPixelNV21, 48, 32), half(kPixelNV21, 24, 16), quarter(kPixelNV21, 12, 8);
  // Index 7 of 0 strips is refused wherever the record is read, so kOk shows that it wasn't.
  VSTRIPSYNC unread = {nullptr, 7, 0};
  // In place, but by four.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), quarter.get(), quarter.get(), 0, 1, frame.get(), &unread), kOk);
  // By two, but into another image.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), half.get(), half.get(), 0, 1, out.get(), &unread), kOk);
  int64_t done[2] = {};
  VSTRIPSYNC sync = {done, 1, 2};
  // In place and by two: now the record counts, and the word of strip 1 has to be set.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), half.get(), half.get(), 0, 1, frame.get(), &sync), kOk);
  EXPECT_EQ(done[1], 1);
}

TEST(Rebuild, refusesWhatDoesntFit) {
  testing::LogCapture log;
  GuardedImage frame(kPixelNV21, 48, 32), low(kPixelNV21, 24, 16), lower(kPixelNV21, 24, 8), gray(kPixelGray, 48, 32),
      lowGray(kPixelGray, 24, 16);
  int64_t done[1] = {};
  VSTRIPSYNC sync = {done, 1, 1};
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), nullptr, low.get(), 0, 1, frame.get(), nullptr), kNullArgument);
  // The images before and after the edit differ in height.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), low.get(), lower.get(), 0, 1, frame.get(), nullptr), kInvalidValue);
  // Doubled, 8 reduced rows make 16, too few for the frame's 32.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), lower.get(), lower.get(), 0, 1, frame.get(), nullptr), kInvalidValue);
  // Strip 1 doesn't exist in a record of one strip.
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), low.get(), low.get(), 0, 1, frame.get(), &sync), kInvalidValue);
  // The sizes fit here, so the call gets as far as the check of the format.
  EXPECT_EQ(VImgRebuild(nullptr, gray.get(), lowGray.get(), lowGray.get(), 0, 1, gray.get(), nullptr), kFormatMismatch);
  // Chroma needs even sizes.
  for (const auto& [width, height, lowWidth, lowHeight] :
       {std::array{5, 2, 1, 1}, {4, 2, 1, 1}, {12, 8, 3, 2}, {8, 12, 2, 3}, {8, 5, 2, 2}}) {
    GuardedImage odd(kPixelNV21, width, height), lowOdd(kPixelNV21, lowWidth, lowHeight);
    // Sizes are checked before the way is chosen, so both modes must give the same answer.
    for (const uint32_t mode : {kResizeNearest, kResizeBilinear})
      EXPECT_EQ(VImgRebuild(nullptr, odd.get(), lowOdd.get(), lowOdd.get(), 0, mode, odd.get(), nullptr), kInvalidValue)
          << width << " x " << height << " from " << lowWidth << " x " << lowHeight;
  }
  // This entry takes no factor but four, and here it is two.
  EXPECT_EQ(VImageRebuild_Bilinear_NV21_NEON(frame.get(), low.get(), low.get(), frame.get(), 0, nullptr),
            kInvalidValue);
}

}  // namespace
}  // namespace kelo
