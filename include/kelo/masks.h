// Masks and blocks: drawing, filling, widening and summing them, differences of images, and masks of skin by colour.
#ifndef KELO_MASKS_H
#define KELO_MASKS_H

#include "kelo/image.h"

// Draws from one (x, y) to the other, `halfWidth` elements wide on each side. A wide line between equal points is
// empty; -4 for a point outside of the mask.
KELO_API int64_t VMskDrawLine(VBLK* mask, const int32_t* from, const int32_t* to, uint8_t value, uint64_t halfWidth);
// Fills the 4-connected region of `regionValue` around the seed and returns how many elements that took. Source and
// destination may be one block.
KELO_API int64_t VMskFillBySeed(void* pool, const VBLK* source, VBLK* destination, int64_t x, int64_t y,
                                uint8_t regionValue, uint8_t fillValue);
// A view that shares the mask's elements; all zero when an argument is missing. The rectangle isn't checked.
KELO_API VBLK VMskCrop(const VBLK* mask, const VRECT* rect);
KELO_API int64_t VBlkExtractOneChanel(const VImage* image, VBLK* block, int64_t channel);  // 0 to 2, of BGR or RGB

// Copy a block into a larger one, its first element at (left, top), and fill the border around it: mirrored with the
// edge repeated (c b a | a b c), or with zeros.
KELO_API int64_t VBlkExpand_Mirror(VBLK* destination, const VBLK* source, int64_t left, int64_t top);
KELO_API int64_t VBlkExpand_Mirror_neon(VBLK* destination, const VBLK* source, int64_t left, int64_t top);
KELO_API int64_t VBlkExpand_Mirror_f32(VVAR* destination, const VVAR* source, int64_t left, int64_t top);
// Margins are left, top, right and bottom; the right and the bottom one lie at the destination's own edges.
KELO_API int64_t VBlkExpand_Mirror_Ext(VBLK* destination, const VBLK* source, const int32_t* margins);
KELO_API int64_t VBlkExpand_set0_i16(VVAR* destination, const VVAR* source, int64_t left, int64_t top);
KELO_API int64_t VBlkExpand_set0_i32(VVAR* destination, const VVAR* source, int64_t left, int64_t top);
KELO_API int64_t VBlkExpand_set0_f32(VVAR* destination, const VVAR* source, int64_t left, int64_t top);

// Summed-area tables of (height + 1) rows, `stride` sums apart: entry (x, y) is the sum of all elements left of column
// x and above row y, modulo 2^32. The second form takes byte pairs apart.
KELO_API int64_t VBlkIntegral(const VBLK* source, uint32_t* table, int64_t stride);
KELO_API int64_t VBlkIntegralUV(const VBLK* source, uint32_t* first, uint32_t* second, int64_t stride);

// Maps signed elements in place; the table's first entry serves -128.
KELO_API int64_t VBlkLUT_I8(VBLK* block, const uint8_t* table);
KELO_API uint32_t VBlkMaxValue(const VBLK* block);
// The largest element of the square of side 2 x radius + 1; source and destination may share their data.
KELO_API int64_t VBlkDilate(void* pool, const VBLK* source, VBLK* destination, int64_t radius);

// Differences of NV21 images, saturated to signed bytes or whole in 16 bits (kPixelNV21_16), and their way back.
KELO_API int64_t VImgSub(const VImage* a, const VImage* b, VImage* difference);
KELO_API int64_t VImgSub_NEON(const VImage* a, const VImage* b, VImage* difference);
KELO_API int64_t VImgAdd(const VImage* image, const VImage* difference, VImage* sum);
KELO_API int64_t VImgAdd_NEON(const VImage* image, const VImage* difference, VImage* sum);
KELO_API int64_t VImgSub_I16(const VImage* a, const VImage* b, VImage* difference);
KELO_API int64_t VImgSub_I16_NEON(const VImage* a, const VImage* b, VImage* difference);
KELO_API int64_t VImgAdd_I16(const VImage* image, const VImage* difference, VImage* sum);
KELO_API int64_t VImgAdd_I16_NEON(const VImage* image, const VImage* difference, VImage* sum);
// Only inside the region, whose rows and columns are taken in pairs from its top left corner.
KELO_API int64_t VImgSub_I16_ROI(const VImage* a, const VImage* b, const VRECT* region, VImage* difference);
KELO_API int64_t VImgSub_I16_ROI_opt(const VImage* a, const VImage* b, const VRECT* region, VImage* difference);

// NV21 against packed H, S, V floats, as _NV212HSV_NEON and _HSV2NV21_NEON.
KELO_API int64_t VImgNV212HSV(const VImage* nv21, float* hsv);
KELO_API int64_t VImgHSV2NV21(const float* hsv, VImage* nv21);

// How likely each colour is skin, 0 to 255: [luma][Cb][Cr], Cr fastest.
typedef struct VLUTDESC {
  int32_t i32YLevels;
  int32_t i32ULevels;
  int32_t i32VLevels;
  const uint8_t* pu8Table;
  int64_t i64Size;
} VLUTDESC;
KELO_LAYOUT(sizeof(VLUTDESC) == 32);
KELO_LAYOUT(offsetof(VLUTDESC, pu8Table) == 16);

typedef struct VFACERECTS {
  const VRECT* pRects;
  int32_t i32Count;
} VFACERECTS;
KELO_LAYOUT(offsetof(VFACERECTS, i32Count) == 8);

KELO_API int64_t VGetDefLUT(VLUTDESC* description);  // the table stays the library's
// Skin masks at the mask's own size, from NV21 and YV12 images, or from all that VImgFmtTransfer turns into NV21.
KELO_API int64_t VSkinMask_Bayes_YUV(void* pool, const VImage* image, VBLK* mask);
KELO_API int64_t VSkinMask_Bayes_RGB(void* pool, const VImage* image, VBLK* mask);
// The mean skin colour in the middle of the faces of an RGB image as 0x00RRGGBB; -100 when there is no skin.
KELO_API int64_t VGetAverSkinRGBByFaceRect(void* pool, const VImage* rgb, const VFACERECTS* faces, uint32_t* color);

#endif
