// The engine as its callers use it.
#include <gmock/gmock.h>

#include <functional>

#include "engines/face_shape/testing/faces.h"
#include "imagelib/base/log.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/warp/mesh_warp.h"
#include "testing/failing_memory.h"
#include "testing/failing_threads.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

constexpr int kWidth = 1600, kHeight = 1200;

struct EngineOwner {
  explicit EngineOwner(int64_t forVideo = 0) { EXPECT_EQ(OFS_CreateEngine(&engine, forVideo), kOk); }
  ~EngineOwner() { OFS_ReleaseEngine(engine); }
  operator FaceShapeEngine*() const { return engine; }
  FaceShapeEngine* engine = nullptr;
};

// 340 pixels wide. Its ten confidences are sure.
Face faceAt(Pixel place) {
  Face face = standardFace({0, 0});
  for (auto& [x, y] : face.points) x = x / 2 + place.x, y = y / 2 + place.y;
  face.confidences = {};
  while (face.confidences.count < 10) face.confidences.add(1);
  return face;
}

// The same face, of which the hairline and the skull are known.
Face headAt(Pixel place) {
  Face face = faceWithSkull(450, {0, 0}).face;
  for (auto& [x, y] : face.points) x = x / 2 + place.x, y = y / 2 + place.y;
  face.confidences = faceAt(place).confidences;
  return face;
}

// Keeps its number of points and its confidences, so that OFS_GetMesh takes it as complete but not
// as seen.
Face absentFace() {
  Face face = faceAt({0, 0});
  for (Pixel& point : face.points) point = {};
  return face;
}

// The pointer to member picks the level to set, so that one helper serves different features. With
// `straight` the engine makes a grid for a renderer; without it OFS_Warp moves the pixels itself.
FaceShapeParam paramOf(FaceShapeLevel FaceShapeParam::*feature, int level, bool straight = true) {
  FaceShapeParam param = {.bBackgroundCorrect = straight};
  param.*feature = {.bEnabled = 1, .iLevel = level};
  return param;
}

// Of strangers, only their rectangles are known.
void show(FaceShapeEngine* engine, Faces faces, int mode = 0, const std::vector<VRECT>& strangers = {}) {
  const OutlineRecord outlines(faces, mode == 1);
  std::vector<VRECT> rects;
  for (const Face& face : faces) rects.push_back(boxOf(face.outline()));
  rects.insert(rects.end(), strangers.begin(), strangers.end());
  std::vector<int32_t> angles(rects.size());
  const VFACES boxes = {
      .pRects = rects.data(), .iFaceNum = static_cast<int>(rects.size()), .pFaceData0 = angles.data()};
  EXPECT_EQ(OFS_SetFaceOutlines(engine, &*outlines, mode), kOk);
  EXPECT_EQ(OFS_SetFace(engine, &boxes), kOk);
}

std::vector<Face> movedFaces(FaceShapeEngine* engine) {
  VOUTLINES outlines = {};
  EXPECT_EQ(OFS_GetFaceOutlines(engine, &outlines), kOk);
  // These are faces of the test's own: some are compared after their engine is gone.
  return facesOf(&outlines);
}

// Points around a head that lie far enough from each other for dots.
std::vector<int> pointsAround(const Face& face) {
  std::vector<int> points;
  for (int i = 0; i < face.points.count; ++i) {
    // Going by rising index, a point is kept if those kept so far are at least 25 pixels away.
    // middleOfDot looks 9 pixels to either side and a dot reaches 3 from its middle, so at 25 a
    // neighbour's dot stays out of the window.
    const auto isNear = [&](int other) { return length(placeOf(face.points[i]) - placeOf(face.points[other])) < 25; };
    if ((i < kContour.end || i >= kFacePoints) && std::ranges::none_of(points, isNear)) points.push_back(i);
  }
  return points;
}

// Black, with a white dot on each of these.
void drawPoints(const Face& face, GuardedImage& picture) {
  picture.fill(0, 0);
  for (const int i : pointsAround(face))
    fillPlane(plane(*picture).part(face.points[i].x - 3, face.points[i].y - 3, 7, 7), 255);
}

// The mean of the places in a window of 19 by 19 pixels, weighted with their brightness. In a
// black window the weight is raised to 1, which avoids a division by 0. The result is then (0, 0),
// far from the point, so that the caller's comparison fails.
PointF middleOfDot(const VImage& picture, Pixel near) {
  PointF sum;
  float weight = 0;
  for (int y = near.y - 9; y <= near.y + 9; ++y) {
    for (int x = near.x - 9; x <= near.x + 9; ++x) {
      const float value = plane(picture).row(y)[x];
      sum = sum + placeOf({x, y}) * value;
      weight += value;
    }
  }
  return sum * (1 / std::max(weight, 1.0f));
}

// Callers go on working with the outlines: these have to lie where the picture shows the face.
TEST(FaceShape, outlinesGoWithThePicture) {
  for (const bool straight : {true, false}) {
    SCOPED_TRACE(straight ? "straight background" : "without a renderer");
    const EngineOwner engine;
    FaceShapeParam param = paramOf(&FaceShapeParam::wholeFaceThin, 100, straight);
    param.chinLong = {1, -80};
    param.smallHead = param.higherCalva = {1, 150};
    EXPECT_EQ(OFS_SetParam(engine, &param, -1), kOk);
    const std::vector<Face> faces = {headAt({100, 100}), headAt({800, 200})};
    show(engine, faces, 1);
    ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
    for (size_t f = 0; f < faces.size(); ++f) {
      GuardedImage picture(kPixelGray, kWidth, kHeight), shaped(kPixelGray, kWidth, kHeight);
      drawPoints(faces[f], picture);
      copyPlanes(*picture, *shaped);
      ASSERT_EQ(OFS_Warp(engine, picture.get(), shaped.get()), kOk);
      TAVRIN_WARP_PNT mesh = {};
      ASSERT_EQ(OFS_GetWarpPoint(engine, &mesh), kOk);
      ASSERT_EQ(mesh.bReady, straight);
      if (straight) {
        // OFS_Warp has to leave the output alone here, which therefore still equals the picture it
        // was copied from. Drawing the mesh that was handed out then does the renderer's work.
        ASSERT_TRUE(testing::samePixels(plane(*picture), plane(*shaped)));
        const auto points = [&](const float* pairs) {
          return std::span(reinterpret_cast<const PointF*>(pairs), static_cast<size_t>(mesh.iPtNumOneFace));
        };
        const std::span triangles(reinterpret_cast<const uint32_t*>(mesh.pTriangles),
                                  static_cast<size_t>(3 * mesh.iTriNum));
        const FineMesh fine = {points(mesh.pSourcePoints), points(mesh.pTargetPoints), triangles};
        ASSERT_TRUE(warpMesh(nullptr, {}, fine, *picture, *shaped).ok());
      } else {
        // The picture serves as input and output, and has to end up like the one warped into a
        // separate image.
        ASSERT_EQ(OFS_Warp(engine, picture.get(), picture.get()), kOk);
        EXPECT_TRUE(testing::samePixels(plane(*picture), plane(*shaped))) << "in place";
      }
      EXPECT_TRUE(shaped.intact());
      const std::vector<Face> moved = movedFaces(engine);
      ASSERT_EQ(moved.size(), faces.size());
      float farthest = 0;
      ASSERT_EQ(moved[f].points.count, straight ? kHeadTop.end : kFacePoints);
      for (const int i : pointsAround(faces[f])) {
        // Without a renderer no points of the head's top come back. The indices rise, so the loop
        // can end at the first one beyond.
        if (i >= moved[f].points.count) break;
        const Pixel point = moved[f].points[i];
        farthest = std::max(farthest, length(placeOf(point) - placeOf(faces[f].points[i])));
        EXPECT_LT(length(middleOfDot(*shaped, point) - placeOf(point)), 2) << "face " << f << ", point " << i;
      }
      // Faces that didn't move at all would pass the comparison above, so at least one point has
      // to go more than 15 pixels.
      EXPECT_GT(farthest, 15);
    }
  }
}

TEST(FaceShape, everyFaceHasItsOwnLevels) {
  const EngineOwner engine;
  const FaceShapeParam nothing = {.bBackgroundCorrect = 1}, thin = paramOf(&FaceShapeParam::wholeFaceThin, 100);
  const FaceShapeParam calva = paramOf(&FaceShapeParam::higherCalva, 100);
  // Levels go with a face's place in the record, where a face that isn't seen counts too. It is
  // left out of the result, so the levels of face 2 show in moved[1]. No face in the photo has the
  // number 3.
  for (const auto& [param, face] : {std::pair(&calva, 0), {&nothing, 1}, {&thin, 2}, {&nothing, 3}})
    EXPECT_EQ(OFS_SetParam(engine, param, face), kOk);
  // The second one isn't there at the moment.
  const std::vector<Face> faces = {faceAt({100, 100}), absentFace(), faceAt({800, 200})};
  show(engine, faces);
  ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  const std::vector<Face> moved = movedFaces(engine);
  ASSERT_EQ(moved.size(), 2u);
  const auto narrower = [](const Face& before, const Face& after) {
    return widthOf(boxOf(before.outline())) - widthOf(boxOf(after.outline()));
  };
  EXPECT_LE(narrower(faces[0], moved[0]), 1);
  EXPECT_GT(narrower(faces[2], moved[1]), 5);
}

TEST(FaceShape, headsStayUnlessTheyLackRoom) {
  // Only the first face gets thinner. How far the last one's nose goes to the side:
  const auto shift = [](const std::vector<Face>& faces) {
    // With a single face, the last one is the face that gets thinner. The nose root lies inside
    // the contour, so its way to the side tells whether the head was moved as a whole.
    const EngineOwner engine;
    const FaceShapeParam thin = paramOf(&FaceShapeParam::wholeFaceThin, 150);
    OFS_SetParam(engine, &thin, 0);
    show(engine, faces);
    EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
    return std::abs(movedFaces(engine).back().points[kNoseRoot].x - faces.back().points[kNoseRoot].x);
  };
  EXPECT_EQ(shift({faceAt({500, 200})}), 0);
  EXPECT_GT(shift({faceAt({-80, 200})}), 1) << "at the frame's border";
  EXPECT_EQ(shift({faceAt({100, 100}), faceAt({700, 200})}), 0);
  // Faces 340 pixels wide overlap by 60 when they start 280 apart, as here. Starting 600 apart, as
  // above, they leave 260 between them.
  EXPECT_GT(shift({faceAt({100, 100}), faceAt({380, 200})}), 1) << "close to another head";
}

TEST(FaceShape, strangersKeepTheirShape) {
  const VRECT stranger = {900, 350, 1080, 600};
  // How much wider or narrower it gets.
  const auto change = [&](const std::vector<VRECT>& strangers) {
    const EngineOwner engine;
    const FaceShapeParam param = paramOf(&FaceShapeParam::wholeFaceThin, 150);
    OFS_SetParam(engine, &param, -1);
    show(engine, std::vector{faceAt({400, 200})}, 0, strangers);
    EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
    TAVRIN_WARP_PNT mesh = {};
    EXPECT_EQ(OFS_GetWarpPoint(engine, &mesh), kOk);
    float left = 0, right = 0;
    for (int i = 0; i < 2 * mesh.iPtNumOneFace; i += 2) {
      const float x = mesh.pSourcePoints[i], y = mesh.pSourcePoints[i + 1], move = mesh.pTargetPoints[i] - x;
      // Takes the points next to row 475, halfway between 350 and 600, and of these the ones next
      // to the left and the right edge. The grid's points lie about 16 pixels apart, so 8 to
      // either side is enough to find one.
      if (std::abs(y - 475) > 8) continue;
      if (std::abs(x - static_cast<float>(stranger.left)) <= 8) left = move;
      if (std::abs(x - static_cast<float>(stranger.right)) <= 8) right = move;
    }
    // Edges that move together don't change the width: moves of 12 and 12 give 0, moves of 12 and
    // 5 give 7.
    return std::abs(right - left);
  };
  // A known rectangle has to take away more than half of the change that the same place gets
  // without one.
  EXPECT_GT(change({}), 2 * change({stranger}));
}

TEST(FaceShape, headsGetAHigherTop) {
  const EngineOwner engine;
  FaceShapeParam param = paramOf(&FaceShapeParam::higherCalva, 150);
  OFS_SetParam(engine, &param, -1);
  const Face head = headAt({500, 350});
  show(engine, {&head, 1}, 1);
  ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  const std::vector<Face> moved = movedFaces(engine);
  ASSERT_EQ(moved[0].points.count, kHeadTop.end);
  // Ten come from the record, and two are added for the head's top, which has none there.
  EXPECT_EQ(moved[0].confidences.count, 12);
  // Measured from the chin, so that a move of the whole head doesn't count as growth. The y values
  // grow downwards.
  const auto height = [](const Face& face) { return face.points[kChin].y - face.headTop()[11 + 6].y; };
  EXPECT_GT(height(moved[0]), height(head) + 10);

  // Nothing of the head's top stays for a face without one.
  show(engine, {&head, 1}, 0);
  EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  EXPECT_EQ(movedFaces(engine)[0].points.count, kFacePoints);
}

struct LevelCase {
  FaceShapeLevel FaceShapeParam::*feature;
  int asked, same;  // levels that do the same
};

TEST(FaceShape, levelsHaveTheirLimits) {
  using P = FaceShapeParam;
  // Each case has a level beyond the limit and the limit itself: 400 has to act like 150, -400
  // like -150, and 151, the first one too high, like 150.
  for (const auto& [feature, asked, same] :
       {LevelCase{&P::faceThin, 400, 150}, {&P::chinLong, -400, -150}, {&P::chinLong, 151, 150}}) {
    std::vector<Face> moved;
    for (const int level : {asked, same}) {
      const EngineOwner engine;
      const FaceShapeParam param = paramOf(feature, level);
      OFS_SetParam(engine, &param, -1);
      show(engine, std::vector{faceAt({400, 200})});
      EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
      moved.push_back(movedFaces(engine)[0]);
    }
    EXPECT_TRUE(std::ranges::equal(moved[0].outline(), moved[1].outline())) << asked;
  }
  const EngineOwner engine;
  show(engine, std::vector{faceAt({400, 200})});
  // A level below 0 for a feature that takes no negative ones, a level of 0, and one that isn't
  // enabled: each leaves nothing to do, and OFS_GetMesh refuses.
  for (const FaceShapeParam& param : {paramOf(&P::faceThin, -3), paramOf(&P::chinLong, 0), P{.faceThin = {0, 100}}}) {
    OFS_SetParam(engine, &param, -1);
    EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kInvalidValue);
  }
}

TEST(FaceShape, handsOutNoMeshOfAnotherPhoto) {
  const EngineOwner engine;
  const FaceShapeParam param = paramOf(&FaceShapeParam::faceThin, 100);
  // Levels go to the second face alone, so a photo with just the first one has nothing to move
  // later on.
  OFS_SetParam(engine, &param, 1);
  const std::vector<Face> faces = {faceAt({100, 100}), faceAt({800, 200})};
  show(engine, faces);
  GuardedImage picture(kPixelGray, kWidth, kHeight);
  TAVRIN_WARP_PNT mesh = {};
  EXPECT_EQ(OFS_Warp(engine, picture.get(), picture.get()), kInvalidValue);
  ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  EXPECT_EQ(OFS_GetWarpPoint(engine, &mesh), kOk);
  // From border to border, 1600 pixels in cells of about 16 take 101 columns of points, and 1200
  // take 76 rows.
  EXPECT_EQ(mesh.iPtNumOneFace, 101 * 76);

  // The refused photo has to take the mesh of the one before with it.
  EXPECT_EQ(OFS_GetMesh(engine, 0, kHeight), kInvalidValue);
  EXPECT_EQ(OFS_GetWarpPoint(engine, &mesh), kInvalidValue);
  EXPECT_EQ(mesh.bReady, 0);
  EXPECT_EQ(mesh.pSourcePoints, nullptr) << "it was the last photo's";
  // Too small for a grid; without the only face that has levels; without any face.
  EXPECT_EQ(OFS_GetMesh(engine, 150, 150), 3);
  // The heads are still there without a grid, so OFS_GetWarpPoint succeeds and says with bReady 0
  // that there is no mesh.
  EXPECT_EQ(OFS_GetWarpPoint(engine, &mesh), kOk);
  EXPECT_EQ(mesh.bReady, 0);
  EXPECT_EQ(mesh.pTargetPoints, nullptr);
  show(engine, {faces.data(), 1});
  EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  // OFS_GetMesh has succeeded, but with no head to move there is nothing to hand out or to warp.
  EXPECT_EQ(OFS_GetWarpPoint(engine, &mesh), kInvalidValue);
  EXPECT_EQ(OFS_Warp(engine, picture.get(), picture.get()), kInvalidValue);
  show(engine, std::vector{absentFace()});
  EXPECT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kInvalidValue);
}

TEST(FaceShape, refusesWhatItCannotServe) {
  const EngineOwner engine, video(1);
  const FaceShapeParam param = paramOf(&FaceShapeParam::faceThin, 100);
  for (FaceShapeEngine* each : {engine.engine, video.engine}) {
    OFS_SetParam(each, &param, -1);
    show(each, std::vector{faceAt({400, 200})});
  }
  GuardedImage picture(kPixelGray, kWidth, kHeight), other(kPixelGray, kWidth, kHeight - 2);
  VImage empty = {};
  TAVRIN_WARP_PNT mesh;
  FaceShapeDeformPoints deformation;
  VRECT rects[33] = {};
  int32_t angles[33] = {};
  const VFACES tooMany = {.pRects = rects, .iFaceNum = 33, .pFaceData0 = angles},
               few = {.pRects = rects, .iFaceNum = -1};
  const VFACES noAngles = {.pRects = rects, .iFaceNum = 1};

  // The codes are written as numbers, which is what callers get to see: a changed constant shows
  // up here.
  EXPECT_EQ(OFS_ReleaseEngine(nullptr), -1);
  EXPECT_EQ(OFS_SetParam(engine, &param, 5), -1);
  EXPECT_EQ(OFS_SetParam(engine, &param, -2), -1);
  EXPECT_EQ(OFS_SetFaceOutlines(engine, nullptr, 0), -1);
  for (const VFACES* faces : {&tooMany, &few, &noAngles}) EXPECT_EQ(OFS_SetFace(engine, faces), -1);
  EXPECT_EQ(OFS_GetMesh(nullptr, kWidth, kHeight), -1);
  EXPECT_EQ(OFS_GetMesh(engine, -1, kHeight), 2);
  // The low 32 bits of 2^40 are 0, so a check after narrowing would see another size than the
  // caller's.
  EXPECT_EQ(OFS_GetMesh(engine, int64_t{1} << 40, int64_t{1} << 40), 2);
  EXPECT_EQ(OFS_GetMesh(video, kWidth, kHeight), 2);
  EXPECT_EQ(OFS_GetWarpPoint(video, &mesh), 2);
  EXPECT_EQ(OFS_GetDeformPnt(engine, kWidth, kHeight, &deformation), 2);
  EXPECT_EQ(OFS_GetDeformPnt(video, kWidth, 0, &deformation), 2);

  // With a grid OFS_Warp returns before it looks at the sizes, so these cases need levels without
  // a straight background.
  const FaceShapeParam bent = paramOf(&FaceShapeParam::faceThin, 100, false);
  OFS_SetParam(engine, &bent, -1);
  ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  EXPECT_EQ(OFS_Warp(engine, nullptr, picture.get()), 5);
  EXPECT_EQ(OFS_Warp(engine, &empty, picture.get()), -1);
  EXPECT_EQ(OFS_Warp(engine, picture.get(), other.get()), 2);
  // Input and output agree with each other here, but not with the photo that OFS_GetMesh was
  // called for.
  EXPECT_EQ(OFS_Warp(engine, other.get(), other.get()), 2);
}

// Records of any length, each face with its own points and confidences.
TEST(FaceShape, readsOutlinesOfAnyLength) {
  const EngineOwner engine;
  // The level is so low that the contour stays within a pixel of its place and can be compared
  // below.
  const FaceShapeParam param = paramOf(&FaceShapeParam::eyeBig, 1);
  OFS_SetParam(engine, &param, -1);
  for (const auto& [points, mode] : {std::pair(103, 0), {110, 0}, {127, 0}, {127, 1}}) {
    std::vector<Face> faces = {faceAt({100, 100}), faceAt({800, 200})};
    std::vector<int32_t> pairs;
    for (const Face& face : faces) {
      pairs.insert(pairs.end(), &face.points[0].x, &face.points[0].x + 2 * kFacePoints);
      // Points beyond those of the face are filled with 7. If the engine took a wrong length per
      // face, it would read some of these, or the wrong points, as the second face.
      pairs.resize(pairs.size() + 2 * (points - kFacePoints), 7);
    }
    std::vector<float> confidences(2 * 11, 1);
    const VOUTLINES outlines = {.pptOutlines = pairs.data(),
                                .iOutlineNumOneFace = points,
                                .iFacesNum = 2,
                                .pOutConfidence = confidences.data(),
                                .iConfidNum = 11};
    ASSERT_EQ(OFS_SetFaceOutlines(engine, &outlines, mode), kOk);
    ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
    VOUTLINES moved = {};
    ASSERT_EQ(OFS_GetFaceOutlines(engine, &moved), kOk);
    EXPECT_EQ(moved.iFacesNum, 2);
    EXPECT_EQ(moved.iOutlineNumOneFace, kFacePoints);
    EXPECT_EQ(moved.iConfidNum, 10);
    EXPECT_EQ(moved.iPoseNum, 0);
    // The second face's first point comes right after the kFacePoints pairs of the first face,
    // whatever length the given record had.
    EXPECT_NEAR(moved.pptOutlines[2 * kFacePoints], faces[1].points[0].x, 1);
  }
}

TEST(FaceShape, tellsHowAVideoMoves) {
  const EngineOwner engine(2);
  const FaceShapeParam param = paramOf(&FaceShapeParam::faceThin, 100);
  OFS_SetParam(engine, &param, -1);
  show(engine, std::vector{faceAt({100, 100}), faceAt({800, 200})});
  FaceShapeDeformPoints frame = {}, next = {};
  ASSERT_EQ(OFS_GetDeformPnt(engine, kWidth, kHeight, &frame), kOk);
  EXPECT_EQ(frame.iFaceNum, 2);
  EXPECT_EQ(frame.iPtNumOneFace, OFS_FACE_POINTS);
  EXPECT_THAT(frame.iTriNums, ::testing::ElementsAre(354, 354, 0, 0, 0));
  EXPECT_THAT(frame.iStates, ::testing::ElementsAre(2, 1, 0, 0, 0));
  // Copied, as the next call may write over what the frame points to. There are two faces, with an
  // x and a y for each point.
  const std::vector<int32_t> targets(frame.pTargetPoints, frame.pTargetPoints + 2 * 2 * OFS_FACE_POINTS);
  const Face moved = movedFaces(engine)[1];
  for (int i = 0; i < kFacePoints; ++i) EXPECT_EQ(moved.points[i].x, targets[2 * (OFS_FACE_POINTS + i)]);

  // A still face stays as it is.
  ASSERT_EQ(OFS_GetDeformPnt(engine, kWidth, kHeight, &next), kOk);
  EXPECT_EQ(next.iStates[0], 1);
  EXPECT_TRUE(std::equal(targets.begin(), targets.end(), next.pTargetPoints));

  const FaceShapeParam photosOnly = paramOf(&FaceShapeParam::higherCalva, 100);
  OFS_SetParam(engine, &photosOnly, -1);
  // This level does nothing for a video. The refusal also drops the frame before, so that no moved
  // faces come back either.
  EXPECT_EQ(OFS_GetDeformPnt(engine, kWidth, kHeight, &next), kInvalidValue);
  EXPECT_EQ(next.iFaceNum, 0);
  EXPECT_TRUE(movedFaces(engine).empty());
}

// Callers of a video tell of every frame, which would drown the log.
TEST(FaceShape, theLogTellsWhatCallersGaveAndGot) {
  for (const bool isVideo : {false, true}) {
    const EngineOwner engine(isVideo);
    const FaceShapeParam param = paramOf(&FaceShapeParam::faceThin, 100);
    testing::LogCapture log;
    // The level isn't tied to an engine, so it is set back below, before the counts are checked.
    setEngineLogLevel(kLogProgress);
    for (int i = 0; i < 3; ++i) {
      OFS_SetParam(engine, &param, -1);
      show(engine, std::vector{faceAt({100, 100}), faceAt({800, 200})});
      FaceShapeDeformPoints frame;
      EXPECT_EQ(isVideo ? OFS_GetDeformPnt(engine, kWidth, kHeight, &frame) : OFS_GetMesh(engine, kWidth, kHeight),
                kOk);
      movedFaces(engine);
    }
    setEngineLogLevel(kLogFailures);
    EXPECT_EQ(log.count("OFS_FTL=100,"), isVideo ? 1 : 3);
    EXPECT_EQ(log.count("OFS_SetFaceOutlines OFS_faceNum=2"), isVideo ? 1 : 3);
    // A photo logs the confidences twice a round, as given and as handed out, which makes 6 in
    // three rounds. A video logs them once, as given in its first round.
    EXPECT_EQ(log.count("OFS_faceSeq=1, OFS_confid[9]=1.00"), isVideo ? 1 : 6);
    EXPECT_EQ(log.count("OFS_faceSeq=1,OFS_faceAngles=0, "), isVideo ? 0 : 3);
    EXPECT_EQ(log.count("OFS_GetFaceOutlines OFS_face=2"), isVideo ? 0 : 3);
  }
}

TEST(FaceShape, outlinesFollowAnotherGrid) {
  const EngineOwner engine;
  const Face inside = faceAt({100, 100}), partlyOutside = faceAt({500, 100});
  show(engine, std::vector{inside, partlyOutside});
  // Two cells over the picture's left half, whose middle column goes 20 pixels to the right.
  double source[] = {0, 400, 800, 0, 400, 800, 0, 0, 0, 1200, 1200, 1200};
  // Both arrays hold the x of six points, row by row, and then their y.
  double target[] = {0, 420, 800, 0, 420, 800, 0, 0, 0, 1200, 1200, 1200};
  FaceShapeGridRecord grid = {.bValid = 1, .iColumns = 3, .iRows = 2, .pSourceGrid = source, .pTargetGrid = target};
  EXPECT_EQ(OFS_WarpOutlines(engine, &grid, kWidth, 0), -3);
  ASSERT_EQ(OFS_WarpOutlines(engine, &grid, kWidth, kHeight), kOk);
  const std::vector<Face> moved = movedFaces(engine);
  const int chin = inside.points[kChin].x;
  // The move fades evenly from 20 at x = 400 to 0 at 0 and at 800: a chin at 200 or at 600 would
  // move by 10.
  EXPECT_NEAR(moved[0].points[kChin].x, chin + 20 * (chin < 400 ? chin / 400.0 : 2 - chin / 400.0), 1);
  const int shift = moved[1].points[0].x - partlyOutside.points[0].x;
  EXPECT_GT(shift, 0);
  // A face that the grid covers in part goes as a whole, each point by the same amount, and so
  // keeps its shape.
  for (int i = 0; i < kFacePoints; ++i) EXPECT_EQ(moved[1].points[i].x - partlyOutside.points[i].x, shift);
  grid.iRows = 1;
  EXPECT_EQ(OFS_WarpOutlines(engine, &grid, kWidth, kHeight), -4);
}

TEST(FaceShape, worksWithoutThreadsOfItsOwn) {
  testing::threadsFail = true;
  FaceShapeEngine* engine = nullptr;
  EXPECT_EQ(OFS_CreateEngine(&engine, 0), kInvalidValue);
  // Set back before an ASSERT can leave the test, since the flag would stay set for the tests that
  // follow.
  testing::threadsFail = false;
  ASSERT_NE(engine, nullptr);
  // Without a straight background OFS_Warp moves the pixels itself, and so has to get along
  // without a pool.
  const FaceShapeParam param = paramOf(&FaceShapeParam::faceThin, 100, false);
  OFS_SetParam(engine, &param, -1);
  const std::vector<Face> faces = {faceAt({400, 200})};
  show(engine, faces);
  GuardedImage picture(kPixelGray, kWidth, kHeight), before(kPixelGray, kWidth, kHeight);
  drawPoints(faces[0], picture);
  copyPlanes(*picture, *before);
  ASSERT_EQ(OFS_GetMesh(engine, kWidth, kHeight), kOk);
  EXPECT_EQ(OFS_Warp(engine, picture.get(), picture.get()), kOk);
  EXPECT_FALSE(testing::samePixels(plane(*picture), plane(*before)));
  EXPECT_EQ(OFS_ReleaseEngine(engine), kOk);
}

TEST(FaceShape, survivesALackOfMemory) {
  FaceShapeParam param = paramOf(&FaceShapeParam::faceThin, 100);
  // Flat, so that the grid is small and each of the many rounds is short.
  constexpr int kFlat = 72;
  const std::vector<Face> faces = {faceAt({400, -300})};
  const OutlineRecord outlines(faces);
  VRECT rect = boxOf(faces[0].outline());
  int32_t angle = 0;
  const VFACES boxes = {.pRects = &rect, .iFaceNum = 1, .pFaceData0 = &angle};
  // What the calls are given is made outside the rounds, so that memory runs out during the calls
  // and not here.
  GuardedImage picture(kPixelNV21, kWidth, kFlat);
  for (const bool straight : {true, false}) {
    param.bBackgroundCorrect = straight;
    for (testing::FailingMemory memory; memory.nextRound();) {
      const int64_t result = memory.during([&]() -> int64_t {
        FaceShapeEngine* engine = nullptr;
        TAVRIN_WARP_PNT mesh;
        VOUTLINES moved;
        const std::function<int64_t()> calls[] = {
            [&] { return OFS_CreateEngine(&engine, 0); },
            [&] { return OFS_SetParam(engine, &param, -1); },
            [&] { return OFS_SetFaceOutlines(engine, &*outlines, 0); },
            [&] { return OFS_SetFace(engine, &boxes); },
            [&] { return OFS_GetMesh(engine, kWidth, kFlat); },
            [&] { return OFS_Warp(engine, picture.get(), picture.get()); },
            [&] { return OFS_GetWarpPoint(engine, &mesh); },
            [&] { return OFS_GetFaceOutlines(engine, &moved); },
        };
        int64_t failure = kOk;
        // A failure ends the chain, as later calls need what the earlier ones made. The release
        // follows in any case; without an engine it does nothing.
        for (const auto& call : calls)
          if (failure == kOk) failure = call();
        OFS_ReleaseEngine(engine);
        return failure;
      });
      // A call has to tell of a lack of memory and must not pass off part of its work as success.
      // In a round where nothing failed, the whole chain has to work.
      EXPECT_EQ(result, memory.hasFailed() ? kOutOfMemory : kOk);
    }
  }
}

}  // namespace
}  // namespace kelo
