/*
 * Puts stripes into the chroma of a synthetic portrait, softens it once as RGB and once as NV21,
 * and compares how uneven a cheek is before and after. The wall behind the person has to stay as
 * it was.
 */
#include "engines/face_beauty/soften/soften_image.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/soften/masks/skin_masks.h"
#include "engines/face_beauty/soften/parameters.h"
#include "engines/face_beauty/soften/testing/cheeks.h"
#include "engines/face_beauty/testing/frame.h"

namespace kelo {
namespace {

// Spots that differ from the skin in their colour alone.
TEST(SoftenImage, inRGBAllChannelsAreEvenedOut) {
  testing::Portrait portrait(700, 700);
  for (const SoftenFormat format : {SoftenFormat::kRGB, SoftenFormat::kNV21}) {
    testing::TestFrame test(portrait);
    Pixel cheek = testing::leftCheek(test.faces[0].points);
    // The chroma plane has half the rows of the luma but a byte for each column, so y is halved
    // and x only made even: (215, 301) becomes (214, 150).
    cheek = {cheek.x & ~1, cheek.y / 2};  // in chroma, whose samples come in pairs
    const Plane chroma = plane(*test.image, 1);
    for (int y = 0; y < chroma.height; ++y)
      for (int x = 0; x < chroma.width; ++x)
        chroma.row(y)[x] = static_cast<uint8_t>(chroma.row(y)[x] + (y % 2 ? 2 : -2));
    const auto unevenness = [&] {
      int sum = 0;
      for (int y = cheek.y; y < cheek.y + 10; ++y)
        for (int x = cheek.x; x < cheek.x + 20; ++x) sum += std::abs(chroma.row(y)[x] - chroma.row(y + 1)[x]);
      return sum;
    };
    const int before = unevenness(), wall = chroma.row(5)[5];
    test.people = maskOf(*portrait.person);
    const BeautyFrame beauty = test.get();
    SoftenFrame frame = {.beauty = beauty, .param = softenParamOf(100, {}, 700, 700), .masks = {}};
    fitToFrame(frame.param, 700, 700);
    frame.param.ImgFormat = format;
    ASSERT_TRUE(makeSkinMasks(frame).ok());
    ASSERT_TRUE(softenImage(frame, {}).ok());
    // Checks both ways: RGB has to lose more than 30 percent of the unevenness, and NV21, which
    // gets no colours to correct here, must not.
    EXPECT_EQ(unevenness() < 0.7 * before, format == SoftenFormat::kRGB) << unevenness() << " of " << before;
    EXPECT_EQ(chroma.row(5)[5], wall);
    EXPECT_TRUE(test.image.intact());
  }
}

}  // namespace
}  // namespace kelo
