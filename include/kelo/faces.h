// Faces as the engines take them: rectangles, and outlines of 95 or 103 landmarks with confidences and poses.
#ifndef KELO_FACES_H
#define KELO_FACES_H

#include "kelo/image.h"

typedef struct VFACES {
  VRECT* pRects;
  int32_t iFaceNum;
  int32_t* pFaceData0;  // one a face: its roll in degrees
  int32_t* pFaceData1;  // one a face: its score's bits
} VFACES;
KELO_LAYOUT(sizeof(VFACES) == 32);

typedef struct VOUTLINES {
  int32_t* pptOutlines;        // (x, y) pairs in image pixels, one face after the other
  int32_t iOutlineNumOneFace;  // 95 or 103; the face-shape engine also takes 127
  int32_t iFacesNum;
  float* pOutConfidence;  // iConfidNum a face; the first is the face's own
  int32_t iConfidNum;
  float* pOutPose;  // iPoseNum a face: roll, yaw, pitch
  int32_t iPoseNum;
} VOUTLINES;
KELO_LAYOUT(sizeof(VOUTLINES) == 48);
KELO_LAYOUT(offsetof(VOUTLINES, pOutPose) == 32);

// What the local rotation finds around both eyes of one face; the eye on the image's left comes first.
typedef struct VLROT_SILKWORM {
  int32_t iClass[2];          // 1: a fold lies under the eye
  int32_t ptPoints[2][5][2];  // (x, y) along the fold
  float fProb[2];
} VLROT_SILKWORM;
KELO_LAYOUT(sizeof(VLROT_SILKWORM) == 96);

typedef struct VLROT_GLASS {
  int32_t iClass[2];           // not 0: glasses
  int32_t ptPoints[2][12][2];  // (x, y) along the frame around the eye
  float fValue[2];
} VLROT_GLASS;
KELO_LAYOUT(sizeof(VLROT_GLASS) == 208);

#endif
