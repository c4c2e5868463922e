// The masks of a frame: its people as a whole, their skin and hair, and the matting that cuts them out.
#include <algorithm>
#include <cstring>

#include "fenx/base/image_descriptor.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/vision/library_records.h"
#include "fenx/vision/vision_stage.h"
#include "imagelib/base/plane.h"
#include "kelo/resize.h"

namespace kelo {
namespace {

constexpr ZaptQuestion kFindPeople = {kZAPTAbility4SegPortrait, "zaptClientProcess kZAPTAbility4SegPortrait failed!",
                                      ""};
constexpr ZaptQuestion kFindSalientObject = {kZAPTAbility4SegSod, "client->run kZAPTAbility4SegSod failed!", "!segSOD"};
constexpr ZaptQuestion kCutOut = {kZAPTAbility4SegMattingBody, "client->run kZAPTAbility4SegMattingBody failed!",
                                  "res is nullptr!"};

struct PortraitMask {
  uint32_t identifier;
  SegmentationType type;
};
constexpr PortraitMask kPortraitMasks[] = {{kZAPTPortraitBody, kSegBody},
                                           {kZAPTPortraitSkin, kSegSkin},
                                           {kZAPTPortraitHair, kSegHair},
                                           {kZAPTPortraitGrayBody, kSegBodyGray}};

VRECT wholeOf(const VImageF& image) { return {0, 0, image.width, image.height}; }

}  // namespace

const char* segTypeName(int32_t type) {
  constexpr const char* kNames[kSegTypes] = {"body", "skin", "hair", "body_gray", "ins", "matting"};
  return type >= 0 && type < kSegTypes ? kNames[type] : "unknown";
}

int32_t VisionStage::processSeg(const KeloFenxProcParam& frame, bool matting) {
  fenx::ScopeTrace trace;
  mContext.releaseSegImages();  // what stays empty here isn't the last frame's
  if (!mClient.ready()) return kFenxFailed;
  const int32_t result = processPortraitSeg(frame);
  return result == kFenxOk && matting ? processPortraitMatting(frame) : result;
}

int32_t VisionStage::processPortraitSeg(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  const VImageF& image = visionImage(frame);
  mCropBox = wholeOf(image);
  if (mHeads.count + mBodies.count + mContext.detected.faceNum < 1) {
    FENX_LOG(Debug, "use processSOD");
    return processSOD(frame);
  }

  std::vector<ZAPTBody> bodies;
  for (int i = 0; i < mBodies.count; ++i) bodies.push_back({0, mBodies.boxes[i]});
  const ZAPTPortraitInput input = {.frame = libraryFrame(frame), .bodyNum = mBodies.count, .bodies = bodies.data()};
  ZAPTResult* found;
  if (mClient.process(kFindPeople, &input, found) != kFenxOk) return processSOD(frame);

  for (const auto& [identifier, type] : kPortraitMasks) {
    const auto* mask = mClient.data<ZAPTMask>(found, identifier);
    if (!mask) {
      FENX_LOG(Error, "!segBody || !segSkin || !segHair || !segGrayBody");
      return acquireSegImages(image.width / 4, image.height / 4);
    }
    if (const int32_t result = keep(mask->mask, mContext.segImages[type])) {
      FENX_LOG(Error, "acquire seg images failed");
      mContext.releaseSegImages();
      return result;
    }
  }

  const auto* people = mClient.data<ZAPTObjects>(found, kZAPTAbility4SegPortrait);
  if (people && people->isValid && people->objNum > 0 && people->objs) {
    mCropBox = people->objs[0].box;
    FENX_LOG(Info, "procSegPortrait cropBox ltrb %d %d %d %d", mCropBox.left, mCropBox.top, mCropBox.right,
             mCropBox.bottom);
  } else {
    FENX_LOG(Info, "procSegPortrait cropBox not available, use full image %dx%d", image.width, image.height);
  }
  mContext.visionState |= kVisionSegmentation;
  return kFenxOk;
}

// Where no people are known, the body is whatever catches the eye.
int32_t VisionStage::processSOD(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  constexpr uint8_t kThreshold = 128;
  const VImageF& image = visionImage(frame);
  const ZAPTMask* found;
  if (mClient.ask(kFindSalientObject, ZAPTFrameInput{{image, 1.0f, frame.devRotation}, {}}, found) != kFenxOk)
    return acquireSegImages(image.width / 4, image.height / 4);

  if (const int32_t result = acquireSegImages(found->mask.width, found->mask.height)) return result;
  VImageF& gray = *mContext.segImages[kSegBodyGray];
  if (const int32_t result = copyImage(found->mask, gray)) return result;
  return mContext.imageOperations.threshold(VImageF2VImage(gray), VImageF2VImage(*mContext.segImages[kSegBody]), 255, 0,
                                            kThreshold);
}

// Masks without people: all of them 255.
int32_t VisionStage::acquireSegImages(int32_t width, int32_t height) {
  for (const PortraitMask& mask : kPortraitMasks) {
    FenxImage& image = mContext.segImages[mask.type];
    if (const int32_t result = image.create(&mContext.allocator, width, height, kPixelGray)) {
      FENX_LOG(Error, "acquire seg images failed");
      mContext.releaseSegImages();
      return result;
    }
    memset(image->data[0], 255, size_t{image->stride[0]} * height);
  }
  return kFenxOk;
}

int32_t VisionStage::processPortraitMatting(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace;
  const VImageF& image = visionImage(frame);
  std::vector<ZAPTMattingTarget> targets;
  for (int i = 0; i < mContext.detected.faceNum; ++i) targets.push_back({0, mContext.detected.faces[i].faceRect});
  for (int i = 0; i < mHeads.count && targets.size() < kMaxFaces; ++i) targets.push_back({1, mHeads.boxes[i]});
  const auto targetNum = static_cast<int32_t>(targets.size());
  FENX_LOG(Info, "procSegMattingPortrait faceNum %d headNum %d objNum %d", mContext.detected.faceNum, mHeads.count,
           targetNum);

  std::array<ZAPTMattingMask, 3> masks;
  for (const SegmentationType type : {kSegBody, kSegSkin, kSegHair})
    masks[type] = {type, *mContext.segImages[type], image.width, image.height, mCropBox};
  const ZAPTMattingInput input = {.frame = libraryFrame(frame),
                                  .maskNum = masks.size(),
                                  .masks = masks.data(),
                                  .targetNum = targetNum,
                                  .targets = targets.data()};
  const ZAPTMatting* found;
  if (const int32_t result = mClient.ask(kCutOut, input, found)) return result;

  const VRECT& box = found->box;
  FENX_LOG(Debug, "matBody isValid %d mask %s box %s", found->isValid, imageToString(found->mask).c_str(),
           oqe::rectToString(box.left, box.top, box.right, box.bottom).c_str());
  const VImage mask = VImageF2VImage(found->mask);
  FENX_CHECK_OR_RETURN(hasPixels(mask), kFenxFailed);
  FenxImage& matte = mContext.segImages[kSegMatting];
  if (const int32_t result =
          matte.create(&mContext.allocator, box.right - box.left, box.bottom - box.top, kPixelGray)) {
    FENX_LOG(Error, "acquire matting failed");
    return result;
  }
  VImgResize_Bilinear_NEON(mask.ppu8Plane[0], mask.pi32Pitch[0], mask.i32Width, mask.i32Height, matte->data[0],
                           matte->stride[0], matte->width, matte->height, 1);

  mContext.mattingBox = box;
  for (const ZAPTMattingObject& object : libraryList(found->objs, found->objNum, kMaxFaces)) {
    if (object.isValid && object.isBoxValid)
      mContext.mattingObj[mContext.mattingObjNum++] = object.box;
    else
      FENX_LOG(Error, "matting isValid %d isBoxValid %d", object.isValid, object.isBoxValid);
  }
  mContext.mattingValid = true;
  mContext.visionState |= kVisionMatting;
  return kFenxOk;
}

}  // namespace kelo
