/*
 * Weakens the makeup levels that a caller wishes until they suit what the finder, the view and the
 * light say of a face. wishedLevels turns the wishes into levels from 0 to 100, and bearableMakeup
 * runs a Limiter over them, which lowers those of the eyes, lips, skin and light in turn. The
 * levels go through Limiter::limit, where the smallest share wins, so shares don't multiply.
 * Photos and videos take different curves, and the rims of glasses count in photos only. sharesIn
 * works out the light's shares, which the conditions carry in.
 */
#include "engines/face_makeup/levels/bearable_makeup.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "engines/face_makeup/levels/glasses.h"
#include "engines/face_makeup/levels/level_log.h"
#include "engines/face_makeup/makeup_log.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

using L = MakeupLevels;

constexpr PointRange kBrows[] = {kLeftBrow, kRightBrow}, kEyes[] = {kLeftEye, kRightEye},
                     kIrises[] = {kLeftIris, kRightIris};

// How far the finder's confidence in each part of a face carries makeup.
std::array<float, 10> certaintiesOf(const Face& face, bool isVideo) {
  std::array<float, 10> certainties;
  const auto confidence = [&](int part) { return face.confidence(part); };
  float most = 1;
  // In a video, the parts other than the lips get a common ceiling when neither the whole face nor
  // an eye reaches 0.7. Confidences of 0.6, 0.5 and 0.4 set it from their mean of 0.5; a single
  // 0.7 leaves it at 1.
  if (isVideo && std::max({confidence(kWholeFace), confidence(kLeftEyePart), confidence(kRightEyePart)}) < 0.7f) {
    const float mean = (confidence(kWholeFace) + confidence(kLeftEyePart) + confidence(kRightEyePart)) / 3;
    most = std::min(1.65f * rising(mean, 0.9, 4.5), 1.0f);
  }
  for (int part = 0; part < 10; ++part) {
    float& certainty = certainties[part];
    if (part == kLipsPart)
      certainty = isVideo ? rising(confidence(part), 0.65, 16) : rising(confidence(part), 0.5, 30);
    else if (isVideo && (part == kWholeFace || part == kNosePart))
      certainty = std::min(1.6f * rising(confidence(part), 0.8, 6), most);
    else
      certainty = std::min(rising(confidence(part), 0.5, 16), most);
  }
  logCertainties(isVideo, face, certainties);
  return certainties;
}

// What even light leaves of large, soft areas.
float shareAt(float luma) { return along({{50, 0.5f}, {150, 1}}, luma); }

// What light leaves of colours that would glow in the dark.
float strictShareIn(float luma) {
  // Peaks at a luma of 145 and falls on both sides. From there on the points equal those of the
  // gentle curve in sharesIn, so the two differ only on darker faces.
  return along({{0, 0}, {40, 0.28f}, {120, 0.7f}, {145, 1}, {165, 0.8f}, {255, 0.71f}}, luma);
}

// Holds references to the face, the view and the conditions, so it must not outlive them;
// bearableMakeup uses it as a temporary within one expression. The levels start as wished and are
// lowered in place, which is why limited() needs an rvalue: a second run would weaken them again.
class Limiter {
 public:
  Limiter(const MakeupSubject& subject, const FaceView& view, const MakeupConditions& conditions)
      : face_(subject.face),
        hidesLips_(subject.hidesLips),
        view_(view),
        given_(conditions),
        isPhoto_(!conditions.isVideo),
        certainty_(certaintiesOf(subject.face, conditions.isVideo)),
        turned_(halfAt(isPhoto_ ? 0.23 : 0.17)) {
    makeup_.levels = wishedLevels(subject.wishes);
    // For videos the three sizes and besideRims_ stay at 1 and so drop out of the minima they
    // enter.
    if (!isPhoto_) return;

    size_ = along({{0.01f, 0.61f}, {0.04f, 1}}, view.size);
    groupSize_ = along({{0.01f, 0.1f}, {0.025f, 0.25f}, {0.04f, 1}}, view.size);
    lineSize_ = given_.isAlone ? along({{0.01f, 0.34f}, {0.04f, 1}}, view.size) : groupSize_;
    std::array<bool, 2> isCrossed;
    for (const int eye : {0, 1})
      isCrossed[eye] = crossesUpperLid(face_.glasses, eye, face_.outline(), view.frontal > 0.8f);
    // One crossed lid takes the lashes and eyelines from both eyes, since they share this factor.
    if (isCrossed[0] || isCrossed[1]) besideRims_ = 0;
    const auto& labels = face_.glasses.labels;
    makeupLog.progress("IsGlassCrossEyeTop: plGlassCross = %d, %d, plGlassLabel = %d, %d\n", isCrossed[0], isCrossed[1],
                       labels[0], labels[1]);
  }

  BearableMakeup limited() && {
    for (const int eye : {0, 1}) limitEye(eye);
    limitLips();
    limitSkin();
    limitLight(given_.lightKinds[0], &L::light);
    limitLight(given_.lightKinds[1], &L::physicalLight);
    return makeup_;
  }

 private:
  struct Place {
    int32_t &level, &doubt;
  };
  Place at(int32_t L::*level) { return {makeup_.levels.*level, makeup_.doubts.*level}; }
  Place at(L::Pair L::*levels, int eye) { return {(makeup_.levels.*levels)[eye], (makeup_.doubts.*levels)[eye]}; }

  // No more of a kind than what its part's certainty and each of the shares leave, after `strength` has weakened it.
  static void limit(Place place, float certainty, std::initializer_list<float> shares, float strength = 1) {
    constexpr int kFaintest = 3;
    // The shares need at least one value, as the minimum of an empty list is undefined. A level of
    // 80 with a strength of 0.5, a certainty of 0.75 and shares from 0.9 up gives a whole of 40
    // and a share of 0.75, so 30 remains. The strength's result is rounded, the share's is cut
    // off.
    const float share = std::min(certainty, std::min(shares));
    const auto whole = static_cast<int32_t>(strength * static_cast<float>(place.level) + 0.5f);
    place.level = static_cast<int32_t>(share * static_cast<float>(whole));
    if (place.level < kFaintest) place.level = 0;
    // Doubt is noted only where the certainty is below 0.85 and no share is smaller; a tie still
    // counts. FaceHistory lets such levels move in larger steps.
    place.doubt = certainty < 0.85f && share == certainty;
  }

  // Half of it stays on a face that is turned away.
  float halfAt(double frontal) const { return 0.5f + 0.5f * rising(view_.frontal, frontal, 20); }
  // All or nothing.
  float isInFrame(PointRange part) const {
    // The distance counts in 32nds of the frame. On one 1600 pixels wide, 3 pixels from the side
    // give 0.06 and fail, 5 give 0.1 and pass.
    return !given_.hasLipStatus || view_.distanceToBorder(part) > 0.08f ? 1 : 0;
  }
  float isUncovered(int eye) const { return given_.hiddenEyes[eye] || isBehindDarkLens(face_.glasses, eye) ? 0 : 1; }
  float lineShare(int eye) const {
    if (!isPhoto_) return 1;
    const auto& lifted = view_.isCornerLifted;
    // With both eyes open, one lifted corner weakens the lines of both. Once an eye is closed,
    // each goes by its own corner, and the closed one falls to 0.3 in any case.
    const bool isOneClosed = view_.isClosed(0) || view_.isClosed(1);
    const bool isOff = isOneClosed ? lifted[eye] : lifted[0] || lifted[1];
    return isOff || view_.isClosed(eye) ? 0.3f : 1;
  }
  // Hard light from one side leaves the other one dark.
  bool isLitFromSide() const { return std::abs(given_.light.spots[0] - given_.light.spots[1]) >= 71; }
  float strictShare(int eye) const {
    const float share = given_.lightShares.strict;
    // Cheeks at 150 and 70 differ by 80, so the eye on the darker side is held to the curve's
    // value at 70, even if the face as a whole would bear more.
    return isLitFromSide() ? std::min(share, strictShareIn(given_.light.spots[eye])) : share;
  }

  void limitEye(int eye) {
    const auto& [gentle, strict] = given_.lightShares;
    const float scene = given_.sceneShare, softScene = given_.softSceneShare;
    const float certainty = certainty_[kLeftEyePart + eye];
    const float seen = std::min(isUncovered(eye), isInFrame(kEyes[eye])), open = view_.isClosed(eye) ? 0 : 1;
    // A dark lens covers the eye but not the brow, so only hiddenEyes counts here.
    const float brow = given_.hiddenEyes[eye] ? 0 : isInFrame(kBrows[eye]);
    limit(at(&L::brows, eye), certainty_[kLeftBrowPart + eye], {scene, gentle, turned_, size_, brow});
    limit(at(&L::eyeshadow, eye), certainty, {softScene, gentle, turned_, size_, seen});

    const float lashes = std::min({scene, gentle, turned_, lineSize_, seen, besideRims_});
    limit(at(&L::lashes, eye), certainty, {lashes, isPhoto_ ? open : 1});
    limit(at(&L::lashes3D, eye), certainty, {lashes});
    limit(at(&L::eyelines, eye), certainty, {lashes, isPhoto_ ? strict : 1, lineShare(eye)});

    // A photo fades the eyeball's makeup with the opening of the lids. A video asks only whether
    // the iris is in the frame, and leaves closed eyes to the factor `open`.
    const float opening = isPhoto_ ? rising(view_.eyeOpenings[eye], 0.21, 60) : isInFrame(kIrises[eye]);
    const float pupils = isPhoto_ ? rising(view_.frontal, 0.35, 16) : turned_;
    const float eyeball = std::min({scene, strictShare(eye), opening, pupils, open, isUncovered(eye)});
    limit(at(&L::irises, eye), certainty, {eyeball});
    limit(at(&L::eyelights, eye), certainty, {eyeball});
    limit(at(&L::glitter, eye), certainty, {softScene, strictShare(eye), turned_, seen});
    const float brightenedSize = along({{0.03f, 0.52f}, {0.06f, 1}}, view_.size);
    limit(at(&L::brightEyes, eye), certainty, {halfAt(0.17), brightenedSize, open, isUncovered(eye)});
  }

  // With a mask the certainty is 1, which never counts as doubt. Hidden lips without one get 0,
  // which removes their makeup.
  void limitLips() {
    // A mask shows where the lips are, whatever the finder thinks of them.
    const float certainty = face_.lips ? 1 : hidesLips_ ? 0 : certainty_[kLipsPart];
    const float others = std::min({given_.softSceneShare, turned_, size_});
    limit(at(&L::tintedLips), certainty, {others, given_.lightShares.gentle});
    limit(at(&L::coveredLips), certainty, {others, given_.lightShares.strict});
    limit(at(&L::lipLight), certainty, {others, given_.lightShares.strict});
    // Glitter goes by the finder's certainty even where a mask shows the lips.
    limit(at(&L::lipGlitter), certainty_[kLipsPart], {others, given_.lightShares.strict});
  }

  void limitSkin() {
    const auto& [gentle, strict] = given_.lightShares;
    const auto& [left, right, chin] = given_.light.spots;
    const float turned = 0.3f + 0.7f * rising(view_.frontal, 0.25, 16);
    // Cheeks at 150 and 110 give 1 - 40 / 200 = 0.8; from a difference of 70 on it stays at 0.65.
    const float bothCheeks = 1 - std::min(std::abs(left - right), 70.0f) / 200;
    // An implausible photo gets neither blush nor contour: a strength of 0 empties the level
    // before its shares count.
    const bool isPlausible = !isPhoto_ || view_.isPlausible;
    limit(at(&L::blush), std::min(certainty_[kContourPart], certainty_[kNosePart]),
          {given_.softSceneShare, gentle, turned, size_, noseShare(), bothCheeks},
          isPlausible ? shareAt((left + right) / 2) : 0);
    limit(at(&L::contour), std::min(certainty_[kWholeFace], certainty_[kNosePart]),
          {given_.sceneShare, strict, turned, size_, noseShare(), evenness()}, isPlausible ? skinShare() : 0);
    limit(at(&L::artwork), rising(face_.confidence(kNosePart), 0.3, 30),
          {given_.sceneShare, strict, halfAt(0.2), size_});
  }

  // The kind decides which levels are weakened: a light on the face lowers only the first of the
  // pair, one on the eyelids lowers one for each eye, and another kind leaves both as wished.
  void limitLight(int kind, L::Pair L::*levels) {
    enum { kFaces, kEyelids };
    const float scene = std::min(given_.softSceneShare, given_.lightShares.strict);
    if (kind == kFaces) {
      const float certainty = std::min(certainty_[kWholeFace], certainty_[kNosePart]);
      const float others = std::min({scene, halfAt(0.23), groupSize_, noseShare()});
      if (isLitFromSide())
        limit(at(levels, 0), certainty, {others, strictShare(0), strictShare(1)});
      else
        limit(at(levels, 0), certainty, {others, evenness()}, skinShare());
    } else if (kind == kEyelids) {
      for (const int eye : {0, 1})
        limit(at(levels, eye), certainty_[kLeftEyePart + eye],
              {scene, lineSize_, isInFrame(kEyes[eye]), isUncovered(eye)});
    }
  }

  // Less on a face whose middle comes close to the frame's border.
  float noseShare() const {
    constexpr PointRange kNoseBelowRoot = {kUpperNose[0], kUpperNose[1] + 1};
    return given_.hasLipStatus ? rising(view_.distanceToBorder(kNoseBelowRoot), 2.4, 3) : 1;
  }
  float evenness() const {
    const auto [least, most] = std::ranges::minmax(given_.light.spots);
    // Spots of 120, 140 and 150 give 1 - 30 / 100 = 0.7; the result never falls below 0.6.
    return 1 - std::min(most - least, 40.0f) / 100;
  }
  float skinShare() const {
    const auto& [left, right, chin] = given_.light.spots;
    return shareAt((left + right + chin) / 3);
  }

  const Face& face_;
  const bool hidesLips_;
  const FaceView& view_;
  const MakeupConditions& given_;
  const bool isPhoto_;
  const std::array<float, 10> certainty_;
  // Members are initialised in the order of their declaration, and halfAt reads view_, so this one
  // must stay below view_ and isPhoto_.
  const float turned_;
  float size_ = 1, groupSize_ = 1, lineSize_ = 1, besideRims_ = 1;
  BearableMakeup makeup_;
};

}  // namespace

LightShares sharesIn(const FaceLight& light) {
  const float pale = along({{0.3f, 0.5f}, {0.4f, 1}}, light.darkEyes);
  const float gentle = along({{0, 0.2f}, {40, 0.5f}, {120, 0.8f}, {145, 1}, {165, 0.8f}, {255, 0.71f}}, light.face);
  const float strict = strictShareIn(light.face);
  for (const float share : {gentle, strict})
    makeupLog.progress("CalcFaceZoom: pfFaceZoom = %f, fFaceYMeanZoom = %f, fEyeDarkZoom = %f\n", std::min(share, pale),
                       share, pale);
  // Pale eyes cap the shares instead of scaling them. A face at 120 has a gentle share of 0.8;
  // darkEyes of 0.3 cap it at 0.5, while 0.4 leaves it alone.
  return {std::min(gentle, pale), std::min(strict, pale)};
}

// Some wishes feed two levels: iLip, iBling and iLightFaceWhole3D. The fields must keep the order
// in which MakeupLevels declares them, as designated initializers demand. FaceHistory calls this
// again to notice changed wishes, so the result must depend on the wishes alone.
MakeupLevels wishedLevels(const MakeupParam& wishes) {
  const auto level = [](int32_t wish) { return std::clamp(wish, 0, 100); };
  const auto pair = [&](int32_t wish) { return L::Pair{level(wish), level(wish)}; };
  return {.brows = pair(wishes.iEyebrow),
          .eyelines = pair(wishes.iEyeline),
          .lashes = pair(wishes.iEyelash),
          .eyeshadow = pair(wishes.iEyeshadow),
          .eyelights = pair(wishes.iEyelight),
          .irises = pair(wishes.iIris),
          .blush = level(wishes.iBlush),
          .contour = level(wishes.iFaceshadow),
          .tintedLips = level(wishes.iLip),
          .coveredLips = level(wishes.iLip),
          .glitter = pair(wishes.iBling),
          .lipGlitter = level(wishes.iBling),
          .light = pair(wishes.iLightFaceWhole3D),
          .physicalLight = pair(wishes.iLightFaceWhole3D),
          .lipLight = level(wishes.iLightLip3D),
          .artwork = level(wishes.iWarp3D),
          .lashes3D = pair(wishes.iEyelash3D),
          .brightEyes = pair(wishes.iEyeBrighten)};
}

BearableMakeup bearableMakeup(const MakeupSubject& subject, const FaceView& view, const MakeupConditions& conditions) {
  return Limiter(subject, view, conditions).limited();
}

}  // namespace kelo
