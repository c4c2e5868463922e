#include "engines/face_makeup/levels/silhouette.h"

namespace kelo {

std::array<bool, 2> eyesBesideHead(const Mask& people, const VImage& image, OutlinePoints landmarks) {
  if (!people) return {};
  const ConstPlane& mask = people.samples;
  const auto isOnPerson = [&](OutlinePoint point) {
    const auto x = static_cast<int>(int64_t{std::clamp(point.x, 0, image.i32Width - 1)} * mask.width / image.i32Width);
    const auto y =
        static_cast<int>(int64_t{std::clamp(point.y, 0, image.i32Height - 1)} * mask.height / image.i32Height);
    return std::abs(mask.row(y)[x] - people.subject) < 128;
  };
  const auto isFound = [&](PointRange eye) {
    return 2 * std::ranges::count_if(partOf(landmarks, eye), isOnPerson) > eye.end - eye.first;
  };
  // Where neither is, the mask is what's wrong.
  const bool left = isFound(kLeftEye), right = isFound(kRightEye);
  return {!left && right, left && !right};
}

}  // namespace kelo
