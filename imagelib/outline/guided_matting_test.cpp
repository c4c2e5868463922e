/*
 * Runs the exported matting function on a synthetic picture with one vertical edge and a coarse
 * mask whose edge lies four columns beside it. The tests check that the result's edge moves to the
 * picture's, that flat areas stay flat, and that sizes and formats may differ. The choice of
 * radius can't be seen from outside, so it is tested by comparing results with one made at the
 * wide radius.
 */
#include <gtest/gtest.h>

#include <vector>

#include "imagelib/base/landmarks.h"
#include "imagelib/base/result.h"
#include "kelo/color.h"
#include "kelo/outline.h"
#include "kelo/resize.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

constexpr int kSide = 256, kEdge = 100;

// The picture is bright from column 100 on, the mask, in coarse samples, from column 96 on.
class GuidedMatting : public ::testing::Test {
 protected:
  GuidedMatting() {
    // Chroma of 128 is neutral, so the picture stays grey when it is converted to RGB.
    nv21_.fill(0, 0).fill(1, 128);
    for (int y = 0; y < kSide; ++y) std::fill_n(plane(*nv21_).row(y) + kEdge, kSide - kEdge, 255);
    // One sample covers 256 / 32 = 8 pixels, so the first white one, number 12, begins at column
    // 12 * 8 = 96.
    for (int y = 0; y < 32; ++y)
      for (int x = 0; x < 32; ++x) coarse_.at(x, y) = x < 12 ? 0 : 255;
  }

  GuardedImage nv21_{kPixelNV21, kSide, kSide};
  GuardedBlock<uint8_t> coarse_{32, 32};
};

TEST_F(GuidedMatting, GivesTheMaskThePicturesEdge) {
  GuardedImage rgb(kPixelRGB, kSide, kSide);
  ASSERT_EQ(VImgFmtTransfer(nv21_.get(), rgb.get()), kOk);
  for (const VImage* picture : {nv21_.get(), rgb.get()}) {
    SCOPED_TRACE(picture->u32PixelArrayFormat);
    GuardedBlock<uint8_t> matted(kSide, kSide);
    ASSERT_EQ(VGuideMatting(nullptr, picture, nullptr, matted.get(), coarse_.get()), kOk);
    EXPECT_TRUE(matted.intact());
    // The stretched mask has its own step between columns 95 and 96. A step between 99 and 100 can
    // only come from the picture.
    EXPECT_GT(matted.at(kEdge, 128) - matted.at(kEdge - 1, 128), 30);
    EXPECT_LT(matted.at(50, 128), 3);
    EXPECT_GT(matted.at(150, 128), 252);

    // A mask already stretched by the same nearest method equals what the function makes of the
    // coarse one, so working in place must give identical pixels.
    GuardedBlock<uint8_t> inPlace(kSide, kSide);
    ASSERT_EQ(VBlkResize(nullptr, coarse_.get(), inPlace.get(), kResizeNearest), kOk);
    ASSERT_EQ(VGuideMatting(nullptr, picture, nullptr, inPlace.get(), inPlace.get()), kOk);
    EXPECT_TRUE(testing::samePixels(inPlace.plane(), matted.plane()));
  }
}

TEST_F(GuidedMatting, ServesMasksOfOddSize) {
  GuardedImage rgb(kPixelRGB, kSide, kSide), bgra(kPixelBGRA, kSide, kSide);
  ASSERT_EQ(VImgFmtTransfer(nv21_.get(), rgb.get()), kOk);
  // All four bytes of a pixel get the luma value, which makes the same grey picture. BGRA is the
  // format whose guide is resized bilinearly.
  for (int y = 0; y < kSide; ++y)
    for (int x = 0; x < kSide; ++x) std::fill_n(plane(*bgra).row(y) + 4 * x, 4, plane(*nv21_).row(y)[x]);
  for (const VImage* picture : {nv21_.get(), rgb.get(), bgra.get()}) {
    SCOPED_TRACE(picture->u32PixelArrayFormat);
    // Here picture, input mask and output all differ in size. Column 100 and row 50 are the last
    // ones of the output.
    GuardedBlock<uint8_t> matted(101, 51);
    ASSERT_EQ(VGuideMatting(nullptr, picture, nullptr, matted.get(), coarse_.get()), kOk);
    EXPECT_TRUE(matted.intact());
    EXPECT_LT(matted.at(10, 50), 3);
    EXPECT_GT(matted.at(100, 50), 252);
  }
}

TEST_F(GuidedMatting, TakesFinerEdgesWhereAllFacesAreSmallAndClear) {
  GuardedBlock<uint8_t> coarseEdges(kSide, kSide), matted(kSide, kSide);
  // No outlines means the wide radius, so this is the reference for every case that is not fine.
  ASSERT_EQ(VGuideMatting(nullptr, nv21_.get(), nullptr, coarseEdges.get(), coarse_.get()), kOk);
  struct Face {
    int side;
    float confidence;
  };
  // Thirty small faces with a large one at the end: a reader that stopped early would take the
  // crowd for small.
  std::vector<Face> crowd(30, {20, 0.9f});
  crowd.push_back({60, 0.9f});
  // One percent of 256 x 256 is 655 pixels. Side 20 gives 400 and counts as small, side 60 gives
  // 3600 and does not. The first case also has a confidence right at the limit of 0.5.
  const struct {
    const char* name;
    std::vector<Face> faces;
    int confidencesPerFace;
    bool fine;
  } cases[] = {{"small", {{20, 0.5f}}, 1, true},
               {"large", {{60, 0.9f}}, 1, false},
               {"unclear", {{20, 0.9f}, {20, 0.4f}}, 1, false},
               {"one confidence for all", {{20, 0.9f}, {20, 0.4f}}, 0, true},
               {"the last of many is large", crowd, 1, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<int32_t> points;
    std::vector<float> confidences;
    for (const auto& [side, confidence] : c.faces) {
      points.insert(points.end(), {10, 10});
      // One corner first and the opposite one for all remaining points, which spans a square box
      // of the wanted side.
      for (int i = 1; i < kShortOutline; ++i) points.insert(points.end(), {10 + side, 10 + side});
      confidences.push_back(confidence);
    }
    VOUTLINES outlines = {points.data(), kShortOutline, static_cast<int32_t>(c.faces.size()), confidences.data(),
                          c.confidencesPerFace};
    ASSERT_EQ(VGuideMatting(nullptr, nv21_.get(), &outlines, matted.get(), coarse_.get()), kOk);
    EXPECT_EQ(testing::samePixels(matted.plane(), coarseEdges.plane()), !c.fine);
    // A face without any confidence doesn't count as clear, so even the small ones fall back to
    // the wide radius.
    outlines.pOutConfidence = nullptr;
    ASSERT_EQ(VGuideMatting(nullptr, nv21_.get(), &outlines, matted.get(), coarse_.get()), kOk);
    EXPECT_TRUE(testing::samePixels(matted.plane(), coarseEdges.plane())) << "without confidences";
  }
}

}  // namespace
}  // namespace kelo
