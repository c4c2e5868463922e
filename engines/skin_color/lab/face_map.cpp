#include "engines/skin_color/lab/face_map.h"

#include <algorithm>
#include <array>

#include "engines/skin_color/common/mask_axis.h"
#include "face_model/face_outline.h"
#include "imagelib/base/histogram.h"

namespace kelo {
namespace {

// The label in the middle of a face; 0 for none.
int labelOf(ConstPlane labels, const Face& face, int frameWidth, int frameHeight) {
  const VRECT box = boxOf(fullOutline(face.outline()));
  const auto middleThird = [](int from, int to, int size, const MaskAxis& axis) {
    const int third = (to - from) / 3;
    return std::pair(axis(std::clamp(from + third, 0, size - 1)), axis(std::clamp(to - third, 0, size - 1)) + 1);
  };
  const auto [x, endX] = middleThird(box.left, box.right, frameWidth, {labels.width, frameWidth});
  const auto [y, endY] = middleThird(box.top, box.bottom, frameHeight, {labels.height, frameHeight});
  Histogram found;
  for (int row = y; row < endY; ++row)
    for (int column = x; column < endX; ++column)
      if (const uint8_t label = labels.row(row)[column]) found.add(label);
  return found.median();
}

}  // namespace

Status mapFaces(const VBLK& labels, Faces faces, int frameWidth, int frameHeight, OwnedBlock& map) {
  const auto nobody = static_cast<uint8_t>(faces.size());
  std::array<uint8_t, 256> owners;
  owners.fill(nobody);
  for (uint8_t i = 0; i < nobody; ++i) {
    if (!faces[i].hasOutline()) continue;
    const int label = labelOf(plane(labels), faces[i], frameWidth, frameHeight);
    if (label != 0 && owners[label] == nobody) owners[label] = i;
  }
  KELO_RETURN_IF_ERROR(map.create(nullptr, labels.i32Width, labels.i32Height));
  for (int y = 0; y < labels.i32Height; ++y)
    std::ranges::transform(std::span(plane(labels).row(y), static_cast<size_t>(labels.i32Width)), plane(*map).row(y),
                           [&](uint8_t label) { return owners[label]; });
  return {};
}

}  // namespace kelo
