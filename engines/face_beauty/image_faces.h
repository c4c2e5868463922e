// The engine's own copy of the faces and outlines of an image.
#pragma once

#include <array>
#include <cstdint>

#include "kelo/face_beauty.h"

namespace kelo {

class ImageFaces {
 public:
  ImageFaces() = default;
  ImageFaces(const ImageFaces&) = delete;
  ImageFaces& operator=(const ImageFaces&) = delete;

  // Takes what the records have, up to what fits, with every place moved into an image of this size.
  void copy(const VFACES& faces, const VOUTLINES& outlines, int width, int height);
  void clear() { faces_ = {}, outlines_ = {}; }

  const VFACES& faces() const { return faces_; }
  const VOUTLINES& outlines() const { return outlines_; }

 private:
  static constexpr int kMaxPoints = 300;  // a face
  static constexpr int kMaxValues = 32;   // confidences or pose values a face

  // Their pointers lead into the arrays below, or are null where the caller gave nothing.
  VFACES faces_ = {};
  VOUTLINES outlines_ = {};
  std::array<VRECT, FB_MAX_FACES> rects_;
  std::array<int32_t, FB_MAX_FACES> rolls_;
  std::array<int32_t, FB_MAX_FACES> scores_ = {};
  std::array<int32_t, FB_MAX_FACES * kMaxPoints * 2> points_;
  std::array<float, FB_MAX_FACES * kMaxValues> confidences_;
  std::array<float, FB_MAX_FACES * kMaxValues> poses_;
};

}  // namespace kelo
