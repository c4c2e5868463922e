/*
 * Finds folds and glasses around both eyes of a face and writes them into the face in frame
 * coordinates. The corners of an eye give its place, the place cuts a patch from the frame, the
 * network reads the patch, and gradients along the found points give the confidence. Both eyes run
 * side by side, each with a network and buffers of its own. One loaded search serves the faces in
 * turn.
 */
#include "engines/face_lrot/eye_regions.h"

#include <algorithm>
#include <memory>

#include "engines/face_lrot/gradients.h"
#include "engines/face_lrot/lrot_log.h"
#include "engines/face_lrot/trained.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/result.h"
#include "imagelib/base/saturate.h"
#include "kelo/face_lrot.h"

namespace kelo {
namespace {

struct Eye {
  int left, right;  // its corners among the landmarks
  const char *name, *missing, *ended;
};
constexpr Eye kEyes[] = {
    {kOuterEyeCorners[0], kInnerEyeCorners[0], "LEFT", "lefteye outline points error\n", "detectleft-ret=%d\n"},
    {kInnerEyeCorners[1], kOuterEyeCorners[1], "RIGHT", "righteye outline points error\n", "detectRight-ret=%d\n"}};

// Whether somebody found the corners of both eyes: a point that nobody found lies at 0.
bool hasEyes(const Face& face) {
  for (const Eye& eye : kEyes)
    for (const int corner : {eye.left, eye.right})
      if (face.points[corner].x < 1 || face.points[corner].y < 1) {
        lrotLog(kLogError, "%s", eye.missing);
        return false;
      }
  return true;
}

void add(int32_t label, float confidence, std::span<const PointF> points, const EyePlace& place, const VImage& image,
         EyeRegions& regions) {
  regions.labels.add(label);
  regions.confidences.add(confidence);
  for (const PointF& point : points) {  // of the patch
    const auto [x, y] = place(point);
    // Points may fall outside when an eye is near the frame's edge: in a frame 500 wide, column
    // 503 becomes 499.
    regions.points.add({std::clamp(saturate<int32_t>(x), 0, image.i32Width - 1),
                        std::clamp(saturate<int32_t>(y), 0, image.i32Height - 1)});
  }
}

}  // namespace

Status EyeSearch::load() {
  for (OneEye& eye : eyes_) KELO_RETURN_IF_ERROR(eye.network.load());
  return {};
}

Status EyeSearch::look(const VImage& image, Face& face, Threads threads) {
  KELO_RETURN_IF_ERROR(parallelFor(threads, 2, [&](int eye) {
    lrotLog(kLogDebug, "LROT_DETECT_%s\n", kEyes[eye].name);
    // The task of each eye checks the corners of both, so one missing corner fails the whole face.
    // Exceptions become a status within the task itself.
    const Status status = hasEyes(face) ? guarded([&] { return eyes_[eye].look(image, face, eye); }) : Cause::kInvalid;
    lrotLog(kLogDebug, kEyes[eye].ended, static_cast<int>(resultOf(status)));
    return status;
  }));
  // Reached only when both eyes have succeeded, so a failure leaves the face alone. Cleared
  // because add() appends: index 0 has to be the left eye and 1 the right.
  face.folds = face.glasses = {};
  for (const OneEye& eye : eyes_) {
    add(eye.found.hasFold, eye.foldScore, eye.found.fold, eye.place, image, face.folds);
    add(eye.found.glasses, eye.rimScore, eye.found.rim, eye.place, image, face.glasses);
  }
  return {};
}

Status EyeSearch::OneEye::look(const VImage& image, const Face& face, int eye) {
  const bool isRight = eye == 1;
  const Pixel left = face.points[kEyes[eye].left], right = face.points[kEyes[eye].right];
  place.set(isRight ? right : left, isRight ? left : right, isRight);
  Status status = view.cut(image, place);
  lrotLog(kLogDebug, "ozk_affineImageBGR_NV21_YV12-ret=%d\n", static_cast<int>(resultOf(status)));
  if (!status.ok()) lrotLog(kLogError, "ozk_affineImage error\n");
  KELO_RETURN_IF_ERROR(status);
  lrotLog(kLogInfo, "forward_dec_%s\n", kEyes[eye].name);
  status = network.look(view.patch.data(), found);
  if (!status.ok()) lrotLog(kLogError, "forward_dec error\n");
  KELO_RETURN_IF_ERROR(status);

  foldScore = scoreGradients(view, found.fold, kelo_eye_network.foldScore);
  rimScore = scoreGradients(view, found.rim, kelo_eye_network.rimScore);
  if (isRight) {  // it was seen as in a mirror
    constexpr int kOverTheTop = 7;
    std::ranges::reverse(found.fold);
    // Top and bottom are turned round separately: points 0 to 11 come out as 6 to 0 and then 11 to
    // 7, so the rim starts at the left and goes over the top, as for the left eye.
    std::reverse(found.rim.begin(), found.rim.begin() + kOverTheTop);
    std::reverse(found.rim.begin() + kOverTheTop, found.rim.end());
  }
  return {};
}

Status findEyeRegions(const VImage& image, std::span<Face> faces, Threads threads) {
  for (Face& face : faces) {
    // Done for faces past the limit too, and before anything can fail, so that no older finding
    // outlives the call.
    face.eyesSearched = false;
    face.folds = face.glasses = {};
  }
  std::unique_ptr<EyeSearch> search;
  const Status loaded = guarded([&] {
    search = std::make_unique<EyeSearch>();
    return search->load();
  });
  if (!loaded.ok()) return loaded == Cause::kNoMemory ? loaded : Cause::kUnsupported;
  if (faces.empty()) return {};
  const std::span<Face> seen = faces.first(std::min<size_t>(faces.size(), LROT_MAX_FACES));
  bool isFound = false;
  for (Face& face : seen) {
    const Status status = face.hasOutline() ? search->look(image, face, threads) : Cause::kMissing;
    // Ends the whole search, whereas other failures cost only the one face. Faces done before it
    // keep eyesSearched at false.
    if (status == Cause::kNoMemory) return status;
    isFound |= status.ok();
  }
  if (!isFound) return Status::ofLibrary(kNoEyes);
  for (Face& face : seen) face.eyesSearched = true;
  return {};
}

}  // namespace kelo
