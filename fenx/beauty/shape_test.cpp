#include "fenx/beauty/shape.h"

#include <gtest/gtest.h>

#include "fenx/base/image_descriptor.h"
#include "imagelib/outline/outline_record.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;

class ShapeTest : public ::testing::Test {
 protected:
  ShapeTest() {
    vision_.faces.count = vision_.wanted = readOutlines(portrait_.outlines(), vision_.faces.items);
    vision_.faces[0].box = portrait_.faces().pRects[0];
    vision_.rawMasks[kSegSkin] = VBlk2Img(portrait_.skin.get());
    vision_.masks[kSegSkin] = maskOf(*portrait_.skin);
    wishes_.shapeNum = 1;
  }

  Status run(GuardedImage& image) {
    Picture picture(VImage2VImageF(*image), heap_);
    Portrait portrait = {picture, vision_, wishes_, reconstruct_, look_};
    const std::unique_ptr<BeautyModule> shape = Shape::make(nullptr);
    if (!shape->begin(portrait)) return Cause::kMissing;
    KELO_RETURN_IF_ERROR(shape->measure(portrait));
    return shape->paint(portrait);
  }

  testing::Portrait portrait_{600, 800};
  oqe::MemAlloctor heap_{nullptr, "test", "shape"};
  FaceReconstruct reconstruct_;
  MakeupLook look_;
  Vision vision_;
  KeloFenxBeautyParams wishes_ = {};
};

// Columns of a row that a mask covers.
int coveredColumns(const VBLK& mask, int y) {
  return static_cast<int>(
      std::count_if(plane(mask).row(y), plane(mask).row(y) + mask.i32Width, [](uint8_t value) { return value > 128; }));
}

TEST_F(ShapeTest, facesGetSlimmerWithAllThatIsKnownOfThem) {
  wishes_.shape[0] = {.faceThin = 100};
  GuardedImage image = portrait_.nv21(), before = portrait_.nv21();
  const Face face = vision_.faces[0];
  const int jaw = face.points[4].y, width = face.points[14].x - face.points[4].x;
  const int covered = coveredColumns(*portrait_.skin, jaw);
  ASSERT_TRUE(run(image).ok());
  const int slimmer = vision_.faces[0].points[14].x - vision_.faces[0].points[4].x;
  EXPECT_LT(slimmer, width - 8);
  EXPECT_LT(coveredColumns(*portrait_.skin, jaw), covered - 4);
  // What lay on the cheek's edge lies where its point has gone.
  const OutlinePoint from = face.points[4], to = vision_.faces[0].points[4];
  EXPECT_NEAR(plane(*image).row(to.y)[to.x], plane(*before).row(from.y)[from.x], 40);
  EXPECT_TRUE(testing::samePixels(plane(*image).part(0, 0, 1, 800), plane(*before).part(0, 0, 1, 800)));
  EXPECT_TRUE(image.intact());
}

TEST_F(ShapeTest, settingsThatAskForNothingChangeNothing) {
  GuardedImage image = portrait_.nv21();
  EXPECT_EQ(run(image), Cause::kMissing);
  wishes_.shape[1] = {.faceThin = 100};  // of a second person
  wishes_.shapeNum = 2;
  GuardedImage before = portrait_.nv21();
  EXPECT_TRUE(run(image).ok());
  EXPECT_TRUE(testing::samePixels(plane(*image), plane(*before)));
}

TEST_F(ShapeTest, profilesOfHeadsThatLookAheadStayNatural) {
  wishes_ = {.noseHigh = 100, .mouthBulge = 100, .chin = 100};
  GuardedImage image = portrait_.nv21(), before = portrait_.nv21();
  ASSERT_TRUE(run(image).ok());
  int changed = 0, outside = 0;
  const VRECT box = boxOf(vision_.faces[0].outline());
  for (int y = 0; y < 800; ++y)
    for (int x = 0; x < 600; ++x) {
      if (plane(*image).row(y)[x] == plane(*before).row(y)[x]) continue;
      ++changed;
      outside += x < box.left || x > box.right || y > box.bottom + heightOf(box) / 5;
    }
  EXPECT_GT(changed, 100);
  EXPECT_EQ(outside, 0);
}

}  // namespace
}  // namespace kelo
