/*
 * Puts questions about a frame to the recognition library and copies what must last of each answer
 * into the context's Vision and the stage's own buffers. processMod comes first, since its face
 * boxes are the input of the outline, lip and attribute steps; processOutline then leaves its
 * points in outlines_ for the other two. These four go through once, which marks a success in
 * done_, so a repeat asks nothing and a failure can be tried again. forgetResults clears the marks
 * together with the results. placeInFrame finally carries the results from the searched image over
 * to the frame's source image.
 */
#include "fenx/vision/vision_stage.h"

#include <algorithm>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/eye_search.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "fenx/vision/library_records.h"
#include "imagelib/base/saturate.h"
#include "imagelib/outline/outline_record.h"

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

// What lasts of an outline when the next question replaces the answer. One with a point that can't be is no outline.
struct FoundOutline {
  explicit FoundOutline(const ZAPTOutline& outline) : isValid(outline.isValid != 0) {
    const auto list = libraryList(outline.points, outline.pointNum, kMaxKeyPoints);
    points.assign(list.begin(), list.end());
    const auto count = static_cast<int32_t>(points.size());
    // Asks for as many scores as there are points, whatever the library says about its scores, so
    // the two lists can't drift apart.
    scores.assign(libraryList(outline.scores, count, count));
    std::ranges::transform(scores, scores.begin(), numberOf);
    confidences.assign(libraryList(outline.confidences, outline.confidenceNum, kMaxKeyPointConfs));
    std::ranges::transform(confidences, confidences.begin(), confidenceOf);
    // Looks at the points as copied, so only those within kMaxKeyPoints count. A single bad one is
    // enough to give up the outline.
    if (!std::ranges::all_of(points, [](ZAPTPoint point) { return isPlace({point.x, point.y}); })) isValid = false;
  }

  bool isValid;
  std::vector<ZAPTPoint> points;
  List<float, kMaxKeyPoints> scores;
  List<float, kMaxKeyPointConfs> confidences;
};

// The outline must be valid, which processOutline checks first.
void store(const FoundOutline& outline, const ZAPTPose& pose, Face& face) {
  const auto count = static_cast<int32_t>(outline.points.size());
  // One count for both lists, as exchangeFace relies on when it stores only that of the points.
  face.points.count = face.scores.count = count;
  // Rounds to the nearest pixel: 99.4 becomes 99.9 and is cut to 99, 99.6 becomes 100.1 and is cut
  // to 100.
  std::ranges::transform(outline.points, face.points.begin(), [](ZAPTPoint point) {
    return Pixel{pixelOf(point.x), pixelOf(point.y)};
  });
  std::ranges::copy(outline.scores, face.scores.begin());
  face.confidences.assign(outline.confidences);
  face.landmarks = namedPoints(count);
  int angle = 0;
  // This order, roll, yaw, pitch, is the one in which exchangeFace stores and reads the pose.
  for (const int32_t degrees : {pose.roll, pose.yaw, pose.pitch})
    face.pose[angle++] = angleOf(static_cast<float>(degrees));
}

// A face that the library can't judge counts as a statue, which is left as it is.
FaceAttributes attributesOf(int face, const ZAPTTags& object) {
  constexpr uint32_t kAges = 6;
  constexpr int32_t kMaxTags = 64;
  // These values also stand for a valid object that lacks the tag in question.
  FaceAttributes attributes = {.gender = 1, .statue = 1};
  if (!object.isValid) return attributes;
  for (const ZAPTTag& tag : libraryList(object.tags, object.tagNum, kMaxTags)) {
    FENX_LOG(Debug, "faces[%-2d] objID %d isValid %d type %d value %d score %f", face, object.objID, tag.isValid,
             tag.type, tag.value, tag.score);
    if (!tag.isValid) continue;
    if (tag.type == kZAPTTagGender) attributes.gender = tag.value != 0;
    if (tag.type == kZAPTTagStatue) attributes.statue = tag.value != 0;
    // Ages 0 to 5 are kept as 1 to 6, which leaves 0 for an unknown one. The cast turns a negative
    // value into a huge one, so a single comparison covers both ends: -1 becomes 4294967295 and
    // gives 0.
    if (tag.type == kZAPTTagAge) attributes.age = static_cast<uint32_t>(tag.value) < kAges ? tag.value + 1 : 0;
  }
  return attributes;
}

}  // namespace

// Whether dumps are on is asked here once, so they have to be switched on before the stage is
// made.
VisionStage::VisionStage(FenxContext& context) : context_(context), dumpEnable_(dumpsEnabled("FenxAlgo", kDumpSteps)) {}

void VisionStage::create(const KeloFenxCreateParam& param) { client_.create(param, dumpEnable_); }

// Runs take unless the step has already succeeded. After a failure the mark stays unset and the
// next call runs take again, so take must be able to start over from whatever it left behind.
template <class Take>
Status VisionStage::once(Step step, Take take) {
  if (done_ & step) return {};
  const Status status = take();
  if (status.ok()) done_ |= step;
  return status;
}

Status VisionStage::processMod(const VImageF& image, float zoom, int32_t rotation) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processMod(const VImageF &, float, int)");
  // An earlier detection isn't repeated for an image of another size; its boxes are scaled
  // instead. Found at 800x1000 and asked again at 400x500, a box from 100 to 200 becomes 50 to
  // 100. The old size is needed for this, so it is replaced only afterwards.
  if (done_ & kDetection) placeDetected({detectedWidth_, detectedHeight_, image.width, image.height});
  detectedWidth_ = image.width;
  detectedHeight_ = image.height;
  return once(kDetection, [&]() -> Status {
    forgetFaces();
    const ZAPTObjects* found = nullptr;
    const Status status = client_.ask(kDetect, ZAPTFrameInput{{image, zoom, rotation}, {}}, found);
    KELO_RETURN_IF_ERROR(status);
    FENX_LOG(Debug, "data %p data->isValid %p %d objs %p data->objNum %d", found, &found->isValid, found->isValid,
             found->objs, found->objNum);
    Vision& vision = *context_.vision;
    vision.orientation = rotation;
    // An answer that isn't valid counts as a frame without people, not as a failure, so the
    // question isn't asked again.
    if (!found->isValid) return {};
    int number = 0;
    for (const ZAPTObject& object : libraryList(found->objs, found->objNum, kMaxFaces)) {
      const VRECT box = withinReach(object.box);
      FENX_LOG(Debug, "mod obj %d, type %d isValid %d ltrb %d %d %d %d", number, object.type, object.isValid, box.left,
               box.top, box.right, box.bottom);
      ++number;
      // One list holds faces, heads and bodies together. Unusable entries are skipped after the
      // counter has moved, so the log shows places in the answer.
      if (!object.isValid) continue;
      if (object.type == kZAPTObjectFace) vision.faces.add({.id = object.objID, .box = box});
      if (object.type == kZAPTObjectHead) heads_.add(box);
      if (object.type == kZAPTObjectBody) bodies_.add(box);
    }
    return {};
  });
}

void VisionStage::placeDetected(const Rescale& scale) {
  for (Face& face : context_.vision->faces) face.box = scale(face.box);
  for (Boxes* boxes : {&heads_, &bodies_})
    for (VRECT& box : *boxes) box = scale(box);
}

// The lips of the faces refer to pixels in lips_, and outlines_ is indexed by face, so all of it
// goes together. Vision must exist.
void VisionStage::forgetFaces() {
  context_.vision->faces = {};
  context_.vision->wanted = 0;
  for (ImageBuffer& image : lips_) image.release();
  heads_.count = bodies_.count = 0;
  outlines_ = {};
}

// Also works before Vision exists, as both halves check for it. Without the reset of done_, the
// steps would take the emptied results for finished ones.
void VisionStage::forgetResults() {
  if (context_.vision) forgetFaces();
  forgetMasks();
  done_ = 0;
}

Status VisionStage::processOutline(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processOutline(const KeloFenxProcParam &)");
  auto& faces = context_.vision->faces;
  // Returns before once, so the step isn't marked as done and still runs if faces turn up later.
  if (faces.empty()) return {};
  return once(kOutline, [&]() -> Status {
    // Only the first faces.count entries are set. Both questions point at this array, so it must
    // outlive them.
    std::array<VRECT, kMaxFaces> rects;
    std::ranges::transform(faces, rects.begin(), &Face::box);

    const ZAPTOutlines* outlines = nullptr;
    const ZAPTOutlineInput outlineInput = {
        .frame = libraryFrame(frame), .faceNum = faces.count, .faceRects = rects.data()};
    KELO_RETURN_IF_ERROR(client_.ask(kFindOutlines, outlineInput, outlines));
    FENX_LOG(Debug, "data %p objPtses %p data->objNum %d isValid %d", outlines, outlines->objPtses, outlines->objNum,
             outlines->isValid);
    const auto outlineList = libraryList(outlines->objPtses, outlines->objNum, faces.count);
    // Has to happen before the poses are asked for, since that answer takes the place of this one.
    std::vector<FoundOutline> found(outlineList.begin(), outlineList.end());

    const ZAPTPoses* poses = nullptr;
    const ZAPTPoseInput poseInput = {.frame = libraryFrame(frame), .faceNum = faces.count, .faceRects = rects.data()};
    KELO_RETURN_IF_ERROR(client_.ask(kFindPoses, poseInput, poses));
    FENX_LOG(Debug, "poseData %p objPoses %p data->objNum %d isValid %d", poses, poses->objPoses, poses->objNum,
             poses->isValid);
    // Limited to the number of outlines, which keeps found[i] in range below. Face, outline and
    // pose belong together by their place alone.
    const auto poseList = libraryList(poses->objPoses, poses->objNum, static_cast<int32_t>(found.size()));
    for (size_t i = 0; i < poseList.size(); ++i) {
      FoundOutline& outline = found[i];
      const ZAPTPose& pose = poseList[i];
      const bool isKnown = outline.isValid && pose.isValid;
      FENX_LOG(Debug, "face %zu roll %d yaw %d pitch %d pointNum %zu partNum %d Pt isValid %d pose isValid %d", i,
               pose.roll, pose.yaw, pose.pitch, outline.points.size(), isKnown, outline.isValid, pose.isValid);
      // A face needs both an outline and a pose. Lacking either, it keeps its box and has no
      // points in outlines_.
      if (!isKnown) continue;
      // Must come before the move, which takes the points away.
      store(outline, pose, faces.items[i]);
      outlines_[i] = std::move(outline.points);
    }
    return {};
  });
}

// For what takes a close look at each face.
template <class Record>
Status VisionStage::askAboutFaces(const ZaptQuestion& question, const KeloFenxProcParam& frame, const Record*& record) {
  std::vector<ZAPTFace> entries;
  for (const Face& face : context_.vision->faces) {
    // The number of entries so far is the index of this face. A face without an outline is sent
    // with 0 points.
    const std::vector<ZAPTPoint>& points = outlines_[entries.size()];
    entries.push_back({.faceID = face.id,
                       .faceRect = face.box,
                       .pointNum = static_cast<int32_t>(points.size()),
                       .points = points.data()});
  }
  const ZAPTFaceInput input = {
      .frame = libraryFrame(frame), .faceNum = static_cast<int32_t>(entries.size()), .faces = entries.data()};
  return client_.ask(question, input, record);
}

Status VisionStage::processPortraitLipSeg(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processPortraitLipSeg(const KeloFenxProcParam &)");
  auto& faces = context_.vision->faces;
  if (faces.empty()) return {};
  return once(kLips, [&]() -> Status {
    const ZAPTLips* found = nullptr;
    KELO_RETURN_IF_ERROR(askAboutFaces(kFindLips, frame, found));
    FENX_LOG(Debug, "SegPortraitLip data %p isValid %d objNum %d", found, found->isValid, found->objNum);
    if (found->mask.data[0])
      dumpImageIfEnabled("fenx_lip_seg_mask", found->mask, dumpEnable_);
    else
      FENX_LOG(Warning, "data %p data->mask.data[0] %p", found, found->mask.data[0]);
    // With another number of objects there is no telling whose lips are whose, so none are taken.
    // The step still counts as done and isn't repeated.
    if (found->objNum != faces.count) {
      FENX_LOG(Error, "data->objNum != faceInfo.faceNum");
      return {};
    }
    const auto lips = libraryList(found->objs, found->objNum, faces.count);
    for (size_t i = 0; i < lips.size(); ++i) {
      if (!lips[i].isValid) continue;
      const Status status = keep(lips[i].image, lips_[i]);
      // Only a lack of memory fails the step, so that it can be tried again. An image that can't
      // be kept for another reason costs just this face its lips.
      if (status == Cause::kNoMemory) return status;
      // The view refers to the copy in lips_, not to the library's image, which the next answer
      // replaces.
      if (status.ok()) faces.items[i].lips = {plane(*lips_[i]), withinReach(lips[i].box), 255};
    }
    return {};
  });
}

Status VisionStage::processFaceAttrs(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processFaceAttrs(const KeloFenxProcParam &)");
  auto& faces = context_.vision->faces;
  if (faces.empty()) return {};
  return once(kAttributes, [&]() -> Status {
    const ZAPTAttributes* found = nullptr;
    KELO_RETURN_IF_ERROR(askAboutFaces(kClassify, frame, found));
    FENX_LOG(Debug, "data %p data->objTags %p data->faceNum %d", found, found->objTags, found->faceNum);
    int face = 0;
    // Tags belong to faces by place. If the answer is shorter than the list of faces, the
    // remaining ones keep the attributes they had.
    for (const ZAPTTags& tags : libraryList(found->objTags, found->faceNum, faces.count)) {
      faces[face].attributes = attributesOf(face, tags);
      ++face;
    }
    return {};
  });
}

Status VisionStage::processFot(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processFot(const KeloFenxProcParam &)");
  auto& faces = context_.vision->faces;
  // No mark in done_ covers this step, so each call hands all faces to searchEyes.
  return searchEyes(VImageF2VImage(visionImage(frame)), {faces.begin(), faces.end()}, context_.threads);
}

// Meant to run once per set of results, as nothing records that it ran: after a search at half
// size, 100 becomes 200, and a second call would make it 400. heads_ and bodies_ stay in pixels of
// the searched image.
void VisionStage::placeInFrame(const KeloFenxProcParam& frame) {
  const Rescale scale(visionImage(frame), frame.srcImg);
  if (scale.isNone()) return;
  Vision& vision = *context_.vision;
  for (Face& face : vision.faces) face = scale(face);
  for (FoundMask& mask : vision.masks) mask.area = scale(mask.area);
  for (VRECT& box : vision.matted) box = scale(box);
}

// Copies an image of the library into one that stays.
Status VisionStage::keep(const VImageF& image, ImageBuffer& holder) {
  // The holder takes on the size and format of the image. If creating or copying fails it is
  // released, so callers find either a whole image or none, and what it held before is gone.
  Status status = holder.create(&context_.allocator, image.width, image.height, image.format);
  if (status.ok()) status = copyImage(VImageF2VImage(image), *holder);
  if (!status.ok()) holder.release();
  return status;
}

}  // namespace kelo
