// The main interface: makes up, reshapes, retouches and depth-blurs portraits, frame by frame.
//
//   KeloFenxCreateParam create = {.ability = kKFABasicBeauty};
//   KeloFenxInitParam init = {0};
//   void* handle = keloFenxCreate(&create);  // null on failure
//   keloFenxInit(handle, &init);
//   keloFenxProcess(handle, &frame);         // any number of frames
//   keloFenxUninit(handle);
//   keloFenxDestroy(handle);
//
// Clear every record before you fill it: 0 or null leaves a setting out, but for three. faces.faceNum is -1 for
// everybody, and 0 for nobody; skinColor is neutral at 50; the networks of KeloFenxGtrParam are left out by -1.
//
// A handle serves one thread at a time; only keloFenxAbort may come from another. All handles of a process log at the
// level of the newest one, and write their dumps into its folder, with its prefix.
//
// keloFenxProcess returns kFenxOk also when a step has failed or a library of the phone is missing: the frame has all
// the rest, and the log says what it lacks, from logLevel 1 on. Only a lack of memory is an error of the frame too.
#ifndef KELO_FENX_H
#define KELO_FENX_H

#include "kelo/image.h"

enum KeloFenxResult {
  kFenxOk = 0,
  kFenxFailed = 2,
  kFenxBadArgument = 3,
  kFenxUnsupported = 4,  // a key, stage or pixel format that nothing here serves
  kFenxOutOfMemory = 5,  // from keloFenxRunStage also: a library of the phone is missing
  kFenxWrongState = 6,   // a call out of order
  kFenxMismatch = 8,     // images, or an image and its file, that don't fit each other
  kFenxFileTooLarge = 9,
  kFenxFileNotOpened = 18,
};

// What a handle does to its frames. Any bit of a mask turns that ability on.
enum KeloFenxAbility {
  kKFABasicBeauty = 0x1,
  kKFAShape = 0x2,   // face shape and facial stereo
  kKFAMakeup = 0x4,  // makeup from templates, flat and 3-D
  kKFABeautyMask = 0x00000fff,
  kKFAGtrMask = 0x000ff000,    // retouch
  kKFABokehMask = 0x0ff00000,  // background blur
};

// Keys of keloFenxSetParam; their values are texts.
enum KeloFenxKey {
  kFenxKeyIgnored = 0x10100,
  kFenxKeyVisionResults = 0x10101,  // path of stored vision results to use instead of looking for faces
  kFenxKeyDumpPrefix = 0x20100,
};

// Stages of keloFenxRunStage, for the background blur.
enum KeloFenxStage {
  kFenxStageSparseDepth = 0x1000,  // takes a KeloFenxSparseDepthParam
  kFenxStagePreProc = 0x2000,      // takes a KeloFenxPreProcParam
};

enum KeloFenxCompanion {
  kFenxCompanionNone = 0,
  kFenxCompanionPair = 1,  // a second frame, which gets the retouch and the blur too, but no beauty
  kFenxCompanionSDR = 2,   // the SDR picture of an HDR frame
};

enum {
  kFenxColorSpaceHDR = 0x2200,  // a P010 frame that comes with an SDR companion
  kFenxEventProcessed = 0x30001,
};

typedef struct VImageF {
  uint32_t colorSpace;  // 0, or kFenxColorSpaceHDR
  uint32_t format;      // a PixelArrayFormat
  int32_t width;
  int32_t height;
  uint8_t* data[4];
  uint32_t stride[4];    // bytes from one row to the next
  uint32_t scanline[4];  // rows of each plane, where the producer states them
  uint32_t size[4];      // the first: bytes of the whole buffer
  int32_t fd[4];         // the first: file descriptor of the buffer
  uint32_t reserved[4];
} VImageF;
KELO_LAYOUT(sizeof(VImageF) == 128);
KELO_LAYOUT(offsetof(VImageF, data) == 16);
KELO_LAYOUT(offsetof(VImageF, stride) == 48);
KELO_LAYOUT(offsetof(VImageF, fd) == 96);

typedef struct VVersion2 {
  uint32_t version[4];
  const char* name;
  const char* build;
} VVersion2;
KELO_LAYOUT(sizeof(VVersion2) == 32);

// Called once for each frame that beauty has processed: the event is kFenxEventProcessed, the image the frame's
// destination and the size that of its record.
typedef void KeloFenxCallback(uint32_t event, const VImageF* image, uint32_t size, void* userData);

// Read during keloFenxCreate only.
typedef struct KeloFenxCreateParam {
  void* memAllocator;  // the caller's; null: the heap
  // Paths of the configurations that the phone's libraries for retouch, depth, blur and finer depth read; null: none.
  const char* gtrConfPath;
  const char* depthConfPath;
  const char* bokehConfPath;
  const char* aiRefineConfPath;
  const char* dumpPath;  // an existing folder for debug dumps, which the property vendor.kelo.fenx.dump_enable selects
  const char* dumpPrefix;  // of the dumps' file names; null: the time
  // Eight bytes: the calling thread may run on CPU i when byte i isn't 0, and keeps to that afterwards; null: as it is.
  const uint8_t* cpuMask;
  int32_t logLevel;   // 0 nothing, 1 errors, 2 warnings, 3 infos, 4 debug; the property vendor.kelo.fenx.log_level wins
  int32_t bokehMode;  // 1: only stored photos are re-focused
  uint32_t ability;   // KeloFenxAbility bits
  uint32_t reserved;
  KeloFenxCallback* callback;
  void* userData;
} KeloFenxCreateParam;
KELO_LAYOUT(sizeof(KeloFenxCreateParam) == 96);
KELO_LAYOUT(offsetof(KeloFenxCreateParam, cpuMask) == 56);
KELO_LAYOUT(offsetof(KeloFenxCreateParam, ability) == 72);
KELO_LAYOUT(offsetof(KeloFenxCreateParam, callback) == 80);

typedef struct KeloFenxInitParam {
  uint32_t reserved;
} KeloFenxInitParam;

// Levels run from 0 to 100 where nothing else is said; 0 changes nothing.

// Only for frames whose shorter side has 725 pixels or more. The usual skin colour is 52, 21, 85 in mode 0 and 42, 27,
// 85 in mode 1.
typedef struct KeloFenxSkinColor {
  int32_t enabled;
  int32_t skinColorMode;  // 1: the target is in Lab; else in HSV, in hundredths
  int32_t targetH;        // HSV: moved by half a turn, so that red is 50; Lab: the hue's angle in degrees
  int32_t targetS;        // Lab: the chroma
  int32_t targetV;        // Lab: the lightness
  int32_t levelH;         // how far each of them moves there
  int32_t levelS;
  int32_t levelV;
  int32_t skinContrastLevel;        // takes away the haze of stray light
  int32_t backgroundContrastLevel;  // does nothing
  int32_t skinShadingLevel;         // needs skinColorMode 1
  int32_t enableHsvDistanceAdjust;  // 1: less on small faces
} KeloFenxSkinColor;
KELO_LAYOUT(sizeof(KeloFenxSkinColor) == 48);

// Brings the neck's colour to that of the face. Needs an enabled labSkinColor[0].
typedef struct KeloFenxSkinConsistency {
  int32_t enabled;
  int32_t levelH;
  int32_t levelS;
  int32_t levelV;
} KeloFenxSkinConsistency;

typedef struct KeloFenxBasicBeauty {
  int32_t eyeShine;
  int32_t eyeClarity;  // needs eyeShine; 0 counts as 50
  int32_t irisShine;
} KeloFenxBasicBeauty;
KELO_LAYOUT(sizeof(KeloFenxBasicBeauty) == 12);

// FaceShapeParam in face_shape.h says what each level does. The last two lay light and shadow over the face.
typedef struct KeloFenxShape {
  int32_t faceCut;
  int32_t faceThin;
  int32_t eyeBig;
  int32_t eyeDist;  // -100 to 100
  int32_t noseThin;
  int32_t noseLong;    // -100 to 100
  int32_t mouthShape;  // -100 to 100
  int32_t chinLong;    // -100 to 100
  int32_t foreHead;    // -100 to 100
  int32_t wholeFaceThin;
  int32_t bigSmallFace;
  int32_t shortFace;
  int32_t distortCorrect;
  int32_t cheekbones;
  int32_t philtrum;  // -100 to 100
  int32_t symmetric;
  int32_t smallHead;
  int32_t higherCalva;
  int32_t facialStereoLight;
  int32_t facialStereoShadow;
} KeloFenxShape;
KELO_LAYOUT(sizeof(KeloFenxShape) == 80);

typedef struct KeloFenxMakeup {
  int32_t lightLip3D;  // needs lipBeauty
  int32_t lightFaceWhole3D;
  int32_t bling;
  int32_t irisSticker;
  int32_t eyelight;
  int32_t makeupFacialStereo;
  int32_t eyelash;
  int32_t lipBeauty;
  int32_t eyelash3D;
  int32_t eyeLine;
  int32_t warp3D;
  int32_t blush;
  int32_t eyeshadow;
  int32_t eyeBrow;
  int32_t eyeBrighten;  // takes the place of the face's eyeShine and irisShine
} KeloFenxMakeup;
KELO_LAYOUT(sizeof(KeloFenxMakeup) == 60);

// Paths of template files (.fmd), one for each kind of makeup. What has a level, but no template of its kind, isn't
// painted.
typedef struct KeloFenxMakeupTemplate {
  const char* lightLip3D;
  const char* lightFaceWhole3D;
  const char* bling;
  const char* irisSticker;
  const char* eyelight;
  const char* makeupFacialStereo;  // kelo_fmTemplate_faceshadow_*.fmd
  const char* eyelash;
  const char* lipBeauty;  // kelo_fmTemplate_lipcolor_*.fmd
  const char* eyelash3D;
  const char* eyeLine;
  const char* warp3D;
  const char* blush;
  const char* eyeshadow;
  const char* eyeBrow;
} KeloFenxMakeupTemplate;
KELO_LAYOUT(sizeof(KeloFenxMakeupTemplate) == 112);

enum { kFenxBeautyFaces = 10, kFenxGtrFaces = 30 };

// Entry i of basicBeauty, shape and makeup belongs to the person in rectangle i of KeloFenxFaces or, where that asks
// for all faces, to the i-th that is found; a face without an entry stays as it is. The number before an array says how
// many are filled. Each frame brings all of its settings. Those of the skin (lut, skinWhiten, skinColor, labSkinColor,
// skinConsistency) need a basicBeautyNum of 1 or more, those of the profile (noseHigh, mouthBulge, chin) a shapeNum.
//
// Of the people who are meant, the first eight to be found get their basicBeauty, the first five their shape and flat
// makeup, and the first three light on their faces, another profile (noseHigh, mouthBulge, chin) and makeup in three
// dimensions.
//
// labSkinColor[0] is for all faces, unless it has skinColorMode 1 and skinColorNum is 2 or more. Then its targets and
// levels, too, are those of one person, and the entry behind the last person's is for all other skin, which stays as it
// is without one. Only three people can have colours of their own: with more, the fourth's are for all others. All else
// that labSkinColor[0] says is for the whole photo.
typedef struct KeloFenxBeautyParams {
  const char* lut;  // path of the colour tables that skinWhiten and skinColor need
  int32_t skinWhiten;
  int32_t skinColor;  // 50 changes nothing; below and above are the two directions
  int32_t noseHigh;
  int32_t mouthBulge;  // -100 to 100
  int32_t chin;        // -100 to 100
  int32_t skinColorNum;
  KeloFenxSkinColor labSkinColor[kFenxBeautyFaces];
  KeloFenxSkinConsistency skinConsistency;
  int32_t basicBeautyNum;  // each person needs an entry, here and below
  KeloFenxBasicBeauty basicBeauty[kFenxBeautyFaces];
  int32_t shapeNum;
  KeloFenxShape shape[kFenxBeautyFaces];
  int32_t makeupNum;
  KeloFenxMakeup makeup[kFenxBeautyFaces];
  KeloFenxMakeupTemplate makeupTemplate;
} KeloFenxBeautyParams;
KELO_LAYOUT(sizeof(KeloFenxBeautyParams) == 2176);
KELO_LAYOUT(offsetof(KeloFenxBeautyParams, labSkinColor) == 32);
KELO_LAYOUT(offsetof(KeloFenxBeautyParams, skinConsistency) == 512);
KELO_LAYOUT(offsetof(KeloFenxBeautyParams, basicBeauty) == 532);
KELO_LAYOUT(offsetof(KeloFenxBeautyParams, shape) == 656);
KELO_LAYOUT(offsetof(KeloFenxBeautyParams, makeup) == 1460);
KELO_LAYOUT(offsetof(KeloFenxBeautyParams, makeupTemplate) == 2064);

typedef struct KeloFenxBufferData {
  const uint8_t* data;
  int32_t size;  // bytes
} KeloFenxBufferData;
KELO_LAYOUT(sizeof(KeloFenxBufferData) == 16);

// The picture that bright spots in the blur take the shape of.
typedef struct KeloFenxSpotTemplate {
  int32_t spotShape;
  const uint8_t* data;
  int32_t spotSize;  // bytes of the data
} KeloFenxSpotTemplate;
KELO_LAYOUT(sizeof(KeloFenxSpotTemplate) == 24);

typedef struct KeloFenxFocusInfo {
  int32_t AFFocusType;
  int32_t AFFocusRect[4];  // left, top, right, bottom
  int32_t AFFocusPosition;
  int32_t AFFocusPositionThreshold;
  float AFFocusForegroundRatio;
} KeloFenxFocusInfo;
KELO_LAYOUT(sizeof(KeloFenxFocusInfo) == 32);

// An intensity and a depthType of 2, 4, 5 or 6 are enough for a blur. Lights in it become discs where spotThreshDay and
// spotThreshNight say from which luma on they shine, as 250.
typedef struct KeloFenxBokehParams {
  VImageF spotDetectImage;
  // Capture: a buffer of size[0] bytes for the depth packet, which leaves out the photo's matte where that doesn't fit;
  // the packet's length is then written into this record, in stride[0]. Re-focus: the stored packet, with its length in
  // stride[0] again.
  VImageF depthData;
  KeloFenxSpotTemplate spotTemplet;
  KeloFenxBufferData spotData;
  // 0 dual camera, 1 and 3 AI stereo: only after kFenxStageSparseDepth; 2 and 4 AI from one image, 5 SPE, 6 mono.
  int32_t depthType;
  int32_t bokehScene;
  int32_t bokehType;
  int32_t spotScene;
  uint8_t isNight;
  int32_t spotThreshDay;
  int32_t spotThreshNight;
  int32_t focusPtX;  // pixels; (0, 0) or outside of the photo: found automatically
  int32_t focusPtY;
  int32_t intensity;
  KeloFenxFocusInfo afFocusInfo;
  int32_t niceMode;
  float spotZoomRatio;
  uint8_t detectSpotInRGB;
  uint8_t isFront;
  int32_t noiseEnable;
  int32_t spanHaloOn;
  int32_t bokehDofExpand;
  int32_t bokehDofRange;
  float bokehDofRatio;
  int32_t bokehDofExpandVal;
  float bokehDofHistThred;
  float ratioConfidence;
  float ratioExpandDefocus;
  float gardientBG;
  float gardientFG;
} KeloFenxBokehParams;
KELO_LAYOUT(sizeof(KeloFenxBokehParams) == 424);
KELO_LAYOUT(offsetof(KeloFenxBokehParams, spotData) == 280);
KELO_LAYOUT(offsetof(KeloFenxBokehParams, isNight) == 312);
KELO_LAYOUT(offsetof(KeloFenxBokehParams, afFocusInfo) == 336);
KELO_LAYOUT(offsetof(KeloFenxBokehParams, isFront) == 377);
KELO_LAYOUT(offsetof(KeloFenxBokehParams, gardientFG) == 420);

typedef struct KeloFenxGtrSimpleParam {
  int32_t moleRemoval;  // 0 or 1
  int32_t skinSoften;
  int32_t depouch;    // does nothing; that of gtrParam does
  int32_t deblemish;  // the same
} KeloFenxGtrSimpleParam;

// A cleared record asks for all four networks; a type of -1 leaves its own out. The face's network goes with that for
// detail (hdNetType and scene), and faceNetType counts only where there is none.
typedef struct KeloFenxGtrParam {
  struct {
    int32_t bodyNetType;
    int32_t bodyNetOutRatios[7];
    int32_t bodydetailRatios[7];
  } bodyNetParam;
  struct {
    int32_t hdNetType;
    int32_t scene;
    int32_t hdNetOutRatios[7];
    int32_t blendRatios[7];
  } hdNetParam;
  struct {
    int32_t faceNetType;  // by the size of the face: 0 small to 3 very large
    int32_t moleRemoval;  // 0 or 1
    int32_t skinSoften;
    int32_t depouch;
    int32_t deblemish;
    struct {
      int32_t fiveSenseRatios[4];
      int32_t faceSkinRatios[4];
      int32_t faceHairRatios[4];
      int32_t bodyOtherRatios[4];
      int32_t silkwormRatios[4];
      int32_t faceGainR[4];
      int32_t faceGainG[4];
      int32_t faceGainB[4];
      int32_t struFusionRatios[4];
      int32_t blendRatios[4];
    } ratios;
  } faceNetParam;
  int32_t reserved[3];
  struct {
    int32_t moleNetType;
    int32_t score;
    int32_t c0;
    int32_t c1;
  } moleNetParam;
  int32_t colorFix;
  int32_t detailFusionRatios[7];
  int32_t sharpenWeights[7];
} KeloFenxGtrParam;
KELO_LAYOUT(sizeof(KeloFenxGtrParam) == 392);
KELO_LAYOUT(offsetof(KeloFenxGtrParam, faceNetParam) == 124);
KELO_LAYOUT(offsetof(KeloFenxGtrParam, moleNetParam) == 316);

typedef struct KeloFenxGtrParams {
  uint8_t useEffectCfg;  // 1: the library's own configuration with simpleParam[0] for all faces; 0: gtrParam
  int32_t gtrParamNum;   // at least 1; entries belong to faces as those of KeloFenxBeautyParams
  KeloFenxGtrSimpleParam simpleParam[kFenxGtrFaces];
  KeloFenxGtrParam gtrParam[kFenxGtrFaces];
} KeloFenxGtrParams;
KELO_LAYOUT(sizeof(KeloFenxGtrParams) == 12248);
KELO_LAYOUT(offsetof(KeloFenxGtrParams, gtrParam) == 488);

// The people who are meant: among the faces found, those that overlap these rectangles best.
typedef struct KeloFenxFaces {
  const int32_t* faceRect;   // left, top, right, bottom a face, in pixels of srcImg
  int32_t faceNum;           // negative: all faces found; 0: nobody
  const int32_t* faceRolls;  // degrees, one a face
} KeloFenxFaces;

// Frames are NV21, NV12, I420, YV12 or P010, with BT.601 colours in the full range: luma from 0 to 255 or 1023. Their
// sides should be even: another dstImg keeps its own colour in the last row of an odd height, and in the last column of
// an odd width unless the strides of both images have room for its chroma.
typedef struct KeloFenxProcParam {
  uint32_t reserved[2];
  VImageF srcImg;
  VImageF dstImg;          // format and size of srcImg; may be the same buffer
  uint32_t companionType;  // a KeloFenxCompanion
  VImageF companionIn;
  VImageF companionOut;  // for kFenxCompanionPair
  int32_t devRotation;   // degrees
  int32_t isoValue;
  float luxIndex;
  float uiZoom;
  KeloFenxFaces faces;
  const KeloFenxBeautyParams* beautyParams;
  const KeloFenxBokehParams* bokehParams;
  const KeloFenxGtrParams* gtrParams;
} KeloFenxProcParam;
KELO_LAYOUT(sizeof(KeloFenxProcParam) == 592);
KELO_LAYOUT(offsetof(KeloFenxProcParam, dstImg) == 136);
KELO_LAYOUT(offsetof(KeloFenxProcParam, companionIn) == 272);
KELO_LAYOUT(offsetof(KeloFenxProcParam, devRotation) == 528);
KELO_LAYOUT(offsetof(KeloFenxProcParam, faces) == 544);
KELO_LAYOUT(offsetof(KeloFenxProcParam, beautyParams) == 568);

typedef struct KeloFenxPreProcParam {
  uint32_t size;   // of this record
  uint32_t stage;  // kFenxStagePreProc
} KeloFenxPreProcParam;
KELO_LAYOUT(sizeof(KeloFenxPreProcParam) == 8);

enum { kFenxMotionSamples = 128 };

typedef struct KeloFenxOisInfo {
  int32_t oisValidNum;
  int64_t oisTimestamp[kFenxMotionSamples];
  float oisPosX[kFenxMotionSamples];
  float oisPosY[kFenxMotionSamples];
  int32_t frameCameraId;
  float frameSensorROIRatio;
  float frameExpTime;
  int64_t frameTimestamp;
  int64_t frameRsSkew;  // rolling shutter: time from the first row to the last
  char frameEisCalibPath[256];
} KeloFenxOisInfo;
KELO_LAYOUT(sizeof(KeloFenxOisInfo) == 2344);
KELO_LAYOUT(offsetof(KeloFenxOisInfo, frameCameraId) == 2056);
KELO_LAYOUT(offsetof(KeloFenxOisInfo, frameTimestamp) == 2072);

typedef struct KeloFenxGyroInfo {
  int32_t gyroValidNum;
  int64_t gyroTimestamp[kFenxMotionSamples];
  float gyroX[kFenxMotionSamples];
  float gyroY[kFenxMotionSamples];
  float gyroZ[kFenxMotionSamples];
} KeloFenxGyroInfo;
KELO_LAYOUT(sizeof(KeloFenxGyroInfo) == 2568);

typedef struct KeloFenxCalibInfo {
  char calibPath[256];
  int32_t cropWidthMaster;
  int32_t cropHeightMaster;
  int32_t cropWidthSlave;
  int32_t cropHeightSlave;
  int32_t resizeWidthMaster;
  int32_t resizeHeightMaster;
  int32_t resizeWidthSlave;
  int32_t resizeHeightSlave;
} KeloFenxCalibInfo;
KELO_LAYOUT(sizeof(KeloFenxCalibInfo) == 288);

// Depth from a pair of cameras. Master is the main camera, slave the auxiliary one.
typedef struct KeloFenxSparseDepthParam {
  uint32_t size;   // of this record
  uint32_t stage;  // kFenxStageSparseDepth
  VImageF mainImage;
  VImageF auxImage;
  int32_t depthType;  // as in KeloFenxBokehParams
  int32_t bokehScene;
  const char* binocularConfPath;
  int32_t sensorDirection;
  int32_t devRotation;
  float uiZoom;
  int32_t roiEnable;
  int32_t roiRect[4];  // left, top, right, bottom
  int32_t depthCorrectByFusion;
  float afFovcMaster;
  float afFovcSlave;
  float afDistanceMaster;
  float afDistanceSlave;
  KeloFenxBufferData calibData;
  KeloFenxCalibInfo calibInfo;
  KeloFenxOisInfo oisMaster;
  KeloFenxOisInfo oisSlave;
  KeloFenxGyroInfo gyroMaster;
  KeloFenxGyroInfo gyroSlave;
} KeloFenxSparseDepthParam;
KELO_LAYOUT(sizeof(KeloFenxSparseDepthParam) == 10464);
KELO_LAYOUT(offsetof(KeloFenxSparseDepthParam, binocularConfPath) == 272);
KELO_LAYOUT(offsetof(KeloFenxSparseDepthParam, calibData) == 336);
KELO_LAYOUT(offsetof(KeloFenxSparseDepthParam, calibInfo) == 352);
KELO_LAYOUT(offsetof(KeloFenxSparseDepthParam, oisMaster) == 640);
KELO_LAYOUT(offsetof(KeloFenxSparseDepthParam, gyroSlave) == 7896);

// Those that return an int32_t return a KeloFenxResult.
KELO_API void* keloFenxCreate(const KeloFenxCreateParam* param);
KELO_API int32_t keloFenxSetParam(void* handle, uint32_t key, const char* value);
KELO_API int32_t keloFenxGetParam(void* handle, uint32_t key, void* value);  // no key has a value to read
KELO_API int32_t keloFenxInit(void* handle, const KeloFenxInitParam* param);
KELO_API int32_t keloFenxRunStage(void* handle, uint32_t stage, const void* param);
KELO_API int32_t keloFenxProcess(void* handle, const KeloFenxProcParam* param);
// Ends the retouch by gtrParams of a running keloFenxProcess, which then lacks it; all other steps go on to their end.
KELO_API int32_t keloFenxAbort(void* handle);
KELO_API int32_t keloFenxUninit(void* handle);        // only keloFenxDestroy may follow
KELO_API int32_t keloFenxDestroy(void* handle);       // also without keloFenxUninit
KELO_API int32_t keloFenxGetLastError(void* handle);  // always 0: each call returns its own result
KELO_API const VVersion2* keloFenxGetVersion(void);

#endif
