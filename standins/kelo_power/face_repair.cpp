/*
 * Retouches faces in two passes that change the picture in place. removeMarks hands the faces that
 * want spots or pouches gone to a beauty engine in one go, with Portraits holding the arrays that
 * the engine's records point into. lightenFold then brightens the luma beside the mouth, one side
 * of one face at a time. Both passes leave out faces with too few landmarks. Of the engine's
 * failures only a lack of memory stops repairFaces; after others the folds are still done.
 */
#include "standins/kelo_power/face_repair.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "face_model/painter.h"
#include "imagelib/base/face.h"
#include "imagelib/base/result.h"
#include "imagelib/color/yuv420.h"
#include "imagelib/filters/box_smooth.h"
#include "kelo/face_beauty.h"

using namespace kelo;

namespace {

constexpr int kConfidences = 10;

// Portraits::add copies kFacePoints points and kConfidences confidences without looking at the
// face's counts, so this must hold before a face gets there.
bool hasLandmarks(const FaceRepair& repair) {
  return repair.face->keyPointNum >= kFacePoints && repair.face->keyPointConfsNum >= kConfidences;
}

// Faces as the beauty engine takes them.
struct Portraits {
  // Every array grows by the same number of entries per face, so a face has one index throughout;
  // its points are stored as x, y, x, y.
  void add(const PowerFace& face) {
    boxes.push_back(face.faceRect);
    rolls.push_back(face.roll);
    scores.push_back(0);
    for (const PowerPoint& point : std::span(face.keyPoints, kFacePoints))
      points.insert(points.end(), {point.x, point.y});
    confidences.insert(confidences.end(), face.keyPointConfs, face.keyPointConfs + kConfidences);
  }
  int32_t count() const { return static_cast<int32_t>(boxes.size()); }
  // This record and that of outlines() point into the vectors. Ask for them after the last add,
  // which may move the storage, and keep the Portraits until the engine is done.
  VFACES faces() { return {boxes.data(), count(), rolls.data(), scores.data()}; }
  VOUTLINES outlines() {
    return {.pptOutlines = points.data(),
            .iOutlineNumOneFace = kFacePoints,
            .iFacesNum = count(),
            .pOutConfidence = confidences.data(),
            .iConfidNum = kConfidences};
  }

  std::vector<VRECT> boxes;
  std::vector<int32_t> points, rolls, scores;
  std::vector<float> confidences;
};

// What the beauty engine can do: spots and pouches. Moles never go without the lesser spots.
int64_t removeMarks(const VImage& frame, const VImage& body, std::span<const FaceRepair> repairs) {
  OZKFB_SetDebugLevel(0);  // of this library's copy: its lines would pass for the caller's own engine
  FaceBeautyEngine* made = nullptr;
  if (const int64_t result = OZKFB_CreateEngine(&made, 0)) return result;
  const std::unique_ptr<FaceBeautyEngine, decltype(&OZKFB_ReleaseEngine)> engine(made, OZKFB_ReleaseEngine);
  Portraits portraits;
  for (const FaceRepair& repair : repairs) {
    // Removing moles forces the full level: blemishes of 30 give 100 with moles and 30 without,
    // while 130 is cut to 100 and -5 becomes 0.
    const int32_t spots = repair.removesMoles ? 100 : std::clamp(repair.blemishes, 0, 100),
                  pouches = std::clamp(repair.pouches, 0, 100);
    // Skipped faces take no index, so the engine's faces are numbered without gaps. Once
    // FB_MAX_FACES are collected, the rest are passed over.
    if (!hasLandmarks(repair) || spots + pouches == 0 || portraits.count() == FB_MAX_FACES) continue;
    const FaceBeautyParam param = {
        .bEnableDespot = spots > 0, .iDespotLevel = spots, .bEnableDepouch = pouches > 0, .iDepouchLevel = pouches};
    // The blackhead switch follows the blemishes asked for, not the forced level, so a face that
    // only wants its moles gone has it off.
    const AdvancedDespotParam despot = {.bEnAdvancedOption = 1,
                                        .bDespotProtectMustache = 1,
                                        .bDespotDeBlackhead = repair.blemishes > 0,
                                        .bDespotDeBlacknevus = repair.removesMoles,
                                        .bDespotProtectfreckle = 1};
    // Both settings must come before the add, while count() is still the index that this face is
    // about to get.
    OZKFB_SetParam_EXT(engine.get(), &param, portraits.count());
    OZKFB_SetAdvancedDespotParam_EXT(engine.get(), &despot, portraits.count());
    portraits.add(*repair.face);
  }
  if (portraits.count() == 0) return 0;
  const VImage image = i420AsYv12(frame);  // which the engine doesn't take
  const VFACES faces = portraits.faces();
  const VOUTLINES outlines = portraits.outlines();
  const FBPreProcessOption option = {.bUsingSkinSegment = 1, .bEnableLRot1 = 1, .bInvertSkinSegment = 1};
  const VImage* mask = body.ppu8Plane[0] ? &body : nullptr;
  if (const int64_t result = OZKFB_PreProcess(engine.get(), &image, &faces, &outlines, &option, mask)) return result;
  // A copy of the record, not of the pixels: its planes are those of the frame, so the engine
  // writes its result there.
  VImage retouched = image;
  return OZKFB_Process(engine.get(), &image, &retouched);
}

// Lightens the fold from a nostril to beside the corner of the mouth, where it is darker than the skin around it.
Status lightenFold(const VImage& image, OutlinePoints landmarks, int side, int32_t level) {
  const PointF from = placeOf(landmarks[kNoseWings[side]]), mouth = placeOf(landmarks[kMouthCorners[side]]);
  // Points from the middle of the lip past the corner. With the corner 40 pixels to the right at
  // the same height it is (14, 0): the fold then starts 4.2 pixels right of the nostril, ends 14
  // beyond the corner, and its middle bows out by 2.8.
  const PointF outwards = (mouth - placeOf(landmarks[kLipTop])) * 0.35f;
  const float width = length(placeOf(landmarks[kMouthCorners[0]]) - placeOf(landmarks[kMouthCorners[1]]));
  const PointF start = from + outwards * 0.3f, end = mouth + outwards;
  const Path fold = {start, (start + end) * 0.5f + outwards * 0.2f, end};
  // The margin grows with the mouth, to leave room for the stroke's width and its soft border: a
  // mouth 80 pixels wide gives 21.
  const auto reach = static_cast<int>(width / 4) + 1;
  const VRECT box = {std::max(static_cast<int>(std::min(start.x, end.x)) - reach, 0),
                     std::max(static_cast<int>(std::min(start.y, end.y)) - reach, 0),
                     std::min(static_cast<int>(std::max(start.x, end.x)) + reach, image.i32Width),
                     std::min(static_cast<int>(std::max(start.y, end.y)) + reach, image.i32Height)};
  const int columns = widthOf(box), rows = heightOf(box);
  // A fold outside the picture can give a negative size, which must not reach the vectors below.
  if (columns < 2 || rows < 2) return {};

  std::vector<uint8_t> strip(size_t{1} * columns * rows), light(strip.size());
  const Plane weights = {strip.data(), columns, rows, columns}, around = {light.data(), columns, rows, columns};
  Path line;
  for (const PointF point : fold)
    line.push_back(point - PointF{static_cast<float>(box.left), static_cast<float>(box.top)});
  fill(weights, stroke(line, {width / 12, width / 7, width / 10}));
  feather(weights, std::max(reach / 5, 1));
  const Plane luma = plane(image).part(box.left, box.top, columns, rows);
  KELO_RETURN_IF_ERROR(smoothBox(nullptr, {}, luma, around, reach / 2, Quotient::kRounded));
  for (int y = 0; y < rows; ++y)
    for (int x = 0; x < columns; ++x) {
      // Only darker pixels change. Luma 90 amid 120 with weight 255 and level 50 gains 30 * 255 *
      // 50 / 25500 = 15. With levels up to 100 the sum can't pass the surrounding value, so the
      // byte doesn't overflow.
      const int missing = std::max(around.row(y)[x] - luma.row(y)[x], 0);
      luma.row(y)[x] += static_cast<uint8_t>(missing * weights.row(y)[x] * level / (255 * 100));
    }
  return {};
}

}  // namespace

bool repairFaces(const VImage& image, const VImage& body, std::span<const FaceRepair> repairs) {
  const auto asksForMarks = [](const FaceRepair& repair) {
    return repair.removesMoles || repair.blemishes > 0 || repair.pouches > 0;
  };
  if (std::ranges::any_of(repairs, asksForMarks) && removeMarks(image, body, repairs) == kOutOfMemory) return false;
  for (const FaceRepair& repair : repairs) {
    if (!hasLandmarks(repair) || repair.foldsBesideMouth <= 0) continue;
    const OutlinePoints landmarks = pointsOf(&repair.face->keyPoints->x, kFacePoints);
    for (const int side : {0, 1})
      if (!lightenFold(image, landmarks, side, std::min(repair.foldsBesideMouth, 100)).ok()) return false;
  }
  return true;
}
