#include "fenx/bokeh/focus_point.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <vector>

#include "fenx/base/log.h"

namespace kelo {
namespace {

bool isInside(const VRECT& area, Pixel point) {
  return area.left < point.x && point.x < area.right && area.top < point.y && point.y < area.bottom;
}

// The depth found so far, whichever way its samples grow.
class DepthMap {
 public:
  static constexpr int kMostDepth = std::numeric_limits<uint16_t>::max();

  DepthMap(const BokehContext& context, const FoundDepth& depth)
      : type(depth.type),
        photo_(context.photo.srcImg),
        isDisparity_(depth.type == kDepthAIStereo || depth.type == kDepthAIStereoDisparity || depth.type == kDepthMono),
        map_(isDisparity_ ? *depth.sparseDisp : *depth.denseDepth) {}

  explicit operator bool() const { return map_.ppu8Plane[0] && photo_.width > 0 && photo_.height > 0; }

  // The map's sample for a pixel of the photo, or the edge's for one outside.
  Pixel onMap(Pixel pixel) const {
    return {scaled(pixel.x, map_.i32Width, photo_.width, map_.i32Width - 1),
            scaled(pixel.y, map_.i32Height, photo_.height, map_.i32Height - 1)};
  }
  Pixel onPhoto(Pixel sample) const {
    return {scaled(sample.x, photo_.width, map_.i32Width, photo_.width - 1),
            scaled(sample.y, photo_.height, map_.i32Height, photo_.height - 1)};
  }
  // The samples of an area of the photo, which may lack any.
  VRECT onMap(const VRECT& area) const {
    return {scaled(area.left, map_.i32Width, photo_.width, map_.i32Width),
            scaled(area.top, map_.i32Height, photo_.height, map_.i32Height),
            scaled(area.right, map_.i32Width, photo_.width, map_.i32Width),
            scaled(area.bottom, map_.i32Height, photo_.height, map_.i32Height)};
  }

  int at(Pixel sample) const {
    const uint8_t* row = map_.ppu8Plane[0] + int64_t{sample.y} * map_.pi32Pitch[0];
    return isDisparity_ ? reinterpret_cast<const uint16_t*>(row)[sample.x] : row[sample.x];
  }
  // Grows from the nearest sample to the farthest.
  int distance(int depth) const { return isDisparity_ ? kMostDepth - depth : depth; }

  const int32_t type;

 private:
  static int32_t scaled(int32_t value, int32_t to, int32_t from, int32_t most) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{value} * to / from, 0, most));
  }

  const VImageF& photo_;
  bool isDisparity_;
  const VImage& map_;
};

// An eye of the face, the nearer one where both are in the area; else its nose.
std::optional<Pixel> featureInFocus(const Face& face, const VRECT& area, const DepthMap& depth) {
  constexpr float kTurnedAway = 60, kDoubtful = 0.8f;
  const float yaw = face.pose[1];
  const auto& sureness = face.confidences;
  const bool isSurenessKnown = sureness.count > kNosePart;
  const auto isSeen = [&](int point, int part) {
    return std::abs(yaw) < kTurnedAway && isInside(area, face.points[point]) &&
           (!isSurenessKnown || sureness[part] >= kDoubtful);
  };
  const Pixel left = face.points[kLeftPupil], right = face.points[kRightPupil], nose = face.points[kNoseTip];
  const bool seesLeft = isSeen(kLeftPupil, kLeftEyePart), seesRight = isSeen(kRightPupil, kRightEyePart);
  if (isSurenessKnown)
    FENX_LOG(Debug, "leftEyeConf %f rightEyeConf %f noseConf %f", sureness[kLeftEyePart], sureness[kRightEyePart],
             sureness[kNosePart]);
  FENX_LOG(Debug, "left[%d %d %d] right[%d %d %d] confidenceNum %d yaw %f", seesLeft, left.x, left.y, seesRight,
           right.x, right.y, sureness.count, yaw);

  if (seesLeft && seesRight) {
    FENX_LOG(Debug, "FocusStrategy: BothEyes, compare depth");
    const Pixel leftPlace = depth.onMap(left), rightPlace = depth.onMap(right);
    FENX_LOG(Debug, "left[%d %d] right[%d %d]", leftPlace.x, leftPlace.y, rightPlace.x, rightPlace.y);
    const int leftDepth = depth.at(leftPlace), rightDepth = depth.at(rightPlace);
    FENX_LOG(Debug, "left[%d] right[%d]", leftDepth, rightDepth);
    return depth.distance(leftDepth) < depth.distance(rightDepth) ? left : right;
  }
  const auto chosen = [](const char* strategy, Pixel feature) {
    FENX_LOG(Debug, "FocusStrategy: %s -> [%d %d]", strategy, feature.x, feature.y);
    return feature;
  };
  if (seesLeft) return chosen("LeftEyeOnly", left);
  if (seesRight) return chosen("RightEyeOnly", right);
  if (isSeen(kNoseTip, kNosePart)) return chosen("NoseOnly", nose);
  return {};
}

// The sample of a part of the map that has `before` others before it: nearer ones and, among equals, those above and to
// the left, so that every machine chooses the same.
Pixel sampleInOrder(const DepthMap& depth, const VRECT& part, int64_t before) {
  std::vector<uint32_t> counts(DepthMap::kMostDepth + 1);  // of samples, by their distance
  for (int y = part.top; y < part.bottom; ++y)
    for (int x = part.left; x < part.right; ++x) ++counts[depth.distance(depth.at({x, y}))];
  int distance = 0;
  for (; counts[distance] <= before; ++distance) before -= counts[distance];
  const int wanted = depth.distance(distance);
  for (int y = part.top;; ++y)
    for (int x = part.left; x < part.right; ++x)
      if (depth.at({x, y}) == wanted && before-- == 0) return {x, y};
}

// The place that has a given share of the area before it; the middle of an area too small for the map.
Pixel placeAtShare(const BokehContext& context, const VRECT& area, const DepthMap& depth) {
  const VRECT part = depth.onMap(area);
  FENX_LOG(Debug, "convRegion [%d %d %d %d]", part.left, part.top, part.right, part.bottom);
  const int64_t samples = int64_t{widthOf(part)} * heightOf(part);
  FENX_LOG(Debug, "depthDatas size [%d]", static_cast<int>(samples));
  if (samples == 0) {
    const Pixel middle = middleOf(area);
    FENX_LOG(Error, "depthDatas empty! convRegion[%d %d %d %d] depthType=%d, keep center [%d %d]", part.left, part.top,
             part.right, part.bottom, depth.type, middle.x, middle.y);
    return middle;
  }

  const KeloFenxFocusInfo& info = context.wishes.afFocusInfo;
  const bool isFar = info.AFFocusPosition > info.AFFocusPositionThreshold;
  const float share = isFar ? 1 - info.AFFocusForegroundRatio : info.AFFocusForegroundRatio;
  const float before = share > 0 ? std::min(share, 1.0f) * static_cast<float>(samples) : 0;
  const int64_t index = std::min(static_cast<int64_t>(before), samples - 1);
  const Pixel chosen = sampleInOrder(depth, part, index);
  if (isLogged(kLogDebug)) {
    const Pixel first = sampleInOrder(depth, part, 0), last = sampleInOrder(depth, part, samples - 1);
    FENX_LOG(Debug, "AF Ratio %f,Position %d,THRESHOLD %d,index %d,value %d,min %d,max %d", info.AFFocusForegroundRatio,
             info.AFFocusPosition, info.AFFocusPositionThreshold, static_cast<int>(index), depth.at(chosen),
             depth.at(first), depth.at(last));
  }
  return depth.onPhoto(chosen);
}

Pixel focusPointOf(const BokehContext& context, const FoundDepth& depth) {
  const Pixel wanted = {context.wishes.focusPtX, context.wishes.focusPtY};
  const KeloFenxFocusInfo& info = context.wishes.afFocusInfo;
  const auto [left, top, right, bottom] = info.AFFocusRect;
  const VImageF& photo = context.photo.srcImg;
  FENX_LOG(Debug, "AFFocusType %d,afRegions [%d %d %d %d],Position %d,Thre %d,Ratio %f,facenum %d,depthType %d",
           info.AFFocusType, left, top, right, bottom, info.AFFocusPosition, info.AFFocusPositionThreshold,
           info.AFFocusForegroundRatio, context.faceRects.count, depth.type);
  const bool isArea =
      left < right && top < bottom && right >= 1 && bottom >= 1 && left < photo.width && top < photo.height;
  const DepthMap map(context, depth);
  if (!isArea || depth.type == kDepthStereo || !map) return wanted;

  const VRECT area = {left, top, right, bottom};
  const Faces faces = context.fenx.vision ? context.fenx.vision->wantedFaces() : Faces();
  if (!faces.empty() && faces[0].hasIrises())
    if (const auto feature = featureInFocus(faces[0], area, map)) return *feature;
  FENX_LOG(Debug, "FocusStrategy: Fallback to depth region scanlandmarkValid=%d pointNum=%d yaw=%f", 1,
           faces.empty() ? 0 : faces[0].points.count, faces.empty() ? 0 : faces[0].pose[1]);
  return placeAtShare(context, area, map);
}

}  // namespace

void chooseFocusPoint(const BokehContext& context, FoundDepth& depth) {
  depth.focusPoint = focusPointOf(context, depth);
  FENX_LOG(Debug, "calculate FocusPoint [%d %d]", depth.focusPoint.x, depth.focusPoint.y);
}

}  // namespace kelo
