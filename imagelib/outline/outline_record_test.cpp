/*
 * Checks that extreme numbers in a record come out limited, and how limiting a face differs from
 * moving it. The first test reads a record with infinite, undefined and huge values, the second
 * follows one face through inside and then through move.
 */
#include "imagelib/outline/outline_record.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <vector>

namespace kelo {
namespace {

TEST(Outlines, whatCantBeStaysWithinTheReachOfArithmetic) {
  constexpr int32_t kFar = std::numeric_limits<int32_t>::max();
  std::vector<int32_t> points(2 * 95, kFar);
  // The first point is as far right and as far up as 32 bits allow.
  points[1] = -kFar;
  float pose[] = {NAN, 1e30f, -90}, confidences[] = {NAN, INFINITY, -INFINITY, 0.5f};
  std::array<Face, 1> faces;
  ASSERT_EQ(readOutlines({points.data(), 95, 1, confidences, 4, pose, 3}, faces), 1);
  // An undefined angle and an absurdly large one both become 0, while -90 is kept.
  EXPECT_EQ(faces[0].pose, (std::array{0.0f, 0.0f, -90.0f}));
  EXPECT_TRUE(std::ranges::equal(faces[0].confidences, std::array{0.0f, 1.0f, 0.0f, 0.5f}));
  EXPECT_GT(faces[0].points[0].x, 100000);
  EXPECT_LT(faces[0].points[0].y, -100000);
  const auto [x, y] = faces[0].points[0];
  // The difference stays below an eighth of the integer range, which leaves room to add up several
  // such values.
  EXPECT_LT(int64_t{x} - y, kFar / 8) << "sums of several places";
}

TEST(Outlines, aLimitHoldsAllOfAFaceButItsMasks) {
  constexpr VRECT kWide = {-5, -5, 90, 90};
  Face face = {.box = kWide, .lips = {.area = kWide}, .maskRect = kWide};
  // Takes the addresses anew at each call, after the lists have been filled or replaced.
  const auto lists = [&] { return std::array{&face.points[0], &face.folds.points[0], &face.glasses.points[0]}; };
  face.points.add({-5, 90}), face.folds.points.add({-5, 90}), face.glasses.points.add({-5, 90});
  face = inside(face, 40, 30);
  // In an image of 40 x 30 the last row is 29, so (-5, 90) becomes (0, 29).
  for (const Pixel* place : lists()) EXPECT_EQ(*place, (Pixel{0, 29}));
  EXPECT_EQ(std::pair(face.box.left, face.box.bottom), std::pair(0, 29));
  for (const VRECT& mask : {face.lips.area, face.maskRect})
    EXPECT_EQ(std::pair(mask.left, mask.bottom), std::pair(-5, 90));

  face.move([](Pixel place) { return Pixel{place.x + 7, place.y}; });
  for (const Pixel* place : lists()) EXPECT_EQ(*place, (Pixel{7, 29}));
  // Moving takes the masks along: the box goes from 0 to 7, the unlimited rectangles from -5 to 2.
  EXPECT_EQ((std::array{face.box.left, face.lips.area.left, face.maskRect.left}), (std::array{7, 2, 2}));
}

}  // namespace
}  // namespace kelo
