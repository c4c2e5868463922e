/*
 * Runs the light module on drawn people through all its steps and compares the brightness at the
 * nose root before and after. It checks that skin gets lighter while the rest stays, that levels
 * don't outlast their frame, and that each person gets only what was asked for them.
 */
#include "fenx/beauty/rezuruzazoda3r.h"

#include <gtest/gtest.h>

#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;

class FaceLight : public ::testing::Test {
 protected:
  void show(testing::Portrait& people) {
    vision_.faces.count = vision_.wanted = readOutlines(people.outlines(), vision_.faces.items);
    // The mask uses the pixels of the given people, so they have to outlive every call of light().
    vision_.masks[kSegSkin] = {.pixels = VBlk2Img(people.skin.get()), .subject = 255, .isFound = true};
  }

  // Whether it finds anything to do.
  bool light(const VImage& image) {
    // Its destructor writes the painted texture back into the image, so callers see the result
    // once this method has returned.
    Picture picture(image, heap_);
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    if (!module_->begin(portrait)) return false;
    EXPECT_TRUE(module_->measure(portrait).ok());
    EXPECT_TRUE(module_->paint(portrait).ok());
    return true;
  }

  Vision vision_;
  KeloFenxBeautyParams wishes_ = {};
  oqe::MemAlloctor heap_{nullptr, "test", "light"};
  FaceReconstruct reconstruct_;
  MakeupLook look_;
  // One module serves all calls within a test, which is what lets a level left over from an
  // earlier frame show.
  const std::unique_ptr<BeautyModule> module_ = RezuruZazoda3R::make(nullptr);
};

TEST_F(FaceLight, skinIsLitAndAllElseStays) {
  testing::Portrait people(240, 320);
  show(people);
  GuardedImage image = people.nv21(), before = people.nv21();
  wishes_.shapeNum = 2;
  wishes_.shape[1].facialStereoLight = 100;  // of a second person
  // Two records are given but only one face is there, so the wish for the second person counts for
  // nothing.
  EXPECT_FALSE(light(*image));
  wishes_.shape[0].facialStereoLight = 100;
  ASSERT_TRUE(light(*image));
  wishes_.shapeNum = 0;
  EXPECT_FALSE(light(*image)) << "levels last for one frame";
  const Pixel root = vision_.faces[0].points[kNoseRoot];
  EXPECT_GT(plane(*image).row(root.y)[root.x], plane(*before).row(root.y)[root.x] + 8);
  for (int y = 0; y < 320; ++y)
    for (int x = 0; x < 240; ++x)
      if (plane(*people.skin).row(y)[x] == 0) {
        ASSERT_NEAR(plane(*image).row(y)[x], plane(*before).row(y)[x], 4) << x << ", " << y;
      }
  EXPECT_TRUE(image.intact());
}

TEST_F(FaceLight, everybodyGetsTheirOwnLevel) {
  testing::Portrait people(600, 300, {{{150, 150}, 120}, {{450, 150}, 120}});
  show(people);
  wishes_.shapeNum = 2;
  // The light changes sides in the second round, so a mix-up of the two indices can't pass both.
  for (const int lit : {0, 1}) {
    wishes_.shape[lit].facialStereoLight = 100;
    wishes_.shape[1 - lit].facialStereoLight = 0;
    GuardedImage image = people.nv21(), before = people.nv21();
    ASSERT_TRUE(light(*image));
    for (const int person : {0, 1}) {
      const Pixel root = vision_.faces[person].points[kNoseRoot];
      const int gain = plane(*image).row(root.y)[root.x] - plane(*before).row(root.y)[root.x];
      // This holds in both directions: the lit person must gain more than 8 steps, and the other
      // one must not.
      EXPECT_EQ(gain > 8, person == lit) << person << " gains " << gain;
    }
  }
}

}  // namespace
}  // namespace kelo
