/*
 * Finds blemishes face by face and repairs them in the frame, or only records the marks that have
 * to stay when the retouched skin comes from elsewhere. process() settles the parameters of each
 * face; despot() then searches a square around it, in coordinates of that square, and enters kept
 * marks into findings.spots, a mask of the whole frame that the faces share. Painting comes after
 * the search and is undone if a step fails.
 */
#include "engines/face_beauty/despot/despot_feature.h"

#include "engines/ai_skin/engine.h"
#include "engines/face_beauty/common/painted_part.h"
#include "engines/face_beauty/despot/spot_detection.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/point.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

int shorterSide(const VRECT& box) { return std::min(widthOf(box), heightOf(box)); }

bool isUsable(const Face& face, int index) {
  constexpr int kSmallest = 100;
  beautyLog.progress("%s: FaceID = %d, confidence = %f\n", "getAvalidFace", index, face.confidence());
  return face.hasOutline() && face.confidence() > kDoubtfulFace && shorterSide(boxOf(face.outline())) >= kSmallest;
}

// The square around a face, cut to the image. Its left and top are even, its sides multiples of 4.
VRECT squareAround(OutlinePoints outline, const VImage& image) {
  const VRECT box = boxOf(outline);
  // Half a side is 4/5 of the outline's longer side, which leaves room around the face.
  const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2, half = largerSide(box) * 4 / 5;
  const int left = std::max(x - half, 0) & ~1, top = std::max(y - half, 0) & ~1;
  const int right = std::min(x + half, image.i32Width), bottom = std::min(y + half, image.i32Height);
  // Rounds the sides down, so the square stays in the image: half = 200 around y = 425 gives top
  // 224 and bottom 624 instead of 625.
  return {left, top, left + (right - left) / 4 * 4, top + (bottom - top) / 4 * 4};
}

// The part of a mask of the whole frame that covers a rectangle.
ConstPlane partOf(ConstPlane mask, const VRECT& rect, const VImage& frame) {
  // The mask may have another resolution than the frame: at 512 samples for 4000 pixels, x = 1000
  // falls on sample 128. The product is taken in 64 bits so that it can't overflow.
  const auto x = [&](int place) { return static_cast<int>(int64_t{place} * mask.width / frame.i32Width); };
  const auto y = [&](int place) { return static_cast<int>(int64_t{place} * mask.height / frame.i32Height); };
  const int left = x(rect.left), top = y(rect.top);
  // A narrow rectangle can begin and end on the same sample, so at least one is kept.
  return mask.part(left, top, std::max(x(rect.right) - left, 1), std::max(y(rect.bottom) - top, 1));
}

void liftBlackheads(Threads threads, const VBLK& lift, const VImage& face) {
  const Plane luma = plane(face);
  parallelRows(threads, luma.height, 1, [&](int first, int end) {
    // Each block of rows has a MaskRows of its own, so the threads share no state. It scales the
    // mask to the size of the face.
    MaskRows rows(lift, {.width = luma.width, .frameWidth = luma.width, .frameHeight = luma.height});
    for (int y = first; y < end; ++y) {
      const uint8_t* __restrict added = rows.row(y);
      uint8_t* __restrict row = luma.row(y);
      // A null row has nothing to add.
      if (!added) continue;
      for (int x = 0, width = luma.width; x < width; ++x)
        row[x] = static_cast<uint8_t>(std::min(row[x] + added[x], 255));
    }
  });
}

// Marks what stays, so that no later stage retouches it.
Status protect(const BeautyFrame& frame, const std::vector<VRECT>& kept, const VRECT& face) {
  OwnedBlock& spots = frame.findings.spots;
  // Leaves the mask uncreated if no face has needed it yet, so later code must expect null data.
  if (kept.empty()) return {};
  // The first face with something to keep creates and clears the mask; later faces add to it.
  if (!spots->pu8Data) {
    const Status status = spots.create(frame.pool, frame.image.i32Width, frame.image.i32Height);
    KELO_RETURN_IF_ERROR(status);
    fillPlane(plane(*spots), 0);
  }
  // The rectangles are relative to the face's square and are moved into the frame here.
  for (const VRECT& rect : kept)
    fillPlane(plane(*spots).part(face.left + rect.left, face.top + rect.top, widthOf(rect), heightOf(rect)), 255);
  return {};
}

// A painted mark is kept as a whole, with its faint parts.
void protectTilak(const Face& face, const VImage& frame, Plane spots) {
  constexpr float kClear = 0.6f;
  // Without a spots mask nothing was kept, and there is no mark to complete.
  if (!spots.data || !face.hasIrises() || face.confidence() < kClear) return;
  const Pixel left = face.points[kInnerBrows[0]], right = face.points[kInnerBrows[1]];
  const Pixel centre = face.points[kNoseRoot];
  const PointF apart = {static_cast<float>(right.x - left.x), static_cast<float>(right.y - left.y)};
  const auto distance = static_cast<int>(length(apart));
  // The window around the root of the nose is scaled by the distance of the inner brows: at 60
  // pixels it reaches 30 up, 18 down and 30 to each side.
  const int firstRow = std::max(centre.y - distance / 2, 0);
  const int endRow = std::min(centre.y + distance * 3 / 10, frame.i32Height);
  // Starts inside out, so the first marked pixel sets all four sides. If none is found, left stays
  // beyond right and nothing is filled.
  VRECT mark = {frame.i32Width, frame.i32Height, 0, 0};
  for (int y = firstRow; y < endRow; ++y)
    for (int x = std::max(centre.x - distance / 2, 0); x < std::min(centre.x + distance / 2, frame.i32Width); ++x)
      if (spots.row(y)[x])
        mark = {std::min(mark.left, x), std::min(mark.top, y), std::max(mark.right, x + 1),
                std::max(mark.bottom, y + 1)};
  if (mark.left < mark.right) fillPlane(spots.part(mark), 255);
}

// Whether skin from an AI-skin engine is on its way.
bool hasAISkin(const BeautySettings& settings) {
  const AISkinUse engine(settings.aiSkin);
  return engine && engine->isEnabled();
}

// Whether the face comes retouched from elsewhere; despot then only says what has to stay.
bool isRetouchedElsewhere(const BeautySettings& settings) {
  return (settings.retouchedFaces.bEnable != 0 && settings.retouchedFaces.nFace > 0) || hasAISkin(settings);
}

// When this is false and the face isn't repaired here, process() can skip the search, as its
// result would have no use.
bool keepsMarks(const DespotParam& param) {
  return !param.bDespotDeBlacknevus || param.bDespotProtectfreckle || param.bDespotProtectTilak;
}

// The parameters come by value because limitSpots() adapts them to this face's confidence, which
// must happen before the search.
Status despot(const BeautyFrame& frame, const Face& face, DespotParam param, bool repairs) {
  limitSpots(face.confidence(), param);
  const VRECT rect = squareAround(face.outline(), frame.image);
  DespotFace part = {.image = imagePart(frame.image, rect), .glasses = face.glasses.isAt(0) || face.glasses.isAt(1)};
  for (const Pixel& point : face.outline()) part.outline.push_back({point.x - rect.left, point.y - rect.top});

  // Without a people mask the skin plane stays empty.
  if (frame.people) part.skin = partOf(frame.people.samples, rect, frame.image);
  FaceSpots spots;
  Status status = findBlemishes(frame.pool, frame.threads, part, param, spots);
  // Marks are recorded before anything is painted and also when nothing will be.
  if (status.ok()) status = protect(frame, spots.kept, rect);
  KELO_RETURN_IF_ERROR(status);
  if (param.bDespotProtectTilak) protectTilak(face, frame.image, plane(*frame.findings.spots));
  if (!repairs) return {};
  // Restores the square if one of the returns below leaves early, so a face is repaired completely
  // or not at all.
  PaintedPart painted;
  KELO_RETURN_IF_ERROR(painted.begin(frame.pool, part.image));
  // The lift is optional: without data there are no blackheads to brighten.
  if (spots.lift->pu8Data) liftBlackheads(frame.threads, *spots.lift, part.image);
  for (int i = 0; i < kSpotClasses; ++i)
    KELO_RETURN_IF_ERROR(repairSpots(frame.pool, frame.threads, spots.lists[i], i, param, part.image));
  painted.finish();
  return {};
}

bool isWanted(const BeautyRequest& request) {
  return !request.faces.empty() && request.enabled(&FaceBeautyParam::bEnableDespot);
}

Status process(const BeautyFrame& frame) {
  beautyLog.progress("\t%s Start! %s, %s.\n", "OZKFB_Despot_Process", "OZK_despot_2.0.1", "Aug 16 2024");
  const CallTimer timer(beautyLog, "OZKFB_Despot_Process");
  const auto& [faces, settings] = frame.request;
  const bool repairs = !isRetouchedElsewhere(settings);
  Status firstFailure;
  for (size_t i = 0; i < faces.size(); ++i) {
    // The settings have FB_MAX_FACES entries, so the request must not hold more faces than that.
    const FaceBeautyParam& levels = settings.faces[i];
    beautyLog.progress("\t   FaceID = %d , Despot Enable = %d ,level = %d\n", static_cast<int>(i), levels.bEnableDespot,
                       levels.iDespotLevel);
    const DespotParam param =
        despotParamFor(settings.advancedDespot[i], levels.iDespotLevel, settings.advancedDespot[0]);
    // The first face decides for the whole frame. This stands before the checks below, so it is
    // recorded even if that face is skipped.
    if (i == 0 && !repairs) frame.findings.removesBlackHeads = param.bDespotDeBlackhead;
    if (!levels.bEnableDespot || (!repairs && !keepsMarks(param))) continue;
    if (!isUsable(faces[i], static_cast<int>(i))) continue;
    const Status status = despot(frame, faces[i], param, repairs);
    if (!status.ok()) beautyLog.failure("despot_core", status);
    // A failed face doesn't stop the others; the first failure is what the caller gets.
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kDespotFeature = {"Despot", "OZKFB_Despot_Process", "_OutDespot", kNeedsEyeRegions, isWanted,
                                      process};

}  // namespace kelo
