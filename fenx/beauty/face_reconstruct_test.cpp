/*
 * Checks the heads that FaceReconstruct gets from its library, mostly by projecting them back into
 * the photo and comparing them with the outlines they were made from. The outlines come from the
 * standard head, turned and drawn by faceOf. A wrapped dlsym puts two functions between
 * FaceReconstruct and the library: one remembers the camera, the other lets a test alter the first
 * mesh before it is read. Both work through static variables, so a test that sets changeFirstHead
 * must reset it.
 */
#include "fenx/beauty/face_reconstruct.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string_view>

#include "face_model/head_mesh.h"
#include "face_model/standard_face.h"
#include "testing/log_capture.h"

// What the library gives goes through here.
static decltype(&ofraGetCurrentMeshInfo) getMeshInfo;
// While null, the library's meshes pass unchanged.
static void (*changeFirstHead)(OfraMesh&) = nullptr;
static decltype(&ofraInit) initLibrary;
// Of the last ofraInit; a call that keeps its engine leaves it as it was.
static OfraCamera camera;

static int32_t getChangedMeshInfo(void* engine, OfraMeshInfo* info) {
  // Static because info points to it after the return. The change is made to a copy, so the
  // library's own mesh stays whole for the next call.
  static OfraMesh first;
  const int32_t result = getMeshInfo(engine, info);
  if (!changeFirstHead) return result;
  first = *info->meshes[0];
  info->meshes[0] = &first;
  changeFirstHead(first);
  return result;
}

static void* initAndRemember(const OfraCamera* given) {
  camera = *given;
  return initLibrary(given);
}

// With the linker's wrap option, calls of dlsym arrive at __wrap_dlsym, and __real_dlsym is the
// original.
extern "C" void* __real_dlsym(void* library, const char* name);
extern "C" void* __wrap_dlsym(void* library, const char* name) {
  void* const symbol = __real_dlsym(library, name);
  if (std::string_view(name) == "ofraInit") {
    initLibrary = reinterpret_cast<decltype(initLibrary)>(symbol);
    return reinterpret_cast<void*>(initAndRemember);
  }
  if (std::string_view(name) != "ofraGetCurrentMeshInfo") return symbol;
  getMeshInfo = reinterpret_cast<decltype(getMeshInfo)>(symbol);
  return reinterpret_cast<void*>(getChangedMeshInfo);
}

namespace kelo {
namespace {

constexpr int kWidth = 1200, kHeight = 900;

// The standard head, turned and seen from the front.
Face faceOf(float yaw, float roll, float size, PointF centre) {
  const HeadMesh& head = standardHead();
  Face face;
  std::array<Pixel, kFacePoints> points;
  for (int i = 0; i < kFacePoints; ++i) {
    const Point3 at = head.vertices[head.landmarks[i]];
    // Yaw turns about the upright axis. The model's y grows upwards and the photo's downwards,
    // hence the minus: without turns, size 2 and centre {300, 300} put a vertex at x 10, y 20 on
    // {320, 260}.
    const float x = at.x * std::cos(yaw) + at.z * std::sin(yaw), y = -at.y;
    points[i] = {static_cast<int32_t>(centre.x + size * (x * std::cos(roll) - y * std::sin(roll))),
                 static_cast<int32_t>(centre.y + size * (x * std::sin(roll) + y * std::cos(roll)))};
  }
  face.setPoints(points);
  return face;
}

TEST(FaceReconstruct, putsHeadsOnFaces) {
  FaceReconstruct reconstruct;
  const std::vector<Face> faces = {faceOf(0, 0, 2, {300, 300}), faceOf(0.6f, 0.3f, 1, {700, 400}),
                                   faceOf(-0.5f, 1.57f, 1.5f, {900, 600}), faceOf(0, 0, 1, {100, 800})};
  FaceMeshes heads;
  ASSERT_TRUE(reconstruct.process(faces, kWidth, kHeight, heads).ok());
  // Four faces are given, but process looks only at the first OFRA_MAX_FACES.
  ASSERT_EQ(heads.count, 3);
  for (int i = 0; i < heads.count; ++i) {
    SCOPED_TRACE(i);
    const FaceMesh& head = heads[i];
    const float width = static_cast<float>(largerSide(boxOf(faces[i].outline())));
    // Stops before the irises, which aren't compared.
    for (int point = 0; point < kLeftIris.first; ++point) {
      const PointF at = inPhoto(head, head.vertices[head.landmarks[point]]);
      const Pixel expected = faces[i].points[point];
      // The tolerance grows with the face: one whose longer side is 200 pixels may be off by 3.
      EXPECT_LT(std::hypot(at.x - static_cast<float>(expected.x), at.y - static_cast<float>(expected.y)),
                0.015f * width)
          << point;
    }
    EXPECT_EQ(head.lashes.size(), 306u);
    EXPECT_EQ(head.lashTriangles.size(), 512u);
    EXPECT_GT(head.translation.z, 0);
  }
  // The head's axes are those of somebody who looks at the camera: half a turn about x.
  const Point3 ahead = heads[0].rotation, aside = heads[1].rotation;
  EXPECT_NEAR(ahead.x, 3.14f, 0.1f);
  EXPECT_NEAR(ahead.y, 0, 0.1f);
  EXPECT_GT(std::abs(aside.y) + std::abs(aside.z), 0.5f);
}

TEST(FaceReconstruct, photosOfAnotherSizeHaveTheirOwnCamera) {
  FaceReconstruct reconstruct;
  FaceMeshes heads;
  // The second size swaps the sides and keeps the longer one; the third changes only the height.
  // Each needs a new engine.
  for (const auto& [width, height] : {std::pair(kWidth, kHeight), {kHeight, kWidth}, {kHeight, kHeight}}) {
    ASSERT_TRUE(reconstruct.process(std::vector{faceOf(0, 0, 1, {300, 300})}, width, height, heads).ok());
    // Would still show the size before if the engine had been kept.
    EXPECT_EQ(2 * camera.centre[0], width);
    EXPECT_EQ(2 * camera.centre[1], height);
  }
}

TEST(FaceReconstruct, skinAtAnOpenMouthGoesWithTheLips) {
  constexpr int kOpening = 40;
  const Face shut = faceOf(0, 0, 4, {600, 450});
  Face open = shut;
  // Moves these points down in the photo by 40 pixels and leaves the rest of the face alone.
  for (const int lower : {82, 83, 84, 85, 86, 92, 93, 94}) open.points[lower].y += kOpening;
  FaceReconstruct reconstruct;
  FaceMeshes heads;
  ASSERT_TRUE(reconstruct.process(std::vector{shut, open}, kWidth, kHeight, heads).ok());
  ASSERT_EQ(heads.count, 2);
  const HeadMesh& head = standardHead();
  const PointF from = kStandardFace[85], to = kStandardFace[83];
  int seen = 0;
  for (int i = 0; i < HeadMesh::kFaceVertices; ++i) {
    const PointF at = head.onFace[i];
    // Keeps the vertices between points 85 and 83 that lie within 4 units of the lower lip's edge.
    if (at.x < from.x || at.x > to.x || std::abs(at.y - kStandardFace[kLipBottom].y) > 4) continue;
    // Both heads have the same vertices in the same order, so the difference is how far this one
    // has moved down.
    const float way = inPhoto(heads[1], heads[1].vertices[i]).y - inPhoto(heads[0], heads[0].vertices[i]).y;
    // Between 34 and 46 pixels.
    EXPECT_NEAR(way, kOpening, 0.15f * kOpening) << i;
    ++seen;
  }
  // Makes sure that the filter has left vertices to check.
  EXPECT_GT(seen, 3);
}

TEST(FaceReconstruct, headsKeepTheirFacesPlace) {
  FaceReconstruct reconstruct;
  FaceMeshes heads;
  // The face in the middle has no outline and isn't given to the library, whose second mesh is
  // thus that of the third face.
  const std::vector<Face> faces = {faceOf(0, 0, 1, {300, 300}), Face(), faceOf(0, 0, 1, {900, 300})};
  ASSERT_TRUE(reconstruct.process(faces, kWidth, kHeight, heads).ok());
  ASSERT_EQ(heads.count, 3);
  EXPECT_FALSE(heads[0].empty());
  EXPECT_TRUE(heads[1].empty());
  // The nose near x = 900 shows that this head belongs to the third face and not to the first.
  EXPECT_NEAR(inPhoto(heads[2], heads[2].vertices[heads[2].landmarks[kNoseTip]]).x, 900, 20);

  const testing::LogCapture log;
  // A wrong number of vertices fails readHead's comparison of sizes; the other two pass the
  // copying and must be caught by isSound.
  constexpr void (*kDamages[])(OfraMesh&) = {[](OfraMesh& head) { --head.vertexNum; },
                                             [](OfraMesh& head) { head.rotation[1] = NAN; },
                                             [](OfraMesh& head) { head.projection[3] = 1e30f; }};
  for (const auto damage : kDamages) {
    changeFirstHead = damage;
    ASSERT_TRUE(reconstruct.process(faces, kWidth, kHeight, heads).ok());
    changeFirstHead = nullptr;
    // Only the damaged head is lost.
    EXPECT_TRUE(heads[0].empty());
    EXPECT_FALSE(heads[2].empty());
  }
}

TEST(FaceReconstruct, headsMayHaveMoreThanIsNeededOfThem) {
  changeFirstHead = [](OfraMesh& head) {
    // Static, since the mesh is read after this function has returned.
    static std::vector<int32_t> landmarks;
    landmarks.assign(head.landmarks, head.landmarks + head.landmarkNum);
    // The added landmarks are -1, which would spoil the head if they were read.
    landmarks.resize(110, -1);
    head.landmarks = landmarks.data();
    head.landmarkNum = 110;
    // Doesn't match the 306 that readHead takes, so the head is kept without its lashes.
    head.lashVertexNum = 400;  // which nobody can draw
  };
  FaceReconstruct reconstruct;
  FaceMeshes heads;
  ASSERT_TRUE(reconstruct.process(std::vector{faceOf(0, 0, 1, {300, 300})}, kWidth, kHeight, heads).ok());
  changeFirstHead = nullptr;
  ASSERT_FALSE(heads[0].empty());
  EXPECT_EQ(heads[0].landmarks.size(), size_t{kFacePoints});
  EXPECT_TRUE(heads[0].lashes.empty());
  EXPECT_TRUE(heads[0].lashTriangles.empty());
}

}  // namespace
}  // namespace kelo
