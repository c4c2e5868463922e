/*
 * Colours the lips through a colour table and judges whether an outline really lies on them.
 * checkRedness() compares the mean red chroma of four quarters of the mouth; colorLips() changes a
 * copy and blends it back through the lip mask. Neither calls the other, so the caller has to act
 * on isValid.
 */
#include <array>
#include <cmath>

#include "engines/face_beauty/common/masked_blend.h"
#include "engines/face_beauty/lips/lip_effects.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

// A quarter of the lips, between the mouth's middle and a corner: along its outer edge and back along the inner one.
using Quarter = std::array<int, 7>;
constexpr Quarter kUpperLeft = {75, 76, 77, kLipTop, kGapTop, 88, 87};
constexpr Quarter kUpperRight = {kLipTop, 79, 80, 81, 91, 90, kGapTop};
constexpr Quarter kLowerLeft = {kLipBottom, 85, 86, 75, 87, 94, kGapBottom};
constexpr Quarter kLowerRight = {81, 82, 83, kLipBottom, kGapBottom, 92, 91};

constexpr int kNone = -1;

}  // namespace

Status checkRedness(void* pool, OutlinePoints outline, const Mouth& mouth, const VImage& picture, bool& isValid) {
  isValid = false;
  OwnedBlock inside;
  KELO_RETURN_IF_ERROR(inside.create(pool, picture.i32Width, picture.i32Height));
  const Plane quarter = plane(*inside);
  const ConstPlane lips = plane(*mouth.lips), chroma = plane(picture, 1);

  const auto redness = [&](const Quarter& points) {
    constexpr int kCovered = 6, kInside = 128;
    Path path;
    for (const int point : points) {
      const auto [x, y] = outline[point];
      path.push_back({static_cast<float>(x - mouth.rect.left), static_cast<float>(y - mouth.rect.top)});
    }
    fillPlane(quarter, 0);
    fill(quarter, path);
    int64_t sum = 0, count = 0;
    for (int y = 0; y < quarter.height; ++y)
      for (int x = 0; x < quarter.width; ++x) {
        if (quarter.row(y)[x] < kInside || lips.row(y)[x] < kCovered) continue;
        // Two pixels of two rows share one V and U pair, and NV21 puts V, the red one, first: x =
        // 7, y = 5 reads byte 6 of row 2.
        sum += chroma.row(y / 2)[x & ~1];
        ++count;
      }
    return count > 0 ? static_cast<int>(sum / count) : kNone;
  };
  const int upperLeft = redness(kUpperLeft), upperRight = redness(kUpperRight);
  const int lowerLeft = redness(kLowerLeft), lowerRight = redness(kLowerRight);
  // An empty quarter gives -1, below the mean of any bytes, so the minimum finds it. The status is
  // OK, but isValid stays false.
  if (std::min({upperLeft, upperRight, lowerLeft, lowerRight}) == kNone) return {};

  constexpr int kMostAcross = 20, kMostDown = 15;
  const int left = upperLeft - lowerLeft, right = upperRight - lowerRight;
  // With 150 over 146 on the left and 148 over 140 on the right, 296 - 288 = 8 and hypot(4, 8) is
  // cut to 8: both pass.
  isValid = std::abs(upperLeft + lowerLeft - upperRight - lowerRight) <= kMostAcross &&
            static_cast<int>(std::hypot(left, right)) <= kMostDown;
  return {};
}

Status colorLips(void* pool, const Mouth& mouth, const LipColor& color, float strength, const VImage& picture) {
  KELO_TIME_STAGE(imageLog, "lip beauty");
  OwnedImage colored;
  Status status = colored.create(pool, picture.i32Width, picture.i32Height, kPixelNV21);
  KELO_RETURN_IF_ERROR(status);
  copyPlanes(picture, *colored);
  status = applyColorTable(pool, lipTable(color), *colored);
  // Level 25 blends with half of `strength`; from 50 on the weight stays whole. A failed table has
  // touched only the copy.
  if (status.ok()) blendThroughMask(*colored, *mouth.lips, strength * std::min(color.level / 50.0f, 1.0f), picture);
  return status;
}

}  // namespace kelo
