/*
 * Merges a template into an image in place. The entry points that take just a level bind a mode
 * and a pixel layout and share one helper, which checks the arguments, fits the template to the
 * image's size with a sampler and leaves the pixels to mergeBlocks; the tint in a given colour has
 * checks of its own and goes to mergeTint. The results are status codes, and no pixel is touched
 * before the last check has passed.
 */
#include "imagelib/base/result.h"
#include "imagelib/blend/blend_modes.h"
#include "kelo/blend.h"

using namespace kelo;

namespace {

// The order of the checks decides which result wins when several apply: an empty image or a level
// below 1 returns before the formats are compared, so a BGR template gives kOk at level 0 and
// kFormatMismatch at level 1.
int64_t merge(uint32_t mode, uint32_t format, const VImage* image, const VImage* templ, int64_t level) {
  if (!image || !templ || !image->ppu8Plane[0] || !templ->ppu8Plane[0]) return kNullArgument;
  // An empty image leaves nothing to merge, which counts as success except for overlays.
  if (image->i32Width < 1 || image->i32Height < 1) return mode == kMergeOverlay ? kInvalidValue : kOk;
  if (level < 1) return kOk;
  if (image->u32PixelArrayFormat != format || templ->u32PixelArrayFormat != kPixelBGRA) return kFormatMismatch;
  if (!hasPixels(*image) || !hasPixels(*templ)) return kInvalidValue;
  mergeBlocks(mode, *image, TemplateSampler(*templ, image->i32Width, image->i32Height), level);
  return kOk;
}

}  // namespace

int64_t MergeImg_Multiply_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeMultiply, kPixelNV21, image, templ, level);
}
int64_t MergeImg_Multiply_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeMultiply, kPixelNV12, image, templ, level);
}
int64_t MergeImg_Multiply_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeMultiply, kPixelYV12, image, templ, level);
}
int64_t MergeImg_Alpha_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeAlpha, kPixelNV21, image, templ, level);
}
int64_t MergeImg_Alpha_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeAlpha, kPixelNV12, image, templ, level);
}
int64_t MergeImg_Alpha_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeAlpha, kPixelYV12, image, templ, level);
}
int64_t MergeImg_SoftLight_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeSoftLight, kPixelNV21, image, templ, level);
}
int64_t MergeImg_SoftLight_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeSoftLight, kPixelNV12, image, templ, level);
}
int64_t MergeImg_SoftLight_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeSoftLight, kPixelYV12, image, templ, level);
}
int64_t MergeImg_Overlay_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeOverlay, kPixelNV21, image, templ, level);
}
int64_t MergeImg_Overlay_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeOverlay, kPixelNV12, image, templ, level);
}
int64_t MergeImg_Overlay_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeOverlay, kPixelYV12, image, templ, level);
}
int64_t MergeImg_Darken_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(kMergeDarken, kPixelNV21, image, templ, level);
}

// The template lends its alpha alone, never its colour, which is why a gray one serves as well as
// BGRA. Any nonzero darkening picks the tint that leaves a channel alone where the tint would
// raise it.
int64_t MergeImg_AlphaWithRGB_NEON(void*, VImage* image, const VImage* templ, uint32_t color, int64_t level,
                                   uint64_t darkening) {
  if (!image || !templ || !image->ppu8Plane[0] || !templ->ppu8Plane[0]) return kNullArgument;
  if (image->i32Width < 1 || image->i32Height < 1 || level < 1) return kOk;
  const uint32_t format = templ->u32PixelArrayFormat;
  if (image->u32PixelArrayFormat != kPixelNV21 || (format != kPixelBGRA && format != kPixelGray))
    return kFormatMismatch;
  if (!hasPixels(*image) || !hasPixels(*templ)) return kInvalidValue;
  mergeTint(*image, TemplateSampler(*templ, image->i32Width, image->i32Height), color, level, darkening != 0);
  return kOk;
}
