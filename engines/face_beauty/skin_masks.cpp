/*
 * Turns a mask of people into a skin mask that is 255 on the skin, and on request keeps the
 * numbered original beside it. take() comes first, since widen() and matte() work on the block it
 * makes. Once a step fails no mask remains, so the accessors then return null.
 */
#include "engines/face_beauty/skin_masks.h"

#include <utility>

#include "imagelib/outline/guided_matting.h"

namespace kelo {
namespace {

// `flip` is 255 to invert the mask, else 0.
void copyFlipped(ConstPlane mask, uint8_t flip, Plane copy) {
  for (int y = 0; y < mask.height; ++y) {
    const uint8_t* __restrict in = mask.row(y);
    uint8_t* __restrict out = copy.row(y);
    // XOR with 255 is 255 - value, so 30 becomes 225; XOR with 0 copies.
    for (int x = 0; x < mask.width; ++x) out[x] = in[x] ^ flip;
  }
}

void binarise(ConstPlane labels, Plane mask) {
  for (int y = 0; y < labels.height; ++y) {
    const uint8_t* in = labels.row(y);
    uint8_t* out = mask.row(y);
    for (int x = 0; x < labels.width; ++x) out[x] = in[x] ? 255 : 0;
  }
}

}  // namespace

Status SkinMasks::take(void* pool, const Mask& people, bool numbered) {
  clear();
  Status status = segment_.create(pool, people.samples.width, people.samples.height);
  KELO_RETURN_IF_ERROR(status);
  copyFlipped(people.samples, people.subject == 0 ? 255 : 0, plane(*segment_));
  if (!numbered) return {};
  // The numbered copy moves to instances_, and segment_ gets the empty block that clear() left
  // there, to be created anew.
  std::swap(segment_, instances_);
  status = segment_.create(pool, people.samples.width, people.samples.height);
  if (status.ok())
    binarise(plane(*instances_), plane(*segment_));
  else
    clear();
  return status;
}

Status SkinMasks::widen(void* pool, const FrameMargins& margins, int imageWidth, int imageHeight) {
  Status status = margins.widen(pool, imageWidth, imageHeight, segment_);
  // Both blocks need the same margins, or they would no longer line up.
  if (status.ok() && instances_->pu8Data) status = margins.widen(pool, imageWidth, imageHeight, instances_);
  if (!status.ok()) clear();
  return status;
}

Status SkinMasks::matte(void* pool, const VImage& image, Faces faces) {
  constexpr int kSide = 512;
  Status status = matted_.create(pool, kSide, kSide);
  if (status.ok()) status = matteByGuide(pool, image, faces, *segment_, *matted_);
  if (!status.ok()) clear();
  return status;
}

}  // namespace kelo
