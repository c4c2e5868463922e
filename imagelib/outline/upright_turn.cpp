/*
 * Finds the quarter turn that makes people stand upright, either from the chin and brows of the
 * most confident face or from a camera angle. The C functions call the matching overload and
 * translate its Status into a result code. They write the turn on success, and also when no face
 * is clear enough, where kRotateNone goes with code 3.
 */
#include "imagelib/outline/upright_turn.h"

#include <algorithm>
#include <cstdlib>

#include "imagelib/base/exception_guard.h"
#include "imagelib/base/result.h"
#include "imagelib/outline/face_points.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/outline.h"

namespace kelo {

Status findUprightTurn(Faces faces, int width, int height, RotateType& turn) {
  constexpr double kClearFace = 0.3;
  constexpr double kTan30 = 0.57735026919;  // a face counts as lying up to 30 degrees from the horizontal
  KELO_RETURN_IF_ERROR(checkLandmarks(faces, width, height));
  // Among equal confidences the first face wins.
  const Face& clearest = *std::ranges::max_element(faces, {}, [](const Face& face) { return face.confidence(); });
  // Set before the confidence check, so that kFailed still leaves a defined turn.
  turn = kRotateNone;
  if (clearest.confidence() < kClearFace) return Cause::kFailed;

  const OutlinePoints points = clearest.outline();
  const Pixel a = points[kInnerBrows[0]], b = points[kInnerBrows[1]], chin = points[kChin];
  const int right = ((a.x + b.x) >> 1) - chin.x, down = ((a.y + b.y) >> 1) - chin.y;  // from the chin to the brows
  // Image rows count downwards, so an upright face has a negative down. Brows to the right of the
  // chin need an anticlockwise turn to come out on top.
  if (std::abs(down) < std::abs(right) * kTan30)
    turn = right > 0 ? kRotateAntiClockwise : kRotateClockwise;
  else if (down >= 0)
    turn = kRotateFlipVertical;
  return {};
}

Status findUprightTurn(int angleDegrees, RotateType& turn) {
  switch (angleDegrees) {
    case 0:
      turn = kRotateNone;
      return {};
    case 90:
      turn = kRotateClockwise;
      return {};
    case 180:
      turn = kRotateFlipVertical;
      return {};
    case 270:
      turn = kRotateAntiClockwise;
      return {};
    default:
      return Cause::kInvalid;
  }
}

}  // namespace kelo

using namespace kelo;

int64_t VGetRotateType_basedOutline(const VOUTLINES* outlines, int32_t width, int32_t height, int32_t* rotateType) {
  constexpr int64_t kNoClearFace = 3;
  if (const Status status = checkOutlines(outlines); !status.ok()) return resultOf(status);
  RotateType turn;
  const Status status = guarded([&] { return findUprightTurn(facesOf(outlines), width, height, turn); });
  // After other errors turn may never have been set, so the caller's value stays as it was.
  if (status.ok() || status == Cause::kFailed) *rotateType = turn;
  return status == Cause::kFailed ? kNoClearFace : resultOf(status);
}

int64_t VGetRotateType_basedAngle(int32_t angleDegrees, int32_t* rotateType) {
  RotateType turn;
  const Status status = findUprightTurn(angleDegrees, turn);
  if (status.ok()) *rotateType = turn;
  return resultOf(status);
}
