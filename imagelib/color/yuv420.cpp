/*
 * Converts between pixels of 8-bit colours and images whose chroma is shared by blocks of 2 by 2
 * pixels. The templates fromYuv420 and toYuv420 hold the two loops, and small types for pixels and
 * chroma tell them how to load and store a vector or a single value. In each pair of rows, vectors
 * go as far as whole ones fit and plain integers do the remaining blocks. The functions at the end
 * choose the types, from an image's format or from a template argument, and check sizes where a
 * conversion demands it.
 */
#include "imagelib/color/yuv420.h"

#include <algorithm>

#include "imagelib/base/interleave.h"
#include "imagelib/base/log.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/base/saturate.h"
#include "imagelib/color/color_model.h"
#include "kelo/color.h"

// Highway compiles what lies between this and HWY_AFTER_NAMESPACE for the instructions of its
// target, so code that uses vectors has to stay inside.
HWY_BEFORE_NAMESPACE();
namespace kelo {
namespace {

// A vector of bytes holds a part of one row. Its 16-bit lanes are the pairs of columns that share a chroma sample; its
// 32-bit lanes hold two such pairs.
constexpr auto kBytes = kByteVector;
constexpr hn::Repartition<uint16_t, decltype(kBytes)> kPairs;
constexpr hn::Repartition<int16_t, decltype(kBytes)> kShorts;
constexpr hn::Repartition<int32_t, decltype(kBytes)> kInts;
// The loops advance by this constant, so it must equal the number of bytes that a load or store
// really moves.
constexpr int kColumns = hn::MaxLanes(kBytes);

using Bytes = ByteVector;
using Pairs = hn::Vec<decltype(kPairs)>;
using Shorts = hn::Vec<decltype(kShorts)>;

// Computes like an int, so that vectors and single blocks share their formulas.
struct Ints {
  hn::Vec<decltype(kInts)> lanes;

  Ints(hn::Vec<decltype(kInts)> value) : lanes(value) {}
  // Not explicit, so that a formula can mix vectors with plain integer constants.
  Ints(int value) : lanes(hn::Set(kInts, value)) {}
};
Ints operator+(Ints a, Ints b) { return hn::Add(a.lanes, b.lanes); }
Ints operator-(Ints a, Ints b) { return hn::Sub(a.lanes, b.lanes); }
Ints operator*(Ints a, Ints b) { return hn::Mul(a.lanes, b.lanes); }
// The lanes are signed, so negative values round down, as they do when an int is shifted.
Ints operator>>(Ints a, int bits) { return hn::ShiftRightSame(a.lanes, bits); }
Ints min(Ints a, Ints b) { return hn::Min(a.lanes, b.lanes); }

// The first of two columns is the low byte of its pair: the bytes 10 and 20 form 0x140A, of which
// the mask leaves 10 and the shift in oddBytes 20.
Pairs evenBytes(Bytes row) { return hn::And(hn::BitCast(kPairs, row), hn::Set(kPairs, 0xFF)); }
Pairs oddBytes(Bytes row) { return hn::ShiftRight<8>(hn::BitCast(kPairs, row)); }
// Even values must be below 256, or their upper bits would mix with the odd column.
Bytes joinBytes(Pairs even, Pairs odd) { return hn::BitCast(kBytes, hn::Or(even, hn::ShiftLeft<8>(odd))); }

Ints evenPairs(Pairs pairs) { return hn::And(hn::BitCast(kInts, pairs), hn::Set(kInts, 0xFFFF)); }
// This shift is signed too, so a pair from 32768 on would turn negative. Chroma of at most 255 and
// sums of at most 4 * 255 = 1020 stay far below.
Ints oddPairs(Pairs pairs) { return hn::ShiftRight<16>(hn::BitCast(kInts, pairs)); }
// Keeps the low 16 bits of each int. The even ones need no mask, because OddEven takes just the
// even lanes from its second argument.
Shorts joinPairs(Ints even, Ints odd) {
  return hn::OddEven(hn::BitCast(kShorts, hn::ShiftLeft<16>(odd.lanes)), hn::BitCast(kShorts, even.lanes));
}

// An offset as bytes for both columns of each pair, rises and falls apart: bytes saturate, which clamps the result.
class ByteOffset {
 public:
  // For each pair at least one of rise and fall is 0. An offset of -30 becomes rise 0 and fall 30,
  // and luma 20 then ends at 0 instead of wrapping. The size of an offset must fit a byte, which
  // JFIF's largest, 1.772 * 128 = 226.8 for blue, does.
  ByteOffset(Ints even, Ints odd) {
    const Shorts offset = joinPairs(even, odd), zero = hn::Zero(kShorts);
    rise_ = forBothColumns(hn::Max(offset, zero));
    fall_ = forBothColumns(hn::Max(hn::Sub(zero, offset), zero));
  }
  Bytes addTo(Bytes luma) const { return hn::SaturatedSub(hn::SaturatedAdd(luma, rise_), fall_); }

 private:
  // Both columns of a pair share one chroma sample, so the same value goes into both bytes.
  static Bytes forBothColumns(Shorts value) {
    const Pairs pairs = hn::BitCast(kPairs, value);
    return joinBytes(pairs, pairs);
  }
  Bytes rise_, fall_;
};

template <class T>
struct Colors {
  // The order matters: braces and structured bindings below rely on blue, green, red.
  T b, g, r;
};

// Pixels of 3 or 4 bytes; byte kBlue is blue, the first or the third.
template <int kPixelBytes, int kBlue, class Byte = uint8_t>
struct PackedPixels {
  // Byte is const for a source that is only read. That works although set writes, because members
  // of a template are compiled only when used.
  Byte* data;
  ptrdiff_t pitch;

  Byte* at(int x, int y) const { return data + y * pitch + ptrdiff_t{kPixelBytes} * x; }

  Colors<Bytes> load(int x, int y) const {
    Bytes first, g, third, alpha;
    if constexpr (kPixelBytes == 3)
      Interleaver3::load(at(x, y), first, g, third);
    else
      hn::LoadInterleaved4(kBytes, at(x, y), first, g, third, alpha);
    return kBlue == 0 ? Colors<Bytes>{first, g, third} : Colors<Bytes>{third, g, first};
  }
  // Green is byte 1 in both orders, and 2 - kBlue is the place of red: 2 for BGR, 0 for RGB.
  Colors<int> get(int x, int y) const { return {at(x, y)[kBlue], at(x, y)[1], at(x, y)[2 - kBlue]}; }

  void store(int x, int y, const Colors<Bytes>& colors) const {
    // Depends on the template's argument, so pixels of 4 bytes can still be loaded, and only
    // storing them fails to compile.
    static_assert(kPixelBytes == 3);
    Interleaver3::store(kBlue == 0 ? colors.b : colors.r, colors.g, kBlue == 0 ? colors.r : colors.b, at(x, y));
  }
  void prefetch(int x, int y) const {
    // The 1 asks for the line in order to write to it. Pixels of 3 bytes make a vector's worth
    // longer than one plane's, hence the second address.
    __builtin_prefetch(at(x, y), 1);
    __builtin_prefetch(at(x, y) + 64, 1);
  }
  void set(int x, int y, const Colors<uint8_t>& color) const {
    at(x, y)[kBlue] = color.b;
    at(x, y)[1] = color.g;
    at(x, y)[2 - kBlue] = color.r;
  }
};

// Offers fromYuv420 the same store, prefetch and set as PackedPixels; it has no way to load, so it
// can't be a source for toYuv420.
struct SeparatePlanes {
  Plane b, g, r;

  void store(int x, int y, const Colors<Bytes>& colors) const {
    hn::StoreU(colors.b, kBytes, b.row(y) + x);
    hn::StoreU(colors.g, kBytes, g.row(y) + x);
    hn::StoreU(colors.r, kBytes, r.row(y) + x);
  }
  void prefetch(int x, int y) const {
    for (const Plane& plane : {b, g, r}) __builtin_prefetch(plane.data + y * plane.pitch + x, 1);
  }
  void set(int x, int y, const Colors<uint8_t>& color) const {
    b.row(y)[x] = color.b;
    g.row(y)[x] = color.g;
    r.row(y)[x] = color.r;
  }
};

// Chroma as NV21 and as YV12 lay it out; x and y are those of the block's first pixel. Vectors hold V in the low byte
// of each pair and U in the high one.
struct PairedChroma {
  uint8_t* data;
  ptrdiff_t pitch;

  // Two columns share two bytes of chroma, so the offset in the row is x itself, which has to be
  // even.
  uint8_t* at(int x, int y) const { return data + y / 2 * pitch + x; }
  Pairs load(int x, int y) const { return hn::BitCast(kPairs, hn::LoadU(kBytes, at(x, y))); }
  void store(int x, int y, Pairs vu) const { hn::StoreU(hn::BitCast(kBytes, vu), kBytes, at(x, y)); }
  ChromaSample<int> get(int x, int y) const { return {at(x, y)[0], at(x, y)[1]}; }
  void set(int x, int y, const ChromaSample<int>& chroma) const {
    at(x, y)[0] = static_cast<uint8_t>(chroma.v);
    at(x, y)[1] = static_cast<uint8_t>(chroma.u);
  }
};

struct PlanarChroma {
  Plane v, u;

  static constexpr hn::Half<decltype(kBytes)> kHalf = {};
  // Widens half a vector from each plane and builds the pairs that PairedChroma loads directly: V
  // 100 and U 150 become 100 + 150 * 256 = 38500.
  Pairs load(int x, int y) const {
    const auto vPart = hn::PromoteTo(kPairs, hn::LoadU(kHalf, v.row(y / 2) + x / 2));
    const auto uPart = hn::PromoteTo(kPairs, hn::LoadU(kHalf, u.row(y / 2) + x / 2));
    return hn::Or(vPart, hn::ShiftLeft<8>(uPart));
  }
  void store(int x, int y, Pairs vu) const {
    // TruncateTo drops the upper byte, which is U. A demotion that saturates would turn V into 255
    // wherever U isn't 0.
    hn::StoreU(hn::TruncateTo(kHalf, vu), kHalf, v.row(y / 2) + x / 2);
    hn::StoreU(hn::TruncateTo(kHalf, hn::ShiftRight<8>(vu)), kHalf, u.row(y / 2) + x / 2);
  }
  ChromaSample<int> get(int x, int y) const { return {v.row(y / 2)[x / 2], u.row(y / 2)[x / 2]}; }
  void set(int x, int y, const ChromaSample<int>& chroma) const {
    v.row(y / 2)[x / 2] = static_cast<uint8_t>(chroma.v);
    u.row(y / 2)[x / 2] = static_cast<uint8_t>(chroma.u);
  }
};

// Only YCbCr2SplitBGR_neon uses these; the other conversions to pixels take kJfifOffsets, so their
// results need not be equal to its own.
constexpr OffsetFactors kSplitOffsets = {14, 1 << 13, 29049, 5635, 11697, 22987};

// The size comes from luma alone, so chroma and pixels must cover at least as much. Only whole
// blocks are written: of 5 rows, the last is left as it was.
template <OffsetFactors kFactors, class ChromaPlanes, class Pixels>
void fromYuv420(const ConstPlane& luma, const ChromaPlanes& chroma, const Pixels& pixels) {
  for (int y = 0; y + 1 < luma.height; y += 2) {
    int x = 0;
    // With vectors of 16 bytes, a width of 70 takes four vectors and leaves three blocks to the
    // loop below.
    for (; x + kColumns <= luma.width; x += kColumns) {
      const Pairs vu = chroma.load(x, y);
      const Pairs v = evenBytes(hn::BitCast(kBytes, vu)), u = oddBytes(hn::BitCast(kBytes, vu));
      // Products of chroma and factors need 32 bits, so the pairs are split once more into even
      // and odd ones. The offsets are computed once and serve both rows.
      const auto even = offsetsOf<kFactors>(evenPairs(v), evenPairs(u));
      const auto odd = offsetsOf<kFactors>(oddPairs(v), oddPairs(u));
      const ByteOffset b(even.b, odd.b), g(even.g, odd.g), r(even.r, odd.r);
      for (int row = y; row < y + 2; ++row) {
        const uint8_t* in = luma.row(row) + x;
        const Bytes part = hn::LoadU(kBytes, in);
        pixels.store(x, row, {b.addTo(part), g.addTo(part), r.addTo(part)});
        // Written two at a time, rows outrun the processor's own prefetching.
        __builtin_prefetch(in + 2 * luma.pitch);
        // In the last rows this address lies below the image. A prefetch is only a hint and
        // doesn't fault there.
        pixels.prefetch(x, row + 2);
      }
    }
    // Here x is even, since vectors hold an even number of columns, so it still points to the
    // first pixel of a block.
    for (; x + 1 < luma.width; x += 2) {
      const auto [v, u] = chroma.get(x, y);
      const auto offset = offsetsOf<kFactors>(v, u);
      for (int row = y; row < y + 2; ++row)
        for (int column = x; column < x + 2; ++column) {
          const int value = luma.row(row)[column];
          pixels.set(column, row,
                     {saturateU8(value + offset.b), saturateU8(value + offset.g), saturateU8(value + offset.r)});
        }
    }
  }
}

// a[2i] * factor[2i] + a[2i + 1] * factor[2i + 1] for each 32-bit lane i.
Ints pairProducts(Pairs a, int even, int odd) {
  auto rest = hn::Zero(kInts);
  // Two factors share a 32-bit lane. They must lie between 0 and 32767, since the lanes are
  // multiplied as signed shorts and a negative even factor would overwrite the odd one.
  const Shorts factors = hn::BitCast(kShorts, hn::Set(kInts, even | odd << 16));
  // Highway leaves open which products go into the result and which into rest. Only
  // RearrangeToOddPlusEven makes them the sums of neighbours, in the order of the lanes.
  const auto sums = hn::ReorderWidenMulAccumulate(kInts, hn::BitCast(kShorts, a), factors, hn::Zero(kInts), rest);
  return hn::RearrangeToOddPlusEven(sums, rest);
}

// As lumaOf, in thousandths. Their sum has 18 bits; without the lowest 3, which can't change the quotient, it fits 16,
// and 33555 / 2^22 is 1 / 125.
Pairs pairLuma(Pairs b, Pairs g, Pairs r) {
  // Multiplied by 500 below, this adds half of a thousand, so that the division rounds to the
  // nearest value.
  const Pairs one = hn::Set(kPairs, 1);
  const Ints low = pairProducts(hn::InterleaveLower(kPairs, b, g), 114, 587) +
                   pairProducts(hn::InterleaveLower(kPairs, r, one), 299, 500);
  const Ints high = pairProducts(hn::InterleaveUpper(kPairs, b, g), 114, 587) +
                    pairProducts(hn::InterleaveUpper(kPairs, r, one), 299, 500);
  // The demotion saturates at 32767. White gives the largest value, (255 * 1000 + 500) >> 3 =
  // 31937, and so passes unchanged.
  const Shorts eighths = hn::ReorderDemote2To(kShorts, (low >> 3).lanes, (high >> 3).lanes);
  // MulHigh already shifts by 16, which leaves 6 of the 22 bits. For white, 31937 * 33555 >> 16 is
  // 16352, and 16352 >> 6 is 255.
  return hn::ShiftRight<6>(hn::MulHigh(hn::BitCast(kPairs, eighths), hn::Set(kPairs, 33555)));
}

// Like fromYuv420, takes its size from luma and skips an odd last row or column. Luma is written
// for each pixel, while colours are added up over the block and give one chroma sample.
template <class Pixels, class ChromaPlanes>
void toYuv420(const Pixels& pixels, const Plane& luma, const ChromaPlanes& chroma) {
  for (int y = 0; y + 1 < luma.height; y += 2) {
    int x = 0;
    for (; x + kColumns <= luma.width; x += kColumns) {
      Colors<Pairs> sums = {hn::Zero(kPairs), hn::Zero(kPairs), hn::Zero(kPairs)};
      for (int row = y; row < y + 2; ++row) {
        const Colors<Bytes> part = pixels.load(x, row);
        const Colors<Pairs> even = {evenBytes(part.b), evenBytes(part.g), evenBytes(part.r)};
        const Colors<Pairs> odd = {oddBytes(part.b), oddBytes(part.g), oddBytes(part.r)};
        const Bytes value = joinBytes(pairLuma(even.b, even.g, even.r), pairLuma(odd.b, odd.g, odd.r));
        hn::StoreU(value, kBytes, luma.row(row) + x);
        // After both rows a lane holds the sum of its block's four pixels, at most 1020. Chroma is
        // computed from the sums, so no mean is rounded before.
        sums.b = hn::Add(sums.b, hn::Add(even.b, odd.b));
        sums.g = hn::Add(sums.g, hn::Add(even.g, odd.g));
        sums.r = hn::Add(sums.r, hn::Add(even.r, odd.r));
      }
      const auto even = blockChroma(evenPairs(sums.b), evenPairs(sums.g), evenPairs(sums.r));
      const auto odd = blockChroma(oddPairs(sums.b), oddPairs(sums.g), oddPairs(sums.r));
      const Pairs v = hn::BitCast(kPairs, joinPairs(even.v, odd.v)), u = hn::BitCast(kPairs, joinPairs(even.u, odd.u));
      // V goes into the low byte and U into the high one, as both types of chroma expect in store.
      chroma.store(x, y, hn::BitCast(kPairs, joinBytes(v, u)));
    }
    for (; x + 1 < luma.width; x += 2) {
      Colors<int> sums = {};
      for (int row = y; row < y + 2; ++row)
        for (int column = x; column < x + 2; ++column) {
          const auto [b, g, r] = pixels.get(column, row);
          luma.row(row)[column] = lumaOf(b, g, r);
          sums = {sums.b + b, sums.g + g, sums.r + r};
        }
      chroma.set(x, y, blockChroma(sums.b, sums.g, sums.r));
    }
  }
}

// Calls `use` with the image's pixels or chroma in the type of its format.
template <class Use>
void withPixels(const VImage& image, Use use) {
  uint8_t* data = image.ppu8Plane[0];
  const ptrdiff_t pitch = image.pi32Pitch[0];
  // Other formats call nothing, and the destination stays as it is.
  if (image.u32PixelArrayFormat == kPixelBGR) use(PackedPixels<3, 0>{data, pitch});
  if (image.u32PixelArrayFormat == kPixelRGB) use(PackedPixels<3, 2>{data, pitch});
}

template <class Use>
void withChroma(const VImage& image, Use use) {
  if (image.u32PixelArrayFormat == kPixelNV21) use(PairedChroma{image.ppu8Plane[1], image.pi32Pitch[1]});
  // YV12 has V in plane 1 and U in plane 2, which is the order of the fields in PlanarChroma.
  if (image.u32PixelArrayFormat == kPixelYV12) use(PlanarChroma{plane(image, 1), plane(image, 2)});
}

constexpr bool hasOddSize(int64_t width, int64_t height) { return width % 2 || height % 2; }

// The exported kernels take an NV21 image as its planes and pitches.
Plane lumaPlane(uint8_t* const* planes, const int32_t* pitches, int64_t width, int64_t height) {
  return {planes[0], static_cast<int>(width), static_cast<int>(height), pitches[0]};
}
PairedChroma chromaPlane(uint8_t* const* planes, const int32_t* pitches) { return {planes[1], pitches[1]}; }

template <int kBlue>
void nv21ToPixels(uint8_t* const* planes, const int32_t* pitches, uint8_t* destination, int64_t pitch, int64_t width,
                  int64_t height) {
  // An odd size ends the call with nothing written, and the caller gets no sign of it.
  if (hasOddSize(width, height)) return;
  fromYuv420<kJfifOffsets>(lumaPlane(planes, pitches, width, height), chromaPlane(planes, pitches),
                           PackedPixels<3, kBlue>{destination, pitch});
}

template <int kBlue>
void pixelsToNv21(const uint8_t* source, int64_t pitch, uint8_t* const* planes, const int32_t* pitches, int64_t width,
                  int64_t height) {
  // Sizes aren't checked on this way: with an odd one the whole blocks are converted and the rest
  // of the destination is kept.
  toYuv420(PackedPixels<3, kBlue, const uint8_t>{source, pitch}, lumaPlane(planes, pitches, width, height),
           chromaPlane(planes, pitches));
}

}  // namespace

void pixelsToYuv420(const VImage& pixels, const VImage& yuv) {
  withChroma(yuv, [&](const auto& chroma) {
    // BGRA is chosen here because withPixels also serves yuv420ToPixels, where 4 bytes would run
    // into the static_assert in store.
    if (pixels.u32PixelArrayFormat == kPixelBGRA)
      toYuv420(PackedPixels<4, 0>{pixels.ppu8Plane[0], pixels.pi32Pitch[0]}, plane(yuv), chroma);
    else
      withPixels(pixels, [&](const auto& packed) { toYuv420(packed, plane(yuv), chroma); });
  });
}

void yuv420ToPixels(const VImage& yuv, const VImage& pixels) {
  // Only NV21 is refused for an odd size. YV12 goes on, and its whole blocks are converted.
  if (yuv.u32PixelArrayFormat == kPixelNV21 && hasOddSize(yuv.i32Width, yuv.i32Height)) {
    imageLog.failure("yuv420ToPixels", Cause::kInvalid);
    return;
  }
  withChroma(yuv, [&](const auto& chroma) {
    withPixels(pixels, [&](const auto& packed) { fromYuv420<kJfifOffsets>(plane(yuv), chroma, packed); });
  });
}

}  // namespace kelo
HWY_AFTER_NAMESPACE();

using namespace kelo;

void _bgr2nv21_img_neon(const uint8_t* source, int64_t sourcePitch, uint8_t* const* planes, const int32_t* pitches,
                        int64_t width, int64_t height) {
  // The template argument is the byte that holds blue: 0 for BGR, 2 for RGB.
  pixelsToNv21<0>(source, sourcePitch, planes, pitches, width, height);
}

void _rgb2nv21_img_neon(const uint8_t* source, int64_t sourcePitch, uint8_t* const* planes, const int32_t* pitches,
                        int64_t width, int64_t height) {
  pixelsToNv21<2>(source, sourcePitch, planes, pitches, width, height);
}

void _nv212bgr_img_neon(uint8_t* const* planes, const int32_t* pitches, uint8_t* destination, int64_t destinationPitch,
                        int64_t width, int64_t height) {
  nv21ToPixels<0>(planes, pitches, destination, destinationPitch, width, height);
}

void _nv212rgb_img_neon(uint8_t* const* planes, const int32_t* pitches, uint8_t* destination, int64_t destinationPitch,
                        int64_t width, int64_t height) {
  nv21ToPixels<2>(planes, pitches, destination, destinationPitch, width, height);
}

// Returns kOk, or kMismatch before anything is written. The three outputs must agree in size and
// format, and may be smaller than the NV21 image but not larger.
int64_t YCbCr2SplitBGR_neon(const VImage* nv21, VImage* b, VImage* g, VImage* r) {
  constexpr int64_t kMismatch = 3;
  for (const VImage* output : {g, r})
    if (output->i32Height != b->i32Height || output->i32Width != b->i32Width ||
        output->u32PixelArrayFormat != b->u32PixelArrayFormat)
      return kMismatch;
  if (nv21->u32PixelArrayFormat != kPixelNV21 || hasOddSize(nv21->i32Width, nv21->i32Height)) return kMismatch;
  if (b->i32Width > nv21->i32Width || b->i32Height > nv21->i32Height) return kMismatch;

  // Luma is cut to the size of the outputs, because fromYuv420 goes by it. The part starts at the
  // top left, so chroma needs no shift.
  const ConstPlane luma = plane(*nv21).part(0, 0, b->i32Width, b->i32Height);
  fromYuv420<kSplitOffsets>(luma, chromaPlane(nv21->ppu8Plane, nv21->pi32Pitch),
                            SeparatePlanes{plane(*b), plane(*g), plane(*r)});
  return kOk;
}
