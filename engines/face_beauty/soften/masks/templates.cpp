/*
 * Draws the masks that say how much a place on or around a face counts for an effect, from 0 to
 * 255. Shapes are given in the coordinates of the standard face, and a function builds its static
 * FaceTemplate on the first call and returns the same one from then on. The usual pattern is to
 * fill a shape, cut out or weaken parts of it, and feather last, so that the cuts get soft edges
 * too. Wide margins around the features push an effect away from them, narrow ones let it come
 * near.
 */
#include "engines/face_beauty/soften/masks/templates.h"

#include "face_model/facial_features.h"

namespace kelo {
namespace {

constexpr BoxMargins kAround = {0.2f, 0.2f, 0.5f, 0.5f};

void drawAllButFeatures(Plane canvas, const FeatureRims& rims, int softness) {
  fillPlane(canvas, 255);
  fillFeatures(canvas, rims);
  feather(canvas, softness);
}

// The face's contour, so much larger or smaller.
Path scaledFace(float share) {
  // Points move along the line to this middle: at 0.92, one at x = 299 goes to 199 + 100 * 0.92 =
  // 291.
  constexpr PointF kMiddle = {199, 236};
  Path face = faceOval();
  for (PointF& point : face) point = kMiddle + (point - kMiddle) * share;
  return face;
}

// Without its edge, where light would spill over hair and background.
Path faceInside() { return scaledFace(0.92f); }

void drawNose(Plane canvas, uint8_t value) {
  constexpr PointF kMiddle = {200, 240};
  fill(canvas, ellipse(kMiddle, {0, 42}, 26), value);
}

void drawNeck(Plane canvas) {
  const Path neck = smoothCurve({{126, 310}, {273, 310}, {278, 400}, {300, 480}, {100, 480}, {121, 400}});
  // The outline needs a canvas of its own, because the gradient covers the whole of the other;
  // intersect then keeps the gradient inside the neck. The vector starts at 0, so what the path
  // doesn't fill stays out.
  std::vector<uint8_t> memory(static_cast<size_t>(canvas.width) * canvas.height);
  const Plane shape = {memory.data(), canvas.width, canvas.height, canvas.width};
  fill(shape, neck);
  fillGradient(canvas, {200, 474}, {200, 400});  // ends softly at the collar
  intersect(canvas, shape);
}

void drawBesideFace(Plane canvas) {
  constexpr PointRange kJaw = {kJawCorners[0], kJawCorners[1] + 1};
  fillPlane(canvas, 255);
  fill(canvas, faceOval(), 0);
  // A band along the jaw is cleared too, since the shadow under the chin reaches beyond the
  // contour.
  fill(canvas, stroke({kStandardFace.begin() + kJaw.first, kStandardFace.begin() + kJaw.end}, {30}), 0);
  feather(canvas, 6);
}

}  // namespace

const FaceTemplate& skinTemplate() {
  // It is 255 beyond the template's box as well, so that skin far from the face, such as a hand,
  // keeps its weight.
  static const FaceTemplate face({.anchors = inFaceBox(kAround), .outside = 255}, [](Plane canvas) {
    drawAllButFeatures(canvas, {.brows = 10, .eyes = 13, .lips = 10, .nostrils = 9}, 4);
  });
  return face;
}

const FaceTemplate& coarseSkinTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox(kAround), .outside = 255}, [](Plane canvas) {
    drawAllButFeatures(canvas, {.brows = 12, .eyes = 15, .lips = 12, .nostrils = 10}, 6);
  });
  return face;
}

const FaceTemplate& insideTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox(kAround)}, [](Plane canvas) {
    fill(canvas, faceInside());
    feather(canvas, 4);
  });
  return face;
}

const FaceTemplate& wholeSkinTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox(kAround)}, [](Plane canvas) {
    fill(canvas, faceOval());
    fillFeatures(canvas, {.brows = 3, .eyes = 4, .lips = 3, .nostrils = 2});
    feather(canvas, 4);
  });
  return face;
}

const FaceTemplate& spotTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox(kAround)}, [](Plane canvas) {
    fill(canvas, faceInside());
    // Comes after the face, whose 255 it replaces with 128, and before the features, so that the
    // nostrils are cut out of the nose.
    drawNose(canvas, 128);
    fillFeatures(canvas, {.brows = 11, .eyes = 14, .lips = 12, .nostrils = 10});
    feather(canvas, 6);
  });
  return face;
}

const FaceTemplate& blotchTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox(kAround)}, [](Plane canvas) {
    fill(canvas, faceInside());
    drawNose(canvas, 128);
    fillFeatures(canvas, {.brows = 8, .eyes = 12, .lips = 14, .nostrils = 9});
    feather(canvas, 8);
  });
  return face;
}

const FaceTemplate& skinColorTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox(kAround), .outside = 255}, [](Plane canvas) {
    // The margins are narrow because a new colour has to reach up to the features, or a rim of the
    // old one would show around them.
    drawAllButFeatures(canvas, {.brows = 2, .eyes = 2, .lips = 3, .nostrils = 0}, 3);
  });
  return face;
}

const FaceTemplate& neckTemplate() {
  static const FaceTemplate neck({.anchors = inFaceBox(kAround)}, [](Plane canvas) {
    constexpr PointF kEars[] = {{84, 240}, {315, 240}};
    // Has to come first, as its gradient is drawn over the whole canvas and would wipe out the
    // ears.
    drawNeck(canvas);
    for (const PointF ear : kEars) fill(canvas, ellipse(ear, {0, 44}, 14));
    feather(canvas, 6);
  });
  return neck;
}

const FaceTemplate& headTemplate() {
  static const FaceTemplate head({.anchors = inFaceBox(kAround)}, [](Plane canvas) {
    fill(canvas, scaledFace(1.06f));
    fill(canvas, smoothCurve({{100, 300}, {300, 300}, {340, 400}, {340, 474}, {60, 474}, {60, 400}}));
    feather(canvas, 6);
  });
  return head;
}

const FaceTemplate& hairTemplate() {
  static const FaceTemplate hair({.anchors = inFaceBox({0.3f, 0.3f, 0.5f, 0.5f})}, [](Plane canvas) {
    constexpr int kEars = 200;  // beside which there may be none
    // Leaves a ring: where the contour is 100 from the middle, hair is looked for between 115 and
    // 140. Rows from 200 down are cleared afterwards.
    fill(canvas, scaledFace(1.4f));
    fill(canvas, scaledFace(1.15f), 0);
    fillPlane(canvas.rows(kEars, canvas.height), 0);
  });
  return hair;
}

const FaceTemplate& besideFaceTemplate() {
  static const FaceTemplate beside({.anchors = inFaceBox(kAround), .outside = 255}, drawBesideFace);
  return beside;
}

const FaceTemplate& besideSkinTemplate() {
  static const FaceTemplate beside({.anchors = inFaceBox(kAround), .outside = 255}, [](Plane canvas) {
    std::vector<uint8_t> memory(static_cast<size_t>(canvas.width) * canvas.height);
    const Plane neck = {memory.data(), canvas.width, canvas.height, canvas.width};
    drawNeck(neck);
    // Turned round, 0 on the neck and 255 off it, so that intersect takes the neck out as well.
    for (uint8_t& weight : memory) weight = 255 - weight;
    drawBesideFace(canvas);
    intersect(canvas, neck);
  });
  return beside;
}

const FaceTemplate& wholeFaceTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox({0.1f, 0.1f, 0.5f, 0.5f})}, [](Plane canvas) {
    fill(canvas, faceOval());
    feather(canvas, 10);
  });
  return face;
}

const FaceTemplate& detailWeightTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox({0.2f, 0.2f, 0.6f, 0.6f})}, [](Plane canvas) {
    fill(canvas, faceInside());
    fillFeatures(canvas, {.brows = 10, .eyes = 13, .lips = 10, .nostrils = 9});
    feather(canvas, 5);
  });
  return face;
}

const FaceTemplate& skinQualityTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox({0.2f, 0.2f, 0.35f, 0.35f})}, [](Plane canvas) {
    constexpr PointF kForehead = {199, 142}, kCheeks[] = {{128, 250}, {271, 250}};
    fill(canvas, ellipse(kForehead, {60, 0}, 26));
    for (const PointF cheek : kCheeks) fill(canvas, ellipse(cheek, {0, 38}, 27));
    feather(canvas, 8);
  });
  return face;
}

const FaceTemplate& blackHeadTemplate() {
  static const FaceTemplate face({.anchors = inFaceBox({0.2f, 0.2f, 0.35f, 0.35f})}, [](Plane canvas) {
    constexpr PointF kMiddle = {200, 236};
    // Wider than high, 82 to both sides and 44 up and down, so that it takes in the cheeks next to
    // the nose.
    fill(canvas, ellipse(kMiddle, {82, 0}, 44));
    fillFeatures(canvas, {.brows = 2, .eyes = 8, .lips = 4, .nostrils = 3});
    feather(canvas, 6);
  });
  return face;
}

}  // namespace kelo
