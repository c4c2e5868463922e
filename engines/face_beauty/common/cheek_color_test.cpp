/*
 * Paints one patch of a known U value where the cheek has to be, and expects colorBelowEye to
 * return exactly that value for faces turned in four directions and for one at the frame's edge.
 */
#include "engines/face_beauty/common/cheek_color.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

TEST(CheekColor, isFoundBelowEachEyeWhicheverWayUpThePhotoIs) {
  // The patch has to cover the whole measured square, or other samples would mix into the mean. An
  // eye 20 wide is measured 3 pixels around, less than the 5 here.
  constexpr int kSize = 200, kReach = 5;
  constexpr uint8_t kBlueness = 90;
  // In the last case the place below the eye is row 201, outside the photo, so it is measured at
  // row 199 instead.
  constexpr struct {
    const char* what;
    Pixel left, right, cheek;  // corners of the eye on an upright photo, and the only place with that colour
  } kCases[] = {{"upright", {90, 100}, {110, 100}, {100, 120}},
                {"forehead to the right", {100, 90}, {100, 110}, {80, 100}},
                {"upside down", {110, 100}, {90, 100}, {100, 80}},
                {"forehead to the left", {100, 110}, {100, 90}, {120, 100}},
                {"tiny, at the lower edge", {99, 199}, {101, 199}, {100, 199}}};
  for (const auto& [what, left, right, cheek] : kCases) {
    testing::GuardedImage photo(kPixelNV21, kSize, kSize);
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x)
        if (std::abs(x - cheek.x) < kReach && std::abs(y - cheek.y) < kReach)
          plane(*photo, 1).row(y / 2)[x | 1] = kBlueness;
    std::array<Pixel, kFacePoints> face = {};
    // Both eyes lie on the same spot with their corners swapped, so that one patch serves for the
    // two orders of outer and inner corner.
    face[kOuterEyeCorners[0]] = face[kInnerEyeCorners[1]] = left;
    face[kInnerEyeCorners[0]] = face[kOuterEyeCorners[1]] = right;
    for (int eye = 0; eye < 2; ++eye) EXPECT_EQ(colorBelowEye(*photo, face, eye).u, kBlueness) << what << ", " << eye;
  }
}

}  // namespace
}  // namespace kelo
