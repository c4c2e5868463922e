/*
 * Builds records of 3D makeup out of shapes drawn in code on the standard face. The constructor
 * finds a design by its type and lets the design's draw function paint strengths into the
 * one-channel canvas of a Sheet, which then becomes either a picture of one colour or the
 * brightness of a material. Lit types also get a normal map made from the head mesh, a light and,
 * if they are physical, two pictures of the surroundings. Lashes take a path of their own without
 * a Sheet. The record holds bare pointers into its object, so each buffer is filled before its
 * address is taken.
 */
#include "engines/face_makeup/samples/drawn_makeup_3d.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <random>
#include <tuple>

#include "face_model/head_mesh.h"
#include "face_model/makeup_sheets.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "imagelib/color/color_model.h"
#include "testing/new_image.h"

namespace kelo {
namespace {

// A part of the standard face, larger than it is there.
class Sheet {
 public:
  // Sizes lose their fraction, and the canvas starts at 0 everywhere. pixels_ is sized from width_
  // and height_, so it must stay declared after them.
  Sheet(const MakeupSheet& sheet, float scale)
      : sheet_(sheet),
        scale_(scale),
        width_(static_cast<int>(sheet.size.x * scale)),
        height_(static_cast<int>(sheet.size.y * scale)),
        pixels_(size_t{1} * width_ * height_) {}

  // A view of pixels_, so drawing on it changes the sheet, and it must not outlive the sheet.
  Plane canvas() { return {pixels_.data(), width_, height_, width_}; }
  float scale() const { return scale_; }
  // With a corner at (100, 200) and a scale of 5, the face's (110, 204) lands on (50, 20).
  PointF at(PointF onFace) const { return (onFace - sheet_.corner) * scale_; }
  PointF at(int landmark) const { return at(kStandardFace[landmark]); }
  Path along(std::initializer_list<int> landmarks) const {
    Path path;
    for (const int landmark : landmarks) path.push_back(at(landmark));
    return path;
  }

  // What is drawn becomes the picture's alpha, or with `isBright` its brightness.
  OwnedImage picture(uint32_t color, bool isBright) const {
    OwnedImage image = testing::newImage(width_, height_, kPixelBGRA);
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x) {
        const int value = pixels_[size_t{1} * y * width_ + x];
        uint8_t* pixel = plane(*image).row(y) + 4 * x;
        // `color` is 0xRRGGBB while the pixel starts with blue, so i = 0 takes the lowest byte.
        // For 0xFFEADC and a value of 128, bright blue becomes 220 * 128 / 255 = 110; otherwise
        // blue stays 220 and the 128 goes to alpha.
        for (int i = 0; i < 3; ++i)
          pixel[i] = static_cast<uint8_t>((color >> 8 * i & 255) * (isBright ? value : 255) / 255);
        pixel[3] = static_cast<uint8_t>(isBright ? 255 : value);
      }
    return image;
  }

 private:
  const MakeupSheet sheet_;
  const float scale_;
  const int width_, height_;
  std::vector<uint8_t> pixels_;
};

// Both outlines run through the mouth's corners, 75 and 81. Each lip has its own inner edge, 87 to
// 89 or 92 to 94, so an opening between them stays unpainted.
void fillLips(Sheet& sheet) {
  const Plane canvas = sheet.canvas();
  fill(canvas, smoothCurve(sheet.along({75, 76, 77, 78, 79, 80, 81, 89, 88, 87})));  // the upper one
  fill(canvas, smoothCurve(sheet.along({75, 94, 93, 92, 81, 82, 83, 84, 85, 86})));
}

// What light finds on each place of the face: the head's own surface, with cushions for lips.
OwnedImage drawNormals() {
  constexpr float kScale = 1.6f;
  Sheet sheet(kFaceSheet, kScale);
  fillLips(sheet);
  const Plane cushions = sheet.canvas();
  // Cuts a groove where the lips meet. This has to come before the feathering, which turns hard
  // edges into the slopes that tilt the normals below.
  fill(cushions, stroke(sheet.along({75, 87, 88, 89, 81}), {2, 3, 3, 3, 2}), 0);
  feather(cushions, 7);
  feather(cushions, 4);

  const HeadMesh& head = standardHead();
  OwnedImage image = testing::newImage(cushions.width, cushions.height, kPixelBGRA);
  const Plane pixels = plane(*image);
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 0; x < cushions.width; ++x) {
      // Blue holds z, green y and red x, so this normal points straight at the viewer. It remains
      // wherever no triangle of the face lands.
      constexpr uint8_t kAhead[] = {255, 128, 128, 255};
      std::ranges::copy(kAhead, pixels.row(y) + 4 * x);
    }
  // Central difference of the cushions' height, in pixels of this picture per pixel. A rise of 51
  // between the two neighbours gives 51 * 5 / 255 * 1.6 / 2 = 0.8. At the border the missing
  // neighbour is replaced by the pixel itself.
  const auto slope = [&](int x, int y, int stepX, int stepY) {
    const int from = cushions.row(std::max(y - stepY, 0))[std::max(x - stepX, 0)];
    const int to = cushions.row(std::min(y + stepY, cushions.height - 1))[std::min(x + stepX, cushions.width - 1)];
    constexpr float kHeight = 5.0f / 255;  // of a cushion, in pixels of the face's canvas
    return static_cast<float>(to - from) * kHeight * kScale / 2;
  };
  for (const MeshTriangle& triangle : head.face) {
    std::array<PointF, 3> at;
    // The mesh counts its corners from 1, here and for the normals below.
    std::ranges::transform(triangle, at.begin(), [&](uint32_t corner) { return sheet.at(head.onFace[corner - 1]); });
    const auto turn = [](PointF a, PointF b, PointF c) {
      return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    };
    const float area = turn(at[0], at[1], at[2]);
    const auto [left, right] = std::ranges::minmax({at[0].x, at[1].x, at[2].x});
    const auto [top, bottom] = std::ranges::minmax({at[0].y, at[1].y, at[2].y});
    for (int y = std::max(static_cast<int>(top), 0); y <= std::min(static_cast<int>(bottom), pixels.height - 1); ++y)
      for (int x = std::max(static_cast<int>(left), 0); x <= std::min(static_cast<int>(right), cushions.width - 1);
           ++x) {
        const PointF here = {static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f};
        // Each share is the triangle's area with one corner moved to the pixel's centre, divided
        // by the whole area. The three add up to 1 and weigh the corners' normals. As both areas
        // carry a sign, the winding of a triangle doesn't matter.
        const std::array shares = {turn(here, at[1], at[2]) / area, turn(at[0], here, at[2]) / area,
                                   turn(at[0], at[1], here) / area};
        // The small tolerance keeps rounding from leaving gaps along shared edges. Where triangles
        // overlap, the later one wins, as there is no test of depth.
        if (std::ranges::min(shares) < -0.01f) continue;
        Point3 normal;
        for (int i = 0; i < 3; ++i) {
          const Point3 own = head.normals[triangle[i] - 1];
          normal = {normal.x + shares[i] * own.x, normal.y + shares[i] * own.y, normal.z + shares[i] * own.z};
        }
        // On a full cushion 45% of y is left, so 0.4 becomes 0.18; off the lips nothing changes.
        normal.y *= 1 - 0.55f * static_cast<float>(cushions.row(y)[x]) / 255;  // lips face the viewer
        // A surface that rises to the right leans its normal to the left. The sign differs for y
        // because rows count downwards while the normal's y points up.
        normal.x -= slope(x, y, 1, 0) * normal.z;
        normal.y += slope(x, y, 0, 1) * normal.z;
        const float size = std::sqrt(normal.x * normal.x + normal.y * normal.y + normal.z * normal.z);
        const std::array bgr = {normal.z, normal.y, normal.x};
        // Normalizing comes last, since the blending and tilting above change the length. Then -1
        // becomes 0 and 1 becomes 255.
        std::ranges::transform(bgr, pixels.row(y) + 4 * x, [=](float v) { return toByte(127.5f * (v / size + 1)); });
      }
  }
  return image;
}

// A wet lip shines softly all along its middle, where it is fullest. The photo's own light says where most.
void drawLips(Sheet& sheet) {
  const Plane canvas = sheet.canvas();
  const float unit = sheet.scale();
  // `depth` is 0 at the mouth's opening and 1 at the lip's outer edge.
  const auto onLip = [&](int inner, int outer, float depth) {
    return sheet.at(inner) * (1 - depth) + sheet.at(outer) * depth;
  };
  const Path lower = smoothCurve(
      {onLip(94, 86, 0.5f), onLip(94, 85, 0.5f), onLip(93, 84, 0.48f), onLip(92, 83, 0.5f), onLip(92, 82, 0.5f)},
      false);
  fill(canvas, stroke(lower, {0, 4 * unit, 5 * unit, 4 * unit, 0}), 230);
  // Each half of the upper lip has its own stroke, from nothing at the side to its end near the
  // middle, and dimmer than the lower lip's 230.
  for (const auto& [inner, side, peak] : {std::array{88, 76, 77}, {90, 80, 79}})
    fill(
        canvas,
        stroke({onLip(inner, side, 0.5f), onLip(inner, peak, 0.6f), onLip(89, peak, 0.6f)}, {0, 2 * unit, 1.5f * unit}),
        150);
  // Softness has to grow with the sheet, or a larger scale would look sharper. At a scale of 5
  // these are 9 and 6.
  feather(canvas, static_cast<int>(1.8f * unit));
  feather(canvas, static_cast<int>(1.2f * unit));
}

// All over the part of a lid that moves, above the lashes' roots, and less and less towards the brow.
void drawLids(Sheet& sheet) {
  const Plane canvas = sheet.canvas();
  const float unit = sheet.scale();
  // The outline follows the lashes from corner 0 to corner 6 and returns over the lid, highest
  // above point 3: 13.2 units up for a height of 11. The feathering covers the whole canvas, so
  // earlier layers get softer with each call.
  const auto fillLids = [&](float height, int value) {
    for (const int first : {kLeftEye.first, kRightEye.first}) {
      const auto lid = [&](int i, float up) { return sheet.at(kStandardFace[first + i] + PointF{0, -up}); };
      fill(canvas,
           smoothCurve({lid(0, 0), lid(1, 1.2f), lid(3, 1.6f), lid(5, 1.2f), lid(6, 0), lid(5, 0.7f * height),
                        lid(3, 1.2f * height), lid(1, 0.7f * height)}),
           static_cast<uint8_t>(value));
    }
    feather(canvas, static_cast<int>(0.25f * height * unit));
  };
  // From tall and faint to low and bright: each layer paints over the one before, so in the
  // reverse order the tall one would hide the others.
  fillLids(11, 90);
  fillLids(8, 170);
  fillLids(5.5f, 255);
  // The feathering has spread colour into the eyes, so they are cut out only now. The last, slight
  // feathering softens that cut.
  for (const PointRange eye : {kLeftEye, kRightEye}) {
    Path opening;
    for (int i = eye.first; i < eye.end; ++i) opening.push_back(sheet.at(i));
    fill(canvas, smoothCurve(opening), 0);
  }
  feather(canvas, static_cast<int>(unit));
}

// Where a face catches light: broadly on cheekbones and chin, more narrowly on the nose's ridge.
void drawFace(Sheet& sheet) {
  const Plane canvas = sheet.canvas();
  const float unit = sheet.scale();
  // The face's canvas is symmetrical about x = 200, so one set of offsets serves both cheeks.
  for (const float side : {-1.0f, 1.0f}) {
    const auto at = [&](float x, float y) { return sheet.at(PointF{200 + side * x, y}); };
    fill(canvas, stroke(smoothCurve({at(46, 248), at(68, 240), at(92, 218)}, false), {14 * unit, 28 * unit, 14 * unit}),
         175);
  }
  fill(canvas, ellipse(sheet.at({200, 346}), {11 * unit, 0}, 8 * unit), 110);
  feather(canvas, static_cast<int>(11 * unit));
  feather(canvas, static_cast<int>(7 * unit));
  // Drawn after the broad feathering, which would wash out so narrow a ridge. It gets only the
  // weaker one that follows.
  fill(canvas,
       stroke({sheet.at({200, 188}), sheet.at({200, 226}), sheet.at({200, 258})}, {5 * unit, 6 * unit, 9 * unit}), 170);
  feather(canvas, static_cast<int>(4 * unit));
  feather(canvas, static_cast<int>(3 * unit));
}

// Leaves that a painter has put on the cheekbones.
void drawLeaves(Sheet& sheet) {
  const Plane canvas = sheet.canvas();
  const float unit = sheet.scale();
  for (const float side : {-1.0f, 1.0f})
    for (int i = 0; i < 6; ++i) {
      // `way` runs from 0 at the innermost leaf to 1 at the outermost. Angles are in radians from
      // straight up, positive outwards; even and odd leaves lean to different sides of the row's
      // direction, such as 0.15 for the first and 1.41 for the second.
      const float way = static_cast<float>(i) / 5, angle = 0.7f + 0.3f * way + (i % 2 ? 0.65f : -0.55f);
      const PointF stem = sheet.at(PointF{200 + side * (36 + 44 * way), 243 - 4 * way - 20 * way * way});
      const PointF blade = PointF{side * std::sin(angle), -std::cos(angle)} * ((11 + 4 * way) * unit);
      const PointF across = PointF{blade.y, -blade.x} * 0.2f, tip = stem + blade;
      Path leaf;
      // One edge runs from stem to tip and the other back again, bulging to the opposite side, so
      // that together they close the leaf.
      for (const auto& [from, to, bulge] : {std::tuple(stem, tip, across), std::tuple(tip, stem, across * -1.0f)}) {
        const PointF along = to - from;
        const Path edge = smoothCurve({from, from + along * 0.2f + bulge * 0.75f, from + along * 0.5f + bulge,
                                       from + along * 0.8f + bulge * 0.6f, to},
                                      false);
        leaf.insert(leaf.end(), edge.begin(), edge.end());
      }
      fill(canvas, leaf, 225);
      fill(canvas, stroke({stem - blade * 0.15f, stem + blade * 0.4f, tip}, {0.5f * unit, 0.4f * unit, 0}), 120);
    }
  feather(canvas, 1);
}

// From the roots at the lower edge; the left eye's come first, from its left corner on. As grown ones, they differ in
// length and direction, stand in small tufts, and leave the inner corner bare.
OwnedImage drawLashes() {
  constexpr int kEye = 360, kHeight = 240, kLashes = 46;
  std::vector<uint8_t> pixels(size_t{2} * kEye * kHeight);
  const Plane canvas = {pixels.data(), 2 * kEye, kHeight, 2 * kEye};
  // The fixed seed gives the same lashes on every run. Each lash draws four numbers, so one more
  // draw would change all those after it.
  std::minstd_rand random(7);
  const auto vary = [&] { return 2 * static_cast<float>(random() % 1024) / 1023 - 1; };
  for (const int eye : {0, 1})
    for (int i = 0; i < kLashes; ++i) {
      const float outwards = eye == 0 ? -1.0f : 1.0f;
      const float even = (static_cast<float>(i) + 0.5f + 0.8f * vary()) / kLashes;
      const float outer = 0.96f - 0.78f * even;  // 0 at the inner corner
      // Rises from 0 at 0.12 to 1 at 0.47, and falls again beyond 0.85, so the outermost lashes
      // are a little shorter.
      const float grown = std::clamp(std::min((outer - 0.12f) / 0.35f, (1.15f - outer) / 0.3f), 0.0f, 1.0f);
      // The longest possible lash, at `outer` 0.85, has 240 * 0.734 * 1.1, about 194 rows, and so
      // fits below the upper edge.
      const float size = kHeight * grown * (0.36f + 0.44f * outer) * (0.85f + 0.25f * vary());
      const float lean = outwards * ((outer - 0.3f) * 0.4f + 0.13f * vary()) * size;
      // Mirrors the left eye: at `outer` 0.85 its root is at x = 54, the right eye's at 360 + 306
      // = 666.
      const float across = eye == 0 ? 1 - outer : outer;
      const PointF root = {kEye * (static_cast<float>(eye) + across), kHeight - 1};
      fill(canvas,
           stroke(smoothCurve({root, root + PointF{0.25f * lean, -0.5f * size}, root + PointF{lean, -size}}, false),
                  {4 + vary(), 2.8f, 0.5f}),
           static_cast<uint8_t>(200 + 35 * grown));
    }
  feather(canvas, 1);
  OwnedImage image = testing::newImage(canvas.width, canvas.height, kPixelBGRA);
  for (int y = 0; y < canvas.height; ++y)
    for (int x = 0; x < canvas.width; ++x) {
      const uint8_t color[] = {20, 16, 18, canvas.row(y)[x]};
      std::ranges::copy(color, plane(*image).row(y) + 4 * x);
    }
  return image;
}

// A room with a wide window above the camera. The last row is above the head.
std::vector<float> drawSurroundings(int width, int height, bool isBlurred) {
  // Three floats for each pixel, row by row.
  std::vector<float> values;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const float up = (static_cast<float>(y) + 0.5f) / static_cast<float>(height);
      const float around = std::abs((static_cast<float>(x) + 0.5f) / static_cast<float>(width) - 0.43f);
      const float soft = isBlurred ? 0.25f : 0.04f;
      // Each factor is a ramp `soft` wide, centred on the window's edge. When sharp, it is 1 up to
      // 0.09 from the middle and 0 from 0.13 on.
      const float window = std::clamp((0.11f + soft / 2 - around) / soft, 0.0f, 1.0f) *
                           std::clamp((0.1f + soft / 2 - std::abs(up - 0.54f)) / soft, 0.0f, 1.0f);
      // Floats may exceed 1: the sharp window reaches about 3.5, far brighter than the room, while
      // the blurred one stays near 1.
      const float light = isBlurred ? 0.5f + 0.3f * up + 0.4f * window : 0.2f + 0.5f * up + 3 * window;
      values.insert(values.end(), {light, 0.97f * light, 0.93f * light});
    }
  return values;
}

// One row of kDesigns. Gloss uses the fields up to `glitter`, physical materials those from
// `baseColor` on; what a row leaves out is 0.
struct Design {
  MakeupTemplateType type;
  MakeupSheet sheet;
  float scale;
  void (*draw)(Sheet& sheet);
  uint32_t color;  // of artwork and of what gloss throws back
  float shineLevel, shininess, glitter;
  uint32_t baseColor;  // of physical materials: blue, green, red, alpha
  float metallic, roughness, reflectance, surroundings, light;
};

// The constructor looks up every type but kMakeup3DEyelash here, so a new one needs its row first.
// Physical rows get a white material whatever their `color` says.
constexpr Design kDesigns[] = {
    {kMakeup3DLightLip, kLipSheet, 5, drawLips, 0xFFFFFF, 0.6f, 14, 0},
    {kMakeup3DLightEye, kLidSheet, 3.5f, drawLids, 0xFFEADC, 0.5f, 3, 3},
    {kMakeup3DLightFaceWhole, kFaceSheet, 1.6f, drawFace, 0xFFF2E6, 0.16f, 2, 0},
    {kMakeup3DLightPBRLip, kLipSheet, 5, drawLips, 0, 0, 0, 0, 0x080810FF, 0, 0.5f, 0.9f, 0.2f, 9},
    {kMakeup3DLightPBREye, kLidSheet, 3.5f, drawLids, 0xFFFFFF, 0, 0, 0, 0x5A82C899, 0.2f, 0.6f, 0.5f, 0.4f, 3.6f},
    {kMakeup3DLightPBRFaceWhole, kFaceSheet, 1.6f, drawFace, 0xFFFFFF, 0, 0, 0, 0xC8D8FF48, 0, 0.8f, 0.5f, 0.6f, 13},
    {kMakeup3DWarp, kFaceSheet, 2.2f, drawLeaves, 0x4FA878},
};

}  // namespace

DrawnMakeup3D::DrawnMakeup3D(MakeupTemplateType type) {
  record_ = {.iEnable = 1, .iType = type, .iMergeType = kMakeupAlpha, .iImgNum = 1, .iTempLoopNum = 1, .iIs3D = 1};
  if (type == kMakeup3DEyelash) {
    artwork_ = drawLashes();
    record_.pTemplImg = artwork_.get();
    return;
  }
  const Design& design = *std::ranges::find(kDesigns, type, &Design::type);
  Sheet sheet(design.sheet, design.scale);
  design.draw(sheet);
  if (type == kMakeup3DWarp) {
    record_.iMergeType = kMakeupMultiply;  // skin and its light show through
    artwork_ = sheet.picture(design.color, false);
    record_.pTemplImg = artwork_.get();
    return;
  }
  // Relies on the order of the enum: the gloss types must come before kMakeup3DLightPBRLip and the
  // physical ones from it on. Warp and lashes have already returned.
  const bool isPhysical = type >= kMakeup3DLightPBRLip;
  material_ = sheet.picture(isPhysical ? 0xFFFFFF : design.color, true);
  // Covers the whole face even when the material is only a sheet of lips or lids.
  normals_ = drawNormals();
  const bool isOnLips = type == kMakeup3DLightLip || type == kMakeup3DLightPBRLip;
  lightDirection_ = {-0.2f, isOnLips ? 0.1f : 0.3f, 1};  // towards it
  // Gloss takes the direction in which the light travels, so for lips it gets (0.2, -0.1, -1).
  if (!isPhysical) std::ranges::transform(lightDirection_, lightDirection_.begin(), std::negate());
  lightColor_ = {255, 250, 242};
  // Physical light is stronger than 255: a `light` of 9 makes 255 into 2295.
  if (isPhysical)
    std::ranges::transform(lightColor_, lightColor_.begin(), [&](float value) { return design.light * value; });
  lightShine_ = {1, 1, 1};
  shineLevel_ = design.shineLevel;
  shininess_ = design.shininess;
  record_.iUVsType = 1;
  record_.iIs3DLight = isPhysical ? kMakeupPBRLight : kMakeupPhongLight;
  record_.iLightNum = 1;
  record_.pfLightDir = lightDirection_.data();
  record_.pfLightColor = lightColor_.data();
  record_.pfLightSpecVec3 = lightShine_.data();
  record_.pfLightSpecLevel = &shineLevel_;
  record_.pfLightShininess = &shininess_;
  record_.pNormal = normals_.get();
  record_.pMaterial = material_.get();
  if (design.glitter > 0) {
    glitterParams_ = {0, 6, 10, 0, 0.4f, 0.5f};
    glitter_ = testing::newImage(2, 2, kPixelBGRA);
    constexpr uint32_t kGrains[2][2] = {{0xFFFFF0DC, 0xFFFFDCC8}, {0xFFE6F0FF, 0xFFFFFFFF}};
    // Each row is two pixels of four bytes. On a little-endian machine 0xFFFFF0DC is stored as DC
    // F0 FF FF, which is blue, green, red, alpha.
    for (int y = 0; y < 2; ++y) std::memcpy(plane(*glitter_).row(y), kGrains[y], sizeof kGrains[y]);
    record_.fGlitterIntensity = design.glitter;
    record_.pfGlitterParams = glitterParams_.data();
    record_.pGlitter = glitter_.get();
  }
  if (!isPhysical) return;
  record_.uColor = design.baseColor;
  record_.fMtlLevel = 1;
  record_.fMetallic = design.metallic;
  record_.fRoughness = design.roughness;
  record_.fReflectance = design.reflectance;
  record_.fIblIntensity = design.surroundings;
  surroundingsValues_ = drawSurroundings(128, 64, false);
  irradianceValues_ = drawSurroundings(32, 16, true);
  // These keep the vectors' addresses, so the vectors must not be resized afterwards.
  surroundings_ = {3, 128, 64, surroundingsValues_.data()};
  irradiance_ = {3, 32, 16, irradianceValues_.data()};
  record_.pIblHdri = &surroundings_;
  record_.pIblIrr = &irradiance_;
}

}  // namespace kelo
