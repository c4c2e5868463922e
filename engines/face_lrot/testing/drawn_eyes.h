// Glasses and smiles for the people of drawn portraits, by another brush than that of the network's training.
#pragma once

#include <vector>

#include "engines/face_lrot/eye_view.h"
#include "face_model/painter.h"
#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"
#include "testing/portrait_canvas.h"

namespace kelo::testing {

// Gathers the shapes in one coverage plane before blending, so a pixel where shapes overlap is
// blended once. The picture has three bytes a pixel and the coverage one, hence the division by 3.
inline void paint(Portrait& portrait, const std::vector<Path>& shapes, Colour colour, int percent) {
  const Plane pixels = plane(*portrait.rgb);
  const OwnedBlock coverage = filledBlock(pixels.width / 3, pixels.height, 0);
  for (const Path& shape : shapes) fill(plane(*coverage), shape);
  const int wanted[] = {colour.red, colour.green, colour.blue};
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 0; x < pixels.width; ++x) {
      uint8_t& value = pixels.row(y)[x];
      // 25500 is full coverage, 255, times 100 percent. A value of 100 that should become 200, at
      // coverage 255 and 60 percent, moves by 100 * 255 * 60 / 25500 = 60 to 160. The differences
      // are signed, so darkening works alike.
      value = static_cast<uint8_t>(value + (wanted[x % 3] - value) * plane(*coverage).row(y)[x / 3] * percent / 25500);
    }
}

// Leads from the patch of an eye to the portrait.
inline EyePlace eyeOf(Portrait& portrait, int face, int eye) {
  // Just long enough that the wanted face is the last one.
  std::vector<Face> faces(static_cast<size_t>(face) + 1);
  readOutlines(portrait.outlines(), faces);
  const int corner = (eye == 0 ? kLeftEye : kRightEye).first;
  const Pixel left = faces.back().points[corner], right = faces.back().points[corner + 6];
  EyePlace place;
  // The second eye hands over its corners swapped and sets the flag, so both eyes start from their
  // outer corner and one set of patch coordinates serves both.
  place.set(eye == 0 ? left : right, eye == 0 ? right : left, eye == 1);
  return place;
}

inline Path placed(const EyePlace& place, Path path) {
  for (PointF& point : path) point = place(point);
  return path;
}

// On the patch.
constexpr PointF kLensMiddle = {31, 34};
constexpr float kLensWidth = 16, kLensHeight = 13;
inline const Path kFold = {{24, 34.5f}, {28, 37}, {32, 38}, {36, 37.2f}, {40, 34.8f}};

// For everybody.
inline void wearGlasses(Portrait& portrait, bool areDark = false) {
  std::vector<Path> frames, lenses;
  for (int face = 0; face < portrait.outlines().iFacesNum; ++face)
    for (const int eye : {0, 1}) {
      const EyePlace place = eyeOf(portrait, face, eye);
      const Path rim = placed(place, ellipse(kLensMiddle, {kLensWidth, 0}, kLensHeight));
      // Subtracting the mapped origin leaves the patch's scale without its position, so the frame
      // grows with the face.
      const float thickness = length(place({1.6f, 0}) - place({0, 0}));
      lenses.push_back(rim);
      for (size_t i = 0; i < rim.size(); ++i)
        frames.push_back(stroke({rim[i], rim[(i + 1) % rim.size()]}, {thickness}));
      // Both side pieces start on the rim: its middle is at 31 and its half width 16, which gives
      // 47 here and 15 below.
      frames.push_back(stroke(placed(place, {{47, 32}, {52, 30}}), {thickness}));
      frames.push_back(stroke(placed(place, {{15, 31}, {2, 30}}), {thickness}));
    }
  // The lenses come first, so that the frames lie over their tint.
  if (areDark) paint(portrait, lenses, {24, 28, 26}, 92);
  paint(portrait, frames, {40, 26, 22}, 100);
}

// A roll of skin under each eye of the first face, with light on it and a crease below.
inline void smile(Portrait& portrait) {
  std::vector<Path> rolls, creases;
  for (const int eye : {0, 1}) {
    const EyePlace place = eyeOf(portrait, 0, eye);
    const float unit = length(place({1, 0}) - place({0, 0}));
    Path middle = kFold;
    for (PointF& point : middle) point.y -= 1.4f;
    // One width for each of the five points of the fold. The zeros let the roll run out to nothing
    // at both ends.
    rolls.push_back(stroke(placed(place, middle), {0, unit, 1.5f * unit, unit, 0}));
    creases.push_back(stroke(placed(place, smoothCurve(kFold, false)), {0.3f * unit, unit, 0.3f * unit}));
  }
  // The crease is painted after the roll, so it stays visible where the two touch.
  paint(portrait, rolls, {250, 222, 204}, 60);
  paint(portrait, creases, {120, 70, 55}, 60);
}

}  // namespace kelo::testing
