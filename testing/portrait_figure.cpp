/*
 * Draws one person from back to front: hair behind the head, neck and clothes, then the head with
 * its features, and last the locks that fall over it. Order matters twice: cover() takes the masks
 * from whatever lay beneath, and paint limited to a surface shows only where that surface has
 * already been covered and not hidden again. One generator of random numbers goes through the
 * brows and then the locks, so a step that takes more numbers changes what follows.
 */
#include "testing/portrait_figure.h"

#include <random>

#include "face_model/standard_face.h"

namespace kelo::testing {
namespace {

constexpr Colour kSkinTone = {228, 182, 152};
constexpr Colour kSkinShadow = {172, 116, 92};
constexpr Colour kSkinLight = {252, 226, 204};
constexpr Colour kBlush = {222, 134, 116};
// Black with a cool sheen: brown hair has the hue of skin, and who looks for skin by its colour would find it.
constexpr Colour kHairTone = {44, 42, 48};
constexpr Colour kHairLight = {108, 106, 116};
constexpr Colour kHairDark = {24, 22, 27};
constexpr Colour kDark = {38, 26, 24};
constexpr Colour kWhite = {255, 255, 255};

// `end` is exclusive: {19, 25} gives points 19 to 24.
Path part(PointRange range) { return {kStandardFace.begin() + range.first, kStandardFace.begin() + range.end}; }

Path joined(Path first, const Path& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

Path reversed(const Path& path) { return {path.rbegin(), path.rend()}; }

Path between(const Path& a, const Path& b, float share) {
  Path middle;
  for (size_t i = 0; i < a.size(); ++i) middle.push_back(a[i] + (b[i] - a[i]) * share);
  return middle;
}

PointF pointAlong(const Path& path, float share) {
  // Rounds down to a point of the path: with 41 points a share of 0.5 gives index 20 and 1 the
  // last, 40. The path mustn't be empty.
  return path[static_cast<size_t>(share * static_cast<float>(path.size() - 1))];
}

class Random {
 public:
  float operator()(float low, float high) {
    // 24 bits fit a float exactly, so the fraction stays below 1. The generator has its default
    // seed, so each figure gets the same numbers.
    return low + (high - low) * static_cast<float>(generator_() >> 8) / (1 << 24);
  }

 private:
  std::mt19937 generator_;
};

void drawBody(PortraitCanvas& canvas, Colour clothes) {
  const Path hairBehind = {{200, 20},  {100, 50},  {66, 150},  {60, 250},  {64, 330},  {98, 393},
                           {200, 396}, {302, 393}, {336, 330}, {340, 250}, {334, 150}, {300, 50}};
  const Path neck = {{146, 310}, {148, 370}, {142, 412}, {90, 450},  {40, 520},
                     {360, 520}, {310, 450}, {258, 412}, {252, 370}, {254, 310}};
  canvas.cover(kHair, smoothCurve(hairBehind), {kHairTone});
  canvas.cover(kSkin, smoothCurve(neck), {kSkinTone});
  // The chin's shadow falls on the neck alone; the head, covered later, hides what lies under the
  // face.
  canvas.softEllipse({200, 372}, 78, 52, {.colour = kSkinShadow, .opacity = 0.9f, .inside = kSkin});

  const Path collar = {{112, 440}, {136, 474}, {200, 500}, {264, 474}, {288, 440}};
  // Down to 4000 and wider than the canvas, so that the body reaches the picture's bottom even
  // below a small face: at a scale of 0.5 it goes on for about 1865 pixels beneath the face's
  // centre.
  const Path shoulders = {{334, 448},   {420, 482},   {478, 560},  {510, 720}, {530, 1400}, {530, 4000},
                          {-130, 4000}, {-130, 1400}, {-110, 720}, {-78, 560}, {-20, 482},  {66, 448}};
  canvas.cover(kClothes, smoothCurve(joined(collar, shoulders)), {clothes});
  canvas.paint(stroke(smoothCurve(collar, false), {7}), {.colour = kDark, .opacity = 0.35f, .inside = kClothes});
}

void drawHead(PortraitCanvas& canvas) {
  const Path forehead = {{312, 165}, {302, 125}, {272, 88}, {235, 72}, {200, 68},
                         {165, 72},  {128, 88},  {98, 125}, {88, 165}};
  // The forehead runs from right to left to go on where the contour ends; turned round, the
  // outline would cross itself.
  canvas.cover(kSkin, smoothCurve(joined(part(kContour), forehead)), {kSkinTone});

  const auto shade = [&](PointF centre, float halfWidth, float halfHeight, float opacity) {
    canvas.softEllipse(centre, halfWidth, halfHeight, {.colour = kSkinShadow, .opacity = opacity, .inside = kSkin});
  };
  const auto light = [&](PointF centre, float halfWidth, float halfHeight, float opacity) {
    canvas.softEllipse(centre, halfWidth, halfHeight, {.colour = kSkinLight, .opacity = opacity, .inside = kSkin});
  };
  // The light comes from the left: the right cheek's shade is wider and darker, and its highlight
  // below is fainter.
  shade({330, 260}, 80, 190, 0.75f);
  shade({74, 260}, 46, 170, 0.5f);
  shade({200, 394}, 130, 44, 0.55f);
  shade({200, 70}, 150, 50, 0.5f);
  light({184, 130}, 80, 44, 0.6f);
  light({132, 248}, 42, 30, 0.55f);
  light({262, 248}, 34, 28, 0.4f);
  light({198, 348}, 26, 16, 0.45f);
  for (const float x : {126.0f, 274.0f})
    canvas.softEllipse({x, 274}, 40, 30, {.colour = kBlush, .opacity = 0.4f, .inside = kSkin});
}

// Both edges lead from the nose outwards.
void drawBrow(PortraitCanvas& canvas, const Path& upper, const Path& lower, Random& random) {
  canvas.paint(smoothCurve(joined(upper, reversed(lower))),
               {.colour = {74, 58, 54}, .opacity = 0.6f, .softness = 1.5f});
  const Path top = smoothCurve(upper, false), bottom = smoothCurve(lower, false);
  for (int i = 0; i < 90; ++i) {
    // Each hair grows from the lower edge to a tip 0.15 further out on the upper one; 0.85 keeps
    // that tip's share within 1, the end of the path.
    const float place = random(0, 0.85f);
    const PointF root = pointAlong(bottom, place), tip = pointAlong(top, place + 0.15f);
    canvas.paint(stroke({root, root + (tip - root) * random(0.6f, 1)}, {1.3f, 0.3f}),
                 {.colour = kDark, .opacity = 0.45f});
  }
}

void drawEye(PortraitCanvas& canvas, PointRange eye, int pupil) {
  const Path outline = part(eye);
  // Points 0 to 6 are the upper lid from corner to corner, and the rest leads back to 0, so the
  // lids share both corners.
  const Path upperLid = smoothCurve({outline.begin(), outline.begin() + 7}, false);
  const Path lowerLid = smoothCurve(joined({outline.begin() + 6, outline.end()}, {outline[0]}), false);
  const PointF centre = kStandardFace[pupil];
  const float radius = length(kStandardFace[pupil + 1] - centre);

  canvas.softEllipse(centre + PointF{0, -8}, 34, 20, {.colour = kSkinShadow, .opacity = 0.6f, .inside = kSkin});
  canvas.softEllipse(centre + PointF{0, 17}, 26, 9, {.colour = kSkinShadow, .opacity = 0.3f, .inside = kSkin});
  Path crease = upperLid;
  for (PointF& point : crease) point = point + PointF{0, -5};
  canvas.paint(stroke(crease, {0.5f, 1.6f, 0.8f}), {.colour = kSkinShadow, .opacity = 0.8f, .softness = 0.6f});

  // Before the iris: its discs are painted inside kEyes, so the lids cut them off where they are
  // larger than the opening.
  canvas.cover(kEyes, smoothCurve(outline), {{240, 237, 234}});
  const auto disc = [&](PointF at, float size, Colour colour) {
    canvas.paint(ellipse(at, {size, 0}, size), {.colour = colour, .inside = kEyes});
  };
  disc(centre, radius, {44, 30, 26});
  disc(centre, radius * 0.86f, {98, 64, 42});
  const Path rim = ellipse(centre, {radius * 0.8f, 0}, radius * 0.8f);
  // Every fourth point of the rim gets a spoke from 0.4 to 0.8 of the radius, starting at the edge
  // of the pupil drawn below. Index 0 is light, 4 dark, 8 light.
  for (size_t i = 0; i < rim.size(); i += 4)
    canvas.paint(stroke({centre + (rim[i] - centre) * 0.5f, rim[i]}, {0.7f, 0.3f}),
                 {.colour = i % 8 ? Colour{66, 42, 30} : Colour{140, 98, 62}, .inside = kEyes});
  canvas.softEllipse(centre + PointF{0, 3}, 5, 4, {.colour = {140, 98, 62}, .opacity = 0.6f, .inside = kEyes});
  disc(centre, radius * 0.4f, {14, 12, 14});
  canvas.paint(stroke(upperLid, {3, 6, 3}), {.colour = kDark, .opacity = 0.5f, .softness = 1.5f, .inside = kEyes});
  canvas.softEllipse(centre + PointF{-1.6f, -1.8f}, 2.4f, 2.4f, {.colour = {190, 194, 198}, .inside = kEyes});

  canvas.paint(stroke(lowerLid, {1.2f, 0.8f, 1.2f}), {.colour = kSkinShadow, .opacity = 0.8f});
  canvas.paint(stroke(upperLid, {1.2f, 2.6f, 1.6f}), {.colour = kDark, .opacity = 0.9f});
}

void drawNose(PortraitCanvas& canvas) {
  const auto line = [&](const Path& points, std::initializer_list<float> widths, float softness, float opacity,
                        Colour colour = kSkinShadow) {
    // Nothing of the nose covers a surface, so it all stays in the skin's mask.
    canvas.paint(stroke(smoothCurve(points, false), widths),
                 {.colour = colour, .opacity = opacity, .softness = softness, .inside = kSkin});
  };
  line({{206, 196}, {212, 222}, {216, 244}, {222, 258}}, {6, 8, 7}, 6, 0.5f);
  line({{193, 196}, {189, 222}, {184, 244}}, {4, 4, 4}, 5, 0.3f);
  line({{199, 184}, {199, 220}, {199, 256}}, {5, 6, 8}, 4, 0.55f, kSkinLight);
  canvas.softEllipse({197, 259}, 10, 8, {.colour = kWhite, .opacity = 0.5f, .inside = kSkin});
  canvas.softEllipse({200, 282}, 32, 9, {.colour = kSkinShadow, .opacity = 0.6f, .inside = kSkin});
  line({{180, 250}, {176, 261}, {181, 270}, {187, 271}}, {1, 2.4f, 2}, 1, 0.8f);
  line({{219, 250}, {224, 261}, {219, 270}, {213, 271}}, {1, 2.4f, 2}, 1, 0.85f);
  line({{187, 272}, {195, 275}, {205, 275}, {213, 272}}, {1, 2, 1}, 1, 0.7f);
  for (const float x : {190.0f, 210.0f})
    canvas.paint(ellipse({x, 270.5f}, {4.5f, 0}, 2.2f), {.colour = {92, 46, 38}, .opacity = 0.85f, .softness = 0.8f});
  line({{170, 268}, {156, 284}, {150, 302}}, {2, 4, 2}, 4, 0.4f);
  line({{230, 268}, {244, 284}, {250, 302}}, {2, 4, 2}, 4, 0.45f);
}

void drawLips(PortraitCanvas& canvas) {
  const Path outer = part(kOuterLip);
  const Path mouth = part({kInnerLip.first, kInnerLip.first + 5});  // closed: the inner lips' upper edge
  canvas.softEllipse({200, 331}, 34, 9, {.colour = kSkinShadow, .opacity = 0.55f, .inside = kSkin});
  canvas.cover(kLips, smoothCurve(outer), {.colour = {196, 92, 88}, .softness = 0.5f});
  const Path upper = joined({outer.begin(), outer.begin() + 7}, reversed(mouth));
  canvas.paint(upper, {.colour = {164, 66, 68}, .opacity = 0.7f, .softness = 1, .inside = kLips});
  canvas.softEllipse({196, 316}, 18, 4, {.colour = {244, 178, 170}, .opacity = 0.7f, .inside = kLips});
  const Path line = joined(joined({outer[0]}, mouth), {outer[6]});
  canvas.paint(stroke(smoothCurve(line, false), {1, 2.2f, 1.6f, 2.2f, 1}), {.colour = {92, 32, 34}, .softness = 0.5f});
}

void drawLock(PortraitCanvas& canvas, const Path& inner, const Path& outer, Random& random) {
  // Inner and outer edge must run the same way with equally many points, here 8, as between()
  // pairs them by index; the ring takes one of them backwards.
  canvas.cover(kHair, joined(smoothCurve(inner, false), reversed(smoothCurve(outer, false))), {kHairTone});
  for (int i = 0; i < 110; ++i) {
    const Path strand = smoothCurve(between(inner, outer, random(0, 1)), false);
    // Braces evaluate the random widths from left to right, so every compiler takes the numbers in
    // the same order. The last width, 0, tapers the strand off.
    const Path hairs = stroke(strand, {0.5f, random(1, 3), random(0.5f, 2), 0});
    const Colour colour = i % 2 ? kHairLight : kHairDark;
    canvas.paint(hairs, {.colour = colour, .opacity = random(0.2f, 0.6f), .inside = kHair});
  }
}

}  // namespace

Path drawFigure(PortraitCanvas& canvas, Colour clothes) {
  Random random;
  drawBody(canvas, clothes);
  drawHead(canvas);
  // The two edges of a brow meet at its outer tip, point 19 here and 34 for the other, with which
  // both of its paths end.
  drawBrow(canvas, reversed(part({19, 25})), joined(part({25, 29}), part({19, 20})), random);
  drawBrow(canvas, part({29, 35}), reversed(part({34, 39})), random);
  drawEye(canvas, kLeftEye, kLeftPupil);
  drawEye(canvas, kRightEye, kRightPupil);
  drawNose(canvas);
  drawLips(canvas);
  const Path spots = {{128, 262}, {276, 290}, {166, 344}, {236, 132}, {250, 236}};
  for (const PointF spot : spots)
    canvas.paint(ellipse(spot, {2.6f, 0}, 2.2f), {.colour = {150, 84, 68}, .opacity = 0.8f, .softness = 1});
  // After the features and before the locks; eyes and lips are out of the skin's mask by now and
  // stay plain.
  canvas.mottle({{0, 60}, {400, 60}, {400, 520}, {0, 520}}, 3, 1,
                {.colour = kSkinShadow, .opacity = 0.16f, .inside = kSkin});

  // Last over the head, so that the locks take what they hide of the face out of its masks.
  drawLock(canvas, {{238, 92}, {190, 98}, {140, 112}, {104, 146}, {88, 196}, {85, 260}, {92, 330}, {122, 394}},
           {{238, 22}, {180, 16}, {120, 32}, {80, 78}, {62, 150}, {52, 240}, {54, 330}, {92, 394}}, random);
  drawLock(canvas, {{236, 92}, {266, 98}, {292, 118}, {308, 150}, {313, 196}, {315, 260}, {308, 330}, {278, 394}},
           {{236, 22}, {272, 24}, {308, 50}, {330, 96}, {341, 160}, {348, 240}, {346, 330}, {308, 394}}, random);
  // The parting, on the seam where the locks overlap from x 236 to 238.
  canvas.paint(stroke({{237, 94}, {237, 60}, {237, 28}}, {2.4f, 1.6f, 0}),
               {.colour = kSkinShadow, .opacity = 0.7f, .softness = 0.5f});
  // Still in canvas coordinates: the caller has to place them before it moves the canvas to the
  // next person.
  return spots;
}

}  // namespace kelo::testing
