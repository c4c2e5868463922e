#include "engines/skin_color/lab/face_map.h"

#include <gtest/gtest.h>

#include "engines/skin_color/testing/faces.h"

namespace kelo {
namespace {

// A big face in front of small ones; all of them share a label, but for a passer-by in the corner.
TEST(FaceMap, givesPeopleWhoShareALabelToTheNearestFace) {
  testing::Portrait portrait(
      900, 400, {{{150, 190}, 240}, {{350, 120}, 80}, {{500, 120}, 80}, {{650, 120}, 80}, {{800, 120}, 80}});
  fillPlane(plane(*portrait.person).part(0, 0, 20, 20), 9);
  std::vector<Face> faces = testing::facesOf(portrait);
  std::vector<Pixel> chins;
  for (const Face& face : faces) chins.push_back(face.points[kChin]);
  OwnedBlock map;
  const auto ownerAt = [&](int x, int y) { return int{plane(*map).row(y)[x]}; };

  ASSERT_TRUE(mapFaces({.image = *portrait.rgb, .faces = faces, .people = plane(*portrait.person)}, 3, map).ok());
  for (int i = 0; i < 5; ++i) EXPECT_EQ(ownerAt(chins[i].x, chins[i].y), std::min(i, 3));
  EXPECT_EQ(ownerAt(260, 170), 0) << "the big face's cheek, nearer to the small one's middle";
  EXPECT_EQ(ownerAt(2, 2), 3);

  // Of the third face only the box is known, and of the second not even that.
  faces[1].setPoints({});
  faces[2].setPoints({});
  faces[2].box = portrait.faces().pRects[2];
  ASSERT_TRUE(mapFaces({.image = *portrait.rgb,
                        .faces = Faces(faces).first(2),
                        .people = plane(*portrait.person),
                        .bystanders = Faces(faces).subspan(2)},
                       2, map)
                  .ok());
  for (const int i : {0, 2, 3, 4}) EXPECT_EQ(ownerAt(chins[i].x, chins[i].y), std::min(i, 2));
  EXPECT_EQ(ownerAt(2, 2), 2);
}

}  // namespace
}  // namespace kelo
