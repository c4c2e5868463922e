#include "engines/skin_color/lab/light_map.h"

#include <algorithm>

#include "engines/skin_color/common/face_mesh.h"
#include "engines/skin_color/lab/document.h"
#include "face_model/face_outline.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

constexpr uint8_t kNeutral = 128;

class Canvas {
 public:
  explicit Canvas(uint8_t value) : pixels_(kFaceCanvasWidth * kFaceCanvasHeight, value) {}
  VBLK block() const {
    return {const_cast<uint8_t*>(pixels_.data()), kFaceCanvasWidth, kFaceCanvasWidth, kFaceCanvasHeight};
  }

 private:
  std::vector<uint8_t> pixels_;
};

struct LightTemplate {
  Canvas light{kNeutral}, weight{0};

  LightTemplate() {
    drawLight(plane(light.block()));
    drawWeight(plane(weight.block()));
  }

 private:
  // Brighter where a face comes forward, darker where it falls back.
  static void drawLight(Plane canvas) {
    constexpr uint8_t kBright = 190, kSoftlyBright = 170, kDark = 88;
    const auto& face = kStandardFace;
    const auto spot = [&](PointF centre, PointF halfAxis, float halfAcross, uint8_t value) {
      fillSoftEllipse(canvas, centre, halfAxis, halfAcross, value);
    };
    constexpr int kJaw[] = {3, 5, 13, 15}, kWings[] = {66, 71}, kCheeks[] = {42, 54};
    for (const int jaw : kJaw) spot(face[jaw], {0, 60}, 34, kDark);
    for (const int wing : kWings) spot(face[wing], {0, 22}, 14, 110);
    for (const int eye : kCheeks) spot(face[eye] + PointF{0, 42}, {42, 0}, 30, kBright);
    const PointF brows = (face[kLeftBrow.first + 4] + face[kRightBrow.first + 1]) * 0.5f;
    spot(brows - PointF{0, 48}, {85, 0}, 50, kBright);
    spot((face[kNoseRoot] + face[kNoseTip]) * 0.5f, {0, 55}, 16, kBright);
    spot(face[kChin] - PointF{0, 24}, {36, 0}, 22, kSoftlyBright);
  }

  static void drawWeight(Plane canvas) {
    const std::vector<OutlinePoint>& points = standardFaceMesh().points();
    Path edge;
    const auto add = [&](const OutlinePoint& point) {
      edge.push_back({static_cast<float>(point.x), static_cast<float>(point.y)});
    };
    std::for_each_n(points.begin(), kContour.end, add);
    const OutlinePoint* forehead = &points.back() - 2;  // its top, and a point towards each temple
    for (const int point : {2, 0, 1}) add(forehead[point]);
    fill(canvas, edge);
    constexpr int kSoftness = 12;
    feather(canvas, kSoftness);
  }
};

bool isFace(const Face& face) { return face.hasOutline() && framesItsFeatures(face.outline()); }

// A pixel on two faces belongs to the one that weighs more there.
void add(const PlacedMask& light, const PlacedMask& weight, float zoom, ConstPlane most, SkinLightMap& map) {
  const Plane mapLight = plane(*map.light), mapWeight = plane(*map.weight);
  const auto [left, top] = weight.corner;
  const int endX = std::min(left + weight.mask->i32Width, mapLight.width);
  const int endY = std::min(top + weight.mask->i32Height, mapLight.height);
  for (int y = std::max(top, 0); y < endY; ++y) {
    const uint8_t* lights = plane(*light.mask).row(y - top);
    const uint8_t* weights = plane(*weight.mask).row(y - top);
    for (int x = std::max(left, 0); x < endX; ++x) {
      const auto here = std::min(static_cast<uint8_t>(zoom * weights[x - left]), most.row(y)[x]);
      if (here <= mapWeight.row(y)[x]) continue;
      mapWeight.row(y)[x] = here;
      mapLight.row(y)[x] = lights[x - left];
    }
  }
}

}  // namespace

Status OSCHLAB_GetWarpLTemplFaces(void* pool, const SkinColorLabHandle& handle, Faces faces, int frameWidth,
                                  int frameHeight, const VBLK& mask, SkinLightMap& map) {
  if (skinColorLabConfig().TemplNumber < 1) return {};
  static const LightTemplate drawn;
  for (OwnedBlock* block : {&map.light, &map.weight})
    KELO_RETURN_IF_ERROR(block->create(pool, mask.i32Width, mask.i32Height));
  fillPlane(plane(*map.light), kNeutral);
  fillPlane(plane(*map.weight), 0);
  for (size_t i = 0; i < faces.size(); ++i) {
    if (!isFace(faces[i])) continue;
    const std::vector<OutlinePoint> points =
        meshPoints(faces[i].outline(), frameWidth, frameHeight, mask.i32Width, mask.i32Height);
    PlacedMask light, weight;
    Status status = layTemplate(pool, drawn.light.block(), standardFaceMesh(), points, kNeutral, light);
    if (status.ok()) status = layTemplate(pool, drawn.weight.block(), standardFaceMesh(), points, 0, weight);
    KELO_RETURN_IF_ERROR(status);
    add(light, weight, handle.afFaceZoomY[std::min<size_t>(i, handle.afFaceZoomY.size() - 1)], plane(mask), map);
  }
  return {};
}

}  // namespace kelo
