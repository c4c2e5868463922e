// The vision library of the phone: faces, outlines, poses, attributes and portrait masks. Every record starts out as
// zero bytes; the reserved parts stay so. Coordinates are pixels of the frame, boxes exclude their right and bottom.
#ifndef ZAPT_H
#define ZAPT_H

#include "kelo/fenx.h"

typedef enum ZAPTAbility {
  kZAPTAbility4ClsFaceAttr = 0x1100000,
  kZAPTAbility4DetMod = 0x2200000,
  kZAPTAbility4DetFacePose = 0x2300000,
  kZAPTAbility4DetFaceOutline = 0x2301000,
  kZAPTAbility4SegSod = 0x5011000,
  kZAPTAbility4SegPortrait = 0x5012000,
  kZAPTAbility4SegPortraitLip = 0x5013000,
  kZAPTAbility4SegMattingBody = 0x5110000,
} ZAPTAbility;

// Further results of kZAPTAbility4SegPortrait. The body masks are 0 on people, the others 255 on their subject.
typedef enum ZAPTPortraitMask {
  kZAPTPortraitBody = 0x5012001,
  kZAPTPortraitSkin = 0x5012002,
  kZAPTPortraitHair = 0x5012003,
  kZAPTPortraitGrayBody = 0x5012004,
} ZAPTPortraitMask;

typedef struct ZAPTSessionParam {
  const char* name;
  uint32_t flags;  // 0x1000, whatever that asks for
  uint8_t reserved[36];
} ZAPTSessionParam;
KELO_LAYOUT(sizeof(ZAPTSessionParam) == 48);

typedef struct ZAPTClientParam {
  const char* name;
  const char* dumpPath;
  const char* dumpPrefix;
  const uint8_t* cpuMask;
  int32_t logLevel;
  int32_t dump;
  uint8_t reserved[32];
} ZAPTClientParam;
KELO_LAYOUT(sizeof(ZAPTClientParam) == 72);
KELO_LAYOUT(offsetof(ZAPTClientParam, logLevel) == 32);

/* What an ability is asked. */

// Each input begins so. The rotation is how far the frame must be turned clockwise to stand upright: 0, 90, 180 or 270.
typedef struct ZAPTFrame {
  VImageF image;
  float zoom;
  int32_t rotation;
} ZAPTFrame;
KELO_LAYOUT(sizeof(ZAPTFrame) == 136);

// kZAPTAbility4DetMod and kZAPTAbility4SegSod
typedef struct ZAPTFrameInput {
  ZAPTFrame frame;
  uint8_t reserved[32];
} ZAPTFrameInput;
KELO_LAYOUT(sizeof(ZAPTFrameInput) == 168);

typedef struct ZAPTOutlineInput {
  ZAPTFrame frame;
  uint64_t reserved0;
  int32_t faceNum;
  const VRECT* faceRects;
  uint8_t reserved1[32];
} ZAPTOutlineInput;
KELO_LAYOUT(sizeof(ZAPTOutlineInput) == 192);
KELO_LAYOUT(offsetof(ZAPTOutlineInput, faceNum) == 144);
KELO_LAYOUT(offsetof(ZAPTOutlineInput, faceRects) == 152);

typedef struct ZAPTPoseInput {
  ZAPTFrame frame;
  int32_t reserved0;
  int32_t faceNum;
  const VRECT* faceRects;
  uint8_t reserved1[32];
} ZAPTPoseInput;
KELO_LAYOUT(sizeof(ZAPTPoseInput) == 184);
KELO_LAYOUT(offsetof(ZAPTPoseInput, faceNum) == 140);
KELO_LAYOUT(offsetof(ZAPTPoseInput, faceRects) == 144);

typedef struct ZAPTPoint {
  float x;
  float y;
} ZAPTPoint;

typedef struct ZAPTFace {
  int32_t faceID;
  VRECT faceRect;
  uint8_t reserved0[36];
  int32_t pointNum;
  uint8_t reserved1[4];
  const ZAPTPoint* points;  // its outline
  uint8_t reserved2[24];
} ZAPTFace;
KELO_LAYOUT(sizeof(ZAPTFace) == 96);
KELO_LAYOUT(offsetof(ZAPTFace, pointNum) == 56);
KELO_LAYOUT(offsetof(ZAPTFace, points) == 64);

// kZAPTAbility4SegPortraitLip and kZAPTAbility4ClsFaceAttr
typedef struct ZAPTFaceInput {
  ZAPTFrame frame;
  int32_t reserved0;
  int32_t faceNum;
  const ZAPTFace* faces;
  uint8_t reserved1[32];
} ZAPTFaceInput;
KELO_LAYOUT(sizeof(ZAPTFaceInput) == 184);
KELO_LAYOUT(offsetof(ZAPTFaceInput, faceNum) == 140);
KELO_LAYOUT(offsetof(ZAPTFaceInput, faces) == 144);

typedef struct ZAPTBody {
  int32_t type;  // 0
  VRECT box;
} ZAPTBody;
KELO_LAYOUT(sizeof(ZAPTBody) == 20);

typedef struct ZAPTPortraitInput {
  ZAPTFrame frame;
  int32_t reserved0;
  int32_t bodyNum;
  const ZAPTBody* bodies;
  uint8_t reserved1[32];
} ZAPTPortraitInput;
KELO_LAYOUT(sizeof(ZAPTPortraitInput) == 184);
KELO_LAYOUT(offsetof(ZAPTPortraitInput, bodyNum) == 140);
KELO_LAYOUT(offsetof(ZAPTPortraitInput, bodies) == 144);

typedef struct ZAPTMattingMask {
  int32_t type;  // 0 body, 1 skin, 2 hair
  VImageF mask;
  int32_t frameWidth;
  int32_t frameHeight;
  VRECT cropBox;  // of the portrait masks
} ZAPTMattingMask;
KELO_LAYOUT(sizeof(ZAPTMattingMask) == 160);
KELO_LAYOUT(offsetof(ZAPTMattingMask, mask) == 8);
KELO_LAYOUT(offsetof(ZAPTMattingMask, frameWidth) == 136);
KELO_LAYOUT(offsetof(ZAPTMattingMask, cropBox) == 144);

typedef struct ZAPTMattingTarget {
  int32_t type;  // 0 face, 1 head
  VRECT box;
} ZAPTMattingTarget;
KELO_LAYOUT(sizeof(ZAPTMattingTarget) == 20);

typedef struct ZAPTMattingInput {
  ZAPTFrame frame;
  int32_t reserved0;
  int32_t maskNum;  // 3
  const ZAPTMattingMask* masks;
  int32_t targetNum;
  const ZAPTMattingTarget* targets;
  uint8_t reserved1[32];
  int32_t reserved2;
} ZAPTMattingInput;
KELO_LAYOUT(sizeof(ZAPTMattingInput) == 208);
KELO_LAYOUT(offsetof(ZAPTMattingInput, maskNum) == 140);
KELO_LAYOUT(offsetof(ZAPTMattingInput, masks) == 144);
KELO_LAYOUT(offsetof(ZAPTMattingInput, targetNum) == 152);
KELO_LAYOUT(offsetof(ZAPTMattingInput, targets) == 160);
KELO_LAYOUT(offsetof(ZAPTMattingInput, reserved2) == 200);

/* What it answers. */

enum { kZAPTObjectFace = 0, kZAPTObjectHead = 1, kZAPTObjectBody = 2 };

typedef struct ZAPTObject {
  int32_t isValid;
  int32_t type;
  int32_t objID;
  int32_t reserved0;
  VRECT box;
  uint8_t reserved1[32];
} ZAPTObject;
KELO_LAYOUT(sizeof(ZAPTObject) == 64);
KELO_LAYOUT(offsetof(ZAPTObject, objID) == 8);
KELO_LAYOUT(offsetof(ZAPTObject, box) == 16);

// kZAPTAbility4DetMod; and kZAPTAbility4SegPortrait, whose first object is the box that holds all people.
typedef struct ZAPTObjects {
  int32_t isValid;
  int32_t objNum;
  const ZAPTObject* objs;
} ZAPTObjects;
KELO_LAYOUT(offsetof(ZAPTObjects, objs) == 8);

typedef struct ZAPTOutline {
  int32_t isValid;
  int32_t reserved0;
  int32_t pointNum;
  const ZAPTPoint* points;
  const float* scores;  // one a point
  int32_t confidenceNum;
  const float* confidences;
  uint8_t reserved1[32];
} ZAPTOutline;
KELO_LAYOUT(sizeof(ZAPTOutline) == 80);
KELO_LAYOUT(offsetof(ZAPTOutline, pointNum) == 8);
KELO_LAYOUT(offsetof(ZAPTOutline, points) == 16);
KELO_LAYOUT(offsetof(ZAPTOutline, scores) == 24);
KELO_LAYOUT(offsetof(ZAPTOutline, confidenceNum) == 32);
KELO_LAYOUT(offsetof(ZAPTOutline, confidences) == 40);

typedef struct ZAPTOutlines {
  int32_t isValid;
  int32_t objNum;
  const ZAPTOutline* objPtses;
} ZAPTOutlines;
KELO_LAYOUT(offsetof(ZAPTOutlines, objPtses) == 8);

// Degrees. Roll: how far the frame must be turned clockwise for the face to stand upright, 0 to 359; yaw grows as the
// face turns to the picture's right, pitch as it looks up.
typedef struct ZAPTPose {
  int32_t isValid;
  int32_t reserved0;
  int32_t roll;
  int32_t yaw;
  int32_t pitch;
  uint8_t reserved1[32];
} ZAPTPose;
KELO_LAYOUT(sizeof(ZAPTPose) == 52);
KELO_LAYOUT(offsetof(ZAPTPose, roll) == 8);

typedef struct ZAPTPoses {
  int32_t isValid;
  int32_t objNum;
  const ZAPTPose* objPoses;
} ZAPTPoses;
KELO_LAYOUT(offsetof(ZAPTPoses, objPoses) == 8);

typedef struct ZAPTLip {
  int32_t isValid;
  uint8_t reserved0[12];
  VRECT box;
  VImageF image;  // the mask of the box
  uint8_t reserved1[32];
} ZAPTLip;
KELO_LAYOUT(sizeof(ZAPTLip) == 192);
KELO_LAYOUT(offsetof(ZAPTLip, box) == 16);
KELO_LAYOUT(offsetof(ZAPTLip, image) == 32);

typedef struct ZAPTLips {
  int32_t isValid;
  uint8_t reserved[20];
  VImageF mask;  // of the whole frame
  int32_t objNum;
  const ZAPTLip* objs;
} ZAPTLips;
KELO_LAYOUT(offsetof(ZAPTLips, mask) == 24);
KELO_LAYOUT(offsetof(ZAPTLips, objNum) == 152);
KELO_LAYOUT(offsetof(ZAPTLips, objs) == 160);

enum { kZAPTTagGender = 1, kZAPTTagAge = 2, kZAPTTagStatue = 5 };

typedef struct ZAPTTag {
  int32_t isValid;
  int32_t type;
  int32_t value;  // gender: 0 female, 1 male; age: 0 child, 1 teenager, ... 5; statue: 1 for a picture of stone
  float score;
  uint8_t reserved[32];
} ZAPTTag;
KELO_LAYOUT(sizeof(ZAPTTag) == 48);
KELO_LAYOUT(offsetof(ZAPTTag, score) == 12);

typedef struct ZAPTTags {
  int32_t isValid;
  int32_t objID;
  int32_t tagNum;
  const ZAPTTag* tags;
  uint8_t reserved[32];
} ZAPTTags;
KELO_LAYOUT(sizeof(ZAPTTags) == 56);
KELO_LAYOUT(offsetof(ZAPTTags, tagNum) == 8);
KELO_LAYOUT(offsetof(ZAPTTags, tags) == 16);

typedef struct ZAPTAttributes {
  int32_t isValid;
  int32_t faceNum;
  const ZAPTTags* objTags;
} ZAPTAttributes;
KELO_LAYOUT(offsetof(ZAPTAttributes, faceNum) == 4);
KELO_LAYOUT(offsetof(ZAPTAttributes, objTags) == 8);

// Each ZAPTPortraitMask, and kZAPTAbility4SegSod; gray, of any size, stretched over the whole frame.
typedef struct ZAPTMask {
  int32_t isValid;
  VImageF mask;
} ZAPTMask;
KELO_LAYOUT(offsetof(ZAPTMask, mask) == 8);

typedef struct ZAPTMattingObject {
  int32_t isValid;
  uint8_t reserved0[8];
  int32_t isBoxValid;
  VRECT box;
  uint8_t reserved1[160];
} ZAPTMattingObject;
KELO_LAYOUT(sizeof(ZAPTMattingObject) == 192);
KELO_LAYOUT(offsetof(ZAPTMattingObject, isBoxValid) == 12);
KELO_LAYOUT(offsetof(ZAPTMattingObject, box) == 16);

typedef struct ZAPTMatting {
  int32_t isValid;
  int32_t reserved;
  VRECT box;     // the part of the frame that the mask covers
  VImageF mask;  // gray, of any size, 255 on people
  int32_t objNum;
  const ZAPTMattingObject* objs;
} ZAPTMatting;
KELO_LAYOUT(offsetof(ZAPTMatting, box) == 8);
KELO_LAYOUT(offsetof(ZAPTMatting, mask) == 24);
KELO_LAYOUT(offsetof(ZAPTMatting, objNum) == 152);
KELO_LAYOUT(offsetof(ZAPTMatting, objs) == 160);

/* The library's functions; a client serves one caller at a time. */

typedef struct ZAPTSession ZAPTSession;
typedef struct ZAPTClient ZAPTClient;
typedef struct ZAPTResult ZAPTResult;

KELO_API ZAPTClient* zaptClientCreate(ZAPTSession* session, const ZAPTClientParam* param);
KELO_API void zaptClientDestroy(ZAPTSession* session, ZAPTClient** client);
// Null on failure. The input begins with a ZAPTFrame and is only read during the call.
KELO_API ZAPTResult* zaptClientProcess(ZAPTClient* client, uint32_t ability, const void* input);
// The record of the ability, or of one of its further results; null when there is none. It lives until the client's
// next question about the same ability.
KELO_API const void* zaptClientGetData(ZAPTClient* client, ZAPTResult* result, uint32_t identifier, void* reserved);
KELO_API int32_t zaptClientPreload(ZAPTClient* client, uint32_t ability);
KELO_API int32_t zaptClientUnload(ZAPTClient* client, uint32_t ability);
KELO_API ZAPTSession* zaptSessionCreate(const ZAPTSessionParam* param);
KELO_API void zaptSessionDestroy(ZAPTSession** session);
KELO_API int32_t zaptPlatformInit(void);
KELO_API int32_t zaptPlatformDeinit(void);

#endif
