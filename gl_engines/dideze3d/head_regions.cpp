/*
 * Works out which triangles of the standard head wear lip and lid makeup, and where its vertices
 * lie on each sheet. Each vertex is mapped onto the three sheets first; the triangles are then
 * chosen by those places. The result is built once and shared.
 */
#include "gl_engines/dideze3d/head_regions.h"

#include <algorithm>
#include <iterator>

#include "face_model/head_mesh.h"
#include "face_model/makeup_sheets.h"

namespace kelo {
namespace {

std::vector<PointF> placesOn(const MakeupSheet& sheet) {
  std::vector<PointF> places;
  std::ranges::transform(standardHead().onFace, std::back_inserter(places), sheet);
  return places;
}

// Those of the face that lie on the sheet with all of their corners, and close no opening.
std::vector<MeshTriangle> trianglesOn(const std::vector<PointF>& places, const std::vector<MeshTriangle>& closing) {
  std::vector<MeshTriangle> triangles;
  std::ranges::copy_if(standardHead().face, std::back_inserter(triangles), [&](const MeshTriangle& triangle) {
    if (std::ranges::find(closing, triangle) != closing.end()) return false;
    return std::ranges::all_of(triangle, [&](uint32_t corner) {
      // Triangles count vertices from 1, the places from 0.
      const PointF at = places[corner - 1];
      return at.x >= 0 && at.x <= 1 && at.y >= 0 && at.y <= 1;
    });
  });
  return triangles;
}

HeadRegions makeRegions() {
  const HeadMesh& head = standardHead();
  HeadRegions regions = {
      .onFaceSheet = placesOn(kFaceSheet), .onLidSheet = placesOn(kLidSheet), .onLipSheet = placesOn(kLipSheet)};
  regions.lips = trianglesOn(regions.onLipSheet, head.mouth);
  // The triangle's first corner decides the eye: an x of 0.7 on the lid sheet makes the comparison
  // true, which as an index picks lids[1], the right eye.
  for (const MeshTriangle& triangle : trianglesOn(regions.onLidSheet, head.eyes))
    regions.lids[regions.onLidSheet[triangle[0] - 1].x > 0.5f].push_back(triangle);
  return regions;
}

}  // namespace

const HeadRegions& headRegions() {
  static const HeadRegions regions = makeRegions();
  return regions;
}

}  // namespace kelo
