/*
 * Checks readMask against a slow reference that interpolates one place at a time in doubles, over
 * random sizes, areas and both meanings. Two further tests use exact values: a matte laid into a
 * smaller picture, and an empty mask.
 */
#include "imagelib/masks/mask_reader.h"

#include <gtest/gtest.h>

#include <cmath>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// What the mask has between its four samples next to a place of the frame, and nothing beyond what it covers.
double sampleAt(const Mask& mask, const VRECT& area, double x, double y) {
  if (x < area.left || x >= area.right || y < area.top || y >= area.bottom) return mask.subject ^ 255;
  const auto axis = [](double at, int from, int to, int samples) {
    // Samples sit in the middle of their cells, hence the half. With 2 samples over 4 columns, the
    // place 1.5 lies at 0.25, a quarter of the way from the first to the second; 0.5 would be
    // -0.25 and is held at 0.
    return std::clamp((at - from) / (to - from) * samples - 0.5, 0.0, samples - 1.0);
  };
  const double column = axis(x, area.left, area.right, mask.samples.width),
               row = axis(y, area.top, area.bottom, mask.samples.height);
  const auto sample = [&](double atX, double atY) -> double {
    return mask.samples.row(static_cast<int>(atY))[static_cast<int>(atX)];
  };
  const auto between = [](double a, double b, double share) { return a + (b - a) * share; };
  const double left = std::floor(column), top = std::floor(row);
  // At a whole position both neighbours are the same sample, so the last one needs none beyond it.
  const double right = std::ceil(column), bottom = std::ceil(row);
  return between(between(sample(left, top), sample(right, top), column - left),
                 between(sample(left, bottom), sample(right, bottom), column - left), row - top);
}

TEST(MaskReader, givesEverySizeAndEitherMeaning) {
  std::mt19937 random(1);
  const auto size = [&](int most) { return 1 + static_cast<int>(random() % most); };
  for (int i = 0; i < 300; ++i) {
    const int width = size(60), height = size(60);
    GuardedBlock<uint8_t> samples(size(40), size(40)), out(width, height);
    testing::fillRandom(samples.plane(), random);
    // The remainders by 2, 3 and 4 bring every mix of mask meaning, wanted meaning and covered
    // part within 12 rounds.
    Mask mask = {.samples = samples.plane(), .subject = static_cast<uint8_t>(i % 2 ? 255 : 0)};
    // In half of the cases it covers a part that may lie partly, or wholly, outside of the frame.
    VRECT area = {0, 0, width, height};
    if (i % 4 > 1) {
      // Left and top run from -39 to 50, in a frame of at most 60 a side.
      area.left = size(90) - 40, area.top = size(90) - 40;
      area.right = area.left + size(60), area.bottom = area.top + size(60);
      mask.area = area;
    }
    const uint8_t subject = i % 3 ? 255 : 0;
    readMask(mask, width, height, subject, out.plane());
    ASSERT_TRUE(out.intact());
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        // The reference is asked at the centre of the element.
        const double expected = sampleAt(mask, area, x + 0.5, y + 0.5);
        // The reference keeps the mask's own meaning, so it is turned around when the caller wants
        // the other one; a difference of up to 3 is allowed.
        ASSERT_NEAR(out.at(x, y), subject == mask.subject ? expected : 255 - expected, 3)
            << i << ": " << x << ", " << y;
      }
  }
}

// The picture has half the frame's size, so the area 100 to 300 by 60 to 160 lands on 25 to 75 by
// 15 to 40. The mask names its part with 255 and the caller asks for 0, so the inside must be 0
// and the rest 255.
TEST(MaskReader, placesAMatteInASmallerPicture) {
  GuardedBlock<uint8_t> matte(200, 100), small(100, 50);
  fillPlane(matte.plane(), 255);
  const Mask mask = {.samples = matte.plane(), .area = {100, 60, 300, 160}, .subject = 255};
  readMask(mask, 400, 200, 0, small.plane());
  for (int y = 0; y < 50; ++y)
    for (int x = 0; x < 100; ++x)
      ASSERT_EQ(small.at(x, y), x >= 25 && x < 75 && y >= 15 && y < 40 ? 0 : 255) << x << ", " << y;
}

// Without a mask the plane gets the opposite of the subject, here looked up in its last element.
TEST(MaskReader, namesNothingWhereNobodyLooked) {
  GuardedBlock<uint8_t> out(4, 3);
  for (const int subject : {0, 255}) {
    readMask({}, 40, 30, static_cast<uint8_t>(subject), out.plane());
    EXPECT_EQ(out.at(3, 2), 255 - subject);
  }
}

}  // namespace
}  // namespace kelo
