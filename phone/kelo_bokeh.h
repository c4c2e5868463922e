// The phone's library that blurs a photo by its depth, and finds the lights that become discs in the blur. Values of
// parameters are handed over by their address, which the library may read until the handle is destroyed. Functions
// return 0 on success.
#pragma once

#include "kelo/fenx.h"

struct BokehPlane {
  uint8_t* data;
  uint32_t stride;  // bytes from one row to the next
  uint32_t reserved[3];
};

struct BokehImage {
  uint32_t format;
  int32_t width;
  int32_t height;
  uint32_t reserved;
  BokehPlane planes[4];
};
KELO_LAYOUT(sizeof(BokehImage) == 112);
KELO_LAYOUT(offsetof(BokehImage, planes) == 16);

// int32_t where nothing else is said.
enum BokehKey : uint32_t {
  VBOKEH_KEY_FRAME_TYPE = 0x101,       // 1 searches for lights, 2 blurs
  VBOKEH_KEY_FOCUS_POINT = 0x201,      // two int32_t
  VBOKEH_KEY_MAX_BLUR_RADIUS = 0x202,  // 0 to 100
  VBOKEH_KEY_FOCAL_LENGTH = 0x203,
  VBOKEH_KEY_FACE_INFO = 0x210,  // KeloFenxFaces
  VBOKEH_KEY_IMG_ORIENT = 0x211,
  VBOKEH_KEY_IS_FRONT = 0x212,
  VBOKEH_KEY_IS_FLIP = 0x213,
  VBOKEH_KEY_SPOT_SCENE = 0x301,
  VBOKEH_KEY_SPOT_THRESH_DAY = 0x302,
  VBOKEH_KEY_SPOT_THRESH_NIGHT = 0x303,
  VBOKEH_KEY_SPOT_SHAPE = 0x304,
  VBOKEH_KEY_DATA_BokehShapeTemplate = 0x310,  // KeloFenxBufferData
  VBOKEH_KEY_DATA_BrightSpot = 0x311,          // KeloFenxBufferData
  VBOKEH_KEY_SPAN_HALO_ON_OFF = 0x401,
  VBOKEH_KEY_DUMP_PATH = 0x503,          // text
  VBOKEH_KEY_DUMP_PREFIX = 0x504,        // text
  VBOKEH_KEY_SPOT_DETECT_SCALE = 0x601,  // float
  VBOKEH_KEY_IS_MATTING = 0x602,
  VBOKEH_KEY_MEM_POOL = 0x701,  // void*
  VBOKEH_KEY_DEPTH_TYPE = 0x801,
  VBOKEH_KEY_BOKEH_TYPE = 0x802,
  VBOKEH_KEY_IS_XDR_GAINMAP = 0x803,  // uint8_t
  VBOKEH_KEY_CONFIGPATH = 0x901,      // text
  VBOKEH_KEY_MATTINGBOX = 0x903,      // VRECT
  VBOKEH_KEY_NOISE_ENABLE = 0x904,
  VBOKEH_KEY_NICE_MODE = 0x905,
  VBOKEH_KEY_LUX_INDEX = 0x906,
  VBOKEH_KEY_BOKEHRF_ASYNC = 0x907,
  VBOKEH_KEY_BOKEH_NETINIT_ASYNC = 0x908,  // uint8_t
  VBOKEH_KEY_DEPTHBOKEH_TYPE = 0x917,
  VBOKEH_KEY_EXPAND_DOF_RATIO = 0x918,
  VBOKEH_KEY_RATIO_CONFIDENCE = 0x920,      // float
  VBOKEH_KEY_RATIO_EXPAND_DEFOCUS = 0x921,  // float
  VBOKEH_KEY_GRADIENT_BG = 0x922,           // float
  VBOKEH_KEY_GRADIENT_FG = 0x923,           // float
  VBOKEH_KEY_BIRD_FLOWER = 0x924,
  VBOKEH_KEY_DOF_RANGE = 0x925,
  VBOKEH_KEY_DOF_RATIO = 0x926,  // float
  VBOKEH_KEY_DOF_EXPAND_VALUE = 0x927,
};

// Results, which stay the library's.
enum BokehResultKey : uint32_t {
  VBOKEH_KEY_OUTPUT_DATA_BrightSpot = 0x501,   // KeloFenxBufferData
  VBOKEH_KEY_OUTPUT_DATA_BrightImage = 0x502,  // BokehBrightImage
};

enum BokehInput : uint32_t {
  VBOKEH_KEY_INPUT_DATA_SegMask = 0x0,  // 0 on people
  VBOKEH_KEY_INPUT_DATA_DepthMask = 0x1,
  VBOKEH_KEY_INPUT_DATA_SpotSearch = 0x10,
  VBOKEH_KEY_INPUT_FRAME_INPUT = 0x11,
  VBOKEH_KEY_INPUT_DATA_Matting = 0x20,  // 255 on people, of the matting box
  VBOKEH_KEY_INPUT_DATA_SpotMapImage = 0x21,
};

struct BokehBrightImage {
  VImage image;
  uint8_t isValid;
};
KELO_LAYOUT(offsetof(BokehBrightImage, isValid) == 64);

KELO_API void* VBokehCreate();
KELO_API int32_t VBokehSetParam(void* handle, uint32_t key, const void* value);
// Images are read until the handle is destroyed or gets another one.
KELO_API int32_t VBokehSetInputData(void* handle, const BokehImage* image, uint32_t input);
KELO_API int32_t VBokehDetectHighSpot(void* handle);
KELO_API int32_t VBokehDetectHighSpot_16Bit(void* handle, int32_t width, int32_t height);
KELO_API int32_t VBokehPreprocess(void* handle);
KELO_API int32_t VBokehProcess(void* handle, const BokehImage* output);
KELO_API int32_t VBokehGetInnerParam(void* handle, uint32_t key, void* value);
KELO_API int32_t VBokehDestroy(void* handle);
KELO_API int32_t VBokehSetDebugLevel(void* handle, int32_t level);
KELO_API int32_t VBokehAbort(void* handle);
KELO_API const VVersion2* VBokehGetVersion();
