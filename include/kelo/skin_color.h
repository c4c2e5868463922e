// The skin-colour engine that corrects in HSV: measures the skin of the faces in a photo and moves it towards a target
// colour.
//
//   SkinColorHandle* engine;
//   OSCH_Create(&engine, 0);                                    // 1 for a preview
//   OSCH_GetDefaultParam(engine, &param);
//   OSCH_Preprocess(engine, &image, &outlines, &mask);          // once for each image
//   OSCH_RunSkinColor(engine, &image, &image, &param);
//   OSCH_Release(engine);
//
// Functions return 0, or -1 for a missing argument, -2 out of memory, -4 for a format that isn't served, 2 for an
// invalid value, 3 for outlines of more than 120 points and -100 where no skin is seen. A handle serves one thread at a
// time.
#ifndef KELO_SKIN_COLOR_H
#define KELO_SKIN_COLOR_H

#include "kelo/face_beauty.h"

typedef struct SkinColorHandle SkinColorHandle;

// Hues are fractions of a turn, moved by half a turn, so that red is 0.5.
typedef struct SkinColorOutputParam {
  float fSkinH;  // the measured skin
  float fSkinS;
  float fSkinV;
  float fOffsetH;
  float fOffsetS;
  float fOffsetV;
  float fLevelFactor;
  int32_t iShadow;  // ends of the image's luma
  int32_t iHighlight;
  float fRatioLowHS;  // shares of the skin that lie off the target
  float fRatioLowH;
  float fRatioHighH;
  float fRatioHighS;
  float fMaxH;
  float fMaxS;
  float fMaxV;
  float fMinH;
  float fMinS;
  float fMinV;
  SkinColorParam stParam;  // with the levels that are in effect
} SkinColorOutputParam;
KELO_LAYOUT(sizeof(SkinColorOutputParam) == 124);
KELO_LAYOUT(offsetof(SkinColorOutputParam, stParam) == 76);

KELO_API const FBVersionInfo* OSCH_GetVersion(void);

KELO_API int32_t OSCH_Create(SkinColorHandle** handle, int32_t isVideo);
KELO_API int32_t OSCH_Release(SkinColorHandle* handle);
// Leaves iSkinShadingLevel as it is. The handle may be null.
KELO_API int32_t OSCH_GetDefaultParam(SkinColorHandle* handle, SkinColorParam* param);
// In a preview the change spreads over several frames. A handle for photos takes its parameters from OSCH_RunSkinColor.
KELO_API int32_t OSCH_SetPreviewParam(SkinColorHandle* handle, const SkinColorParam* param);
KELO_API int32_t OSCH_GetOutputParam(SkinColorHandle* handle, SkinColorOutputParam* output);
// A skin mask of 200 x 200, which stays the handle's and is valid until the next call.
KELO_API int32_t OSCH_GetSkinSegMask(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines,
                                     VImage* mask);

// Measures the skin of an image. Outlines or the mask may be null, but not both; the mask's first plane is 8-bit, 255
// on skin, and may have any size.
KELO_API int32_t OSCH_Preprocess(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines,
                                 const VImage* mask);
// Corrects the image that was measured last. Both images are NV21 and have one size; they may be the same.
KELO_API int32_t OSCH_RunSkinColor(SkinColorHandle* handle, const VImage* input, VImage* output,
                                   const SkinColorParam* param);

#endif
