#include "imagelib/base/result.h"
#include "imagelib/blend/blend_modes.h"
#include "kelo/blend.h"

using namespace kelo;

namespace {

using Merge = void(const VImage&, const TemplateSampler&, int64_t level);

int64_t merge(Merge* mode, uint32_t format, const VImage* image, const VImage* templ, int64_t level) {
  if (!image || !templ || !image->ppu8Plane[0] || !templ->ppu8Plane[0]) return kNullArgument;
  if (image->u32PixelArrayFormat != format || templ->u32PixelArrayFormat != kPixelBGRA) return kFormatMismatch;
  if (image->i32Width < 1 || image->i32Height < 1 || level < 1) return kOk;
  mode(*image, TemplateSampler(*templ, image->i32Width, image->i32Height), level);
  return kOk;
}

}  // namespace

int64_t MergeImg_Multiply_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeMultiply, kPixelNV21, image, templ, level);
}
int64_t MergeImg_Multiply_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeMultiply, kPixelNV12, image, templ, level);
}
int64_t MergeImg_Multiply_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeMultiply, kPixelYV12, image, templ, level);
}
int64_t MergeImg_Alpha_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeAlpha, kPixelNV21, image, templ, level);
}
int64_t MergeImg_Alpha_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeAlpha, kPixelNV12, image, templ, level);
}
int64_t MergeImg_Alpha_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeAlpha, kPixelYV12, image, templ, level);
}
int64_t MergeImg_SoftLight_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeSoftLight, kPixelNV21, image, templ, level);
}
int64_t MergeImg_SoftLight_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeSoftLight, kPixelNV12, image, templ, level);
}
int64_t MergeImg_SoftLight_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeSoftLight, kPixelYV12, image, templ, level);
}
int64_t MergeImg_Overlay_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeOverlay, kPixelNV21, image, templ, level);
}
int64_t MergeImg_Overlay_NV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeOverlay, kPixelNV12, image, templ, level);
}
int64_t MergeImg_Overlay_YV12_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeOverlay, kPixelYV12, image, templ, level);
}
int64_t MergeImg_Darken_NV21_NEON(void*, VImage* image, const VImage* templ, int64_t level) {
  return merge(mergeDarken, kPixelNV21, image, templ, level);
}

int64_t MergeImg_AlphaWithRGB_NEON(void*, VImage* image, const VImage* templ, uint32_t color, int64_t level,
                                   uint64_t darkening) {
  if (!image || !templ || !image->ppu8Plane[0] || !templ->ppu8Plane[0]) return kNullArgument;
  const uint32_t format = templ->u32PixelArrayFormat;
  if (image->u32PixelArrayFormat != kPixelNV21 || (format != kPixelBGRA && format != kPixelGray))
    return kFormatMismatch;
  if (image->i32Width < 1 || image->i32Height < 1 || level < 1) return kOk;
  mergeTint(*image, TemplateSampler(*templ, image->i32Width, image->i32Height), color, level, darkening != 0);
  return kOk;
}
