// The phone's large network that finds depth in one picture. Functions return 0 on success.
#pragma once

#include "phone/image_ex.h"

struct AIDepthInitParam {
  char confPath[256];
  uint32_t logLevel;
};
KELO_LAYOUT(sizeof(AIDepthInitParam) == 260);

struct AIDepthFocalInfo {
  uint32_t isNight;
  uint32_t isFront;
  uint32_t zoomLevel;
  uint32_t reserved;
  float uiZoom;
};
KELO_LAYOUT(sizeof(AIDepthFocalInfo) == 20);

enum AIDepthType : uint32_t {
  kAIDepthPlain = 2,
  kAIDepthScene1 = 3,
  kAIDepthScene3 = 4,
  kAIDepthByMasks = 5,  // gives a 16-bit disparity, the others gray depth
};

enum AIDepthKey : uint32_t {
  kAIDepthType = 0,            // an AIDepthType
  kAIDepthDeviceRotation = 1,  // int32_t
  // For kAIDepthByMasks.
  kAIDepthGrayBodyMask = 8,  // VImage, as all masks
  kAIDepthPersonMask = 9,
  kAIDepthMattingMask = 10,
  kAIDepthMattingBox = 11,  // VRECT
  kAIDepthFocusPoint = 12,  // int32_t[2]
};

KELO_API const void* keloAIDepthGetVersion();
KELO_API const void* keloAIDepthGetVersion2();
KELO_API void* keloAIDepthCreate();
KELO_API int32_t keloAIDepthSetDebugLevel(void* handle, int32_t level);
KELO_API int32_t keloAIDepthSetParam(void* handle, uint32_t key, const void* value);
KELO_API int32_t keloAIDepthGetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t keloAIDepthInit(void* handle, const AIDepthInitParam* param);
KELO_API int32_t keloAIGetDepthSize(int32_t width, int32_t height, int32_t* depthWidth, int32_t* depthHeight,
                                    int32_t reserved);
KELO_API int32_t keloAIDepthProcess(void* handle, const VImageEx* photo, VImageEx* depth, uint32_t* reserved);
// How sure the library is of each pixel, and the focal length.
KELO_API int32_t keloAIDepthGetResult(void* handle, const VImageEx* personMask, const VImageEx* depth,
                                      VImageEx* confidence, const AIDepthFocalInfo* info, int32_t* focalLength);
KELO_API int32_t keloAIDepthGetFocal(void* handle, const AIDepthFocalInfo* info, int32_t* focalLength);
KELO_API int32_t keloAIDepthAbort(void* handle);
KELO_API int32_t keloAIDepthUninit(void* handle);
KELO_API int32_t keloAIDepthDestroy(void* handle);
