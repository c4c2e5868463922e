// The camera stack's library for 3-D colour tables: 17 x 17 x 17 nodes, the red one changing slowest, blue fastest. A
// table is a BGR image record 17 wide and 289 high.
#pragma once

#include "kelo/image.h"

enum { kLutNodes = 17, kLutTableBytes = kLutNodes * kLutNodes * kLutNodes * 3 };

typedef struct OzkLutVersion {
  uint32_t version[4];
  const char* name;
  const char* build;
} OzkLutVersion;

KELO_API const OzkLutVersion* OZKCT_LUT_GetVersion(void);
// All return 0 on success. A weight of 1 gives table a, 0 table b; the scale is not used here.
KELO_API int32_t OZKCT_LUT_smooth(const VImage* a, const VImage* b, VImage* out, float weight, float scale);
// The table that does what a does and then what b does.
KELO_API int32_t OZKCT_LUT_merge(const VImage* a, const VImage* b, VImage* out);
// Recolours an NV21, YV12 or P010 image; source and target may be one.
KELO_API int32_t OZKCT_LUT_process(const VImage* table, const VImage* source, VImage* target);
