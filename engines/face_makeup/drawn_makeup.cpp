/*
 * Draws simple makeup artwork in code and presents it as template records. The constructor looks
 * up the design and the kind of a type, and drawPart runs the design's drawing function on an
 * empty one-byte canvas for each part. What is drawn there is just coverage: it becomes the alpha
 * of a BGRA image in one flat colour, cut to the box the part's artwork occupies. The records
 * point at images that the object owns, so they are usable as long as it lives.
 */
#include "engines/face_makeup/drawn_makeup.h"

#include <algorithm>
#include <array>

#include "engines/face_makeup/kinds.h"
#include "face_model/painter.h"
#include "testing/new_image.h"

namespace kelo {
namespace {

struct Bgr {
  uint8_t blue, green, red;
};

// A face of the artwork's canvas, seen from one of its sides.
struct Sheet {
  Plane canvas;
  const FacePoints& face;
  int side;

  // Moves from a pixel's corner to its middle: landmark (10, 20) is drawn around (10.5, 20.5).
  PointF at(int point) const { return face[point] + PointF{0.5f, 0.5f}; }
  // Of the eye, from its outer corner over the upper lid to the inner one and back below.
  PointF eye(int i) const { return at(side == 0 ? 39 + i : 51 + (18 - i) % 12); }
  float eyeWidth() const { return length(eye(6) - eye(0)); }
  PointF outwards() const { return {side == 0 ? -1.0f : 1.0f, 0}; }
  Path upperLid() const {
    Path lid;
    for (int i = 0; i < 7; ++i) lid.push_back(eye(i));
    return smoothCurve(lid, false);
  }
  Path opening() const {
    Path ring;
    for (int i = 0; i < 12; ++i) ring.push_back(eye(i));
    return smoothCurve(ring);
  }
  Path around(std::initializer_list<int> points) const {
    Path path;
    for (const int point : points) path.push_back(at(point));
    return smoothCurve(path);
  }
};

// Takes the nearest of the path's points, counted by number and not by length: a share of 0.26 on
// eleven points gives number 3. The path must not be empty and the share must lie between 0 and 1.
PointF along(const Path& path, float share) {
  return path[static_cast<size_t>(share * static_cast<float>(path.size() - 1) + 0.5f)];
}

void drawBrow(const Sheet& sheet) {
  const int first = sheet.side == 0 ? 19 : 29;
  // Numbers both brows from the outer end. On the second side 0 gives 29 + 5 = 34 and 6 gives 29 +
  // 9 = 38, so upper and lower edge both run from the outside in.
  const auto at = [&](int i) { return sheet.at(first + (sheet.side == 0 ? i : (15 - i) % 10)); };
  const Path upper = smoothCurve({at(0), at(1), at(2), at(3), at(4), at(5)}, false);
  const Path lower = smoothCurve({at(0), at(9), at(8), at(7), at(6)}, false);
  constexpr int kHairs = 70;
  for (int i = 0; i < kHairs; ++i) {
    // The multiplication scatters the roots between the edges, 0, 0.7, 0.4, 0.1 and so on, yet
    // each run draws the same hairs.
    const float share = static_cast<float>(i) / kHairs, height = static_cast<float>(i * 37 % 10) / 10;
    const PointF root = along(lower, share) * (1 - height) + along(upper, share) * height;
    // The tip lies farther out and higher than the root. The limits keep both shares within what
    // along can take.
    const float next = std::max(share - 0.16f, 0.0f), higher = std::min(height + 0.35f, 1.0f);
    const PointF tip = along(lower, next) * (1 - higher) + along(upper, next) * higher;
    fill(sheet.canvas, stroke({root, (root + tip) * 0.5f, tip}, {1.6f, 1.3f, 0.3f}), 190);
  }
  feather(sheet.canvas, 1);
}

void drawEyeline(const Sheet& sheet) {
  Path line = sheet.upperLid();
  const float width = sheet.eyeWidth();
  // A point in front of the lid's first one draws the line out past the outer corner and slightly
  // up.
  line.insert(line.begin(), line[0] + sheet.outwards() * (0.12f * width) + PointF{0, -0.07f * width});
  fill(sheet.canvas, stroke(line, {0.5f, 0.05f * width, 0.045f * width, 0.03f * width, 0.5f}), 235);
  feather(sheet.canvas, 2);
}

void drawEyelashes(const Sheet& sheet) {
  const Path lid = sheet.upperLid();
  const float width = sheet.eyeWidth();
  constexpr int kLashes = 34;
  for (int i = 0; i < kLashes; ++i) {
    const float share = 0.02f + 0.86f * static_cast<float>(i) / kLashes;  // 0 at the outer corner
    const PointF root = along(lid, share);
    // Lashes get shorter towards the nose. The last factor varies between 0.8 and 1.0 in a fixed
    // pattern, so that their tips don't form an even edge.
    const float size = width * (0.2f - 0.13f * share) * (0.8f + 0.05f * static_cast<float>(i * 7 % 5));
    // They lean outwards up to a share of 0.75 and slightly inwards beyond it: at 0.35 by 0.36 of
    // their size, at 0.85 by 0.09 the other way.
    const PointF way = PointF{0, -1} * size + sheet.outwards() * (size * 0.9f * (0.75f - share));
    fill(sheet.canvas,
         stroke({root, root + way * 0.5f + sheet.outwards() * (0.1f * size), root + way}, {2.6f, 1.8f, 0.4f}), 220);
  }
}

void drawEyeshadow(const Sheet& sheet) {
  Path area = sheet.upperLid();
  const float width = sheet.eyeWidth();
  const PointF above = {0, -0.2f * width};
  const PointF outer = sheet.eye(0) + sheet.outwards() * (0.12f * width);
  // Runs back from the inner corner to the outer one, so that joined to the lid it encloses an
  // area without crossing itself.
  const Path top = smoothCurve(
      {sheet.eye(6) + above * 0.3f, sheet.eye(4) + above, sheet.eye(2) + above * 1.2f, outer + above * 0.6f}, false);
  area.insert(area.end(), top.begin(), top.end());
  fill(sheet.canvas, area, 215);
  feather(sheet.canvas, static_cast<int>(0.13f * width));
}

void drawIris(const Sheet& sheet) {
  const int first = sheet.side == 0 ? 95 : 98;
  const PointF centre = sheet.at(first + 1);
  // The landmarks before and after the centre are the iris's edges, so half their distance is the
  // radius.
  const float radius = length(sheet.at(first + 2) - sheet.at(first)) / 2;
  fill(sheet.canvas, ellipse(centre, {radius * 0.98f, 0}, radius * 0.98f), 230);
  fill(sheet.canvas, ellipse(centre, {radius * 0.84f, 0}, radius * 0.84f), 170);
  // Softened before the middle is drawn, so the outer circles pass through both featherings and
  // the middle through one.
  feather(sheet.canvas, 3);
  fill(sheet.canvas, ellipse(centre, {radius * 0.4f, 0}, radius * 0.4f), 0);
  feather(sheet.canvas, 2);
}

void drawEyelight(const Sheet& sheet) {
  const int first = sheet.side == 0 ? 95 : 98;
  const PointF centre = sheet.at(first + 1);
  const float radius = length(sheet.at(first + 2) - sheet.at(first)) / 2;
  fill(sheet.canvas, ellipse(centre + PointF{-0.3f, -0.35f} * radius, {radius * 0.18f, 0}, radius * 0.22f), 170);
  fill(sheet.canvas, ellipse(centre + PointF{0.35f, 0.4f} * radius, {radius * 0.09f, 0}, radius * 0.09f), 90);
  feather(sheet.canvas, 2);
}

void drawBlush(const Sheet& sheet) {
  // Both cheeks go onto one canvas, so the side isn't looked at.
  for (const auto& [eye, nose, contour] : {std::array{48, 66, 3}, std::array{60, 71, 15}}) {
    const PointF centre = sheet.at(eye) * 0.3f + sheet.at(nose) * 0.35f + sheet.at(contour) * 0.35f;
    const PointF rise = sheet.at(contour) - sheet.at(nose);
    // The height comes from the width with a fixed sign, so both ellipses rise towards the ears: a
    // width of -100 gives the axis (-60, -21), and 100 gives (60, -21).
    fillSoftEllipse(sheet.canvas, centre, PointF{rise.x, -std::abs(rise.x) * 0.35f} * 0.6f, 36, 160);
  }
}

void drawFaceshadow(const Sheet& sheet) {
  for (const auto& [ear, jaw, mouth] : {std::array{2, 4, 75}, std::array{16, 14, 81}}) {
    // Starts halfway between ear and jaw. The stroke ends 55 percent of the way to the corner of
    // the mouth and narrows from 20 to 4.
    const PointF from = sheet.at(ear) * 0.5f + sheet.at(jaw) * 0.5f, to = sheet.at(mouth);
    fill(sheet.canvas, stroke({from, from * 0.7f + to * 0.3f, from * 0.45f + to * 0.55f}, {20, 14, 4}), 150);
  }
  for (const auto& [brow, nose] : {std::pair(64, 65), std::pair(73, 72)})
    fill(sheet.canvas, stroke({sheet.at(brow), sheet.at(nose)}, {4, 4}), 110);
  feather(sheet.canvas, 16);
}

void drawLips(const Sheet& sheet) {
  fill(sheet.canvas, sheet.around({75, 76, 77, 78, 79, 80, 81, 82, 83, 84, 85, 86}), 235);
  // Between the lower edge of the lip, 84, and the edge of the gap, 93, so it falls within the
  // lower lip.
  const PointF middle = sheet.at(84) * 0.6f + sheet.at(93) * 0.4f;
  fillSoftEllipse(sheet.canvas, middle, {60, 0}, 16, 150);
  feather(sheet.canvas, 5);
}

void drawBling(const Sheet& sheet) {
  // The canvas stays empty, but the part still gets its image and record, wholly transparent.
  if (sheet.side == 2) return;  // the mouth has none
  const float width = sheet.eyeWidth();
  for (int i = 0; i < 60; ++i) {
    // 29 and 60 share no factor, so the sixty dots take sixty different places along the lid, in
    // mixed order.
    const float share = static_cast<float>(i * 29 % 60) / 60, height = static_cast<float>(i * 17 % 23) / 23;
    const PointF place = along(sheet.upperLid(), share) + PointF{0, -width * (0.03f + 0.2f * height)};
    const float size = 1 + static_cast<float>(i * 13 % 4) * 0.6f;
    // The remainder is taken before the sum, so the values lie between 120 and 249 and fit into a
    // byte.
    fill(sheet.canvas, ellipse(place, {size, 0}, size), static_cast<uint8_t>(120 + i * 31 % 130));
  }
}

struct Design {
  MakeupTemplateType type;
  MakeupMergeType merge;
  Bgr color;
  void (*draw)(const Sheet& sheet);
};

constexpr Design kDesigns[] = {
    {kMakeupEyebrow, kMakeupMultiply, {48, 58, 78}, drawBrow},
    {kMakeupEyeline, kMakeupMultiply, {22, 20, 26}, drawEyeline},
    {kMakeupEyelash, kMakeupMultiply, {18, 16, 20}, drawEyelashes},
    {kMakeupEyeshadow, kMakeupMultiply, {120, 96, 150}, drawEyeshadow},
    {kMakeupEyelight, kMakeupScreen, {255, 255, 255}, drawEyelight},
    {kMakeupIris, kMakeupAlpha, {150, 120, 70}, drawIris},
    {kMakeupBlush, kMakeupMultiply, {170, 150, 250}, drawBlush},
    {kMakeupLipColor, kMakeupMultiply, {110, 70, 215}, drawLips},
    {kMakeupFaceshadow, kMakeupMultiply, {110, 135, 170}, drawFaceshadow},
    {kMakeupBling, kMakeupScreen, {190, 225, 255}, drawBling},
};

// Lip colour is drawn on a larger face of its own, and artworkSpace is told so too; canvas,
// landmarks and box have to belong to the same size.
OwnedImage drawPart(const Design& design, const MakeupKind& kind, int part) {
  const bool isLarge = design.type == kMakeupLipColor;
  const MakeupFace& face = isLarge ? kMakeupLipFace : *kind.face;
  std::vector<uint8_t> pixels(size_t{1} * face.width * face.height);
  const Plane canvas = {pixels.data(), face.width, face.height, face.width};
  design.draw({canvas, face.exact, part});
  const VRECT& box = artworkSpace(kind, part, isLarge).box;
  OwnedImage image = testing::newImage(widthOf(box), heightOf(box), kPixelBGRA);
  for (int y = 0; y < heightOf(box); ++y)
    for (int x = 0; x < widthOf(box); ++x) {
      const auto [blue, green, red] = design.color;
      // The box may reach past the canvas. Pixels out there are never read and become transparent.
      const bool isOnCanvas =
          x + box.left >= 0 && x + box.left < face.width && y + box.top >= 0 && y + box.top < face.height;
      const uint8_t alpha = isOnCanvas ? canvas.row(y + box.top)[x + box.left] : uint8_t{0};
      // The colour is written even where alpha is 0, so scaling the image can't mix another colour
      // into the edges.
      std::ranges::copy(std::array{blue, green, red, alpha}, plane(*image).row(y) + 4 * x);
    }
  return image;
}

}  // namespace

DrawnMakeup::DrawnMakeup(MakeupTemplateType type) {
  // The type needs a row in kDesigns and a kind, as both lookups are dereferenced straight away.
  const Design& design = *std::ranges::find(kDesigns, type, &Design::type);
  const MakeupKind& kind = *kindOf(type);
  for (int part = 0; part < kind.parts; ++part) images_.push_back(drawPart(design, kind, part));
  // One record for each part, in the order of the parts. The images must stay in images_, since a
  // record holds a bare pointer.
  for (OwnedImage& image : images_) {
    MakeupTemplate& record = records_.emplace_back();
    record.iEnable = 1;
    record.pTemplImg = image.get();
    record.iType = type;
    record.iMergeType = design.merge;
    record.iIsBigSizeTemplate = type == kMakeupLipColor;
    record.iImgNum = record.iTempLoopNum = 1;
  }
}

}  // namespace kelo
