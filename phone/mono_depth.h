// The phone's small network that guesses disparities from one picture. Functions return 0 on success.
#pragma once

#include "kelo/image.h"

struct MonoDepthCreateParam {
  void* allocator;
  const char* confPath;
  const char* dumpPath;
  const char* dumpPrefix;
  const char* fixedText = "00001111";
  int32_t logLevel;
  int32_t fixed = 2;
};
KELO_LAYOUT(sizeof(MonoDepthCreateParam) == 48);
KELO_LAYOUT(offsetof(MonoDepthCreateParam, logLevel) == 40);

struct MonoDepthInitParam {
  float uiZoom;
  float baseline;  // between the cameras whose depth it imitates
  int32_t width;   // of the photo
  int32_t height;
  uint32_t format;
  int32_t devRotation;
};
KELO_LAYOUT(sizeof(MonoDepthInitParam) == 24);

inline constexpr int32_t kMonoDepthSide = 658;  // of its map

struct MonoDepthProcParam {
  VImage photo;
  VImage disparity;  // written into its planes
  VImage grayBodyMask;
  VImage mattingMask;
};
KELO_LAYOUT(sizeof(MonoDepthProcParam) == 256);

KELO_API void* keloMonoDepthCreate(const MonoDepthCreateParam* param);
KELO_API int32_t keloMonoDepthSetParam(void* handle, uint32_t key, const void* value);
KELO_API int32_t keloMonoDepthGetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t keloMonoDepthInit(void* handle, const MonoDepthInitParam* param);
KELO_API int32_t keloMonoDepthProcess(void* handle, const MonoDepthProcParam* param);
KELO_API int32_t keloMonoDepthAbort(void* handle);
KELO_API int32_t keloMonoDepthUninit(void* handle);
KELO_API int32_t keloMonoDepthDestroy(void* handle);
KELO_API int32_t keloMonoDepthGetLastError(void* handle);
KELO_API const void* keloMonoDepthGetVersion();
