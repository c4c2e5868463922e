#include "engines/face_beauty/soften/soften_image.h"

#include <algorithm>
#include <vector>

#include "engines/face_beauty/soften/band.h"
#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/opencl/soften_part.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/masks/mask_bounds.h"
#include "kelo/color.h"

namespace kelo {
namespace {

// The rectangle outside of which nothing changes, in pixels of the frame.
VRECT changingPart(const SoftenFrame& frame, const SoftenColors& colors) {
  const int width = frame.image().i32Width, height = frame.image().i32Height;
  const auto& sharpens = frame.param.sharpenLevel;
  if (colors.flare().strength > 0 || std::ranges::any_of(sharpens, [](int level) { return level > 0; }))
    return {0, 0, width, height};
  const SkinMaskSet& masks = frame.masks;
  VRECT part = {width, height, 0, 0};
  for (const OwnedBlock* mask : {&masks.skin, &masks.coarseSkin, &masks.color, &colors.bodyMask()}) {
    const VRECT box = boundsOf(plane(**mask), width, height);
    if (box.left == box.right) continue;
    part = boxAround(part, box);
  }
  return part;
}

// On the main processor, in bands side by side. The part's top edge is one of the coarsest level too.
Status softenBands(const SoftenFrame& frame, const VImage& image, const SoftenColors& colors, const VRECT& part) {
  constexpr int kRowsOfGranule = 8;  // of the coarsest level, at multiples of which bands are cut
  const int granule = kRowsOfGranule << (frame.param.customPyramid - 1);
  const int granules = (heightOf(part) + granule - 1) / granule;
  const int count = std::clamp(frame.beauty.threads.count(), 1, granules);
  const auto edge = [&](int band) { return std::min(part.top + granules * band / count * granule, part.bottom); };

  std::vector<SoftenBand> bands(count);
  const Status status = parallelFor(frame.beauty.threads, count, [&](int i) {
    return bands[i].soften(frame, image, colors, {part.left, edge(i), part.right, edge(i + 1)});
  });
  KELO_RETURN_IF_ERROR(status);
  parallelFor(frame.beauty.threads, count, [&](int i) { bands[i].write(image); });
  return {};
}

// Red, green and blue one by one, each in its own light. Colours don't come into it.
Status softenChannels(SoftenFrame& frame, const VRECT& part) {
  const VImage& image = frame.image();
  OwnedImage before, after, roundTrip, softened;
  OwnedBlock channel;
  for (OwnedImage* copy : {&before, &after})
    KELO_RETURN_IF_ERROR(copy->create(frame.pool(), image.i32Width, image.i32Height, kPixelBGR));
  for (OwnedImage* copy : {&roundTrip, &softened})
    KELO_RETURN_IF_ERROR(copy->create(frame.pool(), image.i32Width, image.i32Height, kPixelNV21));
  KELO_RETURN_IF_ERROR(channel.create(frame.pool(), image.i32Width, image.i32Height));
  KELO_RETURN_IF_ERROR(convertImage(image, *before));
  copyPlanes(*before, *after);
  const VImage gray = VBlk2Img(channel.get());
  for (int i = 0; i < 3; ++i) {
    VImgGetChannel(after.get(), channel.get(), i);
    KELO_RETURN_IF_ERROR(measureLightCurves(gray, *frame.masks.spots, frame.curves));
    KELO_RETURN_IF_ERROR(softenBands(frame, gray, {}, part));
    VImgSetChannel(after.get(), channel.get(), i);
  }
  // Only the change goes into the frame, which the way there and back would blur.
  KELO_RETURN_IF_ERROR(convertImage(*before, *roundTrip));
  KELO_RETURN_IF_ERROR(convertImage(*after, *softened));
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < plane(image, i).height; ++y) {
      const uint8_t *from = plane(*roundTrip, i).row(y), *to = plane(*softened, i).row(y);
      uint8_t* row = plane(image, i).row(y);
      for (int x = 0; x < plane(image, i).width; ++x) row[x] = saturateU8(row[x] + to[x] - from[x]);
    }
  return {};
}

}  // namespace

Status softenImage(SoftenFrame& frame, const SoftenColors& colors) {
  VRECT part = changingPart(frame, colors);
  if (part.left >= part.right) return {};
  const int coarsePixel = 1 << (frame.param.customPyramid - 1);
  // The guided filter makes one column of up to 4 on each level, and any that were left over would change the light.
  const int column = 4 * coarsePixel;
  part.left -= part.left % column;
  part.top -= part.top % coarsePixel;
  part.right = (part.right + column - 1) / column * column;
  part.bottom += part.bottom % 2;
  if (frame.param.bEnableGpuPro) {
    beautyLog.progress("SkinSoften Enable GPU!\n");
    if (frame.param.ImgFormat == SoftenFormat::kNV21) {
      const auto soften = [&] { return softenPart(SkinSoftenCL::shared(), frame, colors, part); };
      if (guarded(soften).ok()) return {};
      beautyLog.progress("SkinSoften Fallback CPU!\n");  // whatever is missing there, the photo is softened
    }
  }
  if (frame.param.ImgFormat == SoftenFormat::kRGB) return softenChannels(frame, part);
  KELO_TIME_STAGE(beautyLog, "yuvSoften_MThread");
  return softenBands(frame, frame.image(), colors, part);
}

}  // namespace kelo
