// The phone's library of frames that lie in memory and on the graphics processor at once.
#ifndef PHONE_OZK_MEM_SHARE_H
#define PHONE_OZK_MEM_SHARE_H

#include "kelo/image.h"

// For a frame of one of the formats in kelo/image.h. Null on failure. What else is asked of it needs the GL context
// that is current now.
KELO_API void* ozkMemShareCreate(int32_t width, int32_t height, uint32_t format);
KELO_API int32_t ozkMemShareDestroy(void* buffer);
// The external texture that shows it, 0 on failure. Shaders write luma, V and U there, whatever their order in memory.
KELO_API int32_t ozkMemShareGetTextureID(void* buffer);
// Copies it into an image of its size and format. 0 on success.
KELO_API int32_t ozkMemShareGetData(void* buffer, const VImage* image);

// Nobody calls these here, and only their names are known.
KELO_API void ozkMemShareSetData(void);
KELO_API void ozkMemShareGetFramebufferID(void);
KELO_API void ozkMemShareLockData(void);
KELO_API void ozkMemShareUnlockData(void);
KELO_API void ozkMemShareGetBufferFD(void);
KELO_API void ozkMemShareGetVersion(void);

#endif
