/*
 * Checks the turns reported for made-up faces and for an angle. A Face puts all its points on one
 * spot and then shifts the two inner brow points, so a test states the line from chin to brows
 * directly. The cases cover directions around the 30 degree limit, the choice among several faces,
 * and the output after errors.
 */
#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "imagelib/base/result.h"
#include "kelo/outline.h"

namespace kelo {
namespace {

struct Face {
  std::array<int32_t, 2 * 95> points;
  float confidence = 0.9f;

  // Leads from the chin to the point between the brows.
  Face(int right, int down) {
    for (size_t i = 0; i < points.size(); ++i) points[i] = 100;
    // Both brow points move alike, so their midpoint is exactly (right, down) away from the chin
    // at (100, 100).
    for (const size_t brow : {24, 29}) {
      points[2 * brow] += right;
      points[2 * brow + 1] += down;
    }
  }
};

TEST(RotateType, FollowsTheLineFromChinToBrows) {
  // For 50 across, the limit is 50 * 0.577 = 28.9, so 28 still counts as lying and 30 does not.
  const struct {
    int right, down, type;
  } lines[] = {{0, -50, kRotateNone},       {0, 50, kRotateFlipVertical},   {50, 0, kRotateAntiClockwise},
               {-50, 0, kRotateClockwise},  {50, 28, kRotateAntiClockwise}, {50, -28, kRotateAntiClockwise},
               {-50, 28, kRotateClockwise}, {-50, -28, kRotateClockwise},   {50, -30, kRotateNone},
               {-50, -30, kRotateNone},     {50, 30, kRotateFlipVertical},  {-50, 30, kRotateFlipVertical}};
  for (const auto& line : lines) {
    SCOPED_TRACE(::testing::Message() << line.right << ", " << line.down);
    Face face(line.right, line.down);
    const VOUTLINES outlines = {face.points.data(), 95, 1, &face.confidence, 1};
    int32_t type = -1;
    EXPECT_EQ(VGetRotateType_basedOutline(&outlines, 200, 200, &type), kOk);
    EXPECT_EQ(type, line.type);
  }
}

TEST(RotateType, ClearestFaceDecides) {
  std::vector<int32_t> points;
  for (const Face& face : {Face(0, -50), Face(-50, 0), Face(50, 0)})
    points.insert(points.end(), face.points.begin(), face.points.end());
  // The stride of 2 makes 0.5, 1 and 0.8 the confidences; the second face, with brows left of the
  // chin, decides.
  float confidences[] = {0.5f, 1, 0.8f, 0, 0.8f, 0};
  VOUTLINES outlines = {points.data(), 95, 3, confidences, 2};
  int32_t type = -1;
  EXPECT_EQ(VGetRotateType_basedOutline(&outlines, 200, 200, &type), kOk);
  EXPECT_EQ(type, kRotateClockwise);

  EXPECT_EQ(VGetRotateType_basedOutline(&outlines, 100, 200, &type), kInvalidValue);  // a point at x = width
  for (const int face : {0, 1, 2}) confidences[2 * face] = 0.29f;
  EXPECT_EQ(VGetRotateType_basedOutline(&outlines, 200, 200, &type), 3);
  // The earlier kRotateClockwise is gone, which shows that the turn is written along with code 3.
  EXPECT_EQ(type, kRotateNone);
  outlines.iOutlineNumOneFace = 96;
  EXPECT_EQ(VGetRotateType_basedOutline(&outlines, 200, 200, &type), kDisabled);
  EXPECT_EQ(VGetRotateType_basedAngle(45, &type), kInvalidValue);
  EXPECT_EQ(type, kRotateNone);
}

}  // namespace
}  // namespace kelo
