// What the library finds in a real photo, whose places were read off by eye.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <numbers>

#include "imagelib/base/point.h"
#include "standins/zapt/caller.h"
#include "testing/new_image.h"
#include "tools/picture.h"

namespace kelo::zapt {
namespace {

OwnedImage photo() { return readPicture(PORTRAIT_PHOTO); }

// Turned anticlockwise, as a phone on its side takes it.
OwnedImage lyingPhoto() {
  const OwnedImage upright = photo();
  OwnedImage lying = testing::newImage(upright->i32Height, upright->i32Width, kPixelRGB);
  for (int y = 0; y < lying->i32Height; ++y)
    for (int x = 0; x < lying->i32Width; ++x)
      std::copy_n(plane(*upright).row(x) + 3 * (upright->i32Width - 1 - y), 3, plane(*lying).row(y) + 3 * x);
  return lying;
}

// The photo turned clockwise about its middle; its corners are cut off.
struct Turned {
  // across is the direction in which the photo's rows run once turned: the cosine and sine of the
  // angle.
  explicit Turned(float degrees)
      : across{std::cos(degrees * std::numbers::pi_v<float> / 180),
               std::sin(degrees * std::numbers::pi_v<float> / 180)} {
    const OwnedImage upright = photo();
    picture = testing::newImage(upright->i32Width, upright->i32Height, kPixelRGB);
    middle = PointF{static_cast<float>(upright->i32Width), static_cast<float>(upright->i32Height)} * 0.5f;
    for (int y = 0; y < picture->i32Height; ++y)
      for (int x = 0; x < picture->i32Width; ++x) {
        const PointF way = PointF{static_cast<float>(x), static_cast<float>(y)} - middle;
        // Turns backwards, from each new pixel to its source, so that no pixel is left unfilled as
        // could happen when sending the photo's pixels forward.
        const PointF from = middle + PointF{way.x * across.x + way.y * across.y, way.y * across.x - way.x * across.y};
        // What lies beyond the photo repeats its nearest border pixel.
        const int column = std::clamp(static_cast<int>(from.x), 0, upright->i32Width - 1);
        const int row = std::clamp(static_cast<int>(from.y), 0, upright->i32Height - 1);
        std::copy_n(plane(*upright).row(row) + 3 * column, 3, plane(*picture).row(y) + 3 * x);
      }
  }
  // Where a place of the photo lands, the inverse of the turn in the constructor; the two must
  // change together. At 90 degrees, a place 10 right of the middle lands 10 below it.
  PointF at(PointF place) const {
    const PointF way = place - middle;
    return middle + PointF{way.x * across.x - way.y * across.y, way.y * across.x + way.x * across.y};
  }

  PointF across, middle;
  OwnedImage picture;
};

// The photo beside its mirror image.
OwnedImage twoPeople() {
  const OwnedImage one = photo();
  const int width = one->i32Width;
  OwnedImage two = testing::newImage(2 * width, one->i32Height, kPixelRGB);
  for (int y = 0; y < two->i32Height; ++y) {
    for (int x = 0; x < width; ++x) {
      const uint8_t* pixel = plane(*one).row(y) + 3 * x;
      std::copy_n(pixel, 3, plane(*two).row(y) + 3 * x);
      // Fills the right half from its outer edge inwards, so the photo's right edge meets its own
      // mirror image in the middle.
      std::copy_n(pixel, 3, plane(*two).row(y) + 3 * (2 * width - 1 - x));
    }
  }
  return two;
}

// An index into the outline's points, and where that point belongs in the upright photo, in
// pixels.
struct Place {
  const char* name;
  int point;
  float x;
  float y;
};
// Left and right are as seen in the picture, so the left pupil has the smaller x.
constexpr std::array<Place, 6> kPlaces = {{{"left pupil", 96, 203, 100},
                                           {"right pupil", 99, 247, 102},
                                           {"nose tip", 102, 225, 128},
                                           {"left corner of the mouth", 75, 201, 140},
                                           {"right corner of the mouth", 81, 246, 141},
                                           {"chin", 9, 220, 179}}};

// The mean of a mask over a box given in the picture's pixels, whatever the mask's own size. The
// right and bottom of the box are excluded, and an empty box would divide by 0.
double meanOf(const VImageF& mask, const VRECT& box, const VImage& picture) {
  double sum = 0;
  for (int y = box.top; y < box.bottom; ++y)
    for (int x = box.left; x < box.right; ++x)
      sum += mask.data[0][int64_t{y} * mask.height / picture.i32Height * mask.stride[0] +
                          int64_t{x} * mask.width / picture.i32Width];
  return sum / ((box.right - box.left) * (box.bottom - box.top));
}

TEST(ZaptPhoto, LandmarksSitOnTheFeatures) {
  Caller caller;
  const OwnedImage upright = photo(), lying = lyingPhoto();
  for (const int rotation : {0, 90}) {
    SCOPED_TRACE(rotation);
    caller.show(rotation ? *lying : *upright, rotation);
    const std::vector<VRECT> faces = caller.boxes(kZAPTObjectFace);
    // Asserted, not just expected, since the lines below read the first face's entry.
    ASSERT_EQ(faces.size(), 1u);
    const ZAPTOutline& outline = caller.outlines(faces)->objPtses[0];
    ASSERT_TRUE(outline.isValid);
    ASSERT_EQ(outline.pointNum, 127);
    for (const Place& place : kPlaces) {
      SCOPED_TRACE(place.name);
      const ZAPTPoint point = outline.points[place.point];
      const float width = static_cast<float>(upright->i32Width);
      // On its side, the photo's y becomes x, and its x counts from the bottom: the left pupil at
      // (203, 100) is due at x = 100, y = width - 1 - 203.
      EXPECT_NEAR(point.x, rotation ? place.y : place.x, 3);
      EXPECT_NEAR(point.y, rotation ? width - 1 - place.x : place.y, 3);
    }
    const ZAPTPose& pose = caller.poses(faces)->objPoses[0];
    // Wraps the difference into -180 to 179, so that angles on both sides of 0 compare as near: a
    // roll of 358 at rotation 0 gives 898 % 360 - 180 = -2.
    EXPECT_NEAR((pose.roll - rotation + 540) % 360 - 180, 0, 6);
    EXPECT_NEAR(pose.yaw, 0, 15);
  }
}

TEST(ZaptPhoto, FindsTiltedHeads) {
  Caller caller;
  for (const float degrees : {-45.0f, 45.0f}) {
    SCOPED_TRACE(degrees);
    const Turned turned(degrees);
    // The angle isn't passed along, so the tilt has to be found from the picture itself.
    caller.show(*turned.picture);
    const std::vector<VRECT> faces = caller.boxes(kZAPTObjectFace);
    ASSERT_EQ(faces.size(), 1u);
    const ZAPTOutline& outline = caller.outlines(faces)->objPtses[0];
    for (const Place& place : kPlaces) {
      const PointF expected = turned.at({place.x, place.y});
      EXPECT_NEAR(outline.points[place.point].x, expected.x, 4) << place.name;
      EXPECT_NEAR(outline.points[place.point].y, expected.y, 4) << place.name;
    }
  }
}

TEST(ZaptPhoto, MasksTellFaceHairAndBodyApart) {
  const OwnedImage picture = photo();
  Caller caller;
  caller.show(*picture);
  struct Part {
    const char* name;
    VRECT box;
    double skin, hair, body;
  };
  // Both body masks are bright where nobody is, hence 0 for the suit and 255 for the backdrop. The
  // suit is neither skin nor hair, so it is dark in all of them.
  for (const Part& part :
       {Part{"cheeks and nose", {195, 108, 250, 134}, 255, 0, 0}, Part{"hair", {190, 25, 270, 60}, 0, 255, 0},
        Part{"suit", {90, 310, 220, 440}, 0, 0, 0}, Part{"backdrop", {310, 20, 370, 130}, 0, 0, 255}}) {
    SCOPED_TRACE(part.name);
    EXPECT_NEAR(meanOf(caller.portraitMask(kZAPTPortraitSkin)->mask, part.box, *picture), part.skin, 25);
    EXPECT_NEAR(meanOf(caller.portraitMask(kZAPTPortraitHair)->mask, part.box, *picture), part.hair, 25);
    EXPECT_NEAR(meanOf(caller.portraitMask(kZAPTPortraitBody)->mask, part.box, *picture), part.body, 25);
    EXPECT_NEAR(meanOf(caller.portraitMask(kZAPTPortraitGrayBody)->mask, part.box, *picture), part.body, 25);
    const VRECT frame = {0, 0, picture->i32Width, picture->i32Height};
    // Matting is bright on the person, the reverse of the body masks, so its expected value is
    // turned around.
    EXPECT_NEAR(meanOf(caller.matting(frame)->mask, part.box, *picture), 255 - part.body, 25);
  }
}

// A rod behind the head and something in the colour of the suit aren't parts of the person, but a badge is.
TEST(ZaptPhoto, PeopleAreWholeAndNothingElse) {
  const OwnedImage picture = photo();
  // Paints into the picture itself, so it has to happen before the caller is shown it.
  const auto paint = [&](const VRECT& box, std::array<uint8_t, 3> color) {
    for (int y = box.top; y < box.bottom; ++y)
      for (int x = box.left; x < box.right; ++x) std::ranges::copy(color, plane(*picture).row(y) + 3 * x);
  };
  constexpr VRECT kRod = {226, 0, 229, 30}, kBag = {330, 40, 370, 80}, kBadge = {120, 330, 132, 342};
  paint(kRod, {60, 45, 30});
  paint(kBag, {215, 85, 45});
  paint(kBadge, {200, 190, 185});
  Caller caller;
  caller.show(*picture);
  // Bright means not the person here: above 200 a thing was left out, below 20 it was taken as
  // part of them.
  const VImageF& others = caller.portraitMask(kZAPTPortraitGrayBody)->mask;
  // Measures the top 10 rows of the rod, though it is painted down to row 30, where the hair box
  // of the test above has already begun.
  EXPECT_GT(meanOf(others, {226, 0, 229, 10}, *picture), 200);
  EXPECT_GT(meanOf(others, kBag, *picture), 200);
  EXPECT_LT(meanOf(others, kBadge, *picture), 20);
  EXPECT_LT(meanOf(others, {60, 280, 330, 300}, *picture), 20);    // from one arm to the other
  EXPECT_GT(meanOf(others, {366, 285, 392, 300}, *picture), 200);  // a black table beside it
}

TEST(ZaptPhoto, FindsEveryFaceOfEachFrame) {
  Caller caller;
  const OwnedImage one = photo(), two = twoPeople();
  // One caller sees one face, then two, then one again, so a result left over from the frame
  // before would show as a wrong count.
  for (const auto& [picture, faces] : {std::pair{&one, 1}, {&two, 2}, {&one, 1}}) {
    caller.show(**picture);
    EXPECT_EQ(caller.boxes(kZAPTObjectFace).size(), faces);
    EXPECT_EQ(caller.boxes(kZAPTObjectHead).size(), faces);
    EXPECT_EQ(caller.boxes(kZAPTObjectBody).size(), faces);
  }
}

}  // namespace
}  // namespace kelo::zapt
