// face_points OUT.png: draws the standard face with the number of each of its points, for docs/face_points.png.
#include <cstdio>
#include <exception>
#include <string>

#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "fenx/base/glyphs.h"
#include "testing/portrait_canvas.h"
#include "tools/picture.h"

namespace kelo {
namespace {

constexpr float kScale = 8;  // so large that the numbers along the lids don't touch
// The place in the standard face that falls on pixel (0, 0). At 8 pixels a unit, 1928 by 1800
// pixels show 241 by 225 units from here.
constexpr PointF kCorner = {79, 157};
constexpr int kWidth = 1928, kHeight = 1800;
constexpr float kDotRadius = 7, kGap = 4;
constexpr int kLetterDot = 2;

// A run of points from first up to, but not including, end. isClosed joins its two ends;
// isClockwise, as seen with y downwards, decides on which side the numbers go.
struct Line {
  PointRange points;
  bool isClosed;
  bool isClockwise;
};
constexpr Line kLines[] = {{kContour, false, false},  {kLeftBrow, true, true}, {kRightBrow, true, true},
                           {kLeftEye, true, true},    {kRightEye, true, true}, {kNose, false, false},
                           {kOuterLip, true, true},   {kInnerLip, true, true}, {kLeftIris, false, false},
                           {kRightIris, false, false}};

PointF placed(int point) { return (kStandardFace[point] - kCorner) * kScale; }

// The neighbour on its line, or the point itself at an end.
int neighbour(const Line& line, int point, int step) {
  // In a closed line of the points 10 to 14, the step on from 14 leads to 10, and the step back
  // from 10 to 14.
  const int next = point + step;
  if (next >= line.points.first && next < line.points.end) return next;
  if (!line.isClosed) return point;
  return step > 0 ? line.points.first : line.points.end - 1;
}

// Where the number stands, as seen from its point: outside the line, at a right angle to it; below irises.
PointF sideOf(int point) {
  // The corners of both lips all but touch.
  if (point == 87) return {-0.6f, 0.8f};
  if (point == 91) return {0.6f, 0.8f};
  for (const Line& line : kLines) {
    if (point < line.points.first || point >= line.points.end) continue;
    const PointF along = placed(neighbour(line, point, 1)) - placed(neighbour(line, point, -1));
    // A quarter turn of the direction, cut to length 1. Where a clockwise line runs right, along
    // is (10, 0) and the result (0, -1), which is up and thus outside; the other lines get (0, 1).
    // The two neighbours must lie apart, as their distance divides.
    return PointF{along.y, -along.x} * ((line.isClockwise ? 1 : -1) / length(along));
  }
  return {0, -1};
}

void write(Plane paper, const std::string& text, PointF middle) {
  const int width = static_cast<int>(text.size()) * oqe::kGlyphWidth * kLetterDot;
  const int height = oqe::kGlyphHeight * kLetterDot;
  const int left = static_cast<int>(middle.x) - width / 2, top = static_cast<int>(middle.y) - height / 2;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // Counts font dots across the whole text: the quotient picks the letter, and the remainder
      // shifts the wanted dot to the bit 0x80. Nothing is clipped here, so the text has to fit on
      // the paper.
      const int column = x / kLetterDot;
      const auto letter = static_cast<uint8_t>(text[column / oqe::kGlyphWidth]);
      const int dots = oqe::glyphRow(letter, y / kLetterDot) << column % oqe::kGlyphWidth;
      if (dots & 0x80) paper.row(top + y)[left + x] = 0;
    }
}

void drawFace(Plane paper) {
  for (const Line& line : kLines)
    for (int i = line.points.first; i < line.points.end; ++i)
      fill(paper, stroke({placed(i), placed(neighbour(line, i, 1))}, {3}), 190);
  for (int i = 0; i < kFacePoints; ++i) {
    fill(paper, ellipse(placed(i), {kDotRadius, 0}, kDotRadius), 90);
    const std::string number = std::to_string(i);
    const PointF side = sideOf(i);
    // Half the number's size is added along each axis, so that its edge and not its middle keeps
    // clear of the dot: three digits stand 11 + 24 = 35 pixels to the side, or 11 + 10 = 21 below.
    const float halfWidth = 8 * static_cast<float>(number.size()), halfHeight = 10;
    const float distance = kDotRadius + kGap;
    write(paper, number, placed(i) + PointF{side.x * (distance + halfWidth), side.y * (distance + halfHeight)});
  }
}

}  // namespace
}  // namespace kelo

int main(int argc, char** argv) {
  using namespace kelo;
  if (argc != 2) {
    std::fprintf(stderr, "usage: face_points OUT.png\n");
    return 2;
  }
  try {
    const OwnedBlock paper = testing::filledBlock(kWidth, kHeight, 255);
    drawFace(plane(*paper));
    const OwnedImage picture = createRgb(kWidth, kHeight);
    // Each grey value fills three bytes: bytes 3 to 5 of a row come from pixel 1.
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < 3 * kWidth; ++x) plane(*picture).row(y)[x] = plane(*paper).row(y)[x / 3];
    writePng(argv[1], *picture);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "face_points: %s\n", error.what());
    return 1;
  }
}
