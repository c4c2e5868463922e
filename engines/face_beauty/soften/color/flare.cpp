/*
 * Measures stray light in an NV21 frame and takes it out of YUV planes. findFlare samples the
 * frame into a histogram of each pixel's darkest channel, and reads the veil from where that
 * histogram begins. removeFlare gets a tone curve for each channel through curveOf, and takes
 * strips of pixels to BGR, through the curves and back. The curves are interpolated from a small
 * grid of known points on first use, into one table that later calls share.
 */
#include "engines/face_beauty/soften/color/flare.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "imagelib/color/color_model.h"

namespace kelo {
namespace {

constexpr int kLevels = 256, kStrengths = 128;

// A smooth curve through rising or falling values, which never overshoots.
template <size_t kPoints>
float smoothAlong(const std::array<float, kPoints>& places, const std::array<float, kPoints>& values, float x) {
  // Finds the piece that holds x. Beyond either end the outermost piece serves, and the clamp of t
  // then gives the end value.
  size_t i = 0;
  while (i + 2 < kPoints && x > places[i + 1]) ++i;
  const auto slope = [&](size_t piece) {
    return (values[piece + 1] - values[piece]) / (places[piece + 1] - places[piece]);
  };
  const auto tangent = [&](size_t point) {
    if (point == 0) return slope(0);
    if (point == kPoints - 1) return slope(kPoints - 2);
    const float before = slope(point - 1), after = slope(point);
    // The harmonic mean leans to the flatter side: slopes 1 and 3 give 1.5. At a peak, a dip or a
    // flat piece the tangent is 0, which prevents overshoot.
    return before * after <= 0 ? 0.0f : 2 * before * after / (before + after);
  };
  const float width = places[i + 1] - places[i], t = std::clamp((x - places[i]) / width, 0.0f, 1.0f);
  const float s = 1 - t;
  return s * s * ((1 + 2 * t) * values[i] + t * width * tangent(i)) +
         t * t * ((3 - 2 * t) * values[i + 1] - s * width * tangent(i + 1));
}

constexpr std::array<float, 5> kKnownStrengths = {0, 32, 64, 96, 127};
constexpr std::array<float, 11> kKnownLevels = {0, 1, 32, 64, 96, 128, 160, 192, 224, 254, 255};
// A row for each of kKnownStrengths, a column for each of kKnownLevels: at strength 64, level 64
// becomes 34.067. Each row keeps 0 and 255 in place.
constexpr std::array<std::array<float, 11>, 5> kKnown = {{
    {0, 0.995f, 31.969f, 63.973f, 95.978f, 127.982f, 159.986f, 191.991f, 223.996f, 254, 255},
    {0, 0.648f, 25.155f, 55.350f, 89.907f, 124.289f, 157.710f, 190.686f, 223.423f, 253.983f, 255},
    {0, 0.142f, 8.997f, 34.067f, 70.955f, 113.502f, 151.311f, 187.088f, 221.861f, 253.937f, 255},
    {0, 0, 0, 0, 27, 86.411f, 137.143f, 179.5f, 218.649f, 253.844f, 255},
    {0, 0, 0, 0, 0, 0, 105.315f, 164.635f, 212.688f, 253.676f, 255},
}};

using ToneCurves = std::array<std::array<float, kLevels>, kStrengths>;

const ToneCurves& curves() {
  static const ToneCurves table = [] {
    ToneCurves curves;
    for (int level = 0; level < kLevels; ++level) {
      // This level's value at the five known strengths, from which the loop below fills in the
      // strengths between.
      std::array<float, 5> values;
      for (size_t i = 0; i < values.size(); ++i)
        values[i] = smoothAlong(kKnownLevels, kKnown[i], static_cast<float>(level));
      for (int i = 0; i < kStrengths; ++i)
        curves[i][level] = smoothAlong(kKnownStrengths, values, static_cast<float>(i));
    }
    return curves;
  }();
  return table;
}

// Curves are read between loops of plain arithmetic, which the compiler turns into vector code.
constexpr int kStrip = 256;
using Strip = std::array<float, kStrip>;

// What lies between whole levels stays on top.
void correct(const std::array<float, kLevels>& curve, int width, Strip& channel) {
  std::array<int, kStrip> levels;
  Strip onCurve;
  // The clamp is for the lookup alone: 64.3 reads level 64 and keeps its 0.3, and 260 reads level
  // 255 and keeps its 5. The width must not exceed kStrip, the size of these buffers.
  for (int x = 0; x < width; ++x) levels[x] = static_cast<int>(std::clamp(channel[x] + 0.5f, 0.0f, 255.0f));
  for (int x = 0; x < width; ++x) onCurve[x] = curve[levels[x]];
  for (int x = 0; x < width; ++x) channel[x] = onCurve[x] + channel[x] - static_cast<float>(levels[x]);
}

// The first level from `start` on up to which so many samples lie; 0 when there are never so many.
int levelReaching(const std::array<int64_t, kLevels>& counts, int start, double samples) {
  // When no samples are asked for, the first step already has enough, so the result is `start`
  // itself.
  int64_t sum = 0;
  for (int i = start; i < kLevels; ++i)
    if (sum += counts[i]; static_cast<double>(sum) >= samples) return i;
  return 0;
}

// Where the photo's own tones begin: lone dark pixels before don't count. 0 when they begin nowhere.
int firstTone(const std::array<int64_t, kLevels>& counts, double pixels) {
  int64_t below = 0;
  for (int i = 0; i + 2 < kLevels; ++i) {
    below += counts[i];
    const bool rises = counts[i] < counts[i + 1] && counts[i + 1] < counts[i + 2];
    if (rises || static_cast<double>(below) >= 0.01 * pixels) return i;
  }
  return 0;
}

// How many of the samples are darker than the veil, from the levels up to which 0.05 % and 1 % of them lie. A surface
// fitted to both: about 1.4 % where tones begin at once, and next to none where they take 20 levels.
float shareBelowVeil(float few, float some) {
  return std::clamp(2.007e-5f * some * some - 3.972e-5f * few * some + 1.964e-5f * few * few + 0.001031f * few -
                        0.001059f * some + 0.0147f,
                    0.0f, 1.0f);
}

}  // namespace

Flare findFlare(const VImage& frame) {
  constexpr int kSide = 400;  // a sample of so many rows and columns
  std::array<int64_t, kLevels> darkest = {};
  double sums[3] = {};
  const ConstPlane luma = plane(frame, 0), chroma = plane(frame, 1);
  for (int y = 0; y < kSide; ++y) {
    // A frame smaller than the grid gives some pixels more than once, so there are kPixels samples
    // at any size.
    const int row = y * luma.height / kSide;
    for (int x = 0; x < kSide; ++x) {
      const int column = x * luma.width / kSide;
      // Rounds down to an even byte, where the V of a pair lies, followed by its U.
      const uint8_t* vu = chroma.row(row / 2) + column / 2 * 2;
      const Bgr color =
          toBgr(Yuv{static_cast<float>(luma.row(row)[column]), static_cast<float>(vu[1]), static_cast<float>(vu[0])});
      const uint8_t channels[] = {toByte(color.r), toByte(color.g), toByte(color.b)};
      ++darkest[std::min({channels[0], channels[1], channels[2]})];
      for (int i = 0; i < 3; ++i) sums[i] += channels[i];
    }
  }

  constexpr double kPixels = double{kSide} * kSide;
  const int start = firstTone(darkest, kPixels);
  const auto few = static_cast<float>(levelReaching(darkest, start, 0.0005 * kPixels));
  const auto some = static_cast<float>(levelReaching(darkest, start, 0.01 * kPixels));
  // With 800 samples on each level from 60 on, start and few are 61 and some is 62. The share is
  // then about 0.0119, or 1911 samples, which level 63 reaches, and the veil is 55.
  const float share = some > few ? shareBelowVeil(few, some) : 0;
  // Tones that begin at level 8 or below thus give no veil.
  constexpr int kBlack = 8;
  const auto veil = static_cast<float>(std::max(levelReaching(darkest, start, double{share} * kPixels) - kBlack, 0));

  // In coloured light the veil has its colour.
  const float least = static_cast<float>(std::min({sums[0], sums[1], sums[2]}) / 255);
  // No tint up to a veil of 40, all of it from 50 on. At a veil of 60, a channel with 1.2 times
  // the least sum gets about 72.
  const float tint = std::clamp((veil - 40) / 10, 0.0f, 1.0f);
  const auto channel = [&](double sum) {
    // The 0.001 keeps a wholly black frame from dividing by 0.
    const float more = (static_cast<float>(sum / 255) - least) * tint / (least + 0.001f);
    return std::clamp(veil * (1 + more), 0.0f, kStrengths - 1.0f);
  };
  return {std::min(veil, kStrengths - 1.0f), channel(sums[0]), channel(sums[1]), channel(sums[2])};
}

const std::array<float, kLevels>& curveOf(float strength) {
  // The fraction is cut off, so 64.9 reads curve 64, and the clamp keeps the index within the
  // table.
  return curves()[static_cast<int>(std::clamp(strength, 0.0f, kStrengths - 1.0f))];
}

void removeFlare(const Flare& flare, const YuvPlanes& planes) {
  // Each channel goes by its own strength. The overall strength isn't read here, so whether to
  // call at all is up to the caller.
  const auto &redCurve = curveOf(flare.red), &greenCurve = curveOf(flare.green), &blueCurve = curveOf(flare.blue);
  Strip red, green, blue;
  for (int y = 0; y < planes.y.height; ++y)
    for (int left = 0; left < planes.y.width; left += kStrip) {
      const int width = std::min(planes.y.width - left, kStrip);
      // The three planes must not overlap, as __restrict promises, and u and v must be as large as
      // y.
      uint8_t* __restrict lumas = planes.y.row(y) + left;
      uint8_t* __restrict us = planes.u.row(y) + left;
      uint8_t* __restrict vs = planes.v.row(y) + left;
      for (int x = 0; x < width; ++x) {
        const Yuv yuv = {static_cast<float>(lumas[x]), static_cast<float>(us[x]), static_cast<float>(vs[x])};
        const Bgr color = toBgr(yuv);
        blue[x] = color.b, green[x] = color.g, red[x] = color.r;
      }
      correct(redCurve, width, red);
      correct(greenCurve, width, green);
      correct(blueCurve, width, blue);
      for (int x = 0; x < width; ++x) {
        const Yuv yuv = toYuv(Bgr{blue[x], green[x], red[x]});
        lumas[x] = toByte(yuv.y), us[x] = toByte(yuv.u), vs[x] = toByte(yuv.v);
      }
    }
}

}  // namespace kelo
