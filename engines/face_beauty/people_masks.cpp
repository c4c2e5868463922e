/*
 * Reads the caller's masks, widens them by the frame's margins and keeps them until the next
 * take() or clear(). A numbered mask is stored twice, with its numbers in instances_ and as plain
 * 0 and 255 in mask_. matte() works on mask_, so take() has to succeed first.
 */
#include "engines/face_beauty/people_masks.h"

#include <utility>

#include "imagelib/masks/mask_reader.h"
#include "imagelib/outline/guided_matting.h"

namespace kelo {
namespace {

void binarise(ConstPlane labels, Plane mask) {
  for (int y = 0; y < labels.height; ++y) {
    const uint8_t* in = labels.row(y);
    uint8_t* out = mask.row(y);
    for (int x = 0; x < labels.width; ++x) out[x] = in[x] ? 255 : 0;
  }
}

// With the frame's margins, and 255 on what it names.
Status read(void* pool, const Mask& given, const FrameMargins& margins, OwnedBlock& mask) {
  KELO_RETURN_IF_ERROR(mask.create(pool, given.samples.width, given.samples.height));
  readMask(given, margins.frameWidth(), margins.frameHeight(), 255, plane(*mask));
  return margins.widen(pool, mask);
}

}  // namespace

Status PeopleMasks::take(void* pool, const Mask& people, const Mask& hair, bool numbered, const FrameMargins& margins) {
  clear();
  OwnedBlock mask, binary;
  KELO_RETURN_IF_ERROR(read(pool, people, margins, mask));
  if (hair) KELO_RETURN_IF_ERROR(read(pool, hair, margins, hair_));
  if (numbered) {
    KELO_RETURN_IF_ERROR(binary.create(pool, mask->i32Width, mask->i32Height));
    binarise(plane(*mask), plane(*binary));
    std::swap(instances_, mask);
  }
  // After the swap above, mask holds what instances_ had, which clear() had released, so a
  // numbered mask has to hand over binary here.
  std::swap(mask_, numbered ? binary : mask);
  return {};
}

Status PeopleMasks::matte(void* pool, const VImage& image, Faces faces) {
  constexpr int kSide = 512;
  KELO_RETURN_IF_ERROR(matted_.create(pool, kSide, kSide));
  return matteByGuide(pool, image, faces, *mask_, *matted_);
}

}  // namespace kelo
