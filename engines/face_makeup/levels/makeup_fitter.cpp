/*
 * Decides for each face of a frame how strong its makeup may be and what state its mouth is in.
 * The light is measured apart from that: lookAtLight stores it, and fit reads what was stored
 * last, so it has to run first for a frame's own light to count. For each face with irises, fit
 * gathers view, light and hidden eyes, derives the levels from them and, for a video, passes them
 * through the history kept at the face's index. Photos leave those histories alone.
 */
#include "engines/face_makeup/levels/makeup_fitter.h"

#include <algorithm>

#include "engines/face_makeup/levels/hairline.h"
#include "engines/face_makeup/levels/level_log.h"
#include "engines/face_makeup/levels/silhouette.h"
#include "engines/face_makeup/makeup_log.h"
#include "imagelib/base/point.h"

namespace kelo {

void MakeupFitter::lookAtLight(const MakeupFrame& frame) {
  constexpr int kPause = 3;
  const bool hasSameFaces = light_.faces.size() == frame.faces.size();
  // Only frames of a video with an unchanged number of faces count down: after a measurement two
  // are skipped and the third measures again. A photo or a new number of faces measures at once.
  if (frame.isVideo && hasSameFaces && framesToLight_-- > 1) return;
  framesToLight_ = kPause;
  light_ = logged(kLookLines, "GetLevelParams", [&] { return measureLight(frame); });
}

// All faces of a video go by the one in the best light, and slowly when one comes or goes.
LightShares MakeupFitter::sharedLight(const MakeupFrame& frame, int people) {
  // Stays at 0 if no face wants makeup. The two maxima are taken apart and may come from different
  // faces.
  LightShares best = {0, 0};
  for (size_t i = 0; i < frame.faces.size(); ++i) {
    if (!frame.faces[i].wantsMakeup()) continue;
    const auto [gentle, strict] = sharesIn(i < light_.faces.size() ? light_.faces[i] : FaceLight());
    best = {std::max(best.gentle, gentle), std::max(best.strict, strict)};
  }
  LightShares shared = best;
  // Blends only when the number of people changes between two frames that both have some: from 0.8
  // to 0.4 it gives (2.4 + 0.4) / 4 = 0.7.
  if (lastPeople_ > 0 && people > 0 && people != lastPeople_)
    shared = {(3 * lastBest_.gentle + best.gentle) / 4, (3 * lastBest_.strict + best.strict) / 4};
  makeupLog.progress("CalcFaceZoom, plFaceNumReal[0] = %d, plFaceNumReal[1] = %d\n", lastPeople_, people);
  makeupLog.progress(
      "CalcFaceZoom, pfFaceZoomMax[0] = %f, pfFaceZoomMax[1] = %f, "
      "pfMergeFaceZoomMax[0] = %f, pfMergeFaceZoomMax[1] = %f\n",
      lastBest_.gentle, best.gentle, lastBest_.strict, best.strict);
  // Keeps the unblended value, so that the next frame with as many people goes straight to its own
  // best.
  lastBest_ = best;
  lastPeople_ = people;
  return shared;
}

std::vector<FittedMakeup> MakeupFitter::fit(const MakeupFrame& frame) {
  const VImage& image = frame.image;
  const auto isSeen = [](const MakeupSubject& subject) { return subject.face.hasIrises(); };
  const auto people = static_cast<int>(std::ranges::count_if(frame.faces, isSeen));
  const LightShares shared = frame.isVideo ? sharedLight(frame, people) : LightShares();

  std::vector<FittedMakeup> fitted(frame.faces.size());
  for (size_t i = 0; i < fitted.size(); ++i) {
    const MakeupSubject& subject = frame.faces[i];
    if (!isSeen(subject)) {
      // Whoever turns up at this index later must not start from the levels of a face that is
      // gone.
      histories_[i] = {};
      continue;
    }
    const OutlinePoints landmarks = subject.face.outline();
    const FaceView view(landmarks, image.i32Width, image.i32Height);
    // Faces without a measurement get the default light.
    const FaceLight light = i < light_.faces.size() ? light_.faces[i] : FaceLight();
    const BearableMakeup makeup = bearableMakeup(subject, view,
                                                 {.isVideo = frame.isVideo,
                                                  .isAlone = people == 1,
                                                  .hasLipStatus = frame.hasLipStatus,
                                                  .lightKinds = frame.lightKinds,
                                                  .sceneShare = light_.share,
                                                  .softSceneShare = light_.softShare,
                                                  .hiddenEyes = eyesBesideHead(frame.people, image, landmarks),
                                                  .light = light,
                                                  .lightShares = frame.isVideo ? shared : sharesIn(light)});
    fitted[i] = {.levels = makeup.levels,
                 .closedEyes = {view.isClosed(0), view.isClosed(1)},
                 .hasOpenMouth = frame.hasLipStatus ? view.mouthGap > 0.05f : view.lipGap > 0.27f,
                 .isMouthBare = view.mouthGap > (light.isMouthGapRed ? 0.3f : 0.1f),
                 .hairline = hairlineOf(frame.skin, image, landmarks),
                 .lipLuma = light.lips};
    // Reads the levels when it is called, so the same lambda logs them before and after the
    // history has changed them.
    const auto log = [&](LevelStage stage) { logLevels(stage, static_cast<int>(i), fitted[i].levels, subject.wishes); };
    log(frame.isVideo ? LevelStage::kVideoIn : LevelStage::kPhoto);
    if (frame.isVideo) {
      const float diagonal = length({static_cast<float>(image.i32Width), static_cast<float>(image.i32Height)});
      fitted[i].levels = histories_[i].follow(static_cast<int>(i), subject, makeup, diagonal);
      // Runs even when the caller has a word on the mouth, so that the history is up to date once
      // that word is missing.
      const auto [isOpen, isBare] = histories_[i].followMouth(fitted[i].hasOpenMouth, fitted[i].isMouthBare);
      fitted[i].hasOpenMouth = subject.openMouth.value_or(isOpen);
      fitted[i].isMouthBare = subject.openMouth.value_or(isBare);
      fitted[i].isMouthHidden = histories_[i].followHiddenMouth(subject.face.confidence(kLipsPart));
      log(LevelStage::kVideoOut);
    }
    logView(frame.isVideo, view, fitted[i].hasOpenMouth);
  }
  // Forgets the faces beyond the end of a list that has become shorter.
  for (size_t i = fitted.size(); i < histories_.size(); ++i) histories_[i] = {};
  return fitted;
}

}  // namespace kelo
