#include "fenx/bokeh/people_masks.h"

#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/saturate.h"
#include "imagelib/resize/cv_resize.h"

namespace kelo {
namespace {

using Resize = decltype(ozkResizeNearestRange);

Status bringToDepthSize(BokehContext& context, const VImage& mask, Resize* resize, FenxImage& resized,
                        VImageF& result) {
  result = VImage2VImageF(mask);
  const int32_t width = context.depthWidth, height = context.depthHeight;
  if (!mask.ppu8Plane[0] || width < 1 || height < 1 || (mask.i32Width == width && mask.i32Height == height)) return {};
  KELO_RETURN_IF_ERROR(resized.create(&context.allocator, width, height, mask.u32PixelArrayFormat));
  VImage target = VImageF2VImage(*resized);
  KELO_RETURN_IF_ERROR(parallelRows(context.fenx.threads, height, 4,
                                    [&](int first, int end) { return resize(&mask, &target, first, end, nullptr); }));
  result = *resized;
  return {};
}

VImageF imageOf(const Mask& mask) {
  VImageF image = {};
  if (!mask) return image;
  image.format = kPixelGray;
  image.width = mask.samples.width;
  image.height = mask.samples.height;
  image.data[0] = const_cast<uint8_t*>(mask.samples.data);  // the record serves outputs as well
  image.stride[0] = static_cast<uint32_t>(mask.samples.pitch);
  return image;
}

}  // namespace

void takeFaces(BokehContext& context) {
  context.faceRects.count = context.faceRolls.count = 0;
  if (!context.fenx.vision) return;
  for (const Face& face : context.fenx.vision->faces) {
    context.faceRects.add(face.box);
    context.faceRolls.add(saturate<int32_t>(face.pose[0]));
  }
}

Status takePeople(BokehContext& context) {
  takeFaces(context);
  if (!context.fenx.vision) return {};
  const Vision& vision = *context.fenx.vision;

  PeopleMasks& people = context.people;
  const Mask& matte = vision.mask(kSegMatting);
  people.matte = imageOf(matte);
  people.matteBox = matte.area;
  const struct {
    SegmentationType type;
    Resize* resize;
    VImageF& result;
  } masks[] = {{kSegBody, ozkResizeNearestRange, people.body},
               {kSegHair, ozkResizeNearestRange, people.hair},
               {kSegBodyGray, ozkResizeBilinearRange, people.bodyGray}};
  for (int i = 0; i < 3; ++i) {
    const Status status = bringToDepthSize(context, vision.rawMasks[masks[i].type], masks[i].resize,
                                           context.resizedMasks[i], masks[i].result);
    if (status.ok()) continue;
    FENX_LOG(Error, "resize failed for mask %d! ret = %d", masks[i].type, fenxResultOf(status));
    return status;
  }
  return {};
}

}  // namespace kelo
