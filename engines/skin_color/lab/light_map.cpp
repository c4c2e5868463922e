/*
 * Builds a map of light and shade for the faces of a frame, with a weight for each pixel. Both are
 * drawn on a standard face as templates, laid over each face that has a usable outline, and merged
 * into two planes of the mask's size. Where no face lies, the light stays neutral and the weight
 * 0. The mask caps the weights, so nothing takes effect outside it.
 */
#include "engines/skin_color/lab/light_map.h"

#include <algorithm>

#include "engines/skin_color/lab/document.h"
#include "engines/skin_color/lab/skin_color_log.h"
#include "face_model/face_template.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

constexpr uint8_t kNeutral = 128;

// Brighter where a face comes forward, darker where it falls back.
void drawLight(Plane canvas) {
  // Measured against kNeutral: 190 is 62 brighter, 88 is 40 darker.
  constexpr uint8_t kBright = 190, kSoftlyBright = 170, kDark = 88;
  const auto& face = kStandardFace;
  // The half axis is a vector, so {0, 60} with 34 across stands upright, and {42, 0} with 30 lies
  // on its side.
  const auto spot = [&](PointF centre, PointF halfAxis, float halfAcross, uint8_t value) {
    fillSoftEllipse(canvas, centre, halfAxis, halfAcross, value);
  };
  constexpr int kJaw[] = {kCheekEdges[0], kJawSides[0], kJawSides[1], kCheekEdges[1]};
  // Comes before the spots, which it would otherwise wipe out.
  fillPlane(canvas, kNeutral);
  for (const int jaw : kJaw) spot(face[jaw], {0, 60}, 34, kDark);
  for (const int wing : kNoseWings) spot(face[wing], {0, 22}, 14, 110);
  for (const int lid : kUpperLids) spot(face[lid] + PointF{0, 42}, {42, 0}, 30, kBright);  // the cheeks
  const PointF brows = (face[kLeftBrow.first + 4] + face[kRightBrow.first + 1]) * 0.5f;
  // y grows downwards, so subtracting 48 moves the spot from the brows up to the forehead.
  spot(brows - PointF{0, 48}, {85, 0}, 50, kBright);
  spot((face[kNoseRoot] + face[kNoseTip]) * 0.5f, {0, 55}, 16, kBright);
  spot(face[kChin] - PointF{0, 24}, {36, 0}, 22, kSoftlyBright);
}

void drawWeight(Plane canvas) {
  constexpr int kSoftness = 12;
  fill(canvas, contourOf(fullOutline(kStandardOutline)));
  // Softens the rim, so that the light fades out at the outline instead of ending in an edge.
  feather(canvas, kSoftness);
}

bool isFace(const Face& face) { return face.hasOutline() && framesItsFeatures(face.outline()); }

// A pixel on two faces belongs to the one that weighs more there.
void add(const PlacedMask& light, const PlacedMask& weight, float zoom, ConstPlane most, SkinLightMap& map) {
  KELO_TIME_STAGE(skinColorLog, "__SkinColorLabProcess__FuseWarpTempl");
  const Plane mapLight = plane(*map.light), mapWeight = plane(*map.weight);
  // The corner may lie outside the map: with left at -5 the loop starts at x 0 and reads column 5.
  // Light is read by the weight's corner too, so both must have been laid for the same face with
  // the same anchors.
  const auto [left, top] = weight.corner;
  const int endX = std::min(left + weight.mask->i32Width, mapLight.width);
  const int endY = std::min(top + weight.mask->i32Height, mapLight.height);
  for (int y = std::max(top, 0); y < endY; ++y) {
    const uint8_t* lights = plane(*light.mask).row(y - top);
    const uint8_t* weights = plane(*weight.mask).row(y - top);
    for (int x = std::max(left, 0); x < endX; ++x) {
      // A weight of 200 at zoom 0.5 becomes 100, and 60 where the mask has only 60. The product
      // must stay below 256 to fit the cast.
      const auto here = std::min(static_cast<uint8_t>(zoom * weights[x - left]), most.row(y)[x]);
      // On a tie the earlier face stays. A weight of 0 never gets past this, so the light there
      // remains neutral.
      if (here <= mapWeight.row(y)[x]) continue;
      mapWeight.row(y)[x] = here;
      mapLight.row(y)[x] = lights[x - left];
    }
  }
}

}  // namespace

Status makeLightMap(void* pool, const LabSkin& skin, Faces faces, int frameWidth, int frameHeight, const VBLK& mask,
                    SkinLightMap& map) {
  // Leaves the map as it came, without creating its blocks.
  if (skinColorLabConfig().lightMaps < 1) return {};
  KELO_TIME_STAGE(skinColorLog, "__SkinColorLabProcess__CreateWarpSkinColorLabTempl");
  // Static, so that later calls reuse both templates instead of making them for each frame.
  static const FaceTemplate lightTemplate({.anchors = withForehead, .outside = kNeutral}, drawLight);
  static const FaceTemplate weightTemplate({.anchors = withForehead}, drawWeight);
  for (OwnedBlock* block : {&map.light, &map.weight})
    KELO_RETURN_IF_ERROR(block->create(pool, mask.i32Width, mask.i32Height));
  fillPlane(plane(*map.light), kNeutral);
  // add compares with what is already there, so the weights must start at 0.
  fillPlane(plane(*map.weight), 0);
  for (size_t i = 0; i < faces.size(); ++i) {
    if (!isFace(faces[i])) continue;
    PlacedMask light, weight;
    Status status = lightTemplate.lay(pool, faces[i], frameWidth, frameHeight, plane(mask), light);
    if (status.ok()) status = weightTemplate.lay(pool, faces[i], frameWidth, frameHeight, plane(mask), weight);
    // Lack of memory ends the whole call; other failures cost only this face its light.
    if (status == Cause::kNoMemory) return status;
    if (!status.ok()) continue;  // the mask is too small for this face
    // Faces beyond the last zoom share it: with three zooms, face 4 takes zooms[2]. There must be
    // at least one, or size() - 1 would wrap around.
    add(light, weight, skin.zooms[std::min<size_t>(i, skin.zooms.size() - 1)], plane(mask), map);
  }
  return {};
}

}  // namespace kelo
