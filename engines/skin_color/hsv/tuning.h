// Moves hue, saturation and value of pixels from the skin that was measured towards the colour that was asked for.
#pragma once

#include <array>

#include "engines/skin_color/common/curves.h"
#include "engines/skin_color/skin_color.h"
#include "imagelib/color/hsv_planes.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {

struct Hsv {
  float h, s, v;
};

// What is added to a hue or a saturation, by its own value: most at the measured skin, less at the target and beyond
// it.
class GainCurve {
 public:
  // From left to right, with the first at 0 and the last at 1.
  using Points = std::array<PointF, 4>;

  GainCurve() = default;
  explicit GainCurve(float everywhere) { plain_.fill({.constant = everywhere}); }
  // Two curves of values: one that moves all of them about as far, and one that has the full shape. The slope is that
  // of the latter at one of its points.
  GainCurve(const Points& plain, const Points& shaped, size_t sloped, float slope);

  // How much of the shape counts is 0 to 1.
  float operator()(float x, float shape) const {
    const auto gain = [&](const std::array<Parabola, 3>& pieces) {
      const auto pick = [&](float Parabola::*factor) {
        return x <= firstEnd_ ? pieces[0].*factor : x <= secondEnd_ ? pieces[1].*factor : pieces[2].*factor;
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
  // From what the engine has measured.
  HsvTuning(const SkinColorHandle& handle, const SkinColorParam& target);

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
void VTuneHSVImg(const HsvTuning& tuning, const FramePart& part, ConstPlane luma, const VBLK* mask,
                 const HsvPlanes& hsv);
void VTuneHSVImgByParam(const SkinColorHandle& handle, const FramePart& part, ConstPlane luma, const VBLK* mask,
                        const HsvPlanes& hsv);

}  // namespace kelo
