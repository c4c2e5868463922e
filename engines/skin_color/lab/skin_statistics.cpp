/*
 * Reads the skin's colours from a coarse grid of samples of an NV21 frame. forSkin finds the
 * samples on skin and hands them to histograms, for the skin as one or sorted by a face map, and
 * describe turns each histogram into the lumas, tone limits and median colour of a state. Both
 * entry points check for skin before they write to their results.
 */
#include "engines/skin_color/lab/skin_statistics.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engines/skin_color/common/mask_axis.h"
#include "engines/skin_color/common/yuv_histogram.h"
#include "engines/skin_color/lab/skin_color_log.h"
#include "engines/skin_color/lab/tone_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {
namespace {

constexpr uint8_t kSkin = 200;  // a mask value above it is skin

// A few samples of the frame, whatever its size. Coverage is a share of them.
struct Grid {
  int samples;          // on each axis, about
  float leastCoverage;  // smaller skin tells nothing of its darkest and brightest points

  // Keeps between one and two times `samples` points on a large enough axis. With 150 samples, 299
  // pixels have step 1, 300 have step 2 and 1000 have step 6.
  int step(int size) const { return size < 2 * samples ? 1 : size / (2 * samples) * 2; }
  float coverage(int64_t count, const VImage& frame) const {
    return static_cast<float>(count) /
           static_cast<float>(std::min(frame.i32Width, samples) * std::min(frame.i32Height, samples));
  }
};
// For a frame of at least 150 pixels each way, one face needs more than 0.006 * 22500 = 135
// samples; with several, on 200 each way, more than 20 are enough.
constexpr Grid kOneFace = {150, 0.006f}, kSeveralFaces = {200, 0.0005f};

// Calls body(luma, vu, x, y) for every sample on skin.
template <class Body>
void forSkin(const Grid& grid, const VImage& frame, const VBLK& mask, Body&& body) {
  const ConstPlane luma = plane(frame, 0), chroma = plane(frame, 1), weights = plane(mask);
  const MaskAxis across(mask.i32Width, luma.width), down(mask.i32Height, luma.height);
  const int stepX = grid.step(luma.width), stepY = grid.step(luma.height);
  for (int y = 0; y <= luma.height - stepY; y += stepY) {
    const uint8_t* row = weights.row(down(y));
    for (int x = 0; x <= luma.width - stepX; x += stepX)
      if (row[across(x)] > kSkin) body(luma.row(y)[x], chroma.row(y / 2) + (x & ~1), x, y);
  }
}

// The skin's single colours, to be converted in one go.
class LabHistograms {
 public:
  void add(uint8_t luma, const uint8_t* vu) {
    y_.push_back(luma);
    v_.push_back(vu[0]);
    u_.push_back(vu[1]);
  }

  void countInto(LabFace& state) {
    const auto count = static_cast<int>(y_.size());
    // One block holds L, a and b behind each other, each as a plane of a single row.
    std::vector<float> lab(size_t{3} * count);
    const auto line = [=](auto* data) { return PlaneOf<std::remove_pointer_t<decltype(data)>>{data, count, 1, count}; };
    const LabPlanes colors = {line(lab.data()), line(lab.data() + count), line(lab.data() + 2 * count)};
    yuvToLab({line(y_.data()), line(u_.data()), line(v_.data())}, colors);
    // Clamped before the cast, so the result fits the 101 bins.
    const auto bin = [](float value) { return static_cast<size_t>(std::clamp(value, 0.0f, 100.0f)); };
    for (int i = 0; i < count; ++i) {
      const float a = colors.a.data[i], b = colors.b.data[i];
      // Lightness is rounded and chroma truncated. Counts are added to what the state has, so its
      // bins should start at 0.
      ++state.histogramL[bin(colors.l.data[i] + 0.5f)];
      ++state.histogramC[bin(std::sqrt(a * a + b * b))];
    }
  }

 private:
  std::vector<uint8_t> y_, u_, v_;
};

void describe(const YuvHistogram& skin, const Grid& grid, const VImage& frame, LabFace& state) {
  const bool isLarge = grid.coverage(skin.count(), frame) > grid.leastCoverage;
  // Luma 128 becomes 50.
  const auto percent = [](int luma) { return int64_t{luma} * 100 / 255; };
  // The darkest 0.1 and 5 percent and the brightest 5 and 0.5 percent set the four marks. Too
  // little skin gives the full span of 0 to 100 instead. They are in place before setToneLimits
  // gets the state.
  state.lumaMin = isLarge ? percent(skin.y.fromBelow(0.001)) : 0;
  state.lumaLow = isLarge ? percent(skin.y.fromBelow(0.05)) : 0;
  state.lumaHigh = isLarge ? percent(skin.y.fromAbove(0.05)) : 100;
  state.lumaMax = isLarge ? percent(skin.y.fromAbove(0.005)) : 100;
  setToneLimits(state);

  const auto median = [](const Histogram& channel) { return static_cast<uint8_t>(channel.median()); };
  // The channels have separate medians, so the colour needn't occur in the frame. The conversion
  // writes straight into the state through planes of one pixel.
  uint8_t y = median(skin.y), u = median(skin.u), v = median(skin.v);
  yuvToLab({{&y, 1, 1, 1}, {&u, 1, 1, 1}, {&v, 1, 1, 1}},
           {{&state.skinL, 1, 1, 1}, {&state.skinA, 1, 1, 1}, {&state.skinB, 1, 1, 1}});
}

}  // namespace

Status measureColors(const VImage& frame, const VBLK& mask, Histogram& luma, LabFace& state) {
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_GetParamLAB");
  YuvHistogram skin;
  LabHistograms histograms;
  forSkin(kOneFace, frame, mask, [&](uint8_t y, const uint8_t* vu, int, int) {
    skin.add(y, vu);
    histograms.add(y, vu);
  });
  if (skin.count() == 0) return Cause::kInvalid;
  // Conversion of every sample is spared when the state doesn't ask for histograms.
  if (state.hasHistograms) histograms.countInto(state);
  describe(skin, kOneFace, frame, state);
  luma = skin.y;
  return {};
}

Status measureColorsByFace(const VImage& frame, const VBLK& mask, const VBLK& faceMap, std::span<LabFace> states) {
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_GetParamLAB");
  std::array<YuvHistogram, LabSkin::kStates> skins;
  // Needs at least one state and at most kStates.
  const size_t last = states.size() - 1;
  const MaskAxis across(faceMap.i32Width, frame.i32Width), down(faceMap.i32Height, frame.i32Height);
  forSkin(kSeveralFaces, frame, mask, [&](uint8_t luma, const uint8_t* vu, int x, int y) {
    // Labels beyond the last state count as the last: with three states, label 7 goes to state 2.
    const size_t face = std::min<size_t>(plane(faceMap).row(down(y))[across(x)], last);
    skins[face].add(luma, vu);
    // Adds a face's sample to the whole as well; without the check, samples outside the faces
    // would count twice.
    if (face != last) skins[last].add(luma, vu);
  });
  if (skins[last].count() == 0) return Cause::kInvalid;
  for (size_t i = 0; i < states.size(); ++i)
    describe(skins[i].count() > 0 ? skins[i] : skins[last], kSeveralFaces, frame, states[i]);
  return {};
}

}  // namespace kelo
