#include "fenx/base/image_operations.h"

#include <gtest/gtest.h>

#include <vector>

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/plane.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

VImageF descriptor(GuardedImage& image) { return VImage2VImageF(*image); }

TEST(ImageOperations, PacksRgbaIntoNv21) {
  const struct {
    uint8_t r, g, b, y, u, v;
  } colors[] = {{255, 255, 255, 255, 128, 128}, {0, 0, 255, 29, 255, 107}, {255, 0, 0, 76, 85, 255}};
  for (const auto& color : colors) {
    GuardedImage rgba(kPixelRGBA, 4, 4), nv21(kPixelNV21, 4, 4);
    for (int y = 0; y < 4; ++y)
      for (int x = 0; x < 4; ++x) {
        const uint8_t pixel[] = {color.r, color.g, color.b, 9};
        std::copy_n(pixel, 4, plane(*rgba).row(y) + 4 * x);
      }
    VImageF target = descriptor(nv21);
    std::vector<uint8_t> chroma(2 * 20, 0);  // its rows are longer than those of luma
    target.data[1] = chroma.data();
    target.stride[1] = 20;
    ASSERT_TRUE(rgbaToNV21(descriptor(rgba), target).ok());
    EXPECT_TRUE(nv21.intact());
    EXPECT_EQ(plane(*nv21).row(3)[3], color.y);
    for (const int row : {0, 1}) {
      EXPECT_EQ(chroma[20 * row + 2], color.v);
      EXPECT_EQ(chroma[20 * row + 3], color.u);
      EXPECT_EQ(chroma[20 * row + 4], 0);
    }
  }
}

TEST(ImageOperations, PacksWhiteIntoP010) {
  std::vector<uint16_t> white(2 * 2 * 3, 1023), luma(4), chroma(2);
  VImageF rgb = {0, kPixelRGB16, 2, 2}, p010 = {0, kPixelP010, 2, 2};
  rgb.data[0] = reinterpret_cast<uint8_t*>(white.data());
  rgb.stride[0] = 12;
  p010.data[0] = reinterpret_cast<uint8_t*>(luma.data());
  p010.data[1] = reinterpret_cast<uint8_t*>(chroma.data());
  p010.stride[0] = p010.stride[1] = 4;
  ASSERT_TRUE(rgb48ToP010(rgb, p010).ok());
  EXPECT_EQ(luma, std::vector<uint16_t>(4, 65472));
  EXPECT_EQ(chroma, std::vector<uint16_t>(2, 32768));
}

TEST(ImageOperations, RefusesToPackWhatDoesNotFit) {
  GuardedImage rgba(kPixelRGBA, 4, 4), nv21(kPixelNV21, 4, 4), wide(kPixelNV21, 6, 4);
  VImageF oddRgba = descriptor(rgba), oddNv21 = descriptor(nv21);
  oddRgba.height = oddNv21.height = 3;
  testing::LogCapture log;
  EXPECT_EQ(rgbaToNV21(descriptor(rgba), descriptor(wide)).cause, Cause::kUnsupported);
  EXPECT_EQ(log.lines().size(), 3u);
  EXPECT_EQ(rgbaToNV21(oddRgba, oddNv21).cause, Cause::kUnsupported);
  EXPECT_EQ(rgb48ToP010(descriptor(rgba), descriptor(nv21)).cause, Cause::kUnsupported);
}

TEST(ImageOperations, ThresholdsTheDestinationsSize) {
  GuardedImage source(kPixelGray, 4, 4), half(kPixelGray, 2, 2);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 4; ++x) plane(*source).row(y)[x] = static_cast<uint8_t>(40 * y + 10 * x);
  ASSERT_TRUE(threshold(*source, *half, 200, 3, 10).ok());
  EXPECT_EQ(plane(*half).row(0)[1], 3);
  EXPECT_EQ(plane(*half).row(1)[0], 200);
  EXPECT_EQ(threshold(*half, *source, 200, 3, 10).cause, Cause::kUnsupported);
}

}  // namespace
}  // namespace kelo
