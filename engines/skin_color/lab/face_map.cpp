/*
 * Turns a mask of labelled people into a map of face indices. Each face first claims the label
 * found in the middle of its box, the scene's faces before the bystanders. Then the mask is walked
 * once, and a pixel takes the index of the face that claimed its label, or of the nearest one
 * where several did. Faces are placed in the frame's pixels, while the map has the mask's size, so
 * places are converted between the two.
 */
#include "engines/skin_color/lab/face_map.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engines/skin_color/common/mask_axis.h"
#include "face_model/face_outline.h"
#include "imagelib/base/histogram.h"
#include "imagelib/base/point.h"

namespace kelo {
namespace {

// The label in the middle of a face; 0 for none.
int labelOf(ConstPlane labels, const VRECT& face, int frameWidth, int frameHeight) {
  // A side from 90 to 180 is searched from 120 to 150, away from hair and background. Clamping
  // comes before the conversion, so a box that leaves the frame still reads inside the mask; the +
  // 1 makes the end exclusive.
  const auto middleThird = [](int from, int to, int size, const MaskAxis& axis) {
    const int third = (to - from) / 3;
    return std::pair(axis(std::clamp(from + third, 0, size - 1)), axis(std::clamp(to - third, 0, size - 1)) + 1);
  };
  const auto [x, endX] = middleThird(face.left, face.right, frameWidth, {labels.width, frameWidth});
  const auto [y, endY] = middleThird(face.top, face.bottom, frameHeight, {labels.height, frameHeight});
  // Pixels of nobody aren't counted, so holes in the mask can't outvote the person. A label on
  // more than half of the counted pixels is the median, whatever the other values are.
  Histogram found;
  for (int row = y; row < endY; ++row)
    for (int column = x; column < endX; ++column)
      if (const uint8_t label = labels.row(row)[column]) found.add(label);
  return found.median();
}

// A face among those that share a label.
struct Owner {
  uint8_t index;
  PointF middle;
  // A divisor, so it may not be 0: mapFaces drops boxes whose larger side is below 1 before it
  // makes an Owner.
  float size;

  Owner(uint8_t face, const VRECT& box)
      : index(face),
        middle{static_cast<float>(box.left + box.right) / 2, static_cast<float>(box.top + box.bottom) / 2},
        size(static_cast<float>(largerSide(box))) {}
  // In sizes of the face: the larger one has the larger body.
  float distance(PointF point) const { return length(point - middle) / size; }
};

}  // namespace

Status mapFaces(const SkinScene& scene, size_t others, OwnedBlock& map) {
  const ConstPlane labels = scene.people;
  const int frameWidth = scene.image.i32Width, frameHeight = scene.image.i32Height;
  // One list for each value of a byte. That of label 0 stays empty, which gives the pixels of
  // nobody the index `others`.
  std::array<std::vector<Owner>, 256> owners;
  const auto add = [&](const Face& face, size_t index) {
    const VRECT box = face.hasOutline() ? boxOf(fullOutline(face.outline())) : face.box;
    if (largerSide(box) < 1) return;  // nobody knows where it is
    // Faces from `others` on claim their label too, or their skin would go to a neighbour who
    // shares it. With `others` at 3, faces 3 and 4 both enter as 3.
    if (const int label = labelOf(labels, box, frameWidth, frameHeight))
      owners[label].emplace_back(static_cast<uint8_t>(std::min(index, others)), box);
  };
  for (size_t i = 0; i < scene.faces.size(); ++i) add(scene.faces[i], i);
  for (const Face& face : scene.bystanders) add(face, others);
  KELO_RETURN_IF_ERROR(map.create(nullptr, labels.width, labels.height));
  // Frame pixels to one pixel of the mask: 900 over 300 is 3, so column 50 lies at 150.
  const PointF pixel = {static_cast<float>(frameWidth) / static_cast<float>(labels.width),
                        static_cast<float>(frameHeight) / static_cast<float>(labels.height)};
  for (int y = 0; y < labels.height; ++y) {
    const uint8_t* in = labels.row(y);
    uint8_t* out = plane(*map).row(y);
    for (int x = 0; x < labels.width; ++x) {
      const std::vector<Owner>& sharing = owners[in[x]];
      if (sharing.size() < 2) {
        out[x] = sharing.empty() ? static_cast<uint8_t>(others) : sharing[0].index;
        continue;
      }
      const PointF place = {static_cast<float>(x) * pixel.x, static_cast<float>(y) * pixel.y};
      // 120 pixels from a face of size 240 count as 0.5, but 60 from one of size 80 as 0.75, so
      // the larger face wins. On a tie the one added first does.
      out[x] = std::ranges::min(sharing, {}, [=](const Owner& owner) { return owner.distance(place); }).index;
    }
  }
  return {};
}

}  // namespace kelo
