#include "engines/face_beauty/engine.h"

#include <algorithm>
#include <memory>

#include "engines/face_beauty/dumps.h"
#include "engines/face_lrot/eye_regions.h"
#include "face_model/face_outline.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/color/yuv420.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/threads/frame_threads.h"
#include "imagelib/threads/probe_section.h"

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

Status retouch(BeautyFrame frame, const std::optional<Threads>& threads, const VImage& nv21, BeautyFeatures features) {
  ProbeSection step("init");
  const auto ownThreads = threads ? nullptr : std::make_unique<FrameThreads>();
  BeautyFindings findings;
  frame.threads = ownThreads ? *ownThreads : *threads;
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
          .corner = margins_.corner(),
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
  margins_ = {};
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
    if (!faces_.add(face)) break;
  const std::span<Face> kept(faces_.begin(), faces_.end());
  if (localRotation.isCallers()) localRotation.writeTo(kept);
  OwnedImage widened;
  VImage whole = image;
  const bool mayGrow = turnsIntoNv21(image.u32PixelArrayFormat);
  margins_ = FrameMargins(image.i32Width, image.i32Height, mayGrow ? kept : Faces());
  if (margins_.any()) {
    if (const Status status = margins_.widen(pool, evenPart(image), widened); !status.ok()) {
      forgetImage();
      return status;
    }
    whole = *widened;
  }
  for (Face& face : kept) {
    if (face.hasOutline() && isHardlySeen(face, image.i32Width, image.i32Height))
      std::ranges::fill(face.confidences, 0.0f);
    face = inside(margins_.moved(face), whole.i32Width, whole.i32Height);
  }
  if (!localRotation.isCallers() && needs & kNeedsEyeRegions && std::ranges::none_of(kept, &Face::eyesSearched))
    if (const Status status = findEyeRegions(whole, kept); !status.ok()) beautyLog.failure("findEyeRegions", status);

  Status status;
  if (people) {
    status = masks_.take(pool, people, settings.perFaceSkinColor, margins_);
    if (status.ok() && needs & kNeedsMattedSkin) status = masks_.matte(pool, whole, kept);
    if (!status.ok()) beautyLog.failure("_setskinSegment", status);
  }
  if (needs & kNeedsSkinColor)
    if (const Status measured = colors_.measure(settings, whole, kept, masks_); status.ok()) status = measured;
  if (dumpsImage) {
    dumpPicture(image, dumpBase + "_ImgIn");
    dumpMask(masks_.segment(), dumpBase + "_SkinSegment");
    dumpMask(masks_.matted(), dumpBase + "_SkinMatted");
    dumpFaces(faces, dumpBase + ".txt");
  }
  return status == Cause::kNoMemory ? status : Status();
}

Status FaceBeautyEngine::process(const VImage& source, const VImage& target, BeautyFeatures features) const {
  KELO_RETURN_IF_ERROR(checkImages(source, target));
  if (!imageDumps_.empty() && settings.retouchedFaces.bEnable != 0)
    dumpRetouchedFaces(settings.retouchedFaces, imageDumps_);
  const bool isFrameOfFaces = target.i32Width == margins_.frameWidth() && target.i32Height == margins_.frameHeight();
  if (!faces_.empty() && !isFrameOfFaces) return Cause::kInvalid;
  const BeautyFrame frame = this->frame();
  const bool sameFormat = source.u32PixelArrayFormat == target.u32PixelArrayFormat;
  if (sameFormat && std::ranges::none_of(features, [&](auto* feature) { return feature->wanted(frame); })) {
    copyPlanes(source, target);
    return {};
  }
  const VImage evenTarget = evenPart(target);
  if (target.u32PixelArrayFormat == kPixelNV21 && !margins_.any()) {
    KELO_RETURN_IF_ERROR(convertImage(source, target));
    return retouch(frame, threads, evenTarget, features);
  }

  OwnedImage nv21;
  KELO_RETURN_IF_ERROR(margins_.widen(pool, evenPart(source), nv21));
  if (isOdd(source)) copyPlanes(source, target);  // for the last row and column, which no conversion reaches
  const Status status = retouch(frame, threads, *nv21, features);
  const Status written = convertImage(margins_.frameIn(*nv21), evenTarget);
  return status.ok() ? written : status;
}
