// The camera stack's library that finds hair and skin in a small picture.
#ifndef STANDINS_HAIRSKINSEG_H
#define STANDINS_HAIRSKINSEG_H

#include "kelo/image.h"

enum { HAIRSKINSEG_MOST_RESULTS = 10 };

typedef struct HairSkinSegOutput {
  uint8_t reserved0[648];
  VImage results[HAIRSKINSEG_MOST_RESULTS];  // 8-bit masks of one size; the library owns their planes until its uninit
  int32_t resultCount;
  uint8_t reserved1[652];
} HairSkinSegOutput;
KELO_LAYOUT(sizeof(HairSkinSegOutput) == 1944);
KELO_LAYOUT(offsetof(HairSkinSegOutput, results) == 648);
KELO_LAYOUT(offsetof(HairSkinSegOutput, resultCount) == 1288);

KELO_API void* keloHairSkinSegCreate(void);
KELO_API int32_t keloHairSkinSegSetParam(void* handle, uint32_t key, const int32_t* value);
KELO_API int32_t keloHairSkinSegInit(void* handle);
// Takes an NV21 image of 320 x 320 pixels with an upright face. 0 on success.
KELO_API int32_t keloHairSkinSegProcess(void* handle, const VImage* image, HairSkinSegOutput* output);
KELO_API int32_t keloHairSkinSegUninit(void* handle);
KELO_API int32_t keloHairSkinSegDestroy(void** handle);

#endif
