// The phone's network that finds disparities in a rectified pair of pictures. Functions return 0 on success.
#pragma once

#include "kelo/image.h"

struct BinocularCreateParam {
  int32_t devRotation;
  int32_t logLevel;
  const char* dumpPath;
  const char* confPath;
};
KELO_LAYOUT(sizeof(BinocularCreateParam) == 24);

struct BinocularProcParam {
  VImage master;
  VImage slave;
  VImage disparity;  // written into its planes
  int32_t devRotation;
  uint32_t reserved;
};
KELO_LAYOUT(sizeof(BinocularProcParam) == 200);

enum BinocularKey : uint32_t {
  kBinocularMempool = 0,         // the value is the pool's handle itself
  kBinocularReferenceImage = 1,  // VImage: the photo in the rectified view
  kBinocularFlipInput = 2,       // uint8_t
};

KELO_API void* keloAIBinocularCreate(const BinocularCreateParam* param);
KELO_API int32_t keloAIBinocularInit(void* handle, const uint8_t* reserved);
KELO_API int32_t keloAIBinocularSetParam(void* handle, uint32_t key, const void* value);
KELO_API int32_t keloAIBinocularGetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t keloAIBinocularProcess(void* handle, const BinocularProcParam* param);
KELO_API int32_t keloAIBinocularAbort(void* handle);
KELO_API int32_t keloAIBinocularDeinit(void* handle);
KELO_API int32_t keloAIBinocularDestroy(void* handle);
KELO_API int32_t keloAIBinocularGetLastError(void* handle);
KELO_API const void* keloAIBinocularGetVersion();
KELO_API const void* keloAIBinocularGetVersion2();
