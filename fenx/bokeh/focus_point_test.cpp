/*
 * Checks chooseFocusPoint against a small scene in which depth falls and disparity grows from left
 * to right. The constructor sets up one face, an area and both maps; the tests alter these through
 * setArea, setDepth or face() and read the answer back with focus(). They go from the preferred
 * answer to the last: an eye, another feature of the face, a place within the area, then the
 * caller's own point.
 */
#include "fenx/bokeh/focus_point.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <tuple>
#include <vector>

#include "testing/log_capture.h"

namespace kelo {
namespace {

// kWanted lies outside the areas used below and off the multiples of 8 where map samples lie, so
// it can't be mistaken for a found place.
constexpr Pixel kLeftEye = {200, 200}, kRightEye = {280, 200}, kNose = {240, 240}, kWanted = {7, 9};

// A photo of 400 x 400 with a map of an eighth of its size, whose rows have gaps.
class FocusPoint : public ::testing::Test {
 protected:
  FocusPoint() {
    EXPECT_TRUE(fenx_.acquireFaceBuffers().ok());
    Face face = {.pose = {0, 10, 0}};
    face.points.count = face.landmarks = kFacePoints;
    face.points[kLeftPupil] = kLeftEye;
    face.points[kRightPupil] = kRightEye;
    face.points[kNoseTip] = kNose;
    fenx_.vision->faces.add(face);
    fenx_.vision->wanted = 1;
    context_.photo.srcImg.width = context_.photo.srcImg.height = 400;
    context_.wishes.focusPtX = kWanted.x;
    context_.wishes.focusPtY = kWanted.y;
    setArea({150, 150, 350, 250});
    EXPECT_TRUE(depth_.denseDepth.create(&fenx_.allocator, 50, 50, kPixelGray).ok());
    EXPECT_TRUE(depth_.sparseDisp.create(&fenx_.allocator, 50, 50, kPixelU16).ok());
    // Nearer to the right.
    for (int y = 0; y < 50; ++y)
      for (int x = 0; x < 50; ++x) setDepth(x, y, 100 - x, 500 + 10 * x);
  }

  void setArea(const VRECT& area) {
    int32_t* rect = context_.wishes.afFocusInfo.AFFocusRect;
    rect[0] = area.left, rect[1] = area.top, rect[2] = area.right, rect[3] = area.bottom;
  }
  // A near sample has a small depth and a large disparity, so both maps must change together to
  // tell the same story.
  void setDepth(int x, int y, uint8_t depth, uint16_t disparity) {
    plane(*depth_.denseDepth).row(y)[x] = depth;
    reinterpret_cast<uint16_t*>(plane(*depth_.sparseDisp).row(y))[x] = disparity;
  }
  Pixel focus(int32_t depthType = kDepthSPE) {
    depth_.type = depthType;
    chooseFocusPoint(context_, depth_);
    return depth_.focusPoint;
  }
  Face& face() { return fenx_.vision->faces[0]; }

  testing::LogCapture log_;
  FenxContext fenx_{nullptr};
  std::shared_ptr<const DualCamLibrary> dualCamLibrary_;
  // Must stay below fenx_ and dualCamLibrary_: members are built in the order of their
  // declaration, and this one's initializer uses both.
  BokehContext context_{.allocator = fenx_.allocator, .fenx = fenx_, .dualCamLibrary = dualCamLibrary_};
  FoundDepth depth_;
};

TEST_F(FocusPoint, isTheNearerEye) {
  for (const int32_t type : {kDepthSPE, kDepthSingle, kDepthMono, kDepthAIStereo}) EXPECT_EQ(focus(type), kRightEye);
  // The left eye at 200, 200 falls on sample 25, 25. Its depth of 40 now beats the 65 at the right
  // eye's sample 35, 25, and its disparity of 2000 beats 850.
  setDepth(25, 25, 40, 2000);  // of the left eye
  for (const int32_t type : {kDepthSPE, kDepthSingle, kDepthMono, kDepthAIStereo}) EXPECT_EQ(focus(type), kLeftEye);
  setDepth(35, 25, 40, 2000);
  for (const int32_t type : {kDepthSPE, kDepthMono}) EXPECT_EQ(focus(type), kRightEye) << "the same depth";
}

TEST_F(FocusPoint, isWhatCanBeSeenOfTheFace) {
  setArea({150, 150, 250, 250});
  EXPECT_EQ(focus(), kLeftEye);
  // Both eyes lie at y = 200, above this area, which leaves the nose at 240, 240.
  setArea({210, 210, 350, 250});
  EXPECT_EQ(focus(), kNose);
  setArea({150, 150, 350, 250});
  face().confidences.count = 10;
  face().confidences.items.fill(0.9f);
  face().confidences[kRightEyePart] = 0.79f;
  EXPECT_EQ(focus(), kLeftEye);
  fenx_.vision->wanted = 0;
  EXPECT_NE(focus(), kLeftEye) << "nobody asked for this face";
}

TEST_F(FocusPoint, isAPlaceOfTheAreaWithoutAFace) {
  KeloFenxFocusInfo& info = context_.wishes.afFocusInfo;
  setArea({0, 80, 400, 88});  // one row of the map
  // The features lie within the area, so only the short outline or the turned head can rule the
  // face out. Were it used, y would be 84 and not 80.
  for (const int feature : {kLeftPupil, kRightPupil, kNoseTip}) face().points[feature] = {200, 84};
  for (const bool isTurnedAway : {false, true}) {
    face().landmarks = isTurnedAway ? kFacePoints : kShortOutline;
    face().pose[1] = isTurnedAway ? 60 : 0;
    for (const int32_t type : {kDepthSPE, kDepthMono}) {
      // Position 0 counts from the nearest sample, 1 from the farthest. A ratio of 0.25 of 50
      // samples gives index 12: column 49 - 12 = 37 or column 12, thus x = 296 or 96. Ratios
      // outside 0 to 1 act like the nearer end.
      const struct {
        float ratio;
        int32_t position, x;
      } cases[] = {{0.25f, 0, 296}, {0.25f, 1, 96}, {0, 0, 392}, {0, 1, 0}, {1, 0, 0}, {-5, 0, 392}, {7, 0, 0}};
      for (const auto& [ratio, position, x] : cases) {
        info.AFFocusForegroundRatio = ratio;
        info.AFFocusPosition = position;
        EXPECT_EQ(focus(type), (Pixel{x, 80})) << ratio << ", " << position;
      }
    }
  }
  setArea({392, 392, 4000, 4000});  // which reaches beyond the photo
  EXPECT_EQ(focus(), (Pixel{392, 392}));
  setArea({97, 97, 103, 103});  // within one sample of the map
  EXPECT_EQ(focus(), (Pixel{100, 100}));
  EXPECT_EQ(log_.count("depthDatas empty! convRegion[12 12 12 12] depthType=5, keep center [100 100]"), 1);
}

TEST_F(FocusPoint, hasTheWantedShareOfAllSamplesBeforeIt) {
  fenx_.vision->wanted = 0;
  setArea({80, 160, 240, 280});
  std::vector<std::tuple<int, int, int>> samples;  // depth, row and column
  std::mt19937 random(1);
  for (int y = 20; y < 35; ++y)
    for (int x = 10; x < 30; ++x) {
      // Five depths among 300 samples make many ties, which must be settled by row and then by
      // column, as the sorted tuples are.
      const auto depth = static_cast<uint16_t>(random() % 5);
      setDepth(x, y, static_cast<uint8_t>(depth), 65535 - depth);
      samples.emplace_back(depth, y, x);
    }
  std::ranges::sort(samples);
  for (const size_t index : {0, 1, 59, 60, 61, 150, 298, 299}) {
    const auto [depth, y, x] = samples[index];
    // The half keeps the product with 300 clear of a whole number, where float rounding could pick
    // the neighbour.
    context_.wishes.afFocusInfo.AFFocusForegroundRatio = (static_cast<float>(index) + 0.5f) / 300;
    for (const int32_t type : {kDepthSPE, kDepthMono}) EXPECT_EQ(focus(type), (Pixel{8 * x, 8 * y})) << index;
  }
}

TEST_F(FocusPoint, isTheCallersWithoutAnAreaOrADepth) {
  // No width, nothing at all, wholly before the photo, and starting just past its right edge.
  for (const VRECT& area : {VRECT{100, 100, 100, 200}, VRECT{}, VRECT{-9, -9, 0, 0}, VRECT{400, 0, 500, 100}}) {
    setArea(area);
    EXPECT_EQ(focus(), kWanted);
  }
  setArea({150, 150, 350, 250});
  EXPECT_EQ(focus(kDepthStereo), kWanted);
  depth_.denseDepth.release();
  EXPECT_EQ(focus(), kWanted);
}

}  // namespace
}  // namespace kelo
