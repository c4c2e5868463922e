/*
 * Counts down over the wrapped GL calls and skips the one that reaches zero, reporting
 * GL_OUT_OF_MEMORY in its place. FailingGpu sets the counter anew for each round, one higher than
 * before. Counter, flag and error are shared by the whole program, so only one FailingGpu can be
 * at work at a time.
 */
#include "gl_engines/framework/testing/failing_gpu.h"

#include <GLES3/gl31.h>

#include <utility>

#include "kelo/api.h"

namespace {

int callsLeft = 0;  // until one fails; none does at 0
bool failed = false;
GLenum error = GL_NO_ERROR;

bool works() {
  // With callsLeft at 2, the first call makes it 1 and works, the second makes it 0 and fails.
  // Later calls find 0 and work, so a round has one failure at most.
  if (callsLeft == 0 || --callsLeft > 0) return true;
  failed = true;
  error = GL_OUT_OF_MEMORY;
  return false;
}

}  // namespace

// The linker turns the program's calls into these.
extern "C" {
GLenum __real_glGetError();
KELO_EXPORT GLenum __wrap_glGetError() {
  // The made-up error is handed out once and then forgotten, as GL does with its own.
  return error != GL_NO_ERROR ? std::exchange(error, GL_NO_ERROR) : __real_glGetError();
}

void __real_glTexStorage2D(GLenum target, GLsizei levels, GLenum format, GLsizei width, GLsizei height);
KELO_EXPORT void __wrap_glTexStorage2D(GLenum target, GLsizei levels, GLenum format, GLsizei width, GLsizei height) {
  if (works()) __real_glTexStorage2D(target, levels, format, width, height);
}

void __real_glRenderbufferStorage(GLenum target, GLenum format, GLsizei width, GLsizei height);
KELO_EXPORT void __wrap_glRenderbufferStorage(GLenum target, GLenum format, GLsizei width, GLsizei height) {
  if (works()) __real_glRenderbufferStorage(target, format, width, height);
}

void __real_glBlitFramebuffer(GLint fromLeft, GLint fromTop, GLint fromRight, GLint fromBottom, GLint toLeft,
                              GLint toTop, GLint toRight, GLint toBottom, GLbitfield buffers, GLenum filter);
KELO_EXPORT void __wrap_glBlitFramebuffer(GLint fromLeft, GLint fromTop, GLint fromRight, GLint fromBottom,
                                          GLint toLeft, GLint toTop, GLint toRight, GLint toBottom, GLbitfield buffers,
                                          GLenum filter) {
  if (works())
    __real_glBlitFramebuffer(fromLeft, fromTop, fromRight, fromBottom, toLeft, toTop, toRight, toBottom, buffers,
                             filter);
}
}

namespace kelo::testing {

// The last round ends with calls left over: with three calls in a round, the fourth round leaves
// 1, which would fail the next call of a later test.
FailingGpu::~FailingGpu() { callsLeft = 0; }

bool FailingGpu::nextRound() {
  if (call_ > 0 && !failed) return false;
  callsLeft = ++call_;
  failed = false;
  error = GL_NO_ERROR;
  return true;
}

bool FailingGpu::hasFailed() const { return failed; }

}  // namespace kelo::testing
