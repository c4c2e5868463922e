// The exported functions of the engine that corrects in HSV.
#include <memory>
#include <optional>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/hsv/preview.h"
#include "engines/skin_color/hsv/run.h"
#include "imagelib/base/call_timer.h"
#include "kelo/skin_color.h"

using namespace kelo;

// One caller's state between the exported calls. Whether it serves a preview or photos is settled
// at creation, and the two accessors choose the matching half, so the exported functions can read
// measurement and parameters the same way for both.
struct SkinColorHandle {
  explicit SkinColorHandle(bool isVideo) {
    if (isVideo) preview.emplace();
  }
  const HsvSkin& skin() const { return preview ? preview->skin() : photo; }
  // Null before a photo was corrected.
  const SkinColorParam* param() const { return preview ? &preview->wanted() : photoParam ? &*photoParam : nullptr; }

  std::optional<HsvPreview> preview;  // else the handle is for photos
  HsvSkin photo;                      // the last one's
  // Set by OSCH_RunSkinColor, and from then on by OSCH_SetPreviewParam too. While it is empty,
  // photos are measured with the defaults.
  std::optional<SkinColorParam> photoParam;
  OwnedBlock segmentation;  // that a caller asked for
};

namespace {

constexpr FBVersionInfo kVersion = {2, 0, 8, 0, "OZK_SkinColor_2.0.8", "Aug 16 2024"};

// The default argument is evaluated where run is called, so the location handed on is that of the
// exported function and not of this helper.
template <class Work>
int32_t run(const char* function, Work&& work, std::source_location at = std::source_location::current()) {
  return static_cast<int32_t>(runExported(imageLog, function, work, at));
}

// The format is judged before size and pixels, so a gray image is answered as unsupported even if
// its size is wrong too. Input and output may be the same image.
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
  // The caller's shading level outlives the reset: it is read before the defaults overwrite the
  // struct and put back after, so the field must hold a value before the call.
  const int32_t shading = param->iSkinShadingLevel;
  *param = kSkinColorDefaults;
  param->iSkinShadingLevel = shading;
  return kOk;
}

// A photo handle takes parameters only once it has some from OSCH_RunSkinColor; before that the
// answer is kNullArgument. A preview handle takes them at once.
int32_t OSCH_SetPreviewParam(SkinColorHandle* handle, const SkinColorParam* param) {
  if (!handle || !param || !handle->param()) return kNullArgument;
  if (handle->preview)
    handle->preview->want(withinRange(*param));
  else
    handle->photoParam = withinRange(*param);
  return kOk;
}

int32_t OSCH_GetOutputParam(SkinColorHandle* handle, SkinColorOutputParam* output) {
  if (!handle || !output || !handle->param()) return kNullArgument;
  const HsvSkin& skin = handle->skin();
  const HsvTune& tune = skin.tune;
  *output = {skin.color.h,   skin.color.s,     skin.color.v,    tune.offsetH,   tune.offsetS,
             tune.offsetV,   tune.levelFactor, skin.shadow,     skin.highlight, tune.ratioLowHS,
             tune.ratioLowH, tune.ratioHighH,  tune.ratioHighS, tune.maxH,      tune.maxS,
             tune.maxV,      tune.minH,        tune.minS,       tune.minV,      *handle->param()};
  // The parameters copied above hold the levels that were asked for. These are replaced by the
  // levels that the measurement led to, while the other fields stay as wanted.
  output->stParam.iLevelH = static_cast<int32_t>(tune.levelH);
  output->stParam.iLevelS = static_cast<int32_t>(tune.levelS);
  output->stParam.iLevelV = static_cast<int32_t>(tune.levelV);
  return kOk;
}

int32_t OSCH_GetSkinSegMask(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines, VImage* mask) {
  constexpr int kSide = 200;
  if (!handle || !image || !mask) return kNullArgument;
  imageLog.progress("\t%s Start! with W=%d, H=%d, fmt=X%0x\n", __func__, image->i32Width, image->i32Height,
                    image->u32PixelArrayFormat);
  return run(__func__, [&] { return segmentSkin(*image, outlines, kSide, handle->segmentation, *mask); });
}

int32_t OSCH_Preprocess(SkinColorHandle* handle, const VImage* image, const VOUTLINES* outlines, const VImage* mask) {
  if (!handle || !image) return kNullArgument;
  // Answered before the handle is touched, so a photo measured earlier stays usable after this
  // error.
  if (image->i32Width < 1 || image->i32Height < 1) return kInvalidValue;
  return run(__func__, [&]() -> Status {
    handle->photo = {};  // nothing of the one before, whatever becomes of this one
    const std::vector<Face> faces = facesInside(outlines, *image);
    const SkinScene scene = {*image, faces, maskOf(mask)};
    logStart(imageLog, "OSCH_Preprocess", scene, "= null");
    // A preview that is switched off succeeds before the outlines' point count is checked, so even
    // outlines with too many points bring no error then.
    if (handle->preview && !handle->preview->wanted().bEnabled) return {};
    KELO_RETURN_IF_ERROR(checkPointCount(outlines));
    if (handle->preview) return handle->preview->measure(*image, faces, scene.skin);
    // The parameters of the last photo serve here, as those for this one may not be known yet.
    // OSCH_RunSkinColor settles the levels again with its own.
    return measureSkin(scene, handle->photoParam.value_or(kSkinColorDefaults), handle->photo);
  });
}

int32_t OSCH_RunSkinColor(SkinColorHandle* handle, const VImage* input, VImage* output, const SkinColorParam* param) {
  if (!handle || !input || !output || !param) return kNullArgument;
  imageLog.progress(
      "\t%s Start! %s. With W=%d, H=%d, fmt=X%0x, HSV=(%f, %f, %f), Level=(%d, %d, %d), BackG=%d, Skin=%d\n", __func__,
      kVersion.name, input->i32Width, input->i32Height, input->u32PixelArrayFormat, param->fTargetH, param->fTargetS,
      param->fTargetV, param->iLevelH, param->iLevelS, param->iLevelV, param->iBackgroundContrastLevel,
      param->iSkinContrastLevel);
  const SkinColorParam wanted = withinRange(*param);
  // This comes before the images are checked, so even a run that fails leaves its parameters in a
  // photo handle. A preview handle keeps those it got from OSCH_SetPreviewParam.
  if (!handle->preview) {
    handle->photoParam = wanted;
    settleLevels(wanted, handle->photo);
  }
  return run(__func__, [&]() -> Status {
    KELO_RETURN_IF_ERROR(checkImages(*input, *output));
    // The correction works in place on the output, so the input has to be there first. A disabled
    // correction thus still delivers the unchanged picture.
    copyPlanes(*input, *output);
    // A photo gets its mask as the last step of a successful measurement, so an empty one means
    // that there is nothing to correct with.
    if (!handle->preview && !handle->photo.mask->pu8Data) return Cause::kMissing;
    return wanted.bEnabled ? correctFrame(handle->skin(), wanted, evenPart(*output), handle->preview.has_value())
                           : Status();
  });
}
