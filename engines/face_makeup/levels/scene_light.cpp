/*
 * Measures how much makeup the light of a scene bears. A still picture is sampled on a fixed grid
 * into two histograms, one of everything and one of the background, and these give a share for the
 * makeup and a milder one. The light on each face is then measured separately, also in a video,
 * whose scene shares are left at their defaults. The results stay in the order of the frame's
 * faces.
 */
#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "engines/face_makeup/levels/face_view.h"
#include "engines/face_makeup/levels/light.h"
#include "engines/face_makeup/makeup_log.h"
#include "face_model/painter.h"
#include "imagelib/base/histogram.h"
#include "imagelib/base/level_curve.h"

namespace kelo {
namespace {

constexpr int kSide = 200;  // of the grid on which a scene is looked at

// What the grid's samples are, as far as a scene's light can be judged by them.
class SceneGrid {
 public:
  explicit SceneGrid(const MakeupFrame& frame)
      : toGrid_{static_cast<float>(kSide) / static_cast<float>(frame.image.i32Width),
                static_cast<float>(kSide) / static_cast<float>(frame.image.i32Height)},
        samples_(size_t{kSide} * kSide) {
    int largest = 0;
    for (const MakeupSubject& subject : frame.faces) {
      if (!subject.face.hasIrises()) continue;
      const OutlinePoints landmarks = subject.face.outline();
      Path contour;
      for (const Pixel point : landmarks.first(kContour.end)) contour.push_back(at(point));
      // Each face with irises is marked, so that none counts as background, but the chin and the
      // upward direction come from the largest one alone.
      fill({samples_.data(), kSide, kSide, kSide}, contour);
      const VRECT box = boxOf(landmarks);
      if (largerSide(box) <= largest) continue;
      largest = largerSide(box);
      chin_ = at(landmarks[kChin]);
      up_ = at(landmarks[kNoseRoot]) - chin_;
    }
  }

  // Neither a face nor what lies below the largest one, where its body is.
  bool isBackground(int x, int y) const {
    if (samples_[size_t{kSide} * y + x] != 0) return false;
    const PointF way = PointF{static_cast<float>(x), static_cast<float>(y)} - chin_;
    // The sign tells on which side of the chin a sample lies along the face's own axis, so a
    // tilted head works too. With up_ at (0, -40), a sample 10 rows below the chin gives -400 and
    // is left out.
    return way.x * up_.x + way.y * up_.y >= 0;
  }

 private:
  PointF at(Pixel point) const {
    const PointF place = placeOf(point);
    return {place.x * toGrid_.x, place.y * toGrid_.y};
  }

  PointF toGrid_, chin_, up_;
  std::vector<uint8_t> samples_;  // 0 beside the faces
};

// The part of makeup that bears a background which is blown out: the more it is one bright area, the less.
float shareBefore(const Histogram& background) {
  constexpr int kBlownOut = 254;
  // At least 1, so that an empty background doesn't divide by zero: its shares are all 0 and it
  // costs nothing.
  const auto count = static_cast<float>(std::max<int64_t>(background.count(), 1));
  float bright = 0, evenness = 0;
  for (int i = 0; i < 256; ++i) {
    const float share = static_cast<float>(background.bins[i]) / count, excess = share - 1.0f / 256;
    if (i >= kBlownOut) bright += share;
    evenness += excess * excess;
  }
  // If the whole background is at 254, the evenness is almost 1, beyond the last entry, and the
  // result is 0.6. The same brightness spread over many values costs less.
  return bright <= 0.15f ? 1 : along({{0.05f, 1}, {0.1f, 0.8f}, {0.2f, 0.6f}}, evenness);
}

// Less for a picture that is dark or bright all over.
float shareAt(const Histogram& picture) {
  const int offset = picture.mean(128) - 128;
  int64_t spread = 0;
  for (int i = 0; i < 256; ++i) spread += int64_t{picture.bins[i]} * std::abs(i - 128 - offset);
  const bool isFarOff = offset < -40 || offset > 60;
  // The spread is the summed distance from the mean. A mean of 68 is 60 too dark, and it counts
  // only if the samples lie on average no further than 60 from it, so a picture with strong
  // contrasts keeps its full share.
  return isFarOff && std::abs(offset) * picture.count() >= spread ? 0.8f : 1;
}

// Both shares of a SceneLight.
std::pair<float, float> sharesOf(const MakeupFrame& frame) {
  const VImage& image = frame.image;
  const ConstPlane luma = plane(image);
  const SceneGrid grid(frame);
  Histogram picture, background;
  std::array<int, 4> blownOut = {};  // in each quarter
  for (int y = 0; y < kSide; ++y) {
    const uint8_t* row = luma.row(static_cast<int>(int64_t{y} * image.i32Height / kSide));
    for (int x = 0; x < kSide; ++x) {
      const uint8_t value = row[int64_t{x} * image.i32Width / kSide];
      picture.add(value);
      // Only 255 counts here, unlike in the background. The sample at x = 150, y = 50 belongs to
      // quarter 1, the upper right one.
      if (value == 255) ++blownOut[2 * (2 * y / kSide) + 2 * x / kSide];
      if (grid.isBackground(x, y)) background.add(value);
    }
  }
  const float worst = static_cast<float>(*std::ranges::max_element(blownOut)) / (kSide * kSide / 4);
  const float others = std::min(shareAt(picture), along({{0.1f, 1}, {0.3f, 0.8f}}, worst));
  const float before = shareBefore(background), share = std::min(others, before);
  // A background share of 0.6 gives 0.78 here. Above 1 / 1.3 the background no longer matters, and
  // the other reasons alone decide.
  const float softShare = std::min(others, 1.3f * before);
  makeupLog.progress("lBgYMean = %d, fSceneZoom = %f, fSceneUpZoom = %f\n", background.mean(), share, softShare);
  return {share, softShare};
}

void logFaces(const MakeupFrame& frame, const SceneLight& light) {
  std::array<float, 3> luma = {}, sizes = {};
  for (size_t i = 0; i < std::min(luma.size(), frame.faces.size()); ++i) {
    const Face& face = frame.faces[i].face;
    if (!face.hasIrises()) continue;
    luma[i] = light.faces[i].face;
    sizes[i] = FaceView(face.outline(), frame.image.i32Width, frame.image.i32Height).size;
  }
  makeupLog.progress(
      "lFaceYMean0 = %.0f, lFaceYMean1 = %.0f, lFaceYMean2 = %.0f, fFaceRtRatio0 = %f, fFaceRtRatio1 = %f, "
      "fFaceRtRatio2 = %f\n",
      luma[0], luma[1], luma[2], sizes[0], sizes[1], sizes[2]);
}

}  // namespace

SceneLight measureLight(const MakeupFrame& frame) {
  SceneLight light;
  if (!frame.isVideo)
    std::tie(light.share, light.softShare) = logged(kRatioLines, "CalcLightRatios", [&] { return sharesOf(frame); });
  // Faces without makeup get an empty entry, because logFaces and other readers find a face's
  // light by its index in the frame.
  for (const MakeupSubject& subject : frame.faces)
    light.faces.push_back(subject.wantsMakeup() ? measureLight(frame.image, subject.face, frame.isVideo) : FaceLight());
  logFaces(frame, light);
  return light;
}

}  // namespace kelo
