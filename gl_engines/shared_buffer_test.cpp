// Frames that the phone's processors share, on a driver that can read and write them.
#include <gtest/gtest.h>

#include <array>
#include <utility>
#include <vector>

#include "gl_engines/framework/framebuffer.h"
#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/framework/picture_colors.h"
#include "gl_engines/framework/testing/external_texture.h"
#include "gl_engines/framework/testing/yuv_target.h"
#include "kelo/dideze3d.h"
#include "kelo/rezuruzazoda3r.h"
#include "kelo/tavrin.h"

// With so many shaders, the leak sanitizer loses its way in the memory that the driver keeps for each thread.
extern "C" KELO_EXPORT const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

namespace kelo {
namespace {

using Color = std::array<uint8_t, 4>;
// Frames are this many pixels wide and high, so a row of RGBA takes 64 bytes.
constexpr int kSide = 16;
constexpr Color kRgb = {179, 100, 70, 255}, kYvu = {120, 170, 100, 255}, kYuv = {120, 100, 170, 255};

// How an engine is told of its input or its output, and what is there then.
struct Side {
  // The type is a number of the engine under test, so the same number can mean different colours
  // to two engines. The location is one of the kIn constants, which these tests share among the
  // engines.
  int32_t type, location;
  Color color;
};

// Each from Init to Uninit. They return what their Process does.
int32_t bend(const Side& from, const Side& to, GLTextureArg input, GLFramebufferArg output) {
  TavrinFilter* const engine = keloTavrinFilterCreate();
  // `value` is a copy that lives for one turn of the loop, and it isn't const because the setter
  // takes a plain void pointer.
  for (auto [key, value] : {std::pair(TAVRIN_PARAM_KEY_INPUT_TYPE, from.type),
                            {TAVRIN_PARAM_KEY_INPUT_ION, from.location},
                            {TAVRIN_PARAM_KEY_OUTPUT_TYPE, to.type},
                            {TAVRIN_PARAM_KEY_OUTPUT_ION, to.location}})
    EXPECT_EQ(keloTavrinFilterSetParam(engine, key, &value), 0);
  EXPECT_EQ(keloTavrinFilterInit(engine, TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);
  // The result is kept, not checked here, so that the engine is still released and destroyed when
  // processing fails, and the test reports it with its trace.
  const int32_t result = keloTavrinFilterProcess(engine, input, output);
  EXPECT_EQ(keloTavrinFilterUninit(engine), 0);
  keloTavrinFilterDestroy(engine);
  return result;
}

// These two number their settings alike.
static_assert(int{DIDEZE3D_PARAM_KEY_INPUT_TYPE} == REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE &&
              int{DIDEZE3D_PARAM_KEY_OUTPUT_ION} == REZURUZAZODA3R_PARAM_KEY_OUTPUT_ION);
// The exported functions are template arguments, so one body serves both engines. The Dideze3D
// keys may stand for those of the other engine only as long as the assertion above holds.
template <auto Create, auto SetParam, auto Init, auto Process, auto Uninit, auto Destroy>
int32_t paint(const Side& from, const Side& to, GLTextureArg input, GLFramebufferArg output) {
  auto* const engine = Create();
  for (const auto& [key, value] : {std::pair(DIDEZE3D_PARAM_KEY_INPUT_TYPE, from.type),
                                   {DIDEZE3D_PARAM_KEY_INPUT_ION, from.location},
                                   {DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, to.type},
                                   {DIDEZE3D_PARAM_KEY_OUTPUT_ION, to.location}})
    EXPECT_EQ(SetParam(engine, key, &value, 0), 0);
  EXPECT_EQ(Init(engine), 0);
  const int32_t result = Process(engine, input, output, {});
  EXPECT_EQ(Uninit(engine), 0);
  Destroy(engine);
  return result;
}
// A plain function pointer, so that it fits into the test's table beside `bend`.
constexpr auto light = paint<Rezuruzazoda3R_Create, Rezuruzazoda3R_SetParam, Rezuruzazoda3R_Init,
                             Rezuruzazoda3R_Process, Rezuruzazoda3R_Uninit, Rezuruzazoda3R_Destroy>;
constexpr auto makeUp =
    paint<Dideze3D_Create, Dideze3D_SetParam, Dideze3D_Init, Dideze3D_Process, Dideze3D_Uninit, Dideze3D_Destroy>;

// Within each engine, each side serves as input for each side that can be written. That makes 4 *
// 3 for bending, 5 * 4 for light and 6 * 5 for make-up, 62 frames together, each with a new
// engine.
TEST(SharedBuffers, holdLumaAndChroma) {
  const struct {
    const char* name;
    int32_t (*process)(const Side& from, const Side& to, GLTextureArg input, GLFramebufferArg output);
    // The colour is what RGBA bytes hold at that side, whether filled in as input or read back as
    // output. A new entry thus gets tested in both roles, unless it is an external texture.
    std::vector<Side> sides;
  } engines[] = {{"bend",
                  bend,
                  {{TAVRIN_IMAGE_RGBA, kInTexture, kRgb},
                   {TAVRIN_IMAGE_RGBA, kInExternalTexture, kRgb},
                   {TAVRIN_IMAGE_YUV, kInYuvBuffer, kYvu},
                   {TAVRIN_IMAGE_NV12, kInYuvBuffer, kYuv}}},
                 {"light",
                  light,
                  {{0, kInTexture, kRgb},
                   {1, kInTexture, kYuv},
                   {0, kInExternalTexture, kRgb},
                   {0, kInYuvBuffer, kYvu},
                   {1, kInYuvBuffer, kYvu}}},
                 {"make up",
                  makeUp,
                  {{DIDEZE3D_RGBA, kInTexture, kRgb},
                   {DIDEZE3D_YVU, kInTexture, kYvu},
                   {DIDEZE3D_RGBA, kInExternalTexture, kRgb},
                   {DIDEZE3D_RGBA, kInYuvBuffer, kYvu},
                   {DIDEZE3D_YVU, kInYuvBuffer, kYvu},
                   {DIDEZE3D_YUV, kInYuvBuffer, kYuv}}}};
  // Declared before the context, so it is in place when that is created and goes only after it.
  const testing::YuvTarget processor;
  OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  for (const auto& [name, process, sides] : engines)
    for (const Side& from : sides)
      for (const Side& to : sides) {
        if (to.location == kInExternalTexture) continue;  // nobody can write them
        SCOPED_TRACE(::testing::Message() << name << ": type " << from.type << " at " << from.location << " to type "
                                          << to.type << " at " << to.location);
        // These pixels first fill the input and later receive what is read from the output.
        std::vector<Color> pixels(kSide * kSide, from.color);
        // A plane's width counts bytes, not pixels: 4 * 16 = 64, which is also the stride as the
        // rows have no padding.
        const Texture plain(kSide, GL_RGBA8, ConstPlane{pixels[0].data(), 4 * kSide, kSide, 4 * kSide});
        const testing::ExternalTexture external(plain);
        Framebuffer output;
        ASSERT_TRUE(output.create({.width = kSide, .height = kSide}).ok());
        // Shared YUV buffers are read through an external texture too; only plain textures are
        // given by their own name.
        const GLuint input = from.location == kInTexture ? plain->id : external.id();
        EXPECT_EQ(process(from, to, {0, input, kSide, kSide}, {0, output.texture().id, kSide, kSide}), 0);
        // glReadPixels reads the framebuffer that is bound, and the engine may have left another
        // one.
        output.bind();
        glReadPixels(0, 0, kSide, kSide, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        // Index 16 + 3 is the fourth pixel of the second row; it can stand for the frame because
        // the input has one colour throughout. One level of tolerance allows for rounding between
        // RGB and YUV.
        for (int i = 0; i < 4; ++i) EXPECT_NEAR(pixels[kSide + 3][i], to.color[i], 1) << i;
      }
}

}  // namespace
}  // namespace kelo
