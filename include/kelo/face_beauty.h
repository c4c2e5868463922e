// The face-beauty engine: retouches the faces of a frame.
//
//   FaceBeautyEngine* engine;
//   OZKFB_CreateEngine(&engine, 0);
//   OZKFB_SetParam(engine, &param);                                      // again whenever it changes
//   OZKFB_PreProcess(engine, &image, &faces, &outlines, &option, &mask); // once for each image
//   OZKFB_Process(engine, &image, &image);
//   OZKFB_ReleaseEngine(engine);
//
// Functions return 0, or -1 for a missing argument, -2 out of memory, -4 for a format that isn't served, -5 for missing
// pixels and 2 for an invalid value. An engine serves one thread at a time.
#ifndef KELO_FACE_BEAUTY_H
#define KELO_FACE_BEAUTY_H

#include "kelo/faces.h"

enum { FB_MAX_FACES = 8 };  // with outlines and parameters of their own

typedef struct FaceBeautyEngine FaceBeautyEngine;

typedef struct FBVersionInfo {
  int32_t major;
  int32_t minor;
  int32_t patch;
  int32_t build;
  const char* name;
  const char* date;
} FBVersionInfo;
KELO_LAYOUT(sizeof(FBVersionInfo) == 32);
KELO_LAYOUT(offsetof(FBVersionInfo, name) == 16);

// What is done to a face. Switches are 0 or 1, levels 0 to 100.
typedef struct FaceBeautyParam {
  int32_t bEnableDespot;
  int32_t iDespotLevel;
  int32_t bEnableSkinSoften;
  int32_t iSkinSoftLevel;
  int32_t iAISkinFullFusionTag;  // 1 to 100, else 30 is taken
  int32_t bEnableSkinWhite;      // not served
  int32_t iReserved6;
  int32_t bEnableSkinColor;  // not served: skin colour has a record of its own
  int32_t iReserved8;
  int32_t bEnableDepouch;
  int32_t iDepouchLevel;
  int32_t iReserved11;
  int32_t bEnableEyeShine;
  int32_t iEyeShineLevel;
  int32_t iEyeShineClarity;
  int32_t bEnableIrisShine;
  int32_t iIrisShineLevel;
  int32_t bEnableLipBeauty;
  int32_t iGender;
  int32_t iLipColorLevel;
  int32_t iLipMoistenLevel;
  int32_t iLipGlossLevel;
  int32_t iLipSmoothLevel;
  int32_t bEnableFacialStereo;
  int32_t iFacialStereoLevel;  // of highlights
  int32_t iFacialStereoShadowLevel;
  int32_t bEnableBlush;  // these two of the first face hold for all
  int32_t iBlushLevel;
  int32_t aiReserved28[6];
} FaceBeautyParam;
KELO_LAYOUT(sizeof(FaceBeautyParam) == 34 * 4);
KELO_LAYOUT(offsetof(FaceBeautyParam, bEnableEyeShine) == 12 * 4);
KELO_LAYOUT(offsetof(FaceBeautyParam, bEnableBlush) == 26 * 4);

typedef struct FBPreProcessOption {
  int32_t bUsingSkinSegment;  // 0: the mask is ignored
  int32_t bEnableLRot1;       // either looks for glasses and for the fold under each eye
  int32_t bEnableLRot2;
  int32_t bInvertSkinSegment;  // the mask is 0 where there is skin
} FBPreProcessOption;
KELO_LAYOUT(sizeof(FBPreProcessOption) == 16);

// Targets are 0 to 1, levels 0 to 100; any other value counts as the nearest of these.
typedef struct SkinColorParam {
  int32_t bEnabled;
  int32_t iSkinColorMode;  // 1: corrected in Lab, else in HSV
  float fTargetH;
  float fTargetS;
  float fTargetV;
  int32_t iLevelH;
  int32_t iLevelS;
  int32_t iLevelV;
  int32_t iSkinContrastLevel;
  int32_t iBackgroundContrastLevel;
  int32_t iSkinShadingLevel;
  int32_t bEnableHsvDistanceAdjust;
} SkinColorParam;
KELO_LAYOUT(sizeof(SkinColorParam) == 48);

typedef struct SkinConsistencyParam {
  int32_t bEnabledSkinConsistency;
  int32_t iConsistencyLevelH;
  int32_t iConsistencyLevelS;
  int32_t iConsistencyLevelV;
} SkinConsistencyParam;
KELO_LAYOUT(sizeof(SkinConsistencyParam) == 16);

typedef struct AdvancedSoftenParam {
  int32_t bEnAdvancedOption;
  int32_t bModifyColorBlock;
  int32_t iDeColorBlockLevel1;
  int32_t iDeColorBlockLevel2;
  int32_t bModifySoften;
  int32_t iSkinSoftHFreqLevel;
  int32_t iSkinSoftMFreqLevel;
  int32_t iSkinSoftLFreqLevel;
  int32_t iSkinSoftSLFreqLevel;
  int32_t bModifyFaceContrast;
  int32_t iSkinSoftCfLevel1;
  int32_t iSkinSoftCfLevel2;
  int32_t bModifySharpen;
  int32_t iSharpenMode;  // 1: everywhere, 2: outside the skin
  int32_t iSharpenLevel;
  int32_t bEnableDistanceAdjust;  // 1: small faces are softened less
  int32_t bModifyTexture;         // 1: texture is added
  int32_t iPressWhiteDotLevel;
  int32_t iTextureLevel1;  // of middling texture
  int32_t iTextureLevel2;  // of fine texture
  int32_t bEnableGPUProcess;
} AdvancedSoftenParam;
KELO_LAYOUT(sizeof(AdvancedSoftenParam) == 21 * 4);
KELO_LAYOUT(offsetof(AdvancedSoftenParam, iSharpenLevel) == 14 * 4);

typedef struct AdvancedDespotParam {
  int32_t bEnAdvancedOption;  // 0: nothing else here counts but bOptPerformance
  int32_t bDespotProtectMustache;
  int32_t bDespotProtectTilak;
  int32_t bDespotDeBlackhead;
  int32_t bDespotDeBlacknevus;
  int32_t bDespotProtectfreckle;  // pale ones
  int32_t bOptPerformance;  // of face 0, for all: spots that stand out less stay; with the advanced option, also faster
} AdvancedDespotParam;
KELO_LAYOUT(sizeof(AdvancedDespotParam) == 7 * 4);

// Faces of one photo that were retouched elsewhere. The images stay the caller's, and each OZKFB_Process reads them.
// Once one has returned, the next OZKFB_PreProcess forgets them.
typedef struct FBGtrParam {
  int32_t bEnable;
  int32_t nFace;
  VRECT rtFaces[FB_MAX_FACES];
  VImage imgGtr[FB_MAX_FACES];  // NV21
  int32_t sortID[FB_MAX_FACES];
} FBGtrParam;
KELO_LAYOUT(sizeof(FBGtrParam) == 680);
KELO_LAYOUT(offsetof(FBGtrParam, imgGtr) == 136);

// The local rotation's results of one kind for at most 5 faces, face after face. The arrays are the engine's and keep
// their values until the next local rotation.
typedef struct FBLRotParam {
  int32_t iFaceNum;
  int32_t iClassNum;  // 2 a face: one for each eye
  int32_t* piClass;
  int32_t iPointNum;        // points a face: 10 along the folds under the eyes, or 24 along glasses
  int32_t (*pptPoints)[2];  // (x, y)
  int32_t iProbabilityNum;  // 2 a face: one for each eye
  float* pfProbability;
} FBLRotParam;
KELO_LAYOUT(sizeof(FBLRotParam) == 48);
KELO_LAYOUT(offsetof(FBLRotParam, pfProbability) == 40);

typedef struct AISkinEngine AISkinEngine;

KELO_API const FBVersionInfo* OZKFB_GetVersion(void);

// Memory comes from the pool, or from malloc where it is null. The mode is 0. On failure the engine is null.
KELO_API int64_t OZKFB_CreateEngine(FaceBeautyEngine** engine, int64_t mode);
KELO_API int64_t OZKFB_CreateEngine_EXT(FaceBeautyEngine** engine, void* pool, int64_t mode);
KELO_API int64_t OZKFB_ReleaseEngine(FaceBeautyEngine* engine);

// The setters copy the record. A face below 0 stands for all faces; one above 7 is ignored.
KELO_API int64_t OZKFB_SetParam(FaceBeautyEngine* engine, const FaceBeautyParam* param);
KELO_API int64_t OZKFB_SetParam_EXT(FaceBeautyEngine* engine, const FaceBeautyParam* param, int32_t face);
KELO_API int64_t OZKFB_SetColorParam(FaceBeautyEngine* engine, const SkinColorParam* param);
// Here 0 stands for all faces too, and 1 to 7 for faces that differ.
KELO_API int64_t OZKFB_SetColorParam_EXT(FaceBeautyEngine* engine, const SkinColorParam* param, int32_t face);
KELO_API int64_t OZKFB_SetSkinConsistencyParam(FaceBeautyEngine* engine, const SkinConsistencyParam* param);
KELO_API int64_t OZKFB_SetAdvancedSoftenParam(FaceBeautyEngine* engine, const AdvancedSoftenParam* param);
KELO_API int64_t OZKFB_SetAdvancedDespotParam(FaceBeautyEngine* engine, const AdvancedDespotParam* param);  // face 0
KELO_API int64_t OZKFB_SetAdvancedDespotParam_EXT(FaceBeautyEngine* engine, const AdvancedDespotParam* param,
                                                  int32_t face);
KELO_API int64_t OZKFB_SetGTRParam(FaceBeautyEngine* engine, const FBGtrParam* param);
// Keeps the address of the caller's pointer, not the AI-skin engine that it points to now: the pointer has to live as
// long as this engine. An OZKFB_Process that is refused leaves the AI-skin engine for a second try; the next
// OZKFB_PreProcess releases it.
KELO_API int64_t OZKFB_SetAISkinParam(FaceBeautyEngine* engine, AISkinEngine** aiSkin);
KELO_API void OZKFB_SetDebugLevel(int32_t level);  // g_RI30_debug_level

// Takes over what the frames that follow need to know about their faces. Option and mask may be null; facial stereo
// needs the mask. Its first plane is 8-bit and may have any size. More than 8 faces are refused, and no face of an
// earlier image stays.
KELO_API int64_t OZKFB_PreProcess(FaceBeautyEngine* engine, const VImage* image, const VFACES* faces,
                                  const VOUTLINES* outlines, const FBPreProcessOption* option, const VImage* mask);
// Looks for glasses and the folds under the eyes now. From then on OZKFB_PreProcess leaves that to the caller.
KELO_API int64_t OZKFB_GetLRotParam(FaceBeautyEngine* engine, const VImage* image, const VOUTLINES* outlines,
                                    FBLRotParam* silkworm, FBLRotParam* glasses);
// Finds no mask: it logs that the caller has to pass one to OZKFB_PreProcess.
KELO_API int64_t OZKFB_GetSkinSegment(FaceBeautyEngine* engine, const void* image, const void* outlines,
                                      const void* mask);

// Retouches in place when both are the same image. They have the size of the image that the faces came with, but may
// lack its last odd row and column, and have to where their formats differ. NV21 is fastest; BGR, RGB, NV12, YUV444 and
// YV12 are converted, and BGRA can only come in. Returns the first failure of a feature; the others have still run.
KELO_API int64_t OZKFB_Process(FaceBeautyEngine* engine, const VImage* input, VImage* output);

#endif
