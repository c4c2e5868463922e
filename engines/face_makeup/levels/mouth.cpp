/*
 * Judges by the V samples whether two lips touch although their landmarks leave a gap. Lips and
 * gap are painted into a small mask of chroma size, each collects its samples in a histogram, and
 * the medians are compared.
 */
#include "engines/face_makeup/levels/mouth.h"

#include <algorithm>
#include <vector>

#include "engines/face_makeup/frame.h"
#include "face_model/painter.h"
#include "imagelib/base/histogram.h"

namespace kelo {

bool isGapAsRedAsLips(const VImage& image, OutlinePoints landmarks) {
  constexpr int kAlike = 7;
  const uint32_t format = image.u32PixelArrayFormat;
  if (!pixelFormat(format).needsEvenSize()) return false;
  // Chroma serves 2 x 2 pixels. V stands alone or in pairs, where NV12 alone has it second.
  const int step = format == kPixelYV12 ? 1 : 2, first = format == kPixelNV12 ? 1 : 0;
  const VRECT box = boxOf(partOf(landmarks, kOuterLip));
  const int left = std::max(box.left, 0) / 2, right = std::min(box.right, image.i32Width) / 2;
  const int top = std::max(box.top, 0) / 2, bottom = std::min(box.bottom, image.i32Height) / 2;
  const int width = right - left, height = bottom - top;
  if (width < 1 || height < 1) return false;
  const auto shapeOf = [&](PointRange edge) {
    Path shape;
    for (int i = edge.first; i < edge.end; ++i) shape.push_back(placeOf(landmarks[i]) * 0.5f - placeOf({left, top}));
    return shape;
  };
  constexpr uint8_t kLips = 1, kGap = 2;
  std::vector<uint8_t> parts(size_t{1} * width * height);
  const Plane mouth = {parts.data(), width, height, width};
  fill(mouth, shapeOf(kOuterLip), kLips);
  // Painted after the lips, whose outline encloses the gap too; in the other order the lips would
  // cover it.
  fill(mouth, shapeOf(kInnerLip), kGap);
  Histogram lips, gap;
  for (int y = 0; y < height; ++y) {
    const uint8_t* red = plane(image, 1).row(top + y) + step * left + first;
    for (int x = 0; x < width; ++x) {
      if (mouth.row(y)[x] == kLips) lips.add(red[step * x]);
      if (mouth.row(y)[x] == kGap) gap.add(red[step * x]);
    }
  }
  // A gap at 150 is alike to lips at 156, since 157 > 156, but not to lips at 157. A mouth without
  // any gap samples gives false.
  return gap.count() > 0 && gap.median() + kAlike > lips.median();
}

}  // namespace kelo
