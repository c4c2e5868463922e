// Smoothing, edge-preserving filters, pyramids and sharpening of planes and blocks.
#ifndef KELO_FILTERS_H
#define KELO_FILTERS_H

#include "kelo/image.h"

// Box means over the (2 * radius + 1) square around each pixel, clipped at the borders. Source and destination may be
// one block, but for VBlkSmoothProcess. Those with a mode, 0 or 1 without effect, refuse windows that don't fit in.
KELO_API int64_t VBlkSmooth(void* pool, const VBLK* source, VBLK* destination, int64_t radius, uint64_t mode);
KELO_API int64_t VBlkSmooth_opt(void* pool, const VBLK* source, VBLK* destination, int64_t radius, uint64_t mode);
KELO_API int64_t VBlkSmoothProcess(void* pool, const VBLK* source, VBLK* destination, int64_t radius, uint64_t mode);
KELO_API int64_t VBlkSmooth_neon(void* pool, const VBLK* source, VBLK* destination, int64_t radius);
// Only where the mask is set. The mask covers a whole frame at its own scale; `position` says at which of the frame's
// rows the block starts.
KELO_API int64_t VBlkSmooth_neon_ext(void* pool, const VBLK* source, const VBLK* mask, const VRECT* position,
                                     VBLK* destination, int64_t radius);
KELO_API int64_t VImgSmooth(void* pool, const VImage* source, VImage* destination, int64_t radius);  // BGR and RGB
// The kernel runs along the rows, then along the columns; its values needn't add up to 1.
KELO_API int64_t VBlkFilter(void* pool, const VBLK* source, VBLK* destination, const float* kernel, int64_t taps);

// Guided filters of 8-bit planes: smooth what is flat in the guide and keep its edges. They work at 1 / factor of the
// size; eps is the variance, of samples in 0 to 1, below which a window counts as flat. Mode 2 is self-guided, 1 keeps
// its coefficients in floats, any other in 16 bits. They return the codes of keloResizeBilinear.
KELO_API int32_t VGuidedfilter(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius,
                               int32_t factor, float eps);
KELO_API int32_t vozkGuidedfilter(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius,
                                  int32_t factor, int32_t mode, float eps);
// For mattes. Mode 0 keeps its coefficients in 16 bits, any other in floats.
KELO_API int32_t guideFilter_neon(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius,
                                  int32_t factor, int32_t mode, float eps);

// The self-guided filter of a float block, which may be filtered in place. With a mask and its region, the result is
// blended in by the mask's values.
KELO_API int64_t VGuidedfilter_F32Blk(void* pool, const VVAR* guide, const VVAR* input, const VBLK* mask,
                                      const VRECT* region, VVAR* output, int32_t radius, int32_t factor, float eps);
KELO_API int64_t vozkGuidedfilter_F32Blk(void* pool, const VVAR* guide, const VVAR* input, const VBLK* mask,
                                         const VRECT* region, VVAR* output, int32_t radius, int32_t factor, float eps);

// Float blocks: bilinear resize, and box means of rows [firstRow, endRow). Pitches count elements.
KELO_API int64_t _Resize_Bilinear_F32_neon(void* pool, const VVAR* source, VVAR* destination);
KELO_API int64_t _BoxBlurGrayRowsf32(void* pool, const VVAR* source, VVAR* destination, int32_t radius,
                                     int32_t firstRow, int32_t endRow);
KELO_API int64_t Beaty_Box_Blur_f32_Stripe(void* pool, const float* source, int32_t width, int32_t height,
                                           int32_t sourcePitch, float* destination, int32_t destinationPitch,
                                           int32_t firstRow, int32_t endRow, int32_t radius);
KELO_API int32_t Beaty_Box_Blur_f32(void* pool, const float* source, int32_t width, int32_t height, int32_t sourcePitch,
                                    float* destination, int32_t destinationPitch, int32_t radius, int32_t firstRow,
                                    int32_t endRow);
KELO_API int32_t Beaty_Image_BoxBlur_Stripe_neon_f32(const float* source, int32_t width, int32_t height,
                                                     int32_t sourcePitch, float* destination, int32_t destinationPitch,
                                                     int32_t firstRow, int32_t endRow, int32_t radius, float* unused);
KELO_API int64_t _vSmoothf32Radius1(void* pool, const VVAR* source, VVAR* destination);

// 0 for fewer than two values.
KELO_API uint8_t VFindMidVal_U8(const uint8_t* values, int64_t count);
// The median colour of an NV21 image where the mask is at least 128, as Y << 16 | U << 8 | V; -100 where it never is.
KELO_API int64_t VFindMidColorWithMask(const VImage* image, const VBLK* mask, uint32_t* colour);

// Halving and doubling. Destination columns [x0, x1) of rows [y0, y1) are written; pitches count elements.
KELO_API int64_t VReduceBlock_U8(void* pool, const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                 int64_t sourceHeight, int64_t x0, int64_t x1, int64_t y0, int64_t y1,
                                 uint8_t* destination, int64_t destinationPitch);
KELO_API int64_t VReduceBlock_i16(void* pool, const int16_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                  int64_t sourceHeight, int64_t x0, int64_t x1, int64_t y0, int64_t y1,
                                  int16_t* destination, int64_t destinationPitch);
KELO_API int64_t VReduceBlock_i32(void* pool, const int32_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                  int64_t sourceHeight, int64_t x0, int64_t x1, int64_t y0, int64_t y1,
                                  int32_t* destination, int64_t destinationPitch);
KELO_API int64_t VReduceBlock_f32(void* pool, const float* source, int64_t sourcePitch, int64_t sourceWidth,
                                  int64_t sourceHeight, int64_t x0, int64_t x1, int64_t y0, int64_t y1,
                                  float* destination, int64_t destinationPitch);
KELO_API int64_t VExpandBlock_U8(void* pool, uint8_t* destination, int64_t destinationPitch, int64_t x0, int64_t x1,
                                 int64_t y0, int64_t y1, const uint8_t* source, int64_t sourcePitch,
                                 int64_t sourceWidth, int64_t sourceHeight);
KELO_API int64_t VExpandBlock_i16(void* pool, int16_t* destination, int64_t destinationPitch, int64_t x0, int64_t x1,
                                  int64_t y0, int64_t y1, const int16_t* source, int64_t sourcePitch,
                                  int64_t sourceWidth, int64_t sourceHeight);
KELO_API int64_t VExpandBlock_i32(void* pool, int32_t* destination, int64_t destinationPitch, int64_t x0, int64_t x1,
                                  int64_t y0, int64_t y1, const int32_t* source, int64_t sourcePitch,
                                  int64_t sourceWidth, int64_t sourceHeight);
KELO_API int64_t VExpandBlock_f32(void* pool, float* destination, int64_t destinationPitch, int64_t x0, int64_t x1,
                                  int64_t y0, int64_t y1, const float* source, int64_t sourcePitch, int64_t sourceWidth,
                                  int64_t sourceHeight);

// One level of a Laplacian pyramid. Detail is a plane of signed bytes: a level minus the expanded coarser level.
// Analysis may replace the source by its detail, synthesis the detail by the level that it came from.
KELO_API int64_t VAnalysisBlock_U8(void* pool, const uint8_t* source, uint8_t* detail, int64_t pitch, int64_t x0,
                                   int64_t x1, int64_t y0, int64_t y1, const uint8_t* coarse, int64_t coarsePitch,
                                   int64_t coarseWidth, int64_t coarseHeight);
KELO_API int64_t VSynthesisBlock_U8(void* pool, uint8_t* destination, int64_t destinationPitch, const uint8_t* detail,
                                    int64_t detailPitch, int64_t x0, int64_t x1, int64_t y0, int64_t y1,
                                    const uint8_t* coarse, int64_t coarsePitch, int64_t coarseWidth,
                                    int64_t coarseHeight);

// The same on gray images, with the reduction. The reduced image holds half the source's size, rounded up.
KELO_API void VPyAnalysisBlk_U8(const VImage* source, VImage* detail, VImage* reduced);
KELO_API int32_t VPySynthesisBlk_U8(const VImage* detail, VRECT unused, const VImage* reduced, VImage* output);
// Where *pyramid is null, the array of `count` levels and the plane of each come from malloc, for the caller to free.
KELO_API int32_t VBuildGaussPyramid_U8(const VImage* source, VImage** pyramid, int32_t count);

// Pyramids with a gain on their detail, in 256ths. They round an expansion in two steps, and only
// SkinSoften_ozkSynthesisBlock_Neon puts them together again exactly.
KELO_API int64_t VPyrLaplacian_process(const VImage* source, VImage* detail, VImage* coarser, int64_t gain);
KELO_API int64_t VPyrLaplacian(const VImage* source, int64_t unused, int64_t unusedToo, VImage** levels, int32_t count,
                               int64_t gain);
KELO_API int64_t VPyr_toplineProcess_neon(const uint8_t* source, int64_t gain, uint8_t* coarser, uint8_t* detail,
                                          int64_t sourcePitch, int64_t width, int64_t unused, int64_t unusedToo,
                                          int64_t coarserWidth);
KELO_API int64_t VPyr_bottomlineProcess_neon(const uint8_t* source, int64_t gain, uint8_t* coarser, uint8_t* detail,
                                             int64_t sourcePitch, int64_t width, int64_t unused, int64_t unusedToo,
                                             int64_t coarserWidth);
KELO_API int64_t SkinSoften_ozkPyrLaplacian_Neon(const VBLK* source, VBLK* levels, int32_t count, int64_t gain);
// `size` is the detail's width | height << 32.
KELO_API int64_t SkinSoften_ozkSynthesisBlock_Neon(const VBLK* detail, int64_t unused, int64_t size,
                                                   const VBLK* coarser, VBLK* output);

// Strengthens the detail inside `block`, less where the mask is set. `region` is the block's place in the mask's frame;
// neighbours above and below have rows of their own sharpened along.
KELO_API int64_t VGlobalSharpenBlock(void* pool, const uint8_t* source, uint8_t* destination, int64_t pitch,
                                     const VRECT* block, const VBLK* mask, const VRECT* region, const VRECT* neighbours,
                                     int64_t strength);
KELO_API int64_t VGlobalSharpenBlock_EXT(void* pool, const uint8_t* source, uint8_t* destination, int64_t pitch,
                                         const VRECT* block, const VBLK* mask, const VRECT* region,
                                         const VRECT* neighbours, uint32_t overlap, int64_t strength);

// Non-local means inside `region`, in place: each block of 4 x 4 or 8 x 8 pixels becomes the mean of the blocks around
// it that look alike. SNL searches a few of them, NL all within `radius`. Margins are rows filtered above and below;
// `keep` is the percentage of the unfiltered pixel that stays where the mask is 255.
KELO_API int32_t VFilter_NL_U8_Ext(void* pool, VBLK* image, const VRECT* region, const VRECT* margins,
                                   const VRECT* placement, const VBLK* mask, int32_t blockSize, int32_t radius,
                                   int32_t distanceScale, int32_t keep);
KELO_API int32_t VFilter_SNL_U8_Ext(void* pool, VBLK* image, const VRECT* region, const VRECT* margins,
                                    const VRECT* placement, const VBLK* mask, int32_t blockSize, int32_t radius,
                                    int32_t distanceScale, int32_t keep);

#endif
