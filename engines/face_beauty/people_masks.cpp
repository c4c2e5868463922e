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

}  // namespace

Status PeopleMasks::take(void* pool, const Mask& people, bool numbered, const FrameMargins& margins) {
  clear();
  OwnedBlock mask, binary;
  KELO_RETURN_IF_ERROR(mask.create(pool, people.samples.width, people.samples.height));
  readMask(people, margins.frameWidth(), margins.frameHeight(), 255, plane(*mask));
  KELO_RETURN_IF_ERROR(margins.widen(pool, mask));
  if (numbered) {
    KELO_RETURN_IF_ERROR(binary.create(pool, mask->i32Width, mask->i32Height));
    binarise(plane(*mask), plane(*binary));
    std::swap(instances_, mask);
  }
  std::swap(mask_, numbered ? binary : mask);
  return {};
}

Status PeopleMasks::matte(void* pool, const VImage& image, Faces faces) {
  constexpr int kSide = 512;
  KELO_RETURN_IF_ERROR(matted_.create(pool, kSide, kSide));
  return matteByGuide(pool, image, faces, *mask_, *matted_);
}

}  // namespace kelo
