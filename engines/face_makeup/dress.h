// What a face wears: each template in its place, at its level.
#pragma once

#include <span>
#include <vector>

#include "engines/face_makeup/frame.h"
#include "engines/face_makeup/kinds.h"
#include "engines/face_makeup/stored_template.h"

namespace kelo {

struct PlacedTemplate {
  const StoredTemplate* templ = nullptr;
  const MakeupKind* kind = nullptr;
  const ArtworkSpace* space = nullptr;
  const MeshTriangles* triangles = nullptr;  // those of the space that count
  int part = 0;
  int level = 0;  // 0: not to be seen
  AnchorPoints from, to;
  VImage artwork = {};  // the template's own, a part of it, or this:
  OwnedImage redrawn;
};

struct DressedFace {
  Face face;
  FittedMakeup fitted;
  std::vector<PlacedTemplate> worn;
};

// All groups of templates that are complete and not off, in their order; lips come last, and have one pair only. The
// frame's number says which glitter it shows.
std::vector<PlacedTemplate> dress(std::span<const StoredTemplate> templates, const MakeupFrame& frame,
                                  const MakeupSubject& subject, const FittedMakeup& fitted, uint64_t frameNumber);

}  // namespace kelo
