// A feature of face shape moves points of a face that stands upright.
#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "engines/face_shape/deformation.h"
#include "engines/face_shape/outline.h"
#include "engines/face_shape/reshape.h"
#include "face_model/face_turn.h"
#include "imagelib/base/level_curve.h"

namespace kelo {

// Those that features may move: all but the outer ring and the frame's corners.
using ShapePoints = std::array<PointF, kInnerRing.end>;
// Contour and forehead with all that they enclose.
inline constexpr PointRange kInsideRings = {0, kForehead.end};
inline constexpr PointRange kMouth = {kOuterLip.first, kInnerLip.end};
inline constexpr int kBrowUndersides[] = {26, 37};  // below their middles

// A face as earlier features left it.
struct UprightFace {
  ShapePoints points;
  const Face& found;  // which knows how sure its parts are
  FaceTurn turn;
  ShapeFrame frame;
  float shareOfFrame;  // that its outline's box covers
  PointF headCentre;   // towards which the head shrinks

  const PointF& operator[](int i) const { return points[i]; }
  PointF middle(int a, int b) const { return (points[a] + points[b]) * 0.5f; }
  PointF between(const int (&sides)[2]) const { return middle(sides[0], sides[1]); }
  PointF middle(PointRange range) const;  // the mean
  // Steadier than its lowest point alone.
  PointF chin() const { return (points[kChin] + middle(kChin - 1, kChin + 1)) * 0.5f; }
  float width() const { return std::max(points[kTemples[1]].x - points[kTemples[0]].x, 0.0f); }
  // How much more a feature does in a video.
  float inVideo(float factor) const { return frame.isVideo ? factor : 1; }
};

struct ShapeFeature {
  float ShapeLevels::*level;
  // The strength is 1 at the full level; features that go both ways take a negative one too. Writes only what moves.
  void (*move)(const UprightFace& face, float strength, ShapePoints& moved);
  const char* timedAs = nullptr;  // in the log
};

// All features, in the order in which they work on a face. The first one makes the head smaller.
std::span<const ShapeFeature> shapeFeatures();

// Each feature stands in a file with its neighbours on the face.
using MovePoints = void(const UprightFace& face, float strength, ShapePoints& moved);
MovePoints shrinkHead, shrinkFace, shrinkFeatures;                              // size.cpp
MovePoints cutJaw;                                                              // jaw.cpp
MovePoints thinFace, shortenFace, lengthenChin, thinCheekbones, raiseForehead;  // contour.cpp
MovePoints enlargeEyes, spreadEyes;                                             // eyes.cpp
MovePoints thinNose, lengthenNose, raiseNoseBridge;                             // nose.cpp
MovePoints enlargeMouth, liftMouth;                                             // mouth.cpp
MovePoints evenOutHalves, evenOutFeatures;                                      // symmetry.cpp

// Points of the contour between the nearer temple and this one, up to 9 at the chin.
constexpr int fromTemple(int contourPoint) { return std::min(contourPoint, opposite(contourPoint)); }

// The point on the other side of the nose.
constexpr int acrossNose(int nosePoint) { return kNose.first + kNose.end - 1 - nosePoint; }
// The point of the nose's base on the side of another of its points.
constexpr int noseBaseBeside(int nosePoint) { return kNoseBase[nosePoint < kNoseBase[1] ? 0 : 1]; }

// Moves points towards a place, by shares of the way in x and y.
void pull(const UprightFace& face, PointRange range, PointF place, PointF share, ShapePoints& moved);
// The same for a part of the face that keeps its size.
void pullWhole(const UprightFace& face, PointRange range, PointF place, PointF share, ShapePoints& moved);
void shift(const UprightFace& face, PointRange range, PointF way, ShapePoints& moved);

}  // namespace kelo
