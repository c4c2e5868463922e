// The image record of the phone's large depth network.
#pragma once

#include "kelo/image.h"

struct VImageEx {
  VImage image;
  uint32_t scanline[4];  // rows of each plane
  uint32_t size[4];      // the first: bytes of the whole buffer
  int32_t fd[4];
  uint64_t reserved;
};
KELO_LAYOUT(sizeof(VImageEx) == 120);
