#include "fenx/bokeh/focus_point.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <vector>

#include "fenx/base/log.h"

namespace kelo {
namespace {

bool isInside(const VRECT& area, OutlinePoint point) {
  return area.left < point.x && point.x < area.right && area.top < point.y && point.y < area.bottom;
}

// The depth found so far, whichever way its samples grow.
class Nearness {
 public:
  explicit Nearness(const BokehContext& context)
      : photo_(context.photo.srcImg),
        isDisparity_(context.depthType == kDepthAIStereo || context.depthType == kDepthAIStereoDisparity ||
                     context.depthType == kDepthMono),
        map_(isDisparity_ ? *context.invRectifyDisp : *context.denseDepth) {}

  explicit operator bool() const { return map_.data[0] && photo_.width > 0 && photo_.height > 0; }

  // The map's sample for a pixel of the photo, or the edge's for one outside.
  OutlinePoint onMap(OutlinePoint pixel) const {
    return {scaled(pixel.x, map_.width, photo_.width, map_.width - 1),
            scaled(pixel.y, map_.height, photo_.height, map_.height - 1)};
  }
  OutlinePoint onPhoto(OutlinePoint sample) const {
    return {scaled(sample.x, photo_.width, map_.width, photo_.width - 1),
            scaled(sample.y, photo_.height, map_.height, photo_.height - 1)};
  }
  // The samples of an area of the photo, which may lack any.
  VRECT onMap(const VRECT& area) const {
    return {scaled(area.left, map_.width, photo_.width, map_.width),
            scaled(area.top, map_.height, photo_.height, map_.height),
            scaled(area.right, map_.width, photo_.width, map_.width),
            scaled(area.bottom, map_.height, photo_.height, map_.height)};
  }

  // Larger where it is nearer.
  int at(OutlinePoint sample) const {
    const uint8_t* row = map_.data[0] + int64_t{sample.y} * map_.stride[0];
    return isDisparity_ ? reinterpret_cast<const uint16_t*>(row)[sample.x] : 255 - row[sample.x];
  }

 private:
  static int32_t scaled(int32_t value, int32_t to, int32_t from, int32_t most) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{value} * to / from, 0, most));
  }

  const VImageF& photo_;
  bool isDisparity_;
  const VImageF& map_;
};

// An eye of the first face, the nearer one where both are in the area; else its nose.
std::optional<OutlinePoint> featureInFocus(const Vision& vision, const VRECT& area, const Nearness& nearness) {
  constexpr float kTurnedAway = 60, kDoubtful = 0.8f;
  if (vision.faces.empty() || !vision.faces[0].hasIrises()) return {};
  const Face& face = vision.faces[0];
  if (std::abs(face.pose[1]) >= kTurnedAway) return {};
  const auto find = [&](int point, int part) -> std::optional<OutlinePoint> {
    const bool isSure = face.confidences.count <= kNosePart || face.confidences[part] >= kDoubtful;
    return isSure && isInside(area, face.points[point]) ? std::optional(face.points[point]) : std::nullopt;
  };
  const auto left = find(kLeftPupil, kLeftEyePart), right = find(kRightPupil, kRightEyePart);
  if (left && right) {
    FENX_LOG(Debug, "FocusStrategy: BothEyes, compare depth");
    return nearness.at(nearness.onMap(*left)) > nearness.at(nearness.onMap(*right)) ? left : right;
  }
  const char* strategy = left ? "LeftEyeOnly" : "RightEyeOnly";
  auto feature = left ? left : right;
  if (!feature) {
    strategy = "NoseOnly";
    feature = find(kNoseTip, kNosePart);
  }
  if (feature) FENX_LOG(Debug, "FocusStrategy: %s -> [%d %d]", strategy, feature->x, feature->y);
  return feature;
}

// The place that has a given share of the area before it.
std::optional<OutlinePoint> placeAtShare(const KeloFenxFocusInfo& info, const VRECT& area, const Nearness& nearness) {
  struct Sample {
    int nearness;
    OutlinePoint place;
  };
  FENX_LOG(Debug, "FocusStrategy: Fallback to depth region scan");
  std::vector<Sample> samples;
  const VRECT part = nearness.onMap(area);
  for (int y = part.top; y < part.bottom; ++y)
    for (int x = part.left; x < part.right; ++x) samples.push_back({nearness.at({x, y}), {x, y}});
  if (samples.empty()) return {};

  const bool isFar = info.AFFocusPosition > info.AFFocusPositionThreshold;
  const float share = isFar ? 1 - info.AFFocusForegroundRatio : info.AFFocusForegroundRatio;
  const auto count = static_cast<float>(samples.size());
  const auto index = static_cast<ptrdiff_t>(share > 0 ? std::min(share * count, count - 1) : 0);
  // Among equals the order is settled too, so that every machine chooses the same.
  std::ranges::nth_element(samples, samples.begin() + index, [](const Sample& a, const Sample& b) {
    return std::tuple(-a.nearness, a.place.y, a.place.x) < std::tuple(-b.nearness, b.place.y, b.place.x);
  });
  return nearness.onPhoto(samples[index].place);
}

OutlinePoint focusPointOf(const BokehContext& context) {
  const OutlinePoint wanted = {context.wishes.focusPtX, context.wishes.focusPtY};
  const KeloFenxFocusInfo& info = context.wishes.afFocusInfo;
  const auto [left, top, right, bottom] = info.AFFocusRect;
  const VImageF& photo = context.photo.srcImg;
  FENX_LOG(Debug, "AFFocusType %d,afRegions [%d %d %d %d],Position %d,Thre %d,Ratio %f,facenum %d,depthType %d",
           info.AFFocusType, left, top, right, bottom, info.AFFocusPosition, info.AFFocusPositionThreshold,
           info.AFFocusForegroundRatio, context.faceRects.count, context.depthType);
  const bool isArea =
      left < right && top < bottom && right >= 1 && bottom >= 1 && left < photo.width && top < photo.height;
  const Nearness nearness(context);
  if (!isArea || context.depthType == kDepthStereo || !nearness) return wanted;

  const VRECT area = {left, top, right, bottom};
  if (context.fenx.vision)
    if (const auto feature = featureInFocus(*context.fenx.vision, area, nearness)) return *feature;
  if (const auto place = placeAtShare(info, area, nearness)) return *place;
  return {(left + right) / 2, (top + bottom) / 2};
}

}  // namespace

void chooseFocusPoint(BokehContext& context) {
  context.focusPoint = focusPointOf(context);
  FENX_LOG(Debug, "calculate FocusPoint [%d %d]", context.focusPoint.x, context.focusPoint.y);
}

}  // namespace kelo
