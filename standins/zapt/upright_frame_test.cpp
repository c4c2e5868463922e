#include "standins/zapt/upright_frame.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo::zapt {
namespace {

using testing::GuardedImage;

ZAPTFrame frameOf(const VImage& image, int rotation) {
  ZAPTFrame frame = {.rotation = rotation};
  frame.image.format = image.u32PixelArrayFormat;
  frame.image.width = image.i32Width;
  frame.image.height = image.i32Height;
  std::copy_n(image.ppu8Plane, 4, frame.image.data);
  std::copy_n(image.pi32Pitch, 4, frame.image.stride);
  return frame;
}

// One colour in every format; an interleaved plane repeats the given bytes.
TEST(UprightFrame, ReadsTheColoursOfEveryFormat) {
  struct Case {
    uint32_t format;
    std::vector<std::vector<uint8_t>> planes;
  };
  for (const Case& test : {Case{kPixelRGB, {{200, 100, 50}}},
                           {kPixelBGR, {{50, 100, 200}}},
                           {kPixelRGBA, {{200, 100, 50, 9}}},
                           {kPixelBGRA, {{50, 100, 200, 9}}},
                           {kPixelNV12, {{124}, {86, 182}}},
                           {kPixelNV21, {{124}, {182, 86}}},
                           {kPixelYUV444, {{124}, {86}, {182}}},
                           {kPixelYV12, {{124}, {182}, {86}}},
                           {kPixelP010, {{9, 124}, {9, 86, 9, 182}}}}) {
    SCOPED_TRACE(pixelFormat(test.format).name);
    for (const int width : {6, 2402}) {  // the wide one is reduced
      GuardedImage image(test.format, width, 10);
      for (size_t i = 0; i < test.planes.size(); ++i) {
        const Plane plane = kelo::plane(*image, static_cast<int>(i));
        for (int y = 0; y < plane.height; ++y)
          for (int x = 0; x < plane.width; ++x) plane.row(y)[x] = test.planes[i][x % test.planes[i].size()];
      }
      const ZAPTFrame frame = frameOf(*image, 0);
      const auto upright = UprightFrame::of(*UprightView::of(frame), frame.image);
      ASSERT_TRUE(upright);
      const ConstPlane luma = upright->luma();
      for (const PointF corner : {PointF{0, 0}, PointF{luma.width - 1.0f, luma.height - 1.0f}}) {
        const int x = static_cast<int>(corner.x), y = static_cast<int>(corner.y);
        EXPECT_NEAR(luma.row(y)[x], 124, 1);
        EXPECT_NEAR(upright->blue().row(y)[x], 86, 1);
        EXPECT_NEAR(upright->red().row(y)[x], 182, 1);
      }
    }
  }
}

TEST(UprightFrame, PlacesLeadBackToTheirPixel) {
  GuardedImage image(kPixelGray, 8, 6);
  image.fill(0, 0);
  plane(*image).row(1)[5] = 255;
  for (const int rotation : {0, 90, 180, 270}) {
    SCOPED_TRACE(rotation);
    const ZAPTFrame frame = frameOf(*image, rotation);
    const UprightView view = *UprightView::of(frame);
    const PointF place = view.fromFrame(PointF{5.5f, 1.5f});
    const auto upright = UprightFrame::of(view, frame.image);
    EXPECT_EQ(upright->luma().row(static_cast<int>(place.y))[static_cast<int>(place.x)], 255);
    EXPECT_EQ(view.toFrame(place).x, 5.5f);
    EXPECT_EQ(view.toFrame(place).y, 1.5f);
  }
}

}  // namespace
}  // namespace kelo::zapt
