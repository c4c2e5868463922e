/*
 * Finds lamps in a picture and makes them bright enough to fill a disc once they are blurred.
 * findBrightSpots looks at blocks of the picture, joins the bright ones into blobs and keeps the
 * small, lonely ones, in pixels of the photo. lampsOf takes these to light of half that size and
 * works out a gain from the disc's radius. shine then multiplies the light in place, so it has to
 * run once for each row.
 */
#include "standins/kelo_bokeh/bright_spots.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "standins/common/blob.h"

namespace kelo::bokeh {
namespace {

constexpr int kReduction = 4;
// Limits both the gain of a lamp and the light that comes of it.
constexpr float kMostGain = 64;
constexpr double kLargestShare = 60;  // of the longer side; what is larger is a window or a wall

// The largest sample in each of a row of blocks.
template <class T>
void findBrightest(const VImage& picture, int samplesPerPixel, int y, std::vector<int>& brightest) {
  const int blockWidth = kReduction * samplesPerPixel;
  // Rounded up to whole blocks: a picture 10 pixels wide has 3 blocks and 12 columns, of which the
  // last two stay 0.
  std::vector<T> column(brightest.size() * blockWidth);
  for (int row = y * kReduction; row < std::min((y + 1) * kReduction, picture.i32Height); ++row) {
    const T* samples = reinterpret_cast<const T*>(picture.ppu8Plane[0] + int64_t{row} * picture.pi32Pitch[0]);
    for (int i = 0; i < picture.i32Width * samplesPerPixel; ++i) column[i] = std::max(column[i], samples[i]);
  }
  for (size_t x = 0; x < brightest.size(); ++x)
    brightest[x] = *std::max_element(&column[x * blockWidth], &column[x * blockWidth] + blockWidth);
}

void findBrightest(const VImage& picture, int y, std::vector<int>& brightest) {
  const int bits = pixelFormat(picture.u32PixelArrayFormat).pixelBits;
  if (picture.u32PixelArrayFormat == kPixelP010) {
    findBrightest<uint16_t>(picture, 1, y, brightest);
    // Brings the samples to the range of 8 bits: level 1000 is stored as 64000 and becomes 250.
    for (int& level : brightest) level >>= 8;
  } else if (bits >= 16) {
    // Wider pixels hold several 16-bit samples, and the brightest of them counts. Their levels are
    // not scaled.
    findBrightest<uint16_t>(picture, bits / 16, y, brightest);
  } else {
    findBrightest<uint8_t>(picture, 1, y, brightest);
  }
}

// Lamps stand alone in the dark: what has more light around it is a bright place as a whole, or merely white.
bool isLamp(const std::vector<uint8_t>& levels, int width, int x, int y, double radius, size_t size, int threshold) {
  constexpr double kDark = 0.7;
  // A blob of 4 blocks has a radius of 1.13, which gives a reach of 5 and an own part of 2: the 11
  // x 11 blocks around it without the inner 5 x 5.
  const int reach = static_cast<int>(3 * radius) + 2, height = static_cast<int>(levels.size()) / width;
  const int own = static_cast<int>(1.5 * radius) + 1;
  size_t bright = 0;
  double sum = 0;
  int count = 0;
  for (int row = std::max(y - reach, 0); row <= std::min(y + reach, height - 1); ++row)
    for (int column = std::max(x - reach, 0); column <= std::min(x + reach, width - 1); ++column) {
      const int level = levels[size_t{1} * row * width + column];
      // Counted before the inner part is skipped, so the blob itself uses up half of what the
      // limit of twice its size allows.
      bright += level >= threshold;
      if (std::abs(row - y) <= own && std::abs(column - x) <= own) continue;
      sum += level;
      ++count;
    }
  // Multiplied by the count rather than divided, so a blob with nothing around it passes without a
  // division by 0.
  return bright <= 2 * size && sum <= kDark * threshold * count;
}

}  // namespace

BrightSpots findBrightSpots(const VImage& picture, int threshold, int photoWidth, int photoHeight) {
  BrightSpots found;
  // Rounded up, so a partial block at the right or bottom edge counts as well.
  found.width = (picture.i32Width + kReduction - 1) / kReduction;
  found.height = (picture.i32Height + kReduction - 1) / kReduction;
  std::vector<uint8_t> levels(size_t{1} * found.width * found.height), bright(levels.size());
  std::vector<int> brightest(found.width);
  for (int y = 0; y < found.height; ++y) {
    findBrightest(picture, y, brightest);
    const size_t start = size_t{1} * y * found.width;
    for (int x = 0; x < found.width; ++x) {
      levels[start + x] = static_cast<uint8_t>(std::min(brightest[x], 255));
      bright[start + x] = brightest[x] >= threshold;
    }
  }

  found.mask.resize(bright.size());
  // In blocks. A picture 4000 pixels wide allows a radius of 16.7, and small pictures still allow
  // 2.
  const double largest = std::max(std::max(found.width, found.height) / kLargestShare, 2.0);
  for (size_t i = 0; i < bright.size(); ++i) {
    if (!bright[i]) continue;
    // Relies on takeBlob clearing the places it returns, or the loop would meet the same blob
    // again.
    const std::vector<int> blob = standins::takeBlob(bright, found.width, static_cast<int>(i));
    double x = 0, y = 0;
    for (const int place : blob) {
      x += place % found.width;
      y += place / found.width;
    }
    const auto count = static_cast<double>(blob.size());
    x /= count;
    y /= count;
    // The radius of a circle with as many blocks as the blob.
    const double radius = std::sqrt(count / std::numbers::pi);
    if (radius > largest ||
        !isLamp(levels, found.width, static_cast<int>(x), static_cast<int>(y), radius, blob.size(), threshold))
      continue;
    for (const int place : blob) found.mask[place] = 255;
    const double scaleX = double{kReduction} * photoWidth / picture.i32Width,
                 scaleY = double{kReduction} * photoHeight / picture.i32Height;
    // The half leads to the middle of a block. At 8 photo pixels a block, blocks 10 and 11 have
    // their mean at 10.5 and the spot lies at 88.
    found.spots.push_back({static_cast<int32_t>((x + 0.5) * scaleX), static_cast<int32_t>((y + 0.5) * scaleY),
                           static_cast<int32_t>(std::ceil(radius * scaleX))});
  }
  return found;
}

std::vector<Lamp> lampsOf(std::span<const BrightSpot> spots, int width, int height,
                          const std::function<float(int x, int y)>& radiusAt) {
  constexpr float kDiscLight = 0.7f;
  constexpr float kSmallestDisc = 0.004f;  // by the longer side; a smaller one would only glitter
  std::vector<Lamp> lamps;
  for (const BrightSpot& spot : spots) {
    const int reach = std::clamp(spot.radius / 2, 1, width), x = spot.x / 2, y = spot.y / 2;
    if (x < 0 || y < 0 || x >= width || y >= height) continue;
    const float radius = radiusAt(x, y), ratio = radius / static_cast<float>(reach);
    if (radius < kSmallestDisc * static_cast<float>(std::max(width, height))) continue;
    // Light spread over a disc thins with its area, hence the square. A reach of 5 and a disc of
    // 20 make a ratio of 4 and a gain of 11.2.
    lamps.push_back({x, y, reach, std::clamp(kDiscLight * ratio * ratio, 1.0f, kMostGain)});
  }
  return lamps;
}

void shine(std::span<const Lamp> lamps, Field& light) {
  constexpr float kLamp = 0.6f;
  // Only rows that the field holds are touched, so strips of the light can be done apart from each
  // other.
  for (const auto& [x, y, reach, gain] : lamps)
    for (int row = std::max(y - reach, light.first); row < std::min(y + reach + 1, light.end); ++row)
      for (int column = std::max(x - reach, 0); column <= std::min(x + reach, light.width - 1); ++column) {
        float* pixel = light.row(row) + 4 * column;
        // Leaves the darker surroundings in the square as they are.
        if (std::max({pixel[0], pixel[1], pixel[2]}) < kLamp) continue;
        for (int c = 0; c < 3; ++c) pixel[c] = std::min(pixel[c] * gain, kMostGain);
      }
}

}  // namespace kelo::bokeh
