// Textures of OpenGL ES as callers hand them to the engines that paint there.
#ifndef KELO_GL_TEXTURE_H
#define KELO_GL_TEXTURE_H

#include "kelo/api.h"

typedef struct GLTextureArg {
  uint32_t reserved;
  uint32_t textureID;
  int32_t width;
  int32_t height;
} GLTextureArg;
KELO_LAYOUT(sizeof(GLTextureArg) == 16);

typedef struct GLFramebufferArg {
  uint32_t fbo;  // 0: one of the engine
  uint32_t textureID;
  int32_t width;
  int32_t height;
} GLFramebufferArg;
KELO_LAYOUT(sizeof(GLFramebufferArg) == 16);

#endif
