/*
 * Moves the a and b of skin towards each face's target, over one band of a frame. For each face
 * two tables shift a and b by the offset from skin to target, and a third holds the target colour
 * by lightness. A pixel is shifted, then drawn to the target of its lightness if it lies near, and
 * at last blended with its old colour by the face's weight. Lightness is only read.
 */
#include <algorithm>
#include <cmath>

#include "engines/skin_color/lab/face_rows.h"
#include "engines/skin_color/lab/passes.h"

namespace kelo {
namespace {

constexpr int kNeutral = 128;  // where tables of a and b have 0

// Moves a or b by an offset, of which colours near grey get less and grey nothing.
struct ShiftTable {
  std::array<float, 2 * kNeutral + 1> values;

  explicit ShiftTable(float offset) {
    // The full offset is reached at three times its own size: with an offset of 4, a colour of 6
    // moves by about 3.1 and one of 12 by 4.
    const float full = 3 * std::abs(offset);
    for (int i = -kNeutral; i <= kNeutral; ++i) {
      const auto color = static_cast<float>(i);
      const float missing = std::max(1 - std::abs(color) / std::max(full, 1e-6f), 0.0f);
      values[i + kNeutral] = color + offset * (1 - std::pow(missing, 2.2f));
    }
  }
  // The upper bound stays below 256, as at() also reads the entry after the one it lands on.
  static float place(float color) { return std::min(std::max(color + kNeutral, 0.0f), 2 * kNeutral - 0.01f); }
  float at(float place) const {
    const int below = static_cast<int>(place);
    return values[below] + (values[below + 1] - values[below]) * (place - static_cast<float>(below));
  }
};

// The target colour at each lightness: less colourful towards white, and towards black after a rise.
struct TargetTable {
  std::array<float, 102> a, b;

  explicit TargetTable(const LabFace& face) {
    const float targetA = face.skinA + (face.targetA - face.skinA) * face.colorStrength;
    const float targetB = face.skinB + (face.targetB - face.skinB) * face.colorStrength;
    const float chroma = std::max(std::hypot(targetA, targetB), 1e-6f), light = face.targetL;
    constexpr float kRise = 70, kWhite = 150, kBlack = -150;
    // Makes both lines meet at light - 70. For a target lightness of 80 the chroma is doubled at
    // 10, 1.875 times as much at 0 and 0.71 times at 100.
    const float most = chroma * (1 + kRise / (kWhite - light));
    for (size_t i = 0; i < a.size(); ++i) {
      const auto x = static_cast<float>(i);
      const float there =
          x < light - kRise ? most * (x - kBlack) / (light - kRise - kBlack) : chroma * (kWhite - x) / (kWhite - light);
      a[i] = targetA * there / chroma;
      b[i] = targetB * there / chroma;
    }
  }
};

class FaceColors {
 public:
  FaceColors(const LabFace& face, const SkinColorParam& param, float levelFactor)
      : a_((face.targetA - face.skinA) * face.colorStrength * levelFactor),
        b_((face.targetB - face.skinB) * face.colorStrength * levelFactor),
        target_(face),
        pull_(static_cast<float>(std::clamp(param.iLevelS, 0, 100)) / 100) {}

  void apply(const uint8_t* weights, const float* lightness, int width, float* a, float* b) const {
    for (int x = 0; x < width; x += kStrip)
      applyStrip(weights + x, lightness + x, std::min(width - x, kStrip), a + x, b + x);
  }

 private:
  static constexpr int kStrip = 256;

  // In two loops, each of which turns into vector code.
  void applyStrip(const uint8_t* weights, const float* lightness, int width, float* a, float* b) const {
    float placeA[kStrip], placeB[kStrip], newA[kStrip], newB[kStrip];
    for (int x = 0; x < width; ++x) {
      placeA[x] = ShiftTable::place(a[x]);
      placeB[x] = ShiftTable::place(b[x]);
    }
    for (int x = 0; x < width; ++x) {
      // Lightness has to lie from 0 to below 101: the tables have 102 entries, and the one after
      // is read too.
      const int below = static_cast<int>(lightness[x]);
      const float part = lightness[x] - static_cast<float>(below);
      const float targetA = target_.a[below] + (target_.a[below + 1] - target_.a[below]) * part;
      const float targetB = target_.b[below] + (target_.b[below + 1] - target_.b[below]) * part;
      const float movedA = a_.at(placeA[x]), movedB = b_.at(placeB[x]);
      const float kept = keptDistance(movedA - targetA, movedB - targetB);
      const float weight = weights[x] * (1 / 255.0f);
      newA[x] = a[x] + weight * (targetA + (movedA - targetA) * kept - a[x]);
      newB[x] = b[x] + weight * (targetB + (movedB - targetB) * kept - b[x]);
    }
    std::copy_n(newA, width, a);
    std::copy_n(newB, width, b);
  }

  // The share of the distance to the target that is left. Colours that look nearly like it are drawn to it most.
  float keptDistance(float a, float b) const {
    constexpr float kNear = 0.1f, kFar = 2;
    const float distance = std::sqrt(0.005316f * a * a + 0.00371f * a * b + 0.001997f * b * b);
    const float beyond = distance - kNear;
    // The pull is nothing at both ends of the range, so it sets in without a step. With a full
    // pull, a distance of 0.5 keeps 1 - 0.79 * 0.4 / 0.5, about 0.37.
    const float kept = 1 - pull_ * (1 - beyond / (kFar - kNear)) * beyond / std::max(distance, kNear);
    return distance > kNear && distance < kFar ? kept : 1;
  }

  ShiftTable a_, b_;
  TargetTable target_;
  float pull_;
};

}  // namespace

void recolorSkin(const LabSkin& skin, const LabFrame& frame, const LabPlanes& band, const FramePart& place) {
  if (!frame.abMask) return;
  FaceRows faces(skin, place);
  MaskRows mask(*frame.abMask, place);
  std::vector<FaceColors> colors;
  // wanted needs an entry for each face. The tables are built anew with each call, thus with each
  // band.
  for (int i = 0; i < faces.count(); ++i) colors.emplace_back(skin.states[i], frame.wanted[i], skin.levelFactor);
  for (int y = 0; y < band.a.height; ++y) {
    const uint8_t* weights = mask.row(y);
    // Faces come one after another on the same planes, so where two of them have weights, the
    // later one starts from what the earlier left.
    for (int i = 0; i < faces.count(); ++i)
      if (const uint8_t* own = faces.of(i, y, weights))
        colors[i].apply(own, band.l.row(y), band.a.width, band.a.row(y), band.b.row(y));
  }
}

}  // namespace kelo
