/*
 * Moves each masked pixel of a Lab frame in place by amounts that depend on its own three values,
 * scaled by its mask weight. Lightness goes through a curve of two parabolas, the chroma planes
 * through a table of shares. No neighbours are read, which is why bands fit together.
 */
#include "engines/face_beauty/soften/color/body_in_lab.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kelo {
namespace {

// How much of a shift a colour gets, by its own strength: greys none of it.
class ChromaShift {
 public:
  explicit ChromaShift(float shift) : shift_(shift), full_(3 * std::abs(shift)) {}

  float operator()(float value) const {
    const float strength = std::abs(value);
    // A zero shift makes full_ 0, so this returns before the division. A shift of 4 is full from
    // 12 on; a value of 6 reads share 512, about 0.78, and moves by 3.1.
    if (strength >= full_) return shift_;
    return shift_ * shares()[static_cast<size_t>(strength / full_ * kSteps)];
  }

 private:
  static constexpr int kSteps = 1024;
  static const std::array<float, kSteps>& shares() {
    static const std::array<float, kSteps> table = [] {
      std::array<float, kSteps> shares;
      for (int i = 0; i < kSteps; ++i) shares[i] = static_cast<float>(1 - std::pow(1 - double{1} * i / kSteps, 2.2));
      return shares;
    }();
    return table;
  }

  float shift_, full_;
};

// Lifts the neck's lightness most, and leaves black and white where they are.
class LightnessLift {
 public:
  LightnessLift(float neck, float lift)
      : neck_(std::clamp(neck, 1.0f, 99.0f)),
        pieces_(smoothThrough<3>({{{0, 0}, {neck_, neck_ + lift}, {100, 100}}}, 1, 0.93f)),
        lifts_(lift > 0) {}

  // A lift of zero or less changes nothing.
  float operator()(float l) const { return lifts_ ? std::abs(pieces_[l >= neck_](l) - l) : 0; }

 private:
  // Must stay declared before pieces_, which is built from the clamped value.
  float neck_;
  std::array<Parabola, 2> pieces_;
  bool lifts_;
};

}  // namespace

void matchBodyToFace(const LabBodyShift& param, const FramePart& part, const VBLK& mask, const LabPlanes& lab) {
  if (!param.any()) return;
  const LightnessLift lift(param.neckL, param.deltaL);
  const ChromaShift shiftA(param.deltaA), shiftB(param.deltaB);
  MaskRows rows(mask, part);
  for (int y = 0; y < lab.l.height; ++y) {
    const uint8_t* weights = rows.row(y);
    if (!weights) continue;
    float *l = lab.l.row(y), *a = lab.a.row(y), *b = lab.b.row(y);
    for (int x = 0; x < lab.l.width; ++x) {
      if (weights[x] == 0) continue;
      const float weight = static_cast<float>(weights[x]) / 255;
      l[x] = std::clamp(l[x] + weight * lift(l[x]), 0.0f, 100.0f);
      a[x] = std::clamp(a[x] + weight * shiftA(a[x]), -128.0f, 127.0f);
      b[x] = std::clamp(b[x] + weight * shiftB(b[x]), -128.0f, 127.0f);
    }
  }
}

}  // namespace kelo
