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
#include "imagelib/outline/outline_record.h"

namespace kelo {
namespace {

constexpr ZaptQuestion kFindPeople = {kZAPTAbility4SegPortrait, "zaptClientProcess kZAPTAbility4SegPortrait failed!",
                                      ""};
constexpr ZaptQuestion kFindSalientObject = {kZAPTAbility4SegSod, "client->run kZAPTAbility4SegSod failed!", "!segSOD"};
constexpr ZaptQuestion kCutOut = {kZAPTAbility4SegMattingBody, "client->run kZAPTAbility4SegMattingBody failed!",
                                  "res is nullptr!"};

// Ties a record in the library's answer to the slot that its mask takes in masks_ and in the masks
// of Vision.
struct PortraitMask {
  uint32_t identifier;
  SegmentationType type;
  uint8_t subject;  // the sample value on what it names; some phones have the skin's the other way round
};
// processPortraitSeg, acquireSegImages and publishMasks all walk this table, so an entry added
// here is required of the library's answer, blanked when nothing is known, and published with its
// subject.
constexpr PortraitMask kPortraitMasks[] = {{kZAPTPortraitBody, kSegBody, 0},
                                           {kZAPTPortraitSkin, kSegSkin, 255},
                                           {kZAPTPortraitHair, kSegHair, 255},
                                           {kZAPTPortraitGrayBody, kSegBodyGray, 0}};
// showsNothing recognises this value, so what acquireSegImages fills must stay in step with it.
constexpr uint8_t kUnknown = 255;  // all over a mask for which nothing was found

// Comparing a row with itself one byte further on proves all its samples equal: at a width of 4 it
// checks the pairs 0-1, 1-2 and 2-3. The first samples then tie the rows together. Bytes past the
// width of a row don't count. The mask needs at least one column and one row.
bool hasOneValue(ConstPlane mask) {
  for (int y = 0; y < mask.height; ++y) {
    const uint8_t* row = mask.row(y);
    if (row[0] != mask.row(0)[0] || memcmp(row, row + 1, mask.width - 1) != 0) return false;
  }
  return true;
}

// A skin mask of a single value tells nothing, whichever value it is, since either may stand for
// skin. Other masks are empty only when they hold kUnknown throughout: a body mask of nothing but
// 0 is found, and says that the body fills the frame.
bool showsNothing(ConstPlane mask, SegmentationType type) {
  return !mask.data || (hasOneValue(mask) && (type == kSegSkin || mask.row(0)[0] == kUnknown));
}

// The value that is found in faces rather than beside them. A look at every few pixels tells.
uint8_t skinValue(ConstPlane mask, Faces faces, const VImageF& image) {
  constexpr int kLooks = 256;
  // A mask 1000 wide and 750 high gives 1000 / 256 + 1 = 4, which makes 250 looks across. The 1
  // keeps the step above 0 for masks smaller than kLooks.
  const int step = std::max(mask.width, mask.height) / kLooks + 1;
  const auto isIn = [](const VRECT& box, int64_t x, int64_t y) {
    return x >= box.left && x < box.right && y >= box.top && y < box.bottom;
  };
  // Indexed by isFace. 64 bits also leave room for the products in the last line.
  int64_t sums[2] = {}, counts[2] = {};  // beside the faces and in them
  for (int y = 0; y < mask.height; y += step)
    for (int x = 0; x < mask.width; x += step) {
      // The face boxes are in pixels of the image, while the mask may be smaller, so each look is
      // carried over to the image before it is compared with them.
      const int64_t imageX = int64_t{x} * image.width / mask.width, imageY = int64_t{y} * image.height / mask.height;
      const bool isFace = std::ranges::any_of(faces, [&](const Face& face) { return isIn(face.box, imageX, imageY); });
      sums[isFace] += mask.row(y)[x];
      ++counts[isFace];
    }
  // Compares the two averages, multiplied out so that an empty side needs no division. With 10
  // looks in faces that sum to 300 and 90 beside them that sum to 18000, 300 * 90 = 27000 is less
  // than 18000 * 10 = 180000, so skin is 0. Without faces, or with nothing but faces, both
  // products are 0 and the answer is 255.
  return sums[1] * counts[0] < sums[0] * counts[1] ? 0 : 255;
}

VRECT wholeOf(const VImageF& image) { return {0, 0, image.width, image.height}; }

}  // namespace

// These names are part of the stored format: exchange builds members such as "seg_body" and file
// names such as "fenx_seg_body" from them. A changed name would no longer find its mask in
// documents stored before.
const char* segTypeName(int32_t type) {
  constexpr const char* kNames[kSegTypes] = {"body", "skin", "hair", "body_gray", "ins", "matting"};
  return type >= 0 && type < kSegTypes ? kNames[type] : "unknown";
}

// Starts over on each call rather than going through once. The masks are published even when a
// step failed, so a failed matting still leaves the people, skin and hair of the frame in Vision.
Status VisionStage::processSeg(const KeloFenxProcParam& frame, bool matting) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processSeg(const KeloFenxProcParam &, bool)");
  forgetMasks();  // what stays empty here isn't the last frame's
  if (!client_.ready()) return Cause::kFailed;
  Status status = processPortraitSeg(frame);
  if (status.ok() && matting) status = processPortraitMatting(frame);
  publishMasks(visionImage(frame));
  return status;
}

// The published masks refer to the pixels in masks_, so both are cleared together; otherwise
// Vision would keep pointing at released images. Vision itself may not exist yet, which is why it
// is checked.
void VisionStage::forgetMasks() {
  for (ImageBuffer& image : masks_) image.release();
  if (!context_.vision) return;
  context_.vision->masks = {};
  context_.vision->matted.count = 0;
}

// Serves fresh and stored results alike. The image must be the one in whose pixels the face boxes
// are given, and the faces must be in place already, because the skin's value is read off them.
void VisionStage::publishMasks(const VImageF& image) {
  Vision& vision = *context_.vision;
  for (const auto& [_, type, subject] : kPortraitMasks) {
    FoundMask& mask = vision.masks[type];
    const ConstPlane samples = plane(*masks_[type]);
    mask.pixels = *masks_[type];
    mask.subject = subject;
    mask.isFound = !showsNothing(samples, type);
    if (mask.isFound && type == kSegSkin)
      mask.subject = skinValue(samples, {vision.faces.begin(), vision.faces.end()}, image);
  }
  FoundMask& matte = vision.masks[kSegMatting];
  matte.pixels = *masks_[kSegMatting];
  matte.subject = 255;
  // The area was set earlier, by processPortraitMatting or by exchange, and isn't touched here.
  // Having pixels is not enough: a matte for which coversFrame holds counts as not found.
  matte.isFound = matte.pixels.ppu8Plane[0] && !matte.coversFrame();
}

Status VisionStage::processPortraitSeg(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processPortraitSeg(const KeloFenxProcParam &)");
  const VImageF& image = visionImage(frame);
  // Set before anything can return, because processPortraitMatting reads it on every path.
  // Otherwise the box of an earlier frame would be sent with this frame's masks.
  cropBox_ = wholeOf(image);
  if (heads_.count + bodies_.count + context_.vision->faces.count < 1) {
    FENX_LOG(Debug, "use processSOD");
    return processSOD(frame);
  }

  std::vector<ZAPTBody> bodies;
  for (const VRECT& box : bodies_) bodies.push_back({0, box});
  const ZAPTPortraitInput input = {.frame = libraryFrame(frame), .bodyNum = bodies_.count, .bodies = bodies.data()};
  ZAPTResult* found;
  // A failed question isn't the end of the step: the salient object then stands in for the people.
  if (!client_.process(kFindPeople, &input, found).ok()) return processSOD(frame);

  for (const PortraitMask& part : kPortraitMasks) {
    const auto* mask = client_.data<ZAPTMask>(found, part.identifier);
    // One missing mask makes all four unknown, including those already copied, since
    // acquireSegImages replaces every entry. The step still succeeds, with blank masks of a
    // quarter of the size: 4000x3000 gives 1000x750.
    if (!mask) {
      FENX_LOG(Error, "!segBody || !segSkin || !segHair || !segGrayBody");
      return acquireSegImages(image.width / 4, image.height / 4);
    }
    if (const Status status = keep(mask->mask, masks_[part.type]); !status.ok()) {
      FENX_LOG(Error, "acquire seg images failed");
      // Drops the masks copied in earlier rounds too, so that no partial set gets published.
      forgetMasks();
      return status;
    }
  }

  const auto* people = client_.data<ZAPTObjects>(found, kZAPTAbility4SegPortrait);
  // Only the first object's box is used. In any other case the whole image, set at the start,
  // stands.
  if (people && people->isValid && people->objNum > 0 && people->objs) {
    cropBox_ = people->objs[0].box;
    FENX_LOG(Info, "procSegPortrait cropBox ltrb %d %d %d %d", cropBox_.left, cropBox_.top, cropBox_.right,
             cropBox_.bottom);
  } else {
    FENX_LOG(Info, "procSegPortrait cropBox not available, use full image %dx%d", image.width, image.height);
  }
  return {};
}

// Where no people are known, the body is whatever catches the eye.
Status VisionStage::processSOD(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processSOD(const KeloFenxProcParam &)");
  constexpr uint8_t kThreshold = 128;
  const VImageF& image = visionImage(frame);
  const ZAPTMask* found = nullptr;
  // A failure here isn't passed on. The masks become unknown, and the status only tells whether
  // there was memory for them.
  if (!client_.ask(kFindSalientObject, ZAPTFrameInput{{image, 1.0f, frame.devRotation}, {}}, found).ok())
    return acquireSegImages(image.width / 4, image.height / 4);

  // Creates all four masks as unknown at the size of the answer. The two body masks are then
  // overwritten, while skin and hair keep the blank value and so count as not found.
  KELO_RETURN_IF_ERROR(acquireSegImages(found->mask.width, found->mask.height));
  const VImage& gray = *masks_[kSegBodyGray];
  KELO_RETURN_IF_ERROR(copyImage(VImageF2VImage(found->mask), gray));
  // The gray samples stay as copied in their own mask; the body mask gets 255 or 0 for each of
  // them.
  return context_.operations.threshold(gray, *masks_[kSegBody], 255, 0, kThreshold);
}

// Masks of which nothing is known.
Status VisionStage::acquireSegImages(int32_t width, int32_t height) {
  for (const PortraitMask& mask : kPortraitMasks) {
    ImageBuffer& image = masks_[mask.type];
    if (const Status status = image.create(&context_.allocator, width, height, kPixelGray); !status.ok()) {
      FENX_LOG(Error, "acquire seg images failed");
      forgetMasks();
      return status;
    }
    // The pitch may exceed the width, so this fills the gaps between rows as well.
    memset(image->ppu8Plane[0], kUnknown, static_cast<size_t>(image->pi32Pitch[0]) * height);
  }
  return {};
}

// Needs what processPortraitSeg leaves behind: the body, skin and hair masks and cropBox_.
Status VisionStage::processPortraitMatting(const KeloFenxProcParam& frame) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxAlgo::processPortraitMatting(const KeloFenxProcParam &)");
  const VImageF& image = visionImage(frame);
  Vision& vision = *context_.vision;
  std::vector<ZAPTMattingTarget> targets;
  // The first member tells a face's box, 0, from a head's, 1. Faces go first, so heads get only
  // the room that is left up to kMaxFaces.
  for (const Face& face : vision.faces) targets.push_back({0, face.box});
  for (int i = 0; i < heads_.count && targets.size() < kMaxFaces; ++i) targets.push_back({1, heads_[i]});
  const auto targetNum = static_cast<int32_t>(targets.size());
  FENX_LOG(Info, "procSegMattingPortrait faceNum %d headNum %d objNum %d", vision.faces.count, heads_.count, targetNum);

  FENX_LOG(Info, "procSegMattingPortrait hairMsk srcSize %dx%d mskRoi ltrb %d %d %d %d", image.width, image.height,
           cropBox_.left, cropBox_.top, cropBox_.right, cropBox_.bottom);
  // Indexed by type, which works because body, skin and hair are the types 0, 1 and 2. The input
  // below points into this array and into targets, so both must live until the answer is there.
  std::array<ZAPTMattingMask, 3> masks;
  for (const SegmentationType type : {kSegBody, kSegSkin, kSegHair})
    masks[type] = {type, VImage2VImageF(*masks_[type]), image.width, image.height, cropBox_};
  const ZAPTMattingInput input = {.frame = libraryFrame(frame),
                                  .maskNum = masks.size(),
                                  .masks = masks.data(),
                                  .targetNum = targetNum,
                                  .targets = targets.data()};
  const ZAPTMatting* found = nullptr;
  KELO_RETURN_IF_ERROR(client_.ask(kCutOut, input, found));

  const VRECT box = withinReach(found->box);
  FENX_LOG(Debug, "matBody %p isValid %d mask %s box %s", found, found->isValid, imageToString(found->mask).c_str(),
           oqe::rectToString(box.left, box.top, box.right, box.bottom).c_str());
  const VImage mask = VImageF2VImage(found->mask);
  FENX_CHECK_OR_RETURN(hasPixels(mask), Cause::kFailed);
  ImageBuffer& matte = masks_[kSegMatting];
  // The matte gets one sample for each pixel of its box, whatever size the library's mask has: a
  // box from 100,200 to 500,800 makes it 400x600.
  Status status = matte.create(&context_.allocator, widthOf(box), heightOf(box), kPixelGray);
  if (status.ok()) status = context_.operations.resizeBilinearGray(mask, *matte, context_.threads);
  if (!status.ok()) {
    FENX_LOG(Error, "acquire matting failed");
    matte.release();
    return status;
  }
  // Set only once the matte is complete, for publishMasks to judge it by.
  vision.masks[kSegMatting].area = box;
  int number = 0;
  for (const ZAPTMattingObject& object : libraryList(found->objs, found->objNum, kMaxFaces)) {
    // An unusable object is left out but still counted, so that the number in the log is its place
    // in the answer.
    if (object.isValid && object.isBoxValid)
      vision.matted.add(withinReach(object.box));
    else
      FENX_LOG(Error, "matting %d isValid %d isBoxValid %d", number, object.isValid, object.isBoxValid);
    ++number;
  }
  return {};
}

}  // namespace kelo
