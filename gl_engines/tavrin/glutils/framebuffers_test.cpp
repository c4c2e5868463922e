/*
 * Checks that framebuffers which can't be complete, or have too many textures, come back as 0, and
 * that failed calls leave the earlier binding alone.
 */
#include <GLES3/gl31.h>
#include <gtest/gtest.h>

#include "gl_engines/framework/offscreen_context.h"
#include "kelo/tavrin_glutils.h"
#include "testing/log_capture.h"

namespace tavrin {
namespace {

TEST(GlutilsFramebuffers, whatCannotBeDrawnIntoIsRefusedAndNothingStaysBound) {
  kelo::OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  const kelo::testing::LogCapture log;
  const uint32_t good = TavrinGlutils::createTexture2D(8, 8, GL_RGBA);
  // GL can't draw into luminance textures, so a framebuffer around this one is incomplete.
  const uint32_t grey = TavrinGlutils::createTexture2D(nullptr, 8, 8, GL_LUMINANCE, 0);
  uint32_t more[5] = {good, good, good, good, good};
  const uint32_t first = TavrinGlutils::createFramebuffer(good, 8, 8, nullptr, 0);
  ASSERT_NE(first, 0u);
  // Bound up front, to see whether the failures below disturb it.
  glBindFramebuffer(GL_FRAMEBUFFER, first);
  uint32_t depth = 0, colors[5] = {};
  EXPECT_EQ(TavrinGlutils::createFramebuffer(grey, 8, 8, nullptr, 0), 0u);
  // One above the limit of four extra textures.
  EXPECT_EQ(TavrinGlutils::createFramebuffer(good, 8, 8, more, 5), 0u);
  EXPECT_EQ(TavrinGlutils::createFramebufferWithRenderbuffer(grey, 8, 8, depth, nullptr, 0), 0u);
  EXPECT_EQ(depth, 0u);
  EXPECT_EQ(TavrinGlutils::createFramebufferMultiSample(8, 8, 4, colors, 5, nullptr), 0u);
  // Refused for the texture 0, before anything is bound.
  EXPECT_FALSE(TavrinGlutils::bindFramebuffer(first, 0, nullptr, 0));
  GLint bound = 0;
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &bound);
  EXPECT_EQ(static_cast<uint32_t>(bound), first);
  // The same call with one color works, so the count was the reason above.
  EXPECT_NE(TavrinGlutils::createFramebufferMultiSample(8, 8, 4, colors, 1, &depth), 0u);
}

}  // namespace
}  // namespace tavrin
