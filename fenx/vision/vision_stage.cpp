#include "fenx/vision/vision_stage.h"

#include <algorithm>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/dump_switch.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/vision/fot.h"
#include "fenx/vision/library_records.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

constexpr ZaptQuestion kDetect = {kZAPTAbility4DetMod, "zaptClientProcess kZAPTAbility4DetMod failed!",
                                  "data is nullptr!"};
constexpr ZaptQuestion kFindPoses = {kZAPTAbility4DetFacePose, "zaptClientProcess kZAPTAbility4DetFacePose failed!",
                                     "poseData is nullptr!"};
constexpr ZaptQuestion kFindOutlines = {kZAPTAbility4DetFaceOutline,
                                        "zaptClientProcess kZAPTAbility4DetFaceOutline failed!", "data is nullptr!"};
constexpr ZaptQuestion kFindLips = {kZAPTAbility4SegPortraitLip,
                                    "zaptClientProcess kZAPTAbility4SegPortraitLip failed!", "data is nullptr!"};
constexpr ZaptQuestion kClassify = {kZAPTAbility4ClsFaceAttr, "zaptClientProcess kZAPTAbility4ClsFaceAttr failed!",
                                    "data is nullptr!"};

// The library's coordinates are those of pixel centres.
int32_t pixelOf(float coordinate) { return saturate<int32_t>(double{coordinate} + 0.5); }

void storeOutline(const ZAPTOutline& outline, std::span<const ZAPTPoint> points, FaceEntry& face) {
  constexpr int32_t kEnginePoints = 103;  // the landmarks that the engines know; they come first
  const auto count = static_cast<int32_t>(points.size());
  face.keyPointNum = count;
  std::ranges::transform(points, face.keyPoints, [](ZAPTPoint point) {
    return KeyPoint{pixelOf(point.x), pixelOf(point.y)};
  });
  std::fill_n(face.keyPointsScore, count, 0.0f);
  std::ranges::copy(libraryList(outline.scores, count, count), face.keyPointsScore);
  const auto confidences = libraryList(outline.confidences, outline.confidenceNum, kMaxKeyPointConfs);
  face.keyPointConfsNum = static_cast<int32_t>(confidences.size());
  std::ranges::copy(confidences, face.keyPointConfs);
  face.keyPartNum = 1;
  face.keyPartType[0] = 1;
  face.keyPartPointNum[0] = std::min(count, kEnginePoints);
}

void storePose(const ZAPTPose& pose, FaceEntry& face) {
  face.roll = pose.roll;
  face.yaw = pose.yaw;
  face.pitch = pose.pitch;
  face.keyPoses = {static_cast<float>(pose.roll), static_cast<float>(pose.yaw), static_cast<float>(pose.pitch)};
}

// A face that the library can't judge counts as a statue, which is left as it is.
FaceAttributes attributesOf(const ZAPTTags& object) {
  constexpr uint32_t kAges = 6;
  constexpr int32_t kMaxTags = 64;
  FaceAttributes attributes = {.gender = 1, .statue = 1};
  if (!object.isValid) return attributes;
  for (const ZAPTTag& tag : libraryList(object.tags, object.tagNum, kMaxTags)) {
    FENX_LOG(Debug, "objID %d isValid %d type %d value %d score %f", object.objID, tag.isValid, tag.type, tag.value,
             tag.score);
    if (!tag.isValid) continue;
    if (tag.type == kZAPTTagGender) attributes.gender = tag.value != 0;
    if (tag.type == kZAPTTagStatue) attributes.statue = tag.value != 0;
    if (tag.type == kZAPTTagAge) attributes.age = static_cast<uint32_t>(tag.value) < kAges ? tag.value + 1 : 0;
  }
  return attributes;
}

}  // namespace

VisionStage::VisionStage(FenxContext& context) : mContext(context), mDumpEnable(dumpsEnabled("FenxAlgo", kDumpSteps)) {}

void VisionStage::create(const KeloFenxCreateParam& param) { mClient.create(param, mDumpEnable); }

int32_t VisionStage::processMod(const VImageF& image, float zoom, int32_t rotation) {
  fenx::ScopeTrace trace;
  return once(mContext, kVisionDetection, [&]() -> int32_t {
    forgetFaces();
    const ZAPTObjects* found;
    if (const int32_t result = mClient.ask(kDetect, ZAPTFrameInput{{image, zoom, rotation}, {}}, found)) return result;
    FenxFaceInfo& faces = mContext.detected;
    faces.orientation = rotation;
    if (!found->isValid) return kFenxOk;
    for (const ZAPTObject& object : libraryList(found->objs, found->objNum, kMaxFaces)) {
      const VRECT& box = object.box;
      FENX_LOG(Debug, "mod obj type %d isValid %d ltrb %d %d %d %d", object.type, object.isValid, box.left, box.top,
               box.right, box.bottom);
      if (!object.isValid) continue;
      if (object.type == kZAPTObjectFace) {
        FaceEntry& face = faces.faces[faces.faceNum++];
        face.faceID = object.objID;
        face.faceRect = box;
      }
      if (object.type == kZAPTObjectHead) mHeads.add(box);
      if (object.type == kZAPTObjectBody) mBodies.add(box);
    }
    return kFenxOk;
  });
}

// All but the memory for their outlines.
void VisionStage::forgetFaces() {
  FenxFaceInfo& faces = mContext.detected;
  faces.faceNum = 0;
  faces.silkwormGlassNum = 0;
  for (FaceEntry& face : faces.faces)
    face = {.faceID = kNoFace,
            .keyPoints = face.keyPoints,
            .keyPointsScore = face.keyPointsScore,
            .keyPointConfs = face.keyPointConfs};
  faces.attributes = {};
  faces.lips = {};
  for (FenxImage& image : mContext.lipImages) image.release();
  mHeads.count = mBodies.count = 0;
  mOutlines = {};
}

void VisionStage::forgetResults() {
  forgetFaces();
  mContext.releaseSegImages();
  mContext.visionState = 0;
}

int32_t VisionStage::processOutline(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  FenxFaceInfo& faces = mContext.detected;
  if (faces.faceNum < 1) return kFenxOk;
  return once(mContext, kVisionOutline, [&]() -> int32_t {
    std::array<VRECT, kMaxFaces> rects;
    for (int i = 0; i < faces.faceNum; ++i) rects[i] = faces.faces[i].faceRect;

    const ZAPTPoses* poses;
    const ZAPTPoseInput poseInput = {.frame = libraryFrame(frame), .faceNum = faces.faceNum, .faceRects = rects.data()};
    if (const int32_t result = mClient.ask(kFindPoses, poseInput, poses)) return result;
    const auto poseList = libraryList(poses->objPoses, poses->objNum, faces.faceNum);
    const std::vector<ZAPTPose> known(poseList.begin(), poseList.end());  // the next question replaces the answer

    const ZAPTOutlines* outlines;
    const ZAPTOutlineInput outlineInput = {
        .frame = libraryFrame(frame), .faceNum = faces.faceNum, .faceRects = rects.data()};
    if (const int32_t result = mClient.ask(kFindOutlines, outlineInput, outlines)) return result;
    const auto outlineList = libraryList(outlines->objPtses, outlines->objNum, static_cast<int32_t>(known.size()));
    for (size_t i = 0; i < outlineList.size(); ++i) {
      const ZAPTOutline& outline = outlineList[i];
      const ZAPTPose& pose = known[i];
      FENX_LOG(Debug, "face %zu roll %d yaw %d pitch %d pointNum %d Pt isValid %d pose isValid %d", i, pose.roll,
               pose.yaw, pose.pitch, outline.pointNum, outline.isValid, pose.isValid);
      if (!outline.isValid || !pose.isValid) continue;
      const auto points = libraryList(outline.points, outline.pointNum, kMaxKeyPoints);
      storeOutline(outline, points, faces.faces[i]);
      storePose(pose, faces.faces[i]);
      mOutlines[i].assign(points.begin(), points.end());
    }
    return kFenxOk;
  });
}

// For what takes a close look at each face.
template <class Record>
int32_t VisionStage::askAboutFaces(const ZaptQuestion& question, const KeloFenxProcParam& frame,
                                   const Record*& record) {
  std::vector<ZAPTFace> entries;
  for (int i = 0; i < mContext.detected.faceNum; ++i) {
    const FaceEntry& face = mContext.detected.faces[i];
    entries.push_back({.faceID = face.faceID,
                       .faceRect = face.faceRect,
                       .pointNum = static_cast<int32_t>(mOutlines[i].size()),
                       .points = mOutlines[i].data()});
  }
  const ZAPTFaceInput input = {
      .frame = libraryFrame(frame), .faceNum = mContext.detected.faceNum, .faces = entries.data()};
  return mClient.ask(question, input, record);
}

int32_t VisionStage::processPortraitLipSeg(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  FenxFaceInfo& faces = mContext.detected;
  if (faces.faceNum < 1) return kFenxOk;
  return once(mContext, kVisionLips, [&]() -> int32_t {
    const ZAPTLips* found;
    if (const int32_t result = askAboutFaces(kFindLips, frame, found)) return result;
    dumpImageIfEnabled("fenx_lip_seg_mask", found->mask, mDumpEnable && found->mask.data[0]);
    if (found->objNum != faces.faceNum) {
      FENX_LOG(Error, "data->objNum != faceInfo.faceNum");
      return kFenxOk;
    }
    const auto lips = libraryList(found->objs, found->objNum, faces.faceNum);
    for (size_t i = 0; i < lips.size(); ++i) {
      FenxImage& holder = mContext.lipImages[i];
      if (lips[i].isValid && keep(lips[i].image, holder) == kFenxOk) faces.lips[i] = {*holder, lips[i].box, 0};
    }
    return kFenxOk;
  });
}

int32_t VisionStage::processFaceAttrs(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  FenxFaceInfo& faces = mContext.detected;
  if (faces.faceNum < 1) return kFenxOk;
  return once(mContext, kVisionAttributes, [&]() -> int32_t {
    const ZAPTAttributes* found;
    if (const int32_t result = askAboutFaces(kClassify, frame, found)) return result;
    std::ranges::transform(libraryList(found->objTags, found->faceNum, kMaxFaces), faces.attributes.begin(),
                           attributesOf);
    return kFenxOk;
  });
}

int32_t VisionStage::processFot(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  return once(mContext, kVisionTracking, [&] { return FenxFOT::process(visionImage(frame), mContext.detected); });
}

// Copies an image of the library into one of the context's.
int32_t VisionStage::keep(const VImageF& image, FenxImage& holder) {
  int32_t result = holder.create(&mContext.allocator, image.width, image.height, image.format);
  if (result == kFenxOk) result = copyImage(image, *holder);
  if (result != kFenxOk) holder.release();
  return result;
}

}  // namespace kelo
