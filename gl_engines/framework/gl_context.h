// What an engine keeps on the graphics processor from its start to its end on a frame: programs, framebuffers that its
// passes hand round, and buffers for the meshes that it draws.
#pragma once

#include <map>
#include <memory>
#include <source_location>
#include <string>
#include <utility>
#include <vector>

#include "gl_engines/framework/framebuffer.h"
#include "gl_engines/framework/program.h"
#include "imagelib/base/log.h"

namespace kelo {

// Lent until it goes. Without a framebuffer it knows why there is none.
class LentFramebuffer {
 public:
  LentFramebuffer() = default;
  explicit LentFramebuffer(const Status& failure) : status_(failure) {}
  LentFramebuffer(Framebuffer* framebuffer, bool* isLent)
      : framebuffer_(framebuffer), isLent_(isLent), status_(Cause::kNone) {}
  LentFramebuffer(LentFramebuffer&& other) noexcept { *this = std::move(other); }
  LentFramebuffer& operator=(LentFramebuffer&& other) noexcept {
    std::swap(framebuffer_, other.framebuffer_);
    std::swap(isLent_, other.isLent_);
    std::swap(status_, other.status_);
    return *this;
  }
  ~LentFramebuffer() {
    if (isLent_) *isLent_ = false;
  }

  explicit operator bool() const { return framebuffer_; }
  const Status& status() const { return status_; }
  const Framebuffer& operator*() const { return *framebuffer_; }
  const Framebuffer* operator->() const { return framebuffer_; }

 private:
  Framebuffer* framebuffer_ = nullptr;
  bool* isLent_ = nullptr;
  Status status_ = Cause::kFailed;
};

// An input of a vertex shader, with as many numbers for each vertex.
struct VertexInput {
  const char* name;
  const float* values;
  int components;
};

class GLContext {
 public:
  explicit GLContext(const EngineLog& log) : log_(log) {}
  // Everything is let go of in the GL context in which it was made, before that ends.
  ~GLContext() { release(); }
  GLContext(const GLContext&) = delete;
  GLContext& operator=(const GLContext&) = delete;
  void release();

  // The same texts give the same program. Null, with a log line, when they don't compile.
  GLProgram* fetchGLProgram(const ShaderTexts& texts);
  // None, with a log line, when it can't be made.
  LentFramebuffer fetchFramebuffer(const FramebufferKind& kind);

  // With the program in use, into the framebuffer that is bound. The shader of a quad is kQuadVertexShader.
  void drawQuad() const { glDrawArrays(GL_TRIANGLE_STRIP, 0, 4); }
  void drawTriangles(const GLProgram& program, std::span<const VertexInput> inputs, int vertices,
                     std::span<const uint32_t> indices);
  // Replaces a picture by its means over squares, which reach so many samples to each side. Those may lie apart.
  Status smooth(int reach, LentFramebuffer& picture, float pixelsApart = 1);

  // Failed when something since the last look did.
  Status status(const char* work, std::source_location at = std::source_location::current()) const;

 private:
  struct PooledFramebuffer {
    Framebuffer framebuffer;
    bool isLent = true;
  };

  const EngineLog& log_;
  std::map<std::string, std::unique_ptr<GLProgram>, std::less<>> programs_;
  std::map<FramebufferKind, std::vector<std::unique_ptr<PooledFramebuffer>>> framebuffers_;
  std::vector<GLuint> buffers_;
};

// While it lives, what is nearer hides what lies behind it.
class DepthTest {
 public:
  DepthTest() { glEnable(GL_DEPTH_TEST); }
  ~DepthTest() { glDisable(GL_DEPTH_TEST); }
  DepthTest(const DepthTest&) = delete;
  DepthTest& operator=(const DepthTest&) = delete;
};

extern const char kQuadVertexShader[];

}  // namespace kelo
