/*
 * Checks the exported resizes against slow definitions for one sample: a rule computes a single
 * target value from a Channel, and expectResized compares it with what the resize wrote. The main
 * test runs a table of functions, rules and formats over a list of sizes, on random pictures in
 * guarded images. The rules repeat the roundings of the kernels, so a kernel that starts to round
 * otherwise needs its rule changed too. The other tests cover mixed formats, error codes and
 * missing planes.
 */
#include "kelo/resize.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <functional>
#include <vector>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/result.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::GuardedImage;

// A channel of a plane that is resized.
struct Channel {
  uint32_t format;
  bool isChroma;                                 // in pairs
  int width, height, targetWidth, targetHeight;  // of the plane, in pixels
  int index, count;                              // of the channel and of those in a pixel
  int bytes;                                     // of a sample
  // Reads a source sample without checking bounds, so the rules clamp their positions first. It is
  // 64 bits wide because a 32-bit sample weighed in 65536ths needs 48.
  std::function<int64_t(int x, int y)> at;

  // True only when both axes have exactly this ratio: 96 x 24 to 48 x 12 is reduced by 2, while 32
  // x 24 to 16 x 14 is not.
  bool isReduced(int factor) const { return width == factor * targetWidth && height == factor * targetHeight; }
  bool isEnlarged(int factor) const { return targetWidth == factor * width && targetHeight == factor * height; }
  // Rules compare this with the least width from which a special kernel takes over from the
  // general path.
  int narrower() const { return std::min(width, targetWidth); }
};

// Two neighbouring samples on one axis and the second one's share.
struct Place {
  int first, second;
  // From 0 to 1. It has no effect where first and second are the same sample, as they are at the
  // edges.
  float share;
};

// With the centres of the first pixels on each other, or their corners.
Place centred(int position, int source, int target) {
  // For 4 samples enlarged to 8, position 1 has its centre at 0.75, which gives samples 0 and 1
  // and a share of 0.25. Floats are used on purpose, since the shares are cut to whole parts later
  // and a double could fall on the other side of a step.
  const float scale = static_cast<float>(source) / static_cast<float>(target);
  const float at = scale * (static_cast<float>(position) + 0.5f);
  // Left of the first centre the place is negative: position 0 of the same example lies at -0.25.
  // Both samples then become 0, and the absolute value keeps the share positive.
  const int first = static_cast<int>(std::max(at - 0.5f, 0.0f));
  return {first, static_cast<int>(std::min(at + 0.5f, static_cast<float>(source - 1))), std::abs(at - 0.5f - first)};
}
Place cornered(int position, int source, float target) {
  // For 4 samples enlarged to 8, position 3 lies at 1.5: samples 1 and 2, half each. Past the last
  // sample both indices stay on it, so the edge repeats.
  const float at = static_cast<float>(position) * (static_cast<float>(source) / target);
  const int first = std::min(static_cast<int>(at), source - 1);
  return {first, std::min(first + 1, source - 1), at - first};
}

// The four samples around a place, weighed in whole parts of `one` each way.
int64_t weighed(const Channel& c, const Place& across, const Place& down, int one) {
  // Shares are cut, not rounded: 0.3 of 256 parts is 76, not 77. The result is scaled by one * one
  // and still has to be shifted down by the caller, by 16 bits for 256 parts and by 24 for 4096.
  const int64_t right = static_cast<int>(across.share * one), lower = static_cast<int>(down.share * one);
  const auto line = [&](int y) { return (one - right) * c.at(across.first, y) + right * c.at(across.second, y); };
  return (one - lower) * line(down.first) + lower * line(down.second);
}
int64_t weighed(const Channel& c, int x, int y) {
  // The general rule, in 256ths with centres aligned. Callers choose between rounding and cutting
  // when they shift by 16.
  return weighed(c, centred(x, c.width, c.targetWidth), centred(y, c.height, c.targetHeight), 256);
}
double exactlyBlended(const Channel& c, const Place& across, const Place& down) {
  // No rounding at all, for resizes whose result is the exact blend to within the tolerance of
  // expectResized.
  const auto line = [&](int y) {
    return (1 - double{across.share}) * c.at(across.first, y) + double{across.share} * c.at(across.second, y);
  };
  return (1 - double{down.share}) * line(down.first) + double{down.share} * line(down.second);
}

// The sum of a 2 x 2 block.
int64_t block(const Channel& c, int x, int y) {
  return c.at(x, y) + c.at(x + 1, y) + c.at(x, y + 1) + c.at(x + 1, y + 1);
}

// A doubled image's samples lie a quarter away from the nearest one. Means of means, or one rounding.
int64_t doubled(const Channel& c, int x, int y, bool nested) {
  // Even positions lean to the sample before, odd ones to the one after: 4 is nearest to 2 and
  // then 1, 5 is nearest to 2 and then 3. At the edges the clamp makes the farther sample equal
  // the nearest.
  const auto farther = [](int position, int size) {
    return std::clamp(position / 2 + (position % 2 ? 1 : -1), 0, size - 1);
  };
  const int nearX = x / 2, farX = farther(x, c.width), nearY = y / 2, farY = farther(y, c.height);
  // The first and last columns copy the nearest sample and aren't blended down the rows either.
  if (nearX == farX) return c.at(nearX, nearY);
  // Weights of 9, 3, 3 and 1 sixteenths, rounded once. In the first and last rows the nested form
  // below is used instead, and it then reduces to a blend along the row.
  if (!nested && nearY != farY)
    return (9 * c.at(nearX, nearY) + 3 * (c.at(farX, nearY) + c.at(nearX, farY)) + c.at(farX, farY) + 8) >> 4;
  // Three quarters of near and one of far, through two means that both round up. Near 0 and far 1
  // give 1, though the exact 0.25 would round to 0, so the order of the means matters.
  const auto quarter = [](int64_t near, int64_t far) { return (near + ((near + far + 1) >> 1) + 1) >> 1; };
  return quarter(quarter(c.at(nearX, nearY), c.at(farX, nearY)), quarter(c.at(nearX, farY), c.at(farX, farY)));
}

// Eighths between the samples, rounded for each line and again for their blend, or once.
int64_t fourfold(const Channel& c, int x, int y, bool twice) {
  const auto blend = [](int position, int size, auto&& at) {
    // The weights of the later sample run through 1, 3, 5 and 7 eighths. Position 5 gives sample 0
    // and weight 7, position 6 starts again at sample 1 with weight 1. Positions 0 and 1 have -1
    // before them, which is clamped to 0.
    const int before = (position + 2) / 4 - 1, weight = 2 * ((position + 2) % 4) + 1;
    return (8 - weight) * at(std::max(before, 0)) + weight * at(std::min(before + 1, size - 1));
  };
  const auto rounded = [](int64_t sum) { return (sum + 4) >> 3; };
  const int64_t sum = blend(y, c.height, [&](int row) {
    const int64_t line = blend(x, c.width, [&](int column) { return c.at(column, row); });
    return twice ? rounded(line) : line;
  });
  // Rounded lines leave one factor of 8 to remove, unrounded ones leave 64.
  return twice ? rounded(sum) : (sum + 32) >> 6;
}

double nearest(const Channel& c, int x, int y) {
  const Place across = centred(x, c.width, c.targetWidth), down = centred(y, c.height, c.targetHeight);
  // A share of exactly one half goes to the second sample. Halving 4 samples puts position 0 at
  // 0.5, a share of 128, so sample 1 is picked.
  const auto pick = [](const Place& place) { return int(place.share * 256) < 128 ? place.first : place.second; };
  return c.at(pick(across), pick(down));
}

double nearestCorner(const Channel& c, int x, int y) {
  // The place is cut down to its sample, so a halving picks the even samples.
  return c.at(cornered(x, c.width, c.targetWidth).first, cornered(y, c.height, c.targetHeight).first);
}

double baseBilinear(const Channel& c, int x, int y) {
  const bool isNV21 = c.format == kPixelNV21 || c.format == kPixelNV12;
  // Paired 8-bit formats need 16 columns of luma, or 8 pairs of chroma, on the narrower side.
  // Other formats need 8 columns, or 4 for an exact quarter.
  const int narrowest = isNV21 ? (c.isChroma ? 8 : 16) : c.isReduced(4) ? 4 : 8;
  // Whole ratios have their own roundings only for single channels, 4-byte samples and chroma.
  // Interleaved channels of fewer bytes, P010 and narrow images go on to the general rule below.
  if ((c.count == 1 || c.bytes == 4 || c.isChroma) && c.format != kPixelP010 && c.narrower() >= narrowest) {
    if (c.isReduced(2)) return (block(c, 2 * x, 2 * y) + 2) >> 2;
    // Only the middle 2 x 2 of the 4 x 4 block counts. A sum of 7 gives 1 for samples of one or
    // four bytes, which cut, and 2 for two bytes, which round.
    if (c.isReduced(4)) return (block(c, 4 * x + 1, 4 * y + 1) + (c.bytes == 2 ? 2 : 0)) >> 2;
    if (c.isEnlarged(4)) return fourfold(c, x, y, true);
    // In 16-bit unsigned doublings the odd rows take their first and last columns from the next
    // source row. This has to come before the next case, whose edge columns repeat the nearest
    // row.
    if (c.isEnlarged(2) && c.format == kPixelU16 && y % 2 && (x == 0 || x == c.targetWidth - 1))
      return c.at(x / 2, std::min(y / 2 + 1, c.height - 1));
    // Doubled S16 images have no rounding of their own and take the general rule.
    if (c.isEnlarged(2) && c.format != kPixelS16) return doubled(c, x, y, !c.isChroma);
  }
  // Chroma isn't blended at uneven ratios; the nearest pair is taken whole.
  if (c.isChroma) return nearest(c, x, y);
  const int64_t sum = weighed(c, x, y);
  // Negative sums are rounded by their magnitude, so halves go away from zero: -1.5 becomes -2,
  // where the plain form would give -1.
  return c.format == kPixelS16 && sum < 0 ? -((32768 - sum) >> 16) : (sum + 32768) >> 16;
}

double fixedBilinear(const Channel& c, int x, int y) {
  if (c.count == 1 || c.isChroma) {
    // This least width applies to the fourfold enlargement alone and is compared with the source;
    // the other whole ratios hold at any width.
    const int narrowest = c.format == kPixelGray ? 1 : c.isChroma ? 8 : 16;
    const auto mean = [&](int column, int row) { return (block(c, column, row) + 2) >> 2; };
    if (c.isReduced(2)) return mean(2 * x, 2 * y);
    // A quarter is the rounded mean of four rounded 2 x 2 means, so all 16 samples count, unlike
    // in baseBilinear, and rounding happens twice.
    if (c.isReduced(4))
      return (mean(4 * x, 4 * y) + mean(4 * x + 2, 4 * y) + mean(4 * x, 4 * y + 2) + mean(4 * x + 2, 4 * y + 2) + 2) >>
             2;
    if (c.isEnlarged(2)) return doubled(c, x, y, !c.isChroma);
    if (c.isEnlarged(4) && c.width >= narrowest) return fourfold(c, x, y, true);
  }
  // Cut rather than rounded, the difference from the general path of baseBilinear.
  if (!c.isChroma) return weighed(c, x, y) >> 16;
  // The pair is found on the luma grid and halved, always from the first sample. With 16 pairs
  // reduced to 10, pair 1 is luma column 2, which lands at 3.5 and so on pair 1, while nearest
  // would pick pair 2.
  return c.at(centred(2 * x, 2 * c.width, 2 * c.targetWidth).first / 2,
              centred(2 * y, 2 * c.height, 2 * c.targetHeight).first / 2);
}

double fixedCorner(const Channel& c, int x, int y) {
  const auto place = [](int position, int source, int target) {
    // The scale uses source - 1, so the last target pixel stays short of the last sample: from 37
    // to 31 columns, position 30 lies at about 34.8.
    const float at = static_cast<float>(position) * (static_cast<float>(source - 1) / static_cast<float>(target));
    const int first = static_cast<int>(at);
    return Place{first, std::min(first + 1, source - 1), at - first};
  };
  // Shares in 4096ths on both axes make 24 bits, which are cut without rounding.
  return weighed(c, place(x, c.width, c.targetWidth), place(y, c.height, c.targetHeight), 4096) >> 24;
}

// Reductions are true means of what a target pixel covers.
double fixedArea(const Channel& c, int x, int y) {
  // True means need both axes to shrink or stay. If either one grows, both go through the blend
  // further down.
  if (c.targetWidth <= c.width && c.targetHeight <= c.height) {
    const auto covered = [](int at, int position, int source, int target) {  // in parts of 1 / target
      // The overlap of a source and a target pixel, in whole numbers. From 5 to 3, target pixel 0
      // spans 0 to 5 and source pixels span 3 each, so the first counts 3 and the second 2.
      return std::max(std::min((at + 1) * target, (position + 1) * source) - std::max(at * target, position * source),
                      0);
    };
    double sum = 0;
    for (int row = 0; row < c.height; ++row)
      for (int column = 0; column < c.width && covered(row, y, c.height, c.targetHeight); ++column)
        sum += double(covered(row, y, c.height, c.targetHeight)) * covered(column, x, c.width, c.targetWidth) *
               c.at(column, row);
    // The overlaps add up to the source width across and the source height down, so their product
    // is the whole weight.
    return sum / (double(c.width) * c.height);
  }
  const auto place = [](int position, int source, int target) {
    // The second sample's share is the part of the target pixel beyond the end of the first. From
    // 2 to 3, position 1 starts in sample 0 and passes its end by 1 of 2, a share of one half,
    // while position 0 doesn't reach it and gets none.
    const int first = position * source / target, past = (position + 1) * source - (first + 1) * target;
    return Place{first, std::min(first + 1, source - 1), float(std::max(past, 0) / double(source))};
  };
  const Place across = place(x, c.width, c.targetWidth), down = place(y, c.height, c.targetHeight);
  const auto term = [&](int row, float share) {
    // The intermediate cuts are part of the expected values. With 100 everywhere and equal rows, a
    // line is 204800, cut by 4 bits to 12800; times 1024 and cut by 16 bits it makes 200 for each
    // row, and the last rounding turns 400 into 100.
    const int64_t line = std::lround(2048 * (1 - across.share)) * c.at(across.first, row) +
                         std::lround(2048 * across.share) * c.at(across.second, row);
    return std::lround(2048 * share) * (line >> 4) >> 16;
  };
  return (term(down.first, 1 - down.share) + term(down.second, down.share) + 2) >> 2;
}

double imageBilinear(const Channel& c, int x, int y) {
  // Separate luma and paired chroma align centres and round in 256ths, while interleaved colours
  // align corners and blend exactly.
  if (c.count == 1 || c.isChroma) return (weighed(c, x, y) + 32768) >> 16;
  return exactlyBlended(c, cornered(x, c.width, c.targetWidth), cornered(y, c.height, c.targetHeight));
}

// Whole groups of 8 bytes keep one more bit of each line.
double regionBilinear(const Channel& c, int x, int y) {
  const Place across = cornered(x, c.width, c.targetWidth), down = cornered(y, c.height, c.targetHeight);
  const int right = static_cast<int>(across.share * 128), lower = static_cast<int>(down.share * 128);
  // The grouping goes by bytes of the row, not pixels. In a row of 50 bytes the first 48 shift by
  // 6 and then 8, the last two by 7 and then 7. The rounding terms follow the shifts, and both
  // ways remove the 14 bits of two shares in 128ths.
  const int shift = c.count * x + c.index < c.count * c.targetWidth / 8 * 8 ? 6 : 7;
  const auto line = [&](int row) {
    return (c.at(across.first, row) * (128 - right) + c.at(across.second, row) * right + (1 << shift >> 1)) >> shift;
  };
  return (line(down.first) * (128 - lower) + line(down.second) * lower + (1 << (14 - shift) >> 1)) >> (14 - shift);
}

double blockBilinear(const Channel& c, int x, int y) {
  // Whole ratios hold at any width here. Unlike baseBilinear, the quarter of bytes is rounded and
  // the fourfold enlargement is rounded only once.
  if (c.isReduced(2)) return (block(c, 2 * x, 2 * y) + 2) >> 2;
  if (c.isReduced(4)) return (block(c, 4 * x + 1, 4 * y + 1) + 2) >> 2;
  if (c.isEnlarged(2)) return doubled(c, x, y, true);
  if (c.isEnlarged(4)) return fourfold(c, x, y, false);
  if (c.targetHeight % 2 && y == c.targetHeight - 1 && y > 0) --y;  // the last row of an odd height repeats
  return exactlyBlended(c, centred(x, c.width, c.targetWidth), centred(y, c.height, c.targetHeight));
}

double blockAreaMean(const Channel& c, int x, int y) {
  int64_t sum = 0, count = 0;
  const auto isNear = [](int at, int position, int source, int target) {
    const float scale = static_cast<float>(source) / static_cast<float>(target), centre = scale * position;
    // The window starts before the corner of the target pixel. From 32 to 6 the scale is 5.33 and
    // the reach 3, so position 1 takes samples 2 to 7, while position 0 is cut at the edge to
    // samples 0 to 2. The reach is at least 1, so the count is never zero.
    const int reach = static_cast<int>(scale + 2) / 2;
    return at >= static_cast<int>(std::max(centre - reach, 0.0f)) && at < static_cast<int>(centre + reach);
  };
  for (int row = 0; row < c.height; ++row)
    for (int column = 0; column < c.width && isNear(row, y, c.height, c.targetHeight); ++column)
      if (isNear(column, x, c.width, c.targetWidth)) sum += c.at(column, row), ++count;
  // Divided by the samples really inside the picture, and rounded down.
  return sum / count;
}

double blockMean3x3(const Channel& c, int x, int y) {
  const int column = cornered(x, c.width, c.targetWidth).first, row = cornered(y, c.height, c.targetHeight).first;
  int64_t sum = 0;
  for (int i = 0; i < 9; ++i)
    sum += c.at(std::clamp(column - 1 + i % 3, 0, c.width - 1), std::clamp(row - 1 + i / 3, 0, c.height - 1));
  return sum / 9;
}

// These wrappers give the exported functions one signature, so that a table can hold them as plain
// function pointers; modes become template arguments for the same reason.
int64_t resizeBase(const VImage* source, VImage* target) { return keloResizeBilinear(source, target, nullptr); }
int64_t pickBase(const VImage* source, VImage* target) { return keloResizeNearest(source, target, nullptr); }
template <uint32_t kMode>
int64_t resizeFixed(const VImage* source, VImage* target) {
  return ozkResizeFix(source, target, kMode);
}
template <uint32_t kMode>
int64_t resizeImage(const VImage* source, VImage* target) {
  return VImgResize(nullptr, source, target, kMode);
}
template <uint32_t kMode>
int64_t resizeBlock(const VImage* source, VImage* target) {
  // A block has one plane, so only the first plane of the images is passed on.
  const VBLK from = {source->ppu8Plane[0], source->pi32Pitch[0], source->i32Width, source->i32Height};
  VBLK to = {target->ppu8Plane[0], target->pi32Pitch[0], target->i32Width, target->i32Height};
  return VBlkResize(nullptr, &from, &to, kMode);
}
int64_t resizeRegion(const VImage* source, VImage* target) {
  // The rectangle covers the whole target and the scales are source over target, which makes the
  // region resize comparable with resizes of whole images.
  const VRECT whole = {0, 0, target->i32Width, target->i32Height};
  return VImgResize_Bilinear_ROI(nullptr, source, &whole, target, float(source->i32Width) / target->i32Width,
                                 float(source->i32Height) / target->i32Height);
}

int64_t resizePlanesOfNV21(const VImage* source, VImage* target) {
  return VImgResize_nv212yuv_opt(nullptr, source, target);
}

int bytesOf(uint32_t format) {
  if (format == kPixelS32 || format == kPixelS32Alias || format == kPixelS32x3 || format == kPixelS32x4) return 4;
  return format == kPixelS16 || format == kPixelU16 || format == kPixelU16x4 || format == kPixelU16x3 ||
                 format == kPixelP010
             ? 2
             : 1;
}

void expectResized(const VImage& source, const VImage& target, double (*rule)(const Channel& c, int x, int y)) {
  const PixelFormat& format = pixelFormat(source.u32PixelArrayFormat);
  const int bytes = bytesOf(format.code);
  // S32Alias is the one 4-byte format that is read as unsigned.
  const bool isSigned = format.code == kPixelS16 || (bytes == 4 && format.code != kPixelS32Alias);
  const auto read = [=](const uint8_t* sample) {
    int64_t value = 0;
    memcpy(&value, sample, bytes);
    // The bytes are copied into the low end of the value, as on little-endian machines. Shifting
    // up and back spreads the sign: the 16-bit 65534 becomes -2.
    return isSigned ? value << (64 - 8 * bytes) >> (64 - 8 * bytes) : value;
  };
  for (int i = 0; i < format.planes; ++i) {
    const Plane from = plane(source, i), to = plane(target, i);
    // The second plane of two holds pairs; planes of three-plane formats hold single samples.
    const int count = i == 0 ? format.pixelBits / 8 / bytes : format.planes == 2 ? 2 : 1, pixelBytes = count * bytes;
    for (int k = 0; k < count; ++k) {
      SCOPED_TRACE(::testing::Message() << "plane " << i << ", channel " << k);
      const auto at = [&](int x, int y) { return read(from.row(y) + x * pixelBytes + k * bytes); };
      const Channel c = {format.code,
                         i > 0 && count == 2,
                         from.width / pixelBytes,
                         from.height,
                         to.width / pixelBytes,
                         to.height,
                         k,
                         count,
                         bytes,
                         at};
      for (int y = 0; y < c.targetHeight; ++y)
        for (int x = 0; x < c.targetWidth; ++x)
          ASSERT_NEAR(read(to.row(y) + x * pixelBytes + k * bytes), rule(c, x, y), 0.51) << x << ", " << y;
    }
  }
}

// Every resize of every format against its definition for one pixel.
TEST(Resize, followsItsRule) {
  const struct {
    const char* name;
    // Images with any side shorter than this are expected to be refused.
    int smallestSide;
    int64_t (*resize)(const VImage*, VImage*);
    double (*rule)(const Channel&, int x, int y);
    std::vector<uint32_t> formats;
  } cases[] = {
      {"base",
       1,
       resizeBase,
       baseBilinear,
       {kPixelBGR, kPixelBGRA, kPixelGray, kPixelNV12, kPixelNV21, kPixelS32, kPixelS16, kPixelS32Alias, kPixelU16,
        kPixelS32x3, kPixelS32x4, kPixelU16x4, kPixelU16x3, kPixelP010}},
      {"base, nearest", 1, pickBase, nearest, {kPixelGray, kPixelNV21, kPixelS16, kPixelU16}},
      {"fixed", 5, resizeFixed<kFixBilinear>, fixedBilinear, {kPixelBGR, kPixelGray, kPixelNV21}},
      {"fixed, nearest", 5, resizeFixed<kFixNearest>, nearest, {kPixelGray}},
      {"fixed, corner", 5, resizeFixed<kFixBilinearCorner>, fixedCorner, {kPixelGray}},
      {"fixed, area", 5, resizeFixed<kFixArea>, fixedArea, {kPixelGray}},
      {"image, nearest",
       1,
       resizeImage<kResizeNearest>,
       nearestCorner,
       {kPixelBGR, kPixelNV21, kPixelYUV444, kPixelYV12}},
      {"image, bilinear", 1, resizeImage<kResizeBilinear>, imageBilinear, {kPixelRGB, kPixelBGRA, kPixelNV21}},
      {"region", 1, resizeRegion, regionBilinear, {kPixelNV21}},
      {"block, nearest", 1, resizeBlock<kResizeNearest>, nearestCorner, {kPixelGray}},
      {"block, bilinear", 1, resizeBlock<kResizeBilinear>, blockBilinear, {kPixelGray}},
      {"block, area mean", 1, resizeBlock<kResizeAreaMean>, blockAreaMean, {kPixelGray}},
      {"block, mean of 3 x 3", 1, resizeBlock<kResizeMean3x3>, blockMean3x3, {kPixelGray}},
  };
  const struct {
    int sourceWidth, sourceHeight, width, height;
  } sizes[] = {{96, 24, 48, 12}, {64, 48, 16, 12}, {32, 24, 64, 48},  {32, 24, 128, 96}, {32, 24, 20, 14},
               {32, 24, 50, 8},  {32, 24, 6, 40},  {32, 24, 130, 34}, {37, 29, 31, 23},  {37, 29, 17, 40},
               {37, 29, 90, 11}, {37, 29, 1, 1},   {4, 3, 9, 7},      {121, 5, 40, 3},   {401, 5, 39, 3},
               {12, 8, 6, 4},    {12, 8, 48, 32},  {30, 5, 44, 6},    {12, 8, 24, 16},   {6, 4, 12, 8},
               {24, 16, 6, 4}};
  std::mt19937 random(3);
  for (const auto& c : cases)
    for (const uint32_t format : c.formats)
      for (const auto& [sourceWidth, sourceHeight, width, height] : sizes) {
        // The lowest bit of the combined sides is set as soon as one of them is odd.
        if (pixelFormat(format).needsEvenSize() && (sourceWidth | sourceHeight | width | height) % 2) continue;
        SCOPED_TRACE(::testing::Message() << c.name << ", format " << format << ": " << sourceWidth << " x "
                                          << sourceHeight << " to " << width << " x " << height);
        GuardedImage source(format, sourceWidth, sourceHeight), target(format, width, height, 16);
        // The area mean also refuses widths that shrink by less than half; the height plays no
        // part in that.
        const bool isRefused = std::min({sourceWidth, sourceHeight, width, height}) < c.smallestSide ||
                               (c.rule == blockAreaMean && sourceWidth < 2 * width);
        // Both the fixed and the block functions answer a refused size with 3.
        ASSERT_EQ(c.resize(source.fillRandom(random).get(), target.get()), isRefused ? 3 : 0);
        EXPECT_TRUE(target.intact());
        if (isRefused) continue;
        // A failed assertion leaves only the helper, so this is what ends the test at the first
        // wrong sample.
        ASSERT_NO_FATAL_FAILURE(expectResized(*source, *target, c.rule));
      }
}

TEST(Resize, grayStandsForLuma) {
  GuardedImage gray(kPixelGray, 20, 20), nv21(kPixelNV21, 30, 30), rgba(kPixelRGBA, 10, 10), bgr(kPixelBGR, 10, 10);
  gray.fill(0, 9);
  // Flat gray stays 9 at any scale, so this shows that luma was written, and the 0xCD below that
  // chroma kept its initial bytes.
  ASSERT_EQ(keloResizeBilinear(gray.get(), nv21.get(), nullptr), kCvOk);
  EXPECT_EQ(nv21->ppu8Plane[0][40], 9);
  EXPECT_EQ(nv21->ppu8Plane[1][0], 0xCD);
  // The ten pixels of the first row count up, so the expected 2, 1, 0 and 6, 5, 4 show red and
  // blue swapped and the fourth channel dropped. The sizes are equal, which leaves the values
  // themselves unchanged.
  for (int x = 0; x < 40; ++x) rgba->ppu8Plane[0][x] = static_cast<uint8_t>(x);
  for (const auto resize : {resizeBase, resizeFixed<kFixBilinear>}) {
    // Cleared for each function, so that the second can't pass on the result of the first.
    bgr.fill(0, 0);
    ASSERT_EQ(resize(rgba.get(), bgr.get()), kCvOk);
    EXPECT_THAT(std::vector<int>(bgr->ppu8Plane[0], bgr->ppu8Plane[0] + 6), ElementsAre(2, 1, 0, 6, 5, 4));
  }
}

// Where other images have kernels for whole ratios, which round otherwise.
TEST(Resize, lumaOfPairedFormatsTurnsGrayByTheGeneralRule) {
  std::mt19937 random(5);
  for (const uint32_t format : {kPixelNV12, kPixelNV21})
    for (const int size : {16, 32, 64, 128, 256}) {
      SCOPED_TRACE(::testing::Message() << "format " << format << ", size " << size);
      GuardedImage source(format, 64, 64), target(kPixelGray, size, size);
      ASSERT_EQ(keloResizeBilinear(source.fillRandom(random).get(), target.get(), nullptr), kCvOk);
      // Copies the description, not the pixels. Labelled as gray, it lets expectResized compare
      // the one plane that the target has.
      VImage luma = *source;
      luma.u32PixelArrayFormat = kPixelGray;
      expectResized(luma, *target,
                    [](const Channel& c, int x, int y) { return double((weighed(c, x, y) + 32768) >> 16); });
    }
}

TEST(Resize, refusesWhatItCantDo) {
  testing::LogCapture log;
  GuardedImage nv21(kPixelNV21, 20, 20), nv12(kPixelNV12, 10, 10), gray(kPixelGray, 20, 20), bgr(kPixelBGR, 10, 10),
      rgb(kPixelRGB, 20, 20), tiny(kPixelGray, 4, 20), ten(10, 20, 20);
  // Both share the pixels of nv21 and differ only in the height they claim.
  VImage odd = *nv21, flat = *nv21;
  odd.i32Height = 19;
  flat.i32Height = 0;
  struct Case {
    const char* what;
    int64_t result, expected;
  };
  // The calls run while this list is built, before the first comparison, and a failure doesn't
  // hide the later ones.
  for (const Case& c : {
           Case{"null", keloResizeBilinear(nullptr, gray.get(), nullptr), kCvInvalid},
           {"odd NV21", keloResizeBilinear(nv21.get(), &odd, nullptr), kCvInvalid},
           {"gray to BGR", keloResizeBilinear(gray.get(), bgr.get(), nullptr), kCvUnsupported},
           {"format 10", keloResizeBilinear(ten.get(), ten.get(), nullptr), kCvUnsupported},
           {"nearest, other format", keloResizeNearest(nv21.get(), nv12.get(), nullptr), kCvInvalid},
           {"fix, below 5", ozkResizeFix(tiny.get(), gray.get(), kFixBilinear), kCvInvalid},
           {"fix, NV21 to BGR", ozkResizeFix(nv21.get(), bgr.get(), kFixBilinear), kCvInvalid},
           {"fix, odd NV21", ozkResizeFix(nv21.get(), &odd, kFixBilinear), kCvInvalid},
           {"fix, RGB to BGR", ozkResizeFix(rgb.get(), bgr.get(), kFixBilinear), kCvUnsupported},
           {"fix, area of colour", ozkResizeFix(rgb.get(), bgr.get(), kFixArea), kCvUnsupported},
           {"NV21 without rows", ozkResizeNV21BilinearU8(&flat, nv21.get()), kCvInvalid},
           {"image, other format", VImgResize(nullptr, nv21.get(), nv12.get(), 9), kFormatMismatch},
           {"image, gray", VImgResize(nullptr, gray.get(), gray.get(), kResizeNearest), kInvalidValue},
           {"image, mode", VImgResize(nullptr, nv21.get(), nv21.get(), 2), kInvalidValue},
           {"block, mode", resizeBlock<4>(gray.get(), gray.get()), kInvalidValue},
           {"not fourfold", VImgResizeNearestNV21_Upscale4(nv21.get(), nv21.get()), kInvalidValue},
       })
    EXPECT_EQ(c.result, c.expected) << c.what;
}

TEST(Resize, writesNothingWhereAPlaneIsMissing) {
  const struct {
    int64_t (*resize)(const VImage*, VImage*);
    uint32_t from, to;
    // The codes differ by function: converting to separate planes reports kOk even though it
    // writes nothing.
    int64_t result;
  } cases[] = {{resizeFixed<kFixBilinear>, kPixelNV21, kPixelNV21, kCvInvalid},
               {resizeFixed<kFixNearest>, kPixelYV12, kPixelYV12, kCvInvalid},
               {resizeImage<kResizeNearest>, kPixelNV21, kPixelNV21, kNullArgument},
               {resizeImage<kResizeNearest>, kPixelYUV444, kPixelYUV444, kNullArgument},
               {resizePlanesOfNV21, kPixelNV21, kPixelYUV444, kOk}};
  for (const auto& [resize, from, to, result] : cases)
    for (const bool inTarget : {false, true}) {
      GuardedImage source(from, 8, 8), target(to, 8, 8);
      // Only these copies lose a plane; the guarded images keep theirs. The source holds 1, so a
      // luma row that was written would no longer start with 0xCD.
      VImage images[] = {*source.fill(0, 1), *target};
      images[inTarget].ppu8Plane[1] = nullptr;
      EXPECT_EQ(resize(&images[0], &images[1]), result) << from << ", " << inTarget;
      // Luma is present on both sides, so this fails if a resize fills it before it notices the
      // missing chroma.
      EXPECT_EQ(plane(*target).row(0)[0], 0xCD);
    }
}

}  // namespace
}  // namespace kelo
