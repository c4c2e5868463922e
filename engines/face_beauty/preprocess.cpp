// What the engine has to know about an image before its frames are processed.
#include "engines/face_beauty/dumps.h"
#include "engines/face_beauty/engine.h"
#include "engines/face_beauty/feature.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/threads/probe_section.h"

using namespace kelo;

namespace {

// Once the caller has used OZKFB_GetLRotParam, which sets the flag, the rotations found there
// stay: that call may come before OZKFB_PreProcess, and clearing them here would lose its result.
void forgetImage(FaceBeautyEngine& engine) {
  engine.faces.clear();
  engine.masks.clear();
  if (!engine.callerRunsLocalRotation) engine.localRotation.clear();
}

// Faces are retouched without a mask too, so only a lack of memory counts as a failure.
int64_t takeMask(FaceBeautyEngine& engine, const VImage& image, const VImage& mask, bool inverted) {
  // Two independent bits, so a mask can be inverted and numbered at once.
  const int kind = (inverted ? SkinMasks::kInverted : 0) | (engine.perFaceSkinColor ? SkinMasks::kNumbered : 0);
  int64_t result = engine.masks.take(engine.pool, mask, kind);
  // Matting works on the mask just taken, so it is left out if taking failed, and result then
  // still holds that first failure for the log. The outlines are the engine's own copy, which must
  // be filled before.
  if (result == kOk) result = engine.masks.matte(engine.pool, image, engine.faces.outlines());
  if (result != kOk) beautyLog.failure("_setskinSegment", result);
  return result == kOutOfMemory ? result : kOk;
}

// segment() and matted() may give null, and their pictures are then left out. The image and the
// faces are written each time.
void dumpImage(const FaceBeautyEngine& engine, const VImage& image, const VFACES& faces, const VOUTLINES& outlines,
               const std::string& base) {
  dumpPicture(image, base + "_ImgIn");
  if (const VBLK* mask = engine.masks.segment()) dumpPicture(VBlk2Img(mask), base + "_SkinSegment");
  if (const VBLK* mask = engine.masks.matted()) dumpPicture(VBlk2Img(mask), base + "_SkinMatted");
  dumpFaces(faces, outlines, base + ".txt");
}

}  // namespace

// Stores what frameOf() later hands to the features, so it has to run before OZKFB_Process for
// each new image. The option and the mask may be null. Past the checks, only takeMask can turn the
// result into a failure.
int64_t OZKFB_PreProcess(FaceBeautyEngine* engine, const VImage* image, const VFACES* faces, const VOUTLINES* outlines,
                         const FBPreProcessOption* option, const VImage* mask) {
  if (engine) forgetImage(*engine);  // also when this image is refused
  if (!engine || !image || !faces || !outlines) {
    beautyLog.error("ERROR ! VNull == pEngine || prtFaces == VNull || pOutlines == VNull");
    return kNullArgument;
  }
  // FB_MAX_FACES itself is still accepted, and so is an image without faces.
  if (faces->iFaceNum > FB_MAX_FACES) {
    beautyLog.error("%s Don't support the face number more than %d\n", __func__, FB_MAX_FACES);
    return kNullArgument;
  }
  if (!hasPixels(*image)) return beautyLog.failure(__func__, kDisabled);

  beautyLog.progress("%s Start! with face=%d, outline=%d, confidence=%d\n", __func__, faces->iFaceNum,
                     outlines->iOutlineNumOneFace, outlines->iConfidNum);
  const CallTimer timer(beautyLog, __func__);
  const ProbeSection section("FaceBeautyPre");
  const bool dumpsImage = imageDumpsEnabled(), dumpsProcess = processDumpsEnabled();
  // The name is made once, so that the dumps of the image and those of its processing share one
  // base. retouch() finds it in processDumps and writes pictures only while that is not empty.
  const std::string dumpBase = dumpsImage || dumpsProcess ? newDumpBase() : "";
  engine->processDumps = dumpsProcess ? dumpBase : "";

  // Has to come before takeMask, whose matting reads the outlines from engine->faces.
  engine->faces.copy(*faces, *outlines, image->i32Width, image->i32Height);
  int64_t result = kOk;
  if (option) {
    if (!engine->callerRunsLocalRotation && (option->bEnableLRot1 || option->bEnableLRot2))
      engine->localRotation.find(engine->pool, *image, *outlines);
    // A mask whose first plane is null counts as no mask, and without bUsingSkinSegment a given
    // mask is ignored.
    if (option->bUsingSkinSegment && mask && mask->ppu8Plane[0])
      result = takeMask(*engine, *image, *mask, option->bInvertSkinSegment != 0);
  }
  if (dumpsImage) dumpImage(*engine, *image, *faces, *outlines, dumpBase);
  return timer.end(result);
}

// Finds the rotations at the caller's wish, for 1 to LROT_MAX_FACES faces. The flag is set before
// the search, so from then on OZKFB_PreProcess neither clears nor searches rotations, even if this
// search fails.
int64_t OZKFB_GetLRotParam(FaceBeautyEngine* engine, const VImage* image, const VOUTLINES* outlines,
                           FBLRotParam* silkworm, FBLRotParam* glasses) {
  if (!engine || !image || !outlines || !silkworm || !glasses) return kNullArgument;
  if (outlines->iFacesNum < 1) {
    beautyLog.error("VFaceOutline_LRot don't support the face number <= 0\n");
    return kNullArgument;
  }
  if (outlines->iFacesNum > LROT_MAX_FACES) {
    beautyLog.error("VFaceOutline_LRot don't support the face number more than %d\n", LROT_MAX_FACES);
    return kNullArgument;
  }
  const CallTimer timer(beautyLog, __func__);
  const ProbeSection section(__func__);
  engine->callerRunsLocalRotation = true;
  const int64_t result = engine->localRotation.find(engine->pool, *image, *outlines);
  // silkworm and glasses are filled only after a successful search; otherwise this function leaves
  // them as the caller had them.
  if (result == kOk)
    engine->localRotation.handOut(outlines->iFacesNum, *silkworm, *glasses);
  else
    beautyLog.error("VFaceOutline_LRot failed with res = %d\n", static_cast<int>(result));
  return timer.end(result);
}

// Checks its arguments for null and hands nothing out: with all of them given it logs a hint,
// writes no mask and still returns kOk.
int64_t OZKFB_GetSkinSegment(FaceBeautyEngine* engine, const void* image, const void*, const void* mask) {
  if (!engine || !image || !mask) return kNullArgument;
  beautyLog.error("don't supported Get skinSegment. User need pass skinsegment mask to OZKFB_PreProcess!\n");
  return kOk;
}
