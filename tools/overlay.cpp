/*
 * Paints findings over an RGB picture in place. Both ways end in lay, which blends one colour into
 * the picture by a coverage plane: tint passes a mask on as it is, while drawOutlines first
 * gathers the strokes and dots of all faces in blocks of the picture's size. drawFindings puts the
 * tints down before the outlines, so that the lines stay visible.
 */
#include "tools/overlay.h"

#include <algorithm>

#include "face_model/painter.h"
#include "face_model/standard_face.h"

namespace kelo {
namespace {

using testing::Colour;

void lay(const VImage& picture, ConstPlane coverage, Colour colour, int opacity) {
  for (int y = 0; y < picture.i32Height; ++y) {
    uint8_t* pixel = plane(picture).row(y);
    // Picks the nearest row of the mask: in a mask of 512 rows over 4000, row 1000 reads row 128.
    // The product is taken in 64 bits so that it can't overflow.
    const uint8_t* row = coverage.row(int64_t{y} * coverage.height / picture.i32Height);
    for (int x = 0; x < picture.i32Width; ++x, pixel += 3) {
      const int covered = row[int64_t{x} * coverage.width / picture.i32Width] * opacity / 255;
      const auto mix = [&](int under, int over) {
        // The difference is signed, so a colour can darken as well as brighten. Full coverage at
        // opacity 110 takes a channel from 0 towards 200 up to 86.
        return static_cast<uint8_t>(under + (over - under) * covered / 255);
      };
      pixel[0] = mix(pixel[0], colour.red);
      pixel[1] = mix(pixel[1], colour.green);
      pixel[2] = mix(pixel[2], colour.blue);
    }
  }
}

// A pen as wide as suits the face.
float penWidth(const Path& points) {
  // The contour's ends are taken as the face's width: 600 pixels apart give a pen of 4. The
  // minimum of 1 keeps small faces visible.
  return std::max(length(points[kContour.end - 1] - points[kContour.first]) / 150, 1.0f);
}

void drawLines(Plane coverage, const Path& points) {
  const float width = penWidth(points);
  // The flag says whether the last point joins the first again. An open range stops one segment
  // earlier, so nothing is drawn from its last point.
  for (const auto& [range, closed] : {std::pair{kContour, false},
                                      {kLeftBrow, true},
                                      {kRightBrow, true},
                                      {kLeftEye, true},
                                      {kRightEye, true},
                                      {kNose, false},
                                      {kOuterLip, true},
                                      {kInnerLip, true}})
    for (int i = range.first; i < range.end - !closed; ++i)
      fill(coverage, stroke({points[i], points[i + 1 < range.end ? i + 1 : range.first]}, {width}));
}

void drawDots(Plane coverage, const Path& points) {
  // Wider than half the pen, so that the dots stand out from the lines.
  const float radius = penWidth(points) * 1.4f;
  for (const PointF point : points) fill(coverage, ellipse(point, {radius, 0}, radius));
}

}  // namespace

void tint(const VImage& picture, ConstPlane mask, Colour colour) { lay(picture, mask, colour, 110); }

void drawOutlines(const VImage& picture, const VOUTLINES& outlines) {
  // The ranges used for the lines index points of this one layout, so outlines with another count
  // are left undrawn.
  if (outlines.iOutlineNumOneFace != kFacePoints) return;
  // All faces share the two blocks, so each colour is laid once even where strokes cross.
  const OwnedBlock lines = testing::filledBlock(picture.i32Width, picture.i32Height, 0);
  const OwnedBlock dots = testing::filledBlock(picture.i32Width, picture.i32Height, 0);
  for (int face = 0; face < outlines.iFacesNum; ++face) {
    Path points;
    for (int i = 0; i < kFacePoints; ++i) {
      // The faces follow one another as pairs of x and y: with 103 points, point 2 of face 1
      // starts at 2 * (103 + 2) = 210.
      const int32_t* point = outlines.pptOutlines + 2 * (face * kFacePoints + i);
      // Moves the point from the pixel's corner to its middle.
      points.push_back({static_cast<float>(point[0]) + 0.5f, static_cast<float>(point[1]) + 0.5f});
    }
    drawLines(plane(*lines), points);
    drawDots(plane(*dots), points);
  }
  lay(picture, plane(*lines), {255, 255, 255}, 200);
  // After the lines and at full opacity, so that the dots cover them.
  lay(picture, plane(*dots), {0, 90, 255}, 255);
}

void drawFindings(const VImage& picture, testing::Portrait& portrait) {
  tint(picture, plane(*portrait.skin), {90, 220, 120});
  tint(picture, plane(*portrait.hair), {90, 120, 255});
  tint(picture, plane(*portrait.lips), {255, 60, 200});
  tint(picture, plane(*portrait.eyes), {255, 230, 60});
  drawOutlines(picture, portrait.outlines());
}

}  // namespace kelo
