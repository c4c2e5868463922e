/*
 * Softens the skin of a frame as one feature of the face beauty. process derives the parameters
 * from the levels of the faces, makes the masks, measures the light curves through one of them,
 * prepares the colours and then softens the frame in horizontal bands on several threads. The
 * masks have to come first, as the curves depend on them.
 */
#include "engines/skin_soften/soften_feature.h"

#include <algorithm>

#include "engines/skin_color/common/face_size.h"
#include "engines/skin_soften/band.h"
#include "engines/skin_soften/light/light_curves.h"
#include "engines/skin_soften/masks/skin_masks.h"
#include "engines/skin_soften/parameters.h"
#include "imagelib/base/call_timer.h"

namespace kelo {
namespace {

constexpr int kSmallestSide = 16;

int levelOf(const FaceBeautyParam& face) { return face.bEnableSkinSoften ? std::max(face.iSkinSoftLevel, 0) : 0; }

bool isWanted(const BeautyFrame& frame) {
  return !frame.faces.empty() && frame.enabled(&FaceBeautyParam::bEnableSkinSoften);
}

// The strongest face decides; the others' masks are weaker.
SkinSoftenParam paramOf(const BeautyFrame& frame) {
  std::array<int32_t, FB_MAX_FACES> levels = {};
  for (size_t i = 0; i < frame.faces.size(); ++i) levels[i] = levelOf(frame.levels(static_cast<int>(i)));
  int level = *std::ranges::max_element(levels);
  const auto [width, height] = std::pair(frame.image.i32Width, frame.image.i32Height);
  // The factor for the size of the faces lowers only the common level. With levels of 40 and 70
  // and a factor of 0.5, the common level is 35, while faceSoftenLevel still receives 40 and 70.
  if (frame.settings->advancedSoften.bEnableDistanceAdjust == 1) {
    constexpr FaceProportionCurve kSoftenProportion = {0.01f, 0.005f, 0.003f, 1, 0.5f, 0};
    level = static_cast<int>(VAdjustLevelByFaceProportion(width, height, frame.faces, kSoftenProportion) *
                             static_cast<float>(level));
  }
  SkinSoftenParam param = FuseSkinSoftenParam(level, frame.settings->advancedSoften);
  OZKCSS_AdaptParam(param, width, height);
  param.faceSoftenLevel = levels;
  return param;
}

// Bands are cut at multiples of this many rows of the coarsest level.
constexpr int kRowsOfGranule = 8;

Status softenBands(const SoftenFrame& frame, const SoftenColors& colors) {
  const int height = frame.image().i32Height, levels = frame.param.customPyramid;
  // With three levels a granule is 8 << 2 = 32 rows, and a height of 700 makes 22 of them. Four
  // threads then cut at 160, 352, 512 and 700. Having no more bands than granules keeps each band
  // from being empty.
  const int granule = kRowsOfGranule << (levels - 1), granules = (height + granule - 1) / granule;
  const int count = std::clamp(frame.beauty.threads.count(), 1, granules);
  const auto edge = [&](int band) { return std::min(granules * band / count * granule, height); };

  std::vector<SoftenBand> bands(count);
  const Status status = parallelFor(frame.beauty.threads, count,
                                    [&](int i) { return bands[i].soften(frame, colors, edge(i), edge(i + 1)); });
  if (!status.ok()) return status;
  // Writing waits until each band is softened. Otherwise a band could meet rows its neighbour has
  // already changed, and a failure could leave the frame half written.
  parallelFor(frame.beauty.threads, count, [&](int i) { bands[i].write(frame.image()); });
  return {};
}

Status process(const BeautyFrame& beauty) {
  const VImage& image = beauty.image;
  if (std::min(image.i32Width, image.i32Height) < kSmallestSide) return Cause::kInvalid;
  SoftenFrame frame = {.beauty = beauty, .param = paramOf(beauty), .masks = {}};
  if (const Status status = makeSkinMasks(frame); !status.ok()) return status;
  frame.curves = measureLightCurves(image, *frame.masks.mskCF);
  SoftenColors colors;
  colors.prepare(frame);
  if (beauty.findings) beauty.findings->flare = colors.flare().strength;
  return softenBands(frame, colors);
}

}  // namespace

const BeautyFeature kSoftenFeature = {"skin_soften",    "OZKFB_SkinSoften_Process",
                                      "_OutSkinSoften", kNeedsMattedSkin | kNeedsEyeRegions | kNeedsSkinColor,
                                      isWanted,         process};

}  // namespace kelo
