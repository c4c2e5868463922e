#include "engines/face_beauty/soften/masks/skin_masks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/light/spots.h"
#include "engines/face_beauty/soften/masks/frame_preview.h"
#include "engines/face_beauty/soften/masks/glasses_and_hair.h"
#include "engines/face_beauty/soften/masks/skin_tone.h"
#include "engines/face_beauty/soften/masks/templates.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/masks/bayes_skin.h"
#include "imagelib/masks/dilate.h"
#include "imagelib/masks/mask_bounds.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr int kFarthest = 10;  // a face's size is so many times the largest radius of a filter

// What the builders of single masks read. All masks stand for the whole frame, but skin is only in a part of it.
struct Scene {
  SoftenFrame& frame;
  int width, height;                   // of the masks
  VRECT part = {0, 0, width, height};  // of them, outside of which the skin's are 0
  FramePreview preview = {};
  OwnedBlock people = {};  // their mask, or without one all that has the colour of skin
  OwnedBlock tones = {};   // what of it has the colour of the faces' skin
  OwnedBlock skin = {};    // what of that is surely skin
  PlacedMask neck = {};    // of it, necks and ears, each as much as its face is softened

  void* pool() const { return frame.pool(); }
  Faces faces() const { return frame.beauty.faces; }
  const VImage& image() const { return frame.image(); }

  // What the part shows of a mask.
  Plane at(const Plane& mask) const {
    return mask.part(part.left, part.top, part.right - part.left, part.bottom - part.top);
  }
  Plane at(const OwnedBlock& mask) const { return at(plane(*mask)); }
  // The width or height of the largest face, in pixels of the masks.
  int largestFace() const {
    int largest = 0;
    for (const Face& face : faces())
      if (face.hasOutline()) largest = std::max(largest, largerSide(boxOf(face.outline())));
    return static_cast<int>(int64_t{largest} * width / image().i32Width);
  }
  // Leaves only what lies around a mask, as far as the filters look; all of it around an empty one.
  void narrow(const OwnedBlock& mask) {
    constexpr int kGroup = 8;  // columns that a box filter divides alike
    const int margin = largestFace() / kFarthest + 3 * kGroup;
    const VRECT box = boundsOf(plane(*mask));
    if (box.left == box.right) return;
    part = {std::max(box.left - margin, 0) / kGroup * kGroup, std::max(box.top - margin, 0),
            std::min(box.right + margin, width), std::min(box.bottom + margin, height)};
  }

  Status create(OwnedBlock& mask) const { return mask.create(pool(), width, height); }
  Status copy(const OwnedBlock& from, OwnedBlock& mask) const {
    const Status status = create(mask);
    if (status.ok()) copyPlane<uint8_t>(plane(*from), plane(*mask));
    return status;
  }
  // Keeps of the mask what the template has on the faces, or all of it where the template is full outside.
  void limit(const FaceTemplate& face, const OwnedBlock& mask) const {
    (void)face.layOver(pool(), faces(), image().i32Width, image().i32Height, Fuse::kMin, plane(*mask), kClearFace);
  }
  // The template alone; kInvalid without a clear face.
  Status draw(const FaceTemplate& face, OwnedBlock& mask) const {
    KELO_RETURN_IF_ERROR(create(mask));
    fillPlane(plane(*mask), 0);
    return face.layOver(pool(), faces(), image().i32Width, image().i32Height, Fuse::kMax, plane(*mask), kClearFace);
  }
  // On one face alone; without a mask when it isn't clear.
  Status lay(const FaceTemplate& face, size_t index, PlacedMask& out) const {
    if (faces()[index].confidence() < kClearFace) return {};
    const Status status =
        face.lay(pool(), faces()[index], image().i32Width, image().i32Height, {nullptr, width, height, 0}, out);
    return status == Cause::kNoMemory ? status : Status();
  }
  Status drawOn(const OwnedBlock& shown, const FaceTemplate& face, OwnedBlock& mask) const {
    if (draw(face, mask).cause == Cause::kNoMemory) return Cause::kNoMemory;
    intersect(plane(*mask), plane(*shown));
    return {};
  }
  void withoutGlasses(const OwnedBlock& mask) const {
    removeGlassByOutline(pool(), faces(), image().i32Width, image().i32Height, plane(*mask));
  }
  Status smooth(const Plane& mask, int radius) const {
    return smoothBox(pool(), {}, mask, mask, radius, Quotient::kRounded);
  }
  Status smooth(const OwnedBlock& mask, int radius) const { return smooth(at(mask), radius); }
};

// Far from every face, what has the colour of skin needn't be any.
void stayNearFaces(const Scene& scene, const Plane& skin) {
  constexpr float kNear = 0.9f, kFar = 1.6f;  // from a face's middle, in its own size
  const float scale = static_cast<float>(scene.width) / static_cast<float>(scene.image().i32Width);
  struct Surroundings {
    PointF middle;
    float size;
  };
  List<Surroundings, FB_MAX_FACES> places;
  for (const Face& face : scene.faces()) {
    if (!face.hasOutline()) continue;
    const VRECT box = boxOf(face.outline());
    places.add(
        {{static_cast<float>(box.left + box.right) * scale / 2, static_cast<float>(box.top + box.bottom) * scale / 2},
         static_cast<float>(std::max(largerSide(box), 1)) * scale});
  }
  for (int y = 0; y < skin.height; ++y)
    for (int x = 0; x < skin.width; ++x) {
      if (skin.row(y)[x] == 0) continue;
      float share = 0;
      for (const auto& [middle, size] : places) {
        const float distance = length(PointF{static_cast<float>(x), static_cast<float>(y)} - middle) / size;
        share = std::max(share, (kFar - distance) / (kFar - kNear));
      }
      skin.row(y)[x] = static_cast<uint8_t>(static_cast<float>(skin.row(y)[x]) * std::min(share, 1.0f));
    }
}

// What the frame shows of people: by their mask, or by the colour of skin alone. Only near faces it may be skin.
Status findPeople(Scene& scene) {
  const BeautyFrame& beauty = scene.frame.beauty;
  SkinMaskSet& masks = scene.frame.masks;
  const bool adjustsDistance =
      scene.frame.param.bEnableDistanceAdjust || beauty.settings->skinColors[0].bEnableHsvDistanceAdjust != 0;
  const Mask& segment = adjustsDistance ? beauty.skinSegment : beauty.mattedSkin;
  Status status = scene.create(scene.people);
  if (status.ok() && segment) {
    status = resizeBlock(scene.pool(), segment.samples, plane(*scene.people), kResizeBilinear);
    if (status.ok()) status = scene.copy(scene.people, masks.mskSkinSeg);
  }
  const bool comparesBody = beauty.settings->skinConsistency.bEnabledSkinConsistency != 0;
  if (status.ok() && (!segment || comparesBody)) {
    status = masks.mskSkinBayes.create(scene.pool(), scene.width & ~1, scene.height & ~1);
    if (status.ok()) status = findSkinByColour(scene.pool(), scene.image(), plane(*masks.mskSkinBayes));
  }
  if (status.ok() && !segment) {
    status = resizeBlock(scene.pool(), plane(*masks.mskSkinBayes), plane(*scene.people), kResizeBilinear);
    scene.frame.param.bUsingDeColorBlock = false;
  }
  if (status.ok()) status = scene.copy(scene.people, scene.skin);
  if (status.ok()) stayNearFaces(scene, plane(*scene.skin));
  return status;
}

// change(weight) replaces each weight.
template <class Change>
void changeWeights(const Plane& weights, Change&& change) {
  for (int y = 0; y < weights.height; ++y)
    for (uint8_t& weight : std::span(weights.row(y), static_cast<size_t>(weights.width)))
      weight = static_cast<uint8_t>(change(weight));
}

// What a face that wants less than the strongest one leaves of a weight.
class FaceLevels {
 public:
  explicit FaceLevels(const SoftenFrame& frame)
      : levels_(frame.param.faceSoftenLevel), highest_(*std::ranges::max_element(levels_)) {}

  bool isHighest(size_t face) const { return levels_[face] == highest_; }
  int missing(size_t face, int weight) const {
    return isHighest(face) ? 0 : weight * (highest_ - levels_[face]) / highest_;
  }

 private:
  const std::array<int32_t, FB_MAX_FACES>& levels_;
  const int highest_;
};

// Over each face, less where it wants less than the strongest.
Status layByLevel(const Scene& scene, const FaceTemplate& templ, Plane target) {
  const FaceLevels levels(scene.frame);
  for (size_t i = 0; i < scene.faces().size(); ++i) {
    PlacedMask placed;
    KELO_RETURN_IF_ERROR(scene.lay(templ, i, placed));
    changeWeights(plane(*placed.mask), [&](int weight) { return weight - levels.missing(i, weight); });
    fuse(placed, Fuse::kMax, target);
  }
  return {};
}

// Where faces have their necks and ears.
Status drawNecks(const Scene& scene, OwnedBlock& necks) {
  KELO_RETURN_IF_ERROR(scene.create(necks));
  fillPlane(plane(*necks), 0);
  KELO_RETURN_IF_ERROR(layByLevel(scene, neckTemplate(), plane(*necks)));
  scene.limit(besideFaceTemplate(), necks);  // one face may hide another's neck
  return {};
}

// Only what is surely skin counts there, since hair and clothes are near.
Status findNecks(Scene& scene, const OwnedBlock& drawn) {
  constexpr int kDoubtful = 180;
  KELO_RETURN_IF_ERROR(scene.create(scene.neck.mask));
  fillPlane(plane(*scene.neck.mask), 0);
  const Plane necks = scene.at(scene.neck.mask), places = scene.at(drawn), skin = scene.at(scene.skin);
  for (int y = 0; y < necks.height; ++y)
    for (int x = 0; x < necks.width; ++x)
      necks.row(y)[x] =
          static_cast<uint8_t>(places.row(y)[x] * std::max(skin.row(y)[x] - kDoubtful, 0) / (255 - kDoubtful));
  return {};
}

// What is skin: of people, that with the colour of their faces, where the frame is calm.
Status findSkin(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get skin Mask");
  const Threads threads = scene.frame.beauty.threads;
  const VImage& image = scene.image();
  const Faces faces = scene.faces();
  OwnedBlock necks;
  std::vector<SmoothParts> parts(faces.size());
  Status status = parallelFor(threads, static_cast<int>(faces.size()) + 2, [&](int i) {
    if (i == 0) return findPeople(scene);
    return i == 1 ? drawNecks(scene, necks) : findSmoothParts(scene.pool(), image, faces[i - 2], parts[i - 2]);
  });
  KELO_RETURN_IF_ERROR(status);

  const Plane skin = plane(*scene.skin);
  scene.narrow(scene.skin);
  status = scene.preview.create(scene.pool(), threads, image, scene.width, scene.height, scene.part);
  if (status.ok())
    status = keepSkinTones(scene.pool(), scene.preview, faces, image.i32Width, image.i32Height, skin, threads);
  if (status.ok()) status = scene.copy(scene.skin, scene.tones);
  KELO_RETURN_IF_ERROR(status);
  scene.narrow(scene.skin);
  status = keepCalmAreas(scene.pool(), scene.at(scene.preview.luma()), std::max(scene.largestFace() / 40, 1),
                         scene.at(skin));
  KELO_RETURN_IF_ERROR(status);
  for (const SmoothParts& around : parts) removeHairByDiff(around, image, skin);
  return findNecks(scene, necks);
}

// Faces that want less than the strongest get less.
Status weighFaces(const Scene& scene, std::initializer_list<const OwnedBlock*> masks) {
  const FaceLevels levels(scene.frame);
  for (size_t i = 0; i < scene.faces().size(); ++i) {
    if (levels.isHighest(i)) continue;
    PlacedMask oval;
    KELO_RETURN_IF_ERROR(scene.lay(diffFaceTemplate(), i, oval));
    changeWeights(plane(*oval.mask), [&](int weight) { return 255 - levels.missing(i, weight); });
    for (const OwnedBlock* mask : masks) fuse(oval, Fuse::kMin, plane(**mask));
  }
  return {};
}

void weighByLuma(const Scene& scene, std::span<const uint8_t, 256> curve, const OwnedBlock& mask) {
  const Plane weights = scene.at(mask), luma = scene.at(scene.preview.luma());
  for (int y = 0; y < weights.height; ++y)
    for (int x = 0; x < weights.width; ++x)
      weights.row(y)[x] = static_cast<uint8_t>(weights.row(y)[x] * curve[luma.row(y)[x]] / 255);
}

// All that has the colour of the faces' skin, and the spots in it.
Status closeTones(const Scene& scene, OwnedBlock& closed) {
  const auto invert = [&] { changeWeights(scene.at(closed), [](int weight) { return 255 - weight; }); };
  Status status = scene.copy(scene.tones, closed);
  for (int i = 0; i < 2 && status.ok(); ++i) {  // grown, then shrunk again
    status = dilate(scene.pool(), scene.at(closed), scene.at(closed), scene.largestFace() / 12);
    invert();
  }
  return status;
}

// A face that comes retouched brings its neck.
Status addNeckToFusion(const Scene& scene) {
  const BeautySettings& settings = *scene.frame.beauty.settings;
  if (settings.retouchedFaces.bEnable != 1 && !settings.aiSkin) return {};
  OwnedBlock skin, head;
  Status status = closeTones(scene, skin);
  if (status.ok()) status = scene.create(head);
  KELO_RETURN_IF_ERROR(status);
  fillPlane(plane(*head), 0);
  KELO_RETURN_IF_ERROR(layByLevel(scene, headTemplate(), plane(*head)));
  intersect(plane(*head), plane(*skin));
  scene.limit(skinColorTemplate(), head);
  fuse({.mask = std::move(head)}, Fuse::kMax, plane(*scene.frame.masks.mskFusion));
  return {};
}

Status makeLevelMasks(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "update skin mask");
  SkinMaskSet& masks = scene.frame.masks;
  Status status = scene.drawOn(scene.people, wholeSkinTemplate(), masks.mskFusion);
  if (status.ok()) status = addNeckToFusion(scene);
  if (status.ok()) status = scene.drawOn(scene.skin, skinTemplate(), masks.mskSkin);
  if (status.ok()) status = scene.drawOn(scene.skin, lowFreqTemplate(), masks.mskSkinL);
  KELO_RETURN_IF_ERROR(status);
  for (const OwnedBlock* mask : {&masks.mskFusion, &masks.mskSkin, &masks.mskSkinL})
    fuse(scene.neck, Fuse::kMax, plane(**mask));
  weighByLuma(scene, scene.frame.param.noiseLut, masks.mskSkinL);
  status = removeGlassByBlur(scene.pool(), scene.image(), scene.faces(), plane(*masks.mskSkinL));
  if (status.ok()) status = scene.copy(masks.mskSkin, masks.mskSkinForAI);
  return status.ok() ? weighFaces(scene, {&masks.mskFusion, &masks.mskSkin, &masks.mskSkinL}) : status;
}

Status makeSpotMask(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get CF mask");
  SkinMaskSet& masks = scene.frame.masks;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, cfTemplate(), masks.mskCF));
  scene.withoutGlasses(masks.mskCF);
  KELO_RETURN_IF_ERROR(scene.copy(masks.mskCF, masks.mskCFInside));
  return VBlkErode(scene.pool(), scene.at(masks.mskCFInside));
}

using LumaCurve = std::array<uint8_t, 256>;

LumaCurve lumaCurve(std::initializer_list<PointF> points) {
  LumaCurve curve;
  for (int i = 0; i < 256; ++i) curve[i] = static_cast<uint8_t>(along(points, static_cast<float>(i)) + 0.5f);
  return curve;
}

// Where skin is far from its target in hue and value, what is only partly skin changes its colour along.
int moreOnDoubtfulSkin(const HsvSkin& skin, const SkinColorParam& target) {
  const auto weight = [](float difference, float least, float most) {
    const float share = std::clamp((std::abs(difference) - least) / (most - least), 0.0f, 1.0f);
    return 0.65f * share * share;
  };
  const float byHue = weight((target.fTargetH - skin.color.h) * 360, 12, 30);
  const float byValue = weight((target.fTargetV - skin.color.v + skin.tune.fOffsetV) * 100, 25, 40);
  return static_cast<int>(std::min(byHue, byValue) * 255);
}

// Colours reach what is skin though it stands out from it: a shining nose, wrinkles and pores. Only where little of the
// skin is left, as under curls, they don't.
Status fillHoles(const Scene& scene, const OwnedBlock& mask) {
  const int face = scene.largestFace();
  OwnedBlock closed, around;
  Status status = closeTones(scene, closed);
  if (status.ok()) status = scene.copy(mask, around);
  if (status.ok()) status = scene.smooth(around, face / 10);
  KELO_RETURN_IF_ERROR(status);
  changeWeights(scene.at(around), [](int weight) { return along({{80, 0}, {128, 255}}, static_cast<float>(weight)); });
  intersect(plane(*closed), plane(*around));
  scene.limit(skinAndNoseTemplate(), closed);
  fuse({.mask = std::move(closed)}, Fuse::kMax, plane(*mask));
  return {};
}

Status makeColorMasks(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get color mask");
  static const LumaCurve hsvCurve =
      lumaCurve({{159, 255}, {175, 243}, {179, 235}, {189, 204}, {214, 138}, {246, 42}, {255, 0}});
  static const LumaCurve labCurve =
      lumaCurve({{182, 255}, {197, 243}, {202, 233}, {212, 205}, {222, 167}, {230, 128}, {255, 0}});
  SkinMaskSet& masks = scene.frame.masks;
  const BeautyFrame& beauty = scene.frame.beauty;
  const bool inLab = beauty.settings->skinColors[0].iSkinColorMode == 1;
  Status status = scene.copy(scene.skin, masks.mskSkinColor);
  if (status.ok() && (beauty.skinColor || beauty.skinColorLab)) status = fillHoles(scene, masks.mskSkinColor);
  KELO_RETURN_IF_ERROR(status);
  if (!inLab && beauty.skinColor) {
    const int more = moreOnDoubtfulSkin(*beauty.skinColor, beauty.settings->skinColors[0]);
    changeWeights(scene.at(masks.mskSkinColor),
                  [=](int weight) { return std::min(weight + weight * more / 255, 255); });
  }
  scene.limit(skinColorTemplate(), masks.mskSkinColor);
  status = scene.copy(masks.mskSkinColor, masks.mskSkinColorL);
  KELO_RETURN_IF_ERROR(status);
  weighByLuma(scene, inLab ? labCurve : hsvCurve, masks.mskSkinColorL);
  constexpr int kSoftness = 3;
  status = scene.smooth(masks.mskSkinColor, kSoftness);
  return status.ok() ? scene.smooth(masks.mskSkinColorL, kSoftness) : status;
}

Status makeBlotchMask(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get decolor mask");
  OwnedBlock& mask = scene.frame.masks.mskDecolor;
  constexpr int kSoftness = 3;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, decolorTemplate(), mask));
  fuse(scene.neck, Fuse::kMax, plane(*mask));
  KELO_RETURN_IF_ERROR(weighFaces(scene, {&mask}));
  return scene.smooth(mask, kSoftness);
}

// Of an effect that works on faces alone: switched off when there is no clear one.
Status makeEffectMask(const Scene& scene, const FaceTemplate& face, bool SkinSoftenParam::*effect, OwnedBlock& mask) {
  if (!(scene.frame.param.*effect)) return {};
  const Status status = scene.draw(face, mask);
  scene.frame.param.*effect = status.ok();
  if (!status.ok()) return status.cause == Cause::kNoMemory ? status : Status();
  scene.withoutGlasses(mask);
  return scene.smooth(plane(*mask), 1);
}

Status makeTextureMasks(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get skin coarse texture mask");
  SkinSoftenParam& param = scene.frame.param;
  SkinMaskSet& masks = scene.frame.masks;
  if (scene.faces().size() != 1) param.bUsingAddTexture = false;
  Status status =
      makeEffectMask(scene, skinQualityTemplate(), &SkinSoftenParam::bUsingDeCoarseTex, masks.mskSkinQuality);
  if (status.ok())
    status = makeEffectMask(scene, blackHeadTemplate(), &SkinSoftenParam::bUsingDeBlackHead, masks.mskBlackHead);
  if (status.ok())
    status = makeEffectMask(scene, detailWeightTemplate(), &SkinSoftenParam::bUsingAddTexture, masks.mskDetailWeight);
  if (!status.ok() || !param.bUsingAddTexture) return status;
  intersect(plane(*masks.mskDetailWeight), plane(*scene.skin));
  VUpdataMskByLight(scene.image(), *masks.mskDetailWeight);
  return {};
}

// Soft spots beside nose, mouth, eyes and brows of a face that is alone. Only colours in Lab ask for them.
Status makeBrightenMask(Scene& scene) {
  constexpr int kPlaces[] = {66, 71, 75, 81, 45, 51, 24, 29};
  constexpr float kClear = 0.6f;
  if (!scene.frame.beauty.skinColorLab) return {};
  OwnedBlock& mask = scene.frame.masks.mskBrighten;
  KELO_RETURN_IF_ERROR(scene.create(mask));
  fillPlane(plane(*mask), 0);
  if (scene.faces().size() != 1) return {};
  const Face& face = scene.faces()[0];
  if (!face.hasIrises() || face.confidence(kNosePart) < kClear || face.confidence(kLipsPart) < kClear) return {};
  const PointF scale = {static_cast<float>(scene.width) / static_cast<float>(scene.image().i32Width),
                        static_cast<float>(scene.height) / static_cast<float>(scene.image().i32Height)};
  const auto at = [&](int point) {
    return PointF{static_cast<float>(face.points[point].x) * scale.x,
                  static_cast<float>(face.points[point].y) * scale.y};
  };
  const float radius = length(at(17) - at(1)) / 10;
  for (const int place : kPlaces) fillSoftEllipse(plane(*mask), at(place), {radius, 0}, radius);
  constexpr int kSoftness = 5;
  const Status status = scene.smooth(mask, kSoftness);
  intersect(plane(*mask), plane(*scene.skin));
  return status;
}

}  // namespace

Status makeSkinMasks(SoftenFrame& frame) {
  KELO_TIME_STAGE(beautyLog, "VGetCurrentMask");
  const VImage& image = frame.image();
  constexpr int kLongestSide = 1024;
  int shift = frame.param.customPyramid - 2;
  while (std::max(image.i32Width, image.i32Height) >> shift > kLongestSide) ++shift;
  Scene scene = {.frame = frame, .width = image.i32Width >> shift, .height = image.i32Height >> shift};
  KELO_RETURN_IF_ERROR(findSkin(scene));
  constexpr std::array kBuilders = {makeColorMasks, makeLevelMasks,   makeSpotMask,  // the longest first
                                    makeBlotchMask, makeTextureMasks, makeBrightenMask};
  return parallelFor(frame.beauty.threads, static_cast<int>(kBuilders.size()),
                     [&](int i) { return kBuilders[i](scene); });
}

}  // namespace kelo
