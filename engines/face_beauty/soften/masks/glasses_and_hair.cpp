/*
 * Takes glasses, hair and other uneven places out of masks. Glasses are drawn from their points by
 * drawRims(), while texture is judged by findFlatAreas() on luma that is often a resized piece of
 * the frame, whose result lower() brings back to the mask's pixels. Texture around a face is found
 * and applied in two steps: findSmoothParts() needs no mask and can run early, and fadeInTexture()
 * uses its result later.
 */
#include "engines/face_beauty/soften/masks/glasses_and_hair.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "engines/face_beauty/soften/common/face_room.h"
#include "engines/face_beauty/soften/light/flat_areas.h"
#include "face_model/painter.h"
#include "imagelib/base/histogram.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

using Rims = std::array<Path, 2>;  // empty where there is no glass

// In the pixels of the mask.
Rims rimsOf(const Face& face, PointF scale) {
  Rims rims;
  for (int eye = 0; eye < static_cast<int>(rims.size()); ++eye)
    if (face.glasses.isAt(eye))
      for (const auto [x, y] : face.glasses.pointsOf(eye))
        rims[eye].push_back({static_cast<float>(x) * scale.x, static_cast<float>(y) * scale.y});
  return rims;
}

// Moves each point away from or towards the mean of all points. With a factor of 1.2 a point 30
// pixels from the middle ends up 36 away, with 7/8 it is 26.25 away.
Path scaledAroundMiddle(const Path& rim, float factor) {
  PointF middle;
  for (const PointF point : rim) middle = middle + point * (1 / static_cast<float>(rim.size()));
  Path scaled;
  for (const PointF point : rim) scaled.push_back(middle + (point - middle) * factor);
  return smoothCurve(scaled);
}

// Clears the area between a little inside of the rims and `width` times their size.
void drawRims(const Rims& rims, float width, Plane mask) {
  // The order matters: both outlines and the bridge are cleared first, then the insides are filled
  // again, so that nothing cleared for one glass stays inside of the other. Filling writes 255, so
  // the mask must be a fresh one of 255 and not one that already holds weights.
  constexpr float kInside = 7.0f / 8;
  const auto& [left, right] = rims;
  for (const Path& rim : rims)
    if (!rim.empty()) fill(mask, scaledAroundMiddle(rim, width), 0);
  // The bridge is a quadrangle between the facing sides of the rims. It takes at least 7 points in
  // the left rim and 2 in the right, starting at the leftmost and going over the top.
  if (!left.empty() && !right.empty()) fill(mask, {left[5], right[1], right[0], left[6]}, 0);
  for (const Path& rim : rims)
    if (!rim.empty()) fill(mask, scaledAroundMiddle(rim, kInside), 255);
}

bool wearsGlasses(const Face& face) { return face.glasses.isAt(0) || face.glasses.isAt(1); }

// A part of the frame's luma in a block of another size.
Status shrink(void* pool, const VImage& frame, const VRECT& part, int width, int height, OwnedBlock& out) {
  KELO_RETURN_IF_ERROR(out.create(pool, width, height));
  const Plane luma = plane(frame).part(part);
  return resizeBlock(pool, luma, plane(*out), kResizeBilinear);
}

// Limits the box before widening it, so that it ends at the frame: 30 to 450 with 40 aside becomes
// 0 to 480 in a width of 480. The space above is added below, too. A box far outside of the frame
// comes out with its sides swapped, so callers check for that.
VRECT widened(VRECT box, int aside, int above, int width, int height) {
  return {std::max(box.left, aside) - aside, std::max(box.top, above) - above,
          std::min(box.right, width - aside) + aside, std::min(box.bottom, height - above) + above};
}

// Lowers the mask inside a rectangle of the frame to what a block holds that covers it. Only where `where` is clear,
// if given.
void lower(const VRECT& rect, const ConstPlane& values, const VImage& frame, const Plane* where, Plane mask) {
  const auto toMask = [](int position, int size, int maskSize) {
    return static_cast<int>(int64_t{position} * maskSize / size);
  };
  const int left = toMask(rect.left, frame.i32Width, mask.width),
            right = toMask(rect.right, frame.i32Width, mask.width);
  const int top = toMask(rect.top, frame.i32Height, mask.height),
            bottom = toMask(rect.bottom, frame.i32Height, mask.height);
  // Each column of the mask finds its column of the values once, not again in each row. For 100
  // columns and 512 values, column 50 reads value 256. An empty rectangle runs neither loop, so
  // nothing is divided by 0.
  std::vector<int> columns(std::max(right - left, 0));
  for (int x = 0; x < right - left; ++x) columns[x] = x * values.width / (right - left);
  for (int y = top; y < bottom; ++y) {
    const uint8_t* row = values.row((y - top) * values.height / (bottom - top));
    uint8_t* weights = mask.row(y) + left;
    for (int x = 0; x < right - left; ++x) {
      // Where `where` is 255 the maximum is 255 and the weight stays; where it is 0 the value
      // counts. A weight of 200 with a value of 30 becomes 30 there, but a weight of 20 is never
      // raised.
      const uint8_t hidden = where ? where->row(y)[left + x] : 0;
      weights[x] = std::min(weights[x], std::max(row[columns[x]], hidden));
    }
  }
}

}  // namespace

Status cutOutGlasses(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask) {
  const PointF scale = {static_cast<float>(mask.width) / static_cast<float>(frameWidth),
                        static_cast<float>(mask.height) / static_cast<float>(frameHeight)};
  for (const Face& face : faces) {
    if (!wearsGlasses(face)) continue;
    // Each face gets a block of its own, since drawRims() fills the glasses' insides with 255 and
    // would wipe out weights in the mask itself.
    OwnedBlock rims;
    KELO_RETURN_IF_ERROR(rims.create(pool, mask.width, mask.height));
    fillPlane(plane(*rims), 255);
    drawRims(rimsOf(face, scale), 1.2f, plane(*rims));
    intersect(mask, plane(*rims));
  }
  return {};
}

Status fadeAtGlasses(void* pool, const VImage& frame, Faces faces, Plane mask) {
  constexpr int kAround = 40;  // pixels of the frame
  const PointF scale = {static_cast<float>(mask.width) / static_cast<float>(frame.i32Width),
                        static_cast<float>(mask.height) / static_cast<float>(frame.i32Height)};
  for (const Face& face : faces) {
    if (!wearsGlasses(face)) continue;
    const VRECT box = widened(boxOf(face.glasses.points), kAround, kAround, frame.i32Width, frame.i32Height);
    if (box.left >= box.right || box.top >= box.bottom) continue;
    OwnedBlock luma, flat, rims;
    // A quarter of the frame's size is enough here, and at least 1 pixel keeps tiny boxes from
    // becoming empty blocks.
    Status status = shrink(pool, frame, box, std::max(widthOf(box) / 4, 1), std::max(heightOf(box) / 4, 1), luma);
    if (status.ok()) status = flat.create(pool, luma->i32Width, luma->i32Height);
    if (status.ok()) status = findFlatAreas(pool, plane(*luma), plane(*flat));
    if (status.ok()) status = rims.create(pool, mask.width, mask.height);
    KELO_RETURN_IF_ERROR(status);
    const Plane rimArea = plane(*rims);
    fillPlane(rimArea, 255);
    // The rims are 0 in this block, so lower() changes the mask only there, and skin behind or
    // beside the glasses keeps its weight.
    drawRims(rimsOf(face, scale), 4.0f / 3, rimArea);
    lower(box, plane(*flat), frame, &rimArea, mask);
  }
  return {};
}

// Measures how uneven the skin usually is before judging it, so that a noisy frame doesn't lose
// all of its skin. The block holds the means first and is then reused for the flat areas, so the
// differences have to be collected in between.
Status keepCalmAreas(void* pool, const ConstPlane& luma, int radius, const Plane& mask) {
  constexpr int kClearlySkin = 200;
  OwnedBlock flat;
  Status status = flat.create(pool, mask.width, mask.height);
  if (status.ok()) status = smoothBox(pool, {}, luma, plane(*flat), radius, Quotient::kRounded);
  KELO_RETURN_IF_ERROR(status);
  Histogram differences;
  for (int y = 0; y < mask.height; ++y) {
    const uint8_t *skin = mask.row(y), *means = plane(*flat).row(y), *values = luma.row(y);
    for (int x = 0; x < mask.width; ++x)
      if (skin[x] > kClearlySkin) differences.add(static_cast<uint8_t>(std::abs(means[x] - values[x])));
  }
  constexpr float kUneven = 16, kTimesUsual = 5;
  // Medians of 0 and 1 count alike as 1.5, which gives 16 / 7.5 = 2.13, limited to 2. A median of
  // 3 gives 16 / 17.5 = 0.91, and from 8 on the lower limit of 0.4 holds.
  const float usual = static_cast<float>(std::max(differences.median(), 1)) + 0.5f;
  status = findFlatAreas(pool, luma, std::clamp(kUneven / (kTimesUsual * usual), 0.4f, 2.0f), plane(*flat));
  if (status.ok()) intersect(mask, plane(*flat));
  return status;
}

Status findSmoothParts(void* pool, const VImage& frame, const Face& face, SmoothParts& out) {
  constexpr int kSide = 512;  // at which textures are judged
  constexpr float kClear = 0.5f;
  if (face.confidence() < kClear || !face.hasOutline()) return {};
  const VRECT box = boxOf(face.outline());
  const FaceRoom room(face, box);
  const VRECT area = widened(box, room.aside, room.above, frame.i32Width, frame.i32Height);
  if (area.left >= area.right || area.top >= area.bottom) return {};
  OwnedBlock luma;
  // The area is stretched to a square of fixed size, so a strand of hair is judged by its width
  // relative to the face, not by the frame's resolution.
  Status status = shrink(pool, frame, area, kSide, kSide, luma);
  if (status.ok()) status = out.smooth.create(pool, kSide, kSide);
  if (status.ok()) status = findFlatAreas(pool, plane(*luma), plane(*out.smooth));
  // Set last, so that after a failure the area is still empty and fadeInTexture() changes nothing.
  if (status.ok()) out.area = area;
  return status;
}

void fadeInTexture(const SmoothParts& parts, const VImage& frame, Plane mask) {
  lower(parts.area, plane(*parts.smooth), frame, nullptr, mask);
}

}  // namespace kelo
