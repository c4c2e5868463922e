// The skin network: smooths the skin of square face pictures. A model directory holds its networks, one for each size,
// and a file that describes them.
//
//   AISkinTextureHandle* handle = keloAISkinTextureCreate();
//   keloAISkinTextureSetParam(handle, KELO_AISKIN_KEY_MODLE_STORE_DIR, "/models");
//   keloAISkinTextureSetParam(handle, KELO_AISKIN_KEY_MODEL512_ENABLE, &on);
//   keloAISkinTextureInit(handle);
//   keloAISkinTextureProcess(handle, &faces, &results, NULL);
//   keloAISkinTextureUninit(handle);
//   keloAISkinTextureDestroy(&handle);
//
// A handle is used by one thread at a time.
#ifndef KELO_AI_SKIN_TEXTURE_H
#define KELO_AI_SKIN_TEXTURE_H

#include "kelo/face_beauty.h"

typedef struct AISkinTextureHandle AISkinTextureHandle;

enum { AISKIN_MAX_FACES = 5 };

typedef struct AISkinImageList {
  int32_t imgsNum;
  VImage imgs[AISKIN_MAX_FACES];  // BGR without gaps between the rows; 256, 512, 768 or 1024 pixels wide and high
} AISkinImageList;
KELO_LAYOUT(sizeof(AISkinImageList) == 328);
KELO_LAYOUT(offsetof(AISkinImageList, imgs) == 8);

typedef struct AISkinModelSizes {
  int32_t count;
  int32_t sizes[4];
} AISkinModelSizes;
KELO_LAYOUT(sizeof(AISkinModelSizes) == 20);

enum {
  KELO_AISKIN_KEY_MODEL256_ENABLE = 257,  // a uint32_t, 0 or 1
  KELO_AISKIN_KEY_MODEL512_ENABLE = 258,
  KELO_AISKIN_KEY_MODEL768_ENABLE = 259,
  KELO_AISKIN_KEY_MODEL1024_ENABLE = 260,
  KELO_AISKIN_KEY_MODLE_STORE_DIR = 261,  // a text of 5 to 1023 characters
};

KELO_API const FBVersionInfo* keloAISkinTextureGetVersion(void);
// The sizes for which a model directory has networks. -1, and a count of 0, when its description is missing or
// damaged.
KELO_API int32_t keloAISkinTextureGetModelSize(const char* modelDir, AISkinModelSizes* sizes);

// Null when the phone's network runtime is too old.
KELO_API AISkinTextureHandle* keloAISkinTextureCreate(void);
// 2 for an argument that is missing or refused. Counts from the next Init on.
KELO_API int32_t keloAISkinTextureSetParam(AISkinTextureHandle* handle, int32_t id, const void* value);
// Loads the enabled networks. 2: the description is damaged; 1: a network can't be loaded.
KELO_API int32_t keloAISkinTextureInit(AISkinTextureHandle* handle);
// One result for each picture. They stay the handle's until the next call. The last list may be null, and stays empty.
// 2 for lists that are refused, 5 for a size that isn't enabled or a network that fails: then only the pictures before
// have results, and all others no pixels.
KELO_API int32_t keloAISkinTextureProcess(AISkinTextureHandle* handle, const AISkinImageList* inputImgList,
                                          AISkinImageList* imgAISkinList, AISkinImageList* imgDespotList);
KELO_API int32_t keloAISkinTextureUninit(AISkinTextureHandle* handle);
KELO_API int32_t keloAISkinTextureDestroy(AISkinTextureHandle** handleRef);

#endif
