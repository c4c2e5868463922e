/*
 * Turns one photo or preview frame into the skin states, zooms and levels that the handle keeps.
 * preprocessSkin decides whether the frame is looked at; measure then goes through a fixed chain:
 * NV21 view, skin mask, colours and zooms of the skin as one or face by face, face size, targets,
 * plausibility. Results gather in a local Findings and reach the handle through store at the end,
 * so a failed measurement stores nothing. A preview blends them into its earlier ones, with
 * counters in the handle that live from call to call.
 */
#include "engines/skin_color/lab/preprocess.h"

#include <algorithm>
#include <cmath>

#include "engines/skin_color/common/face_size.h"
#include "engines/skin_color/common/facial_skin.h"
#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/common/skin_light.h"
#include "engines/skin_color/lab/face_map.h"
#include "engines/skin_color/lab/luma_zoom.h"
#include "engines/skin_color/lab/skin_statistics.h"
#include "engines/skin_color/lab/skin_target.h"
#include "engines/skin_color/lab/tone_curve.h"

namespace kelo {
namespace {

constexpr int kStates = SkinColorLabHandle::kStates;

// Whole-number divisions drop fractions. A slider at 50 gives light map 12 and lightness 30, at
// 100 it gives 16 and 60. The two branches of the light map meet, as 50 and 51 both give 12.
struct SkinLevels {
  int64_t lightMap, lightness;

  // The light map soon has its full strength, the tone curve rises evenly.
  explicit SkinLevels(int32_t levelV) {
    const int v = std::clamp(levelV, 0, 100);
    lightMap = v <= 50 ? v * 24 / 100 : v * 8 / 100 + 8;
    lightness = v * 6 / 10;
  }
};

// A factor that is no number, as from a target that is none, counts as 0.
int64_t scaled(int64_t level, float factor) {
  // std::max returns its first argument when the comparison fails, as it does with NaN, so 0.0f
  // has to stand first. The cast truncates: level 60 with factor 0.33 gives 19.
  return static_cast<int64_t>(std::max(0.0f, factor) * static_cast<float>(level));
}

// How much of the way by which a tone curve brightens the skin is left until the wanted brightness.
float wayLeft(const SkinColorLabFaceState& face, int64_t level, float wantedValue) {
  const float way = ToneCurve(face, level)(face.fSkinL) - face.fSkinL;
  // Skin at 80 that the curve takes to 90, with 0.85 wanted, has (85 - 80) / 10 = 0.5 of the way
  // left. Skin already brighter than wanted gives 0, and so does a curve that doesn't brighten,
  // which also keeps the division from a zero.
  return way > 0 ? std::clamp((100 * wantedValue - face.fSkinL) / way, 0.0f, 1.0f) : 0;
}

// What one frame tells.
struct Findings {
  std::array<SkinColorLabFaceState, kStates> faces;
  std::array<float, kStates> zooms = {1, 1, 1, 1};
  std::array<int64_t, kStates> lightMapLevels = {}, lightnessLevels = {};
  int32_t count = 1;  // states in use
  float clarity = 1;
};

// A frame on its way through the measurement.
struct Frame {
  VImage image;  // NV21
  Faces faces;
  OwnedBlock skin;
  bool isVideo;

  // The first face can speak for the others because measurable() passes on either faces with
  // landmarks alone or a list that starts without them. Needs at least one face, which measure()
  // makes sure of.
  bool hasOutlines() const { return faces[0].hasOutline(); }
};

// Skin that the measurement may look at: that of the faces, as far as the given mask has it.
Status findSkin(const VBLK* given, Frame& frame) {
  constexpr int kVideoSize = 100, kPhotoSize = 200;
  constexpr float kUncertain = 0.45f;
  // A photo takes over the size of the given mask. A preview ignores that mask and starts with 100
  // x 100 points that all count as skin.
  const bool isGiven = given && !frame.isVideo;
  const int size = frame.isVideo ? kVideoSize : kPhotoSize;
  if (const Status status =
          frame.skin.create(nullptr, isGiven ? given->i32Width : size, isGiven ? given->i32Height : size);
      !status.ok())
    return status;
  const Plane mask = plane(*frame.skin);
  // Copied, because points outside the faces are erased next and the caller's mask must not
  // change.
  if (isGiven)
    copyPlane(ConstPlane(plane(*given)), mask);
  else
    fillPlane(mask, 255);

  const int width = frame.image.i32Width, height = frame.image.i32Height;
  if (frame.hasOutlines()) return keepFacialSkin(nullptr, frame.faces, width, height, mask, kUncertain);
  for (int y = 0; y < mask.height; ++y)
    for (int x = 0; x < mask.width; ++x) {
      // Takes a mask point to its frame pixel: with a mask 200 wide and a frame 1000 wide, point
      // 10 looks at column 50. The right and bottom edges of a box no longer belong to it.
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
  const SkinLight light = measureSkinLight(plane(frame.image), plane(*frame.skin), frame.faces, frame.image.i32Width,
                                           frame.image.i32Height);
  if (!light.measured) return 1;
  // Glare 20 with entropy 1.7 uses both factors; glare 5 with entropy 1.7 leaves the clarity at 1,
  // and with entropy 1.6 it uses the entropy alone.
  if (light.glare >= 13 && light.entropy < 1.74f) return light.clearnessByGlare() * light.clearnessByEntropy();
  return light.entropy <= 1.63f ? light.clearnessByEntropy() : 1;
}

Status measureAsOne(const Frame& frame, const SkinColorParam& wanted, Findings& out) {
  SkinColorLabFaceState& state = out.faces[0];
  // Histograms make sense here for a single face with landmarks. The flag must be set before the
  // state goes into the measurement.
  state.lLabHist = frame.hasOutlines() && frame.faces.size() == 1;
  Histogram luma;
  KELO_RETURN_IF_ERROR(GetParamLAB_YUV(frame.image, *frame.skin, luma, state));

  const SkinLevels levels(wanted.iLevelV);
  LumaZooms zooms;
  if (frame.hasOutlines()) {
    const Faces first = frame.faces.first(std::min<size_t>(frame.faces.size(), kStates - 1));
    const bool oneByOne = first.size() > 1 && !frame.isVideo && !first[0].confidences.empty();
    // Needs the luma histogram that the measurement above has filled, so it can't move before it.
    zooms = zoomsOf(frame.image, *frame.skin, first, luma, oneByOne);
    if (!frame.isVideo) out.clarity = clarityOf(frame);
  }
  const float way = wayLeft(state, levels.lightness, wanted.fTargetV), clarity = out.clarity;
  for (int i = 0; i < kStates; ++i) out.zooms[i] = zooms.faces[i] * way;
  out.lightMapLevels.fill(scaled(levels.lightMap, clarity));
  // Lightness suffers less from poor clarity than the light map. Clarity 0.5 halves a light map
  // level of 16 to 8, but keeps 0.5 * 1.5 = 0.75 of the lightness, so 60 becomes 45 if the other
  // factors are 1.
  out.lightnessLevels.fill(scaled(levels.lightness, zooms.lightness * way * clarity * (2 - clarity)));
  return {};
}

// Two faces make three states, the last one for the frame as a whole. `wanted` is read at the same
// index as the states, so it needs as many entries. The face map has to exist before the colours
// are measured by it.
Status measureEach(const Frame& frame, const SkinColorParam* wanted, const VBLK& people, OwnedBlock& faceMap,
                   Findings& out) {
  const Faces first = frame.faces.first(std::min<size_t>(frame.faces.size(), kStates - 1));
  KELO_RETURN_IF_ERROR(mapFaces(people, first, frame.image.i32Width, frame.image.i32Height, faceMap));
  out.count = static_cast<int32_t>(first.size()) + 1;
  if (const Status status =
          GetParamLABMultiFaces_YUV(frame.image, *frame.skin, *faceMap, std::span(out.faces).first(out.count));
      !status.ok())
    return status;

  const LumaZooms zooms = zoomsOf(frame.image, *frame.skin, first, {}, true);
  for (int i = 0; i < out.count; ++i) {
    const SkinLevels levels(wanted[i].iLevelV);
    const float way = wayLeft(out.faces[i], levels.lightness, wanted[i].fTargetV);
    out.zooms[i] = zooms.faces[i] * way;
    // Clarity isn't measured on this path, so the light map keeps the level of its slider until
    // the face size is applied.
    out.lightMapLevels[i] = levels.lightMap;
    out.lightnessLevels[i] = scaled(levels.lightness, way);
  }
  return {};
}

// A preview follows what it measures slowly.
template <class T>
void follow(const T& measured, T& current) {
  // The weights add up to 256. Whole numbers are truncated: a level of 60 that follows 70 becomes
  // (3500 + 12360) / 256 = 61.
  constexpr int kNew = 50, kOld = 206;
  current = static_cast<T>((measured * kNew + current * kOld) / (kNew + kOld));
}
template <class T, size_t kCount>
void follow(const std::array<T, kCount>& measured, std::array<T, kCount>& current) {
  for (size_t i = 0; i < kCount; ++i) follow(measured[i], current[i]);
}

void follow(const SkinColorLabFaceState& measured, SkinColorLabFaceState& current) {
  const auto followAll = [&](auto... members) { (follow(measured.*members, current.*members), ...); };
  using State = SkinColorLabFaceState;
  followAll(&State::fShadowLimit, &State::fHighlightLimit, &State::fTargetA, &State::fTargetB, &State::fABStrength,
            &State::fTargetL, &State::fSkinA, &State::fSkinB, &State::lLumaMin, &State::lLumaLow, &State::lLumaHigh,
            &State::lLumaMax, &State::alHistL, &State::alHistC);
  // Taken over at once, while the members listed above lag behind.
  current.fSkinL = measured.fSkinL;
}

void store(const Findings& found, SkinColorLabHandle& handle) {
  // States that aren't in use still have level 0 and can't win.
  const int64_t levelL = *std::ranges::max_element(found.lightnessLevels);
  // Before the first success there is nothing to blend with, so that measurement is taken over
  // whole. It relies on lFrameCount being raised only after this call.
  if (handle.isVideo && handle.lFrameCount > 0) {
    follow(found.faces[0], handle.faces[0]);
    follow(found.zooms, handle.afFaceZoomY);
    follow(found.lightMapLevels, handle.alLevel);
    follow(found.lightnessLevels, handle.lLevelLRaw);
    follow(levelL, handle.lLevelL);
  } else {
    handle.faces = found.faces;
    handle.afFaceZoomY = found.zooms;
    handle.alLevel = found.lightMapLevels;
    handle.lLevelLRaw = found.lightnessLevels;
    handle.lLevelL = levelL;
  }
  handle.iFaceNum = found.count;
  handle.fClarity = found.clarity;
}

// Fades the correction of a preview in and out with its faces. False for a frame that isn't measured.
bool advanceVideo(bool hasFaces, SkinColorLabHandle& handle) {
  constexpr int kFadeFrames = 30;
  const bool isDue = handle.lFrameCount < 3 || handle.lFrameCount % 4 == 0;
  if (isDue) handle.fLevelFactor = static_cast<float>(handle.lFaceFrames) / kFadeFrames;
  handle.lFaceFrames = std::clamp<int64_t>(handle.lFaceFrames + (hasFaces ? 1 : -1), 0, kFadeFrames);
  // A skipped frame is counted here, a due one by preprocessSkin after it was measured. A due
  // frame without faces or with a failed measurement thus leaves the next one due as well, and the
  // fade factor is renewed with each of them.
  if (!isDue) ++handle.lFrameCount;
  return isDue && hasFaces;
}

// Those with landmarks, which come first; without any, all of them, to serve by their boxes.
Faces measurable(Faces faces) {
  const auto end = std::ranges::find_if(faces, [](const Face& face) { return !face.hasOutline(); });
  return end == faces.begin() ? faces : Faces(faces.begin(), end);
}

Status measure(const VImage& image, Faces faces, const VBLK* skin, const VBLK* people, SkinColorLabHandle& handle) {
  if (faces.empty()) return Cause::kInvalid;
  Frame frame = {.faces = measurable(faces), .isVideo = handle.isVideo};
  OwnedImage converted;
  KELO_RETURN_IF_ERROR(viewAsNv21(image, converted, frame.image));
  KELO_RETURN_IF_ERROR(findSkin(skin, frame));

  Findings found;
  OwnedBlock faceMap;
  const SkinColorParam* wanted = handle.pParam ? handle.pParam : &kSkinColorLabDefaults;
  // Measuring by face reads one parameter set per state, which the single set of defaults can't
  // offer.
  const bool byFace = people && handle.pParam && frame.hasOutlines();
  if (const Status status =
          byFace ? measureEach(frame, wanted, *people, faceMap, found) : measureAsOne(frame, *wanted, found);
      !status.ok())
    return status;

  const float sizeFactor =
      wanted->bEnableHsvDistanceAdjust == 1
          ? VAdjustLevelByFaceProportion(image.i32Width, image.i32Height, faces, kSkinColorProportion)
          : 1;
  for (int i = 0; i < kStates; ++i) {
    // The size factor has to be in the levels before setTarget gets the lightness level.
    found.lightMapLevels[i] = scaled(found.lightMapLevels[i], sizeFactor);
    found.lightnessLevels[i] = scaled(found.lightnessLevels[i], sizeFactor);
  }
  for (int i = 0; i < found.count; ++i) {
    setTarget(wanted[i], found.lightnessLevels[i], found.faces[i]);
    // Checked for each state in use before anything is stored.
    if (!isPlausible(found.faces[i])) return Cause::kInvalid;
  }
  store(found, handle);
  // Empty when the skin was measured as one, which drops the map of an earlier frame.
  handle.faceMap = std::move(faceMap);
  return {};
}

}  // namespace

Status preprocessSkin(SkinColorLabHandle& handle, const VImage& image, Faces faces, const VBLK* skin,
                      const VBLK* people) {
  if (!handle.isVideo) {
    handle.iFaceNum = 0;
    handle.fClarity = 1;
  }
  // Returns before advanceVideo, so the counters of a disabled preview stand still.
  if (handle.pParam && !handle.pParam->bEnabled) return {};
  if (handle.isVideo && !advanceVideo(!faces.empty(), handle)) return {};
  const Status status = measure(image, faces, skin, people, handle);
  if (status.ok()) ++handle.lFrameCount;
  return status;
}

}  // namespace kelo
