// Colour: whole images from one pixel format to another, single channels, and the spaces that skin is tuned in.
#ifndef KELO_COLOR_H
#define KELO_COLOR_H

#include "kelo/image.h"

// Luma and chroma are full range as in JFIF: 0 to 255, chroma centred on 128.

// Source and destination have the same size. Where no conversion between the two formats exists, the destination stays
// as it is and the result is still 0; a line is logged.
KELO_API int64_t VImgFmtTransfer(const VImage* source, VImage* destination);

// One colour, neither rounded nor clamped. Both return their first argument.
KELO_API float* bgr2yuv(float* y, float* u, float* v, float b, float g, float r);
KELO_API float* yuv2bgr(float* b, float* g, float* r, float y, float u, float v);

// NV21 against 3-byte pixels. Into NV21 an odd last row or column is left out; out of it an odd size writes nothing.
KELO_API void _bgr2nv21_img_neon(const uint8_t* source, int64_t sourcePitch, uint8_t* const* planes,
                                 const int32_t* pitches, int64_t width, int64_t height);
KELO_API void _rgb2nv21_img_neon(const uint8_t* source, int64_t sourcePitch, uint8_t* const* planes,
                                 const int32_t* pitches, int64_t width, int64_t height);
KELO_API void _nv212bgr_img_neon(uint8_t* const* planes, const int32_t* pitches, uint8_t* destination,
                                 int64_t destinationPitch, int64_t width, int64_t height);
KELO_API void _nv212rgb_img_neon(uint8_t* const* planes, const int32_t* pitches, uint8_t* destination,
                                 int64_t destinationPitch, int64_t width, int64_t height);

// An NV21 image against three one-channel images of its size.
KELO_API int64_t YCbCr2SplitBGR_neon(const VImage* nv21, VImage* b, VImage* g, VImage* r);
KELO_API void VImgBGR8882NV21u8_neon(VImage* nv21, const VImage* b, const VImage* g, const VImage* r);

// One channel of an image against an 8-bit block: the bytes of a pixel count from 0; NV21 and NV12 have luma only.
KELO_API int64_t VImgGetChannel(const VImage* image, VBLK* block, uint64_t channel);
KELO_API int64_t VImgSetChannel(VImage* image, const VBLK* block, uint64_t channel);

// Blue, green and red are 0 to 255, hue is in turns, saturation and value are 0 to 1. The shift is added to the hue on
// the way in and taken off on the way out.
KELO_API void bgr2hsv(float* h, float* s, float* v, float b, float g, float r, float hueShift);
KELO_API void hsv2bgr(float* b, float* g, float* r, float h, float s, float v, float hueShift);

// A whole NV21 image against packed H, S, V floats without gaps between the rows, hue shifted by half a turn so that
// skin lies far from the wrap-around.
KELO_API int64_t _NV212HSV_NEON(const VImage* nv21, float* hsv);
KELO_API int64_t _HSV2NV21_NEON(const float* hsv, VImage* nv21);

// Red, green and blue are 0 to 255 with the primaries of Display P3; white is (95.05, 100, 108.9) in XYZ.
KELO_API void rgb2xyz(float* x, float* y, float* z, float r, float g, float b);
KELO_API void xyz2rgb(float* r, float* g, float* b, float x, float y, float z);
KELO_API void xyz2lab(float* l, float* a, float* b, float x, float y, float z, float xn, float yn, float zn);
KELO_API void lab2xyz(float* x, float* y, float* z, float l, float a, float b, float xn, float yn, float zn);

#endif
