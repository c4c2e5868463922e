/*
 * Draws the quad into a texture of 2 by 2 pixels with its coordinates as colours and reads them
 * back. This shows at once that the quad fills its target and which way its coordinates run.
 */
#include <GLES3/gl31.h>
#include <gtest/gtest.h>

#include <memory>

#include "gl_engines/framework/offscreen_context.h"
#include "kelo/tavrin_glutils.h"

namespace tavrin {
namespace {

TEST(GlutilsPrograms, quadsCoverTheirTarget) {
  kelo::OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  const uint32_t program = TavrinGlutils::createShaderProgram(
      "#version 310 es\nin vec3 position; in vec2 inputTextureCoordinate; out vec2 at;"
      "void main() { at = inputTextureCoordinate; gl_Position = vec4(position, 1.0); }",
      "#version 310 es\nprecision highp float; in vec2 at; out vec4 color; void main() { color = vec4(at, 0.0, 1.0); "
      "}");
  uint32_t vertexArray, buffers[2], indices;
  ASSERT_TRUE(TavrinGlutils::createImageVAO(program, vertexArray, buffers, indices));
  const uint32_t fbo =
      TavrinGlutils::createFramebuffer(TavrinGlutils::createTexture2D(2, 2, GL_RGBA), 2, 2, nullptr, 0);
  glBindFramebuffer(GL_FRAMEBUFFER, fbo);
  glViewport(0, 0, 2, 2);
  glUseProgram(program);
  glBindVertexArray(vertexArray);
  glDrawElements(GL_TRIANGLES, 6, GL_UNSIGNED_INT, nullptr);
  Framebuffer drawn = {.fbo = fbo, .width = 2, .height = 2};
  // The array that readFramebuffer returns belongs to the caller.
  const std::unique_ptr<uint8_t[]> pixels(TavrinGlutils::readFramebuffer(drawn));
  // Pixel centres lie at 0.25 and 0.75 of the target, which gives 0.25 * 255 = 63.75 and 0.75 *
  // 255 = 191.25.
  EXPECT_NEAR(pixels[0], 64, 1);
  // Pixel 3 is the right one of the second row, where both coordinates are 0.75.
  EXPECT_NEAR(pixels[4 * 3], 191, 1);
  EXPECT_NEAR(pixels[4 * 3 + 1], 191, 1);
}

}  // namespace
}  // namespace tavrin
