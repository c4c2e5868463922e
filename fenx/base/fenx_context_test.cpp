#include "fenx/base/fenx_context.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(FenxContext, faceBuffersStayUntilTheyAreReleased) {
  FenxContext context(nullptr);
  EXPECT_EQ(context.detected.faceNum, 0);
  ASSERT_EQ(context.acquireFaceBuffers(), kFenxOk);
  const FaceEntry first = context.detected.faces[0];
  const FaceEntry last = context.detected.faces[kMaxFaces - 1];
  first.keyPoints[kMaxKeyPoints - 1] = {1, 2};
  last.keyPointsScore[kMaxKeyPoints - 1] = 3;
  last.keyPointConfs[kMaxKeyPointConfs - 1] = 4;
  ASSERT_EQ(context.acquireFaceBuffers(), kFenxOk);
  EXPECT_EQ(context.detected.faces[0].keyPoints, first.keyPoints);

  context.detected.faceNum = 1;
  context.releaseFaceBuffers();
  EXPECT_EQ(context.detected.faceNum, 0);
  EXPECT_EQ(context.detected.faces[0].keyPoints, nullptr);
}

TEST(FenxContext, masksAreReleasedWithTheirBoxes) {
  FenxContext context(nullptr);
  for (FenxImage& image : context.segImages) ASSERT_EQ(image.create(&context.allocator, 8, 8, kPixelGray), kFenxOk);
  context.mattingValid = true;
  context.mattingObjNum = 2;
  context.releaseSegImages();
  for (const FenxImage& image : context.segImages) EXPECT_EQ(image->data[0], nullptr);
  EXPECT_FALSE(context.mattingValid);
  EXPECT_EQ(context.mattingObjNum, 0);
}

}  // namespace
}  // namespace kelo
