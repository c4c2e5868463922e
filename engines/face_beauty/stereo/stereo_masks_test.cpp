/*
 * Checks the shadow and highlight masks of one portrait whose skin mask is 255 everywhere: the
 * strongest value of each, and the rectangle that its non-zero pixels span, measured in
 * coordinates of the standard face.
 */
#include "engines/face_beauty/stereo/stereo_masks.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engines/face_beauty/testing/frame.h"
#include "face_model/standard_face.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

TEST(StereoMasks, areAsStrongAndWideAsTheyShallBe) {
  testing::Portrait portrait(600, 700);
  testing::TestFrame frame(portrait);
  const OwnedBlock skin = testing::filledBlock(60, 70, 255);
  StereoMasks masks;
  ASSERT_TRUE(createStereoMasks(nullptr, {}, frame.faces[0], {0, 0, 600, 700}, plane(*skin), *frame.image, masks).ok());
  const struct {
    StereoMask mask;
    int strongest;
    VRECT reach;  // on the standard face
  } kCases[] = {{kShadow, 52, {115, 162, 284, 296}}, {kHighlight, 77, {100, 143, 299, 368}}};
  const Pixel left = frame.faces[0].points[kTemples[0]], right = frame.faces[0].points[kTemples[1]];
  const PointF corner = kStandardFace[kTemples[0]];
  // Standard-face units per frame pixel, from the distance between the temples. Only x is
  // compared, which presumes an upright face.
  const float scale = (kStandardFace[kTemples[1]].x - corner.x) / static_cast<float>(right.x - left.x);
  for (const auto& [mask, strongest, reach] : kCases) {
    int most = 0;
    // Starts inside out, so that the first non-zero pixel sets all four sides.
    VRECT found = {600, 700, 0, 0};
    for (int y = 0; y < masks[mask]->i32Height; ++y)
      for (int x = 0; x < masks[mask]->i32Width; ++x) {
        const int value = plane(*masks[mask]).row(y)[x];
        most = std::max(most, value);
        if (value == 0) continue;
        // A mask pixel stands for 2.5 frame pixels, so column 100 lies at 250 in the frame. Its
        // distance from the left temple is then scaled over to the standard face.
        const auto column = static_cast<int>(corner.x + scale * (static_cast<float>(x) * 2.5f - left.x));
        const auto row = static_cast<int>(corner.y + scale * (static_cast<float>(y) * 2.5f - left.y));
        found = {std::min(found.left, column), std::min(found.top, row), std::max(found.right, column),
                 std::max(found.bottom, row)};
      }
    EXPECT_NEAR(most, strongest, 2);
    EXPECT_NEAR(found.left, reach.left, 4);
    EXPECT_NEAR(found.top, reach.top, 4);
    EXPECT_NEAR(found.right, reach.right, 4);
    EXPECT_NEAR(found.bottom, reach.bottom, 4);
  }
}

}  // namespace
}  // namespace kelo
