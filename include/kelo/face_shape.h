// The face-shape engine: slims faces, enlarges eyes, lengthens chins and more, while the room behind stays straight.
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
// other. A triangle is three indices into its own face's points.
typedef struct FaceShapeDeformPoints {
  int32_t* pSourcePoints;
  int32_t* pTargetPoints;
  int32_t iPtNumOneFace;
  uint32_t* pTriangles;  // one face after the other
  int32_t iTriNums[OFS_MAX_FACES];
  int32_t iStates[OFS_MAX_FACES];  // 1; the first is 2 when levels changed since the last frame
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

#endif
