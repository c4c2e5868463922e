#include "engines/face_beauty/lips/lip_tables.h"

#include <algorithm>

namespace kelo {
namespace {

// What is added to the colour of lips.
struct Tint {
  int b, g, r;
};

constexpr Tint kMild = {0, -11, 5}, kStrong = {-11, -17, 15};
constexpr Tint kMaleMild = {-3, 2, 1}, kMaleStrong = {-4, -2, 9};

// Greys stay: teeth and the shine on lips. Dark lips change as much as their own brightness allows; in a dark scene all
// but the darkest change by half.
float shareOf(int b, int g, int r, bool isDarkScene) {
  const auto [least, most] = std::minmax({b, g, r});
  const float saturation = static_cast<float>(most - least) / static_cast<float>(std::max(most, 1));
  const float light = static_cast<float>(b + 2 * g + r) / (4 * 256);
  const float allowed = isDarkScene ? std::min(light / 0.3f, 0.5f) : std::min(light / 0.45f, 1.0f);
  return std::clamp(10 * saturation - 1, 0.0f, 1.0f) * std::min(4 * (1 - light), allowed);
}

ColorTable tableFor(const Tint& tint, bool isDarkScene) {
  return tableOf([&](int b, int g, int r) -> Bgr {
    const float share = shareOf(b, g, r, isDarkScene);
    const auto tinted = [share](int value, int added) {
      return static_cast<float>(value) + share * static_cast<float>(added);
    };
    return {tinted(b, tint.b), tinted(g, tint.g), tinted(r, tint.r)};
  });
}

struct LipTables {
  explicit LipTables(bool isDarkScene)
      : mild(tableFor(kMild, isDarkScene)),
        strong(tableFor(kStrong, isDarkScene)),
        maleMild(tableFor(kMaleMild, isDarkScene)),
        maleStrong(tableFor(kMaleStrong, isDarkScene)) {}

  ColorTable mild, strong, maleMild, maleStrong;
};

}  // namespace

ColorTable lipTable(const LipColor& color) {
  static const LipTables light(false), dark(true);
  const auto& [mild, strong, maleMild, maleStrong] = color.isDarkScene ? dark : light;
  return color.isMale ? mixTables(maleMild, maleStrong, color.level) : mixTables(mild, strong, color.level);
}

}  // namespace kelo
