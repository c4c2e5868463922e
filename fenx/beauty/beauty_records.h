// What the beauty modules are told about a frame.
#pragma once

#include <array>
#include <cstdint>

#include "fenx/base/fenx_context.h"
#include "kelo/face_beauty.h"
#include "kelo/faces.h"
#include "kelo/fenx.h"

namespace kelo {

// The outlines of the selected faces in the record that the engines take.
class OutlineBlock {
 public:
  // At most this many points and confidences of each face; they lie as far apart as face 0 has of them.
  void fill(const FenxFaceInfo& faces, int maxPoints, int maxConfidences);
  const VOUTLINES& record() const { return record_; }

 private:
  std::array<int32_t, 2 * kMaxKeyPoints * kFenxBeautyFaces> points_;
  std::array<float, kMaxKeyPointConfs * kFenxBeautyFaces> confidences_;
  std::array<float, 3 * kFenxBeautyFaces> poses_;
  VOUTLINES record_ = {};
};

// A module's settings for the frame.
struct BeautyInitParam {
  VImageF source;
  VImageF bodyMask;  // without planes when nobody was looked for
  bool visionReady;  // the masks come from the vision stage

  std::array<VRECT, kFenxBeautyFaces> faceRects;
  std::array<int32_t, kFenxBeautyFaces> faceRolls;
  std::array<int32_t, kFenxBeautyFaces> faceScores;  // bits of floats
  VFACES faces;
  OutlineBlock outlinesA;  // the landmarks that the engines know
  OutlineBlock outlinesB;  // all points

  int32_t basicNum;
  std::array<FaceBeautyParam, kFenxBeautyFaces> basic;
  int32_t skinColorNum;
  std::array<SkinColorParam, kFenxBeautyFaces> skinColor;
  SkinConsistencyParam skinConsistency;

  // The image is the frame as the modules work on it.
  void fill(const VImageF& image, const FenxContext& context, const KeloFenxBeautyParams& params);
};

// What a module works on. A module that succeeds leaves its result in the destination.
struct BeautyProcParam {
  VImageF source;
  VImageF destination;
};

}  // namespace kelo
