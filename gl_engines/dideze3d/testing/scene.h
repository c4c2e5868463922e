// A head in the middle of a plain picture, and templates that are easy to foresee.
#pragma once

#include <cmath>

#include "face_model/head_mesh.h"
#include "gl_engines/dideze3d/makeup_3d.h"
#include "gl_engines/framework/offscreen_context.h"
#include "kelo/dideze3d.h"
#include "testing/new_image.h"

namespace kelo::testing {

// The head's origin is projected to half of these, (120, 140); whoever changes the size must
// change kX and kY too.
inline constexpr int kSceneWidth = 240, kSceneHeight = 280;
inline constexpr uint8_t kSceneColor = 120;

// Turned to the picture's right by an angle in radians.
inline FaceMesh sceneHead(float yaw = 0) {
  const HeadMesh& standard = standardHead();
  constexpr float kDistance = 1000, kScale = 1.2f * kDistance, kX = 120, kY = 140, kHalfTurn = 3.14159265f;
  // The rotation is an axis times an angle of half a turn. At yaw 0 the axis is x, which flips y
  // and z from a head that looks at the viewer to a camera whose y points down and z away. Turning
  // the axis by half the yaw turns the head by all of it, as in the projection below.
  FaceMesh head = {.vertices = standard.vertices,
                   .normals = standard.normals,
                   .textureCoordinates = std::vector<PointF>(standard.vertices.size(), {0.5f, 0.5f}),
                   .face = standard.face,
                   .rotation = {kHalfTurn * std::cos(yaw / 2), 0, kHalfTurn * std::sin(yaw / 2)}};
  const float c = std::cos(yaw), s = std::sin(yaw);
  // Three rows of four: picture x and y, both times the depth, and the depth itself. At yaw 0 the
  // vertex (10, 10, 0) gives (132000, 128000, 1000), hence the pixel (132, 128): 1.2 pixels a
  // unit, with y turned over.
  head.projection = {kScale * c + kX * s,
                     0,
                     kScale * s - kX * c,
                     kX * kDistance,  //
                     kY * s,
                     -kScale,
                     -kY * c,
                     kY * kDistance,  //
                     s,
                     0,
                     -c,
                     kDistance};
  head.imageTransform = {1, 0, 0, 0, 1, 0};
  // A triangle over each eye, many times.
  head.lashes = {{-42, 25, 20}, {-22, 25, 20}, {-32, 35, 20}, {22, 25, 20}, {42, 25, 20}, {32, 35, 20}};
  // The added vertices are only padding, which no triangle uses.
  head.lashes.resize(306);
  head.lashTextureCoordinates.resize(306);
  // Corners count from 1. Growing a vector fills only the new places, so the first 256 triangles
  // lie over one eye and the next 256 over the other.
  head.lashTriangles.resize(256, {1, 2, 3});
  head.lashTriangles.resize(512, {4, 5, 6});
  return head;
}

// Projects the landmarks' vertices with the head's own matrix, so the outline follows the yaw.
// Fractions of pixels are cut off.
inline std::vector<Pixel> outlineOf(const FaceMesh& head) {
  std::vector<Pixel> outline;
  for (const int32_t landmark : standardHead().landmarks) {
    const Point3& v = head.vertices[landmark];
    const auto row = [&](int i) {
      const float* p = &head.projection[4 * i];
      return p[0] * v.x + p[1] * v.y + p[2] * v.z + p[3];
    };
    // Row 2 is the depth, by which the other two have to be divided.
    outline.push_back({static_cast<int32_t>(row(0) / row(2)), static_cast<int32_t>(row(1) / row(2))});
  }
  // The head has no irises.
  for (const auto& [pupil, eye] : {std::pair(kLeftPupil, kLeftEye), {kRightPupil, kRightEye}}) {
    // Each pupil is put halfway between two opposite points of its eye, replacing what the loop
    // above has stored. It must run after that loop, since it reads projected points.
    const Pixel from = outline[eye.first], to = outline[eye.first + 6];
    outline[pupil] = {(from.x + to.x) / 2, (from.y + to.y) / 2};
  }
  return outline;
}

// The record only points into the head's vectors, so the head must outlive it and not be resized
// meanwhile; a temporary head won't do. Points are handed over as plain floats, from the x of the
// first one on.
inline DIDEZE3D_OFRA_MESH recordOf(const FaceMesh& head) {
  DIDEZE3D_OFRA_MESH mesh = {.pVertices = &head.vertices.data()->x,
                             .pNormals = &head.normals.data()->x,
                             .pTextureCoordinates = &head.textureCoordinates.data()->x,
                             .iVertexNum = static_cast<int32_t>(head.vertices.size()),
                             .pTriangles = head.face.data()->data(),
                             .iTriangleNum = static_cast<int32_t>(head.face.size()),
                             .rotation = {head.rotation.x, head.rotation.y, head.rotation.z},
                             .pLashTriangles = head.lashTriangles.data()->data(),
                             .pLashVertices = &head.lashes.data()->x,
                             .iLashVertexNum = static_cast<int32_t>(head.lashes.size()),
                             .iLashTriangleNum = static_cast<int32_t>(head.lashTriangles.size()),
                             .pLashTextureCoordinates = &head.lashTextureCoordinates.data()->x};
  // These two are arrays within the record, and are therefore copied.
  std::ranges::copy(head.projection, mesh.projection);
  std::ranges::copy(head.imageTransform, mesh.imageTransform);
  return mesh;
}

// Of one colour.
inline OwnedImage plainImage(std::array<uint8_t, 4> bgra, int width = 2, int height = 2) {
  OwnedImage image = newImage(width, height, kPixelBGRA);
  // x counts bytes and not pixels: a width of 2 makes 8 of them, and x % 4 picks blue, green, red
  // and alpha in turn.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < 4 * width; ++x) plane(*image).row(y)[x] = bgra[x % 4];
  return image;
}

// A material that mirrors a head-on light alike from everywhere, and artwork in one colour.
class PlainTemplate {
 public:
  explicit PlainTemplate(MakeupTemplateType type) {
    // Done in the body because the record is declared before the pictures: in its initializer they
    // wouldn't exist yet.
    record = {.pTemplImg = artwork_.get(), .iType = type, .iMergeType = kMakeupAlpha, .iIs3D = 1};
    // Indices 2 and 5 are the z of the first and the second light.
    if (type >= kMakeup3DLightPBRLip) direction_[2] = direction_[5] = 1;  // there it leads to the light
    // The arrays have room for two lights, so a test may raise this to 2.
    record.iLightNum = 1;
    record.pfLightColor = color_;
    record.pfLightDir = direction_;
    record.pfLightSpecVec3 = ones_;
    record.pfLightSpecLevel = shine_;
    record.pfLightShininess = shininess_;
    record.pNormal = normals_.get();
    record.pMaterial = material_.get();
    record.uColor = 0x808080FF;
    record.fRoughness = 0.6f;
    record.fReflectance = 0.5f;
    // Any value but 0 keeps usesOwnPlaces false for a face.
    record.iUVsType = 1;
  }
  // A copied record would still point to the pictures and arrays of the first object.
  PlainTemplate(const PlainTemplate&) = delete;

  MakeupTemplate record;

 private:
  // In BGRA the artwork is pure red. The normals' red and green of 128 mean almost no tilt, and
  // their blue of 255 means straight out of the surface.
  OwnedImage artwork_ = plainImage({0, 0, 255, 255}), normals_ = plainImage({255, 128, 128, 255}),
             material_ = plainImage({255, 255, 255, 255});
  float color_[6] = {255, 255, 255, 255, 255, 255}, direction_[6] = {0, 0, -1, 0, 0, -1}, ones_[6] = {1, 1, 1, 1, 1, 1};
  float shine_[2] = {0.2f, 0.2f}, shininess_[2] = {1, 1};
};

}  // namespace kelo::testing
