#include "engines/face_shape/video.h"

#include <algorithm>
#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

constexpr int kLongestFade = 1 << 30;

// Pulls an outline towards where its face is now: all the way when the face moves fast, and hardly at all when only the
// search for its points is unsteady. Whole pixels let a still face come to rest.
void follow(Face& tracked, const Face& now, int width) {
  const int count = std::min(tracked.points.count, now.points.count);
  float motion = 0;
  for (int i = 0; i < count; ++i) {
    const PointF way = placeOf(now.points[i]) - placeOf(tracked.points[i]);
    motion += (std::abs(way.x) + std::abs(way.y)) / static_cast<float>(count);
  }
  // How much of the way is left, in pixels of a frame 1,080 wide. If this fell steeply anywhere, an outline would swing
  // about its moving face.
  const float scale = static_cast<float>(width) / 1080;
  const float left = scale * along({{0, 0}, {4, 3.4f}, {8, 5}, {14, 5.3f}, {40, 0}}, motion / scale);
  const float share = motion > 0 ? left / motion : 0;

  Face next = now;
  for (int i = 0; i < count; ++i) {
    const PointF place = placeOf(now.points[i]);
    next.points[i] = pixelOf(place + (placeOf(tracked.points[i]) - place) * share);
  }
  tracked = next;
}

}  // namespace

std::vector<Deformation> VideoShaper::next(Faces found, const ShapeSettings& settings, int width, int height) {
  ShapeSettings shown = settings;
  for (auto& [levels, fadeFrames, straightBackground] : shown.faces) {
    if (!fadesIn_ || frame_ >= fadeFrames) continue;
    const float share = static_cast<float>(frame_) / static_cast<float>(fadeFrames);
    for (const ShapeFeature& feature : shapeFeatures()) levels.*feature.level *= share;
  }
  frame_ = std::min(frame_ + 1, kLongestFade);
  levelsChanged_ = shown != shown_ || width != width_ || height != height_;
  shown_ = shown;
  width_ = width;
  height_ = height;

  for (size_t i = 0; i < tracked_.size(); ++i) {
    const Face now = i < found.size() ? found[i] : Face();
    if (isSeen(now) && isSeen(tracked_[i]))
      follow(tracked_[i], now, width);
    else
      tracked_[i] = now;
  }
  shaped_ = facesToShape(tracked_, shown);
  return reshape(shaped_, {.width = width, .height = height, .isVideo = true});
}

}  // namespace kelo
