/*
 * Nests one OffscreenContext in another, which plays the caller's, and checks that the inner one's
 * end brings back the context and the bound API.
 */
#include "gl_engines/framework/offscreen_context.h"

#include <gtest/gtest.h>

#include "gl_engines/framework/gl_context.h"

namespace kelo {
namespace {

TEST(OffscreenContext, givesTheCallersBack) {
  OffscreenContext first;
  ASSERT_TRUE(first.create().ok()) << first.failure();
  const EGLContext callers = eglGetCurrentContext();
  {
    OffscreenContext other;
    ASSERT_TRUE(other.create().ok());
    EXPECT_NE(eglGetCurrentContext(), callers);
  }
  EXPECT_EQ(eglGetCurrentContext(), callers);
  eglBindAPI(EGL_OPENGL_API);
  {
    OffscreenContext other;
    ASSERT_TRUE(other.create().ok());
    // Goes before the context around it, as GLContext needs that to delete its program.
    GLContext gl{imageLog};
    EXPECT_TRUE(gl.fetchGLProgram({kQuadVertexShader, "void main() { fragColor = vec4(0.5); }"}));
  }
  EXPECT_EQ(eglQueryAPI(), static_cast<EGLenum>(EGL_OPENGL_API));
  // The current context is asked for by the bound API, so ES is bound again before the comparison.
  eglBindAPI(EGL_OPENGL_ES_API);
  EXPECT_EQ(eglGetCurrentContext(), callers);
}

}  // namespace
}  // namespace kelo
