#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "engines/face_beauty/soften/common/soften_frame.h"
#include "engines/face_beauty/soften/masks/frame_preview.h"
#include "engines/face_beauty/soften/masks/glasses_and_hair.h"
#include "engines/face_beauty/soften/masks/templates.h"
#include "face_model/painter.h"
#include "imagelib/base/optional_step.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/masks/mask_bounds.h"

namespace kelo {

// change(weight) replaces each weight.
template <class Change>
void changeWeights(const Plane& weights, Change&& change) {
  for (int y = 0; y < weights.height; ++y)
    for (uint8_t& weight : std::span(weights.row(y), static_cast<size_t>(weights.width)))
      weight = static_cast<uint8_t>(change(weight));
}

// What the builders of single masks read. All masks stand for the whole frame, but skin is only in a part of it.
struct MaskScene {
  SoftenFrame& frame;
  int width, height;                   // of the masks
  VRECT part = {0, 0, width, height};  // of them, outside of which the skin's are 0
  FramePreview preview = {};
  bool knowsPeople = false;                // by a mask of them
  OwnedBlock people = {};                  // that mask, or without one all that has the colour of skin
  OwnedBlock tones = {};                   // what of it has the colour of the faces' skin
  OwnedBlock skin = {};                    // of people, all that may be softened
  PlacedMask neck = {};                    // of skin that is surely some, necks and ears
  PlacedMask contours = {};                // of people, what lies inside their faces' contours
  OwnedBlock hair = {};                    // what a mask of it names, which may be skin, too; 0 without one
  OwnedBlock shares = {};                  // of the strongest face's soften, at each place; none when all want as much
  std::vector<SmoothParts> textures = {};  // of each face and its surroundings

  void* pool() const { return frame.pool(); }
  Faces faces() const { return frame.faces(); }
  const VImage& image() const { return frame.image(); }

  // Whether faces say what is skin.
  bool goesByFaces() const {
    const SkinSoftenParam& param = frame.param;
    return knowsPeople || (faces().size() > 1 ? param.bUsingFacialMask : param.bUsingBackgroundMask);
  }

  // What the part shows of a mask.
  Plane at(const Plane& mask) const { return mask.part(part); }
  Plane at(const OwnedBlock& mask) const { return at(plane(*mask)); }
  // The width or height of the largest face, in pixels of the masks.
  int largestFace() const {
    int largest = 0;
    for (const Face& face : faces())
      if (face.hasOutline()) largest = std::max(largest, largerSide(boxOf(face.outline())));
    return static_cast<int>(int64_t{largest} * width / image().i32Width);
  }
  // Leaves only what lies around a mask, as far as the filters look; all of it around an empty one.
  void narrow(const OwnedBlock& mask) {
    constexpr int kFarthest = 10;  // a face's size is so many times the largest radius of a filter
    constexpr int kGroup = 8;      // columns that a box filter divides alike
    const int margin = largestFace() / kFarthest + 3 * kGroup;
    const VRECT box = boundsOf(plane(*mask));
    if (box.left == box.right) return;
    part = {std::max(box.left - margin, 0) / kGroup * kGroup, std::max(box.top - margin, 0),
            std::min(box.right + margin, width), std::min(box.bottom + margin, height)};
  }

  Status create(OwnedBlock& mask) const { return mask.create(pool(), width, height); }
  Status copy(const OwnedBlock& from, OwnedBlock& mask) const {
    const Status status = create(mask);
    if (status.ok()) copyPlane<uint8_t>(plane(*from), plane(*mask));
    return status;
  }
  // Keeps of the mask what the template has on the faces, or all of it where the template is full outside.
  Status limit(const FaceTemplate& face, const OwnedBlock& mask) const {
    return unlessForMemory(
        face.layOver(pool(), faces(), image().i32Width, image().i32Height, Fuse::kMin, plane(*mask), kClearFace));
  }
  // The template alone; kInvalid without a clear face.
  Status draw(const FaceTemplate& face, OwnedBlock& mask) const {
    KELO_RETURN_IF_ERROR(create(mask));
    fillPlane(plane(*mask), 0);
    return face.layOver(pool(), faces(), image().i32Width, image().i32Height, Fuse::kMax, plane(*mask), kClearFace);
  }
  Status drawOn(const OwnedBlock& shown, const FaceTemplate& face, OwnedBlock& mask) const {
    KELO_RETURN_IF_ERROR(unlessForMemory(draw(face, mask)));
    intersect(plane(*mask), plane(*shown));
    return {};
  }
  Status withoutGlasses(const OwnedBlock& mask) const {
    return cutOutGlasses(pool(), faces(), image().i32Width, image().i32Height, plane(*mask));
  }
  // As much as each place gets of the strongest face's soften.
  void share(const OwnedBlock& mask) const {
    if (!shares->pu8Data) return;
    const Plane weights = plane(*mask), parts = plane(*shares);
    for (int y = 0; y < weights.height; ++y)
      for (int x = 0; x < weights.width; ++x)
        weights.row(y)[x] = static_cast<uint8_t>(weights.row(y)[x] * parts.row(y)[x] / 255);
  }
  void removeHair(const OwnedBlock& mask) const {
    for (const SmoothParts& around : textures) fadeInTexture(around, image(), plane(*mask));
  }
  Status smooth(const Plane& mask, int radius) const {
    return smoothBox(pool(), {}, mask, mask, radius, Quotient::kRounded);
  }
  Status smooth(const OwnedBlock& mask, int radius) const { return smooth(at(mask), radius); }
};

// Fills the scene's masks, with which the others begin.
Status findSkin(MaskScene& scene);

}  // namespace kelo
