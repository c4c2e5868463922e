/*
 * Measures the skin of a frame and settles how strongly hue, saturation and value are corrected.
 * measureSkin turns the frame to NV21, shrinks it with its mask, narrows the measured area to
 * facial skin, takes colour and samples from it and makes the mask for the correction.
 * settleLevels then derives the levels from what the HsvSkin holds, so it can run again for
 * another target without a new measurement. The mask is handed over last: an HsvSkin that has one
 * was measured in full.
 */
#include "engines/skin_color/hsv/measure.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engines/skin_color/common/face_size.h"
#include "engines/skin_color/common/facial_skin.h"
#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/skin_statistics.h"
#include "engines/skin_color/hsv/strength.h"
#include "face_model/face_template.h"
#include "imagelib/base/histogram.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/masks/bayes_skin.h"
#include "imagelib/masks/mask_reader.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

// A frame at the size at which it is measured, with its masks.
struct SmallFrame {
  OwnedImage image;  // NV21
  // Starts as the caller's mask, or full without one, and is later turned into the mask for the
  // correction.
  OwnedBlock skin;   // what the caller says
  OwnedBlock faces;  // what is measured
};

// Without a mask the frame is measured at `side`, else at the mask's size, up to `largest`.
struct MeasuringSize {
  int side, largest;
};
// The sides are limited one by one, so proportions aren't kept: a photo of 4000 x 3000 is measured
// at 400 x 400, and with a mask of 600 x 480 at 512 x 480.
constexpr MeasuringSize kPhotoSize = {400, 512}, kPreviewSize = {100, 200};

Status shrink(const VImage& frame, const Mask& mask, const MeasuringSize& size, SmallFrame& small) {
  KELO_TIME_STAGE(imageLog, "OSCH_Preprocess-->_imgSmall");
  // Clearing the lowest bit makes the sides even, as NV21 has one chroma pair for two columns and
  // two rows. Frames aren't enlarged, so one that is a single pixel wide ends at 0 and is refused
  // below.
  const int width = std::min({mask ? mask.samples.width : size.side, size.largest, frame.i32Width}) & ~1;
  const int height = std::min({mask ? mask.samples.height : size.side, size.largest, frame.i32Height}) & ~1;
  if (width < 2 || height < 2) return Cause::kInvalid;
  Status status = small.image.create(nullptr, width, height, kPixelNV21);
  if (status.ok()) status = resizeImage(frame, *small.image, kResizeBilinear);
  if (status.ok()) status = small.skin.create(nullptr, width, height);
  KELO_RETURN_IF_ERROR(status);
  if (mask)
    readMask(mask, frame.i32Width, frame.i32Height, 255, plane(*small.skin));
  else
    fillPlane(plane(*small.skin), 255);
  return {};
}

// The frame's facial skin is measured, as far as the caller says that it is skin.
Status findFacialSkin(const SkinScene& scene, SmallFrame& small) {
  KELO_TIME_STAGE(imageLog, "OSCH_Preprocess-->_WipeOffFiveOrgan");
  KELO_RETURN_IF_ERROR(small.faces.create(nullptr, small.skin->i32Width, small.skin->i32Height));
  const Plane measured = plane(*small.faces);
  if (scene.isPreview)
    fillPlane(measured, 255);  // previews measure whole faces
  else
    copyPlane<uint8_t>(plane(*small.skin), measured);
  // Without faces there is nothing to narrow, and the area filled above is measured as it is.
  if (scene.faces.empty()) return {};
  return keepFacialSkin(nullptr, scene.faces, scene.image.i32Width, scene.image.i32Height, measured);
}

// The line from the left temple to just below the right one: skin above and below it has one hue in even light.
SplitLine splitLine(Faces faces, const VImage& frame, const VImage& small) {
  // The list must hold a face with an outline; of several the first one counts.
  const Face& face = *std::ranges::find_if(faces, &Face::hasOutline);
  const auto scaled = [&](Pixel point) {
    // Points are in the frame's pixels: x = 1500 in a width of 3000 becomes 200 in one of 400. The
    // product is taken in 64 bits so that it can't overflow an int.
    return Pixel{static_cast<int>(int64_t{point.x} * small.i32Width / frame.i32Width),
                 static_cast<int>(int64_t{point.y} * small.i32Height / frame.i32Height)};
  };
  return {scaled(face.points[kTemples[0]]), scaled(face.points[kTemples[1] - 1])};
}

// Adds all that has the colour of skin to what the caller says, if he says anything.
Status addSkinByColor(bool isGiven, SmallFrame& small) {
  KELO_TIME_STAGE(imageLog, "OSCH_Preprocess-->VSkinMask_Bayes_YUV");
  OwnedBlock colored;
  KELO_RETURN_IF_ERROR(colored.create(nullptr, small.skin->i32Width, small.skin->i32Height));
  KELO_RETURN_IF_ERROR(findSkinByColor(nullptr, *small.image, plane(*colored)));
  // Without a caller's mask the block is full, and a maximum would leave it so; hence the colours
  // replace it.
  fuse({.mask = std::move(colored)}, isGiven ? Fuse::kMax : Fuse::kReplace, plane(*small.skin));
  return {};
}

// Where the correction works, which isn't on brows, eyes and lips. Previews take the caller's skin alone.
Status makeSkinMask(const SkinScene& scene, SmallFrame& small) {
  if (!scene.skin || !scene.isPreview) KELO_RETURN_IF_ERROR(addSkinByColor(bool{scene.skin}, small));
  KELO_TIME_STAGE(imageLog, "OSCH_Preprocess-->VBlkSmooth");
  const Plane skin = plane(*small.skin);
  constexpr int kSoftness = 3;
  KELO_RETURN_IF_ERROR(smoothBox(nullptr, {}, skin, skin, kSoftness, Quotient::kStepped));
  // Comes after the smoothing, which would otherwise spread weight from the skin around back onto
  // brows, eyes and lips.
  return leaveOutFeatures(nullptr, scene.faces, scene.image.i32Width, scene.image.i32Height, skin);
}

void measureLumaEnds(ConstPlane small, HsvSkin& skin) {
  KELO_TIME_STAGE(imageLog, "OSCH_RunSkinColor-->CalculateSH");
  Histogram luma;
  for (int y = 0; y < small.height; ++y)
    for (int x = 0; x < small.width; ++x) luma.add(small.row(y)[x]);
  // The limits keep the two ends at least 195 apart, whatever the picture, so a stretch between
  // them doesn't divide by zero. An almost black end of 2 becomes 5, a pale one of 60 becomes 30.
  skin.shadow = static_cast<uint8_t>(std::clamp(luma.fromBelow(0.01), 5, 30));
  skin.highlight = static_cast<uint8_t>(std::clamp(luma.fromAbove(0.01), 225, 250));
}

Hsv targetOf(const SkinColorParam& wanted) { return {wanted.fTargetH, wanted.fTargetS, wanted.fTargetV}; }

// The scene's image is NV21.
Status measure(const SkinScene& scene, HsvSkin& skin) {
  const VImage& frame = scene.image;
  const Faces faces = scene.faces;
  const bool isPreview = scene.isPreview;
  const int width = frame.i32Width, height = frame.i32Height;
  SmallFrame small;
  KELO_RETURN_IF_ERROR(shrink(frame, scene.skin, isPreview ? kPreviewSize : kPhotoSize, small));
  KELO_RETURN_IF_ERROR(findFacialSkin(scene, small));
  const ConstPlane measured = plane(*small.faces);

  SkinMeasurement found;
  const SplitLine split = isPreview ? splitLine(faces, frame, *small.image) : SplitLine{};
  // Works on small.faces, a block of its own, so it doesn't matter that makeSkinMask changes
  // small.skin afterwards.
  KELO_RETURN_IF_ERROR(measureColor(*small.image, measured, isPreview ? &split : nullptr, skin.tune, found));
  KELO_RETURN_IF_ERROR(makeSkinMask(scene, small));
  skin.color = found.median;
  skin.samples = std::move(found.samples);
  skin.certainty = found.evenness * trustInFaces(faces, width, height);
  skin.sizeFactor = strengthByFaceSize(width, height, faces, kSkinColorProportion);
  if (!isPreview) measureLumaEnds(plane(*small.image), skin);
  // Previews and photos without faces keep the light that the HsvSkin began with.
  if (!isPreview && !faces.empty()) {
    KELO_TIME_STAGE(imageLog, "OSCH_RunSkinColor-->_UpdateHSVZoomForBackLight");
    skin.light = measureSkinLight(plane(*small.image), measured, faces, width, height);
  }
  skin.mask = std::move(small.skin);  // now that nothing can fail any more
  return {};
}

}  // namespace

Status measureSkin(const SkinScene& scene, const SkinColorParam& wanted, HsvSkin& skin) {
  // Drops the measurement before. The target stands in as the skin's colour, so that after a
  // failure there is no difference left to correct.
  skin = {.color = targetOf(wanted), .tune = {.levelFactor = 1}};
  if (scene.faces.empty() && !scene.skin) return Cause::kInvalid;
  // Faces without an outline are refused even if there is a mask.
  if (!scene.faces.empty() && std::ranges::none_of(scene.faces, &Face::hasOutline)) return Cause::kInvalid;
  if (scene.isPreview && !isOfCamera(scene.image.u32PixelArrayFormat))
    imageLog.error("Input image's format is WRONG!!!");
  // Declared here because nv21 may be a view of its pixels, which have to last until the
  // measurement is done.
  OwnedImage converted;
  VImage nv21;
  KELO_RETURN_IF_ERROR(viewAsNv21(scene.image, converted, nv21));
  const Status status =
      measure({.image = nv21, .faces = scene.faces, .skin = scene.skin, .isPreview = scene.isPreview}, skin);
  // Runs after a failure too, so that the levels belong to this frame and these parameters. The
  // status is returned only then.
  settleLevels(wanted, skin);
  return status;
}

Hsv levelsFor(const HsvSkin& skin, const SkinColorParam& wanted) {
  const Hsv strength = correctionStrength(skin.color, targetOf(wanted), skin.tune);
  // A common factor for the three levels. With a certainty of 0.8, a zoom of 1 and the distance
  // adjustment off, a wanted level of 100 at strength 0.5 gives 40.
  const float share =
      skin.certainty * skin.backLightZoom * (wanted.bEnableHsvDistanceAdjust == 1 ? skin.sizeFactor : 1);
  return {static_cast<float>(wanted.iLevelH) * strength.h * share,
          static_cast<float>(wanted.iLevelS) * strength.s * share,
          static_cast<float>(wanted.iLevelV) * strength.v * share};
}

void settleLevels(const SkinColorParam& wanted, HsvSkin& skin) {
  const Hsv target = targetOf(wanted);
  // Has to come first, as the zoom and the levels below read the tune that it updates.
  compareWithTarget(skin.samples, target, skin.tune);
  // The zoom goes by how far the value lies below the target once its offset is taken off: 0.9 -
  // (0.7 - 0.05) = 0.25.
  skin.backLightZoom = backLightZoom(skin.light, target.v - (skin.color.v - skin.tune.offsetV));
  const Hsv levels = levelsFor(skin, wanted);
  // The cast cuts towards zero, so a level of 0.9 means no correction.
  skin.tune.levelH = static_cast<int64_t>(levels.h);
  skin.tune.levelS = static_cast<int64_t>(levels.s);
  skin.tune.levelV = static_cast<int64_t>(levels.v);
}

}  // namespace kelo
