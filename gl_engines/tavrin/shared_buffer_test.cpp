// Frames that the phone's processors share, on a driver that can read and write them.
#include <gtest/gtest.h>

#include <array>
#include <utility>
#include <vector>

#include "gl_engines/framework/framebuffer.h"
#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/framework/test_external_texture.h"
#include "gl_engines/framework/test_yuv_target.h"
#include "kelo/tavrin.h"

namespace kelo {
namespace {

using Color = std::array<uint8_t, 4>;

// Sends a picture of one colour through every pair of four inputs and three outputs with the same
// engine. Such a picture looks the same however it is bent, so that only the change of colour
// format shows.
TEST(TavrinSharedBuffers, holdLumaAndChroma) {
  constexpr int kSide = 16;
  // One colour in three orders: in full-range BT.601, red 179, green 100 and blue 70 make luma
  // 120, Cb 100 and Cr 170. NV21 has Cr first, NV12 has Cb first.
  constexpr Color kRgb = {179, 100, 70, 255}, kYvu = {120, 170, 100, 255}, kYuv = {120, 100, 170, 255};
  struct Side {
    int32_t type, location;
    Color color;
  };
  constexpr Side kTexture = {TAVRIN_IMAGE_RGBA, TAVRIN_LOCATION_TEXTURE, kRgb},
                 kCamera = {TAVRIN_IMAGE_RGBA, TAVRIN_LOCATION_EXTERNAL_TEXTURE, kRgb},
                 kNv21 = {TAVRIN_IMAGE_YUV, TAVRIN_LOCATION_YUV_BUFFER, kYvu},
                 kNv12 = {TAVRIN_IMAGE_NV12, TAVRIN_LOCATION_YUV_BUFFER, kYuv};
  const testing::YuvTarget processor;
  OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  TavrinFilter* const engine = keloTavrinFilterCreate();
  for (const Side& from : {kTexture, kCamera, kNv21, kNv12})
    for (const Side& to : {kTexture, kNv21, kNv12}) {
      SCOPED_TRACE(::testing::Message() << from.type << from.location << " to " << to.type << to.location);
      // Types and locations are set before each init, and the uninit at the end of the round lets
      // the next pair start anew.
      for (auto [key, value] : {std::pair(TAVRIN_PARAM_KEY_INPUT_TYPE, from.type),
                                {TAVRIN_PARAM_KEY_INPUT_ION, from.location},
                                {TAVRIN_PARAM_KEY_OUTPUT_TYPE, to.type},
                                {TAVRIN_PARAM_KEY_OUTPUT_ION, to.location}})
        ASSERT_EQ(keloTavrinFilterSetParam(engine, key, &value), 0);
      ASSERT_EQ(keloTavrinFilterInit(engine, TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);

      std::vector<Color> pixels(kSide * kSide, from.color);
      // Rows follow each other without a gap, 4 * 16 = 64 bytes apart.
      const Texture plain(kSide, GL_RGBA8, ConstPlane{pixels[0].data(), 4 * kSide, kSide, 4 * kSide});
      const testing::ExternalTexture external(plain);
      Framebuffer output;
      ASSERT_TRUE(output.create({.width = kSide, .height = kSide}).ok());
      // Only the plain texture goes in under its own name; the camera's picture and both YUV
      // buffers go in as the external texture made from it.
      const GLuint input = from.location == TAVRIN_LOCATION_TEXTURE ? plain->id : external.id();
      EXPECT_EQ(keloTavrinFilterProcess(engine, {0, input, kSide, kSide}, {0, output.texture().id, kSide, kSide}), 0);
      output.bind();
      glReadPixels(0, 0, kSide, kSide, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
      // Looks at the fourth pixel of the second row, alpha included. Converting to whole numbers
      // may put each channel off by one.
      for (int i = 0; i < 4; ++i) EXPECT_NEAR(pixels[kSide + 3][i], to.color[i], 1) << i;
      EXPECT_EQ(keloTavrinFilterUninit(engine), 0);
    }
  keloTavrinFilterDestroy(engine);
}

}  // namespace
}  // namespace kelo
