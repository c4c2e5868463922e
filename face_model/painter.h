// The drawing operations from which built-in masks and templates are made at first use. A shape is the outline of a
// closed area; what is drawn lies over what was there. Every processor draws the same bytes: only sums, products,
// quotients and square roots reach them.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"

namespace kelo {

using Path = std::vector<PointF>;

// A curve through all points; a closed one also leads back to the first.
Path smoothCurve(const Path& points, bool closed = true);
// `halfAxis` leads from the centre to the end of one axis; the other axis is `halfAcross` long.
Path ellipse(PointF centre, PointF halfAxis, float halfAcross);
// The outline of a brush stroke along a line. The widths are spread evenly over the line's points.
Path stroke(const Path& line, std::initializer_list<float> widths);

// The value over what is there, as far as the coverage says (0 to 255).
void lay(Plane target, ConstPlane coverage, uint8_t value);
// Fills a shape up to its exact edge: pixels on the edge are covered in part.
void fill(Plane target, const Path& shape, uint8_t value = 255);
// An ellipse that fades from its centre to nothing at its edge.
void fillSoftEllipse(Plane target, PointF centre, PointF halfAxis, float halfAcross, uint8_t value = 255);
// 0 up to the first point, the value from the second on, a smooth ramp between them.
void fillGradient(Plane target, PointF from, PointF to, uint8_t value = 255);
// Smooth random spots about `cell` pixels wide, from 0 to the value.
void fillNoise(Plane target, float cell, uint32_t seed, uint8_t value = 255);

// Spreads every edge over `radius` pixels to both sides.
void feather(Plane mask, int radius);
// Keeps of the mask what the other one covers too.
void intersect(Plane mask, ConstPlane other);

}  // namespace kelo
