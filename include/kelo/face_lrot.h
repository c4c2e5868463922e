// Finds folds under the eyes and glasses in the faces of a frame.
#ifndef KELO_FACE_LROT_H
#define KELO_FACE_LROT_H

#include "kelo/faces.h"

enum { LROT_MAX_FACES = 5 };

// What was found around both eyes of one face, the eye on the image's left first. Points are (x, y) pairs in image
// pixels, inside the image. The engine owns the arrays; they hold until the next detection.
typedef struct LROT_FACE_RESULT {
  int32_t* pSilkwormPoints;  // 5 an eye, from left to right along the fold's lower edge
  int32_t iSilkwormPointNum;
  float* pSilkwormConfidences;
  int32_t iSilkwormConfidenceNum;
  int32_t* pSilkwormLabels;  // 1: a fold lies under the eye
  int32_t iSilkwormLabelNum;
  int32_t* pGlassPoints;  // 12 an eye, clockwise from the left end of its rim: 7 over the top, 5 back below
  int32_t iGlassPointNum;
  float* pGlassConfidences;
  int32_t iGlassConfidenceNum;
  int32_t* pGlassLabels;  // 0 none, 1 glasses with clear lenses, 2 with dark ones
  int32_t iGlassLabelNum;
  int32_t iStatus;  // 0, or 5 when an eye couldn't be looked at: then all counts are 0 and all labels -1
} LROT_FACE_RESULT;
KELO_LAYOUT(sizeof(LROT_FACE_RESULT) == 96);
KELO_LAYOUT(offsetof(LROT_FACE_RESULT, iStatus) == 92);

typedef struct LROT_VERSION {
  int32_t major;
  int32_t minor;
  int32_t build;
  const char* text;
} LROT_VERSION;
KELO_LAYOUT(sizeof(LROT_VERSION) == 24);

typedef struct LROT_ENGINE LROT_ENGINE;

KELO_API LROT_VERSION ozkflrotlGetVersion(void);
// 0 logs nothing, 4 everything. A level outside of 0 to 5 gives 2 and sets level 1, which logs errors.
KELO_API int32_t ozklrotSetDebugLevel(int32_t level);

// Null on any failure.
KELO_API LROT_ENGINE* ozkflrotLoadEngine(void);
KELO_API int32_t ozkflrotUnloadEngine(LROT_ENGINE* engine);
// 95 or 103 points a face, which are all that is read of the outlines; faces after the fifth are left out. Points all
// five results at the engine's records. 5 when no face succeeded; 2 for a bad argument, with the results unwritten.
KELO_API int32_t ozkflrotDetectLocalRegion(LROT_ENGINE* engine, const VImage* image, const VOUTLINES* outlines,
                                           void* reserved, LROT_FACE_RESULT** results);

#endif
