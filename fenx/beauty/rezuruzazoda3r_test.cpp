#include "fenx/beauty/rezuruzazoda3r.h"

#include <gtest/gtest.h>

#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(FaceLight, skinIsLitAndAllElseStays) {
  testing::Portrait people(240, 320);
  Vision vision;
  vision.faces.count = vision.wanted = readOutlines(people.outlines(), vision.faces.items);
  vision.masks[kSegSkin] = {.pixels = VBlk2Img(people.skin.get()), .subject = 255, .isFound = true};
  KeloFenxBeautyParams wishes = {.shapeNum = 2};
  oqe::MemAlloctor heap(nullptr, "test", "light");
  FaceReconstruct reconstruct;
  MakeupLook look;
  const std::unique_ptr<BeautyModule> module = RezuruZazoda3R::make(nullptr);
  GuardedImage image = people.nv21(), before = people.nv21();
  {
    Picture picture(*image, heap);
    PortraitFrame portrait = {picture, vision, wishes, reconstruct, look};
    wishes.shape[1].facialStereoLight = 100;  // of a second person
    EXPECT_FALSE(module->begin(portrait));
    wishes.shape[0].facialStereoLight = 100;
    ASSERT_TRUE(module->begin(portrait));
    ASSERT_TRUE(module->measure(portrait).ok());
    ASSERT_TRUE(module->paint(portrait).ok());
    wishes.shapeNum = 0;
    EXPECT_FALSE(module->begin(portrait)) << "levels last for one frame";
  }
  const Pixel root = vision.faces[0].points[kNoseRoot];
  EXPECT_GT(plane(*image).row(root.y)[root.x], plane(*before).row(root.y)[root.x] + 8);
  for (int y = 0; y < 320; ++y)
    for (int x = 0; x < 240; ++x)
      if (plane(*people.skin).row(y)[x] == 0) {
        ASSERT_NEAR(plane(*image).row(y)[x], plane(*before).row(y)[x], 4) << x << ", " << y;
      }
  EXPECT_TRUE(image.intact());
}

}  // namespace
}  // namespace kelo
