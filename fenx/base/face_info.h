// The faces of a frame, as the vision stage finds them and the algorithm objects read them.
#pragma once

#include <array>
#include <cstdint>

#include "kelo/fenx.h"

namespace kelo {

inline constexpr int kMaxFaces = 30;
inline constexpr int kMaxKeyPoints = 200;
inline constexpr int kMaxKeyPointConfs = 20;

struct KeyPoint {
  int32_t x;
  int32_t y;
};

// The retouch library takes these records as they are.
struct FaceEntry {
  int32_t faceID;
  VRECT faceRect;
  float score;
  int32_t roll;  // degrees
  int32_t yaw;
  int32_t pitch;
  int32_t maskFlag;
  VRECT maskRect;
  // The outline lies in the context's face buffers, which copies of this record share.
  KeyPoint* keyPoints;
  float* keyPointsScore;  // one a point
  int32_t keyPointNum;
  float* keyPointConfs;
  int32_t keyPointConfsNum;
  std::array<float, 3> keyPoses;  // roll, yaw, pitch
  int32_t keyPartNum;
  std::array<int32_t, 10> keyPartType;
  std::array<int32_t, 10> keyPartPointNum;  // part 0 is the landmarks that the engines know: 95, 103 or 127
};
static_assert(sizeof(FaceEntry) == 192);

struct FaceAttributes {
  int32_t gender;  // 0 female, else male
  float genderScore;
  int32_t age;  // classes 1 (child) to 6 (elderly); 0 unknown
  float ageScore;
  int32_t statue;  // 1: no living face
};

struct FaceLips {
  VImageF image;  // a mask of the box; the context owns its pixels
  VRECT box;
  int32_t status = -1;  // 0: the mask is valid
};

// What face-outline tracking finds around both eyes of one face. The retouch library takes these as they are, too.
struct EyeRegions {
  int32_t faceID;
  int32_t labelNum;
  std::array<int32_t, 2> label;
  int32_t pointNum;
  std::array<KeyPoint, 24> points;
  int32_t confidenceNum;
  std::array<float, 2> confidences;
};
static_assert(sizeof(EyeRegions) == 224);

// Entry i of each array belongs to face i.
struct FenxFaceInfo {
  int32_t faceNum;
  int32_t orientation;  // device rotation that the faces refer to, in degrees
  std::array<FaceEntry, kMaxFaces> faces;
  std::array<FaceAttributes, kMaxFaces> attributes;
  std::array<FaceLips, kMaxFaces> lips;
  int32_t silkwormGlassNum;                    // faces that were tracked, from the first on
  std::array<EyeRegions, kMaxFaces> silkworm;  // the fold under the eye
  std::array<EyeRegions, kMaxFaces> glass;     // the eye's own points and glasses
};

}  // namespace kelo
