// One row for each kind of makeup: what it hangs on, and where it may lie.
#pragma once

#include <span>
#include <vector>

#include "engines/face_makeup/anchors.h"
#include "face_model/makeup_levels.h"
#include "face_model/standard_face.h"
#include "kelo/makeup_template.h"

namespace kelo {

using MeshTriangles = std::vector<uint32_t>;  // triples of anchors

enum class Ground {
  kAnywhere,
  kSkin,
  kLips,     // not in an open mouth
  kEyeball,  // as far as the lids leave it free
};

struct MakeupKind {
  MakeupTemplateType type;
  int parts;  // templates that follow one another: one for each eye, the picture's left first
  int32_t (*level)(const MakeupLevels& levels, int part);
  const MakeupFace* face;  // that the artwork was drawn on
  AnchorPoints (FaceAnchors::*anchors)(int part) const;
  MeshTriangles (*triangles)(std::span<const Pixel> anchors, int part);
  Ground ground;
};

// Null for a type that isn't laid over the picture.
const MakeupKind* kindOf(int32_t type);

// Where the artwork of one part lies on its face.
struct ArtworkSpace {
  VRECT box = {};        // on the face's canvas: what a template holds of it
  AnchorPoints anchors;  // counted from the box's left top
  MeshTriangles triangles;
  // Of lips, the triangles but for those between them; of a whole face, but for those from the lower lip to the chin.
  MeshTriangles outsideMouth;
  MeshTriangles lowerLip;  // without those around the upper one
};
enum class ArtworkUse { kPhotos, kVideos, kLargeLips };  // the last: lips on the large canvas
const ArtworkSpace& artworkSpace(const MakeupKind& kind, int part, ArtworkUse use = ArtworkUse::kPhotos);

}  // namespace kelo
