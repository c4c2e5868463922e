/*
 * Finds the skin of one face in a part of a frame, on a preview of at most 120 rows. Freckles are
 * first covered by their brightest neighbours, so that they pass the check of skin tones. The mask
 * then starts full, or from `people`, and is narrowed twice: by the tones found with the help of
 * the face, and by a template of the head. Each step can only be relied on if the preview was
 * prepared before it.
 */
#include "engines/face_beauty/despot/own_skin.h"

#include "engines/face_beauty/soften/masks/skin_tone.h"
#include "engines/face_beauty/soften/masks/templates.h"
#include "imagelib/masks/dilate.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

// Each pixel takes the colour of its brightest neighbour, which is the skin between freckles.
Status takeBrightest(void* pool, const FramePreview& preview) {
  const Plane luma = preview.luma();
  // All three planes are copied first, because a pixel that was already replaced would otherwise
  // pass its brightness on across the picture.
  std::array<OwnedBlock, 3> copies;
  const std::array planes = {luma, preview.u(), preview.v()};
  for (size_t i = 0; i < planes.size(); ++i) {
    KELO_RETURN_IF_ERROR(copies[i].create(pool, luma.width, luma.height));
    copyPlane<const uint8_t>(planes[i], plane(*copies[i]));
  }
  const ConstPlane before = plane(*copies[0]);
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) {
      // One index serves all three copies, which works because they are created with the same
      // size. Equal neighbours don't replace the pixel's own position.
      ptrdiff_t brightest = y * before.pitch + x;
      for (int v = std::max(y - 1, 0); v <= std::min(y + 1, luma.height - 1); ++v)
        for (int u = std::max(x - 1, 0); u <= std::min(x + 1, luma.width - 1); ++u)
          if (before.row(v)[u] > before.data[brightest]) brightest = v * before.pitch + u;
      for (size_t i = 0; i < planes.size(); ++i) planes[i].row(y)[x] = copies[i]->pu8Data[brightest];
    }
  return {};
}

}  // namespace

Status findOwnSkin(void* pool, Threads threads, const VImage& part, const VRECT& place, const Face& face,
                   ConstPlane people, OwnedBlock& skin) {
  constexpr int kRows = 120;  // a pixel is as large as a freckle
  // A small part isn't enlarged, and a very narrow one keeps a column: 300 x 480 becomes 75 x 120.
  // The height must not be 0.
  const int height = std::min(part.i32Height, kRows), width = std::max(part.i32Width * height / part.i32Height, 1);
  FramePreview preview;
  OwnedBlock head;
  Status status = preview.create(pool, threads, part, width, height);
  if (status.ok()) status = takeBrightest(pool, preview);
  if (status.ok()) status = skin.create(pool, width, height);
  if (status.ok()) status = head.create(pool, width, height);
  KELO_RETURN_IF_ERROR(status);

  const Plane mask = plane(*skin);
  fillPlane(mask, 255);
  if (people.data) KELO_RETURN_IF_ERROR(resizeBlock(pool, people, mask, kResizeNearest));
  Face moved = face;
  // The face is given in the frame's coordinates, but the masks cover just the part.
  for (OutlinePoint& point : moved.points) point = {point.x - place.left, point.y - place.top};
  const Faces faces = {&moved, 1};
  KELO_RETURN_IF_ERROR(keepSkinTones(pool, preview, faces, part.i32Width, part.i32Height, mask));
  fillPlane(plane(*head), 0);
  status = headTemplate().layOver(pool, faces, part.i32Width, part.i32Height, Fuse::kMax, plane(*head), kClearFace);
  // Other failures don't end the search: the mask is then cut to whatever the head holds, which
  // starts out empty.
  if (status == Cause::kNoMemory) return status;
  intersect(mask, plane(*head));
  return {};
}

}  // namespace kelo
