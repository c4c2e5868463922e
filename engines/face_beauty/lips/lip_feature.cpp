/*
 * Runs the lip effects on the faces of a frame that ask for them. process() clamps a face's
 * levels, passes over faces with nothing to do or with doubtful lips, and hands the others to
 * retouchLips(). That finds the mouth and applies colour, smoothing, moistening and gloss, in this
 * order, to one crop of the frame. Gloss has to come last, as it measures how far the others have
 * dimmed the pixels.
 */
#include "engines/face_beauty/lips/lip_feature.h"

#include "engines/face_beauty/common/certainty.h"
#include "engines/face_beauty/common/face_light.h"
#include "engines/face_beauty/common/painted_part.h"
#include "engines/face_beauty/lips/lip_effects.h"
#include "imagelib/base/call_timer.h"

namespace kelo {
namespace {

struct LipLevels {
  int color, smooth, moisten, gloss;

  bool any() const { return color > 0 || smooth > 0 || moisten > 0 || gloss > 0; }
};

// 0 where the face's own switch is off.
LipLevels levelsOf(const FaceBeautyParam& param) {
  const auto level = [&](int value) { return param.bEnableLipBeauty ? std::clamp(value, 0, 100) : 0; };
  return {level(param.iLipColorLevel), level(param.iLipSmoothLevel), level(param.iLipMoistenLevel),
          level(param.iLipGlossLevel)};
}

bool areLipsSeen(const Face& face) {
  constexpr float kDoubtful = 0.1f;
  return face.hasOutline() && face.confidence(kLipsPart) > kDoubtful;
}

Status retouchLips(const BeautyFrame& frame, const Face& face, bool isMale, const LipLevels& levels) {
  Mouth mouth;
  Status status = findMouth(frame.pool, face.outline(), frame.image.i32Width, frame.image.i32Height, mouth);
  // No mouth is not an error: without a mask the status is still OK and the face stays as it is.
  if (!status.ok() || !mouth.lips->pu8Data) return status;
  const VImage picture = VImgCrop(&frame.image, &mouth.rect);
  PaintedPart painted;
  KELO_RETURN_IF_ERROR(painted.begin(frame.pool, picture));

  const float confidence = face.confidence(kLipsPart), strength = strengthAt(confidence);
  // Strength 0.5 and level 60 give 0.3. Colour and moistening take their level as it is instead.
  const auto share = [=](int level) { return strength * static_cast<float>(level) / 100; };
  if (levels.color > 0) {
    constexpr float kDark = 80;
    constexpr int64_t kUneven = 3;
    const LipColor color = {levels.color, isMale, lumaOfLightSkin(frame.image, face.outline()) < kDark};
    bool isValid = true;
    // At full confidence the outline is taken as it stands, and isValid keeps its initial true.
    if (confidence < 1) status = checkRedness(frame.pool, face.outline(), mouth, picture, isValid);
    // A misplaced outline costs only the colour: the status stays OK, so the effects below still
    // run.
    if (!isValid && status.ok()) beautyLog.failure("lipBeautyCore", kUneven);
    if (isValid && status.ok()) status = colorLips(frame.pool, mouth, color, strength, picture);
  }
  if (levels.smooth > 0 && status.ok()) status = smoothWrinkles(frame.pool, mouth, share(levels.smooth), picture);
  if (levels.moisten > 0 && status.ok()) status = moistenLips(frame.pool, mouth, levels.moisten, frame.image);
  if (levels.gloss > 0 && status.ok())
    status = addGloss(frame.pool, mouth, painted.before(), share(levels.gloss), picture);
  // An error skips finish(), also when earlier effects have already changed the picture; the test
  // without memory expects the old pixels then.
  if (status.ok()) painted.finish();
  return status;
}

bool isWanted(const BeautyRequest& request) {
  return !request.faces.empty() && request.enabled(&FaceBeautyParam::bEnableLipBeauty);
}

// A face that fails is no reason to leave out the others.
Status process(const BeautyFrame& frame) {
  const BeautyRequest& request = frame.request;
  imageLog.progress("\tOZK_lipbeauty start! lipbeauty Version = %s\n", "OZK_lipBeauty_2.0.1");
  const CallTimer timer(imageLog, "OZK_lipbeauty", "\t%s end! res = %d, time = %.2fms\n");
  Status firstFailure;
  for (size_t i = 0; i < request.faces.size(); ++i) {
    const Face& face = request.faces[i];
    const FaceBeautyParam& param = request.levels(static_cast<int>(i));
    const LipLevels levels = levelsOf(param);
    beautyLog.progress(
        "lip color level = %d, lip gloss level = %d, lip moisten level = %d, lip smooth level = %d, Gender =%d\n",
        levels.color, levels.gloss, levels.moisten, levels.smooth, param.iGender);
    if (!levels.any()) continue;
    if (!areLipsSeen(face)) {
      logSkipped("OZKFB_lip_beauty_process", static_cast<int>(i), face);
      continue;
    }
    const Status status = retouchLips(frame, face, param.iGender == 1, levels);
    // Later results can't replace a failure once it is held, but the loop goes on to the next
    // face.
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kLipFeature = {"lip_beauty", "OZKFB_LipBeauty_process", "_OutLipBeauty", 0, isWanted, process};

}  // namespace kelo
