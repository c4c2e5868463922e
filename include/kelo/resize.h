// Resizing of images, blocks and masks. The target's record says how large the result is to be.
#ifndef KELO_RESIZE_H
#define KELO_RESIZE_H

#include "kelo/image.h"

enum VResizeMode { kResizeNearest = 0, kResizeBilinear = 1, kResizeAreaMean = 2, kResizeMean3x3 = 3 };

// Images of one format: nearest serves BGR, RGB, NV21, YUV 4:4:4 and YV12, bilinear BGR, RGB, BGRA and NV21.
KELO_API int64_t VImgResize(void* pool, const VImage* source, VImage* target, uint32_t mode);
// Any interleaved 8-bit layout; the top left pixels of both images lie on each other.
KELO_API int64_t VImgResize_Bilinear_NEON(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                          int64_t sourceHeight, uint8_t* target, int64_t targetPitch,
                                          int64_t targetWidth, int64_t targetHeight, int64_t channels);
// Fills one rectangle, whose edges should be even, of an NV21 or NV12 target. The scales are source pixels a target
// pixel.
KELO_API int64_t VImgResize_Bilinear_ROI(void* pool, const VImage* source, const VRECT* rect, VImage* target,
                                         float scaleX, float scaleY);
KELO_API int64_t VImgResize_Bilinear_ROI_opt(void* pool, const VImage* source, const VRECT* rect, VImage* target,
                                             float scaleX, float scaleY);

// Nearest resize of NV21 images.
KELO_API int64_t VImgResize_opt(void* pool, const VImage* source, VImage* target);
KELO_API int64_t VImgResize_Nearest_NV21_neon(const VImage* source, VImage* target);
KELO_API int64_t VImgResizeNearestNV21_Upscale4(const VImage* source, VImage* target);
KELO_API int64_t VImgResizeNearestNV21_NormOpt(const VImage* source, VImage* target);
// target[i] = source[indices[i]]
KELO_API void _Resize_HorNearest(const uint8_t* source, uint8_t* target, const int16_t* indices, int32_t count);
KELO_API void _s16Resize_HorNearest(const uint16_t* source, uint16_t* target, const int16_t* indices, int32_t count);

// NV21 into three planes of the target's size, by a whole reduction factor.
KELO_API int64_t VImgResize_nv212yuv_opt(void* pool, const VImage* source, VImage* target);
KELO_API int64_t VImgResize_Nearest_NV212YUV_neon(const VImage* source, VImage* target);

// Blocks, by any VResizeMode.
KELO_API int64_t VBlkResize(void* pool, const VBLK* source, VBLK* target, uint32_t mode);
KELO_API int64_t _Resize_Bilinear_U8_neon(void* pool, const VBLK* source, VBLK* target);

// The computer-vision base's resizes: every sample type, 3 for a bad image, 4 for formats without a path, 5 when memory
// runs out. The memory manager may be null.
KELO_API int32_t keloResizeBilinear(const ozkImage* source, ozkImage* target, void* memoryManager);
KELO_API int32_t keloResizeNearest(const ozkImage* source, ozkImage* target, void* memoryManager);

enum OzkResizeFixMode {
  kFixBilinear = 2,
  kFixNearest = 3,         // gray
  kFixBilinearCorner = 4,  // gray, 12-bit weights, the top left pixels of both images on each other
  kFixArea = 5,            // gray, each target pixel the mean of the area that it covers
};

// Integer arithmetic that rounds down; images of at least 5 x 5 pixels.
KELO_API int32_t ozkResizeFix(const ozkImage* source, ozkImage* target, uint32_t mode);
KELO_API uint8_t vresizeParallel;  // not 0: ozkResizeFix says that it runs on one thread
KELO_API int32_t ozkResizeNV21BilinearU8(const ozkImage* source, ozkImage* target);

#endif
