/*
 * Turns the outlines of faces into head meshes with the phone's reconstruction library. For each
 * call, process collects the faces whose irises are known, lets start open the library and make an
 * engine for the photo's size, runs it, and checks and copies each mesh before anybody uses it.
 * The library numbers only the faces it was given, so their places among all faces are kept
 * alongside. The engine stays from call to call and is made anew when width or height changes.
 */
#include "fenx/beauty/face_reconstruct.h"

#include <algorithm>
#include <array>
#include <utility>

#include "face_model/head_mesh.h"
#include "face_model/mesh_reader.h"
#include "fenx/base/log.h"
#include "fenx/base/runtime_library.h"

namespace kelo {
namespace {

// All users know this one mesh, so that a head of another shape is of no use. Lashes of another shape are left out.
bool readHead(const OfraMesh& mesh, FaceMesh& head) {
  // The only sizes accepted. Numbers of vertices and triangles must match exactly, while landmarks
  // may be more than kFacePoints, of which the first are taken.
  constexpr int kEyes = 52, kBorder = 94, kLashes = 306, kLashTriangles = 512;
  constexpr int kVertices = HeadMesh::kVertices;
  const bool isWhole =
      mesh.vertexNum == kVertices && copyItems(mesh.vertices, kVertices, kVertices, head.vertices) &&
      copyItems(mesh.normals, kVertices, kVertices, head.normals) &&
      copyItems(mesh.textureCoordinates, kVertices, kVertices, head.textureCoordinates) &&
      copyTriangles(mesh.head, mesh.headNum, HeadMesh::kTriangles, kVertices, head.head) &&
      copyTriangles(mesh.border, mesh.borderNum, kBorder, kVertices + HeadMesh::kBorderVertices, head.border) &&
      copyTriangles(mesh.face, mesh.faceNum, HeadMesh::kFaceTriangles, kVertices, head.face) &&
      copyTriangles(mesh.eyes, mesh.eyesNum, kEyes, kVertices, head.eyes) && mesh.landmarkNum >= kFacePoints &&
      copyItems(mesh.landmarks, kFacePoints, kFacePoints, head.landmarks);
  // Landmarks are used as indices into the vertices, so one that lies outside spoils the head.
  if (!isWhole || !std::ranges::all_of(head.landmarks, [](int32_t at) { return at >= 0 && at < kVertices; }))
    return false;
  head.rotation = {mesh.rotation[0], mesh.rotation[1], mesh.rotation[2]};
  head.translation = {mesh.translation[0], mesh.translation[1], mesh.translation[2]};
  std::ranges::copy(mesh.projection, head.projection.begin());
  std::ranges::copy(mesh.imageTransform, head.imageTransform.begin());
  // Other numbers of lashes only cost the lashes. With the right numbers, though, lashes that
  // can't be copied make the whole head fail.
  if (mesh.lashVertexNum != kLashes || mesh.lashTriangleNum != kLashTriangles) return isSound(head);
  return copyItems(mesh.lashVertices, kLashes, kLashes, head.lashes) &&
         copyItems(mesh.lashTextureCoordinates, kLashes, kLashes, head.lashTextureCoordinates) &&
         copyTriangles(mesh.lashTriangles, kLashTriangles, kLashTriangles, kLashes, head.lashTriangles) &&
         isSound(head);
}

OfraFace recordOf(const Face& face) {
  constexpr int kMostConfidences = 10;
  // Points and confidences aren't copied: the face must live until the library has processed the
  // record.
  OfraFace record = {.points = &face.points.begin()->x,
                     .pointNum = kFacePoints,
                     .confidences = face.confidences.begin(),
                     .confidenceNum = std::min(face.confidences.count, kMostConfidences)};
  std::ranges::copy(face.pose, record.pose);
  return record;
}

}  // namespace

FaceReconstruct::~FaceReconstruct() {
  if (engine_) library_.ofraUnit(engine_);
}

Status FaceReconstruct::start(int width, int height) {
  // Both sides count, not just the longer one: 1200 x 900 and 900 x 1200 differ in their centres.
  if (engine_ && width == width_ && height == height_) return {};
  // A library that couldn't be opened is tried again at the next call.
  if (!library_.handle()) library_ = FaceReconstructLibrary("libkelo_fra.so");
  if (!isComplete(library_)) return Cause::kFailed;
  const OfraVersion version = library_.ofraGetFaceReconstructionVersion();
  FENX_LOG(Debug, "kelo_fra verison: %d.%d.%d: %s--%s", version.version[0], version.version[1], version.version[2],
           version.name, version.build);
  // The old engine goes before the new one is made. If that fails, engine_ is null, and the next
  // call starts again whatever its size.
  if (engine_) library_.ofraUnit(engine_);
  const auto longest = static_cast<float>(std::max(width, height));
  // A photo of 1200 x 900 gives {1200, 1200} and the centre {600, 450}.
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
  // Emptied before anything can fail, so no heads of an earlier call remain after an error.
  heads = {};
  OfraInput input = {};
  // If face 1 of three has no irises, places begins with 0, 2: the library's second mesh belongs
  // to heads[2], and heads[1] stays empty.
  std::array<int, OFRA_MAX_FACES> places = {};  // of the library's faces among all
  for (int i = 0; i < std::min<int>(OFRA_MAX_FACES, static_cast<int>(faces.size())); ++i) {
    if (!faces[i].hasIrises()) continue;
    places[input.faceNum] = i;
    input.faces[input.faceNum++] = recordOf(faces[i]);
  }
  // Without a usable face the library isn't even opened, and no heads is a success.
  if (input.faceNum == 0) return {};
  KELO_RETURN_IF_ERROR(start(width, height));

  // Set for each call, because the engine is kept and the call before may have asked for another
  // type.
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
  // Never goes beyond the faces that were given, whatever number of meshes is reported.
  for (int i = 0; i < std::min(info.meshNum, input.faceNum); ++i) {
    FaceMesh head;
    // A mesh that can't be read costs its own face the head, not the others.
    if (!info.meshes[i] || !readHead(*info.meshes[i], head)) {
      FENX_LOG(Error, "the mesh of face %d can't be a head", places[i]);
      continue;
    }
    heads[places[i]] = std::move(head);
    // One past the last place filled, not the number of heads: heads at 0 and 2 make it 3.
    heads.count = places[i] + 1;
  }
  return {};
}

}  // namespace kelo
