/*
 * Measures the luma of a face, the dark share of its eyes, the luma of masked lips and, in photos,
 * that of three spots of skin. measureLight first takes a histogram of the area within the contour
 * and returns the defaults if it is empty; the helpers then supply the rest. sharesIn and the
 * Limiter turn the result into shares of makeup.
 */
#include <optional>

#include "engines/face_makeup/levels/face_view.h"
#include "engines/face_makeup/levels/light.h"
#include "engines/face_makeup/levels/mouth.h"
#include "engines/face_makeup/makeup_log.h"
#include "face_model/face_luma.h"

namespace kelo {
namespace {

// The middle luma of a square on the skin between two points of the contour and one of the features; none where too
// little of it lies in the image.
std::optional<float> lumaBetween(const VImage& image, Pixel a, Pixel b, Pixel feature) {
  constexpr int kLeast = 8;
  // The square's centre lies a third of the way from the middle of a and b to the feature. With a
  // at (100, 200), b at (100, 240) and the feature at (160, 220), the centre is (120, 220) and the
  // reach 30, so it spans 90 to 150 across and 190 to 250 down, before the image's borders cut it.
  const Pixel edge = {(a.x + b.x + 1) >> 1, (a.y + b.y + 1) >> 1};
  const int x = edge.x + (feature.x - edge.x) / 3, y = edge.y + (feature.y - edge.y) / 3;
  const auto reach = static_cast<int>(0.75f * length(placeOf(a) - placeOf(b)));
  const int left = std::max(x - reach, 0), right = std::min(x + reach, image.i32Width);
  const int top = std::max(y - reach, 0), bottom = std::min(y + reach, image.i32Height);
  if (right - left < kLeast || bottom - top < kLeast) return {};
  const Plane pixels = plane(image).part(left, top, right - left, bottom - top);
  Histogram luma;
  for (int row = 0; row < pixels.height; ++row)
    for (int column = 0; column < pixels.width; ++column) luma.add(pixels.row(row)[column]);
  return static_cast<float>(luma.median());
}

// Of the eyes that are open, clearly found and not full of reflections. A video's count only together, since one may
// come and go.
float darkShareOfEyes(const VImage& image, const Face& face, bool isVideo) {
  const FaceView view(face.outline(), image.i32Width, image.i32Height);
  // An eye that is skipped keeps 1, which weakens nothing in sharesIn. So a photo with one usable
  // eye takes that eye's share, and a video with fewer than two gets 1.
  std::array<float, 2> shares = {1, 1};
  int eyes = 0;
  for (const int eye : {0, 1}) {
    if (view.isClosed(eye) || face.confidence(kLeftEyePart + eye) < 0.7f) continue;
    const Histogram luma = lumaInside(image, partOf(face.outline(), eye == 0 ? kLeftEye : kRightEye));
    if (luma.count() == 0 || luma.shareBelow(211) <= 0.85f) continue;
    shares[eye] = luma.shareBelow(100);
    ++eyes;
  }
  const auto [left, right] = shares;
  const float least = std::min(left, right);
  const float dark = eyes == 2 ? (isVideo ? least : (left + right) / 2) : isVideo ? 1 : least;
  makeupLog.progress(
      "CalcEyeDarkRatio: bIsVideo = %d, pfEyeDarkRatio = %f, fEyeDarkRatio[0] = %f, fEyeDarkRatio[1] = %f\n", isVideo,
      dark, left, right);
  return dark;
}

int lumaOfLips(const VImage& image, const Mask& lips) {
  constexpr int kSamples = 180, kCovered = 21, kDarkest = 140, kBrightest = 200;
  const VRECT& area = lips.area;
  Histogram luma;
  const int64_t width = widthOf(area), height = heightOf(area);
  const int columns = static_cast<int>(std::min<int64_t>(width, kSamples));
  const int rows = static_cast<int>(std::min<int64_t>(height, kSamples));
  for (int row = 0; row < rows; ++row) {
    // The mask's area may reach beyond the image, so samples outside it are skipped. The grid has
    // at most 180 steps each way: in an area 360 wide, column 100 reads the pixel 200 from the
    // left and, in a mask 90 samples wide, sample 50.
    const int64_t y = area.top + row * height / rows;
    if (y < 0 || y >= image.i32Height) continue;
    const uint8_t* covered = lips.samples.row(row * lips.samples.height / rows);
    const uint8_t* pixels = plane(image).row(static_cast<int>(y));
    for (int column = 0; column < columns; ++column) {
      const int64_t x = area.left + column * width / columns;
      if (x < 0 || x >= image.i32Width || covered[column * lips.samples.width / columns] < kCovered) continue;
      luma.add(pixels[x]);
    }
  }
  return std::clamp(luma.median(), kDarkest, kBrightest);
}

}  // namespace

FaceLight measureLight(const VImage& image, const Face& face, bool isVideo) {
  FaceLight light;
  const OutlinePoints landmarks = face.outline();
  const Histogram luma = lumaInside(image, landmarks.first(kContour.end));
  if (luma.count() == 0) return light;
  const auto mean = static_cast<float>(luma.mean());
  light.face = lightOn(luma);
  light.darkEyes = logged(kRatioLines, "CalcEyeDarkRatio", [&] { return darkShareOfEyes(image, face, isVideo); });
  light.isMouthGapRed = isGapAsRedAsLips(image, landmarks);
  constexpr StepLines kLipLines = {kLookLines.start, "%s End, time=%.2f\n", false};
  if (face.lips) light.lips = logged(kLipLines, "CalcLipMidValue", [&] { return lumaOfLips(image, face.lips); });
  if (isVideo) return light;
  // The order is the one in which the Limiter unpacks the spots: left, right, chin. The last row
  // starts at the lower lip and goes a third of the way towards the chin.
  constexpr int kSpots[][3] = {{kCheekEdges[0] - 1, kCheekEdges[0], kUpperNose[0]},
                               {kCheekEdges[1], kCheekEdges[1] + 1, kUpperNose[1]},
                               {kLipBottom - 1, kLipBottom + 1, kChin}};
  std::array<float, 3> spots;
  for (size_t i = 0; i < spots.size(); ++i) {
    const auto& [a, b, feature] = kSpots[i];
    const std::optional<float> spot = lumaBetween(image, landmarks[a], landmarks[b], landmarks[feature]);
    // One missing spot drops all three, so that the spots are never a mixture of measured values
    // and defaults.
    if (!spot) return light;
    // Shifts the spot by the difference between lightOn and the plain mean, to make it comparable
    // with light.face: a face of 130 with a mean of 120 turns a spot of 110 into 120.
    spots[i] = *spot + light.face - mean;
  }
  light.spots = spots;
  const auto& [left, right, chin] = spots;
  makeupLog.progress("CalcLocalFaceYMid: plMidY[0] = %.0f, plMidY[1] = %.0f, plMidY[2] = %.0f\n", left, right, chin);
  return light;
}

}  // namespace kelo
