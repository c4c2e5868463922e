#include "imagelib/resize/mask_rows.h"

#include <gtest/gtest.h>

#include "testing/new_image.h"

using namespace kelo;

TEST(MaskRows, rampsSmoothlyAndGoesOnBeyondTheFrame) {
  OwnedBlock mask;
  ASSERT_TRUE(mask.create(nullptr, 10, 5).ok());
  for (int y = 0; y < 5; ++y)
    for (int x = 0; x < 10; ++x) plane(*mask).row(y)[x] = static_cast<uint8_t>(y < 2 ? 0 : 20 * x);

  FramePart part = {.left = -8, .top = 60, .width = 100, .frameWidth = 160, .frameHeight = 80};
  MaskRows rows(*mask, part);
  const uint8_t* row = rows.row(30);  // below the frame
  ASSERT_TRUE(row);
  EXPECT_EQ(row[0], 0);
  EXPECT_NEAR(row[8 + 80], 20 * 4.5, 1);
  for (int x = 1; x < 100; ++x) {
    EXPECT_GE(row[x], row[x - 1]);
    EXPECT_LE(row[x] - row[x - 1], 2) << x;
  }

  part.top = 0;
  EXPECT_FALSE(MaskRows(*mask, part).row(3)) << "nothing lies there";
}
