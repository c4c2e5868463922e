/*
 * Holds the table of makeup kinds and, for each of their parts, the space in which its artwork is
 * drawn: anchors, box and triangles. A row of the table names the functions that give level,
 * anchors and triangles. makeSpace() applies them to a standard face, and artworkSpace() does this
 * once for the whole table and then looks the results up. Triangles are indices into the anchors,
 * so a mesh function and the anchor function in its row must agree on the numbering.
 */
#include "engines/face_makeup/kinds.h"

#include <algorithm>
#include <array>
#include <initializer_list>

#include "imagelib/warp/delaunay.h"

namespace kelo {
namespace {

using Indices = std::initializer_list<uint32_t>;
constexpr uint32_t kEyePoints = 12;

void add(MeshTriangles& triangles, Indices more) { triangles.insert(triangles.end(), more); }

// Fills a closed ring like a ladder, from its first point to the one in its middle.
void fillRing(MeshTriangles& triangles, std::span<const uint32_t> ring) {
  // Needs an even number of points, at least four; an odd ring would keep a hole. Twelve points
  // give ten triangles: 0, 1, 11 first, then two for each i from 1 to 4, such as 1, 2, 11 and 2,
  // 10, 11, and 5, 6, 7 last.
  const size_t last = ring.size() - 1, half = ring.size() / 2;
  add(triangles, {ring[0], ring[1], ring[last]});
  for (size_t i = 1; i + 1 < half; ++i) {
    add(triangles, {ring[i], ring[i + 1], ring[last + 1 - i]});
    add(triangles, {ring[i + 1], ring[last - i], ring[last + 1 - i]});
  }
  add(triangles, {ring[half - 1], ring[half], ring[half + 1]});
}

void fillRing(MeshTriangles& triangles, uint32_t first, uint32_t count) {
  std::vector<uint32_t> ring(count);
  for (uint32_t i = 0; i < count; ++i) ring[i] = first + i;
  fillRing(triangles, ring);
}

// What lies between two closed rings of an eye.
void joinRings(MeshTriangles& triangles, uint32_t inner, uint32_t outer) {
  // Both rings must start at the same place and run the same way. The modulo closes them: after
  // point 11 comes point 0. Twelve quads give 24 triangles.
  for (uint32_t i = 0; i < kEyePoints; ++i) {
    const uint32_t next = (i + 1) % kEyePoints;
    add(triangles, {inner + i, inner + next, outer + next, inner + i, outer + next, outer + i});
  }
}

// The same list for the other side of the face, whose points run the other way.
template <class Mirror>
MeshTriangles mirrored(MeshTriangles triangles, Mirror&& mirror) {
  for (uint32_t& point : triangles) point = mirror(point);
  return triangles;
}

MeshTriangles eyeRings(uint32_t first) {
  MeshTriangles triangles;
  fillRing(triangles, first, kEyePoints);
  joinRings(triangles, first, first + kEyePoints);
  return triangles;
}

MeshTriangles eyeRings(OutlinePoints, int) { return eyeRings(0); }
// The iris mesh uses the first 13 anchors, 0 to 12, so the two rings for clipping start at 13.
MeshTriangles clip(OutlinePoints, int) { return eyeRings(13); }

MeshTriangles eyelid(OutlinePoints, int side) {
  constexpr uint32_t kRow = 12, kNear = 18, kFar = 30;  // the row has the outer corner and the lower lid alone
  MeshTriangles triangles;
  fillRing(triangles, 0, kEyePoints);
  // The upper lid has no points in the row between, so its ring is joined straight to the near
  // one.
  for (uint32_t i = 1; i < 6; ++i) add(triangles, {i, i + 1, kNear + i + 1, i, kNear + i + 1, kNear + i});
  add(triangles, {0, 1, kNear + 1, 0, kNear + 1, kNear, 0, kNear, kRow});
  add(triangles, {6, 7, kRow + 1, 6, kRow + 1, kNear + 7, 6, kNear + 7, kNear + 6});
  for (uint32_t i = 7; i < 12; ++i) {
    const uint32_t next = (i + 1) % kEyePoints, row = kRow + i - 6, nextRow = i == 11 ? kRow : row + 1;
    add(triangles, {i, next, nextRow, i, nextRow, row});
    add(triangles, {row, nextRow, kNear + next, row, kNear + next, kNear + i});
  }
  joinRings(triangles, kNear, kFar);
  if (side == 0) return triangles;
  // Corners 0 and 6 change places, and 1 goes to 5, so upper lid stays upper lid. In the row, 13
  // goes to 17, while 12 stays because it is the outer corner on both sides.
  return mirrored(std::move(triangles), [](uint32_t point) {
    const auto inRing = [](uint32_t i) { return (18 - i) % kEyePoints; };
    if (point < kRow) return inRing(point);
    if (point == kRow) return point;
    if (point < kNear) return kRow + kNear - point;
    return point < kFar ? kNear + inRing(point - kNear) : kFar + inRing(point - kFar);
  });
}

MeshTriangles brow(OutlinePoints, int side) {
  MeshTriangles triangles;
  fillRing(triangles, 0, 10);
  add(triangles, {14, 15, 0, 15, 9, 0, 15, 10, 9, 10, 8, 9, 10, 11, 8, 11, 7, 8, 11, 6, 7, 11, 16, 6, 16, 5, 6,
                  16, 17, 5, 17, 4, 5, 17, 12, 4, 12, 3, 4, 12, 13, 3, 13, 2, 3, 13, 1, 2, 13, 14, 1, 14, 0, 1});
  if (side == 0) return triangles;
  return mirrored(std::move(triangles), [](uint32_t point) {
    constexpr std::array<uint32_t, 8> kBox = {11, 10, 13, 12, 17, 16, 15, 14};
    return point < 10 ? (15 - point) % 10 : kBox[point - 10];
  });
}

MeshTriangles eyelight(OutlinePoints, int) {
  return {0, 3, 5, 3, 1, 6, 1, 2, 6, 0, 1, 3, 0, 4, 8, 0, 1, 4, 4, 1, 7, 1, 2, 7};
}

MeshTriangles iris(OutlinePoints anchors, int side) {
  MeshTriangles triangles = eyelight(anchors, side);
  add(triangles, {9,  5, 3, 9,  3, 10, 10, 3, 6, 10, 6, 2, 10, 2, 11, 11, 2, 7,
                  11, 7, 4, 11, 4, 12, 12, 4, 8, 12, 8, 0, 12, 0, 9,  9,  0, 5});
  return triangles;
}

MeshTriangles lipsAlone() {
  return {0, 1, 12, 1, 2, 12, 2, 13, 12, 2, 3, 13, 3, 4,  13, 4,  14, 13, 4,  5,  14, 5,  6, 14,
          6, 7, 15, 7, 8, 15, 8, 16, 15, 8, 9, 16, 9, 10, 16, 10, 17, 16, 10, 11, 17, 11, 0, 17};
}

MeshTriangles mouth(OutlinePoints, int) {
  // The gap is filled here as well, so that closed lips have no hole; makeSpace() also keeps a
  // list without it for lips.
  MeshTriangles triangles = lipsAlone();
  fillRing(triangles, kMouthGap);
  return triangles;
}

MeshTriangles lips(OutlinePoints anchors, int part) {
  MeshTriangles triangles = mouth(anchors, part);
  add(triangles, {24, 25, 0,  0,  25, 18, 0,  18, 11, 11, 18, 10, 18, 19, 10, 10, 19, 9,  9,  19, 8,  19,
                  20, 8,  8,  20, 7,  7,  20, 6,  20, 26, 6,  26, 27, 6,  27, 21, 6,  6,  21, 5,  5,  21,
                  4,  21, 22, 4,  4,  22, 3,  3,  22, 2,  22, 23, 2,  2,  23, 1,  1,  23, 0,  23, 24, 0});
  return triangles;
}

MeshTriangles eyesOrMouth(OutlinePoints anchors, int part) {
  return part < 2 ? eyeRings(anchors, part) : mouth(anchors, part);
}

// Runs on the standard face while the spaces are made, so the triangles don't change with the face
// in the picture.
MeshTriangles spread(OutlinePoints anchors, int) { return triangulate(anchors); }

using L = MakeupLevels;
// The type of the member picks the overload: a pair is read by part, a single number serves each
// part alike.
template <L::Pair L::*kLevels>
int32_t level(const L& levels, int part) {
  return (levels.*kLevels)[part];
}
template <int32_t L::*kLevel>
int32_t level(const L& levels, int) {
  return levels.*kLevel;
}
int32_t glitterLevel(const L& levels, int part) { return part < 2 ? levels.glitter[part] : levels.lipGlitter; }

using A = FaceAnchors;
// artworkSpace() finds a space by a row's position here, so rows may be added or moved freely, as
// long as none has more than kMostParts parts.
constexpr MakeupKind kKinds[] = {
    {kMakeupEyebrow, 2, level<&L::brows>, &kMakeupFaceSmall, &A::brow, brow, Ground::kAnywhere},
    {kMakeupEyeline, 2, level<&L::eyelines>, &kMakeupFace, &A::eyeRings, eyeRings, Ground::kAnywhere},
    {kMakeupEyelash, 2, level<&L::lashes>, &kMakeupFace, &A::eyeRings, eyeRings, Ground::kAnywhere},
    {kMakeupEyeshadow, 2, level<&L::eyeshadow>, &kMakeupFace, &A::eyelid, eyelid, Ground::kSkin},
    {kMakeupEyelight, 2, level<&L::eyelights>, &kMakeupFace, &A::eyelight, eyelight, Ground::kEyeball},
    {kMakeupIris, 2, level<&L::irises>, &kMakeupFace, &A::iris, iris, Ground::kEyeball},
    {kMakeupEyelightClip, 2, level<&L::eyelights>, &kMakeupFace, &A::iris, clip, Ground::kEyeball},
    {kMakeupIrisClip, 2, level<&L::irises>, &kMakeupFace, &A::iris, clip, Ground::kEyeball},
    {kMakeupBlush, 1, level<&L::blush>, &kMakeupFaceSmall, &A::cheeks, spread, Ground::kSkin},
    {kMakeupFaceshadow, 1, level<&L::contour>, &kMakeupFaceSmall, &A::wholeFace, spread, Ground::kSkin},
    {kMakeupLipColor, 2, level<&L::tintedLips>, &kMakeupLipFaceSmall, &A::lips, lips, Ground::kLips},
    {kMakeupBling, 3, glitterLevel, &kMakeupFace, &A::eyesOrMouth, eyesOrMouth, Ground::kAnywhere},
};

template <class Test>
MeshTriangles without(const MeshTriangles& triangles, Test&& isLeftOut) {
  MeshTriangles rest;
  for (size_t i = 0; i < triangles.size(); i += 3) {
    const auto triangle = std::span(triangles).subspan(i, 3);
    if (!isLeftOut(triangle)) rest.insert(rest.end(), triangle.begin(), triangle.end());
  }
  return rest;
}

// Asks for all three corners, because a triangle on the lips may have two of its own on the edge
// of the gap.
bool isInOpenMouth(std::span<const uint32_t> triangle) {
  return std::ranges::all_of(triangle, [](uint32_t point) { return std::ranges::count(kMouthGap, point) > 0; });
}

// Of the anchors of lips.
bool isAtUpperLip(std::span<const uint32_t> triangle) {
  // One corner on the upper lip is enough to drop a triangle, as it would be pulled along with a
  // folded lip.
  constexpr std::array<uint32_t, 13> kUpperLip = {1, 2, 3, 4, 5, 12, 13, 14, 21, 22, 23, 24, 27};
  return std::ranges::any_of(triangle, [&](uint32_t point) { return std::ranges::count(kUpperLip, point) > 0; });
}

// Of the anchors of a whole face.
bool isOnChin(std::span<const uint32_t> triangle) {
  constexpr uint32_t kLowerLip = 79, kFirst = 22, kLast = 26;
  return std::ranges::count(triangle, kLowerLip) > 0 &&
         std::ranges::any_of(triangle, [](uint32_t point) { return point >= kFirst && point <= kLast; });
}

ArtworkSpace makeSpace(const MakeupKind& kind, int part, ArtworkUse use) {
  const MakeupFace& face = use == ArtworkUse::kLargeLips ? kMakeupLipFace : *kind.face;
  ArtworkSpace space;
  space.anchors = (FaceAnchors::ofStandardFace(face.outline, use == ArtworkUse::kVideos).*kind.anchors)(part);
  space.box = boxOf(space.anchors);
  ++space.box.right, ++space.box.bottom;
  // Makes the anchors relative to the box: with its left at 120, x = 150 becomes 30. Their order
  // stays, so indices remain valid.
  for (Pixel& point : space.anchors) point = {point.x - space.box.left, point.y - space.box.top};
  space.triangles = kind.triangles(space.anchors, part);
  if (kind.ground == Ground::kLips) {
    space.outsideMouth = without(space.triangles, isInOpenMouth);
    space.lowerLip = without(space.triangles, isAtUpperLip);
  }
  // Contour uses the same field for another purpose, the mesh without the triangles between lower
  // lip and chin. Kinds other than lips and contour leave it empty.
  if (kind.type == kMakeupFaceshadow) space.outsideMouth = without(space.triangles, isOnChin);
  return space;
}

}  // namespace

// Gives null for an unknown type. Otherwise the result points into kKinds, which artworkSpace()
// needs to compute the row.
const MakeupKind* kindOf(int32_t type) {
  const auto* kind = std::ranges::find(kKinds, type, [](const MakeupKind& row) { return int32_t{row.type}; });
  return kind == std::end(kKinds) ? nullptr : kind;
}

const ArtworkSpace& artworkSpace(const MakeupKind& kind, int part, ArtworkUse use) {
  constexpr int kMostParts = 3;
  // Made at the first call and kept until the program ends, so references stay good. Each row
  // takes three places, where a kind with fewer parts repeats its last one, first for photos and
  // then for videos. The large lips come last.
  static const std::vector<ArtworkSpace> spaces = [] {
    std::vector<ArtworkSpace> made;
    for (const ArtworkUse each : {ArtworkUse::kPhotos, ArtworkUse::kVideos})
      for (const MakeupKind& row : kKinds)
        for (int i = 0; i < kMostParts; ++i) made.push_back(makeSpace(row, std::min(i, row.parts - 1), each));
    made.push_back(makeSpace(*kindOf(kMakeupLipColor), 0, ArtworkUse::kLargeLips));
    return made;
  }();
  if (use == ArtworkUse::kLargeLips) return spaces.back();
  // Iris is row 5 of 12, so its part 1 for videos is at 3 * (5 + 12) + 1 = 52. The kind must be a
  // row of the table itself, not a copy.
  const int64_t row = (&kind - kKinds) + (use == ArtworkUse::kVideos ? std::ssize(kKinds) : 0);
  return spaces[static_cast<size_t>(kMostParts * row + part)];
}

}  // namespace kelo
