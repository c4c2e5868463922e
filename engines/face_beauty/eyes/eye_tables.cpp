#include "engines/face_beauty/eyes/eye_tables.h"

#include <algorithm>

namespace kelo {
namespace {

// What becomes of the greys 0, 64, 128, 192 and 256, straight in between.
struct Curve {
  int values[5];

  constexpr int operator()(int value) const {
    const int piece = std::min(value / 64, 3), part = value - 64 * piece;
    return (values[piece] * (64 - part) + values[piece + 1] * part + 32) / 64;
  }
};

struct Tone {
  Curve b, g, r;  // of greys; other colours change as much as a grey of their brightness
  int reddest;    // redness above this is cut by a quarter
};

constexpr Curve kDeeper = {{0, 53, 159, 223, 255}}, kLifted = {{0, 74, 142, 202, 255}};
constexpr Tone kStrong = {kDeeper, kDeeper, kDeeper, 255};
constexpr Tone kPupilMild = {kLifted, kLifted, kLifted, 60};
constexpr Tone kWhiteMild = {{{0, 69, 139, 205, 255}}, {{0, 69, 138, 204, 255}}, {{0, 66, 132, 201, 255}}, 255};

ColorTable tableFor(const Tone& tone) {
  return tableOf([&](int b, int g, int r) -> Bgr {
    const int redness = r - std::max(b, g);
    const int red = r - std::max(redness - tone.reddest, 0) / 4;
    const int grey = std::max((b + 2 * g + red) / 4, 1);
    const auto toned = [grey](const Curve& curve, int value) {
      return static_cast<float>(value) * (static_cast<float>(curve(grey)) / static_cast<float>(grey));
    };
    return {toned(tone.b, b), toned(tone.g, g), toned(tone.r, red)};
  });
}

}  // namespace

ColorTable eyeTable(EyePart part, int level) {
  static const ColorTable strong = tableFor(kStrong), pupil = tableFor(kPupilMild), white = tableFor(kWhiteMild);
  return mixTables(part == EyePart::kPupil ? pupil : white, strong, level);
}

}  // namespace kelo
