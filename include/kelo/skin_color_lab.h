// Measures the skin of faces and decides, in CIE Lab, how far its colour and brightness shall move. The face-beauty
// engine applies that to photos.
//
//   SkinColorLabHandle* handle;
//   OSCHLAB_Create(&handle, 1);
//   OSCHLAB_SetPreviewParam(handle, &param);                    // again whenever a slider moves
//   OSCHLAB_Preprocess(handle, &frame, &outlines, NULL, NULL);  // for every frame
//   OSCHLAB_GetOutputParam(handle, &output);
//   OSCHLAB_Release(handle);
//
// Functions return 0, or -1 for a missing argument, -2 out of memory, -4 for a format that isn't served, 3 for outlines
// of more than 120 points, and 2 for another invalid value or when there is no skin. A handle serves one thread at a
// time.
#ifndef KELO_SKIN_COLOR_LAB_H
#define KELO_SKIN_COLOR_LAB_H

#include "kelo/face_beauty.h"

typedef struct SkinColorLabHandle SkinColorLabHandle;

// What was measured of the first face, and what is made of it.
typedef struct SkinColorLabOutputParam {
  float fOffsetA;  // by which its colour moves
  float fOffsetB;
  float fShadowLimit;  // ends of its tone curve
  float fHighlightLimit;
  int32_t iLumaMin;  // 0 to 100
  int32_t iLumaMax;
  int32_t iLevelL;     // of the tone curve, 0 to 100
  float fLevelFactor;  // fades a preview in, 0 to 1
  float fTargetA;
  float fTargetB;
  float fTargetL;
  int32_t aiHistL[101];  // pixels with each lightness and chroma, counted when lLabHist is 1
  int32_t aiHistC[101];
  int64_t lLabHist;
  SkinColorParam stParam;
} SkinColorLabOutputParam;
KELO_LAYOUT(sizeof(SkinColorLabOutputParam) == 912);
KELO_LAYOUT(offsetof(SkinColorLabOutputParam, lLabHist) == 856);
KELO_LAYOUT(offsetof(SkinColorLabOutputParam, stParam) == 864);

// isVideo is 1 for the frames of a preview, which follow each other smoothly, and 0 for photos. On failure the handle
// is null.
KELO_API int32_t OSCHLAB_Create(SkinColorLabHandle** handle, int32_t isVideo);
KELO_API int32_t OSCHLAB_Release(SkinColorLabHandle* handle);

KELO_API int32_t OSCHLAB_GetDefaultParam(SkinColorLabHandle* handle, SkinColorParam* param);
// For previews. A handle for photos has no parameters of its own: -1.
KELO_API int32_t OSCHLAB_SetPreviewParam(SkinColorLabHandle* handle, const SkinColorParam* param);
KELO_API int32_t OSCHLAB_GetOutputParam(SkinColorLabHandle* handle, SkinColorLabOutputParam* output);

// The skin of the people, as an 8-bit image of 320 x 320 that stays the handle's until the next call.
KELO_API int32_t OSCHLAB_GetSkinSegMask(SkinColorLabHandle* handle, const VImage* image, const VOUTLINES* outlines,
                                        VImage* mask);

// Outlines have at least 95 points. Photos may come with a mask, which is 255 on skin, and with rectangles in place of
// outlines; previews use neither.
KELO_API int32_t OSCHLAB_Preprocess(SkinColorLabHandle* handle, const VImage* image, const VOUTLINES* outlines,
                                    const VImage* mask, const VFACES* faces);

#endif
