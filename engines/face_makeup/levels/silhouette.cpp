#include "engines/face_makeup/levels/silhouette.h"

namespace kelo {

std::array<bool, 2> eyesBesideHead(const Mask& people, const VImage& image, OutlinePoints landmarks) {
  if (!people) return {};
  const ConstPlane& mask = people.samples;
  const auto isOnPerson = [&](Pixel point) {
    const auto x = static_cast<int>(int64_t{std::clamp(point.x, 0, image.i32Width - 1)} * mask.width / image.i32Width);
    const auto y =
        static_cast<int>(int64_t{std::clamp(point.y, 0, image.i32Height - 1)} * mask.height / image.i32Height);
    return std::abs(mask.row(y)[x] - people.subject) < 128;
  };
  constexpr double kSeen = 0.75;  // else brow and lashes would be drawn into the air beside the head
  const auto shareOf = [&](PointRange eye) {
    return static_cast<double>(std::ranges::count_if(partOf(landmarks, eye), isOnPerson)) / (eye.end - eye.first);
  };
  const double left = shareOf(kLeftEye), right = shareOf(kRightEye);
  if (std::max(left, right) <= 0.5) return {};  // the mask is what's wrong
  return {left < kSeen, right < kSeen};
}

}  // namespace kelo
