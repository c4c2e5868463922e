/*
 * Paints a wall and then each person onto one PortraitCanvas, and turns its colours into an RGB
 * photo and its masks into the portrait's own. While the canvas still stands at a person's place,
 * the standard face's points are carried over into the arrays that a detector's records show.
 * addFace adds to all of these arrays at once, so their counts stay in step, and outlines() and
 * faces() merely point into them.
 */
#include "testing/portrait.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>

#include "face_model/standard_face.h"
#include "testing/portrait_figure.h"

namespace kelo::testing {
namespace {

// Of the standard face, on its canvas.
constexpr float kFaceWidth = 310 - 89;
constexpr PointF kFaceCentre = {200, 270};
constexpr PointF kHairline = {200, 95};

constexpr int kConfidences = 10;
constexpr int kPoses = 3;
constexpr float kCertain = 1;

// Fits the standard canvas of 400 x 520 into the picture: at 800 x 1040 the scale is 2 and the
// face 442 pixels wide.
FacePlace passport(int width, int height) {
  const float scale = std::min(static_cast<float>(width) / 400, static_cast<float>(height) / 520);
  return {{static_cast<float>(width) / 2, static_cast<float>(height) * 0.52f}, kFaceWidth * scale};
}

// One unit to the right on the face's canvas, in pixels.
PointF canvasUnit(const FacePlace& face) {
  const double angle = face.roll * std::numbers::pi / 180;
  // Rounded to more than the last bits, in which sines differ from processor to processor.
  const auto rounded = [](double value) { return static_cast<float>(std::nearbyint(value * 0x1p20) * 0x1p-20); };
  // The sine is negative because y points down: a roll of 90 degrees gives (0, -1), so the face's
  // right is the picture's top.
  return PointF{rounded(std::cos(angle)), rounded(-std::sin(angle))} * (face.width / kFaceWidth);
}

// Panels, whose straight lines show when a warp bends the background.
void drawWall(PortraitCanvas& canvas, float width, float height) {
  const Path wall = {{0, 0}, {width, height}};
  const float panel = std::min(width, height) / 5;
  for (float x = panel / 2; x < width; x += panel) {
    const float right = x + panel / 30;
    canvas.paint(stroke({{x, 0}, {x, height}}, {panel / 30}), {.colour = {96, 112, 118}, .opacity = 0.8f});
    canvas.paint(stroke({{right, 0}, {right, height}}, {panel / 40}), {.colour = {190, 204, 206}, .opacity = 0.6f});
  }
  canvas.fade(wall, {.colour = {70, 90, 102}, .opacity = 0.6f});
  canvas.mottle(wall, panel * 0.8f, 2, {.colour = {88, 108, 116}, .opacity = 0.5f});
  canvas.mottle(wall, panel / 12, 3, {.colour = {180, 194, 190}, .opacity = 0.25f});
}

// The canvas's colours with the grain of a camera's sensor.
OwnedImage photograph(const PortraitCanvas& canvas) {
  const Plane red = plane(*canvas.colours[0]), green = plane(*canvas.colours[1]), blue = plane(*canvas.colours[2]);
  OwnedImage photo;
  if (!photo.create(nullptr, red.width, red.height, kPixelRGB).ok()) throw std::bad_alloc();
  const OwnedBlock noise = filledBlock(red.width, red.height, 0);
  fillNoise(plane(*noise), 1.3f, 4);
  for (int y = 0; y < red.height; ++y) {
    uint8_t* out = plane(*photo).row(y);
    for (int x = 0; x < red.width; ++x) {
      // Noise of 0 to 255 becomes a grain of -5 to 5; all three colours get the same, so it
      // changes the brightness and leaves the hue nearly alone.
      const int grain = (plane(*noise).row(y)[x] - 128) / 24;
      out[3 * x] = saturateU8(red.row(y)[x] + grain);
      out[3 * x + 1] = saturateU8(green.row(y)[x] + grain);
      out[3 * x + 2] = saturateU8(blue.row(y)[x] + grain);
    }
  }
  return photo;
}

// Floor, as a plain cast would move -0.5 to pixel 0, inside the picture.
int32_t pixel(float coordinate) { return saturate<int32_t>(std::floor(coordinate)); }

}  // namespace

Portrait::Portrait(int width, int height) : Portrait(width, height, {passport(width, height)}) {}

Portrait::Portrait(int width, int height, const std::vector<FacePlace>& faces) {
  PortraitCanvas canvas(width, height, {168, 184, 186});
  // Before the first move, while a unit of the canvas is still a pixel.
  drawWall(canvas, static_cast<float>(width), static_cast<float>(height));
  constexpr Colour kClothes[] = {{50, 84, 112}, {78, 104, 82}, {92, 90, 108}};
  for (const FacePlace& face : faces) {
    canvas.move(kFaceCentre, face.centre, canvasUnit(face));
    // rolls_ has one entry for each person drawn so far, so a fourth wears the colours of the
    // first.
    for (const PointF spot : drawFigure(canvas, kClothes[rolls_.size() % std::size(kClothes)]))
      spots.push_back(canvas.placed(spot));
    addDrawnFace(face, canvas);
  }
  rgb = photograph(canvas);
  // Only now, since each later person's cover() still cuts into the masks of those behind.
  person = std::move(canvas.masks[kPerson]);
  skin = std::move(canvas.masks[kSkin]);
  hair = std::move(canvas.masks[kHair]);
  lips = std::move(canvas.masks[kLips]);
  eyes = std::move(canvas.masks[kEyes]);
}

Portrait::Portrait(OwnedImage photo) : rgb(std::move(photo)) {
  for (OwnedBlock* mask : {&person, &skin, &hair, &lips, &eyes}) *mask = filledBlock(rgb->i32Width, rgb->i32Height, 0);
}

void Portrait::addDrawnFace(const FacePlace& place, const PortraitCanvas& canvas) {
  std::array<PointF, kFacePoints> points;
  PointF low = canvas.placed(kHairline), high = low;
  for (int i = 0; i < kFacePoints; ++i) {
    points[i] = canvas.placed(kStandardFace[i]);
    low = {std::min(low.x, points[i].x), std::min(low.y, points[i].y)};
    high = {std::max(high.x, points[i].x), std::max(high.y, points[i].y)};
  }
  const Plane picture = plane(*canvas.masks[kPerson]);
  // Right and bottom are exclusive, hence the 1: from -3.2 to 99.5 the box spans 0 to 100.
  addFace(points,
          {std::clamp(pixel(low.x), 0, picture.width), std::clamp(pixel(low.y), 0, picture.height),
           std::clamp(pixel(high.x) + 1, 0, picture.width), std::clamp(pixel(high.y) + 1, 0, picture.height)},
          place.roll);
}

void Portrait::addFace(std::span<const PointF> points, const VRECT& rect, float roll,
                       std::span<const float> confidences) {
  // The records assume kFacePoints points for each face; another number would shift those of every
  // later face.
  for (const PointF point : points) points_.insert(points_.end(), {pixel(point.x), pixel(point.y)});
  rects_.push_back(rect);
  rolls_.push_back(pixel(roll + 0.5f));
  scores_.push_back(std::bit_cast<int32_t>(kCertain));
  for (size_t i = 0; i < kConfidences; ++i) confidences_.push_back(i < confidences.size() ? confidences[i] : kCertain);
  poses_.insert(poses_.end(), {roll, 0, 0});
}

// The records point into vectors that addFace may reallocate, so fetch them after the last face is
// added.
VOUTLINES Portrait::outlines() {
  return {points_.data(), kFacePoints, static_cast<int32_t>(rolls_.size()), confidences_.data(), kConfidences,
          poses_.data(),  kPoses};
}

VFACES Portrait::faces() { return {rects_.data(), static_cast<int32_t>(rects_.size()), rolls_.data(), scores_.data()}; }

GuardedImage Portrait::nv21(int gap) const {
  GuardedImage image(kPixelNV21, rgb->i32Width, rgb->i32Height, gap);
  const ConstPlane pixels = plane(*rgb);
  const Plane luma = plane(*image), chroma = plane(*image, 1);
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x) {
      const uint8_t* p = pixels.row(y) + 3 * x;
      // The weights sum to 1000 and 500 rounds, so white gives exactly 255.
      luma.row(y)[x] = static_cast<uint8_t>((299 * p[0] + 587 * p[1] + 114 * p[2] + 500) / 1000);
    }
  for (int y = 0; y < chroma.height; ++y)
    for (int x = 0; x < chroma.width; x += 2) {
      // x is both the byte in the chroma row and the left one of two picture columns, as each pair
      // of bytes serves two columns.
      const uint8_t* top = pixels.row(2 * y) + 3 * x;
      const uint8_t* bottom = pixels.row(2 * y + 1) + 3 * x;
      const auto mean = [&](int i) { return static_cast<float>(top[i] + top[i + 3] + bottom[i] + bottom[i + 3]) / 4; };
      const float red = mean(0), green = mean(1), blue = mean(2);
      // Red difference first, as NV21 wants. The extra half rounds; pure red comes to 256 and
      // needs the saturation to 255.
      chroma.row(y)[x] = saturate<uint8_t>(128.5f + 0.5f * red - 0.418688f * green - 0.081312f * blue);
      chroma.row(y)[x + 1] = saturate<uint8_t>(128.5f - 0.168736f * red - 0.331264f * green + 0.5f * blue);
    }
  return image;
}

}  // namespace kelo::testing
