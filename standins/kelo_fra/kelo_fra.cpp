/*
 * Fits a head to each face given and lends the meshes out through a C interface. ofraInit makes
 * the engine, ofraProcess fills its heads and the records that point into them, and
 * ofraGetCurrentMeshInfo hands out the addresses of those records. Nothing is copied for the
 * caller, so what it got holds only until the next ofraProcess or ofraUnit on that engine.
 */
#include "phone/kelo_fra.h"

#include <array>

#include "imagelib/base/exception_guard.h"
#include "standins/calls/calls.h"
#include "standins/kelo_fra/head_fit.h"

namespace {

constexpr int32_t kFailed = 1, kBadArgument = 2;

// The record at an index points into the vectors of the head at the same index, and only the first
// count of them are current.
struct Engine {
  OfraCamera camera;
  std::array<kelo::FaceMesh, OFRA_MAX_FACES> heads;
  std::array<OfraMesh, OFRA_MAX_FACES> meshes;
  int32_t count = 0;
};

template <class Item>
int32_t countOf(const std::vector<Item>& items) {
  return static_cast<int32_t>(items.size());
}

// Reads the triangles as one flat run of indices, three to each.
const uint32_t* indicesOf(const std::vector<kelo::MeshTriangle>& triangles) { return triangles.data()->data(); }

// Lends the head's vectors and copies only its rotation, translation and matrices. The head has to
// be complete by now: a vector that grows later may move and leave the record's pointer behind.
OfraMesh recordOf(const kelo::FaceMesh& head) {
  OfraMesh mesh = {
      .vertices = &head.vertices.data()->x,
      .normals = &head.normals.data()->x,
      .textureCoordinates = &head.textureCoordinates.data()->x,
      .vertexNum = countOf(head.vertices),
      .face = indicesOf(head.face),
      .eyes = indicesOf(head.eyes),
      .faceNum = countOf(head.face),
      .eyesNum = countOf(head.eyes),
      .head = indicesOf(head.head),
      .border = indicesOf(head.border),
      .headNum = countOf(head.head),
      .borderNum = countOf(head.border),
      .rotation = {head.rotation.x, head.rotation.y, head.rotation.z},
      .translation = {head.translation.x, head.translation.y, head.translation.z},
      .landmarkNum = countOf(head.landmarks),
      .landmarks = head.landmarks.data(),
      .lashTriangles = indicesOf(head.lashTriangles),
      .lashVertices = &head.lashes.data()->x,
      .lashVertexNum = countOf(head.lashes),
      .lashTriangleNum = countOf(head.lashTriangles),
      .lashTextureCoordinates = &head.lashTextureCoordinates.data()->x,
  };
  std::ranges::copy(head.projection, mesh.projection);
  std::ranges::copy(head.imageTransform, mesh.imageTransform);
  return mesh;
}

}  // namespace

// Null without a camera, with a first focal length of zero or less, or when memory runs out. The
// camera is copied.
void* ofraInit(const OfraCamera* camera) {
  return camera && camera->focalLength[0] > 0 ? new (std::nothrow) Engine{.camera = *camera} : nullptr;
}

int32_t ofraUnit(void* engine) {
  delete static_cast<Engine*>(engine);
  return 0;
}

int32_t ofraSetRebuildType(void*, uint32_t type) {
  return kelo::standins::resultOf(kelo::standins::noteCall("ofraSetRebuildType %u", type));
}

int32_t ofraProcess(void* handle, const OfraInput* input) {
  Engine& engine = *static_cast<Engine*>(handle);
  // Reset first, so that a failure can't leave the meshes of an earlier call on show. It then
  // grows face by face: if the third one fails, the first two can still be fetched.
  engine.count = 0;
  const auto fitAll = [&]() -> kelo::Status {
    for (int i = 0; i < std::min<int>(input->faceNum, OFRA_MAX_FACES); ++i) {
      const OfraFace& face = input->faces[i];
      // Fewer points than the fit reads count as the caller's mistake, and end in kBadArgument
      // rather than kFailed.
      if (face.pointNum < kelo::kFacePoints) return kelo::Cause::kInvalid;
      if (!fitHead(kelo::pointsOf(face.points, face.pointNum), engine.camera, engine.heads[i]))
        return kelo::Cause::kFailed;
      engine.meshes[i] = recordOf(engine.heads[i]);
      engine.count = i + 1;
    }
    return {};
  };
  const kelo::Status status = kelo::guarded(fitAll);
  return status.ok() ? 0 : status == kelo::Cause::kInvalid ? kBadArgument : kFailed;
}

int32_t ofraGetCurrentMeshInfo(void* handle, OfraMeshInfo* info) {
  const Engine& engine = *static_cast<Engine*>(handle);
  *info = {.meshNum = engine.count};
  // The slots after these have been cleared by the assignment above.
  for (int i = 0; i < engine.count; ++i) info->meshes[i] = &engine.meshes[i];
  return 0;
}

OfraVersion ofraGetFaceReconstructionVersion() { return {{1, 0, 0}, "kelo_fra_1.0.0", "stand-in"}; }

void ofraSetDebugLevel(int32_t) {}
