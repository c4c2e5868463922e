#include "fenx/beauty/face_reconstruct.h"

#include <algorithm>
#include <iterator>

#include "face_model/head_mesh.h"
#include "face_model/mesh_reader.h"
#include "fenx/base/log.h"
#include "fenx/base/runtime_library.h"

namespace kelo {
namespace {

// All users know this one mesh, so that a head of another shape is of no use.
bool readHead(const OfraMesh& mesh, FaceMesh& head) {
  constexpr int kEyes = 52, kBorder = 94, kLashes = 306, kLashTriangles = 512;
  constexpr int kVertices = HeadMesh::kVertices;
  const bool isWhole =
      mesh.vertexNum == kVertices && copyItems(mesh.vertices, kVertices, kVertices, head.vertices) &&
      copyItems(mesh.normals, kVertices, kVertices, head.normals) &&
      copyItems(mesh.textureCoordinates, kVertices, kVertices, head.textureCoordinates) &&
      copyTriangles(mesh.head, mesh.headNum, HeadMesh::kTriangles, kVertices, head.head) &&
      copyTriangles(mesh.border, mesh.borderNum, kBorder, kVertices + HeadMesh::kBorderVertices, head.border) &&
      copyTriangles(mesh.face, mesh.faceNum, HeadMesh::kFaceTriangles, kVertices, head.face) &&
      copyTriangles(mesh.eyes, mesh.eyesNum, kEyes, kVertices, head.eyes) &&
      copyItems(mesh.landmarks, mesh.landmarkNum, kFacePoints, head.landmarks) &&
      copyItems(mesh.lashVertices, mesh.lashVertexNum, kLashes, head.lashes) &&
      copyItems(mesh.lashTextureCoordinates, mesh.lashVertexNum, kLashes, head.lashTextureCoordinates) &&
      copyTriangles(mesh.lashTriangles, mesh.lashTriangleNum, kLashTriangles, mesh.lashVertexNum, head.lashTriangles);
  head.rotation = {mesh.rotation[0], mesh.rotation[1], mesh.rotation[2]};
  head.translation = {mesh.translation[0], mesh.translation[1], mesh.translation[2]};
  std::ranges::copy(mesh.projection, head.projection.begin());
  std::ranges::copy(mesh.imageTransform, head.imageTransform.begin());
  return isWhole &&
         std::ranges::all_of(head.landmarks, [](int32_t vertex) { return vertex >= 0 && vertex < kVertices; });
}

OfraFace recordOf(const Face& face) {
  OfraFace record = {.points = &face.points.begin()->x,
                     .pointNum = kFacePoints,
                     .confidences = face.confidences.begin(),
                     .confidenceNum = face.confidences.count};
  std::ranges::copy(face.pose, record.pose);
  return record;
}

}  // namespace

FaceReconstruct::~FaceReconstruct() {
  if (engine_) library_.ofraUnit(engine_);
}

Status FaceReconstruct::start(int width, int height) {
  if (engine_ && width == width_ && height == height_) return {};
  if (!library_.handle()) library_ = FaceReconstructLibrary("libkelo_fra.so");
  if (!isComplete(library_)) return Cause::kFailed;
  const OfraVersion version = library_.ofraGetFaceReconstructionVersion();
  FENX_LOG(Debug, "kelo_fra verison: %d.%d.%d: %s--%s", version.version[0], version.version[1], version.version[2],
           version.name, version.build);
  if (engine_) library_.ofraUnit(engine_);
  const auto longest = static_cast<float>(std::max(width, height));
  const OfraCamera camera = {{longest, longest}, {static_cast<float>(width) / 2, static_cast<float>(height) / 2}};
  engine_ = library_.ofraInit(&camera);
  if (!engine_) {
    FENX_LOG(Error, "ofraInit failed!");
    return Cause::kFailed;
  }
  width_ = width;
  height_ = height;
  return {};
}

Status FaceReconstruct::process(Faces faces, int width, int height, FaceMeshes& heads, OfraRebuildType type) {
  heads.count = 0;
  OfraInput input = {};
  for (const Face& face : faces) {
    if (!face.hasIrises() || input.faceNum == OFRA_MAX_FACES) break;
    input.faces[input.faceNum++] = recordOf(face);
  }
  if (input.faceNum == 0) return {};
  KELO_RETURN_IF_ERROR(start(width, height));

  if (const int32_t result = library_.ofraSetRebuildType(engine_, type)) {
    FENX_LOG(Error, "ofraSetRebuildType failed, ret = %d", result);
    return Status::ofLibrary(result);
  }
  if (const int32_t result = library_.ofraProcess(engine_, &input)) {
    FENX_LOG(Error, "ofraProcess failed,error code = %d", result);
    return Status::ofLibrary(result);
  }
  OfraMeshInfo info = {};
  if (const int32_t result = library_.ofraGetCurrentMeshInfo(engine_, &info)) {
    FENX_LOG(Error, "getMeshInfo failed,error code = %d", result);
    return Status::ofLibrary(result);
  }
  for (int i = 0; i < std::min(info.meshNum, input.faceNum); ++i) {
    if (!info.meshes[i] || !readHead(*info.meshes[i], heads[i])) {
      FENX_LOG(Error, "the mesh of face %d has another shape", i);
      break;
    }
    heads.count = i + 1;
  }
  return {};
}

}  // namespace kelo
