// Moves hue, saturation and value of pixels from the skin that was measured towards the colour that was asked for.
#pragma once

#include <array>

#include "engines/skin_color/skin_color.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/color/hsv_planes.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {

// What is added to a hue, a saturation or a value, by how large it is itself. It comes from a smooth curve that maps
// all of them from 0 to 1.
class GainCurve {
 public:
  template <size_t kPoints>
  using Points = std::array<PointF, kPoints>;

  GainCurve() = default;
  explicit GainCurve(float everywhere) { plain_.fill({.constant = everywhere}); }
  // The slope is the curve's at one of its points.
  GainCurve(const Points<3>& points, size_t sloped, float slope);
  GainCurve(const Points<4>& points, size_t sloped, float slope);
  // Between two curves over the same places, of which the plain one has a slope of 1.
  GainCurve(const Points<4>& plain, const Points<4>& shaped, size_t sloped, float slope);

  // `shape` is the share of the shaped curve, 0 to 1.
  float operator()(float x, float shape = 0) const {
    const auto gain = [&](const std::array<Parabola, 3>& pieces) {
      const auto pick = [&](float Parabola::*factor) {
        const float first = pieces[0].*factor, second = pieces[1].*factor, third = pieces[2].*factor;
        return x <= firstEnd_ ? first : x <= secondEnd_ ? second : third;
      };
      return (pick(&Parabola::square) * x + pick(&Parabola::slope)) * x + pick(&Parabola::constant);
    };
    return gain(plain_) + shape * gain(shaping_);
  }

 private:
  float firstEnd_ = 0, secondEnd_ = 0;
  std::array<Parabola, 3> plain_ = {}, shaping_ = {};
};

class HsvTuning {
 public:
  // The zooms say how much of the way to the target is gone, from 0 to 1. `ratioLowHS` is the share of the measured
  // skin that is already below the target in both hue and saturation.
  HsvTuning(const Hsv& measured, const Hsv& target, const Hsv& zoom, float ratioLowHS);
  // From what the engine has measured. The share is that of its levels.
  HsvTuning(const HsvSkin& skin, const SkinColorParam& target, float share = 1);

  // Whether any pixel can change.
  bool any() const { return zoom_.h > 0 || zoom_.s > 0 || zoom_.v > 0; }
  // Tunes a row in place. Without weights, which are 0 to 255, every pixel counts in full.
  void tune(const uint8_t* luma, const uint8_t* weights, int width, float* h, float* s, float* v) const;

 private:
  static constexpr int kStrip = 256;
  void tuneStrip(const float* amount, float* shape, int width, float* h, float* s, float* v) const;

  Hsv target_, zoom_, way_;
  GainCurve hue_, saturation_;
  float valuePeak_ = 0;
  std::array<Parabola, 2> value_ = {};  // what is added on both sides of the measured one
  float saturationShape_ = 1;
};

// Tunes a part of a frame, as far as the mask says; null: everywhere. Bands give the same as the frame at once.
void tunePart(const HsvTuning& tuning, const FramePart& part, ConstPlane luma, const VBLK* mask, const HsvPlanes& hsv);

}  // namespace kelo
