/*
 * Smooths a region of a plane of bytes by blending each block with a weighted mean of nearby
 * blocks whose surroundings look alike. The exported functions choose a search and share filter,
 * which widens the region by its margins and calls filterNonLocal. That checks that all compared
 * patches fit into the plane, then runs filterBlock over the blocks in parallel. There a BlockMean
 * gathers the visited displacements before blend divides by their weight. Results wait in a
 * separate block until every thread is done, because the plane is both input and output.
 */
#include "imagelib/filters/nonlocal_means.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/point.h"
#include "imagelib/filters/mask_level.h"
#include "imagelib/filters/reciprocal.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

constexpr int kPatch = 8;         // side of the neighbourhoods that are compared
constexpr int kSparseRadius = 3;  // how far the directed search gets
// The mean then gets at most a quarter: with keep 0, 64 * 256 / 255 = 64 of 256.
constexpr int kUnmasked = 64;     // the mask value of every block when there is no mask
constexpr int kOne = 256;

// From a scaled distance of patches to a weight.
const std::array<uint8_t, 256>& weightTable() {
  // Weights fall from 64 at distance 0 to 24 at 64 and 1 at 255, so every entry still counts for
  // something. The table is built at the first call and shared by all blocks.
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
    // The patch is centred on the block: a block of 4 has a margin of 2 on each side, a block of 8
    // is the patch itself.
    constexpr int kMargin = (kPatch - kSize) / 2;
    const int64_t offset = to.y * pitch_ + to.x;
    const uint8_t* patch = block_ - kMargin * pitch_ - kMargin;
    int difference = 0;
    for (int y = 0; y < kPatch; ++y, patch += pitch_)
      for (int x = 0; x < kPatch; ++x) difference += std::abs(patch[x] - patch[x + offset]);

    // The product is taken in 64 bits because a difference can reach 64 * 255 = 16320 before
    // scaling. With a scale of 256 a difference of 64 finds the weight 24; from a scaled distance
    // of 256 on, the block is left out of the mean.
    const int64_t scaled = int64_t{difference} * distanceScale_;
    if (scaled >> 8 < 256) add(block_ + offset, weights_[scaled >> 8]);
    return difference;
  }

  // Keeps kept / 256 of each pixel.
  void blend(int kept, uint8_t* out, int64_t outPitch) const {
    // Both searches visit displacement 0, which differs by nothing and adds a weight of 64, so the
    // divisor can't be 0.
    const float share = steppedReciprocal(static_cast<float>(weight_));
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x) {
        const int mean = static_cast<int>(static_cast<float>(sums_[y][x]) * share);
        // For kept 192, pixel 100 and mean 120 this is (19200 + 7680 + 128) >> 8 = 105.
        out[y * outPitch + x] =
            static_cast<uint8_t>((kept * block_[y * pitch_ + x] + (kOne - kept) * mean + kOne / 2) >> 8);
      }
  }

 private:
  void add(const uint8_t* pixels, int weight) {
    weight_ += weight;
    for (int y = 0; y < kSize; ++y, pixels += pitch_) addRow(pixels, weight, sums_[y]);
  }
  static void addRow(const uint8_t* __restrict pixels, int weight, int32_t* __restrict sums) {
    for (int x = 0; x < kSize; ++x) sums[x] += weight * pixels[x];
  }

  const std::array<uint8_t, 256>& weights_ = weightTable();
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
  // From a corner the search goes on around that corner: (1, 1) leads to (2, 2), (1, 2) and (2,
  // 1).
  if (std::abs(best.x) == std::abs(best.y))
    return {{{best.x + right, best.y + down}, {best.x, best.y + down}, {best.x + right, best.y}}};
  // From the upper or lower side it takes the three steps beyond: (0, -1) in ring 1 leads to (-1,
  // -2), (0, -2) and (1, -2).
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
    // Differences are compared within one call, so a ring's best step counts even if an earlier
    // ring had a closer one.
    int least = kUnlike;
    for (const Step step : steps) {
      const int difference = mean.visit(step);
      // The block itself differs by 0 and would win each time, which gives no direction. visit has
      // already added it to the mean.
      if ((step.x == 0 && step.y == 0) || difference >= least) continue;
      least = difference;
      best = step;
    }
  };
  visitAll(std::array<Step, 9>{{{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {0, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}});
  // Rings 1 and 2 lead to displacements of up to 3, the sparse radius. With the nine steps before,
  // a block takes 15 visits instead of the 49 of a full search.
  for (int ring = 1; ring < kSparseRadius; ++ring) visitAll(outward(best, ring));
}

template <int kSize>
void filterBlock(const NonLocalMeans& filter, const uint8_t* block, int64_t pitch, int maskValue, uint8_t* out,
                 int64_t outPitch) {
  // Blocks outside the mask still have to be copied, as the whole result later replaces the
  // region.
  if (maskValue <= 0) {
    for (int y = 0; y < kSize; ++y) std::copy_n(block + y * pitch, kSize, out + y * outPitch);
    return;
  }
  BlockMean<kSize> mean(block, pitch, filter.distanceScale);
  if (filter.search == NonLocalMeans::Search::kAll)
    searchAll(mean, filter.radius);
  else
    searchOutward(mean);
  // The mask scales the filtered share: keep 50 leaves 128 of 256, of which a mask value of 64
  // takes 64 * 128 / 255 = 32, so 224 parts of the pixel are kept.
  const int filtered = kOne - filter.keep * kOne / 100;
  mean.blend(kOne - maskValue * filtered / 255, out, outPitch);
}

// How far beyond a block's first pixel the search looks.
int64_t reachBefore(const NonLocalMeans& filter) { return (kPatch - filter.blockSize) / 2 + int64_t{filter.radius}; }
// Counted from the block's first pixel to the last pixel of the farthest patch. For blocks of 4
// and radius 3 the reach is 5 before and 8 after, for blocks of 8 it is 3 and 10.
int64_t reachAfter(const NonLocalMeans& filter) {
  return kPatch - 1 - (kPatch - filter.blockSize) / 2 + int64_t{filter.radius};
}

// Whether every patch that the search compares lies inside the plane.
bool hasRoom(const Plane& plane, const VRECT& region, const NonLocalMeans& filter) {
  // Where the last block starts, which may end past the region: from 10 to 31 in blocks of 8 it
  // starts at 26 and covers pixels up to 33.
  const auto lastBlock = [&](int first, int end) {
    return first + (end - 1 - first) / filter.blockSize * filter.blockSize;
  };
  return region.left >= reachBefore(filter) && region.top >= reachBefore(filter) &&
         lastBlock(region.left, region.right) + reachAfter(filter) < plane.width &&
         lastBlock(region.top, region.bottom) + reachAfter(filter) < plane.height;
}

}  // namespace

Status filterNonLocal(void* pool, Threads threads, const Plane& plane, const VRECT& region, const NonLocalMeans& filter,
                      const VBLK* mask, int maskTop) {
  const int size = filter.blockSize, width = widthOf(region), height = heightOf(region);
  if ((size != 4 && size != 8) || filter.radius < 0 || filter.distanceScale < 0 || filter.keep < 0)
    return Cause::kInvalid;
  // searchOutward has its reach built in and ignores filter.radius, but hasRoom measures with it,
  // so the two have to agree.
  if (filter.search == NonLocalMeans::Search::kOutward && filter.radius != kSparseRadius) return Cause::kInvalid;
  if (!hasRoom(plane, region, filter)) return Cause::kInvalid;
  // Keeping everything or an empty region is a success that leaves the plane as it was, though bad
  // arguments are still refused first.
  if (filter.keep > 99 || width < 1 || height < 1) return {};

  // Every block is made from unfiltered pixels, and the last ones may reach past the region.
  OwnedBlock filtered;
  // A block may start at the region's last pixel, so one more block size in each direction holds
  // whatever is written past the end.
  KELO_RETURN_IF_ERROR(filtered.create(pool, width + size, height + size));
  const Plane result = kelo::plane(*filtered), source = plane.part(region.left, region.top, width, height);
  const VBLK nothing = {};
  // A mask without data or size counts as no mask rather than as an error.
  const bool masked = mask && mask->pu8Data && mask->i32Width > 0 && mask->i32Height > 0;
  const MaskLevel level(masked ? *mask : nothing, width);
  const auto filterOne = size == 4 ? filterBlock<4> : filterBlock<8>;
  // Blocks are counted from `first`, so each share of rows has to begin at a multiple of the block
  // size, or blocks of neighbouring shares would overlap.
  parallelRows(threads, height, size, [&](int first, int end) {
    for (int y = first; y < end; y += size) {
      // The mask is read at the first pixel of each block and that value holds for the whole
      // block. Rows outside the mask take its nearest row.
      const uint8_t* maskRow = masked ? level.row(maskTop + y) : nullptr;
      for (int x = 0; x < width; x += size)
        filterOne(filter, source.row(y) + x, source.pitch, masked ? maskRow[level.column(x)] : kUnmasked,
                  result.row(y) + x, result.pitch);
    }
  });
  // Cuts off what the last blocks wrote past the region.
  copyPlane(result.part(0, 0, width, height), source);
  return {};
}

}  // namespace kelo

using namespace kelo;

namespace {

int32_t filter(const char* name, void* pool, VBLK* image, const VRECT* region, const VRECT* margins,
               const VRECT* placement, const VBLK* mask, const NonLocalMeans& how) {
  if (!image || !region || !margins || !placement || !image->pu8Data) return kNullArgument;
  // The region itself keeps a block's reach to the lower right border, whole blocks or not.
  if (region->right + reachAfter(how) >= image->i32Width || region->bottom + reachAfter(how) >= image->i32Height)
    return kInvalidValue;
  // Margins extend the region up and down, and negative ones count as 0.
  const int above = std::max(margins->top, 0), below = std::max(margins->bottom, 0);
  const VRECT rows = {region->left, region->top - above, region->right, region->bottom + below};
  // The mask's row moves up with the region: with placement->top 0 and a margin of 2 above, the
  // first row is -2, which MaskLevel clamps to 0.
  const Status status = filterNonLocal(pool, {}, plane(*image), rows, how, mask, placement->top - above);
  // A lack of memory is logged under the exported function's name; other failures are just
  // converted to a result.
  return static_cast<int32_t>(status == Cause::kNoMemory ? imageLog.failure(name, kOutOfMemory) : resultOf(status));
}

}  // namespace

// Compares every displacement in the square of the radius, so the cost grows with (2 * radius + 1)
// squared.
int32_t VFilter_NL_U8_Ext(void* pool, VBLK* image, const VRECT* region, const VRECT* margins, const VRECT* placement,
                          const VBLK* mask, int32_t blockSize, int32_t radius, int32_t distanceScale, int32_t keep) {
  return filter("VFilter_NL_U8_Ext", pool, image, region, margins, placement, mask,
                {NonLocalMeans::Search::kAll, blockSize, radius, distanceScale, keep});
}

// Follows the best direction instead of trying all displacements, and requires a radius of 3.
int32_t VFilter_SNL_U8_Ext(void* pool, VBLK* image, const VRECT* region, const VRECT* margins, const VRECT* placement,
                           const VBLK* mask, int32_t blockSize, int32_t radius, int32_t distanceScale, int32_t keep) {
  return filter("VFilter_SNL_U8_Ext", pool, image, region, margins, placement, mask,
                {NonLocalMeans::Search::kOutward, blockSize, radius, distanceScale, keep});
}
