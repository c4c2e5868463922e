/*
 * Draws sample makeup artwork by code. DrawnMakeup looks up the design and the kind of a template
 * type, has drawPart draw its parts, and wraps the results in MakeupTemplate records. A draw
 * function sets no colour: it fills a gray sheet with coverage, guided by the points of the face
 * that the artwork is meant for, and drawPart turns this into alpha under one colour, or into gray
 * for a clip. Scattered details come from the loop index by remainders, so that the same look
 * gives the same pixels again.
 */
#include "engines/face_makeup/samples/drawn_makeup.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "engines/face_makeup/kinds.h"
#include "face_model/painter.h"
#include "imagelib/color/color_model.h"
#include "testing/new_image.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

// The part of a face that the artwork covers, seen from one of its sides.
struct Sheet {
  Plane canvas;
  const FacePoints& face;
  const VRECT& box;
  // 0 is left and 1 right, as the picture shows them; bling can also get 2, for the mouth.
  int side;
  const MakeupLook& look;

  PointF at(int point) const {
    // Moves the box's corner to the origin and aims at the pixel's middle: a point at x = 130 in a
    // box from 100 is at 30.5.
    return face[point] + PointF{0.5f - static_cast<float>(box.left), 0.5f - static_cast<float>(box.top)};
  }
  // Of the eye, from its outer corner over the upper lid to the inner one and back below.
  PointF eye(int i) const { return at(side == 0 ? kLeftEye.first + i : kRightEye.first + (18 - i) % 12); }
  float eyeWidth() const { return length(eye(6) - eye(0)); }
  PointF outwards() const { return {side == 0 ? -1.0f : 1.0f, 0}; }
  Path upperLid() const {
    Path lid;
    // The right eye's points are taken the other way round: eye(0) is the seventh of them, eye(6)
    // the first and eye(7) the last, so that callers needn't tell the sides apart.
    for (int i = 0; i < 7; ++i) lid.push_back(eye(i));
    return smoothCurve(lid, false);
  }
  Path opening() const {
    Path ring;
    for (int i = 0; i < 12; ++i) ring.push_back(eye(i));
    return smoothCurve(ring);
  }
};

PointF along(const Path& path, float share) {
  // Steps by points, not by length: of 101 points a share of 0.5 takes index 50. The share has to
  // stay between 0 and 1, and the path must not be empty.
  return path[static_cast<size_t>(share * static_cast<float>(path.size() - 1) + 0.5f)];
}

void drawBrow(const Sheet& sheet) {
  const int first = (sheet.side == 0 ? kLeftBrow : kRightBrow).first;
  // Brows are mirrored like eyes: on the right, 0 becomes 5 and 6 becomes 9, so both edges below
  // run from the outer end to the nose.
  const auto at = [&](int i) { return sheet.at(first + (sheet.side == 0 ? i : (15 - i) % 10)); };
  const Path upper = smoothCurve({at(0), at(1), at(2), at(3), at(4), at(5)}, false);
  const Path lower = smoothCurve({at(0), at(9), at(8), at(7), at(6)}, false);
  const auto inside = [&](float share, float height) {
    return along(lower, share) * (1 - height) + along(upper, share) * height;
  };
  // Powder below the hairs, which grow thinner towards the nose; at the outer end they lie close together.
  fill(sheet.canvas,
       stroke({inside(0.12f, 0.5f), inside(0.3f, 0.5f), inside(0.6f, 0.5f), inside(0.92f, 0.45f)}, {1, 4, 6, 4}), 70);
  // Softened before the hairs are drawn, which thereby stay sharp.
  feather(sheet.canvas, 4);
  constexpr int kHairs = 60;
  for (int i = 0; i < kHairs; ++i) {
    const float share = 0.1f + 0.9f * static_cast<float>(i) / kHairs,
                height = 0.05f + 0.08f * static_cast<float>(i * 37 % 10);
    // Share 0 is the outer end, so a tip lies 0.15 further out and 0.3 higher than its root, held
    // within the brow.
    const PointF root = inside(share, height),
                 tip = inside(std::max(share - 0.15f, 0.0f), std::min(height + 0.3f, 0.95f));
    // Hairs are weaker at both ends: about 113 at a share of 0.1, 181 at 0.3 and 109 at 0.9.
    fill(sheet.canvas, stroke({root, (root + tip) * 0.5f, tip}, {0.9f, 0.8f, 0.3f}),
         static_cast<uint8_t>((190 - 100 * share * share) * std::min(0.4f + 2 * share, 1.0f)));
  }
}

void drawEyeline(const Sheet& sheet) {
  Path line = sheet.upperLid();
  const float width = sheet.eyeWidth();
  // The wing: on an eye 200 pixels wide the line begins 24 outside of the outer corner and 14
  // above it.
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
    // Lashes shorten from about a fifth of the eye's width at the outer corner to less than a
    // tenth near the nose, and the remainder takes up to a fifth off, so that neighbours differ.
    const float size = width * (0.2f - 0.13f * share) * (0.8f + 0.05f * static_cast<float>(i * 7 % 5));
    // Up is towards smaller y. The lean points outwards up to a share of 0.75 and slightly to the
    // nose beyond it.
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
  // Runs back from the inner corner to the outer one, against the lid, so that both together make
  // one closed area.
  const Path top = smoothCurve(
      {sheet.eye(6) + above * 0.3f, sheet.eye(4) + above, sheet.eye(2) + above * 1.2f, outer + above * 0.6f}, false);
  area.insert(area.end(), top.begin(), top.end());
  fill(sheet.canvas, area, 215);
  feather(sheet.canvas, static_cast<int>(0.13f * width));
}

void drawIris(const Sheet& sheet) {
  const int first = (sheet.side == 0 ? kLeftIris : kRightIris).first;
  const PointF centre = sheet.at(first + 1);
  const float radius = length(sheet.at(first + 2) - sheet.at(first)) / 2;
  // Later fills replace earlier ones. With a radius of 50 the denser rim lies between 42 and 49,
  // around a paler inside.
  fill(sheet.canvas, ellipse(centre, {radius * 0.98f, 0}, radius * 0.98f), 230);
  fill(sheet.canvas, ellipse(centre, {radius * 0.84f, 0}, radius * 0.84f), 170);
  feather(sheet.canvas, 3);
  // The pupil is cut out after the first feathering, so its edge is softened by the second one
  // alone.
  fill(sheet.canvas, ellipse(centre, {radius * 0.4f, 0}, radius * 0.4f), 0);
  feather(sheet.canvas, 2);
}

enum class Spark { kDot, kPane, kStar, kHeart, kRing, kArc };

// What an eye mirrors: its place from the middle of the iris and its size, in radii of the iris.
struct Reflection {
  std::string_view eyelight;
  Spark shape;
  PointF place;
  float size;
  uint8_t value = 190;
};
// Places count from the middle with y downwards: with a radius of 50, {-0.3, -0.35} is 15 to the
// left and 17.5 above. They aren't mirrored for the other eye, so both show the light on the same
// side.
constexpr Reflection kReflections[] = {
    {"twoPoints", Spark::kDot, {-0.3f, -0.35f}, 0.2f, 170}, {"twoPoints", Spark::kDot, {0.35f, 0.4f}, 0.09f, 90},
    {"spotLight", Spark::kDot, {-0.25f, -0.35f}, 0.3f},     {"ring", Spark::kRing, {0, 0}, 0.55f, 150},
    {"window", Spark::kPane, {-0.42f, -0.48f}, 0.13f},      {"window", Spark::kPane, {-0.12f, -0.48f}, 0.13f},
    {"window", Spark::kPane, {-0.42f, -0.18f}, 0.13f},      {"window", Spark::kPane, {-0.12f, -0.18f}, 0.13f},
    {"stars", Spark::kStar, {-0.3f, -0.35f}, 0.36f},        {"stars", Spark::kStar, {0.38f, 0.3f}, 0.2f},
    {"clusterStars", Spark::kStar, {-0.35f, -0.4f}, 0.28f}, {"clusterStars", Spark::kStar, {0.1f, -0.5f}, 0.18f},
    {"clusterStars", Spark::kStar, {-0.5f, 0.05f}, 0.16f},  {"clusterStars", Spark::kStar, {0.35f, 0.4f}, 0.2f},
    {"peachHeart", Spark::kHeart, {-0.25f, -0.3f}, 0.28f},  {"rainbow", Spark::kArc, {0, 0.1f}, 0.62f, 170},
};

Path outlineOf(Spark shape, PointF centre, float size) {
  const auto at = [=](float x, float y) { return centre + PointF{x, y} * size; };
  switch (shape) {
    case Spark::kPane:
      return {at(-1, -1), at(1, -1), at(1, 1), at(-1, 1)};
    case Spark::kStar:
      return {at(0, -1), at(0.2f, -0.2f), at(1, 0),  at(0.2f, 0.2f),
              at(0, 1),  at(-0.2f, 0.2f), at(-1, 0), at(-0.2f, -0.2f)};
    case Spark::kHeart:
      return smoothCurve({at(0, -0.4f), at(0.5f, -0.85f), at(1, -0.3f), at(0.5f, 0.4f), at(0, 1), at(-0.5f, 0.4f),
                          at(-1, -0.3f), at(-0.5f, -0.85f)});
    case Spark::kArc:
      return stroke(smoothCurve({at(-1, -0.1f), at(-0.7f, -0.75f), at(0, -1), at(0.7f, -0.75f), at(1, -0.1f)}, false),
                    {0.12f * size, 0.25f * size, 0.12f * size});
    // Dots and rings start from the same disc; drawEyelight cuts the ring's hole.
    default:
      return ellipse(centre, {size, 0}, size);
  }
}

void drawEyelight(const Sheet& sheet) {
  const int first = (sheet.side == 0 ? kLeftIris : kRightIris).first;
  const PointF centre = sheet.at(first + 1);
  const float radius = length(sheet.at(first + 2) - sheet.at(first)) / 2;
  for (const auto& [eyelight, shape, place, size, value] : kReflections) {
    if (eyelight != sheet.look.eyelight) continue;
    fill(sheet.canvas, outlineOf(shape, centre + place * radius, size * radius), value);
    // A ring of size 0.55 is left between about 0.41 and 0.55 of the iris's radius.
    if (shape == Spark::kRing)
      fill(sheet.canvas, ellipse(centre, {0.75f * size * radius, 0}, 0.75f * size * radius), 0);
  }
  feather(sheet.canvas, 1);
}

// From the cheek's apple up to the temple, so soft that it has no edge.
void drawBlush(const Sheet& sheet) {
  // One sheet holds both cheeks, so the sheet's own side isn't used.
  for (const int side : {0, 1}) {
    const PointF apple =
        sheet.at(kLowerLids[side]) * 0.3f + sheet.at(kNoseWings[side]) * 0.4f + sheet.at(kCheekEdges[side]) * 0.3f;
    const int belowTemple = side == 0 ? kTemples[0] + 1 : kTemples[1] - 1;
    const PointF rise = sheet.at(belowTemple) - apple, middle = apple + rise * 0.3f;
    fillSoftEllipse(sheet.canvas, middle, rise * 1.45f, 46, 100);
    fillSoftEllipse(sheet.canvas, apple + rise * 0.12f, rise * 0.95f, 32, 95);
  }
  feather(sheet.canvas, 10);
}

void drawFaceshadow(const Sheet& sheet) {
  for (const auto& [ear, jaw, mouth] :
       {std::array{2, kJawCorners[0], kMouthCorners[0]}, std::array{16, kJawCorners[1], kMouthCorners[1]}}) {
    // Starts halfway between ear and jaw corner; the share of -0.3 goes outwards beyond that.
    const PointF from = sheet.at(ear) * 0.5f + sheet.at(jaw) * 0.5f, to = sheet.at(mouth);
    const auto towardsMouth = [&](float share) { return from * (1 - share) + to * share; };
    fill(sheet.canvas, stroke({towardsMouth(-0.3f), towardsMouth(0.2f), towardsMouth(0.6f)}, {20, 18, 5}), 170);
  }
  for (const int side : {0, 1})
    fill(sheet.canvas, stroke({sheet.at(kUpperNose[side]), sheet.at(kLowerNose[side])}, {4, 4}), 110);
  feather(sheet.canvas, 16);
}

void drawLips(const Sheet& sheet) {
  // Just inside of the lips' edge, where their colour fades. The lower lip ends before the mouth's corners do.
  constexpr int kInner[] = {87, 88, 88, 89, 90, 90, 91, 92, 92, 93, 94, 94};
  Path edge;
  for (int i = 0; i < 12; ++i) {
    const float inwards = i == 7 || i == 11 ? 0.1f : 0.03f;
    edge.push_back(sheet.at(kOuterLip.first + i) * (1 - inwards) + sheet.at(kInner[i]) * inwards);
  }
  // Covers the gap between the lips as well; where a mouth is bare, it is the painter that leaves
  // it out.
  fill(sheet.canvas, smoothCurve(edge), 235);
  const PointF middle = sheet.at(kLipBottom) * 0.6f + sheet.at(kGapBottom) * 0.4f;
  fillSoftEllipse(sheet.canvas, middle, {60, 0}, 16, 150);
  feather(sheet.canvas, 4);
}

void drawBling(const Sheet& sheet) {
  if (sheet.side == 2) return;  // the mouth has none
  const float width = sheet.eyeWidth();
  for (int i = 0; i < 60; ++i) {
    // 29 shares no factor with 60, so the sixty shares are all different and spread over the whole
    // lid.
    const float share = static_cast<float>(i * 29 % 60) / 60, height = static_cast<float>(i * 17 % 23) / 23;
    const PointF place = along(sheet.upperLid(), share) + PointF{0, -width * (0.03f + 0.2f * height)};
    const float size = 1 + static_cast<float>(i * 13 % 4) * 0.6f;
    fill(sheet.canvas, ellipse(place, {size, 0}, size), static_cast<uint8_t>(120 + i * 31 % 130));
  }
}

// Where an iris may show: between the lids.
void drawIrisClip(const Sheet& sheet) {
  fill(sheet.canvas, sheet.opening());
  feather(sheet.canvas, 3);
}

struct Design {
  MakeupTemplateType type;
  MakeupMergeType merge;
  void (*draw)(const Sheet& sheet);
  uint32_t MakeupLook::*color;  // or always this one:
  uint32_t fixedColor = 0;
};

// The constructor below uses the entry it finds without a check, so a type has to be listed here
// before it can be drawn.
constexpr Design kDesigns[] = {
    {kMakeupEyebrow, kMakeupDarken, drawBrow, nullptr, 0x463934},
    {kMakeupEyeline, kMakeupMultiply, drawEyeline, nullptr, 0x1A1416},
    {kMakeupEyelash, kMakeupMultiply, drawEyelashes, nullptr, 0x141012},
    {kMakeupEyeshadow, kMakeupMultiply, drawEyeshadow, &MakeupLook::shadow},
    {kMakeupEyelight, kMakeupScreen, drawEyelight, nullptr, 0xFFFFFF},
    {kMakeupIris, kMakeupAlpha, drawIris, &MakeupLook::iris},
    {kMakeupIrisClip, kMakeupAlpha, drawIrisClip, nullptr, 0xFFFFFF},
    {kMakeupBlush, kMakeupMultiply, drawBlush, &MakeupLook::blush},
    {kMakeupLipColor, kMakeupMultiply, drawLips, &MakeupLook::lips},
    {kMakeupFaceshadow, kMakeupMultiply, drawFaceshadow, nullptr, 0xAA876E},
    {kMakeupBling, kMakeupScreen, drawBling, nullptr, 0xFFE1BE},
};

constexpr std::array<uint8_t, 3> bgr(uint32_t color) {
  return {static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8), static_cast<uint8_t>(color >> 16)};
}

// Lipstick that covers: its own colour in the lips' light, whose shine stays.
ColorTable lipstickTable(uint32_t color) {
  constexpr float kLipLight = 165;  // of bare lips on fair skin
  const auto [blue, green, red] = bgr(color);
  ColorTable table;
  uint8_t* entry = table.data();
  // Seventeen nodes a side, from 0 to 256 in steps of 16. Red runs fastest and blue slowest, and
  // each node takes three bytes: blue, green and red.
  for (int b = 0; b <= 256; b += 16)
    for (int g = 0; g <= 256; g += 16)
      for (int r = 0; r <= 256; r += 16) {
        const float light =
            0.114f * static_cast<float>(b) + 0.587f * static_cast<float>(g) + 0.299f * static_cast<float>(r);
        // 0 up to a light of 180 and 1 at 256; in between the pigment gives way to the node's own
        // colour.
        const float shine = std::clamp((light - 180) / 76, 0.0f, 1.0f);
        // The two roots make `relative` to the power of 0.75. At a light of 165 the gain is 1 and
        // the pigment shows as it is; at 80 it is about 0.58, so a pigment of 200 becomes 116.
        const float relative = light / kLipLight, gain = std::sqrt(relative * std::sqrt(relative));
        for (const auto& [pigment, own] : {std::pair(blue, b), {green, g}, {red, r}})
          *entry++ = toByte((1 - shine) * gain * pigment + shine * static_cast<float>(own));
      }
  return table;
}

OwnedImage drawPart(const Design& design, const MakeupKind& kind, int part, const MakeupLook& look, uint32_t color) {
  // Lips are drawn on a larger space, whose box and face have to be switched together; the
  // constructor marks the record to match.
  const bool isLarge = design.type == kMakeupLipColor;
  const VRECT& box = artworkSpace(kind, part, isLarge ? ArtworkUse::kLargeLips : ArtworkUse::kPhotos).box;
  OwnedImage image = testing::newImage(widthOf(box), heightOf(box), kPixelBGRA);
  const OwnedBlock coverage = testing::filledBlock(widthOf(box), heightOf(box), 0);
  design.draw({plane(*coverage), (isLarge ? kMakeupLipFace : *kind.face).exact, box, part, look});
  const auto [blue, green, red] = bgr(color);
  const bool isClip = design.type == kMakeupIrisClip;  // gray, and solid
  for (int y = 0; y < image->i32Height; ++y)
    for (int x = 0; x < image->i32Width; ++x) {
      const uint8_t covered = plane(*coverage).row(y)[x];
      // A clip carries its coverage in the colours, where the painter reads it; other artwork
      // carries it in alpha.
      const auto pixel = isClip ? std::array<uint8_t, 4>{covered, covered, covered, 255}
                                : std::array<uint8_t, 4>{blue, green, red, covered};
      std::ranges::copy(pixel, plane(*image).row(y) + 4 * x);
    }
  return image;
}

}  // namespace

DrawnMakeup::DrawnMakeup(MakeupTemplateType type, const MakeupLook& look) {
  const Design& design = *std::ranges::find(kDesigns, type, &Design::type);
  const MakeupKind& kind = *kindOf(type);
  const bool hasTable = type == kMakeupLipColor && look.covers;
  if (hasTable) table_ = std::make_unique<ColorTable>(lipstickTable(look.lips));
  // With a table the artwork is white: recolouring takes the lesser of blue and alpha, so blue
  // must be 255 for alpha alone to count.
  const uint32_t color = hasTable ? 0xFFFFFF : design.color ? look.*design.color : design.fixedColor;
  for (int part = 0; part < kind.parts; ++part) images_.push_back(drawPart(design, kind, part, look, color));
  // Starts when all images are there, as a record only points to its image. Images and table stay
  // with this object, so the records are good no longer than it is.
  for (OwnedImage& image : images_) {
    MakeupTemplate& record = records_.emplace_back();
    record.iEnable = 1;
    record.pTemplImg = image.get();
    record.iType = type;
    record.iMergeType = design.merge;
    record.iIsBigSizeTemplate = type == kMakeupLipColor;
    record.iImgNum = record.iTempLoopNum = 1;
    if (!hasTable) continue;
    record.iLutEnable = 1;
    record.pLut = table_->data();
    std::ranges::fill(record.iLutDim, kTableNodes);
  }
}

}  // namespace kelo
