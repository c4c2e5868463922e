#include "engines/face_makeup/red_skin.h"

#include <algorithm>
#include <vector>

#include "face_model/painter.h"

namespace kelo {

void spareRedSkin(const VImage& picture, OutlinePoint corner, int scale, const VImage& artwork) {
  constexpr int kFreckles = 2, kFading = 14, kLeast = 90;
  const int width = artwork.i32Width, height = artwork.i32Height;
  const Plane chroma = plane(picture, 1), pixels = plane(artwork);
  // Both colour differences: skin that is only brighter or more tanned is yellow as well.
  const auto redAt = [&](int x, int y) {
    const int column = std::clamp((corner.x + x) * scale, 0, picture.i32Width - 1) & ~1;
    const uint8_t* pair = chroma.row(std::clamp((corner.y + y) * scale, 0, picture.i32Height - 1) / 2) + column;
    return pair[0] + pair[1];
  };
  int64_t sum = 0, covered = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const int alpha = pixels.row(y)[4 * x + 3];
      if (alpha == 0) continue;
      sum += int64_t{alpha} * redAt(x, y);
      covered += alpha;
    }
  if (covered == 0) return;
  const int usual = static_cast<int>(sum / covered);

  std::vector<uint8_t> samples(size_t{1} * width * height);
  const Plane shares = {samples.data(), width, height, width};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const int excess = std::clamp(redAt(x, y) - usual - kFreckles, 0, kFading);
      shares.row(y)[x] = static_cast<uint8_t>(255 - (255 - kLeast) * excess / kFading);
    }
  feather(shares, std::max(width, height) / 40);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      uint8_t& alpha = pixels.row(y)[4 * x + 3];
      alpha = static_cast<uint8_t>(alpha * shares.row(y)[x] / 255);
    }
}

}  // namespace kelo
