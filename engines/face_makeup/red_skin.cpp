/*
 * Reads the colours under the blush and takes their mean, weighted by the blush itself, as the
 * usual redness of this skin. What is redder than that gets a share below 255, and the softened
 * shares then scale the blush in place. An empty blush has no mean and is left as it is.
 */
#include "engines/face_makeup/red_skin.h"

#include <algorithm>
#include <vector>

#include "face_model/painter.h"

namespace kelo {

void spareRedSkin(const VImage& picture, OutlinePoint corner, int scale, Plane blush) {
  constexpr int kFreckles = 2, kFading = 14, kLeast = 90;
  const int width = blush.width, height = blush.height;
  const Plane chroma = plane(picture, 1);
  std::vector<int> columns(static_cast<size_t>(width));
  // The even position of a colour pair, held inside the picture: with the corner at 10 and scale
  // 2, column 5 reads from 30.
  for (int x = 0; x < width; ++x) columns[x] = std::clamp((corner.x + x) * scale, 0, picture.i32Width - 1) & ~1;

  // Both colour differences: skin that is only brighter or more tanned is yellow as well.
  std::vector<uint16_t> reds(size_t{1} * width * height);
  int64_t sum = 0, covered = 0;
  for (int y = 0; y < height; ++y) {
    const uint8_t* __restrict pairs = chroma.row(std::clamp((corner.y + y) * scale, 0, picture.i32Height - 1) / 2);
    const uint8_t* __restrict cover = blush.row(y);
    uint16_t* __restrict red = &reds[size_t{1} * y * width];
    for (int x = 0; x < width; ++x) red[x] = static_cast<uint16_t>(pairs[columns[x]] + pairs[columns[x] + 1]);
    uint32_t rowSum = 0, rowCovered = 0;
    for (int x = 0; x < width; ++x) {
      rowSum += uint32_t{cover[x]} * red[x];
      rowCovered += cover[x];
    }
    sum += rowSum;
    covered += rowCovered;
  }
  if (covered == 0) return;
  const int usual = static_cast<int>(sum / covered);

  std::vector<uint8_t> samples(reds.size());
  std::ranges::transform(reds, samples.begin(), [=](int red) {
    // An excess of 2 is ignored. At 9 above the usual, 7 of 14 count and leave 255 - 165 * 7 / 14
    // = 173; from 16 on the share stays at 90.
    const int excess = std::clamp(red - usual - kFreckles, 0, kFading);
    return static_cast<uint8_t>(255 - (255 - kLeast) * excess / kFading);
  });
  const Plane shares = {samples.data(), width, height, width};
  feather(shares, std::max(width, height) / 40);
  for (int y = 0; y < height; ++y) {
    const uint8_t* __restrict share = shares.row(y);
    uint8_t* __restrict cover = blush.row(y);
    for (int x = 0; x < width; ++x) cover[x] = static_cast<uint8_t>(cover[x] * share[x] / 255);
  }
}

}  // namespace kelo
