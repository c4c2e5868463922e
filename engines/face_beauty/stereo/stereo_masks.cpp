#include "engines/face_beauty/stereo/stereo_masks.h"

#include <algorithm>
#include <vector>

#include "face_model/face_outline.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "face_model/template_mesh.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

constexpr int kWidth = 400, kHeight = 560;  // the standard face's canvas
constexpr int kMaskWidth = 240;

PointF mirrored(PointF point) { return {kWidth - point.x, point.y}; }

// Draws a shape on both sides of the face.
void fillBoth(Plane canvas, Path shape, uint8_t value) {
  fill(canvas, shape, value);
  std::ranges::transform(shape, shape.begin(), mirrored);
  fill(canvas, shape, value);
}

Path bridge(std::initializer_list<float> widths) {
  return stroke(smoothCurve({{200, 182}, {200, 220}, {200, 264}}, false), widths);
}

void drawModelLight(Plane canvas) {
  fillPlane(canvas, 135);
  fillBoth(canvas, stroke(smoothCurve({{180, 192}, {184, 222}, {178, 252}}, false), {10, 10, 10}), 115);
  fill(canvas, bridge({10, 17, 23}), 215);
  feather(canvas, 8);
}

void drawModelRegion(Plane canvas) { fillSoftEllipse(canvas, {200, 218}, {0, 68}, 43, 154); }

// Along both sides of the nose, up under the brows.
void drawShadow(Plane canvas) {
  const Path side = {{166, 186}, {180, 192}, {187, 210}, {185, 232}, {178, 254}};
  fillBoth(canvas, stroke(smoothCurve(side, false), {8, 16, 11, 11, 14}), 66);
  feather(canvas, 7);
}

void drawHighlight(Plane canvas) {
  fill(canvas, bridge({6, 11, 15}), 110);
  fillBoth(canvas, stroke(smoothCurve({{122, 192}, {146, 186}, {166, 190}}, false), {2, 6, 2}), 70);   // over the eyes
  fillBoth(canvas, stroke(smoothCurve({{112, 236}, {136, 244}, {160, 238}}, false), {8, 20, 8}), 85);  // the cheeks
  fill(canvas, ellipse({200, 296}, {10, 0}, 4), 80);
  fill(canvas, ellipse({200, 346}, {20, 0}, 10), 80);
  feather(canvas, 8);
}

class StereoTemplate {
 public:
  explicit StereoTemplate(void (*draw)(Plane canvas)) : pixels_(kWidth * kHeight) {
    draw({pixels_.data(), kWidth, kHeight, kWidth});
  }
  VBLK block() { return {pixels_.data(), kWidth, kWidth, kHeight}; }

 private:
  std::vector<uint8_t> pixels_;
};

// The whole face and, where it is known, the ridge of the nose: on a turned face it doesn't lie midway between the
// nose's sides.
std::vector<OutlinePoint> meshPoints(OutlinePoints landmarks) {
  const FullOutline full = fullOutline(landmarks);
  std::vector<OutlinePoint> points(full.begin(), full.end());
  if (landmarks.size() < kFacePoints) return points;
  constexpr int kParts = 4;
  const OutlinePoint root = landmarks[kNoseRoot], tip = landmarks[kNoseTip];
  for (int i = 0; i < kParts; ++i)
    points.push_back({root.x + i * (tip.x - root.x) / kParts, root.y + i * (tip.y - root.y) / kParts});
  return points;
}

TemplateMesh standardMesh(int landmarks) {
  std::vector<OutlinePoint> points;
  for (int i = 0; i < landmarks; ++i)
    points.push_back({static_cast<int>(kStandardFace[i].x), static_cast<int>(kStandardFace[i].y)});
  return TemplateMesh(meshPoints(points));
}

}  // namespace

Status createStereoMasks(void* pool, Threads threads, const Face& face, const VRECT& rect, const VBLK& skin,
                         const VImage& frame, StereoMasks& masks) {
  static StereoTemplate templates[kStereoMasks] = {StereoTemplate(drawModelLight), StereoTemplate(drawModelRegion),
                                                   StereoTemplate(drawShadow), StereoTemplate(drawHighlight)};
  static const TemplateMesh withoutRidge = standardMesh(kLeftIris.first), withRidge = standardMesh(kFacePoints);

  const int width = rect.right - rect.left;
  const auto scaled = [=](int64_t length) { return static_cast<int>(length * kMaskWidth / width); };
  const int height = std::max(scaled(rect.bottom - rect.top), 1);
  std::vector<OutlinePoint> target = meshPoints(face.outline());
  for (OutlinePoint& point : target) point = {scaled(point.x - rect.left), scaled(point.y - rect.top)};

  OwnedBlock onSkin;
  KELO_RETURN_IF_ERROR(onSkin.create(pool, kMaskWidth, height));
  copyWeights(skin, {scaled(rect.left), scaled(rect.top), kMaskWidth, scaled(frame.i32Width), scaled(frame.i32Height)},
              plane(*onSkin));
  return parallelFor(threads, kStereoMasks, [&](int i) {
    PlacedMask placed;
    Status status =
        layTemplate(pool, templates[i].block(), face.hasIrises() ? withRidge : withoutRidge, target, 0, placed);
    if (status.ok()) status = masks[i].create(pool, kMaskWidth, height);
    KELO_RETURN_IF_ERROR(status);
    const Plane mask = plane(*masks[i]);
    fillPlane(mask, 0);
    fuse(placed, Fuse::kReplace, mask);
    if (i != kModelLight) intersect(mask, plane(*onSkin));
    return status;
  });
}

}  // namespace kelo
