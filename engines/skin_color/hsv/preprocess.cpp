/*
 * Shrinks a frame, measures the median colour of its facial skin and turns the distance to the
 * target into correction levels, which stay in the handle with the mask to correct under.
 * preprocessSkin checks the input, resets what a photo must not inherit and calls measure, which
 * ends in settleLevels. For previews the handle carries colour, levels and two counters from frame
 * to frame, and new values are blended into the old. settleLevels can run again later, since it
 * needs nothing but the stored colour, tune and certainty.
 */
#include "engines/skin_color/hsv/preprocess.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engines/skin_color/common/face_size.h"
#include "engines/skin_color/common/facial_skin.h"
#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/skin_statistics.h"
#include "engines/skin_color/hsv/strength.h"
#include "face_model/standard_face.h"
#include "imagelib/base/histogram.h"
#include "kelo/filters.h"
#include "kelo/masks.h"
#include "kelo/resize.h"

namespace kelo {
namespace {

// A preview follows each frame by this share only.
constexpr int kNew = 20, kAll = 256;

// A frame at the size at which it is measured, with its masks.
struct SmallFrame {
  OwnedImage image;  // NV21
  OwnedBlock skin;   // what the caller says
  OwnedBlock faces;  // what is measured
};

// Without a mask the frame is measured at `side`, else at the mask's size, up to `largest`.
struct MeasuringSize {
  int side, largest;
};
constexpr MeasuringSize kPhotoSize = {400, 512}, kPreviewSize = {100, 200};

// Width and height are limited separately, so proportions may change: a photo of 4000 by 3000
// without a mask is measured at 400 by 400. Both are rounded down to even numbers, as NV21 shares
// one chroma pair among two by two pixels. A side of one pixel becomes 0 and is refused.
Status shrink(const VImage& frame, const VBLK* mask, const MeasuringSize& size, SmallFrame& small) {
  const int width = std::min({mask ? mask->i32Width : size.side, size.largest, frame.i32Width}) & ~1;
  const int height = std::min({mask ? mask->i32Height : size.side, size.largest, frame.i32Height}) & ~1;
  if (width < 2 || height < 2) return Cause::kInvalid;
  Status status = small.image.create(nullptr, width, height, kPixelNV21);
  if (status.ok()) status = statusOf(VImgResize(nullptr, &frame, small.image.get(), kResizeBilinear));
  if (status.ok()) status = small.skin.create(nullptr, width, height);
  KELO_RETURN_IF_ERROR(status);
  if (!mask) {
    fillPlane(plane(*small.skin), 255);
    return {};
  }
  MaskRows rows(*mask, {.width = width, .frameWidth = width, .frameHeight = height});
  for (int y = 0; y < height; ++y) {
    const uint8_t* row = rows.row(y);
    uint8_t* out = plane(*small.skin).row(y);
    // A null row stands for no skin. It has to be written as zeros, since the new block is not
    // filled beforehand.
    row ? std::copy_n(row, width, out) : std::fill_n(out, width, uint8_t{0});
  }
  return {};
}

// The line from the temples: skin above and below it has one hue in even light.
SplitLine splitLine(const Face& face, const VImage& frame, const VImage& small) {
  // The faces are given in pixels of the frame, the line is needed in those of the small image.
  // The product is taken in 64 bits so that large coordinates can't overflow.
  const auto scaled = [&](OutlinePoint point) {
    return OutlinePoint{static_cast<int>(int64_t{point.x} * small.i32Width / frame.i32Width),
                        static_cast<int>(int64_t{point.y} * small.i32Height / frame.i32Height)};
  };
  return {scaled(face.points[0]), scaled(face.points[17])};
}

// Where the correction works: on the caller's skin, or on all that has its colour, but not on brows, eyes and lips.
Status makeSkinMask(SkinColorHandle& handle, const VImage& frame, Faces faces, bool isGiven, SmallFrame& small) {
  if (!isGiven) {
    const Status status = statusOf(VSkinMask_Bayes_YUV(nullptr, small.image.get(), small.skin.get()));
    KELO_RETURN_IF_ERROR(status);
  }
  constexpr int kSoftness = 3;
  const Status status = statusOf(VBlkSmooth_neon(nullptr, small.skin.get(), small.skin.get(), kSoftness));
  leaveOutFeatures(nullptr, faces, frame.i32Width, frame.i32Height, plane(*small.skin));
  handle.blkSkinMask = std::move(small.skin);
  return status;
}

void measureLumaEnds(SkinColorHandle& handle, const VImage& small) {
  Histogram luma;
  for (int y = 0; y < small.i32Height; ++y)
    for (int x = 0; x < small.i32Width; ++x) luma.add(plane(small).row(y)[x]);
  // The limits keep the shadow at 30 or less and the highlight at 225 or more, so the two can't
  // meet even in a flat grey frame.
  handle.u8Shadow = static_cast<uint8_t>(std::clamp(luma.fromBelow(0.01), 5, 30));
  handle.u8Highlight = static_cast<uint8_t>(std::clamp(luma.fromAbove(0.01), 225, 250));
}

// The hue is limited before it is blended, so one stray frame moves it little. From 0.50 towards
// 0.80 it counts as 0.60, and (0.50 * 236 + 0.60 * 20) / 256 gives about 0.508. A photo, or the
// first measured frame of a preview, is taken as it is.
void follow(SkinColorHandle& handle, Hsv skin) {
  if (handle.isVideo && handle.lFrameCount > 0) {
    constexpr float kFurthest = 0.1f;
    skin.h = std::clamp(skin.h, handle.fSkinH - kFurthest, handle.fSkinH + kFurthest);
    const auto blend = [](float before, float now) { return (before * (kAll - kNew) + now * kNew) / kAll; };
    skin = {blend(handle.fSkinH, skin.h), blend(handle.fSkinS, skin.s), blend(handle.fSkinV, skin.v)};
  }
  handle.fSkinH = skin.h;
  handle.fSkinS = skin.s;
  handle.fSkinV = skin.v;
}

// Level before 0, now 100: (100 * 20 + 0) / 256 = 7.8, stored as 7.
void setLevel(const SkinColorHandle& handle, int32_t wanted, float strength, int64_t& level) {
  const float now = static_cast<float>(wanted) * strength * handle.fCertainty;
  const bool follows = handle.isVideo && handle.lFrameCount > 0;
  level = static_cast<int64_t>(follows ? (now * kNew + static_cast<float>(level * (kAll - kNew))) / kAll : now);
}

// A photo knows nothing of the one before it.
void forget(SkinColorHandle& handle) {
  handle.stTune = {};
  handle.blkSkinMask.release();
  handle.fBackLightZoom = 1;
  handle.fCertainty = 0;
}

// False when there is nobody to measure in a preview. The correction fades in and out with the faces.
bool countFaces(SkinColorHandle& handle, Faces faces) {
  constexpr int64_t kFading = 60;
  handle.lFaceFrames = std::clamp<int64_t>(handle.lFaceFrames, 0, kFading);
  handle.stTune.fLevelFactor = static_cast<float>(handle.lFaceFrames) / kFading;
  handle.lFaceFrames += faces.empty() ? -1 : 1;
  return !faces.empty();
}

// A preview needs at least one face here, because the split line comes from faces[0]; countFaces
// sees to that. A photo may come with a mask alone, which is then measured whole.
Status measure(SkinColorHandle& handle, const VImage& frame, Faces faces, const VBLK* mask,
               const SkinColorParam& wanted) {
  const Hsv target = {wanted.fTargetH, wanted.fTargetS, wanted.fTargetV};
  SmallFrame small;
  Status status = shrink(frame, mask, handle.isVideo ? kPreviewSize : kPhotoSize, small);
  if (status.ok()) status = small.faces.create(nullptr, small.skin->i32Width, small.skin->i32Height);
  KELO_RETURN_IF_ERROR(status);
  const Plane measured = plane(*small.faces);
  if (handle.isVideo)
    fillPlane(measured, 255);  // previews measure whole faces
  else
    copyPlane<uint8_t>(plane(*small.skin), measured);
  if (!faces.empty()) status = keepFacialSkin(nullptr, faces, frame.i32Width, frame.i32Height, measured);
  KELO_RETURN_IF_ERROR(status);

  SkinMeasurement skin;
  const SplitLine split = handle.isVideo ? splitLine(faces[0], frame, *small.image) : SplitLine{};
  status =
      GetMidColorWithMaskForHSV(*small.image, measured, handle.isVideo ? &split : nullptr, target, handle.stTune, skin);
  if (status.ok()) status = makeSkinMask(handle, frame, faces, mask != nullptr, small);
  KELO_RETURN_IF_ERROR(status);
  // The steps that can fail lie behind, so a failed frame leaves the blended colour, the certainty
  // and the frame count as they were.
  follow(handle, skin.median);

  // The factors multiply: a single one at 0 stops the correction.
  handle.fCertainty = skin.evenness * trustInFaces(faces, frame.i32Width, frame.i32Height);
  if (wanted.bEnableHsvDistanceAdjust == 1)
    handle.fCertainty *= VAdjustLevelByFaceProportion(frame.i32Width, frame.i32Height, faces, kSkinColorProportion);
  if (!handle.isVideo) {
    measureLumaEnds(handle, *small.image);
    if (!faces.empty()) {
      const SkinLight light = measureSkinLight(plane(*small.image), measured, faces, frame.i32Width, frame.i32Height);
      // Needs this photo's fSkinV, so follow must have run. The difference is the same lack of
      // value that correctionStrength works with.
      handle.fBackLightZoom = backLightZoom(light, target.v - (handle.fSkinV - handle.stTune.fOffsetV));
      handle.fCertainty *= handle.fBackLightZoom;
    }
  }
  // Comes before the count goes up: setLevel takes a count of 0 as the first frame and stores its
  // levels unblended.
  settleLevels(handle, wanted);
  ++handle.lFrameCount;
  return {};
}

}  // namespace

Status preprocessSkin(SkinColorHandle& handle, const VImage& image, Faces faces, const VBLK* skin) {
  // splitLine reads points 0 and 17 without a check of its own.
  if (std::ranges::any_of(faces, [](const Face& face) { return !face.hasOutline(); })) return Cause::kInvalid;
  // What the photo before was corrected by is no wish for this one.
  const bool hasWishes = handle.pParam && (handle.isVideo || handle.pParam != &handle.ownParam);
  const SkinColorParam wanted = hasWishes ? *handle.pParam : kSkinColorDefaults;
  if (handle.isVideo) {
    if (!wanted.bEnabled) return {};
  } else {
    forget(handle);
  }
  // Starting from the target means no distance to it, hence nothing to correct before something is
  // measured.
  if (!handle.isVideo || handle.lFrameCount == 0) {
    handle.fSkinH = wanted.fTargetH;
    handle.fSkinS = wanted.fTargetS;
    handle.fSkinV = wanted.fTargetV;
  }
  // In a preview countFaces replaces this at once.
  handle.stTune.fLevelFactor = 1;
  if (handle.isVideo && !countFaces(handle, faces)) return {};
  if (faces.empty() && !skin) return Cause::kInvalid;
  // Declared out here because nv21 may point into its pixels while measure runs.
  OwnedImage converted;
  VImage nv21;
  const Status status = viewAsNv21(image, converted, nv21);
  return status.ok() ? measure(handle, nv21, faces, skin, wanted) : status;
}

// A level is the wish times strength times certainty, such as 100 * 0.85 * 0.8 = 68. In a running
// preview each call moves the levels one more step, even without a new frame.
void settleLevels(SkinColorHandle& handle, const SkinColorParam& wanted) {
  const Hsv strength = correctionStrength({handle.fSkinH, handle.fSkinS, handle.fSkinV},
                                          {wanted.fTargetH, wanted.fTargetS, wanted.fTargetV}, handle.stTune);
  setLevel(handle, wanted.iLevelH, strength.h, handle.stTune.lLevelH);
  setLevel(handle, wanted.iLevelS, strength.s, handle.stTune.lLevelS);
  setLevel(handle, wanted.iLevelV, strength.v, handle.stTune.lLevelV);
}

}  // namespace kelo
