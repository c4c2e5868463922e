#include "kelo/resize.h"

#include <gmock/gmock.h>

#include <numeric>
#include <vector>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/result.h"
#include "imagelib/resize/cv_resize.h"
#include "imagelib/resize/taps.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using ::testing::ElementsAreArray;
using testing::GuardedBlock;
using testing::GuardedImage;

template <class T>
std::vector<int> rowOf(PlaneOf<T> plane, int y) {
  return {plane.row(y), plane.row(y) + plane.width};
}

template <class T>
void setRow(PlaneOf<T> plane, int y, std::initializer_list<int> values) {
  std::copy(values.begin(), values.end(), plane.row(y));
}

template <class T>
PlaneOf<T> samples(GuardedImage& image) {
  const Plane bytes = plane(*image);
  return {reinterpret_cast<T*>(bytes.data), bytes.width / int{sizeof(T)}, bytes.height, bytes.pitch / int{sizeof(T)}};
}

TEST(CentreAxis, putsPixelCentresOnEachOther) {
  const auto weights = [](int source, int target, int from, int count) {
    std::vector<int> result;
    for (int i = from; i < from + count; ++i) result.push_back(CentreAxis(source, target)(i).weight);
    return result;
  };
  EXPECT_THAT(weights(10, 20, 1, 4), ElementsAre(64, 192, 64, 192));
  EXPECT_THAT(weights(10, 40, 4, 4), ElementsAre(160, 224, 32, 96));
  EXPECT_THAT(weights(10, 5, 0, 2), ElementsAre(128, 128));
  const Tap first = CentreAxis(10, 20)(0), last = CentreAxis(10, 20)(19);
  EXPECT_EQ(first.second, 0);
  EXPECT_EQ(last.first, 9);
  EXPECT_EQ(last.second, 9);
}

// Every resize of every format at awkward sizes: a flat image stays flat, and nothing but its pixels is written.
TEST(Resize, keepsFlatImagesFlatAndStaysInside) {
  using Resize = int64_t (*)(const VImage*, VImage*);
  struct Case {
    const char* name;
    Resize resize;
    std::vector<uint32_t> formats;
  };
  const Case cases[] = {
      {"keloResizeBilinear",
       [](const VImage* s, VImage* t) -> int64_t { return keloResizeBilinear(s, t, nullptr); },
       {kPixelBGR, kPixelBGRA, kPixelGray, kPixelNV12, kPixelNV21, kPixelS32, kPixelS16, kPixelU16, 38, 39, 52, 54,
        kPixelP010}},
      {"keloResizeNearest",
       [](const VImage* s, VImage* t) -> int64_t { return keloResizeNearest(s, t, nullptr); },
       {kPixelGray, kPixelNV21, kPixelS16, kPixelU16}},
      {"ozkResizeFix",
       [](const VImage* s, VImage* t) -> int64_t { return ozkResizeFix(s, t, kFixBilinear); },
       {kPixelBGR, kPixelGray, kPixelNV21}},
      {"ozkResizeFix, nearest",
       [](const VImage* s, VImage* t) -> int64_t { return ozkResizeFix(s, t, kFixNearest); },
       {kPixelGray}},
      {"ozkResizeFix, corner",
       [](const VImage* s, VImage* t) -> int64_t { return ozkResizeFix(s, t, kFixBilinearCorner); },
       {kPixelGray}},
      {"ozkResizeFix, area",
       [](const VImage* s, VImage* t) -> int64_t { return ozkResizeFix(s, t, kFixArea); },
       {kPixelGray}},
      {"VImgResize, nearest",
       [](const VImage* s, VImage* t) { return VImgResize(nullptr, s, t, kResizeNearest); },
       {kPixelBGR, kPixelNV21, kPixelYUV444, kPixelYV12}},
      {"VImgResize, bilinear",
       [](const VImage* s, VImage* t) { return VImgResize(nullptr, s, t, kResizeBilinear); },
       {kPixelRGB, kPixelBGRA, kPixelNV21}},
  };
  const std::pair<int, int> sizes[] = {{16, 12}, {32, 24}, {64, 48}, {8, 6}, {20, 14}, {50, 8}, {6, 40}, {130, 34}};
  for (const Case& c : cases)
    for (uint32_t format : c.formats)
      for (const auto& [width, height] : sizes) {
        SCOPED_TRACE(::testing::Message()
                     << c.name << ", format " << format << ": 32 x 24 to " << width << " x " << height);
        GuardedImage source(format, 32, 24, 8), target(format, width, height, 16);
        for (int i = 0; i < pixelFormat(format).planes; ++i) source.fill(i, 100);
        ASSERT_EQ(c.resize(source.get(), target.get()), 0);
        for (int i = 0; i < pixelFormat(format).planes; ++i) {
          const Plane result = plane(*target, i);
          for (int y = 0; y < result.height; ++y)
            for (int x = 0; x < result.width; ++x) ASSERT_EQ(result.row(y)[x], 100) << i << ": " << x << ", " << y;
        }
        EXPECT_TRUE(target.intact());
      }
}

// From rows of a few bytes to reductions of ten times, against the definition written out for one pixel.
TEST(Resize, blendsTheFourNeighboursByTheirDistance) {
  std::mt19937 random(3);
  const struct {
    int sourceWidth, sourceHeight, width, height;
  } cases[] = {{37, 29, 31, 23}, {37, 29, 17, 40}, {37, 29, 90, 11}, {37, 29, 1, 1},
               {4, 3, 9, 7},     {121, 5, 40, 3},  {401, 5, 39, 3}};
  for (const auto& [sourceWidth, sourceHeight, width, height] : cases) {
    SCOPED_TRACE(::testing::Message() << sourceWidth << " to " << width);
    GuardedImage source(kPixelBGR, sourceWidth, sourceHeight), target(kPixelBGR, width, height);
    source.fillRandom(random);
    ASSERT_EQ(keloResizeBilinear(source.get(), target.get(), nullptr), kCvOk);
    const CentreAxis across(sourceWidth, width), down(sourceHeight, height);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < 3 * width; ++x) {
        const Tap column = across(x / 3), row = down(y);
        const auto at = [&](int r, int c) { return int{plane(*source).row(r)[3 * c + x % 3]}; };
        const int upper =
            (256 - column.weight) * at(row.first, column.first) + column.weight * at(row.first, column.second);
        const int lower =
            (256 - column.weight) * at(row.second, column.first) + column.weight * at(row.second, column.second);
        const uint32_t sum =
            static_cast<uint32_t>(upper) * (256 - row.weight) + static_cast<uint32_t>(lower) * row.weight;
        ASSERT_EQ(plane(*target).row(y)[x], (sum + 32768) >> 16) << x << ", " << y;
      }
  }
}

TEST(Resize, rowRangesTogetherEqualTheWholeImage) {
  std::mt19937 random(4);
  for (uint32_t format : {kPixelGray, kPixelNV21, kPixelU16})
    for (int size : {12, 24, 96, 192, 40}) {
      GuardedImage source(format, 48, 48), whole(format, size, size), parts(format, size, size);
      source.fillRandom(random);
      ASSERT_EQ(keloResizeBilinear(source.get(), whole.get(), nullptr), kCvOk);
      for (int row = 0; row < size; row += 4)
        ASSERT_TRUE(ozkResizeBilinearRange(source.get(), parts.get(), row, row + 4, nullptr).ok());
      for (int i = 0; i < pixelFormat(format).planes; ++i)
        EXPECT_TRUE(testing::samePixels(plane(*whole, i), plane(*parts, i))) << format << ", " << size;
    }
}

TEST(Resize, roundsAsEachSampleTypeDoes) {
  // Eight pixels a block of -1.5: 16-bit samples round it away from zero, 32-bit ones up.
  GuardedImage shorts(kPixelS16, 6, 4), shortsHalf(kPixelS16, 3, 2), words(kPixelS32, 6, 4), wordsHalf(kPixelS32, 3, 2);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 6; ++x) {
      samples<int16_t>(shorts).row(y)[x] = static_cast<int16_t>(-1 - x % 2);
      samples<int32_t>(words).row(y)[x] = -1 - x % 2;
    }
  ASSERT_EQ(keloResizeBilinear(shorts.get(), shortsHalf.get(), nullptr), kCvOk);
  ASSERT_EQ(keloResizeBilinear(words.get(), wordsHalf.get(), nullptr), kCvOk);
  EXPECT_EQ(samples<int16_t>(shortsHalf).row(0)[0], -2);
  EXPECT_EQ(samples<int32_t>(wordsHalf).row(0)[0], -1);

  // A quarter is the mean of a block's centre, truncated for bytes and rounded for 16-bit samples.
  GuardedImage bytes(kPixelGray, 16, 4), bytesQuarter(kPixelGray, 4, 1), wide(kPixelU16, 16, 4),
      wideQuarter(kPixelU16, 4, 1);
  for (int x = 0; x < 16; ++x) {
    samples<uint8_t>(bytes).row(1)[x] = samples<uint8_t>(bytes).row(2)[x] = static_cast<uint8_t>(1 + x % 2);
    samples<uint16_t>(wide).row(1)[x] = samples<uint16_t>(wide).row(2)[x] = static_cast<uint16_t>(1 + x % 2);
  }
  ASSERT_EQ(keloResizeBilinear(bytes.get(), bytesQuarter.get(), nullptr), kCvOk);
  ASSERT_EQ(keloResizeBilinear(wide.get(), wideQuarter.get(), nullptr), kCvOk);
  EXPECT_EQ(samples<uint8_t>(bytesQuarter).row(0)[0], 1);
  EXPECT_EQ(samples<uint16_t>(wideQuarter).row(0)[0], 2);
}

TEST(Resize, nearestTakesTheLowerRightOfTwoEquallyNear) {
  GuardedImage source(kPixelGray, 4, 4), half(kPixelGray, 2, 2), twice(kPixelGray, 8, 8);
  for (int y = 0; y < 4; ++y) std::iota(plane(*source).row(y), plane(*source).row(y) + 4, 4 * y);
  ASSERT_EQ(keloResizeNearest(source.get(), half.get(), nullptr), kCvOk);
  EXPECT_THAT(rowOf(plane(*half), 0), ElementsAre(5, 7));
  EXPECT_THAT(rowOf(plane(*half), 1), ElementsAre(13, 15));
  ASSERT_EQ(keloResizeNearest(source.get(), twice.get(), nullptr), kCvOk);
  EXPECT_THAT(rowOf(plane(*twice), 1), ElementsAre(0, 0, 1, 1, 2, 2, 3, 3));
}

TEST(Resize, grayStandsForLuma) {
  GuardedImage gray(kPixelGray, 20, 20), nv21(kPixelNV21, 30, 30), rgba(kPixelRGBA, 10, 10), bgr(kPixelBGR, 10, 10);
  gray.fill(0, 9);
  ASSERT_EQ(keloResizeBilinear(gray.get(), nv21.get(), nullptr), kCvOk);
  EXPECT_EQ(nv21->ppu8Plane[0][40], 9);
  EXPECT_EQ(nv21->ppu8Plane[1][0], 0xCD);
  for (int x = 0; x < 40; ++x) rgba->ppu8Plane[0][x] = static_cast<uint8_t>(x);
  ASSERT_EQ(keloResizeBilinear(rgba.get(), bgr.get(), nullptr), kCvOk);
  EXPECT_THAT(std::vector<int>(bgr->ppu8Plane[0], bgr->ppu8Plane[0] + 6), ElementsAre(2, 1, 0, 6, 5, 4));
}

TEST(Resize, refusesWhatItCantDo) {
  testing::LogCapture log;
  GuardedImage nv21(kPixelNV21, 20, 20), nv12(kPixelNV12, 10, 10), gray(kPixelGray, 20, 20), bgr(kPixelBGR, 10, 10),
      rgb(kPixelRGB, 20, 20), tiny(kPixelGray, 4, 20), ten(10, 20, 20);
  VImage odd = *nv21;
  odd.i32Height = 19;
  struct Case {
    const char* what;
    int64_t result, expected;
  };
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
           {"image, other format", VImgResize(nullptr, nv21.get(), nv12.get(), 9), kFormatMismatch},
           {"image, gray", VImgResize(nullptr, gray.get(), gray.get(), kResizeNearest), kInvalidValue},
           {"image, mode", VImgResize(nullptr, nv21.get(), nv21.get(), 2), kInvalidValue},
           {"not fourfold", VImgResizeNearestNV21_Upscale4(nv21.get(), nv21.get()), kInvalidValue},
       })
    EXPECT_EQ(c.result, c.expected) << c.what;
}

TEST(FixedResize, averagesAndPicksByItsOwnRules) {
  GuardedImage source(kPixelGray, 10, 10), half(kPixelGray, 5, 5);
  source.fill(0, 0);
  plane(*source).row(1)[1] = 2;
  plane(*source).row(1)[3] = 1;
  ASSERT_EQ(ozkResizeFix(source.get(), half.get(), kFixBilinear), kCvOk);
  EXPECT_THAT(rowOf(plane(*half), 0), ElementsAre(1, 0, 0, 0, 0));

  // Reducing by other than a whole factor, chroma pairs are copied and luma rounds down.
  std::mt19937 random(5);
  GuardedImage nv21(kPixelNV21, 100, 100), smaller(kPixelNV21, 60, 60);
  nv21.fillRandom(random);
  ASSERT_EQ(ozkResizeFix(nv21.get(), smaller.get(), kFixBilinear), kCvOk);
  const CentreAxis axis(100, 60);
  for (int i = 0; i < 30; ++i) {
    const uint8_t* pair = plane(*nv21, 1).row(axis(20).first / 2) + 2 * (axis(2 * i).first / 2);
    EXPECT_EQ(plane(*smaller, 1).row(10)[2 * i], pair[0]);
    EXPECT_EQ(plane(*smaller, 1).row(10)[2 * i + 1], pair[1]);
  }
}

TEST(FixedResize, weighsAreas) {
  GuardedImage source(kPixelGray, 10, 10), wider(kPixelGray, 15, 10);
  for (int y = 0; y < 10; ++y) setRow(plane(*source), y, {0, 20, 40, 60, 80, 100, 120, 140, 160, 180});
  ASSERT_EQ(ozkResizeFix(source.get(), wider.get(), kFixArea), kCvOk);
  EXPECT_THAT(rowOf(plane(*wider), 4), ElementsAre(0, 10, 20, 40, 50, 60, 80, 90, 100, 120, 130, 140, 160, 170, 180));

  GuardedImage fifteen(kPixelGray, 15, 15), ten(kPixelGray, 10, 10);
  for (int y = 0; y < 15; ++y) setRow(plane(*fifteen), y, {90, 0, 30, 90, 0, 30, 90, 0, 30, 90, 0, 30, 90, 0, 30});
  ASSERT_EQ(ozkResizeFix(fifteen.get(), ten.get(), kFixArea), kCvOk);
  EXPECT_THAT(rowOf(plane(*ten), 7), ElementsAre(60, 20, 60, 20, 60, 20, 60, 20, 60, 20));
}

TEST(ImageResize, alignsTheFirstPixels) {
  const uint8_t source[] = {0, 255};
  uint8_t target[4];
  EXPECT_EQ(VImgResize_Bilinear_NEON(source, 2, 2, 1, target, 4, 4, 1, 1), kOk);
  EXPECT_THAT(target, ElementsAre(0, 128, 255, 255));

  GuardedImage nv21(kPixelNV21, 2, 2), larger(kPixelNV21, 6, 6);
  setRow(plane(*nv21), 0, {10, 20});
  setRow(plane(*nv21), 1, {30, 40});
  ASSERT_EQ(VImgResize(nullptr, nv21.get(), larger.get(), kResizeNearest), kOk);
  EXPECT_THAT(rowOf(plane(*larger), 0), ElementsAre(10, 10, 10, 20, 20, 20));
  EXPECT_THAT(rowOf(plane(*larger), 3), ElementsAre(30, 30, 30, 40, 40, 40));
}

TEST(RoiResize, fillsWholePairsOfTheRectangleOnly) {
  GuardedImage source(kPixelNV21, 6, 6), target(kPixelNV21, 6, 6);
  source.fill(0, 50).fill(1, 60);
  const VRECT rect = {-3, 0, 5, 5};
  ASSERT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &rect, target.get(), 1, 1), kOk);
  for (int y = 0; y < 6; ++y)
    for (int x = 0; x < 6; ++x) {
      EXPECT_EQ(plane(*target, 0).row(y)[x], x < 4 && y < 4 ? 50 : 0xCD) << x << ", " << y;
      if (y < 3) {
        EXPECT_EQ(plane(*target, 1).row(y)[x], x < 4 && y < 2 ? 60 : 0xCD) << x << ", " << y;
      }
    }
  EXPECT_TRUE(target.intact());
}

TEST(RoiResize, blendsHalfWayAndReadsNothingBeyondTheSource) {
  GuardedImage source(kPixelNV21, 20, 4), target(kPixelNV21, 20, 4);
  source.fill(1, 128);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 20; ++x) plane(*source).row(y)[x] = x % 2 ? 255 : 0;
  const VRECT whole = {0, 0, 20, 4};
  ASSERT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &whole, target.get(), 0.5f, 0.5f), kOk);
  EXPECT_THAT(rowOf(plane(*target), 0),
              ElementsAre(0, 128, 255, 128, 0, 128, 255, 128, 0, 128, 255, 128, 0, 128, 255, 128, 0, 128, 255, 128));
  ASSERT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &whole, target.get(), 3, 3), kOk);
  EXPECT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), &whole, target.get(), 0, 1), kInvalidValue);
  EXPECT_EQ(VImgResize_Bilinear_ROI(nullptr, source.get(), nullptr, target.get(), 1, 1), kNullArgument);
  GuardedImage gray(kPixelGray, 20, 4);
  gray->ppu8Plane[1] = source->ppu8Plane[1];
  EXPECT_EQ(VImgResize_Bilinear_ROI(nullptr, gray.get(), &whole, gray.get(), 1, 1), kFormatMismatch);
}

TEST(PlanesFromNV21, takeTheMiddleOfBlocksOfEight) {
  GuardedImage source(kPixelNV21, 64, 16), target(kPixelYUV444, 8, 2);
  for (int y = 0; y < 16; ++y)
    for (int x = 0; x < 64; ++x) plane(*source).row(y)[x] = static_cast<uint8_t>(10 * (x % 8) + y % 8);
  source.fill(1, 77);
  EXPECT_EQ(VImgResize_nv212yuv_opt(nullptr, source.get(), target.get()), 0);
  EXPECT_THAT(rowOf(plane(*target, 0), 1), ::testing::Each(38));  // the mean of 33 and 43
  EXPECT_THAT(rowOf(plane(*target, 2), 1), ::testing::Each(77));
  EXPECT_TRUE(target.intact());
}

TEST(BlockResize, blendsExactRatiosByFixedWeights) {
  struct Case {
    std::vector<std::vector<int>> source;
    int width, height;
    std::vector<int> row;
  };
  for (const Case& c : {Case{{{0, 100}}, 4, 2, {0, 25, 75, 100}}, Case{{{0, 80}}, 8, 4, {0, 0, 10, 30, 50, 70, 80, 80}},
                        Case{{{10, 20}, {30, 41}}, 1, 1, {25}}}) {
    GuardedBlock<uint8_t> source(static_cast<int>(c.source[0].size()), static_cast<int>(c.source.size()));
    GuardedBlock<uint8_t> target(c.width, c.height);
    for (size_t y = 0; y < c.source.size(); ++y)
      std::copy(c.source[y].begin(), c.source[y].end(), source.plane().row(static_cast<int>(y)));
    ASSERT_EQ(VBlkResize(nullptr, source.get(), target.get(), kResizeBilinear), kOk);
    for (int y = 0; y < c.height; ++y) EXPECT_THAT(rowOf(target.plane(), y), ElementsAreArray(c.row));
    EXPECT_TRUE(target.intact());
  }
}

TEST(BlockResize, servesEveryModeAtAnySize) {
  std::mt19937 random(6);
  for (const auto& [width, height] : {std::pair{13, 9}, {7, 1}, {40, 31}, {19, 3}}) {
    GuardedBlock<uint8_t> source(41, 23), target(width, height);
    std::fill_n(source.plane().data, 23 * source.plane().pitch - 3, 90);
    for (uint32_t mode : {kResizeNearest, kResizeBilinear, kResizeAreaMean, kResizeMean3x3}) {
      SCOPED_TRACE(::testing::Message() << width << " x " << height << ", mode " << mode);
      const int64_t result = VBlkResize(nullptr, source.get(), target.get(), mode);
      EXPECT_EQ(result, mode == kResizeAreaMean && width > 20 ? 3 : 0);
      for (int y = 0; y < height && result == 0; ++y) EXPECT_THAT(rowOf(target.plane(), y), ::testing::Each(90));
      EXPECT_TRUE(target.intact());
    }
  }
  GuardedBlock<uint8_t> block(4, 4);
  EXPECT_EQ(VBlkResize(nullptr, block.get(), block.get(), 4), kInvalidValue);
}

TEST(BlockResize, areaMeansFollowBothRatios) {
  GuardedBlock<uint8_t> source(8, 4), target(4, 4);
  for (int y = 0; y < 4; ++y) std::fill_n(source.plane().row(y), 8, 50 * y);
  ASSERT_EQ(VBlkResize(nullptr, source.get(), target.get(), kResizeAreaMean), kOk);
  for (int y = 0; y < 4; ++y) EXPECT_EQ(target.at(0, y), y == 0 ? 0 : 50 * y - 25) << y;
}

}  // namespace
}  // namespace kelo
