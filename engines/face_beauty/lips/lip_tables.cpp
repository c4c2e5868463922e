#include "engines/face_beauty/lips/lip_tables.h"

#include <algorithm>

#include "imagelib/color/color_model.h"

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

ColorTable tableOf(const Tint& tint, bool isDarkScene) {
  ColorTable table;
  uint8_t* entry = table.data();
  for (int b = 0; b <= 256; b += 16)
    for (int g = 0; g <= 256; g += 16)
      for (int r = 0; r <= 256; r += 16) {
        const float share = shareOf(b, g, r, isDarkScene);
        *entry++ = toByte(static_cast<float>(b) + share * static_cast<float>(tint.b));
        *entry++ = toByte(static_cast<float>(g) + share * static_cast<float>(tint.g));
        *entry++ = toByte(static_cast<float>(r) + share * static_cast<float>(tint.r));
      }
  return table;
}

struct LipTables {
  explicit LipTables(bool isDarkScene)
      : mild(tableOf(kMild, isDarkScene)),
        strong(tableOf(kStrong, isDarkScene)),
        maleMild(tableOf(kMaleMild, isDarkScene)),
        maleStrong(tableOf(kMaleStrong, isDarkScene)) {}

  ColorTable mild, strong, maleMild, maleStrong;
};

}  // namespace

ColorTable lipTable(const LipColor& color) {
  static const LipTables light(false), dark(true);
  const auto& [mild, strong, maleMild, maleStrong] = color.isDarkScene ? dark : light;
  return color.isMale ? mixTables(maleMild, maleStrong, color.level) : mixTables(mild, strong, color.level);
}

}  // namespace kelo
