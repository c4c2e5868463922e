// The engine for makeup in three dimensions: gloss, shimmer, light, artwork and lashes on heads, and brightened eyes.
// It paints on a texture, in the caller's OpenGL ES context.
//
//   Dideze3DHandle* handle = Dideze3D_Create();
//   Dideze3D_UpdateTemplate(handle, templates, count);               // again whenever one changes
//   Dideze3D_Init(handle);                                           // the context is current from here on
//   Dideze3D_SetParam(handle, DIDEZE3D_PARAM_KEY_FACE_PARAM, &levels, -1);
//   Dideze3D_SetParam(handle, DIDEZE3D_PARAM_KEY_LEVEL_OUTPUT, &fitted, 0);
//   Dideze3D_SetFaceOutline(handle, &outlines, width, height);
//   Dideze3D_SetFace3D(handle, heads, headCount, width, height);
//   Dideze3D_Process(handle, input, output, yuvOutput);
//   Dideze3D_Uninit(handle);
//   Dideze3D_Destroy(handle);
//
// Functions return 0, or -1 for a missing argument, -2 out of memory, 2 for an invalid value, 4 where the graphics
// processor fails. A handle serves one thread at a time.
#ifndef KELO_DIDEZE3D_H
#define KELO_DIDEZE3D_H

#include "kelo/face_beauty.h"
#include "kelo/gl_texture.h"
#include "kelo/makeup_template.h"

typedef struct Dideze3DHandle Dideze3DHandle;

enum { DIDEZE3D_MAX_FACES = 3, DIDEZE3D_MAX_TEMPLATES = 4 };

enum Dideze3DParamKey {
  DIDEZE3D_PARAM_KEY_LIGHT_DIR = 256,     // six floats, which nothing reads yet
  DIDEZE3D_PARAM_KEY_INPUT_TYPE = 257,    // Dideze3DImageType
  DIDEZE3D_PARAM_KEY_OUTPUT_TYPE = 258,   // Dideze3DImageType
  DIDEZE3D_PARAM_KEY_INPUT_ION = 259,     // 2: the input is an external texture, 1: one that gives YUV
  DIDEZE3D_PARAM_KEY_OUTPUT_ION = 260,    // 1: the output is a shared YUV buffer, else 0
  DIDEZE3D_PARAM_KEY_FRAME_TYPE = 261,    // 0: a photo, 1: a preview
  DIDEZE3D_PARAM_KEY_FACE_PARAM = 262,    // MakeupParam: what a face asks for; index -1 stands for all faces
  DIDEZE3D_PARAM_KEY_LEVEL_OUTPUT = 263,  // MakeupLevelOutput: how much of it the makeup engine allows
  DIDEZE3D_PARAM_KEY_MASK_TYPE = 264,     // 0: the skin mask is 255 on skin, 1: it is 0 there
};

// What the channels of a texture hold. The fourth says where lipstick is: the less, the more.
enum Dideze3DImageType { DIDEZE3D_RGBA = 0, DIDEZE3D_YVU = 1, DIDEZE3D_YUV = 2 };

enum Dideze3DExternalData { DIDEZE3D_DATA_LUMA = 0, DIDEZE3D_DATA_CHROMA = 1, DIDEZE3D_DATA_SKIN_MASK = 3 };

// A head as the phone's face reconstruction fits it. Triangles have vertices counted from 1.
typedef struct DIDEZE3D_OFRA_MESH {
  const float* pVertices;  // three values a vertex
  const float* pReserved;
  const float* pNormals;             // three values a vertex
  const float* pTextureCoordinates;  // two values a vertex
  int32_t iVertexNum;                // 3144
  const uint32_t* pTriangles;
  int32_t iTriangleNum;  // 1479
  float rotation[3];     // its length is the angle in radians
  float translation[3];
  float reserved[9];
  float projection[12];     // three rows; what they give is divided by its last value
  float imageTransform[6];  // then two rows lead into the picture
  const uint32_t* pLashTriangles;
  const float* pLashVertices;
  int32_t iLashVertexNum;    // 306
  int32_t iLashTriangleNum;  // 512
  const float* pLashTextureCoordinates;
} DIDEZE3D_OFRA_MESH;
KELO_LAYOUT(sizeof(DIDEZE3D_OFRA_MESH) == 216);
KELO_LAYOUT(offsetof(DIDEZE3D_OFRA_MESH, rotation) == 52);
KELO_LAYOUT(offsetof(DIDEZE3D_OFRA_MESH, pLashTriangles) == 184);

// Takes levels from 0 to 4 and returns 1 for others. From 3 on, every call leaves a line in the log.
KELO_API int32_t Dideze3D_SetLogLevel(uint32_t level);
KELO_API const FBVersionInfo* Dideze3D_GetVersion(void);

// Null on failure. The pool may be null.
KELO_API Dideze3DHandle* Dideze3D_Create_EXT(void* pool);
KELO_API Dideze3DHandle* Dideze3D_Create(void);
KELO_API int32_t Dideze3D_Destroy(Dideze3DHandle* handle);

// A set takes the place of all templates for the same parts of the face. Flat templates are passed over, and so is a
// damaged set.
KELO_API int32_t Dideze3D_UpdateTemplate(Dideze3DHandle* handle, const MakeupTemplate* templates, int32_t count);
KELO_API int32_t Dideze3D_SetParam(Dideze3DHandle* handle, uint32_t key, const void* value, int32_t index);

// What these set is forgotten by Uninit; before Init they do nothing. External data stays the caller's: Process reads
// it until other data takes its place.
KELO_API int32_t Dideze3D_Init(Dideze3DHandle* handle);
KELO_API int32_t Dideze3D_Uninit(Dideze3DHandle* handle);
KELO_API int32_t Dideze3D_SetFaceOutline(Dideze3DHandle* handle, const VOUTLINES* outlines, int32_t width,
                                         int32_t height);
// No heads may be null: that returns -1, too, but forgets the last ones.
KELO_API int32_t Dideze3D_SetFace3D(Dideze3DHandle* handle, const DIDEZE3D_OFRA_MESH* heads, int32_t count,
                                    int32_t width, int32_t height);
KELO_API int32_t Dideze3D_SetExternalData(Dideze3DHandle* handle, const uint8_t* data, int32_t width, int32_t height,
                                          int32_t stride, int32_t type);
KELO_API int32_t Dideze3D_SetExternalTexture(Dideze3DHandle* handle, int32_t textureID, int32_t width, int32_t height,
                                             int32_t type);

// Whether a photo wants heads that fit the whole face: artwork is to be bent over one of them.
KELO_API int32_t Dideze3D_IsEnableFaceWhole3D(Dideze3DHandle* handle, int32_t faceCount, int32_t* isEnabled);

// The input and the output may be one texture. An output without a framebuffer gets one. The third record may be all 0.
// Else it has a framebuffer, is half as wide, and gets the picture as NV21, four bytes to a pixel, with the luma in its
// left half and the chroma in the upper right quarter.
KELO_API int32_t Dideze3D_Process(Dideze3DHandle* handle, GLTextureArg input, GLFramebufferArg output,
                                  GLFramebufferArg yuvOutput);

#endif
