/*
 * Writes RGB rows with and without gaps into a texture, by update and by creation, and compares
 * what is read back byte by byte. Strides of 15 to 18 bytes for 5 pixels take both ways of
 * uploading.
 */
#include <GLES3/gl31.h>
#include <gtest/gtest.h>

#include <memory>

#include "gl_engines/framework/offscreen_context.h"
#include "kelo/tavrin_glutils.h"

namespace tavrin {
namespace {

TEST(GlutilsTextures, pixelsComeBackFromTheirTexture) {
  kelo::OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  constexpr int kWidth = 5, kHeight = 3;
  // Room for the widest stride: 18 bytes in each of 3 rows.
  uint8_t pixels[(3 * kWidth + 3) * kHeight];
  // Steps of 7 repeat after 256 bytes, more than the 54 here, so a shifted row can't look right.
  for (size_t i = 0; i < sizeof pixels; ++i) pixels[i] = static_cast<uint8_t>(7 * i);
  SampleTexture texture = {kWidth, kHeight, TavrinGlutils::createTexture2D(kWidth, kHeight, GL_RGB)};
  const auto expectPixels = [&](int stride) {
    const std::unique_ptr<uint8_t[]> read(TavrinGlutils::readTexture(texture, GL_RGB, GL_UNSIGNED_BYTE));
    ASSERT_TRUE(read);
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < 3 * kWidth; ++x)
        ASSERT_EQ(read[4 * (y * kWidth + x / 3) + x % 3], pixels[y * stride + x]) << stride << ": " << x << ", " << y;
  };
  for (const int stride : {3 * kWidth, 3 * kWidth + 1, 3 * kWidth + 2, 3 * kWidth + 3}) {  // most end within a pixel
    TavrinGlutils::updateTexture2D(texture.textureID, pixels, kWidth, kHeight, GL_RGB, stride);
    expectPixels(stride);
    texture.textureID = TavrinGlutils::createTexture2D(pixels, kWidth, kHeight, GL_RGB, stride);
    expectPixels(stride);
  }
}

}  // namespace
}  // namespace tavrin
