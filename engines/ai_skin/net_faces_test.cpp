/*
 * Checks chooseFaces() with made-up faces: the first test follows one box to its crop, network and
 * turn, the second looks at which indices come back and in what order.
 */
#include "engines/ai_skin/net_faces.h"

#include <gtest/gtest.h>

#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

TEST(ChooseFaces, findsTheirPlaceAndTheirNetwork) {
  Face face;
  face.box = {500, 500, 800, 900};
  constexpr int kSizes[] = {1024, 512};
  const std::vector<NetFace> chosen = chooseFaces({&face, 1}, 2000, 2000, kSizes);
  ASSERT_EQ(chosen.size(), 1u);
  // The box counts as 301 by 401, which gives a margin of 120: left is 500 - 120. The height with
  // both margins, 641, becomes the side of the square, so right is 380 + 641 = 1021, evened to
  // 1020.
  EXPECT_EQ(chosen[0].rect.left, 380);
  EXPECT_EQ(chosen[0].rect.right, 1020);
  EXPECT_EQ(chosen[0].netSize, 512);

  const std::pair<float, RotateType> rolls[] = {{44, kRotateNone},           {45, kRotateClockwise},
                                                {-45, kRotateNone},          {200, kRotateFlipVertical},
                                                {250, kRotateAntiClockwise}, {-90, kRotateAntiClockwise}};
  for (const auto& [roll, turn] : rolls) {
    face.pose[0] = roll;
    EXPECT_EQ(chooseFaces({&face, 1}, 2000, 2000, kSizes)[0].turn, turn) << roll;
  }
  face.box = {0, 0, 1900, 1900};  // no network is larger than 768
  EXPECT_EQ(chooseFaces({&face, 1}, 2000, 2000, kSizes)[0].netSize, 512);
  // 126 wide, 127 with the extra pixel: one short of the smallest box that is taken.
  face.box = {500, 500, 626, 900};
  EXPECT_TRUE(chooseFaces({&face, 1}, 2000, 2000, kSizes).empty());
}

TEST(ChooseFaces, takesTheClearestOrTheLargest) {
  constexpr int kSizes[] = {256};
  const auto chosen = [&](const std::vector<Face>& faces) {
    std::vector<int> indices;
    for (const NetFace& face : chooseFaces(faces, 840, 480, kSizes)) indices.push_back(face.face);
    return indices;
  };
  testing::Portrait portrait(840, 480, {{{240, 240}, 200}});
  const VOUTLINES outlines = portrait.outlines();
  std::vector<Face> faces(3, facesOf(&outlines)[0]);
  // 0.6 is the bound itself, and that is still too doubtful.
  for (const auto& [index, confidence] : {std::pair(0, 0.6f), {1, 0.9f}, {2, 0.7f}})
    std::ranges::fill(faces[index].confidences, confidence);
  EXPECT_EQ(chosen(faces), (std::vector{1, 2}));

  std::vector<Face> boxes(8);
  for (int i = 0; i < 8; ++i) boxes[i].box = {10, 10, 150 + 10 * i, 150};
  EXPECT_EQ(chosen(boxes), (std::vector{7, 6, 5, 4, 3}));
  // 820 by 90 makes this the largest area, so it takes one of the five places, then fails on its
  // height.
  boxes[0].box = {10, 10, 830, 100};
  EXPECT_EQ(chosen(boxes), (std::vector{7, 6, 5, 4})) << "nobody takes the place of a face that is too flat";
}

}  // namespace
}  // namespace kelo
