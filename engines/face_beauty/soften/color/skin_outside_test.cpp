/*
 * Checks the factor at three points, then the search for it on a flat frame, painted once as a
 * pale wall and once as skin.
 */
#include "engines/face_beauty/soften/color/skin_outside.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

TEST(SkinOutside, paleWallsTakeColourOffTheSkin) {
  EXPECT_EQ(zoomForSkinOutside(0.5f, 0.1f), 1);
  EXPECT_EQ(zoomForSkinOutside(0.9f, 0.25f), 1);
  EXPECT_NEAR(zoomForSkinOutside(0.76f, 0.16f), 0.466f, 0.001f);

  constexpr int kWidth = 600, kHeight = 400;
  testing::Portrait portrait(kWidth, kHeight, {{{120, 200}, 100}});
  testing::TestFrame frame(portrait);
  const auto share = [&](int luma, int u, int v) {
    fillPlane(plane(*frame.image), static_cast<uint8_t>(luma));
    for (int y = 0; y < kHeight / 2; ++y)
      for (int x = 0; x < kWidth; ++x) plane(*frame.image, 1).row(y)[x] = static_cast<uint8_t>(x % 2 == 0 ? v : u);
    // Starts at 0, so a call that wrote nothing would fail the skin case.
    float zoom = 0;
    // The mask calls the whole frame skin, so the colour alone decides between the two cases.
    EXPECT_TRUE(findZoomForSkinOutside(*frame.image, frame.faces, *testing::filledBlock(150, 100, 255), zoom).ok());
    return zoom;
  };
  EXPECT_LT(share(200, 122, 132), 0.5f) << "a pale wall";
  EXPECT_EQ(share(150, 105, 155), 1) << "skin";
}

}  // namespace
}  // namespace kelo
