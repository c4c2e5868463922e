// The runtime that carries out neural networks on the phone's processors. Statuses are 0 for success.
#pragma once

#include "kelo/api.h"

enum ZorpTensorType { kZorpBytes = 2, kZorpFloats = 8 };

KELO_API const char* zorpGetVersion(void);

KELO_API void* zorpNetCreate(void);
KELO_API int zorpNetSetPowerMode(void* net, int mode);
KELO_API int zorpNetSetFrequencyHint(void* net, int percent);
KELO_API int zorpNetSetInferenceType(void* net, int type);
KELO_API int zorpNetSetThreadsNum(void* net, int threads);
KELO_API int zorpNetLoadModelFromPath(void* net, const char* path);
KELO_API void* zorpNetCreateSession(void* net, const char* name);
KELO_API int zorpNetUnloadModel(void* net);  // sessions go on without it
KELO_API void zorpNetDestroy(void* net);     // its sessions and their tensors too

KELO_API void* zorpSessionGetInputTensor(void* session, const char* node);
KELO_API void* zorpSessionGetOutputTensor(void* session, const char* node);
KELO_API int zorpSessionWarmup(void* session);
KELO_API int zorpSessionRun(void* session);
KELO_API int zorpSessionCooldown(void* session);

KELO_API int zorpTensorGetBatch(const void* tensor);
KELO_API int zorpTensorGetHeight(const void* tensor);
KELO_API int zorpTensorGetWidth(const void* tensor);
KELO_API int zorpTensorGetChannel(const void* tensor);
// A tensor in the caller's memory, to load others from and into; the ones have no meaning yet.
KELO_API void* zorpTensorCreate(int batch, int height, int width, int channel, int one, int type, int alsoOne);
KELO_API void zorpTensorDestroy(void* tensor);
KELO_API void* zorpTensorGetHostBuffer(void* tensor);
KELO_API int zorpTensorUpload(void* sessionTensor, const void* hostTensor);
KELO_API int zorpTensorDownload(const void* sessionTensor, void* hostTensor);
KELO_API int zorpTensorGetZeroPoint(const void* tensor, int* zeroPoint);
KELO_API int zorpTensorGetScale(const void* tensor, float* scale);
