#include <algorithm>
#include <atomic>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "kelo/blend.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

constexpr int kFactor = 4;

// Line k of a plane enlarged by four, the first pixels on each other, times 4: the rows' share is in it, the columns'
// is not.
void blendRows(ConstPlane low, int row, uint16_t* line) {
  const int upper = std::min(row / kFactor, low.height - 1), lower = std::min(upper + 1, low.height - 1);
  const int weight = row % kFactor;
  const uint8_t *a = low.row(upper), *b = low.row(lower);
  for (int x = 0; x < low.width; ++x) line[x] = static_cast<uint16_t>((kFactor - weight) * a[x] + weight * b[x]);
}

template <int kChannels>
void addEdit(const uint8_t* source, const uint16_t* before, const uint16_t* after, int lowSamples, uint8_t* out) {
  const auto enlarged = [](const uint16_t* line, int x, int next, int phase) {
    return ((kFactor - phase) * line[x] + phase * line[next] + 8) >> 4;
  };
  for (int x = 0; x < lowSamples; x += kChannels) {
    const int step = x + kChannels < lowSamples ? kChannels : 0;  // the last column repeats
    for (int phase = 0; phase < kFactor; ++phase)
      for (int k = 0; k < kChannels; ++k) {
        const int i = kFactor * x + phase * kChannels + k, low = x + k;
        out[i] =
            saturateU8(source[i] - enlarged(before, low, low + step, phase) + enlarged(after, low, low + step, phase));
      }
  }
}

// `firstRow` is the enlarged row that the source begins at.
template <int kChannels>
void rebuildPlane(ConstPlane source, ConstPlane before, ConstPlane after, int firstRow, uint16_t* lines,
                  Plane destination) {
  uint16_t *beforeLine = lines, *afterLine = lines + before.width;
  for (int y = 0; y < source.height; ++y) {
    blendRows(before, firstRow + y, beforeLine);
    blendRows(after, firstRow + y, afterLine);
    addEdit<kChannels>(source.row(y), beforeLine, afterLine, before.width, destination.row(y));
  }
}

int64_t rebuildAnyFactor(void* pool, const VImage& source, const VImage& before, const VImage& after, int lowRow,
                         uint32_t mode, const VImage& destination) {
  if (source.u32PixelArrayFormat != kPixelNV21) return imageLog.failure("VImgRebuild", kFormatMismatch);
  const int factor = source.i32Width / before.i32Width;
  const int64_t rows = int64_t{factor} * before.i32Height, firstRow = int64_t{factor} * lowRow;
  if (lowRow < 0 || firstRow + source.i32Height > rows) return imageLog.failure("VImgRebuild", kInvalidValue);

  OwnedImage enlarged[2];
  for (int i = 0; i < 2; ++i) {
    int64_t result = enlarged[i].create(pool, int64_t{source.i32Width}, rows, int64_t{kPixelNV21});
    if (result == kOk) result = VImgResize(pool, i ? &after : &before, enlarged[i].get(), mode);
    if (result != kOk) return imageLog.failure("VImgRebuild", result);
  }
  for (int i = 0; i < 2; ++i) {
    const Plane from = plane(source, i), to = plane(destination, i);
    const int offset = static_cast<int>(firstRow) >> i;
    for (int y = 0; y < from.height; ++y) {
      const uint8_t *in = from.row(y), *old = plane(*enlarged[0], i).row(offset + y),
                    *edited = plane(*enlarged[1], i).row(offset + y);
      uint8_t* out = to.row(y);
      for (int x = 0; x < from.width; ++x) out[x] = saturateU8(in[x] - old[x] + edited[x]);
    }
  }
  return kOk;
}

bool sameKind(const VImage& a, const VImage& b) {
  return a.i32Width == b.i32Width && a.i32Height == b.i32Height && a.u32PixelArrayFormat == b.u32PixelArrayFormat;
}

int64_t rebuild(void* pool, const VImage* source, const VImage* before, const VImage* after, int64_t lowRow,
                uint32_t mode, VImage* destination) {
  for (const VImage* image : {source, before, after, const_cast<const VImage*>(destination)})
    if (!image || !image->ppu8Plane[0]) return kNullArgument;
  if (source->i32Width < 1 || source->i32Height < 1 || before->i32Width < 1 || before->i32Height < 1)
    return kInvalidValue;
  if (!sameKind(*before, *after) || !sameKind(*source, *destination)) return kInvalidValue;
  if (source->i32Width == kFactor * before->i32Width && mode == kResizeBilinear &&
      source->u32PixelArrayFormat == kPixelNV21)
    return VImageRebuild_Bilinear_NV21_NEON(source, before, after, destination, lowRow, nullptr);
  if (source->i32Width < before->i32Width) return kInvalidValue;
  return rebuildAnyFactor(pool, *source, *before, *after, static_cast<int>(lowRow), mode, *destination);
}

}  // namespace

// A strip reads only its own rows of the frame, so none has to wait for its neighbours; they may wait for its word.
int64_t VImgRebuild(void* pool, const VImage* source, const VImage* before, const VImage* after, int64_t lowRow,
                    uint32_t mode, VImage* destination, VSTRIPSYNC* sync) {
  if (sync && (sync->i64Index < 0 || sync->i64Index >= sync->i64Count))
    return imageLog.failure("VImgRebuild", kInvalidValue);
  const int64_t result = rebuild(pool, source, before, after, lowRow, mode, destination);
  if (sync) std::atomic_ref(sync->pi64Done[sync->i64Index]).store(1);
  return result;
}

int64_t VImageRebuild_Bilinear_NV21_NEON(const VImage* source, const VImage* before, const VImage* after,
                                         VImage* destination, int64_t lowRow, VSTRIPSYNC*) {
  const OwnedBuffer<uint16_t> lines(nullptr, 2 * int64_t{before->i32Width}, "VImageRebuild_Bilinear_NV21_NEON");
  if (!lines) return imageLog.allocationFailure(4 * int64_t{before->i32Width});
  const int firstRow = kFactor * static_cast<int>(std::clamp<int64_t>(lowRow, 0, before->i32Height));
  rebuildPlane<1>(plane(*source, 0), plane(*before, 0), plane(*after, 0), firstRow, lines.get(),
                  plane(*destination, 0));
  rebuildPlane<2>(plane(*source, 1), plane(*before, 1), plane(*after, 1), kFactor * (firstRow / kFactor / 2),
                  lines.get(), plane(*destination, 1));
  return kOk;
}
