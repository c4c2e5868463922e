// Face outlines: their files, the box and the rotation that they give, and skin masks made with their help.
#ifndef KELO_OUTLINE_H
#define KELO_OUTLINE_H

#include "kelo/faces.h"
#include "kelo/rotate.h"

// An outline file is a JSON document of one face: {"Num": 2, "Pts": [[10, 20], [11, 22]]}. The record must come without
// points; the pool gives them, or malloc without one, and the caller releases them, also after a failure.
KELO_API int64_t VLoadOutlinesFromJsonStr(void* pool, const char* text, VOUTLINES* outlines);
KELO_API int64_t VLoadOutlinesFromJsonFile(void* pool, const char* path, VOUTLINES* outlines);
KELO_API int64_t VLoadOutlinesFromFile(void* pool, const char* path, VOUTLINES* outlines);
// Writes the first face.
KELO_API int64_t VSaveOutlinesToFile(void* pool, const char* path, const VOUTLINES* outlines);

// The smallest box around (x, y) points that stands along an axis, given as its upper and lower end. The four shares of
// the box's own size widen it. Corners: left top, left bottom, right bottom, right top.
KELO_API int64_t CalcQuadVertexBox(void* pool, const int32_t* points, int32_t count, const int32_t* axis, int32_t* quad,
                                   float left, float right, float top, float bottom);

// How an image has to be turned for its face to stand upright: one of RotateType. The outline's clearest face decides;
// 3 when none is clear enough.
KELO_API int64_t VGetRotateType_basedOutline(const VOUTLINES* outlines, int32_t width, int32_t height,
                                             int32_t* rotateType);
// 0, 90, 180 or 270 degrees.
KELO_API int64_t VGetRotateType_basedAngle(int32_t angleDegrees, int32_t* rotateType);

// Skin masks, 255 where there is skin. The outlines may be null where it says so.

// Segments the image, turned upright by the outlines or else by the angle. The mask may have any size; null outlines
// are fine.
KELO_API int64_t VSegRot_BasedOutlineAndAngle(void* pool, const VImage* image, VBLK* mask, const VOUTLINES* outlines,
                                              int32_t angleDegrees);
// Fits the edges of a mask to those of the image. Both masks may have any size; null outlines are fine.
KELO_API int64_t VGuideMatting(void* pool, const VImage* image, const VOUTLINES* outlines, VBLK* outMask,
                               const VBLK* inMask);
// Adds the skin colour's likelihood around faces that the mask covers poorly. The outlines are those of a frame of the
// given size.
KELO_API int64_t VUpdateSkinSegMskByOutline(void* pool, VBLK* mask, const VOUTLINES* outlines, const VImage* image,
                                            int32_t width, int32_t height);
// Fades a mask out with the distance from the faces. Both masks have one size.
KELO_API int64_t VCombineSkinMsk(void* pool, const VBLK* segMask, const VImage* image, const VOUTLINES* outlines,
                                 VBLK* outMask);

// Looks for folds under the eyes and for glasses in the first five faces, with a record for each. 5 if all fail.
KELO_API int64_t VFaceOutline_LRot(void* pool, const VImage* image, const VOUTLINES* outlines, VLROT_SILKWORM* silkworm,
                                   VLROT_GLASS* glass);

// The same as tasks of the computer-vision library's pool. The record must stay until the task has run, and so must all
// that it points to.
typedef struct VFaceOutline_LRot_TaskRec {
  void* pPool;
  VImage image;
  VOUTLINES outlines;
  VLROT_SILKWORM* pSilkworm;
  VLROT_GLASS* pGlass;
  int64_t i64Result;
} VFaceOutline_LRot_TaskRec;
KELO_LAYOUT(sizeof(VFaceOutline_LRot_TaskRec) == 144);

typedef struct VSegRot_TaskRec {
  void* pPool;
  const VImage* pImage;
  VBLK* pMask;
  const VOUTLINES* pOutlines;
  int32_t i32Angle;
  int64_t i64Result;
} VSegRot_TaskRec;
KELO_LAYOUT(sizeof(VSegRot_TaskRec) == 48);

typedef struct VGuideMatting_TaskRec {
  void* pPool;
  const VImage* pImage;
  VBLK* pOutMask;
  const VBLK* pInMask;
  const VOUTLINES* pOutlines;
  int64_t i64Result;
} VGuideMatting_TaskRec;
KELO_LAYOUT(sizeof(VGuideMatting_TaskRec) == 48);

KELO_API int64_t VFaceOutline_LRot_AddTask(void* pool, void* taskHandle, const VImage* image, const VOUTLINES* outlines,
                                           VLROT_SILKWORM* silkworm, VLROT_GLASS* glass, VFaceOutline_LRot_TaskRec* rec,
                                           int64_t* taskId);
KELO_API int64_t VSegRot_BasedOutlineAndAngle_AddTask(void* pool, void* taskHandle, const VImage* image, VBLK* mask,
                                                      const VOUTLINES* outlines, VSegRot_TaskRec* rec,
                                                      int32_t angleDegrees, int64_t* taskId);
KELO_API int64_t VGuideMatting_AddTask(void* pool, void* taskHandle, const VImage* image, const VOUTLINES* outlines,
                                       VBLK* outMask, const VBLK* inMask, VGuideMatting_TaskRec* rec, int64_t* taskId);

// Does nothing; older callers look for it.
KELO_API void OZK_GetSegmentVersion(void);

#endif
