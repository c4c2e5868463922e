// The face-shape engine: slims faces, enlarges eyes, lengthens chins and more, while the room behind stays straight.
//
//   FaceShapeEngine* engine;
//   OFS_CreateEngine(&engine, 0);                   // for photos
//   OFS_SetParam(engine, &param, -1);               // again whenever it changes
//   OFS_SetFaceOutlines(engine, &outlines, 1);      // these three for each photo
//   OFS_SetFace(engine, &faces);
//   OFS_GetMesh(engine, width, height);
//   OFS_GetWarpPoint(engine, &mesh);                // for a renderer, where the background is to stay straight
//   OFS_Warp(engine, &image, &image);               // without a renderer, where it may bend
//   OFS_GetFaceOutlines(engine, &outlines);         // where the faces have gone
//   OFS_ReleaseEngine(engine);
//
// For a video, OFS_GetDeformPnt takes the place of rectangles, mesh and warp.
//
// Functions return 0, or -1 for a missing argument, -2 out of memory, 2 for an invalid value or nothing to do. An
// engine serves one thread at a time; what it hands out is its own memory and stays until the function is called again.
#ifndef KELO_FACE_SHAPE_H
#define KELO_FACE_SHAPE_H

#include "kelo/face_beauty.h"

enum {
  OFS_MAX_FACES = 5,     // that are reshaped
  OFS_MAX_RECTS = 32,    // of faces that keep their shape
  OFS_MAX_LEVEL = 150,   // more is taken as this
  OFS_FACE_POINTS = 190  // of a FaceShapeDeformPoints
};

typedef struct FaceShapeEngine FaceShapeEngine;

typedef struct FaceShapeLevel {
  int32_t bEnabled;
  int32_t iLevel;
} FaceShapeLevel;

// What is done to one face. Levels start at 1; those marked with +- also take the negative for the opposite.
typedef struct FaceShapeParam {
  int32_t iFadeFrames;            // of a video, over which the features set in; 0 stands for 20
  FaceShapeLevel faceCut;         // a jaw that runs to a point
  FaceShapeLevel faceThin;        // slimmer cheeks
  FaceShapeLevel eyeBig;          // larger eyes
  FaceShapeLevel eyeDist;         // +- eyes further apart
  FaceShapeLevel noseThin;        // a narrower nose
  FaceShapeLevel noseLong;        // +- a longer nose
  FaceShapeLevel mouthShape;      // +- a larger mouth
  FaceShapeLevel chinLong;        // +- a longer chin
  FaceShapeLevel foreHead;        // +- a higher forehead
  FaceShapeLevel noseHigh;        // a slimmer, higher bridge of the nose
  FaceShapeLevel bigSmallFace;    // halves of the face that are as wide as each other
  FaceShapeLevel wholeFaceThin;   // a smaller face
  FaceShapeLevel distortCorrect;  // smaller features, as a longer lens shows them
  FaceShapeLevel shortFace;       // a shorter lower face
  FaceShapeLevel cheekbones;      // flatter cheekbones
  FaceShapeLevel philtrum;        // +- a mouth closer to the nose
  FaceShapeLevel symmetric;       // a more symmetric face
  FaceShapeLevel smallHead;       // a smaller head
  int32_t bBackgroundCorrect;     // 1: a photo's background is kept straight
  FaceShapeLevel higherCalva;     // a higher top of the head, in photos
} FaceShapeParam;
KELO_LAYOUT(sizeof(FaceShapeParam) == 160);
KELO_LAYOUT(offsetof(FaceShapeParam, bBackgroundCorrect) == 148);

// How a video's faces move, for the caller's renderer. Points are (x, y) pairs in image pixels, one face after the
// other. A triangle is three indices into its own face's points. The largest face's mesh covers the whole frame and has
// to be drawn first; the others cover a box around their face.
typedef struct FaceShapeDeformPoints {
  int32_t* pSourcePoints;
  int32_t* pTargetPoints;
  int32_t iPtNumOneFace;
  uint32_t* pTriangles;  // one face after the other
  int32_t iTriNums[OFS_MAX_FACES];
  // 1; the first is 2 when levels or size changed since the last frame, and when a place in the list of faces has its
  // first one: in 20 frames, or in one where features don't fade in.
  int32_t iStates[OFS_MAX_FACES];
  int32_t iFaceNum;
  int32_t iReserved;
} FaceShapeDeformPoints;
KELO_LAYOUT(sizeof(FaceShapeDeformPoints) == 80);
KELO_LAYOUT(offsetof(FaceShapeDeformPoints, pTriangles) == 24);

// The mesh that a photo is warped with: (x, y) pairs in image pixels and triples of indices into them.
typedef struct TAVRIN_WARP_PNT {
  float* pSourcePoints;
  float* pTargetPoints;
  int32_t iPtNumOneFace;  // of the whole mesh
  int32_t* pTriangles;
  int32_t iTriNum;
  int32_t bReady;
} TAVRIN_WARP_PNT;
KELO_LAYOUT(sizeof(TAVRIN_WARP_PNT) == 40);
KELO_LAYOUT(offsetof(TAVRIN_WARP_PNT, pTriangles) == 24);

// A grid that something else warped the image with. Each grid holds the x of all nodes, row by row, then their y.
typedef struct FaceShapeGridRecord {
  int32_t bValid;
  int32_t iReserved1;
  int32_t iColumns;
  int32_t iRows;
  int32_t iReserved4[4];
  double* pSourceGrid;
  double* pTargetGrid;
} FaceShapeGridRecord;
KELO_LAYOUT(sizeof(FaceShapeGridRecord) == 48);
KELO_LAYOUT(offsetof(FaceShapeGridRecord, pSourceGrid) == 32);

KELO_API const FBVersionInfo* OFS_GetVersion(void);

// 0 stands for photos, all else for a video, whose features are there from the first frame on with 2 and 3. -2 leaves
// null. 2 when the engine's threads can't be started: it works without them, and is to be released like any other.
KELO_API int64_t OFS_CreateEngine(FaceShapeEngine** engine, int64_t bisVideo);
KELO_API int64_t OFS_ReleaseEngine(FaceShapeEngine* engine);

// Face -1 stands for all.
KELO_API int64_t OFS_SetParam(FaceShapeEngine* engine, const FaceShapeParam* param, int32_t face);
// Faces have 103 points and 10 confidences. In mode 1 they may have 127 and 12: 11 points along the hairline and 13
// over the top of the skull follow, which higherCalva needs.
KELO_API int64_t OFS_SetFaceOutlines(FaceShapeEngine* engine, const VOUTLINES* outlines, int32_t lOutlineMode);
// All faces of the photo, which start with those that have outlines. The others keep their shape.
KELO_API int64_t OFS_SetFace(FaceShapeEngine* engine, const VFACES* faces);

// 3 for a photo that is too small to keep its background straight.
KELO_API int64_t OFS_GetMesh(FaceShapeEngine* engine, int64_t width, int64_t height);
// Leaves the images alone when there is a mesh for a renderer. 5 for a missing image.
KELO_API int64_t OFS_Warp(FaceShapeEngine* engine, const VImage* input, VImage* output);
// Faces that came with 127 points leave with them where the background is kept straight, and elsewhere with 103.
KELO_API int64_t OFS_GetFaceOutlines(FaceShapeEngine* engine, VOUTLINES* outlines);
// All 0 when there is no mesh.
KELO_API int64_t OFS_GetWarpPoint(FaceShapeEngine* engine, TAVRIN_WARP_PNT* mesh);

// How the next frame of a video moves.
KELO_API int64_t OFS_GetDeformPnt(FaceShapeEngine* engine, int64_t width, int64_t height,
                                  FaceShapeDeformPoints* deformation);

// Moves the outlines that were set as a grid has moved their photo. -3 for a bad size, -4 without a grid or outlines.
KELO_API int64_t OFS_WarpOutlines(FaceShapeEngine* engine, const FaceShapeGridRecord* grid, int64_t width,
                                  int64_t height);

#endif
