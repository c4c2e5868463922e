/*
 * Takes a frame from its faces to the levels, zooms and target colours which the passes read
 * later. The image is viewed as NV21, a mask of facial skin is found, and the skin is measured
 * either as one or face by face where people are labelled; both ways fill the states of one
 * LabSkin. The size of the faces then scales the levels, and the targets are set last, since they
 * take the final tone level. A failure on this way leaves an empty result, as measureSkin clears
 * it.
 */
#include "engines/skin_color/lab/measure.h"

#include <algorithm>
#include <cmath>

#include "engines/skin_color/common/face_size.h"
#include "engines/skin_color/common/facial_skin.h"
#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/common/skin_light.h"
#include "engines/skin_color/lab/face_map.h"
#include "engines/skin_color/lab/luma_zoom.h"
#include "engines/skin_color/lab/skin_color_log.h"
#include "engines/skin_color/lab/skin_statistics.h"
#include "engines/skin_color/lab/skin_target.h"
#include "engines/skin_color/lab/tone_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/masks/mask_reader.h"

namespace kelo {
namespace {

constexpr int kStates = LabSkin::kStates;

struct SkinLevels {
  int64_t lightMap, lightness;

  // The light map soon has its full strength, the tone curve rises evenly.
  explicit SkinLevels(int32_t levelV) {
    // The two formulas for the light map meet at 50, where both give 12. At 100 the light map has
    // 16 and the tone curve 60.
    const int v = std::clamp(levelV, 0, 100);
    lightMap = v <= 50 ? v * 24 / 100 : v * 8 / 100 + 8;
    lightness = v * 6 / 10;
  }
};

// A factor that is no number, as from a target that is none, counts as 0.
int64_t scaled(int64_t level, float factor) {
  // The 0 has to come first: std::max returns its first argument when the comparison with a NaN
  // fails. The fraction is cut off.
  return static_cast<int64_t>(std::max(0.0f, factor) * static_cast<float>(level));
}

// How much of the way by which a tone curve brightens the skin is left until the wanted brightness.
float wayLeft(const LabFace& face, int64_t level, float wantedValue) {
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_UpdateZoomByParamLAB");
  const float way = ToneCurve(face, level)(face.skinL) - face.skinL;
  // Skin at 80 that the curve lifts to 88 has 5 of these 8 left to a wanted 0.85, which gives
  // 0.625. Skin already brighter than wanted gives 0, and so does a curve that doesn't lift, which
  // also avoids a division by 0.
  return way > 0 ? std::clamp((100 * wantedValue - face.skinL) / way, 0.0f, 1.0f) : 0;
}

// A frame on its way through the measurement.
struct Frame {
  VImage image;  // NV21
  Faces faces;   // those without a known outline are passed over, unless no face has any
  OwnedBlock skin;
  bool isPreview;

  int64_t outlines() const { return std::ranges::count_if(faces, &Face::hasOutline); }
};

// Skin that the measurement may look at: that of the faces, as far as the given mask has it.
Status findSkin(const Mask& given, Frame& frame) {
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_GetMask");
  constexpr int kPreviewSize = 100, kPhotoSize = 200;
  constexpr float kUncertain = 0.45f;
  // A preview goes without the given mask and starts from a full one of 100 by 100 samples.
  const bool isGiven = given && !frame.isPreview;
  const int size = frame.isPreview ? kPreviewSize : kPhotoSize;
  KELO_RETURN_IF_ERROR(
      frame.skin.create(nullptr, isGiven ? given.samples.width : size, isGiven ? given.samples.height : size));
  const Plane mask = plane(*frame.skin);
  const int width = frame.image.i32Width, height = frame.image.i32Height;
  if (isGiven)
    readMask(given, width, height, 255, mask);
  else
    fillPlane(mask, 255);

  if (frame.outlines() > 0) return keepFacialSkin(nullptr, frame.faces, width, height, mask, kUncertain);
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) {
      // The boxes lie in the frame, so mask positions are mapped to it: column 10 of 200 is 150 in
      // a frame 3000 wide. The right and bottom edges are already outside.
      const int64_t column = int64_t{x} * width / mask.width, row = int64_t{y} * height / mask.height;
      if (std::ranges::none_of(frame.faces, [=](const Face& face) {
            const VRECT& box = face.box;
            return column >= box.left && column < box.right && row >= box.top && row < box.bottom;
          }))
        mask.row(y)[x] = 0;
    }
  return {};
}

float clarityOf(const Frame& frame) {
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_GetZoomClarity");
  const SkinLight light = measureSkinLight(plane(frame.image), plane(*frame.skin), frame.faces, frame.image.i32Width,
                                           frame.image.i32Height);
  // Without a measurement nothing is held back.
  if (!light.measured) return 1;
  if (light.glare >= 13 && light.entropy < 1.74f) return light.clearnessByGlare() * light.clearnessByEntropy();
  return light.entropy <= 1.63f ? light.clearnessByEntropy() : 1;
}

Status measureAsOne(const Frame& frame, const SkinColorParam& wanted, LabSkin& skin) {
  LabFace& state = skin.states[0];
  // Shading relies on the histograms of a single face, so a second outline turns them off.
  state.hasHistograms = frame.outlines() == 1;
  Histogram luma;
  KELO_RETURN_IF_ERROR(measureColors(frame.image, *frame.skin, luma, state));

  const SkinLevels levels(wanted.iLevelV);
  LumaZooms zooms;
  if (frame.outlines() > 0) {
    const Faces first = frame.faces.first(std::min<size_t>(frame.faces.size(), kStates - 1));
    // Several faces are looked at singly only in photos whose first face has confidences; previews
    // take the joint histogram.
    const bool oneByOne = first.size() > 1 && !frame.isPreview && !first[0].confidences.empty();
    zooms = zoomsOf(frame.image, *frame.skin, first, luma, oneByOne);
    if (!frame.isPreview) skin.clarity = clarityOf(frame);
  }
  const float way = wayLeft(state, levels.lightness, wanted.fTargetV), clarity = skin.clarity;
  for (int i = 0; i < kStates; ++i) skin.zooms[i] = zooms.faces[i] * way;
  state.lightMapLevel = scaled(levels.lightMap, clarity);
  // The last two factors together fall more slowly than clarity alone: a clarity of 0.5 leaves
  // 0.75 of the tone level, but only half of the light map's.
  state.toneLevel = scaled(levels.lightness, zooms.lightness * way * clarity * (2 - clarity));
  skin.count = 1;
  return {};
}

Status measureEach(const SkinScene& scene, const Frame& frame, std::span<const SkinColorParam> wanted, LabSkin& skin) {
  const Faces first = frame.faces.first(std::min<size_t>(frame.faces.size(), kStates - 1));
  KELO_RETURN_IF_ERROR(mapFaces(scene, first.size(), skin.faceMap));
  // One state more than there are faces, at most kStates; `wanted` must have an entry for each of
  // them.
  const size_t count = first.size() + 1;
  KELO_RETURN_IF_ERROR(
      measureColorsByFace(frame.image, *frame.skin, *skin.faceMap, std::span(skin.states).first(count)));

  // The histogram may be empty, as only the zooms of the faces are used. The last state, which has
  // no face, keeps the default zoom of 1.
  const LumaZooms zooms = zoomsOf(frame.image, *frame.skin, first, {}, true);
  for (size_t i = 0; i < count; ++i) {
    LabFace& state = skin.states[i];
    const SkinLevels levels(wanted[i].iLevelV);
    const float way = wayLeft(state, levels.lightness, wanted[i].fTargetV);
    skin.zooms[i] = zooms.faces[i] * way;
    state.lightMapLevel = levels.lightMap;
    state.toneLevel = scaled(levels.lightness, way);
  }
  skin.count = static_cast<int32_t>(count);
  skinColorLog.progress("%s i32InsSegNum = %d\n", "OSCHLAB_PreprocessMultifaces", skin.count);
  return {};
}

// Small faces bear less.
float sizeFactorOf(const SkinScene& scene, const SkinColorParam& wanted) {
  if (wanted.bEnableHsvDistanceAdjust != 1) return 1;
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->VAdjustLevelByFaceProportion");
  return strengthByFaceSize(scene.image.i32Width, scene.image.i32Height, scene.faces, kSkinColorProportion);
}

Status measure(const SkinScene& scene, std::span<const SkinColorParam> wanted, LabSkin& skin) {
  if (scene.faces.empty()) return Cause::kInvalid;
  if (!isOfCamera(scene.image.u32PixelArrayFormat)) skinColorLog.error("Input image's format is WRONG!!");
  Frame frame = {.faces = scene.faces, .isPreview = scene.isPreview};
  OwnedImage converted;
  // `converted` may hold the pixels that frame.image looks at, so it has to live until the
  // measurement ends.
  KELO_RETURN_IF_ERROR(viewAsNv21(scene.image, converted, frame.image));
  KELO_RETURN_IF_ERROR(findSkin(scene.skin, frame));
  KELO_RETURN_IF_ERROR(scene.people.data && frame.outlines() > 0 ? measureEach(scene, frame, wanted, skin)
                                                                 : measureAsOne(frame, wanted[0], skin));

  // The first entry decides this for all states.
  const float sizeFactor = sizeFactorOf(scene, wanted[0]);
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_getABTarget");
  for (int i = 0; i < skin.count; ++i) {
    LabFace& state = skin.states[i];
    state.lightMapLevel = scaled(state.lightMapLevel, sizeFactor);
    state.toneLevel = scaled(state.toneLevel, sizeFactor);
    setTarget(wanted[i], state.toneLevel, state);
    if (!isPlausible(state)) return Cause::kInvalid;
  }
  return {};
}

}  // namespace

Status measureSkin(const SkinScene& scene, std::span<const SkinColorParam> wanted, LabSkin& skin) {
  skin = {};
  // `wanted` must not be empty. If its first entry is disabled, the empty skin is returned as a
  // success.
  if (!wanted[0].bEnabled) return {};
  const Status status = measure(scene, wanted, skin);
  if (!status.ok()) skin = {};
  return status;
}

}  // namespace kelo
