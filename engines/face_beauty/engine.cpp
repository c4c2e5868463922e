#include "engines/face_beauty/engine.h"

#include <algorithm>

#include "engines/face_beauty/dumps.h"
#include "engines/face_lrot/eye_regions.h"
#include "face_model/face_outline.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/color/yuv420.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/threads/frame_threads.h"
#include "imagelib/threads/probe_section.h"
#include "kelo/color.h"

using namespace kelo;

namespace {

// Whether VImgFmtTransfer turns NV21 into it, too.
bool isWritable(uint32_t format) { return turnsIntoNv21(format) && format != kPixelBGRA; }

bool isOdd(const VImage& image) { return image.i32Width % 2 != 0 || image.i32Height % 2 != 0; }

Status checkImages(const VImage& source, const VImage& target) {
  if (!source.ppu8Plane[0] || !target.ppu8Plane[0]) return Cause::kNoPixels;
  if (!turnsIntoNv21(source.u32PixelArrayFormat) || !isWritable(target.u32PixelArrayFormat)) return Cause::kUnsupported;
  if (!hasPixels(source) || !hasPixels(target)) return Cause::kNoPixels;
  if (source.i32Width != target.i32Width || source.i32Height != target.i32Height) return Cause::kInvalid;
  // A conversion leaves the last odd row and column out.
  if (isOdd(source) && source.u32PixelArrayFormat != target.u32PixelArrayFormat) return Cause::kInvalid;
  return {};
}

// Faces that the image doesn't show whole count as doubtful, which no feature touches. They keep their places in the
// list, since their levels go by them.
void doubtHiddenFaces(const VImage& image, std::span<Face> faces) {
  for (Face& face : faces) {
    if (areInside(face.outline(), image.i32Width, image.i32Height)) continue;
    face = inside(face, image.i32Width, image.i32Height);
    std::ranges::fill(face.confidences, 0.0f);
  }
}

Status retouch(BeautyFrame frame, const std::optional<Threads>& threads, const VImage& nv21, BeautyFeatures features) {
  ProbeSection step("init");
  std::optional<FrameThreads> ownThreads;
  BeautyFindings findings;
  frame.threads = threads ? *threads : ownThreads.emplace();
  frame.image = nv21;
  frame.findings = &findings;
  if (!frame.dumps.empty()) dumpPicture(nv21, frame.dumps + "_inImgSrc");
  Status firstFailure;
  for (const BeautyFeature* feature : features) {
    if (!feature->wanted(frame)) continue;
    step.next(feature->section);
    const Status status = feature->run(frame);
    if (!status.ok()) beautyLog.error("%s Failed! res= %d\n", feature->entry, static_cast<int>(resultOf(status)));
    if (firstFailure.ok()) firstFailure = status;
    if (!frame.dumps.empty() && feature->dumpSuffix) dumpPicture(nv21, frame.dumps + feature->dumpSuffix);
  }
  return firstFailure;
}

}  // namespace

BeautyFrame FaceBeautyEngine::frame() const {
  return {.pool = pool,
          .faces = {faces_.begin(), faces_.end()},
          .settings = &settings,
          .skinSegment = masks_.segment(),
          .mattedSkin = masks_.matted(),
          .instances = masks_.instances(),
          .skinColor = colors_.hsv(),
          .skinColorLab = colors_.lab(),
          .dumps = processDumps_};
}

BeautyFrame FaceBeautyEngine::planFor(Faces faces) const {
  return {.faces = faces.first(std::min<size_t>(faces.size(), FB_MAX_FACES)), .settings = &settings};
}

bool FaceBeautyEngine::hasWork(Faces faces) const {
  const BeautyFrame frame = planFor(faces);
  return std::ranges::any_of(beautyFeatures(), [&](auto* feature) { return feature->wanted(frame); });
}

uint32_t FaceBeautyEngine::neededFor(Faces faces) const {
  const BeautyFrame frame = planFor(faces);
  uint32_t needs = 0;
  for (const BeautyFeature* feature : beautyFeatures())
    if (feature->wanted(frame)) needs |= feature->needs;
  return needs;
}

void FaceBeautyEngine::forgetImage() {
  faces_.count = 0;
  masks_.clear();
  colors_.clear();
  imageDumps_.clear();
  processDumps_.clear();
}

Status FaceBeautyEngine::prepare(const VImage& image, Faces faces, const Mask& people, uint32_t needs) {
  forgetImage();
  const bool dumpsImage = imageDumpsEnabled(), dumpsProcess = processDumpsEnabled();
  const std::string dumpBase = dumpsImage || dumpsProcess ? newDumpBase() : "";
  if (dumpsImage) imageDumps_ = dumpBase;
  if (dumpsProcess) processDumps_ = dumpBase;

  for (const Face& face : faces)
    if (!faces_.add(inside(face, image.i32Width, image.i32Height))) break;
  const std::span<Face> kept(faces_.begin(), faces_.end());
  if (localRotation.isCallers())
    localRotation.writeTo(kept);
  else if (needs & kNeedsEyeRegions && std::ranges::none_of(kept, &Face::eyesSearched))
    if (const Status status = findEyeRegions(image, kept); !status.ok()) beautyLog.failure("findEyeRegions", status);

  Status status;
  if (people) {
    status = masks_.take(pool, people, settings.perFaceSkinColor);
    if (status.ok() && needs & kNeedsMattedSkin) status = masks_.matte(pool, image, kept);
    if (!status.ok()) beautyLog.failure("_setskinSegment", status);
  }
  if (needs & kNeedsSkinColor) colors_.measure(settings, image, kept, masks_);
  if (dumpsImage) {
    dumpPicture(image, dumpBase + "_ImgIn");
    if (const VBLK* mask = masks_.segment()) dumpPicture(VBlk2Img(mask), dumpBase + "_SkinSegment");
    if (const VBLK* mask = masks_.matted()) dumpPicture(VBlk2Img(mask), dumpBase + "_SkinMatted");
    dumpFaces(faces, dumpBase + ".txt");
  }
  return status == Cause::kNoMemory ? status : Status();
}

Status FaceBeautyEngine::process(const VImage& source, const VImage& target, BeautyFeatures features) const {
  KELO_RETURN_IF_ERROR(checkImages(source, target));
  if (!imageDumps_.empty() && settings.retouchedFaces.bEnable != 0)
    dumpRetouchedFaces(settings.retouchedFaces, imageDumps_);
  BeautyFrame frame = this->frame();
  List<Face, FB_MAX_FACES> faces = faces_;
  doubtHiddenFaces(target, {faces.begin(), faces.end()});
  frame.faces = {faces.begin(), faces.end()};
  const bool sameFormat = source.u32PixelArrayFormat == target.u32PixelArrayFormat;
  if (sameFormat && std::ranges::none_of(features, [&](auto* feature) { return feature->wanted(frame); })) {
    copyPlanes(source, target);
    return {};
  }
  VImage evenTarget = evenPart(target);
  if (target.u32PixelArrayFormat == kPixelNV21) {
    VImage whole = target;
    VImgFmtTransfer(&source, &whole);
    return retouch(frame, threads, evenTarget, features);
  }

  OwnedImage nv21;
  KELO_RETURN_IF_ERROR(nv21.create(pool, evenTarget.i32Width, evenTarget.i32Height, kPixelNV21));
  if (isOdd(source)) copyPlanes(source, target);  // for the last row and column, which no conversion reaches
  const VImage evenSource = evenPart(source);
  VImgFmtTransfer(&evenSource, nv21.get());
  const Status status = retouch(frame, threads, *nv21, features);
  VImgFmtTransfer(nv21.get(), &evenTarget);
  return status;
}
