/*
 * Draws a picture whose colours follow a formula, cuts eyes out of it and compares the patch with
 * the formula at the places that EyePlace names. Since the expected colour comes from the place
 * and not from a stored picture, one check serves all six pixel formats and all turns of the eye.
 * A second test hands over frames that can't be read.
 */
#include "engines/face_lrot/eye_view.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "imagelib/color/color_model.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// Colours that change evenly, so that a place can be told from them.
constexpr int kSide = 200;
// For x and y from 0 to 199 all three channels stay between 40 and 160, so byteOf() gets nothing
// that would wrap around in a byte.
Bgr colorAt(float x, float y) { return {40 + 0.5f * x, 60 + 0.5f * y, 100 + 0.3f * x - 0.2f * y}; }

uint8_t byteOf(float value) { return static_cast<uint8_t>(std::lround(value)); }

// Packed formats are told from planar ones by the order of the format constants, and so are three
// bytes a pixel from four.
GuardedImage picture(uint32_t format) {
  GuardedImage image(format, kSide, kSide, 7);
  for (int y = 0; y < kSide; ++y)
    for (int x = 0; x < kSide; ++x) {
      const Bgr color = colorAt(static_cast<float>(x), static_cast<float>(y));
      if (format <= kPixelRGBA) {
        const bool isRgb = format == kPixelRGB || format == kPixelRGBA;
        uint8_t* const pixel = plane(*image).row(y) + (format <= kPixelRGB ? 3 : 4) * x;
        pixel[0] = byteOf(isRgb ? color.r : color.b), pixel[1] = byteOf(color.g);
        pixel[2] = byteOf(isRgb ? color.b : color.r);
        continue;
      }
      const Yuv yuv = toYuv(color);
      plane(*image).row(y)[x] = byteOf(yuv.y);
      // Four pixels share one pair of colour values, and the last one written stays, which is that
      // of the odd row and column. In NV21 the V comes first: x = 5 writes V to byte 4 and U to
      // byte 5.
      if (format == kPixelNV21) {
        plane(*image, 1).row(y / 2)[x & ~1] = byteOf(yuv.v);
        plane(*image, 1).row(y / 2)[x | 1] = byteOf(yuv.u);
      } else {
        plane(*image, 1).row(y / 2)[x / 2] = byteOf(yuv.v);
        plane(*image, 2).row(y / 2)[x / 2] = byteOf(yuv.u);
      }
    }
  return image;
}

TEST(EyeView, isTheSameFromEveryFormatAndTurn) {
  const struct {
    Pixel outer, inner;
    bool isRight;
  } eyes[] = {{{80, 100}, {115, 100}, false},
              {{115, 100}, {80, 100}, true},
              {{90, 90}, {110, 115}, false},
              {{100, 80}, {100, 120}, true},
              {{170, 60}, {150, 62}, true}};
  for (const uint32_t format : {kPixelBGR, kPixelRGB, kPixelBGRA, kPixelRGBA, kPixelNV21, kPixelYV12})
    for (const auto& [outer, inner, isRight] : eyes) {
      SCOPED_TRACE(::testing::Message() << "format " << format << ", eye at " << outer.x << ", " << outer.y);
      const GuardedImage image = picture(format);
      EyePlace place;
      place.set(outer, inner, isRight);
      // Row 32 is the middle of the patch, so only the part along the eye counts: the outer corner
      // lies 23.36 - 32 = -8.64 patch pixels from the middle, for left and right eyes alike.
      const PointF corner = place({23.36f, 32});
      EXPECT_NEAR(corner.x, static_cast<float>(outer.x), 0.01f);
      EXPECT_NEAR(corner.y, static_cast<float>(outer.y), 0.01f);
      EyeView view;
      ASSERT_TRUE(view.cut(*const_cast<GuardedImage&>(image), place).ok());
      for (int y = 0; y < kPatch; ++y)
        for (int x = 0; x < kPatch; ++x) {
          // The half leads to the middle of the patch pixel instead of its corner.
          const PointF at = place({static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f});
          const uint8_t* const pixel = &view.patch[static_cast<size_t>(y * kPatch + x) * 3];
          const float margin = 3;
          const bool isInside = std::min(at.x, at.y) > margin && std::max(at.x, at.y) < kSide - margin;
          const bool isOutside = std::min(at.x, at.y) < -margin || std::max(at.x, at.y) > kSide + margin;
          const Bgr color = isInside ? colorAt(at.x, at.y) : Bgr{};
          // Within 3 pixels of the frame's edge a patch pixel may mix picture and black, so
          // neither colour can be expected there.
          if (!isInside && !isOutside) continue;
          // The tolerance leaves room for rounding to bytes, the way through YUV and the colour
          // values shared by four pixels.
          ASSERT_NEAR(pixel[0], color.b, 2.5f) << x << ", " << y;
          ASSERT_NEAR(pixel[1], color.g, 2.5f) << x << ", " << y;
          ASSERT_NEAR(pixel[2], color.r, 2.5f) << x << ", " << y;
        }
    }
}

TEST(EyeView, refusesWhatItCantRead) {
  EyePlace place;
  place.set({80, 100}, {115, 100}, false);
  EyeView view;
  // Floats carry no light to read, while the NV21 frame has a good format but loses its colour
  // plane below. The two must get different answers.
  GuardedImage depths(kPixelF32, 20, 20), flat(kPixelNV21, 20, 20);
  EXPECT_EQ(view.cut(*depths, place), Cause::kUnsupported);
  flat->ppu8Plane[1] = nullptr;
  EXPECT_EQ(view.cut(*flat, place), Cause::kNoPixels);
}

}  // namespace
}  // namespace kelo
