// The makeup engine: lays templates of lipstick, blush, eye shadow and more over the faces of a frame, each at its
// level.
//
//   KELOFM_CreateMakeupEngine(&engine, 0);                    // for photos
//   KELOFM_UpdateMakeupTemplate(engine, templates, count);    // again whenever one changes
//   KELOFM_SetParam(engine, &levels, -1);                     // stays until it changes
//   KELOFM_SetSegmentParam(engine, &skin);                    // what was found in a photo, as far as it is known:
//   KELOFM_SetLRotParam(engine, &folds, &glasses);
//   KELOFM_SetLipStatus(engine, &outlines, status);
//   KELOFM_SetLipSegParam_WH(engine, &outlines, lips, width, height);
//   KELOFM_PreMakeup(engine, &image, &outlines);
//   KELOFM_RunMakeup(engine, &image, &image);                 // or hand the entries to another renderer:
//   KELOFM_GetDeformOutputArray(engine, &entries);
//   KELOFM_GetLevelParamOutputArray(engine, &levels);
//   KELOFM_ReleaseMakeupEngine(engine);
//
// What was found in a photo, its lips' masks for example, stays until the next photo's first finding is set. When the
// next one has none, call KELOFM_SetSegmentParam with null first: it returns -1 and clears all.
//
// Outlines have 103 points and 10 confidences a face; people with any others get no makeup.
//
// Functions return 0, or -1 for a missing argument, -2 out of memory, 2 for an invalid value, -4 for a format that
// isn't served, -5 for something that isn't supported. An engine serves one thread at a time. What it hands out is its
// own memory, and stays until the next template or the next frame.
#ifndef KELO_FACE_MAKEUP_H
#define KELO_FACE_MAKEUP_H

#include "kelo/face_beauty.h"
#include "kelo/makeup_template.h"

enum { KELOFM_MAX_FACES = 5 };

typedef struct MakeupEngine MakeupEngine;

typedef struct MakeupLipStatus {
  int32_t iReserved[3];
  float fClosed;  // above 0.5: the mouth is closed
} MakeupLipStatus;
KELO_LAYOUT(sizeof(MakeupLipStatus) == 16);

// Where the lips of one face are.
typedef struct MakeupLipSegRecord {
  VImage mask;      // 8 bits a pixel, 255 on lips
  VRECT box;        // what it covers; right and bottom are its last pixels
  int32_t iStatus;  // from callers: 0 when there is a mask; from the engine: 2, or -1 without one
} MakeupLipSegRecord;
KELO_LAYOUT(sizeof(MakeupLipSegRecord) == 88);

// What a local rotation found around the eyes, for one face after the other.
typedef struct MakeupLRotRecord {
  int32_t iFaceNum;
  int32_t iLabelNum;  // a face: 2
  int32_t* piLabels;  // not 0 where the eye has it
  int32_t iPointNum;  // a face: 24 at most
  int32_t (*pPoints)[2];
  int32_t iConfidenceNum;  // a face: 2
  float* pfConfidences;
} MakeupLRotRecord;
KELO_LAYOUT(sizeof(MakeupLRotRecord) == 48);

// The entries of one face follow one another.
typedef struct MakeupDeformOutput {
  MakeupDeformEntry* pEntries;
  int32_t iEntryNum;
  int32_t iFaceNum;           // with entries
  MakeupLipSegRecord* pLips;  // KELOFM_MAX_FACES
} MakeupDeformOutput;
KELO_LAYOUT(sizeof(MakeupDeformOutput) == 24);

KELO_API const FBVersionInfo* KELOFM_GetMakeupVersion(void);

// 0 stands for photos, all else for a video. The pool may be null. -2 leaves null. 2 when the engine's threads can't be
// started: it works on the caller's, and is to be released like any other.
KELO_API int64_t KELOFM_CreateMakeupEngine(MakeupEngine** engine, int64_t bIsVideo);
KELO_API int64_t KELOFM_CreateMakeupEngine_EXT(MakeupEngine** engine, int64_t bIsVideo, void* pool);
KELO_API int64_t KELOFM_ReleaseMakeupEngine(MakeupEngine* engine);

// A set takes the place of all templates of its types. A damaged set changes nothing, and neither do types with artwork
// of more than 400 x 560 pixels; 2 when nothing is left of it. Of a set for three dimensions, only what its light falls
// on is kept.
KELO_API int64_t KELOFM_UpdateMakeupTemplate(MakeupEngine* engine, const MakeupTemplate* templates, uint32_t count);
KELO_API int64_t KELOFM_IsHeavyMakeup(MakeupEngine* engine, int32_t* isHeavy);
// Fills an empty set from a JSON text, which names the PNG files of its artwork:
//
//   {"Eyeshadow": {"Enable": 1, "TempNumber": 2, "TempList": ["/looks/left.png", "/looks/right.png"],
//                  "MergeType": ["MULTIPLY", "MULTIPLY"]}}
//
// Blush and Faceshadow have one template, Bling has three, and Eyebrow, Eyeline, Eyelash, Eyelight, EyelightClip, Iris,
// IrisClip and LipColor have two. BGRList, TempLeftTop, OptionLevel, IsHeavyMakeUp, SmoothFrame, IsBigSizeTemplate and
// TempLoopNum may follow; light has keys of its own. Kinds that are damaged are left out. The set is the caller's, who
// frees what its pointers lead to; images were made by VImgCreate without a pool.
KELO_API int64_t KELOFM_CreateMakeupTemplateFromJson(const char* json, MakeupTemplateSet* templates);
KELO_API int64_t KELOFM_SaveMakeupTemplateToJson(void);  // not supported

// Face -1 stands for all.
KELO_API int64_t KELOFM_SetParam(MakeupEngine* engine, const MakeupParam* param, int32_t face);
// 255 on skin. A video doesn't use it.
KELO_API int64_t KELOFM_SetSegmentParam(MakeupEngine* engine, const VImage* skin);
KELO_API int64_t KELOFM_SetLRotParam(MakeupEngine* engine, const MakeupLRotRecord* folds,
                                     const MakeupLRotRecord* glasses);
KELO_API int64_t KELOFM_SetLipStatus(MakeupEngine* engine, const VOUTLINES* outlines, const MakeupLipStatus* status);
KELO_API int64_t KELOFM_SetLipSegParam(MakeupEngine* engine, const VOUTLINES* outlines, const MakeupLipSegRecord* lips);
KELO_API int64_t KELOFM_SetLipSegParam_WH(MakeupEngine* engine, const VOUTLINES* outlines,
                                          const MakeupLipSegRecord* lips, int32_t width, int32_t height);

// Fits levels and templates to the faces of a frame. Without any, its list may be null: that returns -1, too, but takes
// the makeup off.
KELO_API int64_t KELOFM_PreMakeup(MakeupEngine* engine, const VImage* image, const VOUTLINES* outlines);
// The two halves of it. The first looks at the light, which counts until it looks again or a photo's next findings
// come; the second fits makeup to it, or to the usual light on request, and needs no image.
KELO_API int64_t KELOFM_PreCalcParams(MakeupEngine* engine, const VImage* image, const VOUTLINES* outlines);
KELO_API int64_t KELOFM_PreCalcPoints(MakeupEngine* engine, int32_t width, int32_t height, const VOUTLINES* outlines,
                                      int32_t resetsLight, const VImage* image);
// Paints them. Both images may be one.
KELO_API int64_t KELOFM_RunMakeup(MakeupEngine* engine, const VImage* source, VImage* destination);

KELO_API int64_t KELOFM_GetDeformOutputArray(MakeupEngine* engine, MakeupDeformOutput* output);
KELO_API int64_t KELOFM_GetLevelParamOutputArray(MakeupEngine* engine, MakeupLevelOutput* output);

#endif
