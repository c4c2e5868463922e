#include "engines/skin_color/hsv/run.h"

#include <algorithm>
#include <vector>

#include "engines/skin_color/hsv/contrast.h"
#include "engines/skin_color/hsv/tuning.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

// Photos are corrected at a quarter of their size, and only the change is enlarged: their detail stays.
constexpr int kPhotoFactor = 4;

Status reduce(const VImage& frame, int factor, OwnedImage& yuv) {
  const int width = std::max(frame.i32Width / factor & ~1, 2), height = std::max(frame.i32Height / factor & ~1, 2);
  OwnedImage small;
  VImage nv21 = frame;
  if (factor > 1) {
    Status status = small.create(nullptr, width, height, kPixelNV21);
    if (status.ok()) status = resizeImage(frame, *small, kResizeBilinear);
    KELO_RETURN_IF_ERROR(status);
    nv21 = *small;
  }
  const Status status = yuv.create(nullptr, width, height, kPixelYUV444);
  return status.ok() ? convertImage(nv21, *yuv) : status;
}

void tune(const HsvSkin& skin, const SkinColorParam& wanted, bool isPreview, const VImage& yuv) {
  KELO_TIME_STAGE(imageLog, "OSCH_RunSkinColor-->VTuneHSVImg");
  constexpr int kRows = 16;  // at a time, so that they stay in the cache
  const int width = yuv.i32Width, height = yuv.i32Height;
  const HsvTuning tuning(skin, wanted);
  const Contrast contrast = {wanted.iBackgroundContrastLevel, wanted.iSkinContrastLevel, skin.shadow, skin.highlight};
  std::vector<float> memory(size_t{3} * kRows * width);
  for (int top = 0; top < height; top += kRows) {
    const int rows = std::min(kRows, height - top);
    const auto floats = [&](int i) {
      return PlaneOf<float>{&memory[size_t{1} * i * kRows * width], width, rows, width};
    };
    const auto bytes = [&](int i) { return plane(yuv, i).rows(top, top + rows); };
    const HsvPlanes hsv = {floats(0), floats(1), floats(2)};
    const YuvPlanes band = {bytes(0), bytes(1), bytes(2)};
    const FramePart part = {.top = top, .width = width, .frameWidth = width, .frameHeight = height};
    yuvToHsv(band, hsv);
    if (!isPreview) {
      MaskRows weights(*skin.mask, part);
      for (int y = 0; y < rows; ++y) adjustContrast(contrast, weights.row(y), width, hsv.v.row(y));
    }
    tunePart(tuning, part, band.y, skin.mask.get(), hsv);
    hsvToYuv(hsv, band);
  }
}

// A plane of a reduced image, enlarged row by row.
class EnlargedRows {
 public:
  EnlargedRows(ConstPlane small, int width, int height)
      : rows_(small, {.width = width, .frameWidth = width, .frameHeight = height}), black_(width) {}
  const uint8_t* row(int y) {
    const uint8_t* row = rows_.row(y);
    return row ? row : black_.data();
  }

 private:
  MaskRows rows_;
  std::vector<uint8_t> black_;
};

// What has changed in one channel of a reduced image.
class Change {
 public:
  // The frame's plane may hold several channels, whose samples take turns.
  Change(ConstPlane before, ConstPlane after, ConstPlane frame, int channels)
      : channels_(channels),
        before_(before, frame.width / channels, frame.height),
        after_(after, frame.width / channels, frame.height) {}

  void addTo(Plane frame) {
    const int step = channels_, width = frame.width / step;
    for (int y = 0; y < frame.height; ++y) {
      const uint8_t *before = before_.row(y), *after = after_.row(y);
      uint8_t* row = frame.row(y);
      for (int x = 0; x < width; ++x) row[x * step] = saturateU8(row[x * step] + after[x] - before[x]);
    }
  }

 private:
  const int channels_;
  EnlargedRows before_, after_;
};

}  // namespace

Status correctFrame(const HsvSkin& skin, const SkinColorParam& wanted, const VImage& frame, bool isPreview) {
  OwnedImage before, after;
  Status status = reduce(frame, isPreview ? 1 : kPhotoFactor, before);
  if (status.ok()) status = after.create(nullptr, before->i32Width, before->i32Height, kPixelYUV444);
  KELO_RETURN_IF_ERROR(status);
  copyPlanes(*before, *after);
  tune(skin, wanted, isPreview, *after);
  KELO_TIME_STAGE(imageLog, "_Pyramid_HSV-->VImgRebuild");
  Plane vu = plane(frame, 1);
  // All of them are made before any pixel changes: nothing is left half done when memory runs out.
  Change luma(plane(*before), plane(*after), plane(frame), 1);
  Change v(plane(*before, 2), plane(*after, 2), vu, 2), u(plane(*before, 1), plane(*after, 1), vu, 2);
  luma.addTo(plane(frame));
  v.addTo(vu);
  ++vu.data;
  u.addTo(vu);
  return {};
}

}  // namespace kelo
