// Paints makeup on a face: nowhere but on what it is meant for.
#pragma once

#include "engines/face_makeup/dress.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

struct Canvas {
  void* pool = nullptr;
  Threads threads;
  VImage image = {};  // NV21 with even sides; only its size counts where nothing is painted
  Mask skin;          // of the whole frame; none where nobody looked
};

// Irises come first, and only those with a clip; all else follows in its order. Templates that can't be painted don't
// keep the others away; the first failure is returned.
Status paint(const Canvas& canvas, const DressedFace& face);

// A template's artwork without what `paint` would leave out, for renderers that lay it over the face themselves. None
// where nothing is left out.
Status limitArtwork(const Canvas& canvas, const DressedFace& face, const PlacedTemplate& placed, OwnedImage& limited);

}  // namespace kelo
