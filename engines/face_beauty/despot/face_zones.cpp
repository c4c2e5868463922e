/*
 * Draws the zones of a face once on a standard face and lays them over real faces. ZoneCanvas
 * rasterizes a path into a cover of its own and writes one code wherever at least half a pixel is
 * covered. drawZones paints from the large areas to the small, and a later zone replaces an
 * earlier one, so the order of its calls decides who wins. drawFaceZones fits the finished drawing
 * to an outline and writes just the rows it is given, which lets callers share a picture between
 * threads.
 */
#include "engines/face_beauty/despot/face_zones.h"

#include <cmath>
#include <initializer_list>

#include "engines/face_beauty/common/beauty_log.h"
#include "face_model/face_template.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

// The zones are drawn on a face of twice the standard size.
constexpr int kScale = 2, kWidth = kStandardWidth * kScale, kHeight = kStandardHeight * kScale;
constexpr BoxMargins kMargins = {0.3f, 0.3f, 0.3f, 0.3f};
constexpr int kUsedPoints = kGapCorners[1] + 1;  // the lower edge of a closed mouth lies on the upper one

PointF at(int index) { return kStandardFace[index] * kScale; }

Path through(std::initializer_list<PointRange> ranges) {
  Path path;
  for (const auto& [first, end] : ranges)
    for (int i = first; i < end; ++i) path.push_back(at(i));
  return path;
}

// The contour, closed over the forehead.
Path faceShape() {
  // Half an ellipse from right to left, so that it goes on where the contour ends: x runs from 1
  // to -1, through (620, 390), the top at (399, 139) and (178, 390).
  constexpr PointF kCentre = {399, 390};
  constexpr float kHalfWidth = 221, kHalfHeight = 251;
  constexpr int kSteps = 24;
  Path shape = smoothCurve(through({kContour}), false);
  for (int i = 0; i <= kSteps; ++i) {
    const float x = 1 - 2 * static_cast<float>(i) / kSteps;
    shape.push_back(kCentre + PointF{x * kHalfWidth, -std::sqrt(1 - x * x) * kHalfHeight});
  }
  return shape;
}

class ZoneCanvas {
 public:
  explicit ZoneCanvas(Plane zones) : zones_(zones), shape_(zones.width * size_t(zones.height)) {}

  // Whole pixels only: a zone's code can't be mixed with another. `onFace` leaves out what isn't face yet.
  void paint(FaceZone zone, const Path& shape, bool onFace = true, int firstRow = 0, int endRow = kHeight) {
    // The buffer is reused for each shape and has no padding, so its pitch is its width. It has to
    // be cleared first, or the previous shape would be painted again.
    const Plane cover = {shape_.data(), zones_.width, zones_.height, zones_.width};
    fillPlane(cover, 0);
    fill(cover, shape);
    for (int y = firstRow; y < endRow; ++y)
      for (int x = 0; x < zones_.width; ++x) {
        uint8_t& code = zones_.row(y)[x];
        if (cover.row(y)[x] >= 128 && (!onFace || code != kOutsideFace)) code = zone;
      }
  }
  void disc(FaceZone zone, PointF centre, float radius) { paint(zone, ellipse(centre, {radius, 0}, radius)); }
  void feature(const Path& outline, float margin) {
    paint(kFeature, outline);
    // A stroke along the open outline would leave a gap between its last point and its first.
    Path closed = outline;
    closed.push_back(outline.front());
    paint(kFeature, stroke(closed, {2 * margin}));
  }

 private:
  Plane zones_;
  std::vector<uint8_t> shape_;
};

void drawZones(Plane zones) {
  fillPlane(zones, kOutsideFace);
  ZoneCanvas canvas(zones);
  const Path face = faceShape();
  // Nothing is face yet, so this call must not ask for it. It limits the zones painted after it to
  // the face.
  canvas.paint(kCheeks, face, false);
  Path forehead = through({{kTemples[0], kTemples[0] + 1},
                           {kOuterBrows[0], kInnerBrows[0] + 1},
                           {kInnerBrows[1], kOuterBrows[1] + 1},
                           {kTemples[1], kTemples[1] + 1}});
  // The shape goes out to the upper corners of the canvas, since paint cuts it off at the edge of
  // the face.
  forehead.insert(forehead.end(), {{kWidth, at(kTemples[1]).y}, {kWidth, 0}, {0, 0}, {0, at(kTemples[0]).y}});
  canvas.paint(kForehead, forehead);
  canvas.paint(kJaw, {{0, 602}, {kWidth, 602}, {kWidth, kHeight}, {0, kHeight}});
  canvas.disc(kMouthCorner, at(kMouthCorners[0]) + PointF{-6, 4}, 36);
  canvas.disc(kMouthCorner, at(kMouthCorners[1]) + PointF{6, 4}, 36);
  Path upperLip = through({{kNoseWings[0], kNoseWings[1] + 1}});
  for (const int point : {kMouthCorners[1], kLipTop + 1, kLipTop, kLipTop - 1, kMouthCorners[0]})
    upperLip.push_back(at(point));
  canvas.paint(kUpperLip, upperLip);
  canvas.paint(kNoseFold, stroke({at(kNoseWings[0]) + PointF{-14, 0}, at(kMouthCorners[0]) + PointF{-34, -14}}, {22}));
  canvas.paint(kNoseFold, stroke({at(kNoseWings[1]) + PointF{14, 0}, at(kMouthCorners[1]) + PointF{34, -14}}, {22}));
  for (const int side : kNoseRootSides) canvas.disc(kNoseSide, at(side) + PointF{0, 22}, 21);
  canvas.paint(kBetweenBrows, {{341, 340}, {385, 299}, {415, 299}, {459, 340}, {428, 412}, {372, 412}});

  for (const PointRange range : {kLeftBrow, kRightBrow, kOuterLip}) canvas.feature(through({range}), 4);
  for (const PointRange range : {kLeftEye, kRightEye}) canvas.feature(through({range}), 10);  // with the lashes' roots
  for (const int nostril : {kNostrils.first, kNoseBase[1]})
    canvas.paint(kFeature, ellipse((at(nostril) + at(nostril + 1)) * 0.5f + PointF{0, -4}, {18, 0}, 11));

  Path rim = face;
  rim.push_back(face.front());
  // The narrower rim is painted over the temple's stroke, which therefore remains only further
  // inside, and only in these rows.
  canvas.paint(kTemple, stroke(rim, {40}), true, 384, 614);
  canvas.paint(kFaceRim, stroke(rim, {20}));
}

FaceTemplate drawnZones() {
  auto outline = kStandardOutline;
  for (Pixel& point : outline) point = {point.x * kScale, point.y * kScale};
  return FaceTemplate(
      {.width = kWidth, .height = kHeight, .face = outline, .anchors = inFaceBox(kMargins, kUsedPoints)}, drawZones);
}

}  // namespace

void drawFaceZones(OutlinePoints outline, Plane zones, int firstRow, int endRow) {
  KELO_TIME_STAGE(beautyLog, "getBasicMask_despot");
  // Drawn at the first call and shared afterwards. The language makes other threads wait until it
  // is ready, so strips may be requested at the same time.
  static const FaceTemplate face = drawnZones();
  fillPlane(zones.rows(firstRow, endRow), kOutsideFace);
  face.layLabels(face.pointsOn(outline), zones, firstRow, endRow);
}

}  // namespace kelo
