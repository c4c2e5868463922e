/*
 * Runs findBodySkin on a drawn portrait and looks at single places of the resulting masks, first
 * with fitting input, then with a colour mask that denies all skin and with a skin mask that is
 * full everywhere.
 */
#include "engines/skin_color/consistency/body_skin.h"

#include <gtest/gtest.h>

#include "engines/skin_color/testing/faces.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

class BodySkinOf : public ::testing::Test {
 protected:
  BodySkin find(testing::Portrait& portrait, const VBLK& skin, const VBLK& byColour) {
    BodySkin body;
    EXPECT_TRUE(findBodySkin(nullptr, testing::facesOf(portrait), portrait.rgb->i32Width, portrait.rgb->i32Height, skin,
                             byColour, body)
                    .ok());
    return body;
  }
};

TEST_F(BodySkinOf, aPortraitIsItsNeckWithoutItsFace) {
  testing::Portrait portrait(401, 521);
  const auto at = [](const OwnedBlock& mask, int x, int y) { return int{plane(*mask).row(y)[x]}; };
  // The chest lies below the box that neckOf draws, so it is body without being neck. The clothes
  // fail by colour even where the person's mask holds them.
  const struct {
    const char* place;
    int x, y;
    bool isBody, isNeck;
  } cases[] = {{"forehead", 200, 150, false, false}, {"cheek", 140, 280, false, false},
               {"chin", 200, 350, false, false},     {"below the chin", 200, 405, true, true},
               {"chest", 200, 470, true, false},     {"background", 20, 20, false, false},
               {"clothes", 60, 500, false, false}};
  // A mask of the whole person serves as well, with hair and clothes in it.
  for (const OwnedBlock* skin : {&portrait.skin, &portrait.person}) {
    const BodySkin body = find(portrait, **skin, *portrait.skin);
    for (const auto& c : cases) {
      SCOPED_TRACE(c.place);
      EXPECT_EQ(at(body.mask, c.x, c.y) > 200, c.isBody) << at(body.mask, c.x, c.y);
      EXPECT_EQ(at(body.neck, c.x, c.y) > 200, c.isNeck) << at(body.neck, c.x, c.y);
    }
    EXPECT_EQ(body.certainty, 1);
  }

  // At 100 the colour mask stays below the 200 that counts as skin, which empties even the chest.
  // Its 30 by 20 pixels are stretched over the whole portrait.
  const OwnedBlock otherColour = testing::filledBlock(30, 20, 100);
  EXPECT_EQ(at(find(portrait, *portrait.skin, *otherColour).mask, 200, 470), 0);

  // Where hair counts as skin, nobody knows what else does.
  fillPlane(plane(*portrait.skin), 255);
  // With all of the band skin, certainty falls to 0. Column 82 lies under the widened face, column
  // 40 outside of it. The fill has overwritten the portrait's own mask, so cases that need it must
  // come earlier.
  const BodySkin everywhere = find(portrait, *portrait.skin, *portrait.skin);
  EXPECT_EQ(everywhere.certainty, 0);
  EXPECT_LT(at(everywhere.mask, 82, 200), 50) << "the hair beside the face";
  EXPECT_GT(at(everywhere.mask, 40, 200), 200);
}

}  // namespace
}  // namespace kelo
