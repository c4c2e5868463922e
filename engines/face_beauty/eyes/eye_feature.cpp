#include "engines/face_beauty/eyes/eye_feature.h"

#include <array>
#include <cmath>

#include "engines/face_beauty/eyes/eye_colors.h"
#include "engines/face_beauty/eyes/eye_masks.h"
#include "engines/face_beauty/eyes/sharpen_pyramid.h"
#include "engines/face_beauty/face_brightness.h"
#include "engines/face_beauty/masked_blend.h"
#include "face_model/standard_face.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/outline/face_points.h"
#include "imagelib/threads/parallel.h"

namespace kelo {
namespace {

constexpr int kPointsWithoutIrises = 95;
constexpr int kEyes = 2;

struct EyeLevels {
  int shine, clarity, iris;

  bool any() const { return shine > 0 || clarity > 0 || iris > 0; }
};

// 0 where the face's own switch is off.
EyeLevels levelsOf(const FaceBeautyParam& param) {
  const auto level = [](int enabled, int value) { return enabled ? std::clamp(value, 0, 100) : 0; };
  return {level(param.bEnableEyeShine, param.iEyeShineLevel), level(param.bEnableEyeShine, param.iEyeShineClarity),
          level(param.bEnableIrisShine, param.iIrisShineLevel)};
}

float confidenceOf(const VOUTLINES& outlines, int face, int eye) {
  constexpr int kWithEyes = 10, kFirstEye = 4;  // then the eyes have confidences of their own
  if (outlines.iConfidNum != kWithEyes) return faceConfidence(outlines, face);
  return outlines.pOutConfidence[face * kWithEyes + kFirstEye + eye];
}

bool areEyesSeen(const VOUTLINES& outlines, int face) {
  constexpr float kDoubtful = 0.3f;
  return confidenceOf(outlines, face, 0) > kDoubtful && confidenceOf(outlines, face, 1) > kDoubtful;
}

// 0 to 1, half at the middle.
double logistic(double value, double middle, double steepness) {
  return 1 / (1 + std::exp(-steepness * (value - middle)));
}

// A retouched copy of an eye. It is laid over the frame when all eyes are done, since eyes' rectangles may overlap.
struct RetouchedEye {
  EyeMask mask;
  IrisMasks iris;
  OwnedImage image;
  const VBLK* cover = nullptr;  // null until the eye is done
};

void processOneFaceEye(const BeautyFrame& frame, int face, Eye eye, const EyeLevels& levels, double light,
                       RetouchedEye& out) {
  const int points = frame.outlines->iOutlineNumOneFace;
  const int32_t* outline = frame.outlines->pptOutlines + 2 * face * points;
  if (createWarpedMask(frame.pool, outline, eye, frame.image.i32Width, frame.image.i32Height, out.mask) != kOk) return;
  const VRECT& rect = out.mask.rect;
  const int width = rect.right - rect.left, height = rect.bottom - rect.top;
  if (const int64_t result = out.image.create(frame.pool, width, height, kPixelNV21); result != kOk) {
    beautyLog.failure("processOneFaceEye", result);
    return;
  }
  copyPlanes(imagePart(frame.image, rect.left, rect.top, width, height), *out.image);

  if (levels.shine > 0) sharpenPyramid(frame.pool, levels.clarity, *out.image);
  out.cover = out.mask.open.get();
  if (points != kFacePoints || createPupilAndSharpenMsk(frame.pool, outline, eye, out.mask, out.iris) != kOk) return;
  out.cover = out.iris.sharpen.get();
  float darkShare = 1;
  pupilBeautyCore(frame.pool, static_cast<int>(light * levels.iris), *out.iris.pupil, *out.image, darkShare);
  // Where the pupil isn't dark, the points may have missed the iris.
  const int white = static_cast<int>(logistic(darkShare, 0.1, 80) * static_cast<int>(light * levels.shine));
  eyeWhiteProcessCore(frame.pool, white, *out.iris.pupil, *out.mask.open, *out.image);
}

void layOver(const VImage& frame, const RetouchedEye& eye, float confidence) {
  const auto strength = confidence >= 1 ? 1.0f : static_cast<float>(logistic(confidence, 0.6, 16));
  const VRECT& rect = eye.mask.rect;
  BlendImgByMsk(*eye.image, *eye.cover, strength,
                imagePart(frame, rect.left, rect.top, eye.image->i32Width, eye.image->i32Height));
}

bool isWanted(const BeautyFrame& frame) {
  return frame.outlines->iFacesNum > 0 &&
         (frame.enabled(&FaceBeautyParam::bEnableEyeShine) || frame.enabled(&FaceBeautyParam::bEnableIrisShine));
}

int64_t process(const BeautyFrame& frame) {
  const CallTimer timer(beautyLog, "OZKFB_eye_brighten_process");
  const VOUTLINES& outlines = *frame.outlines;
  const int points = outlines.iOutlineNumOneFace;
  if (!outlines.pptOutlines || !outlines.pOutConfidence || outlines.iConfidNum < 1 ||
      (points != kFacePoints && points != kPointsWithoutIrises))
    return timer.end(beautyLog.failure("OZKFB_eye_brighten_process", kInvalidValue));

  std::array<RetouchedEye, kEyes * FB_MAX_FACES> eyes;
  parallelFor(frame.threads, outlines.iFacesNum, [&](int face) {
    const EyeLevels levels = levelsOf(frame.params[face]);
    if (!levels.any() || !areEyesSeen(outlines, face)) return;
    // Dark faces get less, half at a luma of 70.
    const int luma = CalcFaceYMean(frame.pool, frame.image, outlines.pptOutlines + 2 * face * points);
    const double light = logistic(luma, 70, 0.1);
    for (const Eye eye : {kLeftOfPicture, kRightOfPicture})
      processOneFaceEye(frame, face, eye, levels, light, eyes[kEyes * face + eye]);
  });
  for (int i = 0; i < kEyes * outlines.iFacesNum; ++i)
    if (eyes[i].cover) layOver(frame.image, eyes[i], confidenceOf(outlines, i / kEyes, i % kEyes));
  return timer.end(kOk);
}

}  // namespace

const BeautyFeature kEyeFeature = {"eye_brighten", "OZKFB_eyeShine_process", "_OutEyeShine", isWanted, process};

}  // namespace kelo
