// The phone's network that fits a disparity map to the edges of its photo. Functions return 0 on success.
#pragma once

#include "kelo/fenx.h"

struct AIRefineCreateParam {
  char confPath[256];
  char dumpPath[256];
  uint32_t logLevel;
};
KELO_LAYOUT(sizeof(AIRefineCreateParam) == 516);

// The landmarks of a face. They come as std::vector.
struct AIRefineFace {
  const int32_t* keyPoints;  // pairs (x, y)
  const float* keyPointsScore;
  int32_t keyPointNum;
  const float* keyPointConfs;
  int32_t keyPointConfsNum;
  float keyPoses[3];  // roll, yaw, pitch
  int32_t keyPartNum;
  int32_t keyPartType[10];  // 1: the landmarks
  int32_t keyPartPointNum[10];
};
KELO_LAYOUT(sizeof(AIRefineFace) == 136);

struct AIRefineObjects {
  const VRECT* boxes;
  int32_t count;
};

enum AIRefineKey : uint32_t {
  kAIRefineInputWidth = 0,  // int32_t, of the photo
  kAIRefineInputHeight = 1,
  kAIRefineOrientation = 2,
  kAIRefineOutType = 4,      // uint32_t; 1 for depth types 3 and 6, else 0
  kAIRefineFaces = 5,        // AIRefineFace
  kAIRefineUseHairMask = 6,  // uint32_t
  kAIRefineMattingROI = 7,   // AIRefineObjects: what the matte cuts out
};

struct AIRefineRoiInfo {
  VRECT box;
  KeloFenxFaces faces;
  int32_t hasBox;
};
KELO_LAYOUT(sizeof(AIRefineRoiInfo) == 48);

struct AIRefineProcParam {
  const VImage* photo;
  const VImage* disparity;
  const VImage* personMask;
  const VImage* mattingMask;
  const VImage* alsoMattingMask;
  const VImage* hairMask;
  VImage* denseDisp;  // both are written into their planes
  VImage* denseDepth;
  const AIRefineRoiInfo* roi;
  const int32_t* focusPoint;
  double rectifyFB;
  float uiZoom;
  uint8_t reserved92[68];
};
KELO_LAYOUT(sizeof(AIRefineProcParam) == 160);
KELO_LAYOUT(offsetof(AIRefineProcParam, uiZoom) == 88);

KELO_API VVersion2 keloAIRefineGetVersion();
KELO_API void* keloAIRefineCreate(const AIRefineCreateParam* param);
KELO_API int32_t keloAIRefineSetDebugLevel(void* handle, uint32_t level);
KELO_API int32_t keloAIRefineSetParam(void* handle, uint32_t key, const void* value);
KELO_API int32_t keloAIRefineGetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t keloAIRefineInit(void* handle);
KELO_API int32_t keloAIRefineProcess(void* handle, const AIRefineProcParam* param);
KELO_API int32_t keloAIRefineAbort(void* handle);
KELO_API int32_t keloAIRefineUninit(void* handle);
KELO_API int32_t keloAIRefineDestroy(void** handle);
