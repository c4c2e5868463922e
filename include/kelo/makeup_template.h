// Makeup as records: templates as they are read from files, and what the makeup engine makes of them for each face. The
// makeup engines and the phone's makeup library take them as they lie here.
#ifndef KELO_MAKEUP_TEMPLATE_H
#define KELO_MAKEUP_TEMPLATE_H

#include "kelo/image.h"

enum MakeupTemplateType {
  kMakeupEyebrow = 0x10,
  kMakeupEyeline = 0x20,
  kMakeupEyelash = 0x30,
  kMakeup3DEyelash = 0x31,
  kMakeupEyeshadow = 0x40,
  kMakeupEyelight = 0x50,
  kMakeupIris = 0x60,
  kMakeupBlush = 0x70,
  kMakeupLipColor = 0x80,
  kMakeup3DWarp = 0x91,
  kMakeupFaceshadow = 0x100,
  kMakeupEyelightClip = 0x110,
  kMakeupIrisClip = 0x140,
  kMakeupBling = 0x150,
  kMakeup3DLightFaceWhole = 0x161,
  kMakeup3DLightEye = 0x162,
  kMakeup3DLightLip = 0x171,
  kMakeup3DLightPBRLip = 0x181,
  kMakeup3DLightPBREye = 0x182,
  kMakeup3DLightPBRFaceWhole = 0x183,
};

// How artwork joins the skin below it. 0 names none.
enum MakeupMergeType {
  kMakeupMultiply = 1,
  kMakeupDarken = 2,
  kMakeupSoftLight = 3,
  kMakeupColorBurn = 4,
  kMakeupScreen = 5,
  kMakeupOverlay = 6,
  kMakeupLinearBurn = 7,
  kMakeupDarkerColor = 8,
  kMakeupAlpha = 9,
  kMakeupLighten = 10,
  kMakeupColor = 11,
  kMakeupFacialLight = 17,
  kMakeupFacialDark = 18,
};

// Light and material of a template.
enum MakeupLightFamily { kMakeupNoLight = 0, kMakeupPhongLight = 1, kMakeupPBRLight = 2 };

enum {
  MAKEUP_MAX_TEMPLATES = 50,
  MAKEUP_OPTION_LEVELS = 10,
  MAKEUP_MAX_TRIANGLES = 1479,  // of a 3DWarp template
  MAKEUP_MAX_PATH = 2048,       // characters of a name or path, the end included
  MAKEUP_LEVELS = 18,
};

typedef struct MakeupFloatImage {
  int32_t iChannels;  // 3
  int32_t iWidth;
  int32_t iHeight;
  float* pfData;  // pixel by pixel
} MakeupFloatImage;
KELO_LAYOUT(sizeof(MakeupFloatImage) == 24);

// The artwork of one makeup feature: how it looks and how it is placed, coloured and blended. What a pointer leads to
// belongs to the record; what isn't used is null.
typedef struct MakeupTemplate {
  int32_t iEnable;
  VImage* pTemplImg;      // BGRA; several images are stacked, each as high as the others
  char* pName;            // MAKEUP_MAX_PATH characters
  int32_t (*pPoints)[2];  // 100 points; the first is the artwork's left top on its canvas
  uint32_t uColor;        // from the highest byte: blue, green, red, alpha
  int32_t iType;          // MakeupTemplateType
  int32_t iMergeType;     // MakeupMergeType
  int32_t* piOptLevel;    // MAKEUP_OPTION_LEVELS
  int32_t iIsHeavyMakeUp;
  int32_t iSmoothFrame;        // frames over which a preview smooths its levels
  int32_t iIsBigSizeTemplate;  // lips: drawn on the large canvas
  int32_t iImgNum;             // images in pTemplImg
  int32_t iTempLoopNum;        // bling: frames until it starts again
  int32_t iIsTempMirrored;
  int32_t iLutEnable;
  uint8_t* pLut;  // three bytes an entry
  int32_t iLutDim[3];
  float* pfLightValuesA;  // 2
  float* pfLightValuesB;  // 2
  int32_t iUVsType;
  int32_t iIs3DLight;       // MakeupLightFamily
  int32_t iLightNum;        // 0 to 2
  float* pfLightColor;      // three values a light, 0 to 255
  float* pfLightDir;        // three values a light
  float* pfLightSpecVec3;   // three values a light
  float* pfLightSpecLevel;  // one value a light
  float* pfLightShininess;  // one value a light
  float fMtlLevel;
  float fIblIntensity;
  float fMetallic;
  float fRoughness;
  float fReflectance;
  float* pfMtlParams;  // 30
  float fGlitterIntensity;
  float* pfGlitterParams;  // 6
  float fBumpLevel;
  VImage* pNormal;
  char* pNormalPath;
  VImage* pMaterial;
  char* pMaterialPath;
  MakeupFloatImage* pIblHdri;  // the surroundings that are mirrored
  char* pIblHdriPath;
  MakeupFloatImage* pIblIrr;  // their light from each direction
  char* pIblIrrPath;
  VImage* pGlitter;
  char* pGlitterPath;
  VImage* pBump;
  char* pBumpPath;
  int32_t (*piTriangles)[3];  // MAKEUP_MAX_TRIANGLES, indices of a face's vertices from 0 on
  int32_t iTriNum;
  int32_t iIs3D;             // 1: light and material count
  int32_t bTemplateChanged;  // new artwork, which an engine hasn't taken over yet
  int32_t iReserved[11];
} MakeupTemplate;
KELO_LAYOUT(sizeof(MakeupTemplate) == 400);
KELO_LAYOUT(offsetof(MakeupTemplate, iIs3DLight) == 132);
KELO_LAYOUT(offsetof(MakeupTemplate, pNormal) == 240);
KELO_LAYOUT(offsetof(MakeupTemplate, iIs3D) == 348);

typedef struct MakeupTemplateSet {
  MakeupTemplate* pTemplates;  // MAKEUP_MAX_TEMPLATES records
  int32_t iTemplateNum;
} MakeupTemplateSet;
KELO_LAYOUT(sizeof(MakeupTemplateSet) == 16);

// The levels of one face, 0 to 100.
typedef struct MakeupParam {
  int32_t iEyebrow;
  int32_t iEyeline;
  int32_t iEyelash;
  int32_t iEyeshadow;
  int32_t iEyelight;
  int32_t iIris;
  int32_t iBlush;
  int32_t iLip;
  int32_t iFaceshadow;
  int32_t iReserved[3];
  int32_t iBling;
  int32_t iLightFaceWhole3D;
  int32_t iLightLip3D;
  int32_t iWarp3D;
  int32_t iEyelash3D;
  int32_t iEyeBrighten;
} MakeupParam;
KELO_LAYOUT(sizeof(MakeupParam) == MAKEUP_LEVELS * sizeof(int32_t));

// The levels of one face once the engine has fitted them to the photo. On the right side three words have another
// meaning: iBlush is a second bling, iFaceshadow and iWarp3D are the two levels of physically based light.
typedef struct MakeupLevelRecord {
  MakeupParam left;
  MakeupParam right;
} MakeupLevelRecord;
KELO_LAYOUT(sizeof(MakeupLevelRecord) == 144);

typedef struct MakeupLevelEntry {
  uint64_t uReserved[4];
  void* pReserved[2];  // blocks of 40 and 36 bytes, all 0
  uint64_t uReserved2[7];
  MakeupLevelRecord* pLevels;
} MakeupLevelEntry;
KELO_LAYOUT(sizeof(MakeupLevelEntry) == 112);

typedef struct MakeupLevelOutput {
  MakeupLevelEntry* pEntries;
  int32_t iCount;
} MakeupLevelOutput;
KELO_LAYOUT(sizeof(MakeupLevelOutput) == 16);

// Where one template lies on one side of one face.
typedef struct MakeupDeformEntry {
  int32_t iEnable;
  uint32_t uColor;
  int32_t iPtNum;
  int32_t* piTriIdx;  // three indices of point pairs a triangle
  int32_t iTriNum;
  int32_t iLevel;
  int32_t* piOptLevel;  // lips: MAKEUP_OPTION_LEVELS
  int32_t iReserved;
  int32_t iType;  // MakeupTemplateType
  int32_t iTemplChanged;
  VImage* pTemplImg;
  int32_t (*pDstPts)[2];  // in the photo
  int32_t (*pSrcPts)[2];  // in the template
  int32_t iMergeType;     // MakeupMergeType
  int32_t iSide;          // eyes: 0 or 1, the side; lips: the middle value of the lips' luma
  int32_t iLutEnable;
  int32_t iTemplChanged2;
  uint8_t* pLut;
  int32_t iLutDim[3];
} MakeupDeformEntry;
KELO_LAYOUT(sizeof(MakeupDeformEntry) == 120);
KELO_LAYOUT(offsetof(MakeupDeformEntry, iType) == 44);
KELO_LAYOUT(offsetof(MakeupDeformEntry, pTemplImg) == 56);
KELO_LAYOUT(offsetof(MakeupDeformEntry, iMergeType) == 80);
KELO_LAYOUT(offsetof(MakeupDeformEntry, pLut) == 96);

#endif
