// The retouch library that a phone brings along.
#pragma once

#include "kelo/fenx.h"

enum PowerKey : uint32_t {
  kPowerDumpPrefix = 0x20100,  // a text
  kPowerAttributes = 0x20101,  // a PowerAttributes
  kPowerSkinSoften = 0x20102,  // an int32_t, 0 to 100
  kPowerMoleSwitch = 0x20103,  // an int32_t; 1 keeps moles
  kPowerSilkworm = 0x20106,    // a PowerEyeRegions
  kPowerGlasses = 0x20107,     // a PowerEyeRegions
  kPowerCompanion = 0x20109,   // a PowerCompanion
};

struct PowerCreateParam {
  void* allocator;
  const char* confPath;
  const char* dumpPath;
  const uint8_t* cpuMask;
  int32_t logLevel;
  int32_t reserved;
};
static_assert(sizeof(PowerCreateParam) == 40);

struct PowerPoint {
  int32_t x;
  int32_t y;
};

struct PowerFace {
  int32_t faceID;
  VRECT faceRect;
  float score;
  int32_t roll;  // degrees
  int32_t yaw;
  int32_t pitch;
  int32_t maskFlag;
  VRECT maskRect;
  const PowerPoint* keyPoints;
  const float* keyPointsScore;  // one a point
  int32_t keyPointNum;
  const float* keyPointConfs;
  int32_t keyPointConfsNum;
  float keyPoses[3];  // roll, yaw, pitch
  int32_t keyPartNum;
  int32_t keyPartType[10];      // 1: the landmarks
  int32_t keyPartPointNum[10];  // part 0 is the landmarks: 95, 103 or 127
};
static_assert(sizeof(PowerFace) == 192);

// What face-outline tracking finds around both eyes of one face.
struct PowerEyes {
  int32_t faceID;
  int32_t labelNum;
  int32_t label[2];
  int32_t pointNum;
  PowerPoint points[24];
  int32_t confidenceNum;
  float confidences[2];
};
static_assert(sizeof(PowerEyes) == 224);

struct PowerFrame {
  uint64_t reserved;
  int32_t width;
  int32_t height;
  int32_t devRotation;
  int32_t isoValue;
  float luxIndex;
  uint32_t reserved28[3];
  float uiZoom;
  int32_t faceNum;
  const PowerFace* faces;  // living ones only
};
static_assert(sizeof(PowerFrame) == 56 && offsetof(PowerFrame, uiZoom) == 40);

struct PowerFaceAttributes {
  int32_t faceID;
  int32_t age;  // classes 1 to 6; 0 unknown
  float ageScore;
  int32_t reserved12[6];
  int32_t gender;  // 0 female, 1 male
  float genderScore;
  int32_t reserved44;
};
static_assert(sizeof(PowerFaceAttributes) == 48 && offsetof(PowerFaceAttributes, gender) == 36);

template <class Entry>
struct PowerList {
  int32_t count;
  const Entry* entries;
};
using PowerAttributes = PowerList<PowerFaceAttributes>;  // all faces, statues too
using PowerEyeRegions = PowerList<PowerEyes>;

struct PowerCompanion {
  int32_t type;
  const VImage* image;
};

enum PowerImage { kPowerSource, kPowerDestination, kPowerBody, kPowerSkin, kPowerHair, kPowerImages };

// Entry k belongs to face k of the frame. Statues have none, unlike in the attributes.
struct PowerToolEntry {
  int32_t bodyNet;
  int32_t bodyNetOutRatios[7];
  int32_t bodydetailRatios[7];
  int32_t hdNet;
  int32_t hdNetOutRatios[7];
  int32_t blendRatios[7];
  int32_t faceNet;
  int32_t skinSoften;
  int32_t depouch;
  int32_t deblemish;
  int32_t moleRemoval;
  int32_t faceRatios[40];
  int32_t reserved75[3];
  int32_t moleNet;
  int32_t score;
  int32_t c0;
  int32_t c1;
  int32_t colorFix;
  int32_t detailFusionRatios[7];
  int32_t sharpenWeights[7];
};
static_assert(sizeof(PowerToolEntry) == 97 * 4 && offsetof(PowerToolEntry, moleNet) == 78 * 4);

struct PowerTool {
  int32_t count;
  PowerToolEntry entries[kFenxGtrFaces];
};

KELO_API void* keloPowerCreate(const PowerCreateParam* param);
KELO_API int32_t keloPowerSetParam(void* handle, uint32_t key, const void* value);
KELO_API int32_t keloPowerGetParam(void* handle, uint32_t key, void* value);
KELO_API int32_t keloPowerInit(void* handle, const PowerFrame* frame);
KELO_API int32_t keloPowerProcess(void* handle, const VImage images[kPowerImages]);
KELO_API int32_t keloGTRToolProcess(void* handle, const VImage images[kPowerImages], const PowerTool* tool);
KELO_API int32_t keloPowerAbort(void* handle);
KELO_API int32_t keloPowerUninit(void* handle);
KELO_API int32_t keloPowerDestroy(void* handle);
KELO_API const char* keloPowerGetVersion(void);
