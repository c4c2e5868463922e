#include "kelo/blend.h"

#include <gmock/gmock.h>

#include <vector>

#include "imagelib/base/owned.h"
#include "imagelib/base/result.h"
#include "phone/ozk_cv.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

GuardedImage frameOf(int width, int height, int y, int u, int v, uint32_t format = kPixelNV21) {
  GuardedImage frame(format, width, height);
  frame.fill(0, static_cast<uint8_t>(y));
  if (format == kPixelYV12) {
    frame.fill(1, static_cast<uint8_t>(v)).fill(2, static_cast<uint8_t>(u));
  } else {
    const Plane chroma = plane(*frame, 1);
    for (int row = 0; row < chroma.height; ++row)
      for (int x = 0; x < chroma.width; ++x)
        chroma.row(row)[x] = static_cast<uint8_t>((x % 2 == 0) == (format == kPixelNV21) ? v : u);
  }
  return frame;
}

GuardedImage templateOf(int width, int height, int b, int g, int r, int a) {
  GuardedImage templ(kPixelBGRA, width, height);
  const Plane pixels = plane(*templ);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const int values[] = {b, g, r, a};
      std::copy(values, values + 4, pixels.row(y) + 4 * x);
    }
  return templ;
}

struct Pixel {
  int y, u, v;
  bool operator==(const Pixel&) const = default;
};
void PrintTo(const Pixel& p, std::ostream* out) { *out << "Y " << p.y << ", U " << p.u << ", V " << p.v; }

Pixel pixelAt(const VImage& image, int x, int y) {
  const uint8_t* pair = plane(image, 1).row(y / 2) + x / 2 * 2;
  return {plane(image).row(y)[x], pair[1], pair[0]};
}

TEST(BlendKernels, followTheirModes) {
  using Kernel = int64_t(void*, VImage*, const VImage*, int64_t);
  struct Case {
    const char* what;
    Kernel* kernel;
    int luma, gray, level, expected;
  };
  for (const Case& c : {Case{"multiply by mid gray", MergeImg_Multiply_NV21_NEON, 200, 128, 100, 100},
                        Case{"multiply by white", MergeImg_Multiply_NV21_NEON, 200, 255, 100, 200},
                        Case{"half of black", MergeImg_Alpha_NV21_NEON, 200, 0, 50, 100},
                        Case{"all of the template", MergeImg_Alpha_NV21_NEON, 200, 30, 100, 30},
                        Case{"overlay's darker branch", MergeImg_Overlay_NV21_NEON, 128, 64, 100, 64},
                        Case{"overlay's brighter branch", MergeImg_Overlay_NV21_NEON, 129, 64, 100, 67},
                        Case{"soft light of mid gray", MergeImg_SoftLight_NV21_NEON, 100, 127, 100, 99},
                        Case{"darken to the template", MergeImg_Darken_NV21_NEON, 200, 100, 100, 100},
                        Case{"darken keeps what is darker", MergeImg_Darken_NV21_NEON, 90, 100, 100, 90}}) {
    GuardedImage frame = frameOf(6, 4, c.luma, 128, 128);
    const GuardedImage templ = templateOf(3, 2, c.gray, c.gray, c.gray, 255);
    EXPECT_EQ(c.kernel(nullptr, frame.get(), &*const_cast<GuardedImage&>(templ), c.level), kOk);
    EXPECT_EQ(pixelAt(*frame, 3, 3), (Pixel{c.expected, 128, 128})) << c.what;
    EXPECT_TRUE(frame.intact()) << c.what;
  }
}

TEST(BlendKernels, serveEveryChromaLayoutAlike) {
  GuardedImage templ = templateOf(4, 4, 20, 60, 200, 255);
  GuardedImage nv21 = frameOf(4, 4, 120, 100, 150), nv12 = frameOf(4, 4, 120, 100, 150, kPixelNV12),
               yv12 = frameOf(4, 4, 120, 100, 150, kPixelYV12);
  ASSERT_EQ(MergeImg_Multiply_NV21_NEON(nullptr, nv21.get(), templ.get(), 70), kOk);
  ASSERT_EQ(MergeImg_Multiply_NV12_NEON(nullptr, nv12.get(), templ.get(), 70), kOk);
  ASSERT_EQ(MergeImg_Multiply_YV12_NEON(nullptr, yv12.get(), templ.get(), 70), kOk);
  const Pixel pixel = pixelAt(*nv21, 0, 0);
  EXPECT_NE(pixel.u, 100);
  EXPECT_EQ(plane(*nv12, 1).row(0)[0], pixel.u);
  EXPECT_EQ(plane(*nv12, 1).row(0)[1], pixel.v);
  EXPECT_EQ(plane(*yv12, 1).row(0)[0], pixel.v);
  EXPECT_EQ(plane(*yv12, 2).row(0)[0], pixel.u);
  EXPECT_EQ(MergeImg_Alpha_NV21_NEON(nullptr, nv12.get(), templ.get(), 70), kFormatMismatch);
}

TEST(BlendKernels, touchOnlyBlocksUnderTheTemplate) {
  GuardedImage frame = frameOf(4, 2, 200, 90, 170), templ = templateOf(4, 2, 0, 0, 0, 0);
  plane(*templ).row(1)[4 * 3 + 3] = 255;
  ASSERT_EQ(MergeImg_Alpha_NV21_NEON(nullptr, frame.get(), templ.get(), 100), kOk);
  EXPECT_EQ(pixelAt(*frame, 1, 1), (Pixel{200, 90, 170}));
  EXPECT_EQ(pixelAt(*frame, 3, 1).y, 0);
  EXPECT_EQ(pixelAt(*frame, 2, 0).y, 200);
}

TEST(TemplateMerge, takesTheTintFromTheSkin) {
  // The mean colour counts 0.9 of the luma: this frame's is R 180, G 140, B 110.
  GuardedImage templ = templateOf(20, 20, 0, 0, 0, 255);
  const GuardedImage skin = frameOf(40, 40, 165, 106, 150);
  const uint32_t mean = _GetMeanBGR(nullptr, &*const_cast<GuardedImage&>(skin), templ.get());
  EXPECT_NEAR(mean & 255, 180, 1);
  EXPECT_NEAR(mean >> 8 & 255, 140, 1);
  EXPECT_NEAR(mean >> 16, 110, 1);

  // At the luma where a tint takes fully, an opaque template leaves the tint itself.
  constexpr uint32_t kMean = 180 | 140 << 8 | 110 << 16;
  struct Case {
    uint32_t mode;
    int luma;
    float b, g, r;
  };
  for (const Case& c : {Case{kMergeDarkeningTint, 175, 60, 90, 180}, Case{kMergeLightTint, 175, 220, 235, 255}}) {
    GuardedImage frame = frameOf(40, 40, c.luma, 128, 128);
    ASSERT_EQ(_MergeImgTempl_ROI(nullptr, nullptr, frame.get(), templ.get(), 2, 100, c.mode, frame.get(), 1, nullptr,
                                 kMean, nullptr),
              kOk);
    const float r = c.mode == kMergeDarkeningTint ? 175 : c.r;  // never above the image's own 175
    EXPECT_NEAR(pixelAt(*frame, 7, 7).y, 0.114f * c.b + 0.587f * c.g + 0.299f * r, 1) << c.mode;
  }
}

TEST(TemplateMerge, placesAndClipsTheTemplate) {
  struct Case {
    int x, y;
    int64_t scale, factor;
    VRECT changed;
  };
  for (const Case& c : {Case{3, 5, 2, 1, {6, 10, 26, 30}}, Case{3, 5, 2, 2, {8, 12, 24, 28}},
                        Case{-4, 0, 1, 1, {0, 0, 6, 10}}, Case{30, 30, 1, 1, {30, 30, 40, 40}}}) {
    GuardedImage frame = frameOf(40, 40, 200, 128, 128), templ = templateOf(10, 10, 0, 0, 0, 255);
    const int32_t position[] = {c.x, c.y};
    ASSERT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), position, c.scale, 100, kMergeAlpha,
                             frame.get(), c.factor),
              kOk);
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 40; ++x) {
        const bool inside = x >= c.changed.left && x < c.changed.right && y >= c.changed.top && y < c.changed.bottom;
        ASSERT_EQ(pixelAt(*frame, x, y).y, inside ? 0 : 200) << c.x << " * " << c.scale << ": " << x << ", " << y;
      }
  }
  GuardedImage frame = frameOf(40, 40, 200, 128, 128), templ = templateOf(10, 10, 0, 0, 0, 255);
  const int32_t beyond[] = {40, 0};
  EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), beyond, 1, 100, kMergeAlpha, frame.get(), 1),
            kInvalidValue);
  EXPECT_EQ(VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), beyond, 1, 0, kMergeAlpha, frame.get(), 1), kOk);
}

TEST(TemplateMerge, givesTheSameOnAPool) {
  std::mt19937 random(7);
  void* pool = ozkMultithreadInit(nullptr, 4);
  GuardedImage source(kPixelNV21, 64, 102), templ(kPixelBGRA, 33, 51);
  source.fillRandom(random);
  templ.fillRandom(random);
  for (uint32_t mode = 1; mode <= 19; ++mode)
    for (int64_t scale : {1, 2, 4}) {
      GuardedImage single(kPixelNV21, 64, 102), pooled(kPixelNV21, 64, 102);
      VImgCpy(source.get(), single.get());
      VImgCpy(source.get(), pooled.get());
      ASSERT_EQ(VMergeImgTempl(nullptr, nullptr, single.get(), templ.get(), nullptr, scale, 80, mode, single.get(), 1),
                kOk);
      ASSERT_EQ(VMergeImgTempl(nullptr, pool, pooled.get(), templ.get(), nullptr, scale, 80, mode, pooled.get(), 1),
                kOk);
      bool changed = false;
      for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(testing::samePixels(plane(*single, i), plane(*pooled, i))) << mode << ", scale " << scale;
        changed |= !testing::samePixels(plane(*single, i), plane(*source, i));
      }
      const bool works = mode != 2 && mode != 16 && mode != 19;
      EXPECT_EQ(changed, works) << "mode " << mode;
    }
  ozkMultithreadUninit(pool);
}

TEST(TemplateMerge, hsvPullsOnlyBrightPixelsToTheMean) {
  testing::LogCapture log;
  GuardedImage frame = frameOf(8, 8, 100, 128, 128), templ = templateOf(8, 8, 0, 0, 0, 255),
               clear = templateOf(8, 8, 0, 0, 0, 0);
  for (int y = 0; y < 8; ++y) std::fill_n(plane(*frame).row(y), 4, 200);
  EXPECT_EQ(
      VMergeImgTempl(nullptr, nullptr, frame.get(), clear.get(), nullptr, 1, 100, kMergeAlphaInHsv, frame.get(), 1), 1);
  EXPECT_EQ(
      VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), nullptr, 1, 100, kMergeAlphaInHsv, frame.get(), 1),
      kOk);
  EXPECT_NEAR(pixelAt(*frame, 1, 1).y, 135, 1);  // 0.9 of the mean of 200 and 100
  EXPECT_EQ(pixelAt(*frame, 6, 1).y, 100);
}

TEST(BlockMerge, mixesThroughAMaskOfAnySize) {
  GuardedBlock<uint8_t> base(8, 6), overlay(8, 6), out(8, 6), mask(4, 2);
  for (int y = 0; y < 6; ++y) {
    std::fill_n(base.plane().row(y), 8, 10);
    std::fill_n(overlay.plane().row(y), 8, 210);
  }
  const uint8_t shares[2][4] = {{0, 255, 128, 0}, {255, 0, 0, 0}};
  for (int y = 0; y < 2; ++y) std::copy_n(shares[y], 4, mask.plane().row(y));
  ASSERT_EQ(VMergeBlkByMask(base.get(), overlay.get(), out.get(), mask.get()), kOk);
  for (const auto& [x, y, expected] : {std::tuple{0, 0, 10}, {2, 2, 210}, {5, 1, 110}, {1, 4, 210}, {3, 5, 10}})
    EXPECT_EQ(out.at(x, y), expected) << x << ", " << y;

  // A part of the block sees its own part of the mask.
  GuardedBlock<uint8_t> part(8, 6);
  const VRECT rect = {2, 0, 4, 3};
  ASSERT_EQ(VMergeBlkByMaskEx(base.get(), overlay.get(), part.get(), mask.get(), &rect), kOk);
  EXPECT_EQ(part.at(2, 1), 210);
  EXPECT_EQ(part.at(4, 1), 0xCD);
  const VBLK none = {};
  ASSERT_EQ(VMergeBlkByMask(base.get(), overlay.get(), out.get(), &none), kOk);
  EXPECT_EQ(out.at(7, 5), 210);
  GuardedBlock<uint8_t> other(7, 6);
  EXPECT_EQ(VMergeBlkByMask(base.get(), other.get(), out.get(), mask.get()), kInvalidValue);
}

TEST(Rebuild, carriesTheEditAndKeepsTheDetail) {
  std::mt19937 random(8);
  for (const auto& [factor, height] : {std::pair{4, 32}, {4, 16}, {2, 32}}) {
    SCOPED_TRACE(::testing::Message() << "factor " << factor << ", " << height << " rows");
    GuardedImage frame(kPixelNV21, 48, height), before(kPixelNV21, 48 / factor, 32 / factor),
        after(kPixelNV21, 48 / factor, 32 / factor), out(kPixelNV21, 48, height);
    frame.fillRandom(random);
    before.fill(0, 100).fill(1, 128);
    after.fill(0, 110).fill(1, 128);
    const int lowRow = (32 - height) / factor;
    int64_t done[2] = {};
    VSTRIPSYNC sync = {done, 1, 2};
    ASSERT_EQ(VImgRebuild(nullptr, frame.get(), before.get(), before.get(), lowRow, 1, out.get(), &sync), kOk);
    EXPECT_EQ(done[1], 1);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*frame, i), plane(*out, i)));
    ASSERT_EQ(VImgRebuild(nullptr, frame.get(), before.get(), after.get(), lowRow, 1, out.get(), nullptr), kOk);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < 48; ++x) ASSERT_EQ(plane(*out).row(y)[x], std::min(plane(*frame).row(y)[x] + 10, 255));
    EXPECT_TRUE(out.intact());
  }
}

TEST(Rebuild, refusesWhatDoesntFit) {
  testing::LogCapture log;
  GuardedImage frame(kPixelNV21, 48, 32), low(kPixelNV21, 24, 16), lower(kPixelNV21, 24, 8), gray(kPixelGray, 48, 32),
      lowGray(kPixelGray, 24, 16);
  int64_t done[1] = {};
  VSTRIPSYNC sync = {done, 1, 1};
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), nullptr, low.get(), 0, 1, frame.get(), nullptr), kNullArgument);
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), low.get(), lower.get(), 0, 1, frame.get(), nullptr), kInvalidValue);
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), lower.get(), lower.get(), 0, 1, frame.get(), nullptr), kInvalidValue);
  EXPECT_EQ(VImgRebuild(nullptr, frame.get(), low.get(), low.get(), 0, 1, frame.get(), &sync), kInvalidValue);
  EXPECT_EQ(VImgRebuild(nullptr, gray.get(), lowGray.get(), lowGray.get(), 0, 1, gray.get(), nullptr), kFormatMismatch);
}

}  // namespace
}  // namespace kelo
