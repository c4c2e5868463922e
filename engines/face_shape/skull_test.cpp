/*
 * Checks the meshes of raiseSkulls() by asking where places on the hairline, on the head's top and
 * between them go. In Face::headTop(), the first eleven points are the hairline and the next
 * thirteen the top, so 11 + 6 is the top's middle.
 */
#include <gmock/gmock.h>

#include "engines/face_shape/testing/faces.h"

namespace kelo {
namespace {

TEST(RaiseSkulls, liftsTheTopOfLowHeads) {
  const auto rise = [](const ShapedFace& face) {
    const Deformation deformation = raiseSkulls({&face, 1}, 4000, 3000)[0];
    EXPECT_EQ(foldedOver(deformation), 0);
    // The hairline stays.
    const PointF hair = placeOf(face.face.headTop()[5]);
    EXPECT_LT(length(deformation(hair) - hair), 1);
    const PointF top = placeOf(face.face.headTop()[11 + 6]);
    // What lies between is stretched.
    for (int i = 2; i < 9; ++i) {
      // Halfway between the hairline and top points 3 to 9, which rise by at least 0.75 of the
      // strength; those nearer the ends rise too little for these limits.
      const auto headTop = face.face.headTop();
      const PointF between =
          (placeOf(headTop[i]) + placeOf(headTop[i + 1])) * 0.25f + placeOf(headTop[11 + i + 1]) * 0.5f;
      const float share = (between.y - deformation(between).y) / std::max(top.y - deformation(top).y, 1e-3f);
      if (top.y != deformation(top).y) {
        EXPECT_GT(share, 0.15f) << i;
        EXPECT_LT(share, 0.7f) << i;
      }
    }
    EXPECT_NEAR(deformation(top).x, top.x, 1);
    return top.y - deformation(top).y;
  };
  const float low = rise(faceWithSkull(400)), normal = rise(faceWithSkull(520)), high = rise(faceWithSkull(900));
  EXPECT_GT(low, 20);
  EXPECT_GT(normal, 10);
  EXPECT_GT(low, normal);
  EXPECT_EQ(high, 0);

  // Callers have stored levels for these amounts.
  const ShapedFace lowest = faceWithSkull(300);
  const float height = placeOf(lowest.face.points[kNoseRoot]).y - placeOf(lowest.face.headTop()[11 + 6]).y;
  // The middle of the top has the share 0.95 in kRise. The 0.096 is two thirds of the 0.144 in
  // raise(), so level and lowness come to 2/3 here; a height of 500 rises by 45.6.
  EXPECT_NEAR(rise(lowest), 0.096f * 0.95f * height, 0.5f);
}

TEST(RaiseSkulls, needsToKnowTheHeadsTop) {
  const ShapedFace unknown = {standardFace(), {.higherCalva = 100}};
  ShapedFace unasked = faceWithSkull(500);
  unasked.levels.higherCalva = 0;
  // Results keep their faces' places, so the two empty meshes don't move the third. It is also the
  // last that kMostSkulls admits.
  const std::vector<Deformation> skulls = raiseSkulls(std::vector{unknown, unasked, faceWithSkull(500)}, 4000, 3000);
  EXPECT_TRUE(skulls[0].triangles.empty());
  EXPECT_TRUE(skulls[1].triangles.empty());
  EXPECT_FALSE(skulls[2].triangles.empty());
}

}  // namespace
}  // namespace kelo
