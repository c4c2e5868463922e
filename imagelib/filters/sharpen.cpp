// Sharpening of a pyramid's detail: fine differences grow, coarse ones stay, and a mask protects what it covers.
#include "imagelib/filters/sharpen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/point.h"
#include "imagelib/base/saturate.h"
#include "kelo/filters.h"

using namespace kelo;

// Tabulates a gain for each magnitude from 0 to 128, in 32nds. Growth rises with the square up to
// 3, jumps to its peak of 208 at 4 and then decays; magnitude 128 gets none. At strength 200,
// magnitude 3 has growth 143, so its gain is (28600 >> 8) + 32 = 143, and a detail of 3 becomes
// 429 >> 5 = 13.
DetailSharpener::DetailSharpener(int64_t strength) {
  for (int i = 0; i < kMagnitudes; ++i) {
    const double growth = i < 4 ? 255.0 * i * i / 16 : i < kMagnitudes - 1 ? 255 * std::exp(-0.05 * i) : 0;
    gains_[i] = static_cast<int>((static_cast<int>(growth) * strength) >> 8) + 32;
  }
}

namespace {

// Both entry points return at once on anything but kOk, so a strength of zero leaves the
// destination unwritten.
int64_t check(const void* source, const void* destination, const VRECT* block, int64_t pitch, int64_t strength) {
  if (!source || !destination || !block) return kNullArgument;
  if (pitch < 1 || strength < 0) return kInvalidValue;
  return strength == 0 ? kDisabled : kOk;
}

// The mask's values along a row of the block, stretched from the region that the mask covers; zeros without a mask.
class Protection {
 public:
  // Unless the mask, region and neighbours are all usable, `mask_` stays null and the line keeps
  // its zeros, which means full sharpening. A set `mask_` therefore implies that the other two
  // pointers are set. An empty block still asks for one byte.
  Protection(void* pool, const VRECT& block, const VBLK* mask, const VRECT* region, const VRECT* neighbours,
             const char* tag)
      : block_(block), line_(pool, std::max(widthOf(block), 1), tag) {
    if (line_) std::fill_n(line_.get(), std::max(widthOf(block), 1), uint8_t{0});
    if (!mask || !mask->pu8Data || !region || !neighbours || mask->i32Width < 1 || mask->i32Height < 1) return;
    mask_ = mask;
    region_ = region;
    neighbours_ = neighbours;
    const int64_t width = int64_t{region->right} - region->left;
    // Mask columns per region column, with 15 fraction bits. A mask of 10 over a region of 20
    // gives 16384, so column 5 reads 81920 >> 15 = 2.
    step_ = width ? (int64_t{mask->i32Width} << 15) / width : 0;
  }
  explicit operator bool() const { return static_cast<bool>(line_); }

  // Rows of a neighbour above or below are sharpened along, where there is one.
  int firstRow(int overlap) const { return block_.top - (mask_ && neighbours_->top > 0 ? overlap : 0); }
  int endRow(int overlap) const { return block_.bottom + (mask_ && neighbours_->bottom > 0 ? overlap : 0); }

  int64_t step() const { return step_; }
  // Like step(), this comes from the widths, yet the callers scale rows with it too. The mask must
  // therefore cover the region at the same scale in both directions.
  float ratio() const {
    const int width = mask_ ? region_->right - region_->left : 0;
    return width ? static_cast<float>(mask_->i32Width) / static_cast<float>(width) : 0;
  }

  // maskRow(y) names the mask's row for a row of the region.
  template <class MaskRow>
  const uint8_t* row(int y, MaskRow&& maskRow) {
    if (!mask_) return line_.get();
    // The clamp also serves overlap rows, which can lie beyond the region that the mask covers.
    const int64_t at = std::clamp<int64_t>(maskRow(int64_t{region_->top} + y - block_.top), 0, mask_->i32Height - 1);
    // Neighbouring rows often share a mask row, and the line is then still filled. The initial -1
    // matches no clamped row, so the first call fills it.
    if (at == filledFrom_) return line_.get();
    filledFrom_ = at;
    const uint8_t* values = mask_->pu8Data + at * mask_->i32Pitch;
    for (int64_t x = 0; x < widthOf(block_); ++x)
      line_[x] = values[std::clamp<int64_t>((x * step_) >> 15, 0, mask_->i32Width - 1)];
    return line_.get();
  }

 private:
  // The block, mask, region and neighbours are referred to, not copied, and must outlive this
  // object.
  const VRECT& block_;
  const VBLK* mask_ = nullptr;
  const VRECT* region_ = nullptr;
  const VRECT* neighbours_ = nullptr;
  int64_t step_ = 0, filledFrom_ = -1;
  OwnedBuffer<uint8_t> line_;
};

// Divides by 255.
int8_t mixExactly(int detail, int sharpened, int mask) {
  // Mask 255 keeps the detail and 0 takes the sharpened value. Detail 4, sharpened 30 and mask 100
  // give 5050 / 255 = 19.
  return saturate<int8_t>((mask * detail + sharpened * (255 - mask)) / 255);
}

// Divides by 256.
int8_t mixRoughly(const DetailSharpener& sharpen, int detail, int mask) {
  // Under mask 255 the added 128 makes up for dividing by 256: -100 gives -25372 >> 8 = -100. Only
  // -128 changes, to -127.
  return saturate<int8_t>((sharpen(detail) * (255 - mask) + mask * detail + 128) >> 8);
}

}  // namespace

int64_t VGlobalSharpenBlock(void* pool, const uint8_t* source, uint8_t* destination, int64_t pitch, const VRECT* block,
                            const VBLK* mask, const VRECT* region, const VRECT* neighbours, int64_t strength) {
  if (const int64_t result = check(source, destination, block, pitch, strength); result != kOk) return result;
  Protection protection(pool, *block, mask, region, neighbours, "VGlobalSharpenBlock");
  if (!protection) return resultOf(imageLog.allocationFailure(int64_t{block->right} - block->left));
  // The cap keeps the gains, and their products with detail and mask, within an int.
  const DetailSharpener sharpen(std::min<int64_t>(strength, INT16_MAX));
  for (int y = protection.firstRow(1); y < protection.endRow(1); ++y) {
    const uint8_t* masks = protection.row(y, [&](int64_t row) { return (row * protection.step()) >> 15; });
    for (int x = block->left; x < block->right; ++x) {
      // Details are signed values stored as bytes, so 0xFF means -1.
      const int detail = static_cast<int8_t>(source[y * pitch + x]);
      destination[y * pitch + x] = static_cast<uint8_t>(mixExactly(detail, sharpen(detail), masks[x - block->left]));
    }
  }
  return kOk;
}

int64_t VGlobalSharpenBlock_EXT(void* pool, const uint8_t* source, uint8_t* destination, int64_t pitch,
                                const VRECT* block, const VBLK* mask, const VRECT* region, const VRECT* neighbours,
                                uint32_t overlap, int64_t strength) {
  if (const int64_t result = check(source, destination, block, pitch, strength); result != kOk) return result;
  Protection protection(pool, *block, mask, region, neighbours, "VGlobalSharpenBlock_EXT");
  if (!protection) return resultOf(imageLog.allocationFailure(int64_t{block->right} - block->left));
  // Only the low byte of the strength counts: 300 acts as 44.
  const DetailSharpener sharpen(strength & 255);
  // Without the limit, a large overlap would turn negative as an int.
  const int rows = static_cast<int>(std::min<uint32_t>(overlap, INT32_MAX / 2));
  const int first = protection.firstRow(rows), end = protection.endRow(rows);
  for (int y = first; y < end; ++y) {
    const uint8_t* masks = protection.row(
        y, [&](int64_t row) { return static_cast<int64_t>(protection.ratio() * static_cast<float>(row)); });
    const uint8_t* from = source + y * pitch + block->left;
    uint8_t* to = destination + y * pitch + block->left;
    for (int x = 0; x < block->right - block->left; ++x)
      to[x] = static_cast<uint8_t>(mixRoughly(sharpen, static_cast<int8_t>(from[x]), masks[x]));
  }
  return kOk;
}
