// Makeup templates laid over a frame, blocks mixed through masks, and small edits carried to the full-size frame.
#ifndef KELO_BLEND_H
#define KELO_BLEND_H

#include "kelo/image.h"

enum VMergeMode {
  kMergeMultiply = 1,
  kMergeAlpha = 3,
  kMergeSoftLight = 4,
  kMergeAlphaInHsv = 5,  // pulls bright pixels towards the mean brightness under the template
  kMergeDarkeningTint = 6,
  kMergeLightTint = 7,
  kMergeDarken = 8,
  kMergeScreen = 9,
  kMergeOverlay = 10,
  kMergeColorBurn = 11,
  kMergeLinearBurn = 12,
  kMergeDarkerColor = 13,
  kMergeColor = 14,
  kMergeLighten = 15,
  kMergeFacialLight = 17,
  kMergeFacialDark = 18,
};

// The strips of one frame tell each other that they are through with reading it: one word a strip, 0 at the start.
typedef struct VSTRIPSYNC {
  int64_t* pi64Done;
  int64_t i64Index;
  int64_t i64Count;
} VSTRIPSYNC;
KELO_LAYOUT(sizeof(VSTRIPSYNC) == 24);

// Lays a BGRA template over an NV21 frame; for the tints, a gray one serves too. The template is `scale` times smaller
// than the frame, its top left corner at `position` (x, y) in template pixels, (0, 0) when null. The level is a
// percentage. The merge works on a copy reduced by `factor`, so that the frame keeps its detail; 1 works on the frame
// itself. The task pool may be null.
KELO_API int64_t VMergeImgTempl(void* pool, void* taskPool, const VImage* source, const VImage* templ,
                                const int32_t* position, int64_t scale, int64_t level, uint32_t mode,
                                VImage* destination, int64_t factor);
// The same for a region and a template that cover each other. The strip, if any, names the rows to be done; strips may
// run side by side, in place only with factor 1. The mean colour is that of _GetMeanBGR, which the tints need.
KELO_API int64_t _MergeImgTempl_ROI(void* pool, void* unused, const VImage* source, const VImage* templ, int64_t scale,
                                    int64_t level, uint32_t mode, VImage* destination, int64_t factor,
                                    const VRECT* strip, uint32_t meanColor, VSTRIPSYNC* sync);
// The mean colour under a template, red in the lowest byte; 0 when there is none.
KELO_API uint32_t _GetMeanBGR(void* unused, const VImage* region, const VImage* templ);

// One mode on a whole image of the format that the name tells, with a BGRA template of any size.
KELO_API int64_t MergeImg_Multiply_NV21_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Multiply_NV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Multiply_YV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Alpha_NV21_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Alpha_NV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Alpha_YV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_SoftLight_NV21_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_SoftLight_NV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_SoftLight_YV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Overlay_NV21_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Overlay_NV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Overlay_YV12_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
KELO_API int64_t MergeImg_Darken_NV21_NEON(void* pool, VImage* image, const VImage* templ, int64_t level);
// Lays one colour, blue in the lowest byte, through the template's alpha or gray value.
KELO_API int64_t MergeImg_AlphaWithRGB_NEON(void* pool, VImage* image, const VImage* templ, uint32_t color,
                                            int64_t level, uint64_t darkening);

// destination = base where the mask is 0, overlay where it is 255; without mask data the overlay. The mask covers the
// whole block, whatever its size; the rectangle says which part of the block is to be done.
KELO_API int64_t VMergeBlkByMask(const VBLK* base, const VBLK* overlay, VBLK* destination, const VBLK* mask);
KELO_API int64_t VMergeBlkByMaskEx(const VBLK* base, const VBLK* overlay, VBLK* destination, const VBLK* mask,
                                   const VRECT* rect);
// Checks its arguments and changes nothing.
KELO_API int64_t VMergeGrayMaskWithRGB(void* pool, const VImage* image, const VBLK* mask, const int32_t* position,
                                       void* unused, int64_t level, uint32_t type, const VImage* other);

// destination = source + enlarged(after) - enlarged(before): an edit made on a reduced NV21 image reaches the frame,
// which keeps its detail. Row `lowRow` of the reduced images is the source's first. The mode is VImgResize's.
KELO_API int64_t VImgRebuild(void* pool, const VImage* source, const VImage* before, const VImage* after,
                             int64_t lowRow, uint32_t mode, VImage* destination, VSTRIPSYNC* sync);
// The same for images reduced by four.
KELO_API int64_t VImageRebuild_Bilinear_NV21_NEON(const VImage* source, const VImage* before, const VImage* after,
                                                  VImage* destination, int64_t lowRow, VSTRIPSYNC* sync);

#endif
