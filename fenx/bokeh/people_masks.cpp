/*
 * Gathers what the vision stage knows of people into the context. takePeople and takeFaces store
 * the faces and plain image records that still point at the vision stage's pixels. Once the depth
 * map's size is known, fitMasks or fitBody swaps those records for resized ones, whose pixels live
 * in context.resizedMasks.
 */
#include "fenx/bokeh/people_masks.h"

#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

using Resize = decltype(&ImageOperations::resizeNearest);

struct BodyMask {
  SegmentationType type;
  const char* name;
  VImage PeopleMasks::*image;
  Resize resize;
};
// The order matters: an entry's index also selects its buffer in resizedMasks, and fitBody relies
// on the body being entry 0. Nearest keeps the sample values as they are, while bilinear mixes
// neighbours, which suits a mask of gray levels.
constexpr BodyMask kBodyMasks[] = {
    {kSegBody, "person", &PeopleMasks::body, &ImageOperations::resizeNearest},
    {kSegHair, "hair", &PeopleMasks::hair, &ImageOperations::resizeNearest},
    {kSegBodyGray, "grayBody", &PeopleMasks::bodyGray, &ImageOperations::resizeBilinear}};

Status resizeMask(const BokehContext& context, const FoundDepth& depth, const VImage& mask, Resize resize,
                  ImageBuffer& resized) {
  KELO_RETURN_IF_ERROR(resized.create(&context.allocator, depth.width, depth.height, mask.u32PixelArrayFormat));
  return (context.fenx.operations.*resize)(mask, *resized, context.fenx.threads);
}

Status fitMask(BokehContext& context, const FoundDepth& depth, int index, const VImage& mask) {
  const BodyMask& kind = kBodyMasks[index];
  VImage& image = context.people.*kind.image;
  // Set before any check, so that a mask without pixels, one that already fits, or one whose
  // resize fails is left in the context as it came.
  image = mask;
  const int32_t width = depth.width, height = depth.height;
  if (!image.ppu8Plane[0] || width < 1 || height < 1 || (image.i32Width == width && image.i32Height == height))
    return {};
  ImageBuffer& resized = context.resizedMasks[index];
  const Status status = resizeMask(context, depth, mask, kind.resize, resized);
  if (status.ok())
    image = *resized;
  else
    FENX_LOG(Error, "resize failed for %s! ret = %d", kind.name, fenxResultOf(status));
  return status;
}

VImage imageOf(const Mask& mask) {
  if (!mask) return {};
  VImage image = {kPixelGray, mask.samples.width, mask.samples.height};
  image.ppu8Plane[0] = const_cast<uint8_t*>(mask.samples.data);  // the record serves outputs as well
  image.pi32Pitch[0] = static_cast<int32_t>(mask.samples.pitch);
  return image;
}

}  // namespace

void takePeople(BokehContext& context) {
  const Vision* vision = context.fenx.vision;
  if (!vision) return;
  takeFaces(context, vision->wantedFaces());
  PeopleMasks& people = context.people;
  for (const BodyMask& mask : kBodyMasks) people.*mask.image = vision->masks[mask.type].pixels;
  // The matte and its box come from one record, so they belong together. fitMasks leaves both
  // alone.
  const Mask matte = vision->mask(kSegMatting);
  people.matte = imageOf(matte);
  people.matteBox = matte.area;
}

void takeFaces(BokehContext& context, Faces faces) {
  // Both lists restart together, so that a rectangle and a roll with the same index belong to the
  // same face.
  context.faceRects.count = context.faceRolls.count = 0;
  for (const Face& face : faces) {
    context.faceRects.add(face.box);
    context.faceRolls.add(saturate<int32_t>(face.pose[0]));
  }
}

Status fitMasks(BokehContext& context, const FoundDepth& depth) {
  if (!context.fenx.vision) return {};
  // Starts from the vision stage's own masks and not from context.people, so a second call doesn't
  // resize what was resized before. It also replaces a body mask that fitBody has put in.
  for (int i = 0; i < static_cast<int>(std::size(kBodyMasks)); ++i)
    KELO_RETURN_IF_ERROR(fitMask(context, depth, i, context.fenx.vision->masks[kBodyMasks[i].type].pixels));
  return {};
}

Status fitBody(BokehContext& context, const FoundDepth& depth, const VImage& mask) {
  return fitMask(context, depth, 0, mask);
}

}  // namespace kelo
