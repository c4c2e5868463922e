/*
 * Moves the lower lip of a standard face down to open its mouth, at several sizes, and looks at
 * single samples of the lips' mask that findMouth makes.
 */
#include "engines/face_beauty/lips/mouth.h"

#include <gtest/gtest.h>

#include "face_model/standard_face.h"

namespace kelo {
namespace {

TEST(Mouth, showsItsTeethWhenOpen) {
  // At 0.6 and 1 the limit for an open mouth comes from its width, at 4 from the fixed 13 pixels:
  // 75 * 4 / 16 would be 18.75.
  for (const float scale : {0.6f, 1.0f, 4.0f})
    for (const float opening : {0.0f, 0.15f}) {  // of the mouth's width
      SCOPED_TRACE(::testing::Message() << scale << ", " << opening);
      std::vector<Pixel> outline;
      for (const PointF& point : kStandardFace) {
        const auto i = static_cast<int>(outline.size());
        // The lower edge of the outer lip and that of the inner one; the corners stay in place.
        const bool isLower = (i > kMouthCorners[1] && i < kOuterLip.end) || i > kGapCorners[1];
        const float down = isLower ? opening * 75 : 0;
        outline.push_back({static_cast<int>(point.x * scale), static_cast<int>((point.y + down) * scale)});
      }
      Mouth mouth;
      ASSERT_TRUE(findMouth(nullptr, outline, 1600, 2240, mouth).ok());
      const auto maskAt = [&](int x, int y) { return plane(*mouth.lips).row(y - mouth.rect.top)[x - mouth.rect.left]; };
      const Pixel upper = outline[kGapTop], lower = outline[kGapBottom];
      // Halfway between the lips, where the mask has to be low just when the mouth is open.
      const int between = maskAt(upper.x, (upper.y + lower.y) / 2);
      EXPECT_EQ(between<90, opening> 0) << between;
      EXPECT_GT(maskAt(lower.x, (lower.y + outline[kLipBottom].y) / 2), 200);
    }
}

}  // namespace
}  // namespace kelo
