/*
 * Merges a template into a region of an NV21 frame, directly or on a reduced copy. mergeTemplate
 * cuts frame and template to their overlap; _MergeImgTempl_ROI takes a region that is already cut,
 * strip by strip. Both go to mergeRegion, which merges on the destination's own pixels for factor
 * 1 and otherwise on a small copy, whose edit rebuild carries to the full size. mergeOnto chooses
 * the blend by mode and divides the rows among threads. The tints also need the mean colour under
 * the template, where 0 stands for none.
 */
#include "imagelib/blend/template_merge.h"

#include <algorithm>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/blend/blend_modes.h"
#include "imagelib/blend/rebuild.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr char kName[] = "_MergeImgTempl_ROI";

// Signed ints, as darkeningTint can take a channel below 0 before it is saturated.
struct Rgb {
  int r, g, b;
};

// The darkening tint keeps the strongest channel's share of the skin colour and takes the others down with it.
uint32_t darkeningTint(Rgb color) {
  const int lowest = std::min({color.r, color.g, color.b}), highest = std::max({color.r, color.g, color.b});
  // The level is the lowest channel plus a quarter of the spread, kept within 130 to 155. For
  // (200, 150, 120) it is 120 + 20 = 140 and the drop 60.
  const int level = std::clamp(lowest + (highest - lowest) / 4, 130, 155), drop = highest - level;
  // With red strongest, red stays and the others fall: (200, 150, 120) becomes (200, 90, 60). With
  // blue or green strongest, that channel is set to the level, the other of the two falls and red
  // stays. If two channels tie for the highest, no case applies and the colour is unchanged.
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
  // Packed with blue in the lowest byte, the reverse of the mean colour that mergeSkinTint
  // unpacks.
  return saturateU8(color.b) | saturateU8(color.g) << 8 | saturateU8(color.r) << 16;
}

// Mixes the colour, scaled until its strongest channel is full, with white. The strongest channel
// must be above 0, since it is the divisor.
uint32_t lightTint(const Rgb& color) {
  const int highest = std::max({color.r, color.g, color.b});
  // The share of white climbs from 0.6 at 170 to 0.7 at 190 without a jump: 180 gives 0.65.
  const float white = highest <= 170 ? 0.6f : highest <= 190 ? 0.6f + 0.005f * static_cast<float>(highest - 170) : 0.7f;
  // The strongest channel comes out as 255. At a white share of 0.65, one half as strong gives 255
  // * 0.65 + 255 * 0.35 * 0.5, about 210.
  const auto channel = [&](int value) {
    const float share = static_cast<float>(value) / static_cast<float>(highest);
    return static_cast<uint32_t>(saturate<uint8_t>(255 * white + 255 * (1 - white) * share + 0.5f));
  };
  return channel(color.b) | channel(color.g) << 8 | channel(color.r) << 16;
}

void mergeSkinTint(const VImage& image, const TemplateSampler& templ, uint32_t meanColor, int64_t level,
                   bool darkening) {
  // _GetMeanBGR returns 0 if it found no colour to measure. The picture then stays as it is, and
  // lightTint is spared a division by 0.
  if (meanColor == 0) return;
  // Red is in the lowest byte here, as _GetMeanBGR packs it.
  const Rgb mean = {static_cast<int>(meanColor & 255), static_cast<int>(meanColor >> 8 & 255),
                    static_cast<int>(meanColor >> 16 & 255)};
  mergeTint(image, templ, darkening ? darkeningTint(mean) : lightTint(mean), level, darkening);
}

bool isTint(uint32_t mode) { return mode == kMergeDarkeningTint || mode == kMergeLightTint; }

// A view on the same pixels: what is merged into it lands in the image.
VImage rowsOf(const VImage& image, int top, int bottom) {
  return imagePart(image, 0, top, image.i32Width, bottom - top);
}

Status mergeOnto(Threads threads, const VImage& image, const TemplateSampler& templ, const TemplateMerge& merge,
                 uint32_t meanColor) {
  // Level 0 is valid and changes nothing. mergeReduced still rebuilds afterwards, so the
  // destination gets its pixels.
  if (merge.level == 0) return {};
  float brightest = 0;  // of what kMergeAlphaInHsv leaves alone
  if (merge.mode == kMergeAlphaInHsv) {
    constexpr int64_t kNothingCovered = 1;  // a code of this mode alone
    // Measured over the whole image before the rows are divided, so that the threads work with one
    // limit and their borders don't show.
    const std::optional<float> mean = meanBrightness(image, templ);
    if (!mean) return imageLog.failure("_MergeImg_AlphaWithHSV", Status::ofLibrary(kNothingCovered));
    brightest = 0.9f * *mean;
  }
  // Rows are handed out in pairs, because two rows of NV21 share one row of chroma, which two
  // threads mustn't both write. The sampler moves on with the first row, so the template stays in
  // place.
  parallelRows(threads, image.i32Height, 2, [&](int first, int end) {
    const VImage rows = rowsOf(image, first, end);
    if (isTint(merge.mode))
      mergeSkinTint(rows, templ.from(first), meanColor, merge.level, merge.mode == kMergeDarkeningTint);
    else if (merge.mode == kMergeAlphaInHsv)
      pullBrightness(rows, templ.from(first), brightest, merge.level);
    else
      mergeBlocks(merge.mode, rows, templ.from(first), merge.level);
  });
  return {};
}

Status check(const VImage* source, const VImage* templ, const VImage* destination, const TemplateMerge& merge) {
  // Pointers come first, as the later checks read the records behind them.
  for (const VImage* image : {templ, source, destination})
    if (!image || !image->ppu8Plane[0]) return Cause::kMissing;
  for (const VImage* image : {templ, source})
    if (image->i32Width < 1 || image->i32Height < 1) return Cause::kInvalid;
  if (destination->i32Width != source->i32Width || destination->i32Height != source->i32Height) return Cause::kInvalid;
  if (source->u32PixelArrayFormat != kPixelNV21 || destination->u32PixelArrayFormat != kPixelNV21)
    return Cause::kUnsupported;
  // A gray template has no colours of its own, so it will do for the tints alone, which bring
  // theirs.
  const bool isMask = templ->u32PixelArrayFormat == kPixelGray && isTint(merge.mode);
  if (templ->u32PixelArrayFormat != kPixelBGRA && !isMask) return Cause::kUnsupported;
  for (const VImage* image : {templ, source, destination})
    if (!hasPixels(*image)) return Cause::kMissing;
  // A factor up to the width leaves at least one column, and it then fits the int that
  // mergeReduced turns it into.
  const bool leavesPixels = merge.factor >= 1 && merge.factor <= source->i32Width;
  return merge.level < 0 || merge.scale < 1 || !leavesPixels ? Cause::kInvalid : Cause::kNone;
}

// Merges on a copy reduced by `factor` and carries the edit back. The copy reaches two rows beyond the strip, so that
// strips meet without a seam.
Status mergeReduced(void* pool, Threads threads, const VImage& source, const VImage& templ, const TemplateMerge& merge,
                    const VImage& destination, const VRECT& strip, uint32_t meanColor) {
  const int factor = static_cast<int>(merge.factor);
  // Rounded down to even sizes for the chroma: 100 columns at factor 4 give 25 and then 24.
  const int lowWidth = source.i32Width / factor / 2 * 2, lowHeight = source.i32Height / factor / 2 * 2;
  // In a region of 64 rows at factor 4, the strip from 16 to 32 is reduced rows 4 to 8, and the
  // copy takes rows 2 to 10. The clamps stop it at the region's edges.
  const int top = std::max(strip.top / factor - 2, 0), bottom = std::min(lowHeight, strip.bottom / factor / 2 * 2 + 2);

  OwnedImage before, after;
  Status status = before.create(pool, lowWidth, bottom - top, kPixelNV21);
  if (status.ok()) status = after.create(pool, lowWidth, bottom - top, kPixelNV21);
  KELO_RETURN_IF_ERROR(status);
  const VImage reduced = rowsOf(source, top * factor, std::min(bottom * factor, source.i32Height));
  status = resizeImage(reduced, *before, kResizeBilinear);
  KELO_RETURN_IF_ERROR(status);
  // `before` has to stay unedited: rebuild subtracts it from `after` to get the edit.
  copyPlanes(*before, *after);

  // The sampler spans the reduced size of the whole region and starts at the copy's first row, so
  // a strip meets the same template pixels as the region would. A failure is kept until the
  // rebuild is done.
  const Status merged = mergeOnto(threads, *after, TemplateSampler(templ, lowWidth, lowHeight, top), merge, meanColor);
  // Also without a merge, the destination gets its pixels.
  status = rebuild(pool, threads, rowsOf(source, strip.top, strip.bottom), *before, *after, strip.top / factor - top,
                   kResizeBilinear, rowsOf(destination, strip.top, strip.bottom));
  // The merge's failure takes precedence over the outcome of the rebuild.
  return merged.ok() ? status : merged;
}

// The rows of a region and a template that cover each other.
Status mergeRegion(void* pool, Threads threads, const VImage& source, const VImage& templ, const TemplateMerge& merge,
                   const VImage& destination, const VRECT& rows, uint32_t meanColor) {
  const int width = source.i32Width, height = source.i32Height;
  // The template covers the region exactly, whatever it has left over.
  const VImage cover =
      imagePart(templ, 0, 0, std::min(templ.i32Width, std::max(static_cast<int>(width / merge.scale), 1)),
                std::min(templ.i32Height, std::max(static_cast<int>(height / merge.scale), 1)));
  // Nothing is copied from the source here, so the destination must already hold the picture.
  if (merge.factor == 1)
    return mergeOnto(threads, rowsOf(destination, rows.top, rows.bottom),
                     TemplateSampler(cover, width, height, rows.top), merge, meanColor);

  // A template finer than the working copy is reduced with it.
  const bool isFiner = merge.scale < merge.factor;
  // Lives until the end of the function, since mergeReduced samples from it. At scale 2 and factor
  // 4, a template pixel is half a working pixel wide, so the template is reduced first.
  OwnedImage fitted;
  Status status;
  if (isFiner) {
    // The same rounding as in mergeReduced, so the fitted template has one pixel for each of the
    // whole region's working copy.
    status =
        fitted.create(pool, width / merge.factor / 2 * 2, height / merge.factor / 2 * 2, templ.u32PixelArrayFormat);
    if (status.ok())
      status = resizePixels(plane(cover), plane(*fitted), pixelFormat(templ.u32PixelArrayFormat).pixelBits / 8);
  }
  if (status.ok())
    status = mergeReduced(pool, threads, source, isFiner ? *fitted : cover, merge, destination, rows, meanColor);
  return status.ok() ? status : imageLog.failure(kName, status);
}

// A region of the frame with the part of the template that covers it.
struct Overlap {
  // In frame pixels.
  VRECT frame;
  // In template pixels, counted from the template's own corner.
  VRECT templ;
};

// The frame's edges are whole template pixels and multiples of `alignment`.
Overlap overlapOf(const VImage& frame, const VImage& templ, Pixel position, int64_t scale, int64_t alignment) {
  // 64 bits, so that adding the template's size and multiplying by the scale don't overflow an
  // int.
  const int64_t px = position.x, py = position.y;
  // Left and top edges are rounded up, right and bottom ones down, so the region stays within what
  // the template covers. At scale 2 and alignment 8, template edges 2 and 37 become 8 and 72 in
  // the frame.
  const auto up = [&](int64_t edge) {
    return static_cast<int32_t>((edge * scale + alignment - 1) / alignment * alignment);
  };
  const auto down = [&](int64_t edge) { return static_cast<int32_t>(edge * scale / alignment * alignment); };
  // The frame's size in whole template pixels; a remainder at the right or bottom stays uncovered.
  const int64_t width = frame.i32Width / scale, height = frame.i32Height / scale;
  const VRECT region = {up(std::clamp<int64_t>(px, 0, width)), up(std::clamp<int64_t>(py, 0, height)),
                        down(std::clamp<int64_t>(px + templ.i32Width, 0, width)),
                        down(std::clamp<int64_t>(py + templ.i32Height, 0, height))};
  // Goes back from the rounded frame edges: 8 and 72 at scale 2 and position 2 are template
  // columns 2 and 34. With a position of -5, frame edge 0 is template column 5.
  const auto inTemplate = [&](int32_t edge, int64_t offset) { return static_cast<int32_t>(edge / scale - offset); };
  return {region,
          {inTemplate(region.left, px), inTemplate(region.top, py), inTemplate(region.right, px),
           inTemplate(region.bottom, py)}};
}

}  // namespace

Status mergeTemplate(void* pool, Threads threads, const VImage& source, const VImage& templ, Pixel position,
                     const TemplateMerge& merge, const VImage& destination) {
  KELO_RETURN_IF_ERROR(check(&source, &templ, &destination, merge));
  // Edges at multiples of twice the factor make the reduced sizes even without a remainder. At
  // factor 4 the region's width is a multiple of 8, and rebuild can take its fourfold way.
  const Overlap overlap = overlapOf(source, templ, position, merge.scale, 2 * merge.factor);
  // A template that misses the frame, or whose overlap vanishes in the rounding, is an error and
  // not an empty success.
  for (const VRECT& area : {overlap.frame, overlap.templ})
    if (widthOf(area) < 1 || heightOf(area) < 1) return Cause::kInvalid;
  const VImage from = VImgCrop(&source, &overlap.frame), cover = VImgCrop(&templ, &overlap.templ);
  // The region goes in as one strip. The mean colour is an argument and so is measured before the
  // merge begins, which matters when source and destination are the same.
  return mergeRegion(pool, threads, from, cover, merge, VImgCrop(&destination, &overlap.frame),
                     {0, 0, from.i32Width, from.i32Height},
                     isTint(merge.mode) ? _GetMeanBGR(nullptr, &from, &cover) : 0);
}

}  // namespace kelo

using namespace kelo;

int64_t VMergeImgTempl(void* pool, void* taskPool, const VImage* source, const VImage* templ, const int32_t* position,
                       int64_t scale, int64_t level, uint32_t mode, VImage* destination, int64_t factor) {
  if (source->u32PixelArrayFormat != destination->u32PixelArrayFormat) return kFormatMismatch;
  if (source->i32Width != destination->i32Width || source->i32Height != destination->i32Height) return kInvalidValue;
  // Returns before the scale and factor are looked at, and leaves the destination untouched.
  if (level < 1) return kOk;
  if (scale < 1 || factor < 1) return kNullArgument;
  return resultOf(mergeTemplate(pool, Threads::ofTaskPool(taskPool), *source, *templ,
                                position ? Pixel{position[0], position[1]} : Pixel(), {mode, level, scale, factor},
                                *destination));
}

int64_t _MergeImgTempl_ROI(void* pool, void*, const VImage* source, const VImage* templ, int64_t scale, int64_t level,
                           uint32_t mode, VImage* destination, int64_t factor, const VRECT* strip, uint32_t meanColor,
                           VSTRIPSYNC* sync) {
  // Made before the checks, so that its destructor also sets the word of a valid strip when one of
  // them fails.
  const StripWord word(sync);
  const TemplateMerge merge = {mode, level, scale, factor};
  if (const Status status = check(source, templ, destination, merge); !status.ok()) return resultOf(status);
  const int width = source->i32Width, height = source->i32Height;
  const VRECT rows = strip ? *strip : VRECT{0, 0, width, height};
  // A strip spans the full width and has at least one row.
  const bool inside =
      rows.left == 0 && rows.right == width && rows.top >= 0 && rows.top < rows.bottom && rows.bottom <= height;
  // The top must be even in the reduced copy as well, so at factor 4 it is a multiple of 8. The
  // bottom need only be even.
  const bool hasWholeBlocks = width % 2 == 0 && rows.top % (2 * factor) == 0 && rows.bottom % 2 == 0;
  // With factor 1 a strip index out of range is no error; its word is just not set.
  if (!inside || !hasWholeBlocks || (factor > 1 && !word.isValid())) return imageLog.failure(kName, kInvalidValue);
  // The mean colour comes from the caller, so strips can share one; measured strip by strip it
  // would differ between them.
  return resultOf(mergeRegion(pool, {}, *source, *templ, merge, *destination, rows, meanColor));
}

// Averages the region's colour, weighted by the template's opacity, and packs red into the lowest
// byte and blue into the third. Unusable input gives 0, as does a region without a countable
// pixel.
uint32_t _GetMeanBGR(void*, const VImage* region, const VImage* templ) {
  constexpr int kDarkest = 80;  // shadows say nothing about the skin
  if (!region || !templ || !hasPixels(*region) || !hasPixels(*templ)) return 0;
  // An odd last row or column has no chroma.
  const int width = region->i32Width / 2 * 2, height = region->i32Height / 2 * 2;
  if (width < 1 || height < 1) return 0;
  if (!Chroma::isIn(region->u32PixelArrayFormat)) return 0;
  if (templ->u32PixelArrayFormat != kPixelBGRA && templ->u32PixelArrayFormat != kPixelGray) return 0;

  // Stretches the template over the region, so the two needn't have one size.
  const TemplateSampler sampler(*templ, width, height);
  const Chroma chroma(*region);
  // Thins out large regions: 800 x 600 is 12 times 40,000 pixels, the root is 3.46, so 3 are
  // skipped and every fourth row and column is read. Below 40,000 pixels none is skipped. The
  // double keeps the product from overflowing.
  const int skipped = static_cast<int>(std::sqrt(static_cast<double>(width) * height / 40000));
  int64_t weight = 0, ySum = 0, uSum = 0, vSum = 0;
  for (int y = 0; y < height - skipped; y += skipped + 1) {
    const uint8_t *row = sampler.row(y), *luma = plane(*region).row(y);
    for (int x = 0; x < width - skipped; x += skipped + 1) {
      const int share = sampler.at(row, x)[sampler.alphaByte()];
      if (share == 0 || luma[x] < kDarkest) continue;
      // Lumas of 100 and 200 with shares of 255 and 51 average (25,500 + 10,200) / 306, about 117.
      weight += share;
      ySum += luma[x] * share;
      uSum += chroma.u(x, y) * share;
      vSum += chroma.v(x, y) * share;
    }
  }
  // Nothing was opaque and bright enough; this also keeps the mean from dividing by 0.
  if (weight == 0) return 0;
  const auto mean = [&](int64_t sum) { return static_cast<float>(sum) / static_cast<float>(weight); };
  // Luma is lowered to 90 percent and chroma kept, which gives a somewhat darker colour than the
  // measured one.
  const Bgr color = toBgr({0.9f * mean(ySum), mean(uSum), mean(vSum)});
  return toByte(color.r) | toByte(color.g) << 8 | toByte(color.b) << 16;
}
