#include "engines/skin_color/hsv/run.h"

#include <algorithm>
#include <vector>

#include "engines/skin_color/hsv/contrast.h"
#include "engines/skin_color/hsv/tuning.h"
#include "imagelib/base/saturate.h"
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
    VYuv2HsvImg_neon(band, hsv);
    if (!isPreview) {
      MaskRows weights(*skin.mask, part);
      for (int y = 0; y < rows; ++y) VAdjustContrast_YUV(contrast, weights.row(y), width, hsv.v.row(y));
    }
    VTuneHSVImg(tuning, part, band.y, skin.mask.get(), hsv);
    VHsv2YuvImg_neon(hsv, band);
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

// Adds what has changed to the samples of one channel, which lie `step` bytes apart.
void addChange(ConstPlane before, ConstPlane after, Plane frame, int step) {
  const int width = frame.width / step;
  EnlargedRows old(before, width, frame.height), now(after, width, frame.height);
  for (int y = 0; y < frame.height; ++y) {
    const uint8_t *oldRow = old.row(y), *newRow = now.row(y);
    uint8_t* row = frame.row(y);
    for (int x = 0; x < width; ++x) row[x * step] = saturateU8(row[x * step] + newRow[x] - oldRow[x]);
  }
}

}  // namespace

Status correctFrame(const HsvSkin& skin, const SkinColorParam& wanted, const VImage& frame, bool isPreview) {
  OwnedImage before, after;
  Status status = reduce(frame, isPreview ? 1 : kPhotoFactor, before);
  if (status.ok()) status = after.create(nullptr, before->i32Width, before->i32Height, kPixelYUV444);
  KELO_RETURN_IF_ERROR(status);
  copyPlanes(*before, *after);
  tune(skin, wanted, isPreview, *after);
  const Plane u = plane(*before, 1), v = plane(*before, 2);
  Plane vu = plane(frame, 1);
  addChange(plane(*before), plane(*after), plane(frame), 1);
  addChange(v, plane(*after, 2), vu, 2);
  ++vu.data;
  addChange(u, plane(*after, 1), vu, 2);
  return {};
}

}  // namespace kelo
