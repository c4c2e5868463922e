// The exported functions of the engine that corrects in HSV.
#include <memory>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/preprocess.h"
#include "engines/skin_color/hsv/run.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/skin_color.h"

using namespace kelo;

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
  *handle = new (std::nothrow) SkinColorHandle;
  if (!*handle) {
    static_cast<void>(imageLog.allocationFailure(1));
    return kOutOfMemory;
  }
  (*handle)->isVideo = isVideo != 0;
  if (isVideo) (*handle)->pParam = &(*handle)->ownParam;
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
  if (!handle || !param || !handle->pParam) return kNullArgument;
  if (handle->isVideo && handle->lFrameCount > 0)
    followPreview(*param, handle->ownParam, false);
  else
    handle->ownParam = *param;
  return kOk;
}

int32_t OSCH_GetOutputParam(SkinColorHandle* handle, SkinColorOutputParam* output) {
  if (!handle || !output || !handle->pParam) return kNullArgument;
  const SkinColorTuneInfo& tune = handle->stTune;
  *output = {handle->fSkinH,  handle->fSkinS,    handle->fSkinV,   tune.fOffsetH,       tune.fOffsetS,
             tune.fOffsetV,   tune.fLevelFactor, handle->u8Shadow, handle->u8Highlight, tune.fRatioLowHS,
             tune.fRatioLowH, tune.fRatioHighH,  tune.fRatioHighS, tune.fMaxH,          tune.fMaxS,
             tune.fMaxV,      tune.fMinH,        tune.fMinS,       tune.fMinV,          *handle->pParam};
  output->stParam.iLevelH = static_cast<int32_t>(tune.lLevelH);
  output->stParam.iLevelS = static_cast<int32_t>(tune.lLevelS);
  output->stParam.iLevelV = static_cast<int32_t>(tune.lLevelV);
  return kOk;
}

int32_t OSCH_GetSkinSegMask(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines, VImage* mask) {
  constexpr int kSide = 200;
  if (!handle || !image || !mask) return kNullArgument;
  return answer(__func__, segmentSkin(*image, outlines, kSide, handle->blkSegMask, *mask));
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
  const Status status = preprocessSkin(*handle, *image, faces, skin.pu8Data ? &skin : nullptr);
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
  if (!handle->isVideo) {
    handle->ownParam = *param;
    handle->pParam = &handle->ownParam;
    settleLevels(*handle, *param);
  }
  const Status status = checkImages(*input, *output);
  if (status.ok()) copyPlanes(*input, *output);
  const bool isMeasured = handle->isVideo || handle->blkSkinMask->pu8Data;
  if (!status.ok() || !isMeasured) return answer(__func__, status.ok() ? Cause::kMissing : status);
  if (!param->bEnabled) return kOk;
  return static_cast<int32_t>(timer.end(answer(__func__, correctFrame(*handle, *param, evenPart(*output)))));
}
