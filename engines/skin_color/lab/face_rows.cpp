/*
 * Keeps the weights of one face in a band's row and sets the others to 0, by the owner that the
 * face map names for each pixel. The constructor converts the columns once, and each call of `of`
 * converts its row; without a map, weights pass through unchanged.
 */
#include "engines/skin_color/lab/face_rows.h"

#include <algorithm>

namespace kelo {

FaceRows::FaceRows(const LabSkin& skin, const FramePart& place)
    : count_(skin.count), top_(place.top), frameHeight_(place.frameHeight), map_(plane(*skin.faceMap)) {
  if (!map_.data) return;
  const MaskAxis across(map_.width, place.frameWidth);
  row_.resize(place.width);
  // Pixels beside the frame take the owner at its edge.
  for (int x = 0; x < place.width; ++x) columns_.push_back(across(std::clamp(place.left + x, 0, place.frameWidth - 1)));
}

const uint8_t* FaceRows::of(int face, int y, const uint8_t* weights) {
  if (!map_.data || !weights) return weights;
  const int frameRow = std::clamp(top_ + y, 0, frameHeight_ - 1);
  const uint8_t* faces = map_.row(MaskAxis(map_.height, frameHeight_)(frameRow));
  // Gathers the bits of all kept weights, so one test after the loop finds a row without this
  // face.
  int any = 0;
  for (size_t x = 0; x < row_.size(); ++x) {
    row_[x] = faces[columns_[x]] == face ? weights[x] : uint8_t{0};
    any |= row_[x];
  }
  return any ? row_.data() : nullptr;
}

}  // namespace kelo
