// The phone's depth from a pair of cameras: master is the main one, slave the auxiliary one. Functions return 0 on
// success, those that create a handle null on failure. Depth is as in depth_units.h.
#pragma once

#include <string>
#include <vector>

#include "kelo/fenx.h"

KELO_API int32_t RUDADualCamGetDepthSize(int32_t width, int32_t height, int32_t* depthWidth, int32_t* depthHeight,
                                         int32_t reserved);

/* Rectification: both pictures as if one lens had taken them, so that both show a point on the same row. */

// The phone's std::string takes 24 bytes, that of other systems more.
#ifdef __ANDROID__
using DualCamText = std::string;
#else
class DualCamText {
 public:
  DualCamText(const char* text) : text_(text) {}
  const char* c_str() const { return text_; }

 private:
  const char* text_;
  [[maybe_unused]] uint64_t reserved_[2] = {};
};
#endif

struct DualCamSize {
  int32_t width;
  int32_t height;
};

struct DualCamRectifyInitParam {
  const uint8_t* calibData;
  int32_t calibDataSize;
  DualCamText calibPath;
  DualCamSize masterCrop;
  DualCamSize masterResize;
  DualCamSize slaveCrop;
  DualCamSize slaveResize;
  DualCamSize masterImage;
  DualCamSize slaveImage;
  DualCamSize depth;
  int32_t sensorDirection;
  int32_t masterCameraId;
  int32_t slaveCameraId;
  DualCamText eisCalibPath;
  uint32_t format;  // of the master's picture; 1 for the way back
  void* allocator;
};
KELO_LAYOUT(sizeof(DualCamRectifyInitParam) == 152);
KELO_LAYOUT(offsetof(DualCamRectifyInitParam, masterCrop) == 40);
KELO_LAYOUT(offsetof(DualCamRectifyInitParam, sensorDirection) == 96);
KELO_LAYOUT(offsetof(DualCamRectifyInitParam, eisCalibPath) == 112);
KELO_LAYOUT(offsetof(DualCamRectifyInitParam, format) == 136);

struct DualCamFrameInfo {
  int64_t timestamp;
  int64_t rsSkew;
  uint64_t exposureTime;
  float fieldOfView;
  float focusDistance;
  float sensorROIRatio;
  KeloFenxFaces faces;  // the master's
};
KELO_LAYOUT(sizeof(DualCamFrameInfo) == 64);
KELO_LAYOUT(offsetof(DualCamFrameInfo, faces) == 40);

// How the phone moved, and how its lens was shifted against that. They come as std::vector.
struct DualCamGyroSample {
  int64_t timestamp;
  float x;
  float y;
  float z;
  uint8_t isValid;
};
KELO_LAYOUT(sizeof(DualCamGyroSample) == 24);

struct DualCamOisSample {
  int64_t timestamp;
  float x;
  float y;
  uint8_t isValid;
};
KELO_LAYOUT(sizeof(DualCamOisSample) == 24);

enum DualCamRectifySetKey : uint32_t {
  kSetRectifyZoomBokehFlag = 0,         // uint8_t
  kSetRectifyZoomCropROI = 1,           // VRECT
  kSetRectifyPeriscopePotraitFlag = 2,  // uint8_t
  kSetRectifyInputMasterImage = 3,      // VImage, as all images
  kSetRectifyInputSlaveImage = 4,
  kSetRectifyMasterFrameInfo = 5,
  kSetRectifySlaveFrameInfo = 6,
  kSetRectifyZoomRatio = 7,  // float
  kSetRectifyMasterGyroInfos = 8,
  kSetRectifyMasterOisInfos = 9,
  kSetRectifySlaveOisInfos = 10,
  kSetRectifyIsMotionFlag = 11,  // uint32_t; 1: the next process call rectifies the reference image
  kSetRectifyReferenceImage = 12,
  kSetRectifySlaveGyroInfos = 16,
};

// Widths, heights and formats are uint32_t. Images are written into the caller's planes.
enum DualCamRectifyGetKey : uint32_t {
  kGetRectifiedMasterWidth = 0,
  kGetRectifiedMasterHeight = 1,
  kGetRectifiedMasterFormat = 2,
  kGetRectifiedSlaveWidth = 3,
  kGetRectifiedSlaveHeight = 4,
  kGetRectifiedSlaveFormat = 5,
  kGetRectifiedMasterImage = 6,
  kGetRectifiedSlaveImage = 7,
  kGetFocalLength = 8,  // double
  kGetRectifiedFB = 9,  // double
  kGetRectifiedReferenceImage = 10,
  kGetRectifiedMinDisparity = 11,  // float, in a unit of the library's own
  kGetRectifiedMaxDisparity = 12,
  kGetRectifiedOisIsMatched = 13,  // uint8_t
  kGetRectifiedGyroIsMatched = 14,
  // The pictures in which the library looked for points that both show: sizes and formats, then the images.
  kGetRectifiedMasterKpImgWidth = 15,
  kGetRectifiedSlaveKpImgWidth = 18,
  kGetRectifiedMasterKpImage = 21,
  kGetRectifiedSlaveKpImage = 22,
};

struct DualCamVersion {
  uint32_t major;
  uint32_t minor;
  uint32_t patch;
};

KELO_API DualCamVersion keloDualCamCaptureRectifyVersion();
KELO_API void* keloDualCamCaptureRectifyCreate();
KELO_API int32_t keloDualCamCaptureRectifyInit(void* handle, const DualCamRectifyInitParam* param);
KELO_API int32_t keloDualCamCaptureRectifySetParam(void* handle, const void* value, uint32_t key);
KELO_API int32_t keloDualCamCaptureRectifyProcess(void* handle);
KELO_API int32_t keloDualCamCaptureRectifyGetParam(void* handle, void* value, uint32_t key);
KELO_API int32_t keloDualCamCaptureRectifyUnInit(void* handle);
KELO_API int32_t keloDualCamCaptureRectifyDestory(void* handle);

/* The way back: what was found in the rectified pictures, as the master sees it. */

enum DualCamInvRectifySetKey : uint32_t {
  kSetInvRectifyZoomBokehFlag = 0,
  kSetInvRectifyZoomCropROI = 1,
  kSetInvRectifyPeriscopePotraitFlag = 2,
  kSetInvRectifyDispImage = 3,
  kSetInvRectifyConfImage = 4,
  kSetInvRectifyMasterFrameParam = 5,
  kSetInvRectifySlaveFrameParam = 6,
  kSetInvRectifyMasterGyroInfos = 7,
  kSetInvRectifyMasterOisInfos = 8,
  kSetInvRectifySlaveOisInfos = 9,
  kSetInvRectifySlaveGyroInfos = 13,
};

enum DualCamInvRectifyGetKey : uint32_t { kGetInvRectifyOutputDisp = 0, kGetInvRectifyOutputConf = 1 };

KELO_API void* keloDualCamCaptureInvRectifyCreate();
KELO_API int32_t keloDualCamCaptureInvRectifyInit(void* handle, const DualCamRectifyInitParam* param);
KELO_API int32_t keloDualCamCaptureInvRectifySetParam(void* handle, const void* value, uint32_t key);
KELO_API int32_t keloDualCamCaptureInvRectifyGetParam(void* handle, void* value, uint32_t key);
KELO_API int32_t keloDualCamCaptureInvRectifyProcess(void* handle);
KELO_API int32_t keloDualCamCaptureInvRectifyUnInit(void* handle);
KELO_API int32_t keloDualCamCaptureInvRectifyDestroy(void* handle);

/* Disparities of a rectified pair, block by block. */

struct StereoMatchParam {
  int32_t minDisparity;  // as the rectification gave them
  int32_t maxDisparity;
  double rectifyFB;
  uint32_t isNight;
  uint32_t fixed[2] = {4, 7};
  void* allocator;
};
KELO_LAYOUT(sizeof(StereoMatchParam) == 40);
KELO_LAYOUT(offsetof(StereoMatchParam, allocator) == 32);

KELO_API int32_t RUDADualCamStereoMatch(const VImage* master, const VImage* slave, VImage* disparity,
                                        VImage* confidence, const StereoMatchParam* param);

/* Refinement of a disparity map. */

struct CVRefineInitParam {
  int32_t devRotation;
  int32_t focusPoint[2];
  uint32_t reserved12;
  KeloFenxFaces faces;
  uint32_t isFront;
  uint32_t isNight;
  float uiZoom;
  uint32_t fixed[2] = {4, 7};
  double rectifyFB;
  uint32_t reserved72;
  uint32_t mode;  // 1 for depth type 1, 2 for types 3 and 6, else 0
  uint8_t reserved80[64];
};
KELO_LAYOUT(sizeof(CVRefineInitParam) == 144);
KELO_LAYOUT(offsetof(CVRefineInitParam, faces) == 16);
KELO_LAYOUT(offsetof(CVRefineInitParam, rectifyFB) == 64);
KELO_LAYOUT(offsetof(CVRefineInitParam, mode) == 76);

struct CVRefineProcParam {
  const VImage* photo;
  const VImage* master;
  const VRECT* roi;
  const VImage* personMask;
  const VImage* disparity;
  const VImage* confidence;
};
KELO_LAYOUT(sizeof(CVRefineProcParam) == 48);

struct CVRefineVersion {
  uint32_t version[3];
  const char* build;
};
KELO_LAYOUT(sizeof(CVRefineVersion) == 24);

enum CVRefineSetKey : uint32_t { kCVRefineMempool = 0 };  // the value is the pool's handle itself

// The planes stay the library's.
enum CVRefineGetKey : uint32_t { kCVRefineInterDepth = 0, kCVRefineGrayDepth = 1, kCVRefineDisparity = 2 };

KELO_API void* RUDADualCamCVRefineCreate();
KELO_API int32_t RUDADualCamCVRefineSetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t RUDADualCamCVRefineGetParam(void* handle, uint32_t key, VImage* result);
KELO_API int32_t RUDADualCamCVRefineInit(void* handle, const CVRefineInitParam* param);
KELO_API int32_t RUDADualCamCVRefineProcess(void* handle, const CVRefineProcParam* param);
KELO_API int32_t RUDADualCamCVRefineAbort(void* handle);
KELO_API int32_t RUDADualCamCVRefineUninit(void* handle);
KELO_API int32_t RUDADualCamCVRefineDestroy(void** handle);
KELO_API CVRefineVersion RUDADualCamCVRefineGetVersion();

/* Refinement of gray depth that was found in one picture. */

struct SingleDenseParam {
  int32_t devRotation;
  int32_t focusPoint[2];
  uint32_t reserved12;
  KeloFenxFaces faces;
  uint64_t reserved40;
  uint32_t fixed[2] = {4, 7};
  void* allocator;
};
KELO_LAYOUT(sizeof(SingleDenseParam) == 64);
KELO_LAYOUT(offsetof(SingleDenseParam, faces) == 16);
KELO_LAYOUT(offsetof(SingleDenseParam, allocator) == 56);

KELO_API int32_t RUDASingleCamDenseDepth(const VImage* photo, const VImage* personMask, VImage* depth,
                                         const VImage* confidence, const SingleDenseParam* param);
