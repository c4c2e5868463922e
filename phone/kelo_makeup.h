// The phone's library that lays flat makeup over a picture on the graphics processor. All calls need the GL context of
// the picture, with OpenGL's first vertex array bound. An engine leaves state there, which its later calls may need.
#ifndef PHONE_KELO_MAKEUP_H
#define PHONE_KELO_MAKEUP_H

#include "kelo/face_makeup.h"

enum {
  KELO_MAKEUP_FACES_EFFECT = 6,
  KELO_MAKEUP_ENTRIES = 9,  // a parameter: MakeupDeformOutput, whose entries stay the caller's
  KELO_MAKEUP_TEXTURES = 0x2001,
  KELO_MAKEUP_HALF_FLOATS = 0x10007,  // of a texture's RGBA
  KELO_MAKEUP_BYTES = 0x10008,
};

typedef struct KeloMakeupEngineParam {
  int32_t width;
  int32_t height;
  int32_t reserved0[2];
  int32_t logLevel;
  int32_t reserved1[15];
  int32_t usesCallersContext;
  int32_t reserved2;
} KeloMakeupEngineParam;
KELO_LAYOUT(sizeof(KeloMakeupEngineParam) == 88);
KELO_LAYOUT(offsetof(KeloMakeupEngineParam, logLevel) == 16);
KELO_LAYOUT(offsetof(KeloMakeupEngineParam, usesCallersContext) == 80);

typedef struct KeloMakeupFormats {
  uint32_t source;
  uint32_t target;
} KeloMakeupFormats;
KELO_LAYOUT(sizeof(KeloMakeupFormats) == 8);

typedef struct KeloMakeupEffectParam {
  uint32_t reserved[8];
} KeloMakeupEffectParam;
KELO_LAYOUT(sizeof(KeloMakeupEffectParam) == 32);

typedef struct KeloMakeupTexture {
  uint32_t id;
  uint32_t type;
} KeloMakeupTexture;
KELO_LAYOUT(sizeof(KeloMakeupTexture) == 8);

// Where lips are painted, the texture's alpha gets lower, so that light on them knows.
typedef struct KeloMakeupProcessParam {
  KeloMakeupFormats formats;
  const KeloMakeupTexture* source;
  uint64_t reserved0[6];
  const KeloMakeupTexture* target;  // may be the source
  uint64_t reserved1[6];
} KeloMakeupProcessParam;
KELO_LAYOUT(sizeof(KeloMakeupProcessParam) == 120);
KELO_LAYOUT(offsetof(KeloMakeupProcessParam, source) == 8);
KELO_LAYOUT(offsetof(KeloMakeupProcessParam, target) == 64);

// All return 0 on success.
KELO_API int32_t keloMakeupEngineCreate(void** engine, const KeloMakeupEngineParam* param);
KELO_API int32_t keloMakeupEngineDestroy(void* engine);
KELO_API int32_t keloMakeupDataEngineCreate(void* engine, const KeloMakeupFormats* formats);
KELO_API int32_t keloMakeupDataEngineDestory(void* engine, const KeloMakeupFormats* formats);
KELO_API int32_t keloMakeupEffectInit(void* engine, int32_t effect, const KeloMakeupEffectParam* param);
KELO_API int32_t keloMakeupEffectUninit(void* engine, int32_t effect);
KELO_API int32_t keloMakeupEffectSetParam(void* engine, int32_t key, const void* value, uint32_t size);
KELO_API int32_t keloMakeupEffectProcess(void* engine, int32_t effect, const KeloMakeupProcessParam* param);

#endif
