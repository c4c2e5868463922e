/*
 * Builds the body's skin from two masks: faces with an outline are scaled to the first mask's
 * pixels, drawn as widened templates and subtracted, and the rest is kept only where the colour
 * mask agrees. The neck is a tilted box below a chin, cut out of that result. A narrow band around
 * the upper part of the faces then tells how certain the masks are. One scratch block holds first
 * the drawn faces and later the contours, so the body has to be taken from it before it is
 * refilled.
 */
#include "engines/skin_color/consistency/body_skin.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engines/skin_color/common/mask_axis.h"
#include "face_model/face_template.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"

namespace kelo {
namespace {

constexpr size_t kCounted = 3;  // faces whose neck and hair are looked at
constexpr uint8_t kSkin = 200;

Pixel truncated(PointF point) { return {static_cast<int>(point.x), static_cast<int>(point.y)}; }

template <class Move>
FullOutline moved(FullOutline outline, Move move) {
  std::ranges::transform(outline.landmarks, outline.landmarks.begin(), move);
  std::ranges::transform(outline.forehead, outline.forehead.begin(), move);
  return outline;
}

// Full outlines in the pixels of a mask.
using Outlines = std::vector<FullOutline>;

Outlines outlinesIn(const VBLK& mask, Faces faces, int frameWidth, int frameHeight) {
  // The product is taken in 64 bits, and a point outside the frame lands on the mask's edge: with
  // 400 pixels of frame and 100 of mask, 399 gives 99, and 400 gives 100, which is clamped to 99.
  const auto placed = [](int place, int size, int frameSize) {
    return static_cast<int>(std::clamp<int64_t>(int64_t{place} * size / frameSize, 0, size - 1));
  };
  Outlines outlines;
  for (const Face& face : faces)
    if (face.hasOutline())
      outlines.push_back(moved(fullOutline(face.outline()), [&](Pixel point) {
        return Pixel{placed(point.x, mask.i32Width, frameWidth), placed(point.y, mask.i32Height, frameHeight)};
      }));
  return outlines;
}

// The contour with the forehead, and two places below the jaw, so that a template reaches a little beyond the chin.
std::vector<Pixel> faceFrame(const FullOutline& outline) {
  constexpr int kBrows[] = {kLeftBrow.first, kRightBrow.first};
  std::vector<Pixel> points(outline.landmarks.begin(), outline.landmarks.begin() + kContour.end);
  for (int side = 0; side < 2; ++side) {
    PointF brow;
    for (const int point : {2, 3, 7, 8}) brow = brow + placeOf(outline.landmarks[kBrows[side] + point]) * 0.25f;
    const PointF jaw = placeOf(outline.landmarks[kJawSides[side]]);
    // Goes on from the jaw by two thirds of its distance from the brow: a brow at row 100 and a
    // jaw at row 250 give row 350.
    points.push_back(truncated(jaw + (jaw - brow) * (2 / 3.0f)));
  }
  points.insert(points.end(), outline.forehead.begin(), outline.forehead.end());
  return points;
}

// All of a face, fading out below its chin.
void drawFace(Plane canvas) {
  constexpr float kJaw = 303, kWidth = kStandardWidth;
  fill(canvas, {{0, 0}, {kWidth, 0}, {kWidth, kJaw}, {0, kJaw}});
  fill(canvas, ellipse({199, kJaw}, {92, 0}, 80));
  // Feathering comes last, so that it softens the common outline of both shapes and not a seam
  // between them.
  feather(canvas, 18);
}

// Away from its middle by a sixth, but for the chin: what lies beside a face isn't the body's.
FullOutline widened(const FullOutline& outline, const VBLK& mask) {
  constexpr PointRange kChinLine = {kJawSides[0], kJawSides[1] + 1};
  // One over the number of points in both loops, so that their sum is the mean.
  constexpr float kShare = 1.0f / (kShortOutline + std::tuple_size_v<Forehead>);
  PointF middle;
  for (const Pixel point : outline.landmarks) middle = middle + placeOf(point) * kShare;
  for (const Pixel point : outline.forehead) middle = middle + placeOf(point) * kShare;
  FullOutline wide = moved(outline, [&](Pixel place) {
    const PointF point = placeOf(place);
    // A point 60 pixels from the middle goes 10 further.
    const Pixel away = truncated(point + (point - middle) * (1 / 6.0f));
    return Pixel{std::clamp(away.x, 0, mask.i32Width - 1), std::clamp(away.y, 0, mask.i32Height - 1)};
  });
  // Puts the chin line back, both jaw ends included; widened there, the face would take the top of
  // the neck from the body.
  std::copy(outline.landmarks.begin() + kChinLine.first, outline.landmarks.begin() + kChinLine.end,
            wide.landmarks.begin() + kChinLine.first);
  return wide;
}

// 255 on the faces. One that the mask is too small for is left out.
Status drawFaces(void* pool, const Outlines& outlines, OwnedBlock& faces) {
  KELO_TIME_STAGE(imageLog, "_____MskWithoutFiveOrgan");
  // Built at the first call and kept for later ones. Anchors and faces both go through faceFrame,
  // so their points correspond one to one, and a change of order or count there reaches both.
  static const FaceTemplate face({.anchors = [](OutlinePoints points) { return faceFrame(fullOutline(points)); }},
                                 drawFace);
  fillPlane(plane(*faces), 0);
  for (const FullOutline& outline : outlines) {
    PlacedMask placed;
    const Status status = face.lay(pool, faceFrame(widened(outline, *faces)), placed);
    // Only lack of memory ends the drawing. A face that can't be laid for another reason is
    // skipped, and its skin then stays in the body mask.
    if (status == Cause::kNoMemory) return status;
    if (status.ok()) fuse(placed, Fuse::kMax, plane(*faces));
  }
  return {};
}

// Skin of 255 under a face's fading edge of 100 leaves 155, and a difference below 0 becomes 0.
// Skin, faces and body must have one size, as they share x and y; only the colour mask is looked
// up through MaskAxis.
void keepBodySkin(const VBLK& skin, const VBLK& skinByColor, const VBLK& faces, Plane body) {
  KELO_TIME_STAGE(imageLog, "_____GetMskFinal");
  const MaskAxis across(skinByColor.i32Width, body.width), down(skinByColor.i32Height, body.height);
  for (int y = 0; y < body.height; ++y) {
    const uint8_t *in = plane(skin).row(y), *face = plane(faces).row(y), *color = plane(skinByColor).row(down(y));
    uint8_t* out = body.row(y);
    for (int x = 0; x < body.width; ++x)
      out[x] = color[across(x)] >= kSkin ? static_cast<uint8_t>(std::max(in[x] - face[x], 0)) : 0;
  }
}

// From the chin on, along the line that leads there from the nose.
Path neckOf(const FullOutline& outline) {
  const PointF chin = placeOf(outline.landmarks[kChin]);
  const PointF nose = (placeOf(outline.landmarks[kNoseBase[0]]) + placeOf(outline.landmarks[kNoseBase[1]])) * 0.5f;
  const PointF way = (chin - nose) * 0.6f;
  // The box follows the tilt of the head. With the nose at (100, 100) and the chin at (100, 200),
  // way is (0, 60) and side (-45, 0), so it covers columns 55 to 145 and rows 206 to 260.
  const PointF side = PointF{-way.y, way.x} * 0.75f;
  const PointF start = chin + way * 0.1f, end = chin + way;
  return {start - side, start + side, end + side, end - side};
}

// How much of a narrow band around the upper half of the faces is skin: hair should be there.
float skinAroundFaces(const Outlines& outlines, const VBLK& skin, const VBLK& skinByColor, const VBLK& contours,
                      const VBLK& band) {
  KELO_TIME_STAGE(imageLog, "_______GetMskForHair");
  const MaskAxis across(skinByColor.i32Width, skin.i32Width), down(skinByColor.i32Height, skin.i32Height);
  const auto isBelow = [&](const FullOutline& outline, int x, int y) {
    const Pixel from = outline.landmarks[kChin - 3], to = outline.landmarks[kChin + 3], chin = outline.landmarks[kChin];
    const auto side = [&](int px, int py) {
      return int64_t{px - from.x} * (to.y - from.y) - int64_t{py - from.y} * (to.x - from.x);
    };
    // Comparing with the chin's own side makes the test hold whichever way the face is turned.
    return (side(x, y) > 0) == (side(chin.x, chin.y) > 0);
  };
  int count = 0, found = 0;
  for (int y = 0; y < skin.i32Height; ++y) {
    const uint8_t *inside = plane(contours).row(y), *near = plane(band).row(y), *row = plane(skin).row(y),
                  *color = plane(skinByColor).row(down(y));
    for (int x = 0; x < skin.i32Width; ++x) {
      // The smoothed contour is above 0 a little beyond its edge, so what is near but not inside
      // forms the band.
      if (inside[x] || !near[x]) continue;
      if (std::ranges::any_of(outlines, [&](const FullOutline& outline) { return isBelow(outline, x, y); })) continue;
      ++count;
      found += row[x] > kSkin && color[across(x)] >= kSkin;
    }
  }
  // An empty band gives 0, which findBodySkin turns into full certainty.
  return count ? static_cast<float>(found) / static_cast<float>(count) : 0;
}

}  // namespace

Status findBodySkin(void* pool, Faces faces, int frameWidth, int frameHeight, const VBLK& skin, const VBLK& skinByColor,
                    BodySkin& body) {
  Outlines outlines = outlinesIn(skin, faces, frameWidth, frameHeight);
  // Without an outline there is nothing to subtract or measure, and body is left as it was.
  if (outlines.empty()) return Cause::kInvalid;
  OwnedBlock scratch, band;
  for (OwnedBlock* block : {&body.mask, &body.neck, &scratch, &band})
    KELO_RETURN_IF_ERROR(block->create(pool, skin.i32Width, skin.i32Height));

  KELO_RETURN_IF_ERROR(drawFaces(pool, outlines, scratch));
  keepBodySkin(skin, skinByColor, *scratch, plane(*body.mask));

  // drawFaces has had all outlines by now; only the neck and the band are limited to the first
  // three.
  outlines.resize(std::min(outlines.size(), kCounted));
  fillPlane(plane(*body.neck), 0);
  for (const FullOutline& outline : outlines) fill(plane(*body.neck), neckOf(outline));
  // Has to come before the smoothing at the end, or the mask's softened edge would reach into the
  // neck.
  intersect(plane(*body.neck), plane(*body.mask));

  fillPlane(plane(*scratch), 0);
  for (const FullOutline& outline : outlines) fill(plane(*scratch), contourOf(outline));
  constexpr int kBandWidth = 8, kSoftness = 3;
  Status status = smoothBox(pool, {}, plane(*scratch), plane(*band), kBandWidth, Quotient::kStepped);
  KELO_RETURN_IF_ERROR(status);
  // Up to a tenth of skin in the band leaves full certainty, 0.3 gives 0.5, and from half on it is
  // 0.
  body.certainty = along({{0.1f, 1}, {0.5f, 0}}, skinAroundFaces(outlines, skin, skinByColor, *scratch, *band));
  KELO_TIME_STAGE(imageLog, "_____VBlkSmooth");
  return smoothBox(pool, {}, plane(*body.mask), plane(*body.mask), kSoftness, Quotient::kStepped);
}

}  // namespace kelo
