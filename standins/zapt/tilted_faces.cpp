/*
 * Leaning heads are found by running the finder on two copies of the picture, one turned to each
 * side, so that a head leaning by about that angle stands upright in one of them. TurnedPicture
 * makes the copy and also maps what was found back through inPicture(), the same function that
 * fetched its pixels. findTilted() then merges both passes in the picture's own coordinates.
 */
#include "standins/zapt/tilted_faces.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "standins/zapt/upright_frame.h"

namespace kelo::zapt {
namespace {

// A picture turned clockwise about its middle, in a frame that holds all of it.
class TurnedPicture {
 public:
  TurnedPicture(const ConstPlane& picture, float degrees) {
    const float angle = degrees * std::numbers::pi_v<float> / 180;
    across_ = {std::cos(angle), std::sin(angle)};
    const PointF size = {static_cast<float>(picture.width), static_cast<float>(picture.height)};
    const PointF turned = {std::abs(size.x * across_.x) + std::abs(size.y * across_.y),
                           std::abs(size.x * across_.y) + std::abs(size.y * across_.x)};
    // One is added after cutting off the fraction so that the corners fit: 400 by 300 turned by 25
    // degrees needs 489.3 by 440.9 and gets 490 by 441.
    width_ = static_cast<int>(turned.x) + 1;
    height_ = static_cast<int>(turned.y) + 1;
    middle_ = turned * 0.5f;
    pictureMiddle_ = size * 0.5f;
    samples_.resize(size_t{1} * width_ * height_);
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x) {
        // Going from each new pixel back to its source leaves no holes. The halves aim at pixel
        // centres, and inPicture() needs across_ and both middles set before this loop.
        const PointF place = inPicture({static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f});
        samples_[size_t{1} * y * width_ + x] = static_cast<uint8_t>(sample(picture, place) + 0.5f);
      }
  }

  ConstPlane plane() const { return {samples_.data(), width_, height_, width_}; }
  PointF inPicture(PointF p) const {
    const PointF way = p - middle_;
    return pictureMiddle_ + PointF{way.x * across_.x + way.y * across_.y, way.y * across_.x - way.x * across_.y};
  }
  FoundFace faceInPicture(FoundFace face) const {
    for (PointF& landmark : face.landmarks) landmark = inPicture(landmark);
    const VRECT& box = face.box;
    const PointF size = {static_cast<float>(widthOf(box)), static_cast<float>(heightOf(box))};
    const PointF corner = {static_cast<float>(box.left), static_cast<float>(box.top)};
    // Only the middle is mapped; the box keeps its size and stays level. A box 100 wide and high
    // whose middle lands on (130, 170) starts at (80, 120).
    const PointF leftTop = inPicture(corner + size * 0.5f) - size * 0.5f;
    const int left = static_cast<int>(leftTop.x), top = static_cast<int>(leftTop.y);
    face.box = {left, top, left + box.right - box.left, top + box.bottom - box.top};
    return face;
  }

 private:
  PointF across_, middle_, pictureMiddle_;
  int width_, height_;
  std::vector<uint8_t> samples_;
};

// Whether the middle of one lies in the other.
bool isSame(const FoundFace& a, const FoundFace& b) {
  // The order matters: the middle of a span from 100 to 200 lies in one from 0 to 160, but not the
  // other way round.
  const int x = (a.box.left + a.box.right) / 2, y = (a.box.top + a.box.bottom) / 2;
  return x >= b.box.left && x < b.box.right && y >= b.box.top && y < b.box.bottom;
}

}  // namespace

std::vector<FoundFace> findTilted(FaceFinder& finder, const ConstPlane& luma) {
  constexpr float kTilt = 25;
  std::vector<FoundFace> faces;
  for (const float degrees : {-kTilt, kTilt}) {
    const TurnedPicture turned(luma, degrees);
    for (const FoundFace& found : finder.find(turned.plane())) {
      const FoundFace face = turned.faceInPicture(found);
      const auto known = std::ranges::find_if(faces, [&](const FoundFace& other) { return isSame(face, other); });
      // A head seen in both passes is kept once, with the higher score; on a tie the earlier one
      // stays.
      if (known == faces.end())
        faces.push_back(face);
      else if (known->score < face.score)
        *known = face;
    }
  }
  return faces;
}

}  // namespace kelo::zapt
