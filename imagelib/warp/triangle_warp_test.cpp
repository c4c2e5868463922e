/*
 * Tests WarpInTriangle from outside: which pixels a triangle covers, what they then hold and which
 * calls are refused. The coverage tests warp a flat source of 9s into a fresh target, so a 9 marks
 * a filled pixel and kUnwritten one left alone. The map is checked against gradients, whose value
 * at any place can be computed, and the warp in place against one into a second image. Random
 * pixels come from fixed seeds, so a failure repeats.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>

#include "kelo/warp.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// The same formats that isWarped lets through; one added there belongs here too.
constexpr uint32_t kServed[] = {kPixelBGR,  kPixelRGB,  kPixelBGRA,   kPixelGray,
                                kPixelNV12, kPixelNV21, kPixelYUV444, kPixelYV12};
constexpr uint8_t kUnwritten = 0xCD;

using Triangle = std::array<float, 6>;

// The second plane of a two-plane format holds pairs. The warper tells that from the width of the
// chroma rows instead, so the two counts check each other.
int channelsOf(const VImage& image, int index) {
  const PixelFormat& format = pixelFormat(image.u32PixelArrayFormat);
  return index == 0 ? format.pixelBits / 8 : format.planes == 2 ? 2 : 1;
}

// The columns that a warp of the triangle onto itself fills in each row of a 16 x 16 gray image.
std::array<int, 16> filledColumns(const Triangle& triangle) {
  GuardedImage source(kPixelGray, 16, 16), target(kPixelGray, 16, 16);
  source.fill(0, 9);
  EXPECT_EQ(WarpInTriangle(nullptr, triangle.data(), triangle.data(), source.get(), target.get()), 0);
  std::array<int, 16> columns;
  // A count only: it tells how many columns are filled, not which.
  for (int y = 0; y < 16; ++y)
    columns[y] = static_cast<int>(std::count(plane(*target).row(y), plane(*target).row(y) + 16, 9));
  return columns;
}

TEST(TriangleWarp, LeavesAFlatBottomEdgeToTheTriangleBelow) {
  // Row 0 spans columns 0 to 10, and row 10 still has its single corner pixel. Rows that the list
  // leaves out are zero.
  EXPECT_EQ(filledColumns({0, 0, 10, 0, 0, 10}), (std::array<int, 16>{11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1}));
  // The flat edge at row 10 isn't drawn, so the ten rows 0 to 9 are all there is.
  EXPECT_EQ(filledColumns({0, 0, 0, 10, 10, 10}), (std::array<int, 16>{1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
  // Three corners on one line have no area, and nothing is filled.
  EXPECT_EQ(filledColumns({0, 0, 5, 5, 10, 10}), (std::array<int, 16>{}));
}

TEST(TriangleWarp, FillsFromEdgeToEdge) {
  const Triangle triangle = {3, 0, 0, 7, 15, 13};
  GuardedImage source(kPixelGray, 16, 16), target(kPixelGray, 16, 16);
  source.fill(0, 9);
  ASSERT_EQ(WarpInTriangle(nullptr, triangle.data(), triangle.data(), source.get(), target.get()), 0);
  for (int y = 0; y <= 13; ++y) {
    // The left side bends at the corner in row 7, while the right side is a single edge. In row 1
    // they lie at 2.57 and 3.92, which fills columns 2 to 4: the left is rounded down, the right
    // to the nearest.
    const double left = y < 7 ? 3 - 3 * y / 7.0 : 15 * (y - 7) / 6.0, right = 3 + 12 * y / 13.0;
    for (int x = 0; x < 16; ++x)
      EXPECT_EQ(plane(*target).row(y)[x], x >= std::floor(left) && x <= std::floor(right + 0.5) ? 9 : kUnwritten)
          << x << ", " << y;
  }
}

TEST(TriangleWarp, LeavesChromaBetweenItsRowsAlone) {
  const Triangle triangle = {0, 0, 1, 0, 11, 1};  // columns 0 and 1 of one row, 11 of the next
  for (const uint32_t format : {kPixelNV21, kPixelYV12}) {
    GuardedImage source(format, 12, 2), target(format, 12, 2);
    source.fill(0, 9).fill(1, 9);
    ASSERT_EQ(WarpInTriangle(nullptr, triangle.data(), triangle.data(), source.get(), target.get()), 0);
    const Plane chroma = plane(*target, 1);
    const int channels = channelsOf(*target, 1);
    // Both luma rows share this chroma row. Columns 0 and 1 halve to 0, and 11 halves to 5, so 1
    // to 4 must stay as they were. x counts bytes, hence the division by the channels.
    for (int x = 0; x < chroma.width; ++x)
      EXPECT_EQ(chroma.row(0)[x], x / channels == 0 || x / channels == 5 ? 9 : kUnwritten) << format << ": " << x;
  }
}

TEST(TriangleWarp, TakesLumaAloneFromASingleRow) {
  // Target row 3 comes from source row 3 / 7 - 1 = -0.57, which is less than a pixel outside and
  // takes row 0. The halved map would put chroma row 0 at -0.5, also near enough, so it stays
  // unwritten only because a source of one row gets no chroma layer.
  const Triangle from = {0, -1, 11, -1, 0, 0}, to = {0, 0, 11, 0, 0, 7};  // from just above the row
  for (const uint32_t format : {kPixelNV21, kPixelYV12}) {
    GuardedImage source(format, 12, 2), target(format, 12, 8);
    source.fill(0, 9).fill(1, 9);
    VImage row = *source;
    row.i32Height = 1;
    ASSERT_EQ(WarpInTriangle(nullptr, from.data(), to.data(), &row, target.get()), 0);
    EXPECT_EQ(plane(*target).row(3)[2], 9);
    EXPECT_EQ(plane(*target, 1).row(0)[0], kUnwritten);
  }
}

TEST(TriangleWarp, RefusesWhatItCannotFill) {
  // Columns of an image 8 wide end at 7, so a corner at 8 is the nearest one outside.
  const Triangle inside = {0, 0, 7, 0, 0, 7}, outside = {0, 0, 8, 0, 0, 7};
  GuardedImage gray(kPixelGray, 8, 8), target(kPixelGray, 8, 8), rgba(kPixelRGBA, 8, 8), nv21(kPixelNV21, 8, 8),
      nv12(kPixelNV12, 8, 8);
  EXPECT_EQ(WarpInTriangle(nullptr, inside.data(), outside.data(), gray.get(), target.get()), 2);
  // Both formats agree here, but this one isn't served.
  EXPECT_EQ(WarpInTriangle(nullptr, inside.data(), inside.data(), rgba.get(), rgba.get()), 2);
  EXPECT_EQ(WarpInTriangle(nullptr, inside.data(), inside.data(), nv21.get(), nv12.get()), 2);
}

// Blending neighbours of a linear gradient gives its value at the place between them, so the
// expected pixel needs no second sampler.
struct Gradient {
  float atOrigin, perColumn, perRow;

  float at(float x, float y) const { return atOrigin + perColumn * x + perRow * y; }
};

// Each channel has a gradient of its own, in steps of luma pixels.
Gradient gradientOf(int plane, int channel) {
  const auto shift = static_cast<float>(3 * plane + channel);
  // No two channels of an image share a gradient, so mixed-up planes or channels show. Plane 2
  // starts at 62 and reaches about 155 at the far corner of a 100 x 80 image, so nothing
  // saturates.
  return {20 + 7 * shift, 0.9f - 0.1f * shift, 0.5f + 0.05f * shift};
}

void draw(const VImage& image) {
  for (int i = 0; i < pixelFormat(image.u32PixelArrayFormat).planes; ++i) {
    const Plane pixels = plane(image, i);
    // The step is 2 for chroma of half the height and 1 otherwise; it turns a plane's own
    // coordinates into luma pixels.
    const int channels = channelsOf(image, i), step = image.i32Height / pixels.height;
    for (int y = 0; y < pixels.height; ++y)
      for (int x = 0; x < pixels.width; ++x)
        pixels.row(y)[x] = saturate<uint8_t>(
            gradientOf(i, x % channels).at(static_cast<float>(x / channels * step), static_cast<float>(y * step)) +
            0.5f);
  }
}

TEST(TriangleWarp, FollowsTheMapInEveryFormat) {
  const Triangle from = {8, 9, 90, 20, 25, 70}, to = {3, 2, 99, 8, 16, 77};
  for (const uint32_t format : kServed) {
    SCOPED_TRACE(format);
    GuardedImage source(format, 100, 80, 5), target(format, 102, 78, 11);
    draw(*source);
    ASSERT_EQ(WarpInTriangle(nullptr, from.data(), to.data(), source.get(), target.get()), 0);
    EXPECT_TRUE(target.intact());

    for (int i = 0; i < pixelFormat(format).planes; ++i) {
      const Plane pixels = plane(*target, i);
      const int channels = channelsOf(*target, i), step = target->i32Height / pixels.height;
      for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x) {
          // The share of each vertex, from the areas that the pixel spans with the other two.
          const auto px = static_cast<float>(x / channels * step), py = static_cast<float>(y * step);
          // Twice the signed area; the factor cancels in the shares. The corners of the target
          // triangle are ordered so that all three are positive inside.
          const auto area = [&](int a, int b) {
            return (to[2 * a] - px) * (to[2 * b + 1] - py) - (to[2 * b] - px) * (to[2 * a + 1] - py);
          };
          const float areas[] = {area(1, 2), area(2, 0), area(0, 1)}, whole = areas[0] + areas[1] + areas[2];
          // Outside the exact triangle. The warp may still fill such pixels, as it rounds its
          // spans outwards, but they aren't compared.
          if (std::min({areas[0], areas[1], areas[2]}) < 0) continue;
          float sourceX = 0, sourceY = 0;
          for (int k = 0; k < 3; ++k) {
            sourceX += areas[k] / whole * from[2 * k];
            sourceY += areas[k] / whole * from[2 * k + 1];
          }
          ASSERT_NEAR(pixels.row(y)[x], gradientOf(i, x % channels).at(sourceX, sourceY), 2)
              << i << ": " << x << ", " << y;
        }
    }
  }
}

TEST(TriangleWarp, InPlaceChangesOnlyTheTriangle) {
  std::mt19937 random(3);
  // The triangles overlap, so a warp in place writes over pixels that it has yet to read.
  const Triangle from = {4, 4, 50, 6, 10, 40}, to = {8, 3, 44, 12, 2, 38};
  for (const uint32_t format : kServed) {
    SCOPED_TRACE(format);
    GuardedImage image(format, 60, 48), apart(format, 60, 48);
    image.fillRandom(random);
    // With equal pixels to start from, comparing whole planes also proves that nothing outside the
    // triangle has changed.
    copyPlanes(*image, *apart);
    // This must come before the warp in place, which alters its own source.
    ASSERT_EQ(WarpInTriangle(nullptr, from.data(), to.data(), image.get(), apart.get()), 0);
    ASSERT_EQ(WarpInTriangle(nullptr, from.data(), to.data(), image.get(), image.get()), 0);
    for (int i = 0; i < pixelFormat(format).planes; ++i)
      EXPECT_TRUE(testing::samePixels(plane(*image, i), plane(*apart, i)));
  }
}

TEST(TriangleWarp, ReachesTheEndOfWideSources) {
  // Column 39900 in units of 1/65536 pixel is about 2.6 billion, too much for 32 bits, so such a
  // source is sampled pixel by pixel. The map only moves pixels, which makes the result an exact
  // copy.
  const Triangle from = {39900, 0, 39920, 0, 39900, 20}, to = {0, 0, 20, 0, 0, 20};
  GuardedImage source(kPixelBGR, 40000, 24), target(kPixelBGR, 24, 24);
  std::mt19937 random(6);
  source.fillRandom(random);
  ASSERT_EQ(WarpInTriangle(nullptr, from.data(), to.data(), source.get(), target.get()), 0);
  // Row 2 of the triangle spans columns 0 to 18; the first 18 pixels are compared.
  EXPECT_TRUE(std::equal(plane(*target).row(2), plane(*target).row(2) + 3 * 18, plane(*source).row(2) + 3 * 39900));
}

}  // namespace
}  // namespace kelo
