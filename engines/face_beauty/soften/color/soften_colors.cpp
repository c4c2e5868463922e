/*
 * Corrects colour on the levels of a pyramid: it removes flare, matches the body to the face,
 * moves skin towards a wanted colour and evens blotches. prepare must run first; it measures the
 * frame, picks the HSV engine, the Lab engine or neither, and notes in levels_ where there is
 * work. process then takes one part of one level to float planes, lets a correct overload change
 * them, and adds the difference to the YUV planes. It writes no member, so the parts of a frame
 * share the same measurements.
 */
#include "engines/face_beauty/soften/color/soften_colors.h"

#include <algorithm>
#include <cmath>

#include "engines/face_beauty/soften/color/body_in_lab.h"
#include "engines/face_beauty/soften/color/skin_outside.h"
#include "engines/skin_color/consistency/body_tuning.h"
#include "engines/skin_color/hsv/tuning.h"
#include "engines/skin_color/lab/light_map.h"
#include "engines/skin_color/lab/passes.h"
#include "imagelib/base/optional_step.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/base/stopwatch.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// A pixel's colour moves as far as its copy in another colour model did, so that one that nobody changed stays.
class Change {
 public:
  Status create(void* pool, const YuvPlanes& planes) {
    for (int i = 0; i < 3; ++i)
      for (std::array<OwnedBlock, 3>* copies : {&before_, &after_})
        KELO_RETURN_IF_ERROR((*copies)[i].create(pool, planes.y.width, planes.y.height));
    return {};
  }
  YuvPlanes before() const { return planesOf(before_); }
  YuvPlanes after() const { return planesOf(after_); }

  // Takes changes over as far as the mask says, and the large ones less: what is so far from its target is seldom skin.
  void fade(const VBLK& mask, const FramePart& place) const {
    constexpr std::array<float, 16> kKept = {1,     1,     1,     1,     0.98f, 0.92f, 0.84f,  0.73f,
                                             0.61f, 0.49f, 0.38f, 0.28f, 0.2f,  0.14f, 0.089f, 0.056f};
    constexpr int kStep = 2;  // levels of chroma from one share to the next
    const YuvPlanes from = before(), to = after();
    MaskRows rows(mask, place);
    for (int y = 0; y < from.y.height; ++y) {
      const uint8_t* weights = rows.row(y);
      for (int x = 0; x < from.y.width; ++x) {
        // The share goes by the change in chroma before the mask weighs it, and holds for luma
        // too. A change of 20 is step 10 and keeps 0.38, which a mask weight of 128 brings to
        // 0.19. From a change of 32 on, or without a mask row, nothing is kept.
        const int change = std::abs(to.u.row(y)[x] - from.u.row(y)[x]) + std::abs(to.v.row(y)[x] - from.v.row(y)[x]);
        const size_t step = change / kStep;
        const float kept = weights && step < kKept.size() ? kKept[step] * static_cast<float>(weights[x]) / 255 : 0;
        // Holds for changes below 8 at full weight, where after() is right as it is.
        if (kept == 1) continue;
        for (const Plane YuvPlanes::*plane : {&YuvPlanes::y, &YuvPlanes::u, &YuvPlanes::v}) {
          const uint8_t was = (from.*plane).row(y)[x];
          uint8_t& is = (to.*plane).row(y)[x];
          is = static_cast<uint8_t>(static_cast<float>(was) + kept * static_cast<float>(is - was) + 0.5f);
        }
      }
    }
  }

  void applyTo(const YuvPlanes& planes) const {
    const Plane* targets[] = {&planes.y, &planes.u, &planes.v};
    for (int i = 0; i < 3; ++i)
      for (int y = 0; y < planes.y.height; ++y) {
        const uint8_t* __restrict from = plane(*before_[i]).row(y);
        const uint8_t* __restrict to = plane(*after_[i]).row(y);
        uint8_t* __restrict row = targets[i]->row(y);
        for (int x = 0, width = planes.y.width; x < width; ++x)
          row[x] = static_cast<uint8_t>(std::clamp(row[x] + to[x] - from[x], 0, 255));
      }
  }

 private:
  static YuvPlanes planesOf(const std::array<OwnedBlock, 3>& blocks) {
    return {plane(*blocks[0]), plane(*blocks[1]), plane(*blocks[2])};
  }

  // before_ holds the picture converted there and back unchanged, after_ the same with the
  // correction. What the conversion loses is in both, so it cancels out in their difference.
  std::array<OwnedBlock, 3> before_, after_;
};

// The three planes of a colour model.
struct FloatPlanes {
  std::array<OwnedBlockF32, 3> blocks;

  Status create(void* pool, int width, int height) {
    for (OwnedBlockF32& block : blocks) KELO_RETURN_IF_ERROR(block.create(pool, width, height));
    return {};
  }
  PlaneOf<float> operator[](int i) const { return planeOf<float>(*blocks[i]); }
};

}  // namespace

// How far neck and body lie off the colour of a face that is alone.
Status SoftenColors::measureBody(const SoftenFrame& frame) {
  const SkinConsistencyParam& levels = frame.settings().skinConsistency;
  const VImage& image = frame.image();
  if (!levels.bEnabledSkinConsistency || frame.faces().size() != 1) return {};
  KELO_TIME_STAGE(beautyLog, "_PrepareForConsistency");
  Status status = findBodySkin(frame.pool(), frame.faces(), image.i32Width, image.i32Height, *frame.masks.people,
                               *frame.masks.skinByColor, body_);
  KELO_RETURN_IF_ERROR(status);

  // A doubtful face, or one against the light, tells less.
  const List<float, 32>& confidences = frame.faces()[0].confidences;
  // Needs one of the two engines; prepare returns before this call when there is neither.
  const float light = hsv_ ? hsv_->backLightZoom : lab_->clarity;
  float trust = body_.certainty * std::clamp(light, 0.0f, 1.0f);
  // A soft step around 0.6: that confidence halves the trust, 0.8 keeps about 96 % of it and 0.4
  // about 4 %.
  if (confidences.count > kContourPart)
    trust *= static_cast<float>(1 / (1 + std::exp(-16 * (confidences[kContourPart] - 0.6))));
  // A level of 50 at a trust of 0.8 gives a share of 0.4.
  const auto shareOf = [trust](int level) { return static_cast<float>(std::clamp(level, 0, 100)) * trust / 100; };
  const Hsv share = {shareOf(levels.iConsistencyLevelH), shareOf(levels.iConsistencyLevelS),
                     shareOf(levels.iConsistencyLevelV)};
  if (hsv_) {
    bodyInHsv_.strength = {2 * share.h, 2 * share.s, 2 * share.v};
    return compareNeckInHsv(image, *body_.neck, hsv_->color, bodyInHsv_);
  }
  const LabFace& face = lab_->states[0];
  status = compareNeckInLab(image, *body_.neck, face.skinL, face.skinA, face.skinB, bodyInLab_);
  // In Lab the shifts are scaled after the comparison, with the level for V on lightness, H on a
  // and S on b.
  bodyInLab_.deltaL *= share.v;
  bodyInLab_.deltaA *= share.h;
  bodyInLab_.deltaB *= share.s;
  return status;
}

// It lies on the whole frame, whether or not anybody knows where the skin is.
void SoftenColors::measureFlare(const SoftenFrame& frame) {
  const SkinColorParam& wanted = frame.settings().skinColors[0];
  const int contrast = std::clamp(wanted.iSkinContrastLevel, 0, 100);
  if (wanted.bEnabled != 1 || contrast == 0 || !frame.param.bSkinColorInSoften) return;
  KELO_TIME_STAGE(beautyLog, "______FlareReduce_PreProcess");
  // Contrast scales the channels along with the overall strength: a veil of 60 at contrast 50 is
  // removed like one of 30.
  flare_ = findFlare(frame.image()) * (static_cast<float>(contrast) / 100);
  // Marks the level as having work even when it has no blotches to even and no engine is chosen.
  if (flare_.strength > 0) levels_ |= 1u << kChromaLevel;
}

// Sets one of lab_ and hsv_ at most. When both stay null, prepare stops early and skin gets no
// target colour.
void SoftenColors::chooseEngine(const SoftenFrame& frame) {
  const SkinColorParam& wanted = frame.settings().skinColors[0];
  if (wanted.bEnabled != 1) return;
  if (!frame.masks.people->pu8Data) {  // nobody knows what is skin
    beautyLog.progress("A skin colour needs a mask of the people\n");
  } else if (!frame.param.bSkinColorInSoften) {
    beautyLog.progress("The frame is too small for a skin colour\n");
  } else if (frame.settings().skinColorInLab()) {
    lab_ = frame.beauty.skinColorLab;
  } else {
    hsv_ = frame.beauty.skinColor;
  }
}

// Lab changes don't pass through Change::fade, so the skin mask is worked into the blotch mask
// here. The HSV path takes the plain blotch mask and leaves the skin mask to fade. Weights
// multiply, so 128 and 128 give 64. The skin mask must be at least as large as the blotch mask.
Status SoftenColors::makeBlotchMask(const SoftenFrame& frame) {
  const Plane skin = plane(*frame.masks.colorByLuma), blotches = plane(*frame.masks.blotches);
  KELO_RETURN_IF_ERROR(blotchMask_.create(frame.pool(), blotches.width, blotches.height));
  const Plane both = plane(*blotchMask_);
  for (int y = 0; y < both.height; ++y)
    for (int x = 0; x < both.width; ++x)
      both.row(y)[x] = static_cast<uint8_t>(skin.row(y)[x] * blotches.row(y)[x] / 255);
  return {};
}

Status SoftenColors::prepare(const SoftenFrame& frame) {
  KELO_TIME_STAGE(beautyLog, "_SkinColorParamPre");
  const int count = frame.param.customPyramid;
  // Bits are added and not cleared first, so prepare belongs on a fresh object. Level 0 is left
  // out.
  for (int i = 1; i < count; ++i) levels_ |= blotchFilter(frame.param, i) ? 1u << i : 0;
  KELO_RETURN_IF_ERROR(makeBlotchMask(frame));
  // Has to come before the return below, since flare is removed without an engine too.
  measureFlare(frame);
  chooseEngine(frame);
  if (!lab_ && !hsv_) return {};
  // The last level of a small pyramid, the last but one from four levels on: counts of 3 and 4
  // both give level 2.
  skinLevel_ = count > 3 ? count - 2 : count - 1;
  levels_ |= 1u << skinLevel_;

  const VImage& image = frame.image();
  const Faces faces = frame.faces();
  const SkinColorParam& wanted = frame.settings().skinColors[0];
  // Pale surroundings matter just where the target is more saturated than the skin; otherwise
  // hsvShare_ keeps its value.
  if (hsv_ && wanted.fTargetS > hsv_->color.s)
    KELO_RETURN_IF_ERROR(findZoomForSkinOutside(image, faces, *frame.masks.colorByLuma, hsvShare_));
  if (lab_)
    KELO_RETURN_IF_ERROR(
        makeLightMap(frame.pool(), *lab_, faces, image.i32Width, image.i32Height, *frame.masks.color, lightMap_));
  const Status body = measureBody(frame);
  // Without a body mask both correct overloads skip the match, so a half-finished measurement
  // isn't used.
  if (!body.ok()) body_ = {};
  return unlessForMemory(body);
}

std::optional<BlotchFilter> SoftenColors::blotchFilter(const SkinSoftenParam& param, int level) {
  if (!param.bUsingDeColorBlock || param.deColorBlockLevel[level] < 1) return {};
  return BlotchFilter{param.deColorBlockRadius[level], param.deColorBlockLevel[level],
                      level == param.customPyramid - 1};
}

void SoftenColors::correctSkin(const SoftenFrame& frame, const FramePart& place, const LabPlanes& lab) const {
  const SkinMaskSet& masks = frame.masks;
  const LabFrame scene = {.wanted = frame.settings().skinColors,
                          .lMask = masks.colorByLuma.get(),
                          .abMask = masks.color.get(),
                          .brightenMask = masks.brighten.get(),
                          .lightMap = lightMap_.light->pu8Data ? &lightMap_ : nullptr};
  // The body comes first, so that the passes after it start from skin that is already close to the
  // face's.
  if (body_.mask->pu8Data) matchBodyToFace(bodyInLab_, place, *body_.mask, lab);
  shadeSkin(*lab_, scene, lab, place);
  brightenSkin(*lab_, scene, lab, place);
  recolorSkin(*lab_, scene, lab, place);
}

Status SoftenColors::correct(const SoftenFrame& frame, int level, const FramePart& place, const LabPlanes& lab) const {
  if (correctsSkin(level)) correctSkin(frame, place, lab);
  const std::optional<BlotchFilter> blotches = blotchFilter(frame.param, level);
  return blotches ? evenBlotches(frame.pool(), place, *blotchMask_, *blotches, lab) : Status();
}

Status SoftenColors::correct(const SoftenFrame& frame, int level, const FramePart& place, ConstPlane luma,
                             const HsvPlanes& hsv) const {
  if (correctsSkin(level)) {
    const Stopwatch stopwatch;
    if (body_.mask->pu8Data) matchBodyToFace(bodyInHsv_, place, *body_.mask, hsv);
    const HsvTuning tuning(*hsv_, frame.settings().skinColors[0], hsvShare_);
    // luma still has its values from before this correction, since process writes the result to
    // the planes at its end.
    tunePart(tuning, place, luma, nullptr, hsv);
    beautyLog.progress("          SkinColor in %s End! time=%.2fms\n", "VProSkinColor_neon", stopwatch.milliseconds());
  }
  const std::optional<BlotchFilter> blotches = blotchFilter(frame.param, level);
  return blotches ? evenBlotches(frame.pool(), place, *frame.masks.blotches, *blotches, hsv) : Status();
}

Status SoftenColors::process(const SoftenFrame& frame, int level, const FramePart& place,
                             const YuvPlanes& planes) const {
  // Works in place and before the conversion, so the skin corrections start from colours without
  // the veil.
  if (level == kChromaLevel && flare_.strength > 0) removeFlare(flare_, planes);
  if (!changesSkin(frame.param, level)) return {};
  Change change;
  FloatPlanes colors;
  Status status = change.create(frame.pool(), planes);
  if (status.ok()) status = colors.create(frame.pool(), planes.y.width, planes.y.height);
  KELO_RETURN_IF_ERROR(status);
  if (hsv_) {
    const HsvPlanes hsv = {colors[0], colors[1], colors[2]};
    yuvToHsv(planes, hsv);
    // Has to come before correct, which changes the same float planes in place.
    hsvToYuv(hsv, change.before());
    status = correct(frame, level, place, planes.y, hsv);
    hsvToYuv(hsv, change.after());
    change.fade(*frame.masks.colorByLuma, place);
  } else {
    // Also the way when neither engine is chosen and blotches are to be evened.
    const LabPlanes lab = {colors[0], colors[1], colors[2]};
    yuvToLab(planes, lab);
    labToYuv(lab, change.before());
    status = correct(frame, level, place, lab);
    labToYuv(lab, change.after());
  }
  // After a failure the skin correction is dropped as a whole, though flare may already be gone
  // from the planes.
  if (status.ok()) change.applyTo(planes);
  return status;
}

}  // namespace kelo
