// The engine that lays soft light and shadow over faces on the graphics processor; they turn with the head.
//
//   Rezuruzazoda3RHandle* engine = Rezuruzazoda3R_Create();
//   Rezuruzazoda3R_SetParam(engine, REZURUZAZODA3R_PARAM_KEY_FACE_LEVEL, &level, -1);  // and others
//   Rezuruzazoda3R_Init(engine);
//   Rezuruzazoda3R_SetFaceOutline(engine, &outlines, width, height);
//   Rezuruzazoda3R_SetFace3D(engine, heads, faces, width, height);
//   Rezuruzazoda3R_SetExternalData(engine, skin, width, height, stride, REZURUZAZODA3R_DATA_SKIN);
//   Rezuruzazoda3R_SetExternalData(engine, luma, width, height, stride, REZURUZAZODA3R_DATA_LUMA);
//   Rezuruzazoda3R_Process(engine, input, output, none);  // any number of frames, each with what is new about it
//   Rezuruzazoda3R_Uninit(engine);
//   Rezuruzazoda3R_Destroy(engine);
//
// From Init to Uninit one OpenGL ES context is the thread's current one; its state comes back after each call. Outlines
// and heads are copied. All other data and textures stay the caller's, and are used until others take their place.
//
// Functions return 0, or 2 for a bad value, 4 where the graphics processor fails or Init is missing, -1 for a missing
// engine or record.
#ifndef KELO_REZURUZAZODA3R_H
#define KELO_REZURUZAZODA3R_H

#include "kelo/face_beauty.h"
#include "kelo/faces.h"
#include "kelo/gl_texture.h"

enum { REZURUZAZODA3R_MAX_FACES = 5 };

// Values are uint32_t, but for the levels. Types, locations and the frame's kind count from the next Init on.
typedef enum REZURUZAZODA3R_PARAM_KEY {
  REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE = 257,  // 0: RGBA, 1: YUV, 2: RGBA with half floats
  REZURUZAZODA3R_PARAM_KEY_OUTPUT_TYPE = 258,
  REZURUZAZODA3R_PARAM_KEY_INPUT_ION = 259,   // 0: a texture, 1: a shared YUV buffer, 2: an external texture
  REZURUZAZODA3R_PARAM_KEY_OUTPUT_ION = 260,  // 0 or 1
  REZURUZAZODA3R_PARAM_KEY_FRAME_TYPE = 261,  // 1: light isn't kept to the skin mask
  REZURUZAZODA3R_PARAM_KEY_FACE_LEVEL = 262,  // a REZURUZAZODA3R_FACE_LEVEL
  REZURUZAZODA3R_PARAM_KEY_MASK_TYPE = 263    // what the mask has on skin. 0: 0, 1: 255
} REZURUZAZODA3R_PARAM_KEY;

typedef enum REZURUZAZODA3R_DATA_TYPE {
  REZURUZAZODA3R_DATA_LUMA = 0,
  REZURUZAZODA3R_DATA_CHROMA = 1,  // as a texture for YUV: half as large, V in red and U in alpha; else without effect
  REZURUZAZODA3R_DATA_SKIN = 3     // a mask of any size; without effect as a texture
} REZURUZAZODA3R_DATA_TYPE;

// From 0 to 100. More counts as 100; above INT32_MAX lie negative numbers, which count as 0.
typedef struct REZURUZAZODA3R_FACE_LEVEL {
  uint32_t light;
  uint32_t shadow;
} REZURUZAZODA3R_FACE_LEVEL;
KELO_LAYOUT(sizeof(REZURUZAZODA3R_FACE_LEVEL) == 8);

// A head in three dimensions, as the phone's face reconstruction gives it.
typedef struct REZURUZAZODA3R_FACE_MESH {
  const float* pVertices;
  const float* pNormals;
  const float* pTextureCoordinates;
  const void* pReserved1;
  int32_t iVertexNum;  // 3144
  int32_t iReserved1;
  const void* pReserved2[3];
  const uint32_t* pTriangles;  // of vertices counted from 1
  const void* pReserved3;
  int32_t iTriangleNum;  // 6120
  int32_t iReserved2;
  float fRotation[3];  // its length is the angle in radians
  float fTranslation[3];
  float fReserved[9];
  float fProjection[12];     // three rows of four; what they give is divided by its last value
  float fImageTransform[6];  // two rows of three, after that
  int32_t iReserved3;
  const void* pReserved4[2];
  int32_t iReserved4[2];
} REZURUZAZODA3R_FACE_MESH;
KELO_LAYOUT(sizeof(REZURUZAZODA3R_FACE_MESH) == 248);
KELO_LAYOUT(offsetof(REZURUZAZODA3R_FACE_MESH, pTriangles) == 64);
KELO_LAYOUT(offsetof(REZURUZAZODA3R_FACE_MESH, fRotation) == 88);
KELO_LAYOUT(offsetof(REZURUZAZODA3R_FACE_MESH, fProjection) == 148);

typedef struct Rezuruzazoda3RHandle Rezuruzazoda3RHandle;

// Takes 0 to 4, returns 1 for others. Errors are logged from 1 on, progress from 3 on, as in all engines for faces.
KELO_API int32_t Rezuruzazoda3R_SetLogLevel(int32_t level);
KELO_API const FBVersionInfo* Rezuruzazoda3R_GetVersion(void);

// Null without memory. The pool isn't used.
KELO_API Rezuruzazoda3RHandle* Rezuruzazoda3R_Create(void);
KELO_API Rezuruzazoda3RHandle* Rezuruzazoda3R_Create_EXT(void* pool);
KELO_API int32_t Rezuruzazoda3R_Destroy(Rezuruzazoda3RHandle* engine);
KELO_API int32_t Rezuruzazoda3R_Init(Rezuruzazoda3RHandle* engine);
KELO_API int32_t Rezuruzazoda3R_Uninit(Rezuruzazoda3RHandle* engine);

// Only levels belong to a face: below 0 to all, above 4 to none.
KELO_API int32_t Rezuruzazoda3R_SetParam(Rezuruzazoda3RHandle* engine, int32_t key, const void* value, int32_t face);
// Outlines have 103 points and 10 confidences, and heads follow in their order. Faces that don't fit are left alone,
// and the result is 0 all the same. Width and height are those of the picture in whose pixels they lie.
KELO_API int32_t Rezuruzazoda3R_SetFaceOutline(Rezuruzazoda3RHandle* engine, const VOUTLINES* outlines, int32_t width,
                                               int32_t height);
// No heads may be null: that returns -1, too, but forgets the last ones.
KELO_API int32_t Rezuruzazoda3R_SetFace3D(Rezuruzazoda3RHandle* engine, const REZURUZAZODA3R_FACE_MESH* heads,
                                          int32_t faces, int32_t width, int32_t height);
KELO_API int32_t Rezuruzazoda3R_SetExternalData(Rezuruzazoda3RHandle* engine, const uint8_t* data, int32_t width,
                                                int32_t height, int32_t stride, int32_t type);
KELO_API int32_t Rezuruzazoda3R_SetExternalTexture(Rezuruzazoda3RHandle* engine, int32_t textureID, int32_t width,
                                                   int32_t height, int32_t type);

// The second output may be all 0. Else it has a framebuffer, is half as wide, and gets the picture as NV21, four bytes
// to a pixel, with the luma in its left half and the chroma in the upper right quarter.
KELO_API int32_t Rezuruzazoda3R_Process(Rezuruzazoda3RHandle* engine, GLTextureArg input, GLFramebufferArg output,
                                        GLFramebufferArg second);

#endif
