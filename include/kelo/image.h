// The image, block and rectangle records that every engine computes on. Functions that work on them return 0, or -1 for
// missing pixels, -2 out of memory, -4 for a wrong format, 2 for most else. Only pools can be null, and what says so.
#ifndef KELO_IMAGE_H
#define KELO_IMAGE_H

#include "kelo/api.h"

// Pixel formats, one set for all image records.
enum PixelArrayFormat {
  kPixelBGR = 1,
  kPixelRGB = 2,
  kPixelBGRA = 4,
  kPixelARGB = 6,
  kPixelRGBA = 7,
  kPixelI420 = 8,
  kPixelGray = 9,
  kPixelNV12 = 17,
  kPixelNV21 = 18,
  kPixelYUV444 = 19,
  kPixelYV12 = 20,
  kPixelS32 = 21,
  kPixelS16 = 22,
  kPixelS32Alias = 23,
  kPixelU16 = 24,
  kPixelF32 = 25,
  kPixelRGB16 = 0x1004,
  kPixelP010 = 0x2001,
  kPixelP016 = 0x2002,
  kPixelNV21_16 = 22400,  // laid out as NV21 with 16-bit samples; pitches count samples
};

typedef struct VImage {
  uint32_t u32PixelArrayFormat;
  int32_t i32Width;
  int32_t i32Height;
  uint32_t u32Reserved;
  uint8_t* ppu8Plane[4];
  int32_t pi32Pitch[4];  // bytes from one row to the next
} VImage;
KELO_LAYOUT(sizeof(VImage) == 64);
KELO_LAYOUT(offsetof(VImage, ppu8Plane) == 16);
KELO_LAYOUT(offsetof(VImage, pi32Pitch) == 48);

typedef VImage ozkImage;  // what the computer-vision base and its resize call it

// Right and bottom are exclusive.
typedef struct VRECT {
  int32_t left;
  int32_t top;
  int32_t right;
  int32_t bottom;
} VRECT;
KELO_LAYOUT(sizeof(VRECT) == 16);

// An 8-bit block or mask.
typedef struct VBLK {
  uint8_t* pu8Data;
  int32_t i32Pitch;
  int32_t i32Width;
  int32_t i32Height;
} VBLK;
KELO_LAYOUT(sizeof(VBLK) == 24);
KELO_LAYOUT(offsetof(VBLK, i32Pitch) == 8);

// A block of wider elements, whose type is that of the function that created it. The pitch counts elements.
typedef struct VVAR {
  void* pData;
  int32_t i32Pitch;
  int32_t i32Width;
  int32_t i32Height;
} VVAR;
KELO_LAYOUT(sizeof(VVAR) == 24);
KELO_LAYOUT(offsetof(VVAR, i32Pitch) == 8);

// Memory comes from the pool, or from malloc where that is null, and goes back there. Records have to come cleared.
KELO_API int64_t VImgCreate(void* pool, VImage* image, int64_t width, int64_t height, int64_t format);
KELO_API int64_t VImgRelease(void* pool, VImage* image);
KELO_API int64_t VBlkCreate(void* pool, VBLK* block, int64_t width, int64_t height);
KELO_API int64_t VBlkCreateWithStride(void* pool, VBLK* block, int32_t width, int32_t height, int32_t pitch);
KELO_API int64_t VBlkCreate_i16(void* pool, VVAR* block, int64_t width, int64_t height);
KELO_API int64_t VBlkCreate_i32(void* pool, VVAR* block, int64_t width, int64_t height);
KELO_API int64_t VBlkCreate_f32(void* pool, VVAR* block, int64_t width, int64_t height);
KELO_API int64_t VVarCreate(void* pool, VVAR* block, int64_t width, int64_t height);
KELO_API int64_t VBlkRelease(void* pool, VBLK* block);
KELO_API int64_t VBlkRelease_i16(void* pool, VVAR* block);
KELO_API int64_t VBlkRelease_i32(void* pool, VVAR* block);
KELO_API int64_t VBlkRelease_f32(void* pool, VVAR* block);
KELO_API int64_t VVarRelease(void* pool, VVAR* block);
// Both have one size and format. VImgSet sets all bytes of BGR, RGB, BGRA, NV12 and NV21 images.
KELO_API int64_t VImgCpy(const VImage* source, VImage* destination);
KELO_API int64_t VImgSet(VImage* image, int32_t value);
KELO_API int64_t VBlkCopy(const VBLK* source, VBLK* destination);
KELO_API int64_t VBlkCopy_i16(const VVAR* source, VVAR* destination);
KELO_API int64_t VBlkCopy_i32(const VVAR* source, VVAR* destination);
KELO_API int64_t VBlkCopy_f32(const VVAR* source, VVAR* destination);

// Views share the planes of their source and are never released. The rectangle has to lie inside.
KELO_API VImage VImgCrop(const VImage* image, const VRECT* rect);
KELO_API VImage VImgOffset(const VImage* image, int64_t x, int64_t y);
KELO_API VImage VBlk2Img(const VBLK* block);
KELO_API VBLK VBlkValid(const VBLK* block, const VRECT* rect);
// Plain memory of the phone's pools, or of malloc where their library is missing. Flags and tag are for that library.
KELO_API void* keloMemPoolAlloc(void* pool, uint32_t size, int64_t flags, const char* tag);
KELO_API int32_t keloMemPoolFree(void* pool, void* memory);
KELO_API int32_t keloMemPoolCpuCacheSyncStart(void* pool, void* memory);
KELO_API int32_t keloMemPoolCpuCacheSyncEnd(void* pool, void* memory);

// Log level of the image library and the face-beauty family of engines: errors and times from 1, progress from 3.
KELO_API int32_t g_RI30_debug_level;

#endif
