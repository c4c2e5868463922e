#include "engines/face_shape/video.h"

#include <algorithm>
#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

constexpr int kLongestFade = 1 << 30;
constexpr int kFramesAsNew = 20;  // of a face, where levels fade in

std::vector<PointF> placesOf(const Face& face) {
  std::vector<PointF> places;
  for (const Pixel point : face.points) places.push_back(placeOf(point));
  return places;
}

// Pulls an outline towards where its face is now: all the way when the face moves fast, and not at all when only the
// search for its points is unsteady. Whole pixels alone would make a moving outline tremble.
void follow(std::vector<PointF>& tracked, const std::vector<PointF>& now, int width) {
  float motion = 0;
  for (size_t i = 0; i < tracked.size(); ++i) {
    const PointF way = now[i] - tracked[i];
    motion += (std::abs(way.x) + std::abs(way.y)) / static_cast<float>(tracked.size());
  }
  // How much of the way is left, in pixels of a frame 1,080 wide: nothing for a face that moves by 15 in each frame. If
  // this fell steeply anywhere, an outline would swing about its moving face.
  const float scale = static_cast<float>(width) / 1080;
  const float left = scale * along({{0, 0}, {4, 4}, {15, 0}}, motion / scale);
  const float share = motion > 0 ? left / motion : 0;
  for (size_t i = 0; i < tracked.size(); ++i) tracked[i] = now[i] + (tracked[i] - now[i]) * share;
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
  hasChanged_ = shown != shown_ || width != width_ || height != height_;
  shown_ = shown;
  width_ = width;
  height_ = height;

  for (size_t i = 0; i < tracked_.size(); ++i) {
    const Face now = i < found.size() ? found[i] : Face();
    const std::vector<PointF> places = placesOf(now);
    if (isSeen(now) && isSeen(tracked_[i]) && places.size() == places_[i].size())
      follow(places_[i], places, width);
    else
      places_[i] = places;
    tracked_[i] = now;
    if (isSeen(now) && framesAsNew_[i] < (fadesIn_ ? kFramesAsNew : 1)) {
      ++framesAsNew_[i];
      hasChanged_ = true;
    }
    std::ranges::transform(places_[i], tracked_[i].points.begin(), pixelOf);
  }
  shaped_ = facesToShape(tracked_, shown);
  return reshape(shaped_, {.width = width, .height = height, .isVideo = true});
}

}  // namespace kelo
