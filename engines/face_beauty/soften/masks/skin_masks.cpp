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
#include "imagelib/outline/face_skin_mask.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr int kFarthest = 10;  // a face's size is so many times the largest radius of a filter

// A frame without a clear face has a mask all the same, but nothing serves when memory runs out.
Status unlessForMemory(Status status) { return status == Cause::kNoMemory ? status : Status(); }

// What the builders of single masks read. All masks stand for the whole frame, but skin is only in a part of it.
struct Scene {
  SoftenFrame& frame;
  int width, height;                   // of the masks
  VRECT part = {0, 0, width, height};  // of them, outside of which the skin's are 0
  FramePreview preview = {};
  bool knowsPeople = false;                // by a mask of them
  OwnedBlock people = {};                  // that mask, or without one all that has the colour of skin
  OwnedBlock tones = {};                   // what of it has the colour of the faces' skin
  OwnedBlock skin = {};                    // of people, all that may be softened
  PlacedMask neck = {};                    // of skin that is surely some, necks and ears
  PlacedMask contours = {};                // of people, what lies inside their faces' contours
  OwnedBlock shares = {};                  // of the strongest face's soften, at each place; none when all want as much
  std::vector<SmoothParts> textures = {};  // of each face and its surroundings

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
  Status limit(const FaceTemplate& face, const OwnedBlock& mask) const {
    return unlessForMemory(
        face.layOver(pool(), faces(), image().i32Width, image().i32Height, Fuse::kMin, plane(*mask), kClearFace));
  }
  // The template alone; kInvalid without a clear face.
  Status draw(const FaceTemplate& face, OwnedBlock& mask) const {
    KELO_RETURN_IF_ERROR(create(mask));
    fillPlane(plane(*mask), 0);
    return face.layOver(pool(), faces(), image().i32Width, image().i32Height, Fuse::kMax, plane(*mask), kClearFace);
  }
  Status drawOn(const OwnedBlock& shown, const FaceTemplate& face, OwnedBlock& mask) const {
    KELO_RETURN_IF_ERROR(unlessForMemory(draw(face, mask)));
    intersect(plane(*mask), plane(*shown));
    return {};
  }
  Status withoutGlasses(const OwnedBlock& mask) const {
    return removeGlassByOutline(pool(), faces(), image().i32Width, image().i32Height, plane(*mask));
  }
  // As much as each place gets of the strongest face's soften.
  void share(const OwnedBlock& mask) const {
    if (!shares->pu8Data) return;
    const Plane weights = plane(*mask), parts = plane(*shares);
    for (int y = 0; y < weights.height; ++y)
      for (int x = 0; x < weights.width; ++x)
        weights.row(y)[x] = static_cast<uint8_t>(weights.row(y)[x] * parts.row(y)[x] / 255);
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

// A mask may miss parts of its faces.
Status repairByFaces(const Scene& scene, OwnedBlock& mask) {
  constexpr int kSoftness = 3;
  if (scene.faces().empty()) return {};
  KELO_RETURN_IF_ERROR(unlessForMemory(fadeFromFaces(scene.pool(), scene.image(), scene.faces(), *mask)));
  return scene.smooth(plane(*mask), kSoftness);
}

// What the frame shows of people: by their mask, or by the colour of skin alone, which is some only near faces.
Status findPeople(Scene& scene) {
  const BeautyFrame& beauty = scene.frame.beauty;
  SkinMaskSet& masks = scene.frame.masks;
  const bool adjustsDistance =
      scene.frame.param.bEnableDistanceAdjust || beauty.settings->skinColors[0].bEnableHsvDistanceAdjust != 0;
  const Mask& segment = adjustsDistance ? beauty.skinSegment : beauty.mattedSkin;
  scene.knowsPeople = static_cast<bool>(segment);
  Status status = scene.create(scene.people);
  if (status.ok() && segment) {
    status = resizeBlock(scene.pool(), segment.samples, plane(*scene.people), kResizeBilinear);
    if (status.ok() && adjustsDistance) status = repairByFaces(scene, scene.people);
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
  if (status.ok() && !segment) stayNearFaces(scene, plane(*scene.skin));
  return status;
}

// change(weight) replaces each weight.
template <class Change>
void changeWeights(const Plane& weights, Change&& change) {
  for (int y = 0; y < weights.height; ++y)
    for (uint8_t& weight : std::span(weights.row(y), static_cast<size_t>(weights.width)))
      weight = static_cast<uint8_t>(change(weight));
}

// A face that wants less than the strongest gets less, and so do its neck and ears. What the strongest hide of them is
// theirs.
Status drawShares(Scene& scene) {
  const auto& levels = scene.frame.param.faceSoftenLevel;
  const int highest = *std::ranges::max_element(levels), faces = static_cast<int>(scene.faces().size());
  if (std::all_of(levels.begin(), levels.begin() + faces, [=](int level) { return level == highest; })) return {};
  KELO_RETURN_IF_ERROR(scene.create(scene.shares));
  const Plane shares = plane(*scene.shares);
  fillPlane(shares, 255);
  const auto lay = [&](int face, const FaceTemplate& part, Fuse how) -> Status {
    if (scene.faces()[face].confidence() < kClearFace) return {};
    const VImage& image = scene.image();
    PlacedMask placed;
    KELO_RETURN_IF_ERROR(
        unlessForMemory(part.lay(scene.pool(), scene.faces()[face], image.i32Width, image.i32Height, shares, placed)));
    if (how == Fuse::kMin)
      changeWeights(plane(*placed.mask), [&](int weight) { return 255 - weight * (highest - levels[face]) / highest; });
    fuse(placed, how, shares);
    return {};
  };
  for (int i = 0; i < faces; ++i)
    for (const FaceTemplate* part : {&headTemplate(), &neckTemplate()})
      if (levels[i] < highest) KELO_RETURN_IF_ERROR(lay(i, *part, Fuse::kMin));
  for (int i = 0; i < faces; ++i)
    if (levels[i] == highest) KELO_RETURN_IF_ERROR(lay(i, diffFaceTemplate(), Fuse::kMax));
  return {};
}

// Where faces have their necks and ears.
Status drawNecks(const Scene& scene, OwnedBlock& necks) {
  KELO_RETURN_IF_ERROR(unlessForMemory(scene.draw(neckTemplate(), necks)));
  return scene.limit(besideFaceTemplate(), necks);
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

void removeHair(const Scene& scene, const OwnedBlock& mask) {
  for (const SmoothParts& around : scene.textures) removeHairByDiff(around, scene.image(), plane(*mask));
}

// Of people, that with the colour of their faces, where the frame is calm.
Status keepSurelySkin(Scene& scene) {
  const VImage& image = scene.image();
  const Threads threads = scene.frame.beauty.threads;
  const Plane skin = plane(*scene.skin);
  scene.narrow(scene.skin);
  KELO_RETURN_IF_ERROR(scene.preview.create(scene.pool(), threads, image, scene.width, scene.height, scene.part));
  KELO_RETURN_IF_ERROR(
      keepSkinTones(scene.pool(), scene.preview, scene.faces(), image.i32Width, image.i32Height, skin, threads));
  KELO_RETURN_IF_ERROR(scene.copy(scene.skin, scene.tones));
  scene.narrow(scene.skin);
  KELO_RETURN_IF_ERROR(keepCalmAreas(scene.pool(), scene.at(scene.preview.luma()),
                                     std::max(scene.largestFace() / 40, 1), scene.at(skin)));
  removeHair(scene, scene.skin);
  return {};
}

// A mask of people says what is skin inside the faces' contours, whatever lies on it; elsewhere people have hair and
// clothes. Without a mask, only faces and necks are skin for sure.
Status findSkin(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get skin Mask");
  const Faces faces = scene.faces();
  OwnedBlock necks;
  scene.textures.resize(faces.size());
  constexpr int kOthers = 4;
  Status status = parallelFor(scene.frame.beauty.threads, static_cast<int>(faces.size()) + kOthers, [&](int i) {
    switch (i) {
      case 0:
        return findPeople(scene);
      case 1:
        return drawNecks(scene, necks);
      case 2:
        return drawShares(scene);
      case 3:
        return unlessForMemory(scene.draw(diffFaceTemplate(), scene.contours.mask));
      default:
        return findSmoothParts(scene.pool(), scene.image(), faces[i - kOthers], scene.textures[i - kOthers]);
    }
  });
  if (status.ok()) status = keepSurelySkin(scene);
  if (status.ok()) status = findNecks(scene, necks);
  KELO_RETURN_IF_ERROR(status);
  if (scene.knowsPeople) {
    intersect(plane(*scene.contours.mask), plane(*scene.people));
    fuse(scene.contours, Fuse::kMax, plane(*scene.skin));
    scene.narrow(scene.skin);
    return {};
  }
  OwnedBlock onFaces;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, insideTemplate(), onFaces));
  std::swap(scene.skin, onFaces);
  fuse(scene.neck, Fuse::kMax, plane(*scene.skin));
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
  KELO_RETURN_IF_ERROR(closeTones(scene, skin));
  KELO_RETURN_IF_ERROR(scene.drawOn(skin, headTemplate(), head));
  KELO_RETURN_IF_ERROR(scene.limit(skinColorTemplate(), head));
  fuse({.mask = std::move(head)}, Fuse::kMax, plane(*scene.frame.masks.mskFusion));
  return {};
}

// Inside contours that is the soften's skin. Elsewhere, and without a mask of people, its tests would cut out the spots
// that are to go.
Status makeFusionMask(const Scene& scene) {
  const SkinMaskSet& masks = scene.frame.masks;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.people, wholeSkinTemplate(), scene.frame.masks.mskFusion));
  KELO_RETURN_IF_ERROR(addNeckToFusion(scene));
  const Plane fusion = plane(*masks.mskFusion), skin = plane(*masks.mskSkin), inside = plane(*scene.contours.mask);
  fuse(scene.neck, Fuse::kMax, fusion);
  if (!scene.knowsPeople) return {};
  for (int y = 0; y < fusion.height; ++y)
    for (int x = 0; x < fusion.width; ++x) {
      const int share = inside.row(y)[x];
      fusion.row(y)[x] = static_cast<uint8_t>((share * skin.row(y)[x] + (255 - share) * fusion.row(y)[x]) / 255);
    }
  return {};
}

Status makeLevelMasks(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "update skin mask");
  SkinMaskSet& masks = scene.frame.masks;
  for (const auto& [mask, face] : {std::pair(&masks.mskSkin, &skinTemplate()), {&masks.mskSkinL, &lowFreqTemplate()}}) {
    KELO_RETURN_IF_ERROR(scene.copy(scene.skin, *mask));
    KELO_RETURN_IF_ERROR(scene.limit(*face, *mask));
  }
  KELO_RETURN_IF_ERROR(makeFusionMask(scene));
  weighByLuma(scene, scene.frame.param.noiseLut, masks.mskSkinL);
  KELO_RETURN_IF_ERROR(removeGlassByBlur(scene.pool(), scene.image(), scene.faces(), plane(*masks.mskSkinL)));
  KELO_RETURN_IF_ERROR(scene.copy(masks.mskSkin, masks.mskSkinForAI));
  for (const OwnedBlock* mask : {&masks.mskFusion, &masks.mskSkin, &masks.mskSkinL}) scene.share(*mask);
  return {};
}

Status makeSpotMask(Scene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get CF mask");
  SkinMaskSet& masks = scene.frame.masks;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, cfTemplate(), masks.mskCF));
  KELO_RETURN_IF_ERROR(scene.withoutGlasses(masks.mskCF));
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
  KELO_RETURN_IF_ERROR(scene.limit(skinAndNoseTemplate(), closed));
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
  status = scene.limit(skinColorTemplate(), masks.mskSkinColor);
  if (status.ok()) status = scene.copy(masks.mskSkinColor, masks.mskSkinColorL);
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
  scene.share(mask);
  KELO_RETURN_IF_ERROR(scene.smooth(mask, kSoftness));
  removeHair(scene, mask);
  return {};
}

// Of an effect that works on faces alone: switched off when there is no clear one.
Status makeEffectMask(const Scene& scene, const FaceTemplate& face, bool SkinSoftenParam::*effect, OwnedBlock& mask) {
  if (!(scene.frame.param.*effect)) return {};
  const Status status = scene.draw(face, mask);
  scene.frame.param.*effect = status.ok();
  if (!status.ok()) return unlessForMemory(status);
  KELO_RETURN_IF_ERROR(scene.withoutGlasses(mask));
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

// Full up to most of its radius; spots that overlap add up.
void addSpot(const Plane& mask, PointF middle, float radius) {
  constexpr float kEdge = 0.2f;
  const auto first = [](float place) { return std::max(static_cast<int>(place), 0); };
  const auto end = [](float place, int size) { return std::min(static_cast<int>(place) + 1, size); };
  for (int y = first(middle.y - radius); y < end(middle.y + radius, mask.height); ++y)
    for (int x = first(middle.x - radius); x < end(middle.x + radius, mask.width); ++x) {
      const float distance = length(PointF{static_cast<float>(x), static_cast<float>(y)} - middle) / radius;
      const float missing = 1 - std::clamp((1 - distance) / kEdge, 0.0f, 1.0f);
      uint8_t& weight = mask.row(y)[x];
      weight = static_cast<uint8_t>(std::min(weight + 255 * (1 - missing * missing), 255.0f));
    }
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
  for (const int place : kPlaces) addSpot(plane(*mask), at(place), radius);
  constexpr int kSoftness = 5;
  const Status status = scene.smooth(mask, kSoftness);
  intersect(plane(*mask), plane(*scene.skin));
  return status;
}

}  // namespace

Status makeSkinMasks(SoftenFrame& frame) {
  KELO_TIME_STAGE(beautyLog, "VGetCurrentMask");
  const VImage& image = frame.image();
  Scene scene = {.frame = frame, .width = image.i32Width, .height = image.i32Height};
  constexpr int kLongestSide = 1024, kFace = 120, kCoarsest = 3;
  int shift = 0;
  while (std::max(image.i32Width, image.i32Height) >> shift > kLongestSide ||
         (shift < kCoarsest && scene.largestFace() >> shift >= 2 * kFace))
    ++shift;
  scene.width >>= shift, scene.height >>= shift;
  scene.part = {0, 0, scene.width, scene.height};
  KELO_RETURN_IF_ERROR(findSkin(scene));
  constexpr std::array kBuilders = {makeColorMasks, makeLevelMasks,   makeSpotMask,  // the longest first
                                    makeBlotchMask, makeTextureMasks, makeBrightenMask};
  return parallelFor(frame.beauty.threads, static_cast<int>(kBuilders.size()),
                     [&](int i) { return kBuilders[i](scene); });
}

}  // namespace kelo
