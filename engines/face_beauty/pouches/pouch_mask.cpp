#include "engines/face_beauty/pouches/pouch_mask.h"

#include <algorithm>
#include <array>
#include <vector>

#include "face_model/painter.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

constexpr int kWidth = 446, kHeight = 304;

// The corners of the eye and the point below it that makes a regular triangle with them.
constexpr PixelTriangle kAnchors = {{{141, 15}, {387, 56}, {228, 248}}};
// Where folds and glasses are known, the mask may begin closer to the eye.
constexpr int kCloser = 10;

constexpr float smoothStep(float from, float to, float x) {
  const float t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

// A crescent that hangs from the lower lid. `along` leads from the outer corner of the eye (0) to the inner one (1),
// `below` is as long.
float crescent(float along, float below) {
  const float lid = 0.02f + 0.64f * std::max(along * (1 - along), 0.0f);
  return smoothStep(-0.35f, 0.05f, along) * (1 - smoothStep(0.95f, 1.2f, along)) * smoothStep(lid, lid + 0.12f, below) *
         (1 - smoothStep(0.62f, 0.95f, below)) * (0.7f + 0.3f * along);
}

class PouchTemplate {
 public:
  PouchTemplate() : pixels_(kWidth * kHeight) {
    constexpr PointF kOuter = {141, 25}, kToInner = {246, 41};
    constexpr float kSquare = kToInner.x * kToInner.x + kToInner.y * kToInner.y;
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) {
        const PointF from = PointF{static_cast<float>(x), static_cast<float>(y)} - kOuter;
        const float along = (from.x * kToInner.x + from.y * kToInner.y) / kSquare;
        const float below = (from.y * kToInner.x - from.x * kToInner.y) / kSquare;
        pixels_[y * kWidth + x] = static_cast<uint8_t>(std::min(254 * crescent(along, below), 254.0f));
      }
  }
  std::vector<uint8_t> copy() const { return pixels_; }

 private:
  std::vector<uint8_t> pixels_;
};

Plane templatePlane(std::vector<uint8_t>& pixels) { return {pixels.data(), kWidth, kHeight, kWidth}; }

// The third corner of a regular triangle, to the right of the way from the first to the second.
Pixel apexOn(Pixel a, Pixel b) {
  constexpr float kHeightOfSide = 0.8660254f;
  const auto dx = static_cast<float>(b.x - a.x), dy = static_cast<float>(b.y - a.y);
  return {a.x + saturate<int>(dx / 2 - dy * kHeightOfSide), a.y + saturate<int>(dy / 2 + dx * kHeightOfSide)};
}

Path placed(OutlinePoints points, const AffineTransform& toTemplate) {
  Path path;
  for (const auto& [x, y] : points) path.push_back(toTemplate(static_cast<float>(x), static_cast<float>(y)));
  return path;
}

// Takes a share of the template away between a line across it and its edge at the row `edge`.
void weaken(Plane templ, const Path& points, float edge, int percent) {
  Path side = smoothCurve(points, false);
  side.insert(side.end(), {{points.back().x, edge}, {points.front().x, edge}});
  std::vector<uint8_t> cover(kWidth * kHeight);
  fill(templatePlane(cover), side);
  for (size_t i = 0; i < cover.size(); ++i) templ.data[i] -= templ.data[i] * cover[i] * percent / (255 * 100);
}

// Whether the eye has the fold of a smile under it. It may be likely enough where it wasn't named.
bool hasFold(const EyeRegions& folds, int eye) {
  constexpr double kLikely[] = {0.85, 0.9};  // of floats, 0.85f is just above it
  return !folds.pointsOf(eye).empty() &&
         (folds.isAt(eye) || (eye < folds.confidences.count && folds.confidences[eye] > kLikely[eye]));
}

}  // namespace

Status createPouchMask(void* pool, const Face& face, int eye, PlacedMask& mask) {
  KELO_TIME_STAGE(imageLog, "depouch CreateSingleMask is end");
  static const PouchTemplate pouch;
  const Pixel outer = face.points[kOuterEyeCorners[eye]], inner = face.points[kInnerEyeCorners[eye]];
  const PixelTriangle place = {outer, inner, eye == 0 ? apexOn(outer, inner) : apexOn(inner, outer)};

  PixelTriangle anchors = kAnchors;
  if (face.eyesSearched)
    for (Pixel& anchor : anchors) anchor.y += kCloser;
  AffineTransform toTemplate;
  if (const Status status = toTemplate.set(place, anchors); !status.ok()) {
    imageLog.error("_Depouch_Single pptKeys 0==1 \n");
    return status;
  }

  std::vector<uint8_t> pixels = pouch.copy();
  const Plane templ = templatePlane(pixels);
  if (hasFold(face.folds, eye)) {
    imageLog.progress("_______Depouch_Single _ResetMask silkworm protection start \n");
    weaken(templ, placed(face.folds.pointsOf(eye), toTemplate), 0, 90);
  }
  if (face.glasses.isAt(eye) && face.glasses.pointsOf(eye).size() == 12) {
    imageLog.progress("_______Depouch_Single _ResetMask glass protection start \n");
    weaken(templ, placed(face.glasses.pointsOf(eye).last(5), toTemplate), kHeight, 100);
  }
  imageLog.progress("____Depouch_Single CreateWarpedMaskBy3Pts start \n");
  return warpedMask(pool, {}, anchors, place, {pixels.data(), kWidth, kWidth, kHeight}, 0, mask);
}

}  // namespace kelo
