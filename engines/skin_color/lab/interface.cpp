/*
 * Wraps the measuring of skin in C functions that answer with status codes. A handle made for
 * video holds a preview, which carries state from call to call: OSCHLAB_SetPreviewParam stores
 * what is wanted, OSCHLAB_Preprocess measures a frame, and OSCHLAB_GetOutputParam reads the
 * outcome. A handle for photos has no preview, so the calls that need one refuse it, and its
 * measurement is dropped but for the status. Measuring and segmenting run inside guarded, which
 * hands back a Status for the log and the caller.
 */
#include <algorithm>
#include <new>
#include <optional>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/lab/measure.h"
#include "engines/skin_color/lab/preview.h"
#include "engines/skin_color/lab/skin_color_log.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/skin_color_lab.h"

using namespace kelo;

struct SkinColorLabHandle {
  std::optional<LabPreview> preview;  // else the handle is for photos, of which it tells only whether they show skin
  // Lives in the handle, so it outlasts the call that fills it and goes with OSCHLAB_Release.
  OwnedBlock segmentation;            // that a caller asked for
};

namespace {

int32_t codeOf(Status status) { return static_cast<int32_t>(resultOf(status)); }

// Faces of which nobody knows the outlines.
std::vector<Face> boxesInside(const VFACES* boxes, const VImage& image) {
  if (!boxes || !boxes->pRects) return {};
  // A negative count becomes 0 instead of a huge size_t, and boxes past FB_MAX_FACES are ignored.
  std::vector<Face> faces(static_cast<size_t>(std::clamp<int>(boxes->iFaceNum, 0, FB_MAX_FACES)));
  for (size_t i = 0; i < faces.size(); ++i) {
    faces[i].box = boxes->pRects[i];
    faces[i] = inside(faces[i], image.i32Width, image.i32Height);
  }
  return faces;
}

}  // namespace

int32_t OSCHLAB_Create(SkinColorLabHandle** handle, int32_t isVideo) {
  if (!handle) return kNullArgument;
  *handle = new (std::nothrow) SkinColorLabHandle;
  if (!*handle) return codeOf(skinColorLog.allocationFailure(1));
  if (isVideo) (*handle)->preview.emplace();
  return kOk;
}

int32_t OSCHLAB_Release(SkinColorLabHandle* handle) {
  // Null is allowed, as delete does nothing for it; callers may release after a failed create.
  delete handle;
  return kOk;
}

int32_t OSCHLAB_GetDefaultParam(SkinColorLabHandle*, SkinColorParam* param) {
  if (!param) return kNullArgument;
  *param = kSkinColorLabDefaults;
  return kOk;
}

int32_t OSCHLAB_SetPreviewParam(SkinColorLabHandle* handle, const SkinColorParam* param) {
  // A handle for photos gets the same answer as a null one.
  if (!handle || !param || !handle->preview) return kNullArgument;
  handle->preview->want(withinRange(*param));
  return kOk;
}

int32_t OSCHLAB_GetOutputParam(SkinColorLabHandle* handle, SkinColorLabOutputParam* output) {
  if (!handle || !output || !handle->preview) return kNullArgument;
  const LabSkin& skin = handle->preview->skin();
  // Only the first face is reported. The offsets are the part of the way to the target that the
  // strength allows: skin at 20, target at 14 and strength 0.5 give -3. Casts to int32_t cut off
  // the fraction.
  const LabFace& face = skin.states[0];
  *output = {.fOffsetA = (face.targetA - face.skinA) * face.colorStrength,
             .fOffsetB = (face.targetB - face.skinB) * face.colorStrength,
             .fShadowLimit = face.shadowLimit,
             .fHighlightLimit = face.highlightLimit,
             .iLumaMin = static_cast<int32_t>(face.lumaMin),
             .iLumaMax = static_cast<int32_t>(face.lumaMax),
             .iLevelL = static_cast<int32_t>(face.toneLevel),
             .fLevelFactor = skin.levelFactor,
             .fTargetA = face.targetA,
             .fTargetB = face.targetB,
             .fTargetL = face.targetL,
             .lLabHist = face.hasHistograms,
             .stParam = handle->preview->wanted()};
  // Copied even when hasHistograms is false; lLabHist passes that flag on. The arrays in the
  // output need room for all bins, since copy checks no bounds.
  std::ranges::copy(face.histogramL, output->aiHistL);
  std::ranges::copy(face.histogramC, output->aiHistC);
  return kOk;
}

int32_t OSCHLAB_GetSkinSegMask(SkinColorLabHandle* handle, const VImage* image, const VOUTLINES* outlines,
                               VImage* mask) {
  if (!handle || !image || !image->ppu8Plane[0] || !outlines || !outlines->pptOutlines || !outlines->pOutConfidence ||
      !mask)
    return kNullArgument;
  if (image->i32Width < 1 || image->i32Height < 1 || outlines->iOutlineNumOneFace < 1 || outlines->iFacesNum < 1)
    return kInvalidValue;
  constexpr int kSide = 320;
  const Status status = guarded([&] { return segmentSkin(*image, outlines, kSide, handle->segmentation, *mask); });
  if (status.ok()) mask->u32PixelArrayFormat = kPixelGray;
  return static_cast<int32_t>(skinColorLog.answer(__func__, status));
}

int32_t OSCHLAB_Preprocess(SkinColorLabHandle* handle, const VImage* image, const VOUTLINES* outlines,
                           const VImage* mask, const VFACES* faces) {
  if (!handle || !image || !image->ppu8Plane[0]) return kNullArgument;
  // Calls for photos get a name of their own, which sets them apart from preview frames in the
  // log.
  const CallTimer timer(skinColorLog, handle->preview ? __func__ : "capture OSCHLAB_Preprocess");
  if (image->i32Width < 1 || image->i32Height < 1) return kInvalidValue;
  const Status status = guarded([&]() -> Status {
    std::vector<Face> found = facesInside(outlines, *image);
    // Boxes stand in only for photos, and only when the outlines gave no face; a preview works
    // from outlines alone.
    if (found.empty() && !handle->preview) found = boxesInside(faces, *image);
    const SkinScene scene = {*image, found, maskOf(mask)};
    logStart(skinColorLog, "OSCHLAB_Preprocess", scene, "inValid");
    // Comes after logStart, so frames are logged even while the effect is off. Nothing is measured
    // then, the preview's last skin stays as it was, and a wrong count of points isn't reported.
    if (handle->preview && !handle->preview->wanted().bEnabled) return {};
    // Has to let null outlines through, since a photo may come with boxes alone.
    KELO_RETURN_IF_ERROR(checkPointCount(outlines));
    if (handle->preview) return handle->preview->measure(*image, found);
    LabSkin photo;
    return measureSkin(scene, {&kSkinColorLabDefaults, 1}, photo);
  });
  return static_cast<int32_t>(timer.end(skinColorLog.answer(__func__, status)));
}
