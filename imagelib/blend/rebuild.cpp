#include "imagelib/blend/rebuild.h"

#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr int kFactor = 4;

// A row of the enlarged plane before its columns are enlarged, times 4. The last pixel comes twice.
template <int kChannels>
void blendRows(ConstPlane low, int row, uint16_t* __restrict line) {
  const int upper = std::min(row / kFactor, low.height - 1), lower = std::min(upper + 1, low.height - 1);
  const int weight = row % kFactor;
  const uint8_t *a = low.row(upper), *b = low.row(lower);
  for (int x = 0; x < low.width; ++x) line[x] = static_cast<uint16_t>((kFactor - weight) * a[x] + weight * b[x]);
  std::copy_n(line + low.width - kChannels, kChannels, line + low.width);
}

// What the edit adds to each sample of an enlarged row. The columns of both lines lie between their neighbours in
// quarters.
template <int kChannels>
void enlargeEdit(const uint16_t* __restrict before, const uint16_t* __restrict after, int lowSamples,
                 int16_t* __restrict edit) {
  const auto enlarged = [](const uint16_t* line, int phase) {
    return static_cast<uint16_t>((kFactor - phase) * line[0] + phase * line[kChannels] + 8) >> 4;
  };
  for (int x = 0; x < lowSamples / kChannels; ++x)
    for (int phase = 0; phase < kFactor; ++phase)
      for (int k = 0; k < kChannels; ++k) {
        const int low = kChannels * x + k;
        edit[kChannels * (kFactor * x + phase) + k] =
            static_cast<int16_t>(enlarged(after + low, phase) - enlarged(before + low, phase));
      }
}

void addEdit(const uint8_t* source, const int16_t* __restrict edit, int samples, uint8_t* out) {
#pragma GCC ivdep
  for (int x = 0; x < samples; ++x) out[x] = saturateU8(source[x] + edit[x]);
}

// `firstRow` is the enlarged row that the source begins at.
template <int kChannels>
Status rebuildPlane(Threads threads, ConstPlane source, ConstPlane before, ConstPlane after, int firstRow,
                    Plane destination) {
  return parallelRows(threads, source.height, 1, [&](int first, int end) -> Status {
    const int64_t lineLength = int64_t{before.width} + kChannels;
    const OwnedBuffer<uint16_t> lines(nullptr, 2 * lineLength, "VImageRebuild_Bilinear_NV21_NEON");
    const OwnedBuffer<int16_t> edit(nullptr, source.width, "VImageRebuild_Bilinear_NV21_NEON");
    if (!lines || !edit) return imageLog.allocationFailure(4 * lineLength + 2 * int64_t{source.width});
    uint16_t *beforeLine = lines.get(), *afterLine = beforeLine + lineLength;
    for (int y = first; y < end; ++y) {
      blendRows<kChannels>(before, firstRow + y, beforeLine);
      blendRows<kChannels>(after, firstRow + y, afterLine);
      enlargeEdit<kChannels>(beforeLine, afterLine, before.width, edit.get());
      addEdit(source.row(y), edit.get(), source.width, destination.row(y));
    }
    return {};
  });
}

Status rebuildFourfold(Threads threads, const VImage& source, const VImage& before, const VImage& after, int64_t lowRow,
                       const VImage& destination) {
  const int firstRow = kFactor * static_cast<int>(std::clamp<int64_t>(lowRow, 0, before.i32Height));
  const Status status =
      rebuildPlane<1>(threads, plane(source), plane(before), plane(after), firstRow, plane(destination));
  KELO_RETURN_IF_ERROR(status);
  return rebuildPlane<2>(threads, plane(source, 1), plane(before, 1), plane(after, 1), firstRow / 2,
                         plane(destination, 1));
}

Status rebuildAnyFactor(void* pool, Threads threads, const VImage& source, const VImage& before, const VImage& after,
                        int lowRow, uint32_t mode, const VImage& destination) {
  constexpr char kName[] = "VImgRebuild";
  if (source.u32PixelArrayFormat != kPixelNV21) return imageLog.failure(kName, Cause::kUnsupported);
  const int factor = source.i32Width / before.i32Width;
  const int64_t rows = int64_t{factor} * before.i32Height, firstRow = int64_t{factor} * lowRow;
  if (lowRow < 0 || firstRow + source.i32Height > rows) return imageLog.failure(kName, Cause::kInvalid);

  OwnedImage enlarged[2];
  for (int i = 0; i < 2; ++i) {
    Status status = enlarged[i].create(pool, source.i32Width, rows, kPixelNV21);
    if (status.ok()) status = resizeImage(i ? after : before, *enlarged[i], mode);
    if (!status.ok()) return imageLog.failure(kName, status);
  }
  for (int i = 0; i < 2; ++i) {
    const Plane from = plane(source, i), to = plane(destination, i);
    const int offset = static_cast<int>(firstRow) >> i;
    parallelRows(threads, from.height, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) {
        const uint8_t *in = from.row(y), *old = plane(*enlarged[0], i).row(offset + y),
                      *edited = plane(*enlarged[1], i).row(offset + y);
        uint8_t* out = to.row(y);
        for (int x = 0; x < from.width; ++x) out[x] = saturateU8(in[x] - old[x] + edited[x]);
      }
    });
  }
  return {};
}

bool sameKind(const VImage& a, const VImage& b) {
  return a.i32Width == b.i32Width && a.i32Height == b.i32Height && a.u32PixelArrayFormat == b.u32PixelArrayFormat;
}

// 2 x 2 pixels share their chroma.
bool hasBlocks(const VImage& image) {
  return image.i32Width >= 2 && image.i32Height >= 2 && image.i32Width % 2 == 0 && image.i32Height % 2 == 0;
}

}  // namespace

Status rebuild(void* pool, Threads threads, const VImage& source, const VImage& before, const VImage& after, int lowRow,
               uint32_t mode, const VImage& destination) {
  if (!hasBlocks(source) || !hasBlocks(before)) return Cause::kInvalid;
  if (!sameKind(before, after) || !sameKind(source, destination)) return Cause::kInvalid;
  if (source.i32Width == kFactor * before.i32Width && mode == kResizeBilinear &&
      source.u32PixelArrayFormat == kPixelNV21)
    return rebuildFourfold(threads, source, before, after, lowRow, destination);
  if (source.i32Width < before.i32Width) return Cause::kInvalid;
  return rebuildAnyFactor(pool, threads, source, before, after, lowRow, mode, destination);
}

}  // namespace kelo

using namespace kelo;

// A strip reads only its own rows of the frame, so none has to wait for its neighbours.
int64_t VImgRebuild(void* pool, const VImage* source, const VImage* before, const VImage* after, int64_t lowRow,
                    uint32_t mode, VImage* destination, VSTRIPSYNC* sync) {
  const StripWord word(sync);
  if (!word.isValid()) return imageLog.failure("VImgRebuild", kInvalidValue);
  for (const VImage* image : {source, before, after, const_cast<const VImage*>(destination)})
    if (!image || !image->ppu8Plane[0]) return kNullArgument;
  return resultOf(rebuild(pool, {}, *source, *before, *after, saturate<int>(lowRow), mode, *destination));
}

int64_t VImageRebuild_Bilinear_NV21_NEON(const VImage* source, const VImage* before, const VImage* after,
                                         VImage* destination, int64_t lowRow, VSTRIPSYNC*) {
  if (source->i32Width != kFactor * before->i32Width) return kInvalidValue;
  return resultOf(rebuild(nullptr, {}, *source, *before, *after, saturate<int>(lowRow), kResizeBilinear, *destination));
}
