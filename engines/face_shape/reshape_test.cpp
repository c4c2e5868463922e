/*
 * Feeds made-up faces to reshape() and facesToShape() and checks what comes back, often as a ratio
 * between two calls, so that such checks don't hang on an exact strength. A face comes from
 * standardFace() or turnedFace(), may then have its points moved, and goes to reshape() directly
 * or through reshaped(), which takes one level by pointer to member. The meshes are read in two
 * ways: moveOf() gives the move of one mesh point, the call operator says where an arbitrary place
 * goes. Places are in pixels with y pointing down, so a move upwards is negative.
 */
#include "engines/face_shape/reshape.h"

#include <gmock/gmock.h>

#include <random>

#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/testing/faces.h"
#include "face_model/upright.h"

namespace kelo {
namespace {

using L = ShapeLevels;

// Goes through the feature table instead of naming fields, so a feature added to shapeFeatures()
// takes part in these tests by itself. A level without an entry there stays 0.
ShapeLevels everythingAt(float level) {
  ShapeLevels levels;
  for (const ShapeFeature& feature : shapeFeatures()) levels.*feature.level = level;
  return levels;
}

TEST(Reshape, doesTheSameToAFaceWhicheverWayUpItIs) {
  // Odd, so that the integer kSide / 2 = 1500 is exactly the middle of the pixels 0 to 3000 and
  // quarter turns map the frame onto itself: (0, 0) turned by 90 degrees lands on (3000, 0). With
  // an even side the border points would be off by one.
  constexpr int kSide = 3001;
  constexpr ShapeFrame kSquare = {.width = kSide, .height = kSide};
  const ShapedFace upright = {standardFace({900, 650}), everythingAt(60)};
  const Deformation expected = reshape({&upright, 1}, kSquare)[0];
  for (const int degrees : {45, 90, 180, 200, 270}) {
    const double angle = degrees * 0.0174533;
    const auto turned = [&](PointF p) {
      const PointF fromMiddle = p - PointF{kSide / 2, kSide / 2};
      const auto cosine = static_cast<float>(std::cos(angle)), sine = static_cast<float>(std::sin(angle));
      return PointF{kSide / 2 + fromMiddle.x * cosine - fromMiddle.y * sine,
                    kSide / 2 + fromMiddle.x * sine + fromMiddle.y * cosine};
    };
    ShapedFace face = upright;
    // Landmarks are whole pixels, so turning them can lose fractions, and the mesh is built from
    // what is left. The limit of 5 pixels below leaves room for that.
    for (Pixel& point : face.face.points) point = pixelOf(turned(placeOf(point)));
    const Deformation actual = reshape({&face, 1}, kSquare)[0];
    // The frame looks the same only after quarter turns.
    for (int i = 0; i < (degrees % 90 == 0 ? kShapePoints : kInnerRing.end); ++i)
      EXPECT_LT(length(actual.to[i] - turned(expected.to[i])), 5) << "point " << i << " at " << degrees << " degrees";
  }
}

TEST(Reshape, leavesTheFramesBorderAlone) {
  constexpr ShapeFrame kFrame = {.width = 1000, .height = 1200};
  // The face is cut off on each side in turn, fills the frame, or lies beside it.
  for (const Pixel place :
       {Pixel{-600, -200}, {300, -200}, {-100, -900}, {-100, 300}, {-100, -200}, {-500, -800}, {2000, 300}}) {
    SCOPED_TRACE(std::to_string(place.x) + ", " + std::to_string(place.y));
    const ShapedFace face = {standardFace(place), everythingAt(100)};
    const Deformation deformation = reshape({&face, 1}, kFrame)[0];
    EXPECT_EQ(foldedOver(deformation), 0);
    for (int i = 0; i < kShapePoints; ++i) {
      const auto [x, y] = deformation.from[i];
      // The last pixel lies at width - 1, so a point at x = 990 of 1000 has 9 pixels left and may
      // move by no more than that, in whichever direction. A point on the border has 0 left and
      // has to stay.
      const float toBorder = std::min({x, y, kFrame.width - 1 - x, kFrame.height - 1 - y});
      EXPECT_GE(toBorder, 0) << i;
      EXPECT_LE(length(moveOf(deformation, i)), toBorder + 1e-3f) << i;
    }
  }
}

TEST(Reshape, changesFacesLessNearTheFramesBorder) {
  // What is left of a move beside the same one in the middle of a large frame.
  const auto left = [](float L::*level, int point, Pixel place, const ShapeFrame& frame) {
    // Photos and videos get different meshes, so the frame that serves as the measure has to be of
    // the same kind; otherwise the ratio would also contain that difference.
    const ShapeFrame large = {.width = 4000, .height = 3000, .isVideo = frame.isVideo};
    return length(moveOf(reshaped(standardFace(place), level, 100, frame), point)) /
           length(moveOf(reshaped(standardFace(), level, 100, large), point));
  };
  // The x of the outline's first point when the face is placed at the origin. Placing the face at
  // -margin brings this point to the frame's left edge.
  const int margin = standardFace({0, 0}).points[0].x;
  EXPECT_NEAR(left(&L::chinLong, kChin, {-margin, 700}, kPhoto), 0.84f, 0.005f);
  // The same place as above, yet nothing is lost here: nearness to the border weakens the chin's
  // move to 0.84 but not this one.
  EXPECT_NEAR(left(&L::philtrum, 84, {-margin, 700}, kPhoto), 1, 0.005f);
  const VRECT box = boxOf(standardFace({0, 0}).outline());
  // As wide as the outline and 300 pixels higher. With the outline's top placed at 300, it touches
  // the left, right and lower borders and has room only above.
  const ShapeFrame filled = {.width = widthOf(box), .height = heightOf(box) + 300, .isVideo = true};
  EXPECT_NEAR(left(&L::faceThin, 5, {-box.left, 300 - box.top}, filled), 0.34f, 0.02f);
}

// Many selfies cut off the hair.
TEST(Reshape, shrinksHeadsAlsoWhereTheyAreCutOff) {
  // The difference between both outer brows leaves out any shift that they share: moves of +6 and
  // -6 give 12, and so do +9 and -3.
  const auto shrinking = [](Pixel place) {
    const Deformation deformation = reshaped(standardFace(place), &L::smallHead, 100, kPhoto);
    return moveOf(deformation, kOuterBrows[0]).x - moveOf(deformation, kOuterBrows[1]).x;
  };
  const VRECT box = boxOf(standardFace({0, 0}).outline());
  EXPECT_NEAR(shrinking({1400, 200 - box.top}) / shrinking({1400, 700}), 0.8f, 0.01f);
  // Both losses multiply: 0.8 for the little room above the head, which place.y = 700 has as well,
  // and 0.84 for touching the side, together about 0.67.
  EXPECT_NEAR(shrinking({-box.left, 700}) / shrinking({1400, 700}), 0.8f * 0.84f, 0.01f);
}

TEST(Reshape, survivesAnyOutline) {
  // The seed is fixed and the numbers are used without a distribution, so each run sees the same
  // faces and a reported round can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    Face face = standardFace();
    // All points in one place, a few lost ones, or chaos.
    const Pixel wrong = {static_cast<int32_t>(random()), static_cast<int32_t>(random() % 5000)};
    // The remainder of the round picks the damage: 0 puts all points in one place, 1 moves about
    // one in 30 to that same place, 2 scatters each on its own. Coordinates may be negative or
    // near the ends of int32_t.
    for (int i = 0; i < kFacePoints; ++i) {
      if (round % 3 == 0 || (round % 3 == 1 && random() % 30 == 0)) face.points[i] = wrong;
      if (round % 3 == 2) face.points[i] = {static_cast<int32_t>(random()), static_cast<int32_t>(random())};
    }
    const ShapedFace shaped = {face, everythingAt(150)};
    // In the frame of one pixel, only (0, 0) passes the check below.
    for (const ShapeFrame& frame : {kPhoto, kVideo, ShapeFrame{.width = 1, .height = 1, .straightBackground = true}}) {
      const Deformation deformation = reshape({&shaped, 1}, frame)[0];
      for (const auto* points : {&deformation.from, &deformation.to}) {
        for (const auto [x, y] : pixelsOf(*points))
          ASSERT_TRUE(x >= 0 && y >= 0 && x < frame.width && y < frame.height) << x << ", " << y << ", round " << round;
      }
    }
  }
}

TEST(Reshape, carriesWhatLiesBetweenItsPoints) {
  const Face face = standardFace();
  const Deformation apart = reshaped(face, &L::eyeDist, 100, kPhoto);
  const PointF eye = moveOf(apart, 42);
  EXPECT_LT(eye.x, -10);
  const PointF pupil = placeOf(face.points[kLeftPupil]);
  // The pupil is looked up as a place in the picture and has to go along with the eye's point 42.
  // The next check compares that with the pupil's own entry in the mesh, so both ways of asking
  // agree.
  EXPECT_LT(length(apart(pupil) - pupil - eye), 1);
  EXPECT_LT(length(apart.to[kLeftPupil] - apart(pupil)), 0.01f);
  const PointF wall = {100, 2900};
  EXPECT_LT(length(apart(wall) - wall), 1e-3f);
}

TEST(Reshape, leavesNeighboursAlone) {
  const ShapedFace face = {standardFace({500, 700}), {.faceThin = 100}};
  const Deformation alone = reshape({&face, 1}, kPhoto)[0];
  // The second face asks for nothing, but its presence alone has to hold the first one's mesh
  // back. That is why facesToShape() also returns faces without levels.
  const Deformation together = reshape(std::vector{face, {standardFace({1400, 700}), {}}}, kPhoto)[0];
  const PointF neighbour = together.from[kInnerRing.first + 14];
  EXPECT_GT(length(alone(neighbour) - neighbour), 1);
  EXPECT_LT(length(together(neighbour) - neighbour), 0.1f);
}

TEST(Reshape, doesLessToFacesThatAreTurned) {
  Face nodding = standardFace();
  // Read before the loop, which changes the points. Whatever lies below the nose is then drawn
  // halfway up to it, 200 pixels below becoming 100, as in a face that looks down.
  const int nose = nodding.points[kNoseBase[0]].y;
  for (Pixel& point : nodding.points)
    if (point.y > nose) point.y = nose + (point.y - nose) / 2;
  const auto shortening = [](const Face& face) {
    const Deformation deformation = reshaped(face, &L::noseLong, 100, kPhoto);
    return moveOf(deformation, 68).y;
  };
  const float front = shortening(standardFace());
  EXPECT_LT(shortening(nodding), 0.9f * front);
  EXPECT_LT(shortening(turnedFace(40)), 0.95f * front);
}

TEST(Reshape, shrinksNoHeadThatMayBeNone) {
  Face doubtful = standardFace();
  doubtful.confidences[0] = 0.4f;
  const auto shrinking = [](const Face& face) {
    return length(moveOf(reshaped(face, &L::smallHead, 100, kPhoto), kChin));
  };
  const float sure = shrinking(standardFace());
  EXPECT_LT(shrinking(doubtful), 0.06f * sure);
  // Changes the same face, so it has to come after the check above. The low confidence alone
  // leaves less than 6 percent of the shrinking; with an eye this far off, it is between 35 and 65
  // percent.
  movePart(doubtful, kLeftEye, {-400, 0});  // beside the face: half of every level is left then
  EXPECT_NEAR(shrinking(doubtful), 0.5f * sure, 0.15f * sure);
}

// Callers ask where whole pixels go, and corners lie a little beside them.
TEST(Reshape, leavesNoGapsBetweenTriangles) {
  for (int shift = 0; shift < 300; ++shift) {
    Face face = standardFace({shift * 5, shift});
    // Slants the face further with each round, so that the triangles' edges run at many angles
    // between the pixels. At a shift of 250, a point at y = 1000 goes 500 pixels to the right.
    for (Pixel& point : face.points) point.x += point.y * shift / 500;
    const Deformation deformation = reshaped(face, &L::smallHead, 100, kPhoto);
    for (int i = 0; i < kFacePoints; ++i)
      EXPECT_LT(length(deformation(placeOf(face.points[i])) - deformation.to[i]), 1) << i << ", shift " << shift;
  }
}

// A grid loses some of what happens in few of its nodes.
TEST(Reshape, enlargesSmallEyesMoreForAGrid) {
  Face small = standardFace();
  // Halves the coordinates from the frame's corner, so the face gets half as large and also moves
  // up and to the left.
  for (Pixel& point : small.points) point = {point.x / 2, point.y / 2};
  const auto growth = [](const Face& face, const ShapeFrame& frame) {
    return -moveOf(reshaped(face, &L::eyeBig, 100, frame), 42).y;
  };
  const ShapeFrame grid = {.width = 4000, .height = 3000, .straightBackground = true};
  EXPECT_GT(growth(small, grid), 1.5f * growth(small, kPhoto));
  // The extra strength for a grid makes up for its losses only: in the same frame, large eyes
  // still have to grow by more pixels than small ones.
  EXPECT_GT(growth(standardFace(), grid), growth(small, grid));
}

// The forehead's line runs through places that other parts of the face give.
TEST(Reshape, findsTheForehead) {
  const Face face = standardFace();
  const auto& p = face.points;
  const Deformation photo = reshaped(face, &L::foreHead, 0, kPhoto), video = reshaped(face, &L::foreHead, 0, kVideo);
  const int middle =
      (p[kInnerEyeCorners[0]].x + p[kInnerEyeCorners[1]].x + p[kInnerBrows[0]].x + p[kInnerBrows[1]].x) / 4;
  // The height from the nose's base to the brows is the measure for the forehead in a photo. With
  // the base at 900 and the brows at 600 and 610 it is 295, and point 110 lies 0.8 * 295 = 236
  // pixels above the brow.
  const int above = std::abs(p[kNoseBase[0]].y - (p[kBrowTops[0]].y + p[kBrowTops[1]].y) / 2);
  EXPECT_LT(length(photo.from[110] - PointF(placeOf({middle, p[kBrowTops[0]].y})) + PointF{0, 0.8f * above}), 2);
  EXPECT_LT(length(photo.from[114] - PointF{(2.0f * p[kTemples[1]].x + middle) / 3, p[kBrowTops[0]].y - 0.65f * above}),
            2);
  const PointF temples = (placeOf(p[kTemples[0]]) + placeOf(p[kTemples[1]])) * 0.5f;
  // In a video the line is found from below: from the chin to the middle between the temples and
  // on by another 0.7 of that way. Point 106 does the same from a side of the jaw, with 0.85.
  EXPECT_LT(length(video.from[110] - placeOf(p[kChin]) - (temples - placeOf(p[kChin])) * 1.7f), 2);
  EXPECT_LT(length(video.from[106] - placeOf(p[kJawSides[1]]) - (temples - placeOf(p[kJawSides[1]])) * 1.85f), 2);
}

// In a photo, the half that is turned away gets wider, and features that lie across its edge move inwards.
TEST(Reshape, givesTheFarHalfOfATurnedFaceRoom) {
  const Face face = turnedFace(35);
  const std::array outline = outlineOf(face);
  const Upright upright(outline);
  const Deformation photo = reshaped(face, &L::eyeBig, 0, kPhoto), video = reshaped(face, &L::eyeBig, 0, kVideo);
  // How far a mesh point starts from its landmark, along the face's own horizontal axis, so that
  // the head's tilt doesn't matter. This is about `from`, as a level of 0 asks for no move.
  const auto outwards = [&](const Deformation& mesh, int i) { return upright(mesh.from[i]).x - upright(outline[i]).x; };
  PointF centre;
  for (const PointF& point : outline) centre = centre + point * (1.0f / kFacePoints);
  // A smooth step: a face turned aside by 0 gets 0.15 / (1 + e^6), less than 0.0004, one at 5 gets
  // half, 0.075, and one at 10 nearly the full 0.15.
  const double wider = 0.15 / (1 + std::exp(-1.2 * (FaceTurn(outline).aside() - 5)));
  for (int i = kContour.first; i < kContour.end; ++i) {
    // The contour behind the chin gets the whole share, the part before it none, and the chin
    // half, which softens the step between them. At a share of 0.15, a point 400 pixels from the
    // centre starts 60 further out.
    const double share = i > kChin ? wider : i == kChin ? wider / 2 : 0;
    EXPECT_NEAR(outwards(photo, i), share * (upright(outline[i]).x - upright(centre).x), 2) << i;
  }
  EXPECT_LT(outwards(photo, 34), -15);
  EXPECT_LT(upright(photo.from[34]).x, upright(photo.from[18]).x);
  for (int i = kRightBrow.first; i < kRightBrow.end; ++i) {
    // The brow is shifted as a whole, by what its point 34 gets, so it keeps its shape.
    EXPECT_NEAR(outwards(photo, i), outwards(photo, 34), 0.01f) << i;
    EXPECT_NEAR(outwards(video, i), 0, 0.01f) << "a video's landmarks stay: " << i;
  }
}

TEST(Reshape, leavesPartOfAThinFaceToItsNeighbours) {
  const Face face = standardFace({500, 700}), neighbour = standardFace({2200, 700});
  const auto thinning = [&](float L::*level, const ShapeFrame& frame) {
    ShapedFace thin = {face, {}};
    thin.levels.*level = 150;
    return length(moveOf(reshape(std::vector{thin, {neighbour, {}}}, frame)[0], 5)) /
           length(moveOf(reshape({&thin, 1}, frame)[0], 5));
  };
  // Both levels that make a face thinner lose about a third beside a neighbour in a photo, and
  // nothing where a grid carries the moves. The shortFace level below is not held back at all.
  for (const auto level : {&L::faceThin, &L::wholeFaceThin}) {
    EXPECT_NEAR(thinning(level, kPhoto), 0.68f, 0.04f);
    EXPECT_NEAR(thinning(level, kGridPhoto), 1, 1e-3f);
  }
  EXPECT_NEAR(thinning(&L::shortFace, kPhoto), 1, 1e-3f);
}

TEST(FacesToShape, keepTheirOwnLevels) {
  std::vector<Face> faces(7, standardFace());
  faces[1] = Face();
  for (Pixel& point : faces[2].points) point = {};
  ShapeSettings settings;
  for (int i = 0; i < OFS_MAX_FACES; ++i) settings.faces[i].levels.eyeBig = static_cast<float>(i + 1);
  std::vector<float> levels;
  for (const ShapedFace& face : facesToShape(faces, settings)) levels.push_back(face.levels.eyeBig);
  // Levels belong to a face's place among those found, not among those seen: the faces at 1 and 2
  // are skipped, and the one at 3 still gets 4. The last two of the seven faces give nothing.
  EXPECT_THAT(levels, testing::ElementsAre(1, 4, 5));
}

TEST(Reshape, shrinksOnlyLargeHeadsAmongSeveral) {
  const auto shrinking = [](std::vector<ShapedFace> faces) {
    std::vector<float> moves;
    for (const Deformation& deformation : reshape(faces, kPhoto)) moves.push_back(length(moveOf(deformation, kChin)));
    return moves;
  };
  const ShapeLevels small = {.smallHead = 100};
  Face child = standardFace({400, 1000});
  // Halves the face around its own place: (400 + a, 1000 + b) becomes (400 + a / 2, 1000 + b / 2).
  for (Pixel& point : child.points) point = {point.x / 2 + 200, point.y / 2 + 500};
  const float alone = shrinking({{child, small}})[0];
  EXPECT_GT(alone, 10);
  const std::vector<float> both = shrinking({{standardFace({2200, 700}), small}, {child, small}});
  EXPECT_GT(both[0], 20);
  EXPECT_LT(both[1], 0.2f * alone);
  // A larger head holds the child's back only if it is to shrink too. Here it has no levels, and
  // the result has to be exactly the same as alone.
  EXPECT_EQ(shrinking({{child, small}, {standardFace({2200, 700}), {}}})[0], alone);
}

// Several meshes are drawn one over the other.
TEST(Reshape, coversTheFrameWithTheLargestFacesMeshOnly) {
  Face child = standardFace({2600, 700});
  for (Pixel& point : child.points) point = {point.x / 2 + 1500, point.y / 2 + 500};
  // The larger face comes second, so taking the first one for the mesh that covers the frame would
  // fail here.
  const std::vector<ShapedFace> faces = {{child, {}}, {standardFace({100, 700}), {}}};
  const std::vector<Deformation> deformations = reshape(faces, kVideo);
  const auto leftmost = [](const Deformation& mesh) { return std::ranges::min(mesh.from, {}, &PointF::x).x; };
  EXPECT_GT(leftmost(deformations[0]), 1500);
  EXPECT_EQ(leftmost(deformations[1]), 0);
}

// A way to spoil the standard face: `part` is moved by `shift`. The feature that relies on this
// part has to be dropped, while one that works elsewhere is kept.
struct Doubt {
  const char* what;
  PointRange part;
  Pixel shift;
  float L::*dropped;
  float L::*kept;
};

TEST(Reshape, distrustsOutlinesThatCannotBeRight) {
  const Doubt kDoubts[] = {
      {"the mouth lies on the nose", {kOuterLip.first, kInnerLip.end}, {0, -170}, &L::mouthShape, &L::eyeBig},
      {"an eye lies on the cheek", kLeftEye, {0, 180}, &L::eyeBig, &L::mouthShape},
      {"the nose lies beside the mouth", kNose, {0, 180}, &L::noseThin, &L::eyeBig},
  };
  for (const auto& [what, part, shift, dropped, kept] : kDoubts) {
    SCOPED_TRACE(what);
    Face face = standardFace();
    movePart(face, part, shift);
    const auto moves = [&](float L::*level, const ShapeFrame& frame) {
      const Deformation deformation = reshaped(face, level, 100, frame);
      // The longest move of all points, so that 0 means that nothing moves anywhere: a dropped
      // feature is off, not just weaker.
      float most = 0;
      for (int i = 0; i < kShapePoints; ++i) most = std::max(most, length(moveOf(deformation, i)));
      return most;
    };
    EXPECT_EQ(moves(dropped, kPhoto), 0);
    EXPECT_GT(moves(kept, kPhoto), 3);
    EXPECT_GT(moves(dropped, kVideo), 3) << "a video would flicker";
  }
}

}  // namespace
}  // namespace kelo
