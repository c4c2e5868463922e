/*
 * Lays the zones over a generated portrait at three angles and looks up the code at places known
 * from the outline: on features, halfway between two points, and just inside the contour. The
 * outline turns with the face, so the same expectations hold at each angle.
 */
#include "engines/face_beauty/despot/face_zones.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(FaceZones, lieOnTheFeaturesOfAnyFace) {
  for (const float roll : {0.0f, 30.0f, -120.0f}) {
    SCOPED_TRACE(roll);
    testing::Portrait portrait(600, 600, {{{300, 300}, 260, roll}});
    const auto* points = reinterpret_cast<const Pixel*>(portrait.outlines().pptOutlines);
    GuardedBlock<uint8_t> zones(600, 600);
    drawFaceZones({points, kFacePoints}, zones.plane(), 0, 600);
    EXPECT_TRUE(zones.intact());
    // Averages the two points in whole pixels; passing the same point twice looks up that point
    // itself.
    const auto zoneAt = [&](Pixel a, Pixel b) { return zones.at((a.x + b.x) / 2, (a.y + b.y) / 2); };
    EXPECT_EQ(zoneAt(points[kLeftPupil], points[kLeftPupil]), kFeature) << "pupil";
    EXPECT_EQ(zoneAt(points[kLipTop], points[kLipBottom]), kFeature) << "lips";
    EXPECT_EQ(zoneAt(points[kNostrils.first], points[kNoseBase[0]]), kFeature) << "nostril";
    EXPECT_EQ(zoneAt(points[kInnerBrows[0]], points[kInnerBrows[1]]), kBetweenBrows);
    EXPECT_EQ(zoneAt(points[kNoseBase[1]], points[kLipTop]), kUpperLip);
    EXPECT_EQ(zoneAt(points[kLipBottom], points[kChin]), kJaw);
    EXPECT_EQ(zoneAt(points[kJawCorners[0]], points[kNoseWings[0]]), kCheeks);
    // This corner is far from the face, so a code other than kOutsideFace would mean that the
    // drawing spills over its edge or that rows weren't cleared.
    EXPECT_EQ(zones.at(5, 5), kOutsideFace);
    for (const int contour : {2, 6, 9, 12, 16}) {
      // With a distance of 150 pixels to the tip, the point looked up is 5 pixels inside the
      // contour.
      const Pixel edge = points[contour], tip = points[kNoseTip];
      EXPECT_EQ(zones.at(edge.x + (tip.x - edge.x) / 30, edge.y + (tip.y - edge.y) / 30), kFaceRim) << contour;
    }
  }
}

}  // namespace
}  // namespace kelo
