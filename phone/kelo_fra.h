// The phone's library that fits a head in three dimensions to the outline of a face.
#ifndef PHONE_KELO_FRA_H
#define PHONE_KELO_FRA_H

#include "kelo/api.h"

enum { OFRA_MAX_FACES = 3 };

enum OfraRebuildType {
  OFRA_REBUILD_HEADS = 0,
  OFRA_REBUILD_WHOLE_FACES = 1,  // for artwork that covers them
};

typedef struct OfraVersion {
  uint32_t version[3];
  const char* name;
  const char* build;
} OfraVersion;
KELO_LAYOUT(sizeof(OfraVersion) == 32);

typedef struct OfraCamera {
  float focalLength[2];  // in pixels
  float centre[2];
} OfraCamera;
KELO_LAYOUT(sizeof(OfraCamera) == 16);

typedef struct OfraFace {
  const int32_t* points;  // pairs of pixels
  int32_t pointNum;
  const float* confidences;
  int32_t confidenceNum;
  float pose[3];  // roll, yaw and pitch in degrees
  uint32_t reserved;
} OfraFace;
KELO_LAYOUT(sizeof(OfraFace) == 48);
KELO_LAYOUT(offsetof(OfraFace, pose) == 28);

typedef struct OfraInput {
  OfraFace faces[OFRA_MAX_FACES];
  int32_t faceNum;
} OfraInput;
KELO_LAYOUT(sizeof(OfraInput) == 152);

// Vertices have three numbers and triangles three vertices, counted from 1. From the head's space, a projection of
// three rows of four leads into the picture; what it gives is divided by its last value and then goes through a
// transform of two rows of three.
typedef struct OfraMesh {
  const float* vertices;
  const float* normals;
  const float* textureCoordinates;  // pairs
  const void* reserved0;
  int32_t vertexNum;
  const uint32_t* face;  // the part that wears makeup, with eyes and mouth closed
  const uint32_t* eyes;  // what closes them
  int32_t faceNum;
  int32_t eyesNum;
  const uint32_t* head;
  const uint32_t* border;  // from the head to 8 vertices around the picture
  int32_t headNum;
  int32_t borderNum;
  float rotation[3];  // its length is the angle in radians
  float translation[3];
  float reserved1[9];
  float projection[12];
  float imageTransform[6];
  int32_t landmarkNum;
  const int32_t* landmarks;       // the vertex at each point of the outline
  const uint32_t* lashTriangles;  // of vertices of their own
  const float* lashVertices;
  int32_t lashVertexNum;
  int32_t lashTriangleNum;
  const float* lashTextureCoordinates;
} OfraMesh;
KELO_LAYOUT(sizeof(OfraMesh) == 264);
KELO_LAYOUT(offsetof(OfraMesh, head) == 64);
KELO_LAYOUT(offsetof(OfraMesh, rotation) == 88);
KELO_LAYOUT(offsetof(OfraMesh, projection) == 148);
KELO_LAYOUT(offsetof(OfraMesh, landmarks) == 224);

typedef struct OfraMeshInfo {
  const OfraMesh* meshes[OFRA_MAX_FACES];  // the library's, until it processes again
  int32_t meshNum;
} OfraMeshInfo;
KELO_LAYOUT(sizeof(OfraMeshInfo) == 32);

KELO_API void* ofraInit(const OfraCamera* camera);  // null on failure
KELO_API int32_t ofraUnit(void* engine);
KELO_API int32_t ofraSetRebuildType(void* engine, uint32_t type);
KELO_API int32_t ofraProcess(void* engine, const OfraInput* input);  // 0 on success, as the others
KELO_API int32_t ofraGetCurrentMeshInfo(void* engine, OfraMeshInfo* info);
KELO_API OfraVersion ofraGetFaceReconstructionVersion(void);
KELO_API void ofraSetDebugLevel(int32_t level);

#endif
