/*
 * Compares the mask that keepFacialSkin() leaves with the skin of a drawn portrait, then checks
 * how confidence and a lack of faces change the outcome. The mask is reused between the calls, so
 * its content matters to the later checks.
 */
#include "engines/skin_color/common/facial_skin.h"

#include <gtest/gtest.h>

#include "engines/skin_color/testing/faces.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(FacialSkin, isWhereThePortraitShowsSkinAndNotItsFeatures) {
  testing::Portrait portrait(400, 300, {{{110, 150}, 100}, {{290, 150}, 100, 90}});
  const std::vector<Face> faces = testing::facesOf(portrait);
  GuardedBlock<uint8_t> mask(200, 150);
  // The call only lowers a mask, so it has to start full for the result to show the faces' skin
  // alone.
  fillPlane(mask.plane(), 255);
  ASSERT_TRUE(keepFacialSkin(nullptr, faces, 400, 300, mask.plane()).ok());
  EXPECT_TRUE(mask.intact());
  int skin = 0, missed = 0;
  for (int y = 0; y < 150; ++y)
    for (int x = 0; x < 200; ++x)
      if (mask.at(x, y) > 128) {
        ++skin;
        missed += plane(*portrait.skin).row(2 * y)[2 * x] < 200;
      }
  EXPECT_GT(skin, 2 * 50 * 50 / 2);
  EXPECT_LT(missed, skin / 50);

  // Without any confidence a face counts as certain.
  std::vector<Face> doubtful = faces;
  for (Face& face : doubtful) face.confidences.count = 0;
  EXPECT_TRUE(keepFacialSkin(nullptr, doubtful, 400, 300, mask.plane(), 0.45f).ok());
  // This is pixel (110, 160) of the frame, on the first face. It survives a second pass over the
  // mask that the first call left.
  EXPECT_GT(mask.at(55, 80), 0);
  for (Face& face : doubtful) face.confidences.assign(std::array{0.4f});
  EXPECT_FALSE(keepFacialSkin(nullptr, doubtful, 400, 300, mask.plane(), 0.45f).ok());

  // Filled again, so that the 0 below proves that the failing call cleared it.
  fillPlane(mask.plane(), 255);
  EXPECT_FALSE(keepFacialSkin(nullptr, {}, 400, 300, mask.plane()).ok());
  EXPECT_EQ(mask.at(100, 70), 0);
}

}  // namespace
}  // namespace kelo
