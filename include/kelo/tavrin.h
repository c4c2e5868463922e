// The engine that bends pictures on the graphics processor: by the mesh of a reshaped photo, by heads whose profiles
// change, and by points that move in a preview.
//
//   TavrinFilter* engine = keloTavrinFilterCreate();
//   keloTavrinFilterInit(engine, TAVRIN_FILTER_SIDE_FACE_DEFORM);
//   keloTavrinFilterSetParam(engine, TAVRIN_PARAM_KEY_FRAME_TYPE, &frameType);  // and the others, whenever they change
//   keloTavrinFilterSetFaceOutline(engine, &outlines, faces, width, height);    // what there is of these three
//   keloTavrinFilterSetFace3D(engine, heads, faces, width, height);
//   keloTavrinFilterSetCapWarpPnt(engine, &mesh);
//   keloTavrinFilterProcess(engine, input, output);
//   keloTavrinFilterUninit(engine);
//   keloTavrinFilterDestroy(engine);
//
// From Init to Uninit one OpenGL ES context is the thread's current one; its state comes back after each call. Create
// and Destroy need none. Outlines and heads are copied. All else that is set for a frame stays the caller's, has to
// live until that is processed, and is forgotten then.
//
// Functions return 0, or 1 where the graphics processor fails, 2 for a bad value, 4 for a missing engine or record.
#ifndef KELO_TAVRIN_H
#define KELO_TAVRIN_H

#ifdef __cplusplus
#include <memory>
#endif

#include "kelo/face_shape.h"
#include "kelo/faces.h"
#include "kelo/gl_texture.h"

enum { TAVRIN_MAX_FACES = 3 };

typedef enum _TavrinFilterType { TAVRIN_FILTER_SIDE_FACE_DEFORM = 0 } TavrinFilterType;

// Values are int32_t. The levels are three of them: a higher nose, to 100, a fuller mouth and chin, from -100 to 100.
typedef enum TAVRIN_PARAM_KEY {
  TAVRIN_PARAM_KEY_INPUT_TYPE = 257,  // a TavrinImageType
  TAVRIN_PARAM_KEY_OUTPUT_TYPE = 258,
  TAVRIN_PARAM_KEY_ORIENTATION = 259,  // of the phone: 0, 90, 180 or 270
  TAVRIN_PARAM_KEY_FRAME_TYPE = 260,   // 0: a preview, 1: a photo
  TAVRIN_PARAM_KEY_FACE3D_LEVELS = 261,
  TAVRIN_PARAM_KEY_INPUT_ION = 262,  // a TavrinImageLocation
  TAVRIN_PARAM_KEY_OUTPUT_ION = 263,
  TAVRIN_PARAM_KEY_COMPLEXITY = 264,  // 0 to 2; without effect
  TAVRIN_PARAM_KEY_LUT_TYPE = 274     // 1: only the luma of details comes back
} TAVRIN_PARAM_KEY;

enum TavrinImageType {
  TAVRIN_IMAGE_RGBA = 0,
  TAVRIN_IMAGE_YUV = 1,  // an input holds V before U, as NV21 does, an output U before V
  TAVRIN_IMAGE_NV12 = 2,
  TAVRIN_IMAGE_RGBA_HALF_FLOAT = 3
};

enum TavrinImageLocation {
  TAVRIN_LOCATION_TEXTURE = 0,
  TAVRIN_LOCATION_YUV_BUFFER = 1,       // a shared buffer; needs GL_EXT_YUV_target
  TAVRIN_LOCATION_EXTERNAL_TEXTURE = 2  // for inputs only
};

typedef enum _TavrinExternalDataType {
  TAVRIN_DATA_CHROMA_TEXTURE = 3,  // of an input whose texture holds the luma: half as large, V in red and U in alpha
  TAVRIN_DATA_SMALL_SOURCE = 5,    // a small picture before it was retouched, whose alpha says how much detail returns
  TAVRIN_DATA_SMALL_RESULT = 6,    // and after that: it gets the input's details
  TAVRIN_DATA_SMALL_SOURCE_2 = 7,  // the same as 5
  TAVRIN_DATA_SMALL_RESULT_2 = 8,  // the same as 6
  TAVRIN_DATA_COMPANION = 9,       // grey pictures of any size that are bent like the photo
  TAVRIN_DATA_COMPANION_2 = 10
} TavrinExternalDataType;

typedef enum _TavrinExternalBufferType { TAVRIN_BUFFER_SHINE_POINTS = 0 } TavrinExternalBufferType;

// Before the points: eight int32_t, of which the first three are 1.0.1 or 1.0.2 and the last one counts the points.
// Each has x and y in the output's pixels and, in 1.0.1, four more bytes.
enum { TAVRIN_SHINE_HEADER_BYTES = 32 };

typedef struct TavrinFilterVersion {
  int32_t major;
  int32_t minor;
  int32_t patch;
  const char* version;
  const char* build;
} TavrinFilterVersion;
KELO_LAYOUT(sizeof(TavrinFilterVersion) == 32);

// The first one's number of faces isn't read. The second one shows the engine's memory, until it gets other outlines.
// C++ callers link to functions that carry these names.
#ifdef __cplusplus
struct TAVRIN_OUTLINE_OUTPUT : VOUTLINES {};
struct TAVRIN_FB_FACEOUTLINES : VOUTLINES {};
#else
typedef VOUTLINES TAVRIN_OUTLINE_OUTPUT;
typedef VOUTLINES TAVRIN_FB_FACEOUTLINES;
#endif

// How the faces of a preview move. Each has its own points, (x, y) in pixels; all share the triangles.
typedef struct TAVRIN_DEFORM_PNT {
  const int32_t* pSourcePoints;
  const int32_t* pTargetPoints;
  int32_t iPtNumOneFace;
  const uint32_t* pTriangles;
  int32_t iTriNums[TAVRIN_MAX_FACES];
  int32_t iReserved[3];
  int32_t iFaceNum;
  int32_t iReserved2;
} TAVRIN_DEFORM_PNT;
KELO_LAYOUT(sizeof(TAVRIN_DEFORM_PNT) == 64);
KELO_LAYOUT(offsetof(TAVRIN_DEFORM_PNT, iFaceNum) == 56);

// Where a lens shows the nodes of an even grid: the x of all nodes, row by row, then their y.
typedef struct TAVRIN_DCMesh {
  int32_t bEnable;
  int32_t iMode;     // 0 to 2
  int32_t iColumns;  // at most one for 16 pixels
  int32_t iRows;
  int32_t iReserved[2];
  double dSpacing;  // of the nodes, in pixels
  const double* pGrid;
  const void* pGrid2;  // not null, and not read
} TAVRIN_DCMesh;
KELO_LAYOUT(sizeof(TAVRIN_DCMesh) == 48);
KELO_LAYOUT(offsetof(TAVRIN_DCMesh, pGrid) == 32);

// A head in three dimensions, as the phone's face reconstruction gives it.
typedef struct TAVRIN_OFRA_MESH {
  const float* pVertices;
  const float* pNormals;
  const float* pTextureCoordinates;
  const uint32_t* pTriangles;  // of vertices counted from 1
  const uint32_t* pExtraTriangles;
  int32_t iModelVerticesNum;       // 3144
  int32_t iModelTriangleNum;       // 6120
  int32_t iModelExtraTriangleNum;  // 94
  float fRotation[3];
  float fTranslation[3];
  float fProjection[12];  // three rows of four; what they give is divided by its last value
  float fExtraMatrix[6];  // two rows of three, after that
  const int32_t* pLandmarks;
  int32_t iLandmarkNum;
} TAVRIN_OFRA_MESH;
KELO_LAYOUT(sizeof(TAVRIN_OFRA_MESH) == 168);
KELO_LAYOUT(offsetof(TAVRIN_OFRA_MESH, fProjection) == 76);

typedef struct TavrinFilter TavrinFilter;

KELO_API TavrinFilterVersion keloTavrinFilterGetVersion(void);
// Errors are logged from level 1 on, progress from 3 on. The first takes levels from 0 to 4 and returns 1 for others.
KELO_API int32_t keloTavrinFilterSetLogLevel(int32_t level);
KELO_API void TAVRINFILTER_SetDebugLevel(long level);
KELO_API int32_t TAVRINFILTER_GetDebugLevel(void);

KELO_API TavrinFilter* keloTavrinFilterCreate(void);  // null without memory
KELO_API int32_t keloTavrinFilterDestroy(TavrinFilter* engine);
KELO_API int32_t keloTavrinFilterInit(TavrinFilter* engine, TavrinFilterType type);
KELO_API int32_t keloTavrinFilterUninit(TavrinFilter* engine);

KELO_API int32_t keloTavrinFilterSetParam(TavrinFilter* engine, int32_t key, void* value);
KELO_API int32_t keloTavrinFilterSetFaceOutline(TavrinFilter* engine, const TAVRIN_OUTLINE_OUTPUT* outlines,
                                                int32_t nFaceNum, int32_t nWidth, int32_t nHeight);
KELO_API int32_t keloTavrinFilterGetFaceOutlineRlt(TavrinFilter* engine, TAVRIN_FB_FACEOUTLINES* outlines);
// Heads follow in the outlines' order. Those that can't be one are left alone, and the result is 0 all the same.
KELO_API int32_t keloTavrinFilterSetFace3D(TavrinFilter* engine, const TAVRIN_OFRA_MESH* heads, int32_t nFaceNum,
                                           int32_t nWidth, int32_t nHeight);
KELO_API int32_t keloTavrinFilterSetDeformPnt(TavrinFilter* engine, const TAVRIN_DEFORM_PNT* points);
KELO_API int32_t keloTavrinFilterSetDistortMesh(TavrinFilter* engine, const TAVRIN_DCMesh* mesh);
KELO_API int32_t keloTavrinFilterSetCapWarpPnt(TavrinFilter* engine, const TAVRIN_WARP_PNT* mesh);
// Turns the points of a mesh, in place, as a frame of this size is turned: by 90, 180 or 270 degrees, then over its
// vertical axis (mirror 0 or 180), its horizontal one (90 or 270) or none.
KELO_API int32_t keloTavrinFilterRotateWarpPnt(TavrinFilter* engine, TAVRIN_WARP_PNT* mesh, int32_t rotation,
                                               int32_t mirror, int32_t width, int32_t height);

// A texture stays until another one takes its place, or until Uninit.
KELO_API int32_t keloTavrinFilterSetExternalTexture(TavrinFilter* engine, int32_t textureID, int32_t nWidth,
                                                    int32_t nHeight, TavrinExternalDataType type);
// What else belongs to a frame. The bent companions and the moved shine points can be had after Process, in buffers of
// the same size.
KELO_API int32_t keloTavrinFilterSetExternalData(TavrinFilter* engine, uint8_t* data, int32_t nWidth, int32_t nHeight,
                                                 int32_t nStride, TavrinExternalDataType type);
KELO_API int32_t keloTavrinFilterGetInternalData(TavrinFilter* engine, uint8_t* data, int32_t nWidth, int32_t nHeight,
                                                 int32_t nStride, TavrinExternalDataType type);
KELO_API int32_t keloTavrinFilterSetExternalBuffer(TavrinFilter* engine, uint8_t* data, int32_t iBufferSize,
                                                   TavrinExternalBufferType type);
KELO_API int32_t keloTavrinFilterGetInternalBuffer(TavrinFilter* engine, uint8_t* data, int32_t iBufferSize,
                                                   TavrinExternalBufferType type);

KELO_API int32_t keloTavrinFilterProcess(TavrinFilter* engine, GLTextureArg input, GLFramebufferArg output);

#ifdef __cplusplus

namespace kelo {
struct TavrinEngine;
}

namespace tavrin {

struct SampleTexture {
  int32_t nWidth;
  int32_t nHeight;
  uint32_t textureID;
};
static_assert(sizeof(SampleTexture) == 12);

struct SampleFramebuffer {
  uint32_t fbo;
  int32_t nWidth;
  int32_t nHeight;
  uint32_t textureID;
};
static_assert(sizeof(SampleFramebuffer) == 16);

// The same engine for C++. Its functions do what those above do.
class KELO_EXPORT TavrinFilterInterface {
 public:
  TavrinFilterInterface();
  virtual ~TavrinFilterInterface();

  static TavrinFilterVersion GetVersion();
  static int SetLogLevel(int level);

  int init(_TavrinFilterType type);
  int release();  // 2 when it wasn't initialised

  int setParameter(int key, void* value);
  // All but the orientation, the input's location and the LUT type.
  int getParameter(int key, void* value);
  int setFaceOutlines(const TAVRIN_OUTLINE_OUTPUT* outlines, int nFaceNum, int nWidth, int nHeight);
  int getFaceOutlineRlt(TAVRIN_FB_FACEOUTLINES* outlines);
  int setFace3D(const TAVRIN_OFRA_MESH* heads, int nFaceNum, int nWidth, int nHeight);
  int setDeformPnt(const TAVRIN_DEFORM_PNT* points);
  int setDistortMesh(const TAVRIN_DCMesh* mesh);
  int setWarpPnt(const TAVRIN_WARP_PNT* mesh);

  int setExternalTexture(SampleTexture texture, _TavrinExternalDataType type);
  int setExternalData(unsigned char* data, int nWidth, int nHeight, int nStride, _TavrinExternalDataType type);
  int getExternalData(unsigned char* data, int nWidth, int nHeight, int nStride, _TavrinExternalDataType type);
  int setExternalBuffer(unsigned char* data, int iBufferSize, _TavrinExternalBufferType type);
  int getExternalBuffer(unsigned char* data, int iBufferSize, _TavrinExternalBufferType type);

  // An output without a framebuffer gets the engine's. The second output, half as wide, may be left out: it gets the
  // picture as NV21, four bytes to a pixel, with the luma in its left half and the chroma in the upper right quarter.
  int run(SampleTexture& input, SampleFramebuffer& output, SampleFramebuffer second);

 private:
  std::unique_ptr<kelo::TavrinEngine> engine_;
};

}  // namespace tavrin

#endif

#endif
