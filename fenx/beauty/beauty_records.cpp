/*
 * Translates a frame's faces, masks and settings into the fixed-size records that the beauty
 * engines read. BeautyInitParam::fill copies the selected faces into its own arrays, has two
 * OutlineBlocks written from them with different limits, and then converts the settings face by
 * face. Counts are clamped before they steer a loop, and the records point into arrays of the same
 * object.
 */
#include "fenx/beauty/beauty_records.h"

#include <algorithm>
#include <bit>

namespace kelo {
namespace {

constexpr int kEnginePoints = 103;
constexpr int kEngineConfidences = 10;

// Keeps loops within arrays of kFenxBeautyFaces entries; a negative count becomes 0.
int countOf(int32_t given) { return std::clamp<int32_t>(given, 0, kFenxBeautyFaces); }

FaceBeautyParam basicParam(const KeloFenxBasicBeauty& levels, bool brightenedByMakeup) {
  FaceBeautyParam param = {};
  // Eyes that makeup brightens get no shine here, though their levels are still passed on.
  param.bEnableEyeShine = !brightenedByMakeup && (levels.eyeShine > 0 || levels.eyeClarity > 0);
  param.iEyeShineLevel = levels.eyeShine;
  param.iEyeShineClarity = levels.eyeClarity;
  param.bEnableIrisShine = !brightenedByMakeup && levels.irisShine > 0;
  param.iIrisShineLevel = levels.irisShine;
  return param;
}

SkinColorParam skinColorParam(const KeloFenxSkinColor& color) {
  // Targets come in hundredths: 1250 becomes 12.5.
  const auto hundredth = [](int32_t value) { return static_cast<float>(value) / 100.0f; };
  return {.bEnabled = color.enabled,
          .iSkinColorMode = color.skinColorMode,
          .fTargetH = hundredth(color.targetH),
          .fTargetS = hundredth(color.targetS),
          .fTargetV = hundredth(color.targetV),
          .iLevelH = color.levelH,
          .iLevelS = color.levelS,
          .iLevelV = color.levelV,
          .iSkinContrastLevel = color.skinContrastLevel,
          .iBackgroundContrastLevel = color.backgroundContrastLevel,
          .iSkinShadingLevel = color.skinShadingLevel,
          .bEnableHsvDistanceAdjust = color.enableHsvDistanceAdjust};
}

}  // namespace

void OutlineBlock::fill(const FenxFaceInfo& faces, int maxPoints, int maxConfidences) {
  const int count = countOf(faces.faceNum);
  // Face 0 sets the distance between faces for all of them: with 103 points each, face 2 starts at
  // points_[412]. Without faces, faces[0] isn't read.
  const int points = count ? std::clamp(faces.faces[0].keyPointNum, 0, maxPoints) : 0;
  const int confidences = count ? std::clamp(faces.faces[0].keyPointConfsNum, 0, maxConfidences) : 0;
  // The record points into this block's own arrays, so it holds only while the block lives and
  // stays in place.
  record_ = {points_.data(), points, count, confidences_.data(), confidences, poses_.data(), 3};
  for (int i = 0; i < count; ++i) {
    const FaceEntry& face = faces.faces[i];
    int32_t* point = points_.data() + 2 * i * points;
    for (int k = 0; k < points; ++k) {
      *point++ = face.keyPoints[k].x;
      *point++ = face.keyPoints[k].y;
    }
    std::copy_n(face.keyPointConfs, confidences, confidences_.data() + i * confidences);
    std::copy(face.keyPoses.begin(), face.keyPoses.end(), poses_.data() + 3 * i);
  }
}

void BeautyInitParam::fill(const VImageF& image, const FenxContext& context, const KeloFenxBeautyParams& params) {
  source = image;
  bodyMask = *context.segImages[kSegBody];
  visionReady = context.visionReady != 0;

  const FenxFaceInfo& found = context.selected;
  faces = {faceRects.data(), countOf(found.faceNum), faceRolls.data(), faceScores.data()};
  for (int i = 0; i < faces.iFaceNum; ++i) {
    faceRects[i] = found.faces[i].faceRect;
    faceRolls[i] = found.faces[i].roll;
    // Copies the bits and doesn't convert the value: 1.0f becomes 0x3F800000, not 1.
    faceScores[i] = std::bit_cast<int32_t>(found.faces[i].score);
  }
  outlinesA.fill(found, kEnginePoints, kEngineConfidences);
  outlinesB.fill(found, kMaxKeyPoints, kMaxKeyPointConfs);

  basicNum = countOf(params.basicBeautyNum);
  const int makeupNum = countOf(params.makeupNum);
  // Basic settings and makeup belong together by index. With basicNum 2 and makeupNum 1, face 1
  // counts as not brightened and its makeup entry isn't read.
  for (int i = 0; i < basicNum; ++i)
    basic[i] = basicParam(params.basicBeauty[i], i < makeupNum && params.makeup[i].eyeBrighten >= 1);
  skinColorNum = countOf(params.skinColorNum);
  std::transform(params.labSkinColor, params.labSkinColor + skinColorNum, skinColor.begin(), skinColorParam);
  const KeloFenxSkinConsistency& consistency = params.skinConsistency;
  skinConsistency = {consistency.enabled, consistency.levelH, consistency.levelS, consistency.levelV};
}

}  // namespace kelo
