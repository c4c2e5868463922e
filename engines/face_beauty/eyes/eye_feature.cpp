/*
 * Retouches the eyes of faces in two parallel passes and a serial one. The first measures how
 * light a face's skin is, the second sharpens and recolours a copy of each eye, and the last lays
 * the copies over the frame. Until then the frame is only read and each task writes to its own
 * slot, so the tasks need no locks and a failed one leaves the frame's pixels as they were. An eye
 * counts as done once its cover is set.
 */
#include "engines/face_beauty/eyes/eye_feature.h"

#include <array>
#include <optional>

#include "engines/face_beauty/common/certainty.h"
#include "engines/face_beauty/common/face_light.h"
#include "engines/face_beauty/common/feature.h"
#include "engines/face_beauty/common/masked_blend.h"
#include "engines/face_beauty/eyes/eye_colors.h"
#include "engines/face_beauty/eyes/eye_masks.h"
#include "engines/face_beauty/eyes/sharpen_pyramid.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/threads/parallel.h"

namespace kelo {
namespace {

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

bool areEyesSeen(const Face& face) {
  // Both eyes must be above this, so a single one at exactly 0.3 leaves the pair alone.
  constexpr float kDoubtful = 0.3f;
  return face.hasOutline() && face.confidence(kLeftEyePart) > kDoubtful && face.confidence(kRightEyePart) > kDoubtful;
}

// A retouched copy of an eye. It is laid over the frame when all eyes are done, since eyes' rectangles may overlap.
struct RetouchedEye {
  EyeMask mask;
  IrisMasks iris;
  OwnedImage image;
  // Points into mask or iris of this same object, so both must live until layOver has run.
  const VBLK* cover = nullptr;  // null until the eye is done
};

Status copyEye(const BeautyFrame& frame, const VRECT& rect, OwnedImage& copy) {
  KELO_TIME_STAGE(beautyLog, "get eye region data NV21");
  KELO_RETURN_IF_ERROR(copy.create(frame.pool, widthOf(rect), heightOf(rect), kPixelNV21));
  copyPlanes(imagePart(frame.image, rect), *copy);
  return {};
}

// An eye that is too small stays without a cover.
Status retouchEye(const BeautyFrame& frame, const Face& face, Eye eye, const EyeLevels& levels, double light,
                  RetouchedEye& out) {
  const Status found = findEye(frame.pool, face.outline(), eye, frame.image.i32Width, frame.image.i32Height, out.mask);
  // Too small counts as success, or one tiny eye would keep all the others from being laid over.
  if (!found.ok()) return found == Cause::kInvalid ? Status() : found;
  KELO_RETURN_IF_ERROR(copyEye(frame, out.mask.rect, out.image));

  // Sharpening comes first, so that the iris's luma is measured on the pixels that will be
  // recoloured. Clarity without shine does nothing.
  if (levels.shine > 0) KELO_RETURN_IF_ERROR(sharpenPyramid(frame.pool, levels.clarity, *out.image));
  // Without irises this cover stays and the eye is only sharpened, as whitening needs the pupil
  // mask.
  out.cover = out.mask.open.get();
  if (!face.hasIrises()) return {};
  KELO_RETURN_IF_ERROR(findIris(frame.pool, face.outline(), eye, out.mask, out.iris));
  out.cover = out.iris.sharpen.get();
  // Stays 1 when iris shine is off or the iris is bright, which leaves the whitening practically
  // at its full level.
  float darkShare = 1;
  if (const int iris = static_cast<int>(light * levels.iris); iris > 0)
    KELO_RETURN_IF_ERROR(brightenIris(frame.pool, iris, *out.iris.pupil, *out.image, darkShare));
  // Where the pupil isn't dark, the points may have missed the iris.
  const int white = static_cast<int>(logistic(darkShare, 0.1, 80) * static_cast<int>(light * levels.shine));
  // With a light of 0.5, shine at 100 and a dark share of 0.1, white comes to about 25.
  return white > 0 ? whitenEye(frame.pool, white, *out.iris.pupil, *out.mask.open, *out.image) : Status();
}

void layOver(const VImage& frame, const RetouchedEye& eye, float confidence) {
  KELO_TIME_STAGE(beautyLog, "eye combine by mask");
  const VRECT& rect = eye.mask.rect;
  blendThroughMask(*eye.image, *eye.cover, strengthAt(confidence),
                   imagePart(frame, rect.left, rect.top, eye.image->i32Width, eye.image->i32Height));
}

bool isWanted(const BeautyRequest& request) {
  return !request.faces.empty() &&
         (request.enabled(&FaceBeautyParam::bEnableEyeShine) || request.enabled(&FaceBeautyParam::bEnableIrisShine));
}

Status process(const BeautyFrame& frame) {
  const BeautyRequest& request = frame.request;
  imageLog.progress("\tOZK_eyebrighten/irisShine start! Eyebrighten Version = %s, IrisShine Version = %s\n",
                    "OZK_eyeBrighten_1.0.4", "OZK_irisShine_1.0.2");
  const CallTimer timer(imageLog, "OZK_eyebrighten/irisShine", "\t%s end! res = %d, time = %.2fms\n");
  const auto faces = static_cast<int>(request.faces.size());
  for (int i = 0; i < faces; ++i) {
    const EyeLevels levels = levelsOf(request.levels(i));
    beautyLog.progress("eyeShine level = %d, eyeShine clarity level = %d\n", levels.shine, levels.clarity);
    beautyLog.progress("irisShine level = %d\n", levels.iris);
  }
  // Dark faces get less, half at a luma of 70. Where nothing is to be done there is no light.
  std::array<std::optional<double>, FB_MAX_FACES> lights;
  // Measured once per face and not per eye, as the tasks of both its eyes read the same light.
  parallelFor(frame.threads, faces, [&](int i) {
    const Face& face = request.faces[i];
    if (!levelsOf(request.levels(i)).any()) return;
    if (!areEyesSeen(face)) return logSkipped("OZKFB_eye_brighten_process", i, face);
    lights[i] = logistic(lumaOfLightSkin(frame.image, face.outline()), 70, 0.1);
  });
  std::array<RetouchedEye, kEyes * FB_MAX_FACES> eyes;
  // Even i are left eyes and odd ones right eyes, and i / 2 is the face: 5 is the right eye of
  // face 2.
  const Status status = parallelFor(frame.threads, kEyes * faces, [&](int i) -> Status {
    const int face = i / kEyes;
    if (!lights[face]) return {};
    return retouchEye(frame, request.faces[face], static_cast<Eye>(i % kEyes), levelsOf(request.levels(face)),
                      *lights[face], eyes[i]);
  });
  // One after the other, since eyes that overlap write to the same pixels.
  for (int i = 0; i < kEyes * faces && status.ok(); ++i)
    if (eyes[i].cover) layOver(frame.image, eyes[i], request.faces[i / kEyes].confidence(kLeftEyePart + i % kEyes));
  timer.end(resultOf(status));
  return status;
}

}  // namespace

const BeautyFeature kEyeFeature = {"eye_brighten", "OZKFB_eyeShine_process", "_OutEyeShine", 0, isWanted, process};

}  // namespace kelo
