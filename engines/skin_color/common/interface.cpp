/*
 * Prepares what callers hand over before an engine works on it: outlines are checked and brought
 * inside the image, parameters are limited or smoothed, and masks and frames become views of a
 * known format. The views own no pixels. They point into the caller's image, or into the block or
 * image passed along with them, which has to outlive them.
 */
#include "engines/skin_color/common/interface.h"

#include <algorithm>

#include "imagelib/color/format_transfer.h"
#include "imagelib/color/yuv420.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/outline/skin_segmentation.h"

namespace kelo {

Status checkPointCount(const VOUTLINES* outlines) {
  constexpr int kMost = 120;
  constexpr int64_t kTooMany = 3;
  // No outlines or no faces is no error here; the count matters only when there are points to
  // read.
  if (!outlines || !outlines->pptOutlines || outlines->iFacesNum < 1) return {};
  if (outlines->iOutlineNumOneFace > kMost) return Status::ofLibrary(kTooMany);
  return outlines->iOutlineNumOneFace < kShortOutline ? Cause::kInvalid : Status();
}

std::vector<Face> facesInside(const VOUTLINES* outlines, const VImage& image) {
  if (!outlines) return {};
  std::vector<Face> faces = readOutlines(*outlines, FB_MAX_FACES);
  for (Face& face : faces) {
    // Points are brought inside the image first, and the number of landmarks is then raised to at
    // least kShortOutline if that many points exist. So 98 points count as 95 landmarks.
    face = inside(face, image.i32Width, image.i32Height);
    // Whatever follows the landmarks that these engines read, they come first.
    if (face.points.count >= kShortOutline) face.landmarks = std::max<int>(face.landmarks, kShortOutline);
  }
  return faces;
}

void logStart(const EngineLog& log, const char* function, const SkinScene& scene, const char* noMask) {
  log.progress("\t%s Start! with W=%d, H=%d, fmt=X%0x, face num=%d, outline Pts=%d ", function, scene.image.i32Width,
               scene.image.i32Height, scene.image.u32PixelArrayFormat, static_cast<int>(scene.faces.size()),
               scene.faces.empty() ? 0 : scene.faces[0].landmarks);
  if (scene.skin)
    log.progress("\tpmskFace w=%d, h=%d\n", scene.skin.samples.width, scene.skin.samples.height);
  else
    log.progress("\tpmskFace %s\n", noMask);
}

// Works on its own copy and returns it. The switch and the mode pass through unchanged.
SkinColorParam withinRange(SkinColorParam given) {
  for (float SkinColorParam::*target :
       {&SkinColorParam::fTargetH, &SkinColorParam::fTargetS, &SkinColorParam::fTargetV})
    given.*target = given.*target > 0 ? std::min(given.*target, 1.0f) : 0;  // also for what is no number
  for (int32_t SkinColorParam::*level : {&SkinColorParam::iLevelH, &SkinColorParam::iLevelS, &SkinColorParam::iLevelV,
                                         &SkinColorParam::iSkinContrastLevel, &SkinColorParam::iBackgroundContrastLevel,
                                         &SkinColorParam::iSkinShadingLevel})
    given.*level = std::clamp(given.*level, 0, 100);
  return given;
}

void followPreview(const SkinColorParam& given, SkinColorParam& current, bool withShading) {
  // The weights add up to 256, so about 69 percent of the remaining way is covered per call. A
  // level going from 100 to 0 passes 31, 9 and 2.
  constexpr int kOld = 80, kNew = 176;
  current.bEnabled = given.bEnabled;
  for (float SkinColorParam::*target :
       {&SkinColorParam::fTargetH, &SkinColorParam::fTargetS, &SkinColorParam::fTargetV})
    current.*target = (current.*target * kOld + given.*target * kNew) / (kOld + kNew);
  const auto blend = [&](int32_t SkinColorParam::*level) {
    // Levels are not limited here, and 64 bits keep the weighted sum of any two from overflowing.
    const int64_t sum = int64_t{current.*level} * kOld + int64_t{given.*level} * kNew;
    current.*level = static_cast<int32_t>(sum / (kOld + kNew));
  };
  for (int32_t SkinColorParam::*level :
       {&SkinColorParam::iLevelH, &SkinColorParam::iLevelS, &SkinColorParam::iLevelV,
        &SkinColorParam::iSkinContrastLevel, &SkinColorParam::iBackgroundContrastLevel})
    blend(level);
  if (withShading) blend(&SkinColorParam::iSkinShadingLevel);
}

Status segmentSkin(const VImage& frame, const VOUTLINES* outlines, int side, OwnedBlock& mask, VImage& view) {
  // Emptied first, so that after a failure the view shows nothing rather than an earlier mask.
  view = {};
  Status status = mask.create(nullptr, side, side);
  if (status.ok()) status = findSkin(nullptr, frame, facesOf(outlines), 0, *mask);
  if (!status.ok()) {
    mask.release();
    return status;
  }
  view.i32Width = view.i32Height = side;
  // The view borrows the samples of `mask` and ends with it. Its format stays 0, which maskOf()
  // accepts because it sets its own.
  view.ppu8Plane[0] = mask->pu8Data;
  view.pi32Pitch[0] = mask->i32Pitch;
  return {};
}

Mask maskOf(const VImage* image) {
  if (!image) return {};
  // Only the description is copied, not the samples. Calling it gray makes the check and the plane
  // depend on the first plane alone.
  VImage gray = *image;
  gray.u32PixelArrayFormat = kPixelGray;
  if (!hasPixels(gray)) return {};
  return {.samples = plane(gray), .subject = 255};
}

bool isOfCamera(uint32_t format) { return format == kPixelNV12 || format == kPixelNV21 || format == kPixelYV12; }

Status viewAsNv21(const VImage& frame, OwnedImage& converted, VImage& view) {
  if (!hasPixels(frame)) return Cause::kMissing;
  view = evenPart(frame);
  // A frame one pixel wide or high has no even part left.
  if (view.i32Width < 1 || view.i32Height < 1) return Cause::kInvalid;
  if (frame.u32PixelArrayFormat == kPixelNV21) return {};
  if (!turnsIntoNv21(frame.u32PixelArrayFormat)) return Cause::kUnsupported;
  Status status = converted.create(nullptr, view.i32Width, view.i32Height, kPixelNV21);
  // The view is still the source here, cut to even sides, and may point to the result only
  // afterwards. From then on it depends on `converted`.
  if (status.ok()) status = convertImage(view, *converted);
  view = *converted;
  return status;
}

}  // namespace kelo
