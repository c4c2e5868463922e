// The AI-skin engine: lets a network retouch the skin of a photo's faces while the rest of the photo is worked on.
//
//   AISkinEngine* engine;
//   keloAISkinCreateEngine(&engine);
//   keloAISkinSetParam(&faces, &outlines, NULL, &frame, &param, engine);
//   keloAISkinNetInit(&frame, engine);               // loads the networks early
//   keloAISkinProcess(&frame, engine);
//   OZKFB_SetAISkinParam(beauty, &engine);           // OZKFB_Process fuses the faces, and releases the engine
//
// keloAISkinNetInit may be left out, unless keloAISkinProcess runs beside OZKFB_Process, which waits for nothing else.
//
// An engine serves one photo: a second one is refused, and spoils the first one's result unless that was taken already.
// Functions return 0, -1 for a missing argument, -2 out of memory, -5 when the engine isn't enabled, 2 for an invalid
// value and 6 when the phone's network runtime is missing or too old. A photo without faces gives 2; one whose faces
// are all unclear or tiny gives -2 in keloAISkinProcess. With both, there is nothing to wait for: keloAISkinSyncState
// gives -5.
#ifndef KELO_AI_SKIN_H
#define KELO_AI_SKIN_H

#include "kelo/face_beauty.h"

typedef struct AISkinParam {
  int32_t bAISkinEnabled;
  int32_t bRotateEnabled;       // 1: faces are turned upright for the network
  int32_t isNeedImageTrans;     // 1: faces are turned into BGR for the network, which takes nothing else
  const char* pszModelPath[4];  // the first is the model directory
  int32_t runTimeDeviceType;
} AISkinParam;
KELO_LAYOUT(sizeof(AISkinParam) == 56);
KELO_LAYOUT(offsetof(AISkinParam, runTimeDeviceType) == 48);

KELO_API const FBVersionInfo* keloGetAISkinVersion(void);
KELO_API int64_t keloAISkinCreateEngine(AISkinEngine** engine);
// The outlines may be null: then faces are known by their rectangles. Of the frame only the size is read.
KELO_API int64_t keloAISkinSetParam(const VFACES* faces, const VOUTLINES* outlines, void* reserved, const VImage* frame,
                                    const AISkinParam* param, AISkinEngine* engine);
// The frame is NV21, the same for both.
KELO_API int64_t keloAISkinNetInit(const VImage* frame, AISkinEngine* engine);
KELO_API int64_t keloAISkinProcess(const VImage* frame, AISkinEngine* engine);
// Waits for the network.
KELO_API int64_t keloAISkinSyncState(AISkinEngine* engine);
// Waits for whatever is still running, on any thread, and clears the caller's pointer.
KELO_API int64_t keloAISkinReleaseEngine(AISkinEngine** engine);

#endif
