// What renderers around the tavrin engine need again and again: textures, framebuffers, their pixels, programs and
// dumps. All of it works in the OpenGL ES context that is current. Formats, types and targets are OpenGL's numbers.
#ifndef KELO_TAVRIN_GLUTILS_H
#define KELO_TAVRIN_GLUTILS_H

#include "kelo/tavrin.h"

#ifdef __cplusplus

namespace tavrin {

// A framebuffer and what is attached to it, as renderers keep it. Only the framebuffer and its size are read.
struct Framebuffer {
  const void* pFunctions = nullptr;
  uint32_t fbo = 0;
  uint32_t textureID = 0;
  uint32_t moreTextures[4] = {};
  uint32_t renderbufferID = 0;
  int32_t nNumMRT = 0;
  int32_t width = 0;
  int32_t height = 0;
  int32_t nRefCount = 0;
  uint8_t bNeedReleaseFBO = 0;
  uint8_t bNeedReleaseTexture = 0;
};
static_assert(sizeof(Framebuffer) == 56);
static_assert(offsetof(Framebuffer, width) == 40);

class KELO_EXPORT TavrinGlutils {
 public:
  // Textures are smooth between their pixels and constant beyond their edge. Pixels are GL_RGB, GL_RGBA, GL_LUMINANCE
  // or GL_LUMINANCE_ALPHA, with 8 bits a channel; the stride is that of their rows in bytes, or 0 without gaps.
  static uint32_t createTexture2D(const uint8_t* pixels, int width, int height, uint32_t format, int stride);
  static uint32_t createTexture2D(int width, int height, uint32_t internalFormat);
  static void createTexture2DMulti(uint32_t* textures, int count, int width, int height, uint32_t internalFormat);
  static void updateTexture2D(uint32_t texture, const uint8_t* pixels, int width, int height, uint32_t format,
                              int stride);
  static uint32_t createTexture3D(const uint8_t* pixels, int width, int height, int depth, uint32_t format);

  // Up to four more textures are drawn in the same pass. 0 or false where the processor can't draw into them. Those
  // with ION take external textures, which show a shared buffer.
  static uint32_t createFramebuffer(uint32_t texture, int width, int height, uint32_t* more, int count);
  static uint32_t createFramebufferION(uint32_t texture, int width, int height, uint32_t* more, int count);
  static uint32_t createFramebufferWithRenderbuffer(uint32_t texture, int width, int height, uint32_t& renderbuffer,
                                                    uint32_t* more, int count);
  static uint32_t createFramebufferMultiSample(int width, int height, int samples, uint32_t* colors, int count,
                                               uint32_t* depth);
  static bool bindFramebuffer(uint32_t fbo, uint32_t texture, uint32_t* more, int count);
  static bool bindFramebufferION(uint32_t fbo, uint32_t texture, uint32_t* more, int count);
  static void blitFramebuffer(SampleFramebuffer source, SampleFramebuffer destination, uint32_t filter);

  // Always four bytes to a pixel; format and type have no effect. What is returned is freed with delete[].
  static void readFramebuffer(uint8_t* pixels, uint32_t fbo, int width, int height, uint32_t format, uint32_t type);
  static uint8_t* readFramebuffer(uint32_t fbo, int width, int height, uint32_t format, uint32_t type);
  static void readFramebuffer(uint8_t* pixels, Framebuffer& framebuffer);
  static uint8_t* readFramebuffer(Framebuffer& framebuffer);
  static void readFramebufferByPBO(uint32_t buffer, uint32_t fbo, int width, int height, uint32_t format,
                                   uint32_t type);
  static void readTexture(uint8_t* pixels, SampleTexture& texture);
  static uint8_t* readTexture(SampleTexture& texture, uint32_t format, uint32_t type);
  static uint8_t* readTextureOES(SampleTexture& texture);

  // The program also when it doesn't work; the log says why.
  static uint32_t createShaderProgram(const char* vertexSource, const char* fragmentSource);
  // A quad over the whole target, for a program with `position` and `inputTextureCoordinate`.
  static bool createImageVAO(uint32_t program, uint32_t& vertexArray, uint32_t buffers[2], uint32_t& indices);

  // Types are 4 for RGBA and 18 for NV21, of pixels that hold Y, U and V.
  static int saveTextureToImage(uint32_t fbo, int width, int height, int type, const char* name);
  static void saveMem2NV21ImgFile(const char* path, const uint8_t* pixels, int width, int height);
  static void SaveBuffer2ImgFile(const char* path, const uint8_t* buffer, int width, int height, int channels);
  static void DumpSampleFbo(SampleFramebuffer* framebuffer, const char* name);
  static void DumpSampleTex(SampleTexture* texture, const char* name);
  static void DumpFace3D(TAVRIN_OFRA_MESH* head, const char* name);
  // Of a texture (0), a framebuffer (1) or a head (2), while camera.ozk.fb.in.dumpDideze3D is 1 for previews (frame
  // kind 0) or 2 for photos (1).
  static void DumpDatas(int kind, const void* data, int index, int frameKind, const char* name);
  static int DumpFile(VImage* image, const char* path);  // appended; 0, 4 for a strange format, 18 on failure
  static int DumpFile(const uint8_t* pixels, int width, int height, int format, const char* path);  // not here

  // The caller frees their first plane with free(). Without planes where there is no memory.
  static VImage CreateNV21(int width, int height);
  static VImage CreateYV12(int width, int height);
  static void NV212YV12(VImage nv21, VImage yv12);
  // Adds what `detailed` has more than `smooth` to an NV21 image. 3 for a missing plane, 4 for a pitch below the width.
  static int AddDetail(const VImage& detailed, const VImage& smooth, VImage& image);

  // These do nothing in this build.
  static void readFramebufferToCvMat(uint32_t fbo, int width, int height);
  static void readFramebufferToCvMatAndSave(uint32_t fbo, int width, int height, const char* folder, const char* name);
  static void readFramebufferToCvMatAndSave(SampleFramebuffer& framebuffer, const char* folder, const char* name);
  static void readFramebufferToCvMatAndSave(Framebuffer* framebuffer, const char* folder, const char* name);
  static void readFramebufferNV21ToCvMatAndSave(uint32_t fbo, int width, int height, const char* folder,
                                                const char* name);
  static uint8_t* createRGBADataByFile(const char* path, int* width, int* height, int* channels);
  static uint32_t createTextureByFile(const char* path, int* width, int* height);
  static uint32_t createTexture3DByFile(const char* path, int* width, int* height);
  static SampleTexture createTextureByFile(const char* path);
  // These only make a framebuffer around the texture, which is the caller's.
  static uint32_t readTextureToCvMatAndSave(uint32_t texture, int width, int height, const char* path);
  static uint32_t readTextureToCvMatAndSave(SampleTexture texture, const char* path);
};

}  // namespace tavrin

#endif

#endif
