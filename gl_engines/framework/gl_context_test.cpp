/*
 * Runs GLContext on a real offscreen context and reads pixels back to see what was drawn. The two
 * glGen functions defined here stand in front of the driver's and pass calls on while givesNames
 * is true; otherwise they hand out zeros, which lets a test play a driver that has run out. Each
 * test gets a new context and empty pools from the fixture, but givesNames is shared by all of
 * them.
 */
#include "gl_engines/framework/gl_context.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <new>

#include "gl_engines/framework/offscreen_context.h"
#include "testing/log_capture.h"

namespace {

bool givesNames = true;

// A driver without any names left leaves zeros.
template <class Generate>
void generate(const char* function, GLsizei count, GLuint* names) {
  // RTLD_NEXT finds the driver's function behind the one of the same name in this program; a plain
  // call would come back here without end.
  if (givesNames)
    reinterpret_cast<Generate*>(dlsym(RTLD_NEXT, function))(count, names);
  else
    std::fill_n(names, count, 0);
}

}  // namespace

void GL_APIENTRY glGenBuffers(GLsizei count, GLuint* names) {
  generate<decltype(glGenBuffers)>("glGenBuffers", count, names);
}
void GL_APIENTRY glGenFramebuffers(GLsizei count, GLuint* names) {
  generate<decltype(glGenFramebuffers)>("glGenFramebuffers", count, names);
}

namespace kelo {
namespace {

constexpr EngineLog testLog("TEST");
constexpr char kPaint[] = "uniform float level; void main() { fragColor = vec4(level, textureCoordinate, 1.0); }";
constexpr char kCopy[] = "uniform sampler2D picture; void main() { fragColor = texture(picture, textureCoordinate); }";

using Pixel = std::array<uint8_t, 4>;

// Binds the framebuffer and leaves it bound, so a test that draws afterwards must bind its own
// target again.
Pixel pixelAt(const Framebuffer& framebuffer, int x, int y) {
  Pixel pixel = {};
  framebuffer.bind();
  glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
  return pixel;
}

class GLContextTest : public ::testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(offscreen_.create().ok()) << offscreen_.failure(); }

  OffscreenContext offscreen_;
  // Declared after the offscreen context and so destroyed before it, while GL can still delete
  // what was made.
  GLContext gl_{testLog};
};

TEST_F(GLContextTest, passesHandTheirPicturesOn) {
  GLProgram* paint = gl_.fetchGLProgram({kQuadVertexShader, kPaint});
  GLProgram* copy = gl_.fetchGLProgram({kQuadVertexShader, kCopy});
  ASSERT_TRUE(paint && copy);
  EXPECT_EQ(gl_.fetchGLProgram({kQuadVertexShader, kPaint}), paint);

  const LentFramebuffer painted = gl_.fetchFramebuffer({.width = 8, .height = 4});
  const LentFramebuffer copied = gl_.fetchFramebuffer({.width = 8, .height = 4, .textures = 2, .hasDepth = true});
  ASSERT_TRUE(painted && copied);
  paint->use();
  paint->set("level", 0.2f);
  // A name that the program lacks must neither change level nor leave a GL error, which the last
  // line of the test checks.
  paint->set("levle", 0.9f);  // no such name
  painted->bind();
  gl_.drawQuad();
  copy->use();
  copy->set("picture", painted->texture());
  copied->bind();
  gl_.drawQuad();
  // Red is 0.2 * 255 = 51. The centre of pixel 7 of 8 lies at 7.5 / 8 = 0.9375, which makes 239,
  // and that of row 0 of 4 at 0.125, which makes 32. Both pictures have the same size, so the copy
  // reads exactly at centres and changes nothing.
  EXPECT_EQ(pixelAt(*copied, 7, 0), (Pixel{51, 239, 32, 255}));
  EXPECT_TRUE(gl_.status("test").ok());
}

TEST_F(GLContextTest, framebuffersAreLentAgain) {
  const FramebufferKind kind = {.width = 16, .height = 16};
  const Framebuffer* first;
  {
    const LentFramebuffer a = gl_.fetchFramebuffer(kind), b = gl_.fetchFramebuffer(kind);
    EXPECT_NE(&*a, &*b);
    first = &*a;
  }
  // Both are free again, and the pool is searched from its start, so the one that was made first
  // comes back. It is free for the next line too, but another format has another pool.
  EXPECT_EQ(&*gl_.fetchFramebuffer(kind), first);
  EXPECT_NE(&*gl_.fetchFramebuffer({.width = 16, .height = 16, .format = GL_RGBA16F}), first);
}

TEST_F(GLContextTest, meshesAreDrawnWhereTheirPointsLie) {
  constexpr char kVertex[] = "in vec2 position; void main() { gl_Position = vec4(position, 0.0, 1.0); }";
  constexpr char kWhite[] = "void main() { fragColor = vec4(1.0); }";
  const GLProgram* program = gl_.fetchGLProgram({kVertex, kWhite});
  const LentFramebuffer target = gl_.fetchFramebuffer({.width = 8, .height = 8});
  ASSERT_TRUE(program && target);
  // The points span the left half of the target, from -1 to 0 across. The shader has no normal, so
  // that input must be skipped without shifting the buffers of the others.
  const float points[] = {-1, -1, 0, -1, 0, 1, -1, 1}, unused[4] = {};
  const VertexInput inputs[] = {{"normal", unused, 1}, {"position", points, 2}};
  constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
  target->bind();
  glClear(GL_COLOR_BUFFER_BIT);
  program->use();
  gl_.drawTriangles(*program, inputs, 4, kTriangles);
  // Of 8 columns, 3 has its centre at -0.125 and is covered; 4 has it at 0.125 and keeps the
  // cleared 0.
  EXPECT_EQ(pixelAt(*target, 3, 5)[0], 255);
  EXPECT_EQ(pixelAt(*target, 4, 5)[0], 0);
}

TEST_F(GLContextTest, whatCannotBeMadeIsReported) {
  const testing::LogCapture log;
  EXPECT_EQ(gl_.fetchGLProgram({kQuadVertexShader, "void main() { fragColor = nothing; }"}), nullptr);
  EXPECT_EQ(log.count("nothing"), 1);
  EXPECT_FALSE(gl_.fetchFramebuffer({.width = 0, .height = 4}));
  EXPECT_FALSE(gl_.fetchFramebuffer({.width = 4, .height = 4, .textures = 6}));
  // No capability of glEnable, so GL notes an error. Reading it clears it, and the second look
  // finds none.
  glEnable(GL_RGBA);
  EXPECT_FALSE(gl_.status("test").ok());
  EXPECT_TRUE(gl_.status("test").ok()) << "an error is reported once";
}

TEST_F(GLContextTest, driversWithoutNamesAreNoReasonToCrash) {
  const GLProgram* program =
      gl_.fetchGLProgram({"in vec2 position; void main() { gl_Position = vec4(position, 0, 1); }",
                          "void main() { fragColor = vec4(1.0); }"});
  ASSERT_TRUE(program);
  const testing::LogCapture log;
  const float points[6] = {};
  const VertexInput inputs[] = {{"position", points, 2}};
  constexpr uint32_t kTriangle[] = {0, 1, 2};
  givesNames = false;
  EXPECT_FALSE(gl_.fetchFramebuffer({.width = 8, .height = 8}));
  // Throws because this context hasn't drawn a mesh yet: with enough buffers kept from an earlier
  // draw, no name would be asked for.
  EXPECT_THROW(gl_.drawTriangles(*program, inputs, 3, kTriangle), std::bad_alloc);
  // Set back before the test ends, as later tests need real names. The failed framebuffer must not
  // have stayed in the pool, or the next fetch might find it.
  givesNames = true;
  EXPECT_TRUE(gl_.fetchFramebuffer({.width = 8, .height = 8}));
}

}  // namespace
}  // namespace kelo
