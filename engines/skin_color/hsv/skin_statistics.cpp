/*
 * Collects the pixels under a skin mask and reduces them to one median colour, a measure of how
 * even their hue is, and shares and ranges for the tune. measureColor reads the image once and
 * hands out the samples. compareWithTarget works on those alone, so another target needs no second
 * look at the image.
 */
#include "engines/skin_color/hsv/skin_statistics.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engines/skin_color/common/yuv_histogram.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/color_model.h"
#include "kelo/color.h"

namespace kelo {
namespace {

constexpr uint8_t kSkin = 128;
constexpr int kDarkest = 80, kBrightest = 230;  // lumas that show their colour
// Puts red at 0.5. Skin lies close to red, and without the shift its hues would fall partly near 0
// and partly near 1, which would spoil extremes and differences.
constexpr float kHueShift = 0.5f;

Hsv toHsv(int y, int u, int v) {
  Bgr color;
  yuv2bgr(&color.b, &color.g, &color.r, static_cast<float>(y), static_cast<float>(u), static_cast<float>(v));
  Hsv hsv;
  bgr2hsv(&hsv.h, &hsv.s, &hsv.v, color.b, color.g, color.r, kHueShift);
  // Bright skin may be redder than any screen shows.
  return {hsv.h, std::min(hsv.s, 1.0f), std::min(hsv.v, 1.0f)};
}

// Shares of the skin that lie off the target, and its extremes.
class ColorShares {
 public:
  explicit ColorShares(const Hsv& target) : target_(target) {}

  // The limits for hue keep a minimum distance whatever the target. For a target of 0.52 they are
  // 0.48 and 0.58, for 0.55 they are 0.49 and 0.59.
  void add(const Hsv& color) {
    ++count_;
    lowHS_ += color.h < target_.h - 0.02f && color.s < target_.s - 0.03f;
    lowH_ += color.h < std::min(target_.h - 0.04f, 0.49f);
    highH_ += color.h > std::max(target_.h + 0.04f, 0.58f);
    highS_ += color.s > target_.s + 0.04f;
    least_ = {std::min(least_.h, color.h), std::min(least_.s, color.s), std::min(least_.v, color.v)};
    most_ = {std::max(most_.h, color.h), std::max(most_.s, color.s), std::max(most_.v, color.v)};
  }

  void writeTo(HsvTune& tune) const {
    const auto share = [this](int64_t part) {
      // Without samples the shares become 0 instead of a division by zero.
      return static_cast<float>(part) / static_cast<float>(std::max<int64_t>(count_, 1));
    };
    const auto inRange = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    tune.ratioLowHS = share(lowHS_);
    tune.ratioLowH = share(lowH_);
    tune.ratioHighH = share(highH_);
    tune.ratioHighS = share(highS_);
    tune.minH = inRange(least_.h), tune.minS = inRange(least_.s), tune.minV = inRange(least_.v);
    tune.maxH = inRange(most_.h), tune.maxS = inRange(most_.s), tune.maxV = inRange(most_.v);
  }

 private:
  const Hsv target_;
  int64_t count_ = 0, lowHS_ = 0, lowH_ = 0, highH_ = 0, highS_ = 0;
  Hsv least_ = {1, 1, 1}, most_ = {0, 0, 0};
};

// Hues, in hundredths of a turn, on each side of a line.
class SidedHues {
 public:
  explicit SidedHues(const SplitLine* line) : line_(line) {}

  void add(int x, int y, float hue) {
    if (!line_) return;
    const auto [from, to] = *line_;
    // The sign of the cross product tells the side. For a line from (0, 34) to (39, 34) the rows
    // above are positive; row 34 itself and those below go to the other histogram. 64 bits keep
    // the products from overflowing.
    const int64_t side = (int64_t{x} - from.x) * (to.y - from.y) - (int64_t{y} - from.y) * (to.x - from.x);
    hues_[side > 0].add(static_cast<uint8_t>(std::clamp(hue * 100, 0.0f, 100.0f)));
  }

  float evenness() const {
    // With one side empty there is nothing to compare, and the skin counts as even.
    if (hues_[0].count() == 0 || hues_[1].count() == 0) return 1;
    const int difference = std::abs(hues_[0].median() - hues_[1].median());
    return along({{13, 1}, {18, 0.3f}, {30, 0}}, static_cast<float>(difference));
  }

 private:
  const SplitLine* line_;
  Histogram hues_[2];
};

}  // namespace

Status measureColor(const VImage& nv21, ConstPlane mask, const SplitLine* split, HsvTune& tune, SkinMeasurement& skin) {
  KELO_TIME_STAGE(imageLog, "OSCH_Preprocess-->_GetMidColorWithMaskForHSV");
  Histogram luma;       // of all skin
  YuvHistogram colors;  // of what shows its colour
  SidedHues hues(split);
  std::vector<Hsv> samples;
  for (int row = 0; row < mask.height; ++row) {
    const uint8_t *weights = mask.row(row), *lumas = plane(nv21).row(row), *vu = plane(nv21, 1).row(row / 2);
    for (int x = 0; x < mask.width; ++x) {
      if (weights[x] < kSkin) continue;
      // Counted before dark and bright pixels are dropped, so skinRatio and lumaRange include
      // glare and deep shade.
      luma.add(lumas[x]);
      if (lumas[x] < kDarkest || lumas[x] > kBrightest) continue;
      // Two neighbours share one pair, V before U: pixels 6 and 7 both read the bytes at 6 and 7.
      const uint8_t* chroma = vu + (x & ~1);
      colors.add(lumas[x], chroma);
      const Hsv color = toHsv(lumas[x], chroma[1], chroma[0]);
      samples.push_back(color);
      hues.add(x, row, color.h);
    }
  }
  // These two are written even when the call then ends with kNoSkin.
  tune.skinRatio = static_cast<float>(luma.count()) / static_cast<float>(mask.width * mask.height);
  tune.lumaRange = static_cast<float>(std::max(luma.fromAbove(0.05) - luma.fromBelow(0.15), 0)) / 255;
  if (colors.count() == 0) return Status::ofLibrary(kNoSkin);
  // The medians are taken per channel in YUV and converted together, so the result need not be the
  // colour of a real pixel.
  skin = {.median = toHsv(colors.y.median(), colors.u.median(), colors.v.median()),
          .evenness = hues.evenness(),
          .samples = std::move(samples)};
  return {};
}

void compareWithTarget(std::span<const Hsv> samples, const Hsv& target, HsvTune& tune) {
  ColorShares shares(target);
  for (const Hsv& color : samples) shares.add(color);
  shares.writeTo(tune);
}

}  // namespace kelo
