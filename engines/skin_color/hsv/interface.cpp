// The exported functions of the engine that corrects in HSV.
#include <memory>
#include <optional>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/hsv/preview.h"
#include "engines/skin_color/hsv/run.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/skin_color.h"

using namespace kelo;

struct SkinColorHandle {
  explicit SkinColorHandle(bool isVideo) {
    if (isVideo) preview.emplace();
  }
  const HsvSkin& skin() const { return preview ? preview->skin() : photo; }
  // Null before a photo was corrected.
  const SkinColorParam* param() const { return preview ? &preview->wanted() : photoParam ? &*photoParam : nullptr; }

  std::optional<HsvPreview> preview;  // else the handle is for photos
  HsvSkin photo;                      // the last one's
  std::optional<SkinColorParam> photoParam;
  OwnedBlock segmentation;  // that a caller asked for
};

namespace {

constexpr FBVersionInfo kVersion = {2, 0, 8, 0, "OZK_SkinColor_2.0.8", "Aug 16 2024"};
constexpr int32_t kTooManyPoints = 3;

int32_t answer(const char* function, const Status& status, std::source_location at = std::source_location::current()) {
  return static_cast<int32_t>(status.ok() ? kOk : imageLog.failure(function, resultOf(status), at));
}

Status checkImages(const VImage& input, const VImage& output) {
  if (input.u32PixelArrayFormat != kPixelNV21 || output.u32PixelArrayFormat != kPixelNV21) return Cause::kUnsupported;
  const bool sameSize = input.i32Width == output.i32Width && input.i32Height == output.i32Height;
  return sameSize && hasPixels(input) && hasPixels(output) ? Status() : Cause::kMissing;
}

}  // namespace

const FBVersionInfo* OSCH_GetVersion() { return &kVersion; }

int32_t OSCH_Create(SkinColorHandle** handle, int32_t isVideo) {
  if (!handle) return kNullArgument;
  *handle = new (std::nothrow) SkinColorHandle(isVideo != 0);
  if (!*handle) {
    static_cast<void>(imageLog.allocationFailure(1));
    return kOutOfMemory;
  }
  return kOk;
}

int32_t OSCH_Release(SkinColorHandle* handle) {
  delete handle;
  return kOk;
}

int32_t OSCH_GetDefaultParam(SkinColorHandle*, SkinColorParam* param) {
  if (!param) return kNullArgument;
  const int32_t shading = param->iSkinShadingLevel;
  *param = kSkinColorDefaults;
  param->iSkinShadingLevel = shading;
  return kOk;
}

int32_t OSCH_SetPreviewParam(SkinColorHandle* handle, const SkinColorParam* param) {
  if (!handle || !param || !handle->param()) return kNullArgument;
  if (handle->preview)
    handle->preview->want(*param);
  else
    handle->photoParam = *param;
  return kOk;
}

int32_t OSCH_GetOutputParam(SkinColorHandle* handle, SkinColorOutputParam* output) {
  if (!handle || !output || !handle->param()) return kNullArgument;
  const HsvSkin& skin = handle->skin();
  const SkinColorTuneInfo& tune = skin.tune;
  *output = {skin.color.h,    skin.color.s,      skin.color.v,     tune.fOffsetH,  tune.fOffsetS,
             tune.fOffsetV,   tune.fLevelFactor, skin.shadow,      skin.highlight, tune.fRatioLowHS,
             tune.fRatioLowH, tune.fRatioHighH,  tune.fRatioHighS, tune.fMaxH,     tune.fMaxS,
             tune.fMaxV,      tune.fMinH,        tune.fMinS,       tune.fMinV,     *handle->param()};
  output->stParam.iLevelH = static_cast<int32_t>(tune.lLevelH);
  output->stParam.iLevelS = static_cast<int32_t>(tune.lLevelS);
  output->stParam.iLevelV = static_cast<int32_t>(tune.lLevelV);
  return kOk;
}

int32_t OSCH_GetSkinSegMask(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines, VImage* mask) {
  constexpr int kSide = 200;
  if (!handle || !image || !mask) return kNullArgument;
  return answer(__func__, segmentSkin(*image, outlines, kSide, handle->segmentation, *mask));
}

int32_t OSCH_Preprocess(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines, const VImage* mask) {
  constexpr int kMostPoints = 120;
  if (!handle || !image) return kNullArgument;
  imageLog.progress("\t%s Start! with W=%d, H=%d, fmt=X%0x\n", __func__, image->i32Width, image->i32Height,
                    image->u32PixelArrayFormat);
  const CallTimer timer(imageLog, __func__);
  if (image->i32Width < 1 || image->i32Height < 1) return kInvalidValue;
  std::vector<Face> faces;
  if (outlines && outlines->pptOutlines && outlines->iFacesNum > 0) {
    if (outlines->iOutlineNumOneFace > kMostPoints) return kTooManyPoints;
    faces.resize(FB_MAX_FACES);
    faces.resize(static_cast<size_t>(readOutlines(*outlines, faces)));
    for (Face& face : faces) face = inside(face, image->i32Width, image->i32Height);
  }
  const VBLK skin = maskOf(mask);
  const VBLK* given = skin.pu8Data ? &skin : nullptr;
  // What the photo before was corrected by is no wish for this one.
  const Status status = handle->preview ? handle->preview->measure(*image, faces, given)
                                        : measureSkin({*image, faces, given}, kSkinColorDefaults, handle->photo);
  return static_cast<int32_t>(timer.end(answer(__func__, status)));
}

int32_t OSCH_RunSkinColor(SkinColorHandle* handle, const VImage* input, VImage* output, const SkinColorParam* param) {
  if (!handle || !input || !output || !param) return kNullArgument;
  imageLog.progress(
      "\t%s Start! %s. With W=%d, H=%d, fmt=X%0x, HSV=(%f, %f, %f), Level=(%d, %d, %d), BackG=%d, Skin=%d\n", __func__,
      kVersion.name, input->i32Width, input->i32Height, input->u32PixelArrayFormat, param->fTargetH, param->fTargetS,
      param->fTargetV, param->iLevelH, param->iLevelS, param->iLevelV, param->iBackgroundContrastLevel,
      param->iSkinContrastLevel);
  const CallTimer timer(imageLog, __func__);
  if (!handle->preview) {
    handle->photoParam = *param;
    settleLevels(*param, handle->photo);
  }
  const Status status = checkImages(*input, *output);
  if (status.ok()) copyPlanes(*input, *output);
  const bool isMeasured = handle->preview || handle->photo.mask->pu8Data;
  if (!status.ok() || !isMeasured) return answer(__func__, status.ok() ? Cause::kMissing : status);
  if (!param->bEnabled) return kOk;
  return static_cast<int32_t>(timer.end(
      answer(__func__, correctFrame(handle->skin(), *param, evenPart(*output), handle->preview.has_value()))));
}
