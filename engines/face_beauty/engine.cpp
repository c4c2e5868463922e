/*
 * Retouches the faces of a frame in two stages. prepare() drops what is known of an earlier image,
 * keeps the faces, works out margins for the frame and makes the eye regions, masks and skin
 * colours that the features need. process() then runs the wanted features one after another over
 * an NV21 picture: the target itself where that will do, otherwise a converted or widened copy
 * that is written back. What was prepared counts places from the margins' corner, so process() has
 * to get a frame of the prepared size, and it knows of no faces until prepare() has run.
 */
#include "engines/face_beauty/engine.h"

#include <algorithm>
#include <vector>

#include "engines/face_beauty/dumps.h"
#include "engines/face_lrot/eye_regions.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/color/yuv420.h"
#include "imagelib/threads/frame_threads.h"
#include "imagelib/threads/probe_section.h"
#include "kelo/ai_skin.h"

using namespace kelo;

namespace {

// Whether VImgFmtTransfer turns NV21 into it, too.
bool isWritable(uint32_t format) { return turnsIntoNv21(format) && format != kPixelBGRA; }

bool isOdd(const VImage& image) { return image.i32Width % 2 != 0 || image.i32Height % 2 != 0; }

// The order decides which cause is returned: an image without its first plane has no pixels
// whatever its format, and the format is judged before hasPixels() looks at the image more
// closely.
Status checkImages(const VImage& source, const VImage& target) {
  if (!source.ppu8Plane[0] || !target.ppu8Plane[0]) return Cause::kNoPixels;
  if (!turnsIntoNv21(source.u32PixelArrayFormat) || !isWritable(target.u32PixelArrayFormat)) return Cause::kUnsupported;
  if (!hasPixels(source) || !hasPixels(target)) return Cause::kNoPixels;
  if (source.i32Width != target.i32Width || source.i32Height != target.i32Height) return Cause::kInvalid;
  // A conversion leaves the last odd row and column out.
  if (isOdd(source) && source.u32PixelArrayFormat != target.u32PixelArrayFormat) return Cause::kInvalid;
  return {};
}

// What is asked for at all. Each feature logs the levels of the faces itself.
void logWishes(const BeautyRequest& request) {
  constexpr std::pair<int32_t FaceBeautyParam::*, const char*> kSwitches[] = {
      {&FaceBeautyParam::bEnableSkinSoften, "\tSkinSoften Enabled.\n"},
      {&FaceBeautyParam::bEnableDespot, "\tDespot Enabled.\n"},
      {&FaceBeautyParam::bEnableEyeShine, "\tEyeShine Enabled\n"},
      {&FaceBeautyParam::bEnableIrisShine, "\tIrisShine Enabled\n"},
      {&FaceBeautyParam::bEnableLipBeauty, "\tLipBeauty Enabled.\n"}};
  for (const auto& [bEnable, line] : kSwitches)
    if (request.enabled(bEnable)) beautyLog.progress("%s", line);
  // Skin colour gets a line only while softening is off, and only the first colour's switch is
  // asked.
  if (request.enabled(&FaceBeautyParam::bEnableSkinSoften)) return;
  beautyLog.progress("SkinSoften Closed!\n ");
  if (request.settings.skinColors[0].bEnabled) beautyLog.progress("\tSkin Color Enabled \n");
}

// An AI-skin engine serves one photo, whatever becomes of that.
struct AISkinRelease {
  // The address of the caller's handle, so that the handle is cleared along with the engine. It is
  // null when no AI skin was set.
  AISkinEngine** const engine;

  ~AISkinRelease() {
    if (!engine) return;
    KELO_TIME_STAGE(beautyLog, "AIFusion_keloAISkinReleaseEngine");
    keloAISkinReleaseEngine(engine);
    beautyLog.progress("AIHandle Released !");
  }
};

bool isAnyWanted(BeautyFeatures features, const BeautyRequest& request) {
  return std::ranges::any_of(features, [&](auto* feature) { return feature->wanted(request); });
}

// No feature finds its way about a face whose points are in an order of their own.
Status checkOutlines(Faces faces) {
  // A face without any points passes, since it has no order that could be misread.
  if (std::ranges::all_of(faces, [](const Face& face) { return face.hasOutline() || face.points.empty(); })) return {};
  beautyLog.error("%s()_[%d], iOutlineNumOneFace != 103 && iOutlineNumOneFace != 95!\n", "OZKFB_Process", __LINE__);
  return Cause::kInvalid;
}

// Takes the frame by value, because frame() leaves the image and the threads to be filled in here.
// The features share one set of pixels, so each works on what those before it have made of them.
Status retouch(BeautyFrame frame, const std::optional<Threads>& threads, const VImage& nv21, BeautyFeatures features) {
  ProbeSection step("init");
  logWishes(frame.request);
  const FrameThreads workers(threads);
  frame.threads = workers;
  frame.image = nv21;
  if (!frame.dumps.empty()) dumpPicture(nv21, frame.dumps + "_inImgSrc");
  // The outlines are checked only if some feature is wanted. An unknown order, such as 68 points,
  // becomes the result but holds no feature back.
  Status firstFailure = isAnyWanted(features, frame.request) ? checkOutlines(frame.request.faces) : Status();
  for (const BeautyFeature* feature : features) {
    if (!feature->wanted(frame.request)) continue;
    step.next(feature->section);
    const Status status = guarded([&] { return feature->run(frame); });
    if (!status.ok()) beautyLog.error("%s Failed! res= %d\n", feature->entry, static_cast<int>(resultOf(status)));
    // Only the first failure is kept, so a complaint about the outlines outranks whatever a
    // feature reports later.
    if (firstFailure.ok()) firstFailure = status;
    if (!frame.dumps.empty() && feature->dumpSuffix) dumpPicture(nv21, frame.dumps + feature->dumpSuffix);
  }
  return firstFailure;
}

}  // namespace

// The faces in the request are a view of faces_, so a frame serves only until the next prepare()
// or forgetImage().
BeautyFrame FaceBeautyEngine::frame(BeautyFindings& findings) const {
  return {.pool = pool,
          .request = requestFor({faces_.begin(), faces_.end()}),
          .corner = margins_.corner(),
          .farMargin = margins_.farMargin(),
          .people = people_.mask(),
          .mattedPeople = people_.matted(),
          .hair = people_.hair(),
          .instances = people_.instances(),
          .skinColor = colors_.hsv(),
          .skinColorLab = colors_.lab(),
          .findings = findings,
          .dumps = processDumps_};
}

BeautyRequest FaceBeautyEngine::requestFor(Faces faces) const {
  // Cut to as many faces as faces_ can hold, so that hasWork() and neededFor() judge the same
  // first faces that takeFaces() will keep.
  return {faces.first(std::min<size_t>(faces.size(), FB_MAX_FACES)), settings};
}

bool FaceBeautyEngine::hasWork(Faces faces) const { return isAnyWanted(beautyFeatures(), requestFor(faces)); }

// Joins the bits of all wanted features. A result of 0 tells prepare() that nothing will be looked
// for in the image, which spares widening it.
uint32_t FaceBeautyEngine::neededFor(Faces faces) const {
  const BeautyRequest request = requestFor(faces);
  uint32_t needs = 0;
  for (const BeautyFeature* feature : beautyFeatures())
    if (feature->wanted(request)) needs |= feature->needs;
  return needs;
}

// Settings, threads and the caller's eyes aren't part of an image and stay.
void FaceBeautyEngine::forgetImage() {
  margins_ = {};
  faces_.count = 0;
  people_.clear();
  colors_.clear();
  imageDumps_.clear();
  processDumps_.clear();
}

Status FaceBeautyEngine::takeFaces(const VImage& image, Faces faces, bool isSeen, OwnedImage& widened) {
  for (const Face& face : faces)
    if (!faces_.add(face)) break;
  const std::span<Face> kept(faces_.begin(), faces_.end());
  // Has to come before the faces are placed below, since the caller's eyes are places in its own
  // image and not counted from the margins' corner.
  if (callersEyes.wereSearched()) callersEyes.writeTo(kept);
  // Widening makes an NV21 picture. An image that can't become one is given no faces here, so that
  // none of them asks for margins; its size is still kept for process() to compare.
  const bool mayGrow = turnsIntoNv21(image.u32PixelArrayFormat);
  margins_ = FrameMargins(image.i32Width, image.i32Height, mayGrow ? kept : Faces());
  for (Face& face : kept) face = margins_.placed(face);
  return margins_.any() && isSeen ? margins_.widen(pool, evenPart(image), widened) : Status();
}

Status FaceBeautyEngine::look(const VImage& image, const Mask& people, const Mask& hair, uint32_t needs,
                              Faces bystanders) {
  constexpr const char* kStage = "OZKFB_PreProcess --- guideMatting and LRot";
  beautyLog.progress("\t%s Start!\n", kStage);
  const CallTimer timer(beautyLog, kStage);
  const std::span<Face> faces(faces_.begin(), faces_.end());
  const FrameThreads workers(needs != 0 ? threads : Threads());
  Status shortage;
  // Logs each failure but remembers only a lack of memory: a mask refused as invalid is logged,
  // the features do without it, and look() still returns success.
  const auto check = [&](const char* name, const Status& status) {
    if (!status.ok()) beautyLog.failure(name, status);
    if (status == Cause::kNoMemory) shortage = Cause::kNoMemory;  // without the code of another family
    return status.ok();
  };
  // One face that is marked as searched rules the search out for all of them.
  if (!callersEyes.wereSearched() && needs & kNeedsEyeRegions && std::ranges::none_of(faces, &Face::eyesSearched))
    check("findEyeRegions", guarded([&] { return findEyeRegions(image, faces, workers); }));

  Status masked, measured;
  if (people) masked = guarded([&] { return people_.take(pool, people, hair, settings.perFaceSkinColor, margins_); });
  const bool mattes = people && masked.ok() && needs & kNeedsMattedPeople;
  const auto measure = [&] {
    if (!(needs & kNeedsSkinColor)) return;
    measured = guarded([&] {
      std::vector<Face> others;
      if (settings.perFaceSkinColor)
        for (const Face& face : bystanders) others.push_back(margins_.placed(face));
      return colors_.measure(settings, image, faces, others, people_);
    });
  };
  // Side by side: neither reads what the other makes.
  parallelFor(workers, 2, [&](int step) {
    // Each step sets a status of its own, masked or measured, so they need no lock between them.
    if (step == 1) return measure();
    if (mattes) masked = guarded([&] { return people_.matte(pool, image, faces); });
  });
  // Colours measured beside a mask that failed may have gone by it. The masks are dropped first,
  // then the second measuring replaces the first status before that is checked.
  if (!check("_setskinSegment", masked)) {
    people_.clear();
    measure();  // without them
  }
  check("SkinColors", measured);
  timer.end();
  return shortage;
}

Status FaceBeautyEngine::prepare(const VImage& image, Faces faces, const Mask& people, uint32_t needs, Faces bystanders,
                                 const Mask& hair) {
  forgetImage();
  const bool dumpsImage = imageDumpsEnabled(), dumpsProcess = processDumpsEnabled();
  // Asked for once, so that both kinds of dump begin with the same path.
  const std::string dumpBase = dumpsImage || dumpsProcess ? newDumpBase() : "";
  if (dumpsImage) imageDumps_ = dumpBase;
  if (dumpsProcess) processDumps_ = dumpBase;

  OwnedImage widened;
  // Without its widened image the engine must not keep faces that are already placed in it, so it
  // ends up as if nothing had been prepared.
  if (const Status status = takeFaces(image, faces, needs != 0, widened); !status.ok()) {
    forgetImage();
    return status;
  }
  const Status status = look(widened->ppu8Plane[0] ? *widened : image, people, hair, needs, bystanders);
  // Comes last, when the masks are final. The image and the faces are dumped as the caller gave
  // them, without margins.
  if (dumpsImage) {
    beautyLog.progress("szFilePath  = %s", dumpBase.c_str());
    beautyLog.progress("szParamPath = %s", (dumpBase + ".txt").c_str());
    dumpPicture(image, dumpBase + "_ImgIn");
    dumpMask(people_.mask(), dumpBase + "_SkinSegment");
    dumpMask(people_.matted(), dumpBase + "_SkinMatted");
    dumpFaces(faces, dumpBase + ".txt");
  }
  return status;
}

Status FaceBeautyEngine::process(const VImage& source, const VImage& target, BeautyFeatures features) const {
  KELO_RETURN_IF_ERROR(checkImages(source, target));
  // The last odd row and column may be missing, since nothing is done to them.
  const auto isSide = [](int side, int ofFrame) { return side == ofFrame || side == (ofFrame & ~1); };
  const bool isFrameOfFaces =
      isSide(target.i32Width, margins_.frameWidth()) && isSide(target.i32Height, margins_.frameHeight());
  if (!faces_.empty() && !isFrameOfFaces) return Cause::kInvalid;
  // From here on every way out releases the engine, a failed conversion included. Images refused
  // above leave it with the caller.
  const AISkinRelease afterwards = {settings.aiSkin};
  if (!imageDumps_.empty() && settings.retouchedFaces.bEnable != 0)
    dumpRetouchedFaces(settings.retouchedFaces, imageDumps_);
  BeautyFindings findings;
  const BeautyFrame frame = this->frame(findings);
  const bool isSameFormat = source.u32PixelArrayFormat == target.u32PixelArrayFormat;
  if (isSameFormat) {  // whatever becomes of the retouch; no conversion reaches a last odd row and column
    copyPlanes(source, target);
    // Leaving here keeps the bytes of a frame that nobody changes, where a way through NV21 and
    // back would shift the colours of a BGR picture.
    if (!isAnyWanted(features, frame.request)) return {};
  }
  const VImage evenTarget = evenPart(target);
  // A single column has no even part: 1 & ~1 is 0.
  if (std::min(evenTarget.i32Width, evenTarget.i32Height) == 0) return Cause::kInvalid;
  if (target.u32PixelArrayFormat == kPixelNV21 && !margins_.any()) {
    if (!isSameFormat) KELO_RETURN_IF_ERROR(convertImage(source, target));
    return retouch(frame, threads, evenTarget, features);
  }

  OwnedImage nv21;
  // Needed without margins too, when the target isn't NV21: this copy is what the features then
  // work on.
  KELO_RETURN_IF_ERROR(margins_.widen(pool, evenPart(source), nv21));
  const Status status = retouch(frame, threads, *nv21, features);
  // Written back even if a feature failed, so that the work of the others isn't lost. The
  // feature's failure is returned before one of the conversion.
  const Status written = convertImage(margins_.frameIn(*nv21), evenTarget);
  return status.ok() ? written : status;
}
