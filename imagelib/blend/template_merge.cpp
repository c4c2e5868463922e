#include <algorithm>
#include <cmath>
#include <memory>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/blend/blend_modes.h"
#include "kelo/blend.h"
#include "kelo/resize.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr char kName[] = "_MergeImgTempl_ROI";

struct Rgb {
  int r, g, b;
};

// The darkening tint keeps the strongest channel's share of the skin colour and takes the others down with it.
uint32_t darkeningTint(Rgb color) {
  const int lowest = std::min({color.r, color.g, color.b}), highest = std::max({color.r, color.g, color.b});
  const int level = std::clamp(lowest + (highest - lowest) / 4, 130, 155), drop = highest - level;
  if (color.r > color.g && color.r > color.b) {
    color.g -= drop;
    color.b -= drop;
  } else if (color.b > color.r && color.b > color.g) {
    color.g -= drop;
    color.b = level;
  } else if (color.g > color.r && color.g > color.b) {
    color.b -= drop;
    color.g = level;
  }
  return saturateU8(color.b) | saturateU8(color.g) << 8 | saturateU8(color.r) << 16;
}

uint32_t lightTint(const Rgb& color) {
  const int highest = std::max({color.r, color.g, color.b});
  const float white = highest <= 170 ? 0.6f : highest <= 190 ? 0.6f + 0.005f * static_cast<float>(highest - 170) : 0.7f;
  const auto channel = [&](int value) {
    const float share = static_cast<float>(value) / static_cast<float>(highest);
    return static_cast<uint32_t>(saturate<uint8_t>(255 * white + 255 * (1 - white) * share + 0.5f));
  };
  return channel(color.b) | channel(color.g) << 8 | channel(color.r) << 16;
}

int64_t mergeSkinTint(const VImage& image, const TemplateSampler& templ, uint32_t meanColor, int64_t level,
                      bool darkening) {
  if (meanColor == 0) return kOk;
  const Rgb mean = {static_cast<int>(meanColor & 255), static_cast<int>(meanColor >> 8 & 255),
                    static_cast<int>(meanColor >> 16 & 255)};
  mergeTint(image, templ, darkening ? darkeningTint(mean) : lightTint(mean), level, darkening);
  return kOk;
}

int64_t merge(const VImage& image, const TemplateSampler& templ, int64_t level, uint32_t mode, uint32_t meanColor) {
  switch (mode) {
    case kMergeMultiply:
      mergeMultiply(image, templ, level);
      return kOk;
    case kMergeAlpha:
      mergeAlpha(image, templ, level);
      return kOk;
    case kMergeSoftLight:
      mergeSoftLight(image, templ, level);
      return kOk;
    case kMergeOverlay:
      mergeOverlay(image, templ, level);
      return kOk;
    case kMergeDarken:
      mergeDarken(image, templ, level);
      return kOk;
    case kMergeFacialLight:
      mergeFacialLight(image, templ, level);
      return kOk;
    case kMergeFacialDark:
      mergeFacialDark(image, templ, level);
      return kOk;
    case kMergeAlphaInHsv:
      return mergeInHsv(image, templ, level);
    case kMergeDarkeningTint:
    case kMergeLightTint:
      return mergeSkinTint(image, templ, meanColor, level, mode == kMergeDarkeningTint);
    default:
      mergeByPixel(image, templ, level, mode);
      return kOk;
  }
}

int64_t check(const VImage* source, const VImage* templ, const VImage* destination, int64_t scale, int64_t level,
              int64_t factor) {
  for (const VImage* image : {templ, source, destination})
    if (!image || !image->ppu8Plane[0]) return kNullArgument;
  for (const VImage* image : {templ, source})
    if (image->i32Width < 1 || image->i32Height < 1) return kInvalidValue;
  if (destination->i32Width != source->i32Width || destination->i32Height != source->i32Height) return kInvalidValue;
  if (source->u32PixelArrayFormat != kPixelNV21 || destination->u32PixelArrayFormat != kPixelNV21)
    return kFormatMismatch;
  if (templ->u32PixelArrayFormat != kPixelBGRA) return kFormatMismatch;
  return level < 0 || scale < 1 || factor < 1 ? int64_t{kInvalidValue} : int64_t{kOk};
}

VImage rowsOf(const VImage& image, int top, int bottom) {
  return imagePart(image, 0, top, image.i32Width, bottom - top);
}

// Merges on a copy reduced by `factor` and carries the edit back. The copy reaches two rows beyond the strip, so that
// strips meet without a seam.
int64_t mergeReduced(void* pool, const VImage& source, const VImage& templ, int64_t level, uint32_t mode,
                     const VImage& destination, int factor, const VRECT& strip, uint32_t meanColor, VSTRIPSYNC* sync) {
  const int lowWidth = source.i32Width / factor / 2 * 2, lowHeight = source.i32Height / factor / 2 * 2;
  const int top = std::max(strip.top / factor - 2, 0), bottom = std::min(lowHeight, strip.bottom / factor / 2 * 2 + 2);

  OwnedImage before, after;
  int64_t result = before.create(pool, int64_t{lowWidth}, int64_t{bottom - top}, int64_t{kPixelNV21});
  if (result != kOk) return result;
  const VImage reduced = rowsOf(source, top * factor, std::min(bottom * factor, source.i32Height));
  result = VImgResize(pool, &reduced, before.get(), kResizeBilinear);
  if (result == kOk) result = after.create(pool, int64_t{lowWidth}, int64_t{bottom - top}, int64_t{kPixelNV21});
  if (result == kOk) result = VImgCpy(before.get(), after.get());
  if (result != kOk) return result;

  const int64_t merged = merge(*after, TemplateSampler(templ, lowWidth, lowHeight, top), level, mode, meanColor);
  if (merged != kOk) return merged;
  const VImage from = rowsOf(source, strip.top, strip.bottom);
  VImage to = rowsOf(destination, strip.top, strip.bottom);
  return VImgRebuild(pool, &from, before.get(), after.get(), strip.top / factor - top, kResizeBilinear, &to, sync);
}

// A region of the frame with the part of the template that covers it.
struct Overlap {
  VRECT frame;
  VRECT templ;
};

// The frame's edges are whole template pixels and multiples of `alignment`.
Overlap overlapOf(const VImage& frame, const VImage& templ, const int32_t* position, int64_t scale, int64_t alignment) {
  const int64_t px = position ? position[0] : 0, py = position ? position[1] : 0;
  const auto up = [&](int64_t edge) {
    return static_cast<int32_t>((edge * scale + alignment - 1) / alignment * alignment);
  };
  const auto down = [&](int64_t edge) { return static_cast<int32_t>(edge * scale / alignment * alignment); };
  const VRECT region = {up(std::max<int64_t>(px, 0)), up(std::max<int64_t>(py, 0)),
                        down(std::min<int64_t>(px + templ.i32Width, frame.i32Width / scale)),
                        down(std::min<int64_t>(py + templ.i32Height, frame.i32Height / scale))};
  const auto inTemplate = [&](int32_t edge, int64_t offset) { return static_cast<int32_t>(edge / scale - offset); };
  return {region,
          {inTemplate(region.left, px), inTemplate(region.top, py), inTemplate(region.right, px),
           inTemplate(region.bottom, py)}};
}

constexpr int kStrips = 4;

struct StripTask {
  const VImage *source, *templ;
  VImage* destination;
  int64_t scale, level;
  uint32_t mode, meanColor;
  VRECT strip;
  int64_t result;

  static int64_t run(void* argument, void*) {
    auto* task = static_cast<StripTask*>(argument);
    task->result = _MergeImgTempl_ROI(nullptr, nullptr, task->source, task->templ, task->scale, task->level, task->mode,
                                      task->destination, 1, &task->strip, task->meanColor, nullptr);
    return task->result;
  }
};

int64_t mergeInStrips(void* taskPool, const StripTask& whole) {
  const int width = whole.source->i32Width, height = whole.source->i32Height;
  const int rows = ((height + kStrips - 1) / kStrips + 1) / 2 * 2;
  StripTask tasks[kStrips];
  int ids[kStrips];
  int count = 0;
  for (int top = 0; top < height; top += rows, ++count) {
    tasks[count] = whole;
    tasks[count].strip = {0, top, width, std::min(top + rows, height)};
    ids[count] = ozkJoinTask(taskPool, StripTask::run, &tasks[count]);
  }
  int64_t result = kOk;
  for (int i = 0; i < count; ++i) {
    ozkSynchronizeTask(taskPool, ids[i]);
    if (result == kOk) result = tasks[i].result;
  }
  return result;
}

// These look at the whole region, or are so light that strips gain nothing.
bool mergesWhole(uint32_t mode) {
  return mode == kMergeAlphaInHsv || mode == kMergeFacialLight || mode == kMergeFacialDark;
}

}  // namespace

int64_t _MergeImgTempl_ROI(void* pool, void*, const VImage* source, const VImage* templ, int64_t scale, int64_t level,
                           uint32_t mode, VImage* destination, int64_t factor, const VRECT* strip, uint32_t meanColor,
                           VSTRIPSYNC* sync) {
  int64_t result = check(source, templ, destination, scale, level, factor);
  if (result != kOk) return result;
  const int width = source->i32Width, height = source->i32Height;
  const VRECT rows = strip ? *strip : VRECT{0, 0, width, height};
  const bool inside =
      rows.left == 0 && rows.right == width && rows.top >= 0 && rows.top < rows.bottom && rows.bottom <= height;
  if (!inside || (strip && (rows.top % (2 * factor) || rows.bottom % 2))) return imageLog.failure(kName, kInvalidValue);

  // The template covers the region exactly, whatever it has left over.
  const VImage cover = imagePart(*templ, 0, 0, std::min(templ->i32Width, std::max(static_cast<int>(width / scale), 1)),
                                 std::min(templ->i32Height, std::max(static_cast<int>(height / scale), 1)));
  if (factor == 1) {
    const VImage working = rowsOf(*destination, rows.top, rows.bottom);
    return merge(working, TemplateSampler(cover, width, height, rows.top), level, mode, meanColor);
  }

  // A template finer than the working copy is reduced with it.
  OwnedImage fitted;
  if (scale < factor) {
    result = fitted.create(pool, width / factor / 2 * 2, height / factor / 2 * 2, int64_t{kPixelBGRA});
    if (result == kOk) result = VImgResize(pool, &cover, fitted.get(), kResizeBilinear);
  }
  if (result == kOk)
    result = mergeReduced(pool, *source, scale < factor ? *fitted : cover, level, mode, *destination,
                          static_cast<int>(factor), rows, meanColor, sync);
  return result == kOk ? result : imageLog.failure(kName, result);
}

int64_t VMergeImgTempl(void* pool, void* taskPool, const VImage* source, const VImage* templ, const int32_t* position,
                       int64_t scale, int64_t level, uint32_t mode, VImage* destination, int64_t factor) {
  if (source->u32PixelArrayFormat != destination->u32PixelArrayFormat) return kFormatMismatch;
  if (source->i32Width != destination->i32Width || source->i32Height != destination->i32Height) return kInvalidValue;
  if (level < 1) return kOk;
  if (scale < 1 || factor < 1) return kNullArgument;

  const Overlap overlap = overlapOf(*source, *templ, position, scale, 2 * factor);
  if (overlap.frame.left >= overlap.frame.right || overlap.frame.top >= overlap.frame.bottom) return kInvalidValue;
  const VImage from = VImgCrop(source, &overlap.frame), cover = VImgCrop(templ, &overlap.templ);
  VImage to = VImgCrop(destination, &overlap.frame);
  const bool tints = mode == kMergeDarkeningTint || mode == kMergeLightTint;
  const uint32_t meanColor = tints ? _GetMeanBGR(nullptr, &from, &cover) : 0;

  // A reduced copy reads rows of the neighbouring strips, which an in-place merge may already have written.
  if (!taskPool || factor > 1 || mergesWhole(mode))
    return _MergeImgTempl_ROI(pool, nullptr, &from, &cover, scale, level, mode, &to, factor, nullptr, meanColor,
                              nullptr);
  return mergeInStrips(taskPool, {&from, &cover, &to, scale, level, mode, meanColor, {}, kOk});
}

uint32_t _GetMeanBGR(void*, const VImage* region, const VImage* templ) {
  constexpr int kDarkest = 80;  // shadows say nothing about the skin
  if (!region || !templ || !region->ppu8Plane[0] || !templ->ppu8Plane[0]) return 0;
  const int width = region->i32Width, height = region->i32Height;
  if (width < 1 || height < 1 || templ->i32Width < 1 || templ->i32Height < 1) return 0;
  if (templ->u32PixelArrayFormat != kPixelBGRA && templ->u32PixelArrayFormat != kPixelGray) return 0;

  const TemplateSampler sampler(*templ, width, height);
  const Chroma chroma(*region);
  const int skipped = static_cast<int>(std::sqrt(static_cast<double>(width) * height / 40000));
  int64_t weight = 0, ySum = 0, uSum = 0, vSum = 0;
  for (int y = 0; y < height - skipped; y += skipped + 1) {
    const uint8_t *row = sampler.row(y), *luma = plane(*region).row(y);
    for (int x = 0; x < width - skipped; x += skipped + 1) {
      const int share = sampler.at(row, x)[sampler.alphaByte()];
      if (share == 0 || luma[x] < kDarkest) continue;
      weight += share;
      ySum += luma[x] * share;
      uSum += chroma.u(x, y) * share;
      vSum += chroma.v(x, y) * share;
    }
  }
  if (weight == 0) return 0;
  const auto mean = [&](int64_t sum) { return static_cast<float>(sum) / static_cast<float>(weight); };
  const Bgr color = toBgr({0.9f * mean(ySum), mean(uSum), mean(vSum)});
  return toByte(color.r) | toByte(color.g) << 8 | toByte(color.b) << 16;
}
