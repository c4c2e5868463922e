// The phone's service that measures depth from one picture. Functions return 0 on success.
#pragma once

#include "kelo/fenx.h"

struct SpeCreateParam {
  void* allocator;
  const char* confPath;
  const char* dumpPath;
  const char* dumpPrefix;
  uint64_t reserved;
  int32_t logLevel;
};
// Four pointers and the 64-bit field fill 40 bytes and logLevel ends at 44, so four bytes of
// padding at the end bring the size to 48.
KELO_LAYOUT(sizeof(SpeCreateParam) == 48);

struct SpeInitParam {
  // The 8 comes from a default member initializer, so `SpeInitParam param{}` sets it, but clearing
  // the record with memset afterwards would wipe it out. The other members have no default, and a
  // plain local declaration leaves them indeterminate.
  uint32_t fixed = 8;
  uint32_t reserved;
  int32_t width;
  int32_t height;
  uint32_t format;
};
KELO_LAYOUT(sizeof(SpeInitParam) == 20);

struct SpeProcParam {
  int32_t devRotation;
  int32_t width;  // of the photo
  int32_t height;
  float uiZoom;
  VImageF image;
};
// The four leading fields take 16 bytes, which leaves 128 for the image.
KELO_LAYOUT(sizeof(SpeProcParam) == 144);

struct SpeDepthResult {
  uint32_t isPresent;
  VImage depth;  // gray, smaller where it is nearer; it stays the library's
  uint8_t reserved[72];
};
KELO_LAYOUT(sizeof(SpeDepthResult) == 144);
// isPresent ends at byte 4, and alignment moves the image to byte 8. With 64 bytes of image and 72
// reserved, that gives the 144 above.
KELO_LAYOUT(offsetof(SpeDepthResult, depth) == 8);

inline constexpr uint32_t kSpeKeyGetDepResult = 0x20103;

KELO_API void* keloSpeCreate(const SpeCreateParam* param);
KELO_API int32_t keloSpeSetDebugLevel(void* handle, int32_t level);
KELO_API int32_t keloSpeSetParam(void* handle, uint32_t key, const void* value);
KELO_API int32_t keloSpeGetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t keloSpeInit(void* handle, const SpeInitParam* param);
KELO_API int32_t keloSpeProcess(void* handle, const SpeProcParam* param);
KELO_API int32_t keloSpeAbort(void* handle);
KELO_API int32_t keloSpeUninit(void* handle);
KELO_API int32_t keloSpeDestroy(void* handle);
KELO_API int32_t keloSpeGetLastError(void* handle);
KELO_API const VVersion2* keloSpeGetVersion();
