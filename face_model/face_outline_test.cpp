/*
 * Compares the forehead's points with exact numbers, then checks that the outlines of three
 * portraits frame their features and no longer do so once the nose is moved away.
 */
#include "face_model/face_outline.h"

#include <gmock/gmock.h>

#include "testing/portrait.h"

namespace kelo {
namespace {

TEST(FullOutline, closesTheContourOverTheForehead) {
  std::vector<Pixel> face(95);
  for (const int i : {21, 22, 26, 27}) face[i] = {138, 170};
  for (const int i : {31, 32, 36, 37}) face[i] = {272, 170};
  face[0] = {84, 199};
  face[18] = {313, 195};
  face[88] = face[89] = {198, 304};
  // The brows' centres (138, 170) and (272, 170) have the middle (205, 170). Mirrored there, the
  // mouth at (198, 304) gives the top: 2 * 205 - 198 = 212 and 2 * 170 - 304 = 36.
  const FullOutline full = fullOutline(face);
  const auto& [top, towardsLeft, towardsRight] = full.forehead;
  EXPECT_EQ(top, (Pixel{212, 36}));
  EXPECT_EQ(towardsLeft, (Pixel{108, 86}));
  EXPECT_EQ(towardsRight, (Pixel{302, 91}));
}

TEST(OutlineChecks, tellRealFacesFromImpossibleOnes) {
  testing::Portrait portrait(400, 560, {{{200, 280}, 200}, {{200, 280}, 200, 90}, {{200, 280}, 200, -130}});
  const VOUTLINES outlines = portrait.outlines();
  for (int i = 0; i < 3; ++i) {
    SCOPED_TRACE(i);
    const auto* points = reinterpret_cast<const Pixel*>(outlines.pptOutlines) + 103 * i;
    std::vector<Pixel> face(points, points + 103);
    EXPECT_TRUE(framesItsFeatures(face));
    const Pixel nose = std::exchange(face[66], face[4]);
    EXPECT_FALSE(framesItsFeatures(face)) << "the nose lies on the jaw";
    face[66] = {nose.x + 400, nose.y};
    EXPECT_FALSE(framesItsFeatures(face));
  }
}

}  // namespace
}  // namespace kelo
