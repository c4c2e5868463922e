// Non-local means: a block becomes the weighted mean of the blocks around it, each weighted by how alike its
// neighbourhood is.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/filters/mask_level.h"
#include "imagelib/filters/reciprocal.h"
#include "kelo/filters.h"

using namespace kelo;

namespace {

constexpr int kPatch = 8;         // side of the neighbourhoods that are compared
constexpr int kSparseRadius = 3;  // how far the directed search gets
constexpr int kUnmasked = 64;     // the mask value of every block when there is no mask
constexpr int kOne = 256;

// From a scaled distance of patches to a weight.
const std::array<uint8_t, 256>& weightTable() {
  static const std::array<uint8_t, 256> table = [] {
    std::array<uint8_t, 256> weights;
    for (int i = 0; i < 256; ++i) weights[i] = static_cast<uint8_t>(64 * std::exp(-i / 64.0) + 0.5);
    return weights;
  }();
  return table;
}

struct Step {
  int x = 0, y = 0;
};

// The mean that one block of kSize x kSize pixels is to become.
template <int kSize>
class BlockMean {
 public:
  BlockMean(const uint8_t* block, int64_t pitch, int distanceScale)
      : block_(block), pitch_(pitch), distanceScale_(distanceScale) {}

  // Adds the block at a displacement, and returns how much its neighbourhood differs.
  int visit(Step to) {
    constexpr int kMargin = (kPatch - kSize) / 2;
    const int64_t offset = to.y * pitch_ + to.x;
    const uint8_t* patch = block_ - kMargin * pitch_ - kMargin;
    int difference = 0;
    for (int y = 0; y < kPatch; ++y, patch += pitch_)
      for (int x = 0; x < kPatch; ++x) difference += std::abs(patch[x] - patch[x + offset]);

    const int64_t scaled = int64_t{difference} * distanceScale_;
    if (scaled >> 8 < 256) add(block_ + offset, weightTable()[scaled >> 8]);
    return difference;
  }

  // Keeps kept / 256 of each pixel.
  void blend(int kept, uint8_t* out, int64_t outPitch) const {
    const float share = steppedReciprocal(static_cast<float>(weight_));
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x) {
        const int mean = static_cast<int>(static_cast<float>(sums_[y][x]) * share);
        out[y * outPitch + x] =
            static_cast<uint8_t>((kept * block_[y * pitch_ + x] + (kOne - kept) * mean + kOne / 2) >> 8);
      }
  }

 private:
  void add(const uint8_t* pixels, int weight) {
    weight_ += weight;
    for (int y = 0; y < kSize; ++y, pixels += pitch_)
      for (int x = 0; x < kSize; ++x) sums_[y][x] += weight * pixels[x];
  }

  const uint8_t* block_;
  int64_t pitch_;
  int distanceScale_;
  int weight_ = 0;
  int32_t sums_[kSize][kSize] = {};
};

template <int kSize>
void searchAll(BlockMean<kSize>& mean, int radius) {
  for (int y = -radius; y <= radius; ++y)
    for (int x = -radius; x <= radius; ++x) mean.visit({x, y});
}

// The three displacements beyond the best one of the ring before.
std::array<Step, 3> outward(Step best, int ring) {
  const int right = best.x <= 0 ? -1 : 1, down = best.y <= 0 ? -1 : 1;
  if (std::abs(best.x) == std::abs(best.y))
    return {{{best.x + right, best.y + down}, {best.x, best.y + down}, {best.x + right, best.y}}};
  if (std::abs(best.y) == ring)
    return {{{best.x - 1, best.y + down}, {best.x, best.y + down}, {best.x + 1, best.y + down}}};
  return {{{best.x + right, best.y - 1}, {best.x + right, best.y}, {best.x + right, best.y + 1}}};
}

// Looks at the neighbours, then goes on in the direction of the one most alike.
template <int kSize>
void searchOutward(BlockMean<kSize>& mean) {
  constexpr int kUnlike = kSize * kSize * 255;
  Step best;
  const auto visitAll = [&](const auto& steps) {
    int least = kUnlike;
    for (const Step step : steps) {
      const int difference = mean.visit(step);
      if ((step.x == 0 && step.y == 0) || difference >= least) continue;
      least = difference;
      best = step;
    }
  };
  visitAll(std::array<Step, 9>{{{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {0, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}});
  for (int ring = 1; ring < kSparseRadius; ++ring) visitAll(outward(best, ring));
}

enum class Search { kAll, kOutward };

struct Settings {
  Search search;
  int radius, distanceScale, keep;
};

template <int kSize>
void filterBlock(const Settings& settings, const uint8_t* block, int64_t pitch, int maskValue, uint8_t* out,
                 int64_t outPitch) {
  const int filtered = kOne - settings.keep * kOne / 100;
  BlockMean<kSize> mean(block, pitch, settings.distanceScale);
  if (maskValue > 0) {
    if (settings.search == Search::kAll)
      searchAll(mean, settings.radius);
    else
      searchOutward(mean);
    mean.blend(kOne - maskValue * filtered / 255, out, outPitch);
    return;
  }
  for (int y = 0; y < kSize; ++y) std::copy_n(block + y * pitch, kSize, out + y * outPitch);
}

// Whether every patch that the search compares lies inside the image. The region itself keeps one pixel more.
bool hasRoom(const VBLK& image, const VRECT& region, int firstRow, int endRow, int blockSize, int radius) {
  const int margin = (kPatch - blockSize) / 2, reach = kPatch - 1 - margin + radius;
  const int lastBlock = firstRow + (endRow - 1 - firstRow) / blockSize * blockSize;
  return region.top - margin >= radius && region.left - margin >= radius && region.right + reach < image.i32Width &&
         region.bottom + reach < image.i32Height && firstRow - margin >= radius && lastBlock + reach < image.i32Height;
}

int32_t filter(const char* name, void* pool, VBLK* image, const VRECT* region, const VRECT* margins,
               const VRECT* placement, const VBLK* mask, int blockSize, const Settings& settings) {
  if (!image || !region || !margins || !placement || !image->pu8Data) return kNullArgument;
  if ((blockSize != 4 && blockSize != 8) || settings.radius < 0 || settings.distanceScale < 0 || settings.keep < 0)
    return kInvalidValue;
  if (settings.search == Search::kOutward && settings.radius != kSparseRadius) return kInvalidValue;
  const int above = std::max(margins->top, 0);
  const int firstRow = region->top - above, endRow = region->bottom + std::max(margins->bottom, 0);
  if (!hasRoom(*image, *region, firstRow, endRow, blockSize, settings.radius)) return kInvalidValue;
  const int width = region->right - region->left, height = endRow - firstRow;
  if (settings.keep > 99 || width < 1 || height < 1) return kOk;

  // Every block is made from unfiltered pixels, and the last ones may reach past the region.
  OwnedBlock filtered;
  if (filtered.create(pool, width + blockSize, height + blockSize) != kOk)
    return static_cast<int32_t>(imageLog.failure(name, kOutOfMemory));
  const Plane source = plane(*image), result = plane(*filtered);
  const VBLK nothing = {};
  const bool masked = mask && mask->pu8Data && mask->i32Width > 0 && mask->i32Height > 0;
  const MaskLevel level(masked ? *mask : nothing, width);
  for (int y = 0; y < height; y += blockSize) {
    const uint8_t* maskRow = masked ? level.row(placement->top - above + y) : nullptr;
    for (int x = 0; x < width; x += blockSize) {
      const uint8_t* block = source.row(firstRow + y) + region->left + x;
      const int maskValue = masked ? maskRow[level.column(x)] : kUnmasked;
      const auto filterOne = blockSize == 4 ? filterBlock<4> : filterBlock<8>;
      filterOne(settings, block, source.pitch, maskValue, result.row(y) + x, result.pitch);
    }
  }
  for (int y = 0; y < height; ++y) std::copy_n(result.row(y), width, source.row(firstRow + y) + region->left);
  return kOk;
}

}  // namespace

int32_t VFilter_NL_U8_Ext(void* pool, VBLK* image, const VRECT* region, const VRECT* margins, const VRECT* placement,
                          const VBLK* mask, int32_t blockSize, int32_t radius, int32_t distanceScale, int32_t keep) {
  return filter("VFilter_NL_U8_Ext", pool, image, region, margins, placement, mask, blockSize,
                {Search::kAll, radius, distanceScale, keep});
}

int32_t VFilter_SNL_U8_Ext(void* pool, VBLK* image, const VRECT* region, const VRECT* margins, const VRECT* placement,
                           const VBLK* mask, int32_t blockSize, int32_t radius, int32_t distanceScale, int32_t keep) {
  return filter("VFilter_SNL_U8_Ext", pool, image, region, margins, placement, mask, blockSize,
                {Search::kOutward, radius, distanceScale, keep});
}
