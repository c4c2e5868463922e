#include "engines/face_beauty/lips/mouth.h"

#include <gtest/gtest.h>

#include "face_model/standard_face.h"

namespace kelo {
namespace {

TEST(Mouth, showsItsTeethWhenOpen) {
  for (const float scale : {0.6f, 1.0f, 4.0f})
    for (const float opening : {0.0f, 0.15f}) {  // of the mouth's width
      SCOPED_TRACE(::testing::Message() << scale << ", " << opening);
      std::vector<Pixel> outline;
      for (const PointF& point : kStandardFace) {
        const auto i = static_cast<int>(outline.size());
        const bool isLower = (i > 81 && i < 87) || (i > 91 && i < 95);
        const float down = isLower ? opening * 75 : 0;
        outline.push_back({static_cast<int>(point.x * scale), static_cast<int>((point.y + down) * scale)});
      }
      Mouth mouth;
      ASSERT_TRUE(findMouth(nullptr, outline, 1600, 2240, mouth).ok());
      const auto maskAt = [&](int x, int y) { return plane(*mouth.lips).row(y - mouth.rect.top)[x - mouth.rect.left]; };
      const Pixel upper = outline[89], lower = outline[93];
      const int between = maskAt(upper.x, (upper.y + lower.y) / 2);
      EXPECT_EQ(between<90, opening> 0) << between;
      EXPECT_GT(maskAt(lower.x, (lower.y + outline[84].y) / 2), 200);
    }
}

}  // namespace
}  // namespace kelo
