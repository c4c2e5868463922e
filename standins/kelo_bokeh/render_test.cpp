/*
 * Renders a small made-up photo and looks at single pixels of the result: a plain wall of 150 at
 * depth 200, and before it a rectangle at depth 60 that the mask marks as a person. A test first
 * paints into photo_, then calls focus, which puts the rendered image in the place of photo_.
 * Whatever is read after that is output, so painting has to come first.
 */
#include "standins/kelo_bokeh/render.h"

#include <gtest/gtest.h>

#include <cmath>

#include "imagelib/threads/frame_threads.h"

namespace kelo::bokeh {
namespace {

constexpr int kWidth = 480, kHeight = 600;
constexpr VRECT kPerson = {160, 150, 320, kHeight};

// Somebody in one colour before a wall.
class RenderTest : public ::testing::Test {
 protected:
  using Samples = std::vector<uint8_t>;

  // The right edge is exclusive, so it serves as the end of each filled row: columns 160 to 319.
  RenderTest() {
    for (int y = kPerson.top; y < kPerson.bottom; ++y) {
      std::fill(&at(others_, kPerson.left, y), &at(others_, kPerson.right, y), uint8_t{0});
      std::fill(&at(depth_, kPerson.left, y), &at(depth_, kPerson.right, y), uint8_t{60});
    }
  }

  static uint8_t& at(Samples& samples, int x, int y) { return samples[y * kWidth + x]; }
  // Borrows the samples, which have to outlive the image. Rows lie without gaps, as at() expects.
  static VImage imageOf(Samples& samples) {
    VImage image = {.u32PixelArrayFormat = kPixelGray, .i32Width = kWidth, .i32Height = kHeight};
    image.ppu8Plane[0] = samples.data();
    image.pi32Pitch[0] = kWidth;
    return image;
  }
  void paintPerson(uint8_t color) {
    for (size_t i = 0; i < photo_.size(); ++i)
      if (others_[i] == 0) photo_[i] = color;
  }
  // Renders into samples of its own, since the output has to be another image than the frame.
  void focus(int x, int y, int intensity = 100) {
    Samples result(photo_.size());
    const FrameThreads threads;
    render({.frame = imageOf(photo_),
            .depth = imageOf(depth_),
            .personMask = imageOf(others_),
            .focusX = x,
            .focusY = y,
            .intensity = intensity},
           imageOf(result), threads);
    photo_ = result;
  }

  Samples photo_ = Samples(kWidth * kHeight, 150), others_ = Samples(kWidth * kHeight, 255),
          depth_ = Samples(kWidth * kHeight, 200);
};

// Neither people nor their sharp edges spill into the wall, whose colours mix as light does.
TEST_F(RenderTest, theWallKeepsItsOwnLight) {
  // A checkerboard of squares of 2 by 2 pixels, far finer than the blur.
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) at(photo_, x, y) = (x / 2 + y / 2) % 2 ? 150 : 90;
  paintPerson(230);
  focus(240, 300);
  // The mean of the squares is (8100 + 22500) / 2 = 15300, its root 123 after the cast.
  const int light = static_cast<int>(std::sqrt((90 * 90 + 150 * 150) / 2.0));
  for (int y = 20; y < kHeight; y += 10)
    for (int x = 10; x < kPerson.left - 12; x += 5) EXPECT_NEAR(at(photo_, x, y), light, 6) << x << ", " << y;
  EXPECT_EQ(at(photo_, 240, 300), 230);
}

// A little blur takes no light from farther away, not even where hair might hide the wall.
TEST_F(RenderTest, sharpPeopleHaveNoHalo) {
  constexpr int kFrame = 18;  // dark pixels beside somebody before a bright window
  for (int y = 0; y < kHeight; ++y) {
    std::fill_n(&at(photo_, 0, y), kPerson.left - kFrame, uint8_t(y / 4 % 2 ? 255 : 225));
    std::fill_n(&at(photo_, kPerson.left - kFrame, y), kFrame, uint8_t{75});
  }
  paintPerson(20);
  focus(240, 300, 20);
  // Columns 151 to 157 lie within the frame, which covers 142 to 159. Neither the person's 20 nor
  // the window's 225 and more may pull them beyond 55 to 95.
  for (int y = 200; y < 560; y += 4)
    for (int x = kPerson.left - 9; x < kPerson.left - 1; x += 2)
      EXPECT_NEAR(at(photo_, x, y), 75, 20) << x << ", " << y;
}

TEST_F(RenderTest, hairBesideBlurredPeopleIsBlurredToo) {
  paintPerson(30);
  for (int y = 200; y < 400; ++y) at(photo_, kPerson.left - 7, y) = at(photo_, kPerson.left - 8, y) = 30;
  focus(20, 20);
  // A hair left sharp would make a step of 120 here, from 150 to 30.
  for (int x = 1; x < kWidth; ++x) EXPECT_NEAR(at(photo_, x, 300), at(photo_, x - 1, 300), 10) << x;
  EXPECT_EQ(at(photo_, 40, 300), 150);
}

TEST_F(RenderTest, hairBesideSharpPeopleIsSharpToo) {
  paintPerson(30);
  for (int y = 200; y < 400; ++y) at(photo_, kPerson.left - 11, y) = at(photo_, kPerson.left - 12, y) = 30;
  focus(240, 300);
  // The hair covers columns 148 and 149; four columns to the left of it the wall has to be bright
  // again.
  EXPECT_LT(at(photo_, kPerson.left - 12, 300), 90);
  EXPECT_GT(at(photo_, kPerson.left - 16, 300), 130);
}

TEST_F(RenderTest, theFinestHairStaysBeforeAPlainWall) {
  paintPerson(30);
  for (int y = 200; y < 400; ++y) at(photo_, kPerson.left - 12, y) = 140;
  focus(240, 300);
  EXPECT_EQ(at(photo_, kPerson.left - 12, 300), 140);
}

TEST_F(RenderTest, smoothGradientsHaveNoSteps) {
  constexpr int kEdge = 80;
  for (int y = 0; y < kHeight; ++y) std::fill(&at(photo_, kEdge, y), &at(photo_, kPerson.left, y), uint8_t{151});
  focus(240, 300);
  int sum = 0;
  // A step from 150 to 151 that stays hard adds 0 or 400 over these 400 rows. About 200 means that
  // half of the rows have changed over at the edge.
  for (int y = 100; y < 500; ++y) sum += at(photo_, kEdge, y) - 150;
  EXPECT_NEAR(sum, 200, 60);
}

// Blinds go on behind the soft edges of somebody in front of them.
TEST_F(RenderTest, theSharpWallReachesBlurredPeople) {
  for (int y = 0; y < kHeight; ++y) std::fill_n(&at(photo_, 0, y), kWidth, uint8_t(y / 8 % 2 ? 200 : 100));
  paintPerson(30);
  focus(20, 20);
  // The last column lies inside the person. Row y + 4 begins a stripe of 100 and y + 12 one of
  // 200: 304 / 8 = 38 is even, 312 / 8 = 39 odd.
  for (const int x : {kPerson.left - 10, kPerson.left - 2, kPerson.left + 4})
    for (int y = 300; y < 400; y += 16) EXPECT_GT(at(photo_, x, y + 12), at(photo_, x, y + 4) + 20) << x << ", " << y;
}

}  // namespace
}  // namespace kelo::bokeh
