// Quarter turns and vertical flips of images and planes. Source and destination are different buffers.
#ifndef KELO_ROTATE_H
#define KELO_ROTATE_H

#include "kelo/image.h"

enum RotateType {
  kRotateNone = 0,
  kRotateClockwise = 1,
  kRotateAntiClockwise = 2,
  kRotateFlipVertical = 3,  // rows reversed
};

// BGR, RGB, NV21 and YV12 images; a quarter turn exchanges the destination's width and height. 2 for kRotateNone.
KELO_API int64_t VRotateImg(const VImage* source, VImage* destination, uint32_t type);
KELO_API int64_t VRotateImg_opt(const VImage* source, VImage* destination, int32_t type);

KELO_API int64_t VRotClockWise90_BGRorRGBu8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VRotAntiClockWise90_BGRorRGBu8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VFlipV_BGRorRGBu8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VRotClockWise90_NV21orNV12u8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VRotAntiClockWise90_NV21orNV12u8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VFlipV_NV21orNV12u8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VRotClockWise90_YV12u8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VRotAntiClockWise90_YV12u8_opt(VImage* destination, const VImage* source);
KELO_API int64_t VFlipV_YV12u8_opt(VImage* destination, const VImage* source);

// Planes of elements of any size; pitches and the element's size are in bytes.
KELO_API int64_t VRotate_Clockwise(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                   int64_t sourceHeight, uint8_t* destination, int64_t destinationPitch,
                                   int64_t destinationWidth, int64_t destinationHeight, int64_t elementSize);
KELO_API int64_t VRotate_antiClockwise(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                       int64_t sourceHeight, uint8_t* destination, int64_t destinationPitch,
                                       int64_t destinationWidth, int64_t destinationHeight, int64_t elementSize);
KELO_API int64_t VRotate_Flip_UpDown(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth,
                                     int64_t sourceHeight, uint8_t* destination, int64_t destinationPitch,
                                     int64_t destinationWidth, int64_t destinationHeight, int64_t elementSize);

#endif
