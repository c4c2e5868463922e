/*
 * Lightens pouches in three steps: the levels of the faces are checked, the pouches are repaired
 * in parallel at a reduced size, and the changes are added to the frame face by face. repairOne()
 * fills a Pouch, and its isRepaired tells paint() whether there is a change to add. Painting waits
 * until the parallel loop has ended, so a repair doesn't see another one's result where pouches
 * overlap.
 */
#include "engines/face_beauty/pouches/depouch_feature.h"

#include <algorithm>
#include <array>

#include "engines/face_beauty/common/cheek_color.h"
#include "engines/face_beauty/common/coarse_colors.h"
#include "engines/face_beauty/common/face_light.h"
#include "engines/face_beauty/common/painted_part.h"
#include "engines/face_beauty/pouches/pouch_mask.h"
#include "engines/face_beauty/pouches/pouch_repair.h"
#include "face_model/standard_face.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/optional_step.h"

namespace kelo {
namespace {

constexpr int kEyes = 2;

// A repaired pouch, whose change is added to the frame when all are done: pouches may overlap.
struct Pouch {
  VImage picture = {};  // its part of the frame
  CoarseColors colors;
  bool isRepaired = false;
};

// With irises both eyes must be above 0.5, so one hidden eye keeps the pouches under both from
// being repaired. Without them the outline has to be there, and the face as a whole needs more
// than 0.5 instead of 0.4.
bool isSeen(const Face& face) {
  const bool hasEyes = face.hasIrises();
  if (!hasEyes) return face.hasOutline() && face.confidence() > 0.5f;
  return face.confidence() > 0.4f && face.confidence(kLeftEyePart) > 0.5f && face.confidence(kRightEyePart) > 0.5f;
}

// How often a pouch is halved before its repair, which wants to see the same of each, whichever way it lies.
int halvingsFor(const VBLK& mask) {
  // Here height is the shorter side and width the longer one, so 300 by 700 counts like 700 by
  // 300: it fails the first test, as 300 is not above 384, and gets 3 halvings.
  const auto [height, width] = std::minmax(mask.i32Width, mask.i32Height);
  if (width > 592 && height > 384) return 4;
  if (width > 256 && height > 176) return 3;
  return width <= 128 && height <= 80 ? 1 : 2;
}

Status shrink(void* pool, int halvings, OwnedBlock& mask) {
  for (int i = 0; i < halvings; ++i) {
    OwnedBlock half;
    KELO_RETURN_IF_ERROR(halvePlane(pool, {}, plane(*mask), half));
    std::swap(mask, half);
  }
  return {};
}

void logStep(const char* step, int eye) { imageLog.progress("_Depouch_Single_%s leftlog = %d \n", step, eye == 0); }

Status repairOne(const BeautyFrame& frame, const Face& face, int eye, int level, Pouch& pouch) {
  PlacedMask placed;
  if (const Status status = createPouchMask(frame.pool, face, eye, placed); !status.ok())
    return unlessForMemory(status);
  logStep("CreateSingleMask is end", eye);
  const int halvings = halvingsFor(*placed.mask);
  // One pair of colour samples covers two by two pixels, so the part has to begin and end on even
  // ones: a corner at 101 moves to 100, and a width of 75 becomes 74.
  const int left = placed.corner.x & ~1, top = placed.corner.y & ~1;
  const int width = placed.mask->i32Width & ~1, height = placed.mask->i32Height & ~1;
  const bool isInside =
      left >= 0 && top >= 0 && left + width <= frame.image.i32Width && top + height <= frame.image.i32Height;
  // A pouch that reaches beyond the frame is left alone as a whole. That is no failure: isRepaired
  // stays false and paint() passes over it.
  if (!isInside || width == 0 || height == 0) return {};
  logStep("GetROI is end", eye);
  placed.mask->i32Width = width;
  placed.mask->i32Height = height;

  pouch.picture = imagePart(frame.image, left, top, width, height);
  Status status = pouch.colors.create(frame.pool, {}, pouch.picture, halvings);
  // The mask is halved as often as the picture, since repairPouch() reads both at the same
  // coordinates.
  if (status.ok()) status = shrink(frame.pool, halvings, placed.mask);
  KELO_RETURN_IF_ERROR(status);
  const Pixel from = face.points[kOuterEyeCorners[eye]], to = face.points[kInnerEyeCorners[eye]];
  const PouchRepair repair = {.strength = static_cast<float>(level) / 100,
                              .skin = cheekColor(frame.image, face.outline()),
                              .cheek = colorBelowEye(frame.image, face.outline(), eye),
                              .light = lumaOfLightSkin(frame.image, face.outline()),
                              .alongEye = {to.x - from.x, to.y - from.y},
                              .fillsShadows = halvings > 2};
  status = repairPouch(frame.pool, plane(*placed.mask), repair, depouchParam(), pouch.colors.pixels());
  pouch.isRepaired = status.ok();
  if (status.ok()) logStep("PouchRepair_BGR is end", eye);
  return status;
}

// Adds what was repaired under both eyes of a face.
Status paint(const BeautyFrame& frame, std::span<Pouch, kEyes> pouches) {
  // The parts are finished only after both eyes were applied, so when begin() fails for the second
  // eye, the first one's part has not been finished either.
  PaintedPart painted[kEyes];
  for (int eye = 0; eye < kEyes; ++eye) {
    if (!pouches[eye].isRepaired) continue;
    KELO_RETURN_IF_ERROR(painted[eye].begin(frame.pool, pouches[eye].picture));
    pouches[eye].colors.applyTo(frame.threads, pouches[eye].picture);
  }
  for (PaintedPart& part : painted) part.finish();
  return {};
}

bool isWanted(const BeautyRequest& request) {
  return !request.faces.empty() && request.enabled(&FaceBeautyParam::bEnableDepouch) && depouchParam().bEnable;
}

// A pouch that fails is no reason to leave out the others.
Status process(const BeautyFrame& frame) {
  const BeautyRequest& request = frame.request;
  imageLog.progress("\t%s Start! %s, %s.\n", "OZKFB_Depouch_Process", "OZK_Depouch_1.0.18", "Aug 16 2024");
  const CallTimer timer(imageLog, "OZKFB_Depouch_Process");
  const auto faces = static_cast<int>(request.faces.size());
  // A face that is switched off counts as level 0, whatever number its level has.
  const auto levelOf = [&](int face) {
    const FaceBeautyParam& param = request.levels(face);
    return param.bEnableDepouch ? param.iDepouchLevel : 0;
  };
  // All levels are checked before any repair, so one bad level refuses the whole call with the
  // frame still untouched.
  for (int i = 0; i < faces; ++i) {
    beautyLog.progress("\tDepouch Enabled. facenum = %d, level = %d\n", i, levelOf(i));
    if (levelOf(i) < 0 || levelOf(i) > 100) return Cause::kInvalid;
  }

  // Eye e of face f has the slot 2 * f + e in both arrays. Each job writes to its own slot only,
  // so the threads need no lock.
  std::array<Pouch, kEyes * FB_MAX_FACES> pouches;
  std::array<Status, kEyes * FB_MAX_FACES> results;
  parallelFor(frame.threads, kEyes * faces, [&](int i) {
    const Face& face = request.faces[i / kEyes];
    const int level = levelOf(i / kEyes);
    if (level == 0) return;
    if (!isSeen(face)) return logStep("bLeftConfidenceFlag or bRightConfidenceFlag = 0", i % kEyes);
    constexpr const char* kSingle = "_DepouchSingleProcess";
    imageLog.progress("          %s Start!\n", kSingle);
    const CallTimer timer(imageLog, kSingle, "          %s End! res=%d, time=%.2fms\n");
    results[i] = repairOne(frame, face, i % kEyes, level, pouches[i]);
    timer.end(resultOf(results[i]));
  });
  Status firstFailure;
  // A face is painted only if neither of its eyes reported a failure. The loop goes on after a
  // failure, and the first one is returned at the end.
  for (int i = 0; i < faces; ++i) {
    Status status = results[kEyes * i];
    if (status.ok()) status = results[kEyes * i + 1];
    if (status.ok()) status = paint(frame, std::span<Pouch, kEyes>(&pouches[kEyes * i], kEyes));
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kDepouchFeature = {"Depouch", "OZKFB_Depouch_Process", "_OutDepouch", kNeedsEyeRegions, isWanted,
                                       process};

}  // namespace kelo
