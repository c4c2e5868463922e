// Processes stored images with settings written as JSON; see kelo_fenx_tool_schema.json.
#ifndef KELO_FENX_AGTOOL_H
#define KELO_FENX_AGTOOL_H

#include "kelo/fenx.h"

typedef struct AGToolConfig {
  void* memAllocator;    // null: the heap
  const char* confPath;  // a small text that names the phone's configuration files
  const char* dumpPath;
  const char* dumpPrefix;
  const uint8_t* cpuMask;
  int32_t logLevel;
  int32_t usage;  // the create parameter's bokehMode
  uint32_t ability;
  uint32_t reserved;
} AGToolConfig;
KELO_LAYOUT(sizeof(AGToolConfig) == 56);
KELO_LAYOUT(offsetof(AGToolConfig, logLevel) == 40);

enum AGToolSlot {
  kAGToolIn,
  kAGToolOut,
  kAGToolCompanionIn,
  kAGToolCompanionOut,
  kAGToolDepth,
  kAGToolSlots,
};

// Returns a KeloFenxResult; the handle is null on failure.
KELO_API int32_t keloFenxAGToolInit(void** handle, const AGToolConfig* config);
// Images without a size are left out; in and out are needed. The text has at most 65536 bytes; null: only defaults.
KELO_API int32_t keloFenxAGToolProcess(void* handle, const VImageF images[kAGToolSlots], const char* json);
KELO_API int32_t keloFenxAGToolUninit(void* handle);  // and releases the handle

// Returns how many bytes the schema takes with its terminating zero, which a null buffer only asks for; -3 for a bad
// size, -9 when the buffer is too small, -18 when there is no schema.
KELO_API int32_t keloFenxAGToolGetJsonSchema(char* buffer, int32_t size);

#endif
