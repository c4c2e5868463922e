/*
 * Adds the difference between two reduced NV21 images to a larger frame, which so keeps the detail
 * that the reduced ones lack. rebuild checks the sizes and pixels and then chooses: a bilinear
 * enlargement by exactly four is computed piece by piece in stack buffers, while the rest enlarges
 * both images whole into owned memory. Both ways write a sample from the source's sample at the
 * same place, so a frame can be rebuilt in place. The exported functions turn the status into a
 * result code, and VImgRebuild also reports the end of a strip.
 */
#include "imagelib/blend/rebuild.h"

#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/vector_loop.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr int kFactor = 4;

// Pieces of a row that are rebuilt at a time, in reduced samples: what they need fits the stack.
constexpr int kPiece = 512;

// `count` samples of a row of the enlarged plane from `left` on, before its columns are enlarged, times 4. The plane's
// last pixel comes twice.
template <int kChannels>
void blendRows(ConstPlane low, int row, int left, int count, uint16_t* __restrict line) {
  // Both rows are clamped, so beyond the last reduced row that row counts alone. Row 6 lies
  // between rows 1 and 2 with weight 2: samples of 10 and 30 give 2 * 10 + 2 * 30 = 80, which is
  // 20 times 4.
  const int upper = std::min(row / kFactor, low.height - 1), lower = std::min(upper + 1, low.height - 1);
  const int weight = row % kFactor;
  const uint8_t *a = low.row(upper) + left, *b = low.row(lower) + left;
  // Callers ask for one pixel more than the piece has, as the right neighbour of its last one. At
  // the plane's edge that pixel doesn't exist, and the loop after next repeats the same channel of
  // the pixel before.
  const int known = std::min(count, low.width - left);
  for (int x = 0; x < known; ++x) line[x] = static_cast<uint16_t>((kFactor - weight) * a[x] + weight * b[x]);
  for (int x = known; x < count; ++x) line[x] = line[x - kChannels];
}

// What the edit adds to each sample of an enlarged row. The columns of both lines lie between their neighbours in
// quarters.
template <int kChannels>
void enlargeEdit(const uint16_t* __restrict before, const uint16_t* __restrict after, int lowSamples,
                 int16_t* __restrict edit) {
  // The weights of both directions add up to 16, so 8 rounds, and the sum stays within 16 bits.
  // Lines of 40 and 80, samples of 10 and 20, give (3 * 40 + 80 + 8) >> 4 = 13 in phase 1.
  const auto enlarged = [](const uint16_t* line, int phase) {
    return static_cast<uint16_t>((kFactor - phase) * line[0] + phase * line[kChannels] + 8) >> 4;
  };
  for (int x = 0; x < lowSamples / kChannels; ++x)
    for (int phase = 0; phase < kFactor; ++phase)
      for (int k = 0; k < kChannels; ++k) {
        const int low = kChannels * x + k;
        // Either enlargement is rounded before the subtraction, so where the two images agree the
        // edit is exactly 0 and the frame stays as it is.
        edit[kChannels * (kFactor * x + phase) + k] =
            static_cast<int16_t>(enlarged(after + low, phase) - enlarged(before + low, phase));
      }
}

// `source` and `out` may be the same row, so unlike `edit` they carry no __restrict. The edit lies
// within -255 to 255 and the sum is cut to a byte at the end.
void addEdit(const uint8_t* source, const int16_t* __restrict edit, int samples, uint8_t* out) {
  KELO_VECTOR_LOOP
  for (int x = 0; x < samples; ++x) out[x] = saturateU8(source[x] + edit[x]);
}

// `firstRow` is the enlarged row that the source begins at.
template <int kChannels>
void rebuildPlane(Threads threads, ConstPlane source, ConstPlane before, ConstPlane after, int firstRow,
                  Plane destination) {
  parallelRows(threads, source.height, 1, [&](int first, int end) {
    // The buffers belong to one call of the lambda, so threads don't share them. The extra pixel
    // is the right neighbour that enlargeEdit reads behind the piece.
    uint16_t beforeLine[kPiece + kChannels], afterLine[kPiece + kChannels];
    int16_t edit[kFactor * kPiece];
    for (int y = first; y < end; ++y)
      for (int left = 0; left < before.width; left += kPiece) {
        // Counted in reduced samples: a frame 2,096 wide has 524 of them and takes pieces of 512
        // and 12.
        const int count = std::min(before.width - left, kPiece);
        blendRows<kChannels>(before, firstRow + y, left, count + kChannels, beforeLine);
        blendRows<kChannels>(after, firstRow + y, left, count + kChannels, afterLine);
        enlargeEdit<kChannels>(beforeLine, afterLine, count, edit);
        addEdit(source.row(y) + kFactor * left, edit, kFactor * count, destination.row(y) + kFactor * left);
      }
  });
}

void rebuildFourfold(Threads threads, const VImage& source, const VImage& before, const VImage& after, int64_t lowRow,
                     const VImage& destination) {
  // A row out of range is clamped here and not refused, which also keeps the product small. From
  // the image's end on, blendRows repeats the last row.
  const int firstRow = kFactor * static_cast<int>(std::clamp<int64_t>(lowRow, 0, before.i32Height));
  rebuildPlane<1>(threads, plane(source), plane(before), plane(after), firstRow, plane(destination));
  // Chroma has half the rows, and firstRow is a multiple of 4, so the half is exact. A lowRow of 3
  // starts at luma row 12 and chroma row 6, midway between reduced chroma rows 1 and 2.
  rebuildPlane<2>(threads, plane(source, 1), plane(before, 1), plane(after, 1), firstRow / 2, plane(destination, 1));
}

Status rebuildAnyFactor(void* pool, Threads threads, const VImage& source, const VImage& before, const VImage& after,
                        int lowRow, uint32_t mode, const VImage& destination) {
  constexpr char kName[] = "VImgRebuild";
  if (source.u32PixelArrayFormat != kPixelNV21) return imageLog.failure(kName, Cause::kUnsupported);
  const int factor = source.i32Width / before.i32Width;
  // 64 bits, because lowRow may be as large as an int gets.
  const int64_t rows = int64_t{factor} * before.i32Height, firstRow = int64_t{factor} * lowRow;
  if (lowRow < 0 || firstRow + source.i32Height > rows) return imageLog.failure(kName, Cause::kInvalid);

  // The reduced images are enlarged whole even if the source is a strip of the frame; firstRow
  // then finds the strip's rows in them. The first is `before`, the second `after`.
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
        // Saturates once, after both steps: 250 - 240 + 250 is 260 and becomes 255.
        for (int x = 0; x < from.width; ++x) out[x] = saturateU8(in[x] - old[x] + edited[x]);
      }
    });
  }
  return {};
}

// The heights aren't compared, since the source may be a strip of what the reduced images show.
bool isFourfold(const VImage& source, const VImage& before, uint32_t mode) {
  return source.i32Width == kFactor * before.i32Width && mode == kResizeBilinear &&
         source.u32PixelArrayFormat == kPixelNV21;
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
  // Even sizes of at least 2 also keep the widths that are divided by later above 0.
  if (!hasBlocks(source) || !hasBlocks(before)) return Cause::kInvalid;
  if (!sameKind(before, after) || !sameKind(source, destination)) return Cause::kInvalid;
  for (const VImage* image : {&source, &before, &after, &destination})
    if (!hasPixels(*image)) return Cause::kMissing;
  if (isFourfold(source, before, mode)) {
    rebuildFourfold(threads, source, before, after, lowRow, destination);
    return {};
  }
  // A source narrower than the reduced image would make the factor 0.
  if (source.i32Width < before.i32Width) return Cause::kInvalid;
  return rebuildAnyFactor(pool, threads, source, before, after, lowRow, mode, destination);
}

}  // namespace kelo

using namespace kelo;

// A strip reads only its own rows of the frame, so none has to wait for its neighbours. Callers fill the record of the
// strips only for frames that are rebuilt in place by other factors than 4.
int64_t VImgRebuild(void* pool, const VImage* source, const VImage* before, const VImage* after, int64_t lowRow,
                    uint32_t mode, VImage* destination, VSTRIPSYNC* sync) {
  for (const VImage* image : {source, before, after, const_cast<const VImage*>(destination)})
    if (!image || !image->ppu8Plane[0]) return kNullArgument;
  // Equal first planes mean that the frame is rebuilt in place. In the other cases the record is
  // replaced by null and so isn't read.
  const bool hasStrips = source->ppu8Plane[0] == destination->ppu8Plane[0] && !isFourfold(*source, *before, mode);
  // Its destructor runs after the rebuild, on failure too, so a valid strip is reported as done on
  // each way out from here.
  const StripWord word(hasStrips ? sync : nullptr);
  if (!word.isValid()) return imageLog.failure("VImgRebuild", kInvalidValue);
  // lowRow is saturated and not cut to an int, so a huge value can't wrap into the valid range.
  return resultOf(rebuild(pool, {}, *source, *before, *after, saturate<int>(lowRow), mode, *destination));
}

int64_t VImageRebuild_Bilinear_NV21_NEON(const VImage* source, const VImage* before, const VImage* after,
                                         VImage* destination, int64_t lowRow, VSTRIPSYNC*) {
  // With this width and the bilinear mode, NV21 frames take the fourfold way, which needs no
  // record of strips.
  if (source->i32Width != kFactor * before->i32Width) return kInvalidValue;
  return resultOf(rebuild(nullptr, {}, *source, *before, *after, saturate<int>(lowRow), kResizeBilinear, *destination));
}
