/*
 * Keeps programs, framebuffers and mesh buffers for reuse, so that a later pass with the same
 * needs makes no new GL objects. A pass fetches a program and a framebuffer, puts the program in
 * use, sets its inputs, binds the framebuffer and draws; smooth does this twice in a row. Programs
 * stay until release, while a framebuffer returns to its pool when its LentFramebuffer is
 * destroyed. Errors that GL notes on the way come out when status is called.
 */
#include "gl_engines/framework/gl_context.h"

#include <new>

#include "gl_engines/framework/checks.h"

namespace kelo {

const char kQuadVertexShader[] =
#include "shaders/quad.vert.inc"
    ;

namespace {

constexpr char kMean[] =
#include "shaders/mean.frag.inc"
    ;

}  // namespace

// No LentFramebuffer that still holds a framebuffer may outlive this: its destructor writes to a
// flag inside the pool, which is freed here.
void GLContext::release() {
  programs_.clear();
  framebuffers_.clear();
  if (!buffers_.empty()) glDeleteBuffers(static_cast<GLsizei>(buffers_.size()), buffers_.data());
  buffers_.clear();
}

GLProgram* GLContext::fetchGLProgram(const ShaderTexts& texts) {
  const std::string key = texts.defines + texts.extensions + texts.vertex + texts.fragment;
  if (const auto found = programs_.find(key); found != programs_.end()) return found->second.get();
  auto program = std::make_unique<GLProgram>();
  // Texts that fail aren't kept, so asking for them again compiles and logs again.
  if (const std::string failure = program->build(texts); !failure.empty()) {
    log_.error("%s \n", failure.c_str());
    return nullptr;
  }
  GLProgram* const made = programs_.emplace(key, std::move(program)).first->second.get();
  if (programs_.size() > 50) log_.error("Warning GLContext::fetchGLProgram, m_mapProgram.size() > 50 \n");
  return made;
}

LentFramebuffer GLContext::fetchFramebuffer(const FramebufferKind& kind) {
  auto& pool = framebuffers_[kind];
  for (const auto& pooled : pool)
    if (!pooled->isLent) {
      pooled->isLent = true;
      return {&pooled->framebuffer, &pooled->isLent};
    }
  // The pool holds pointers, so a framebuffer and its flag stay in place when the vector grows;
  // LentFramebuffer points at both. The flag starts as true, so a new one counts as lent at once.
  auto pooled = std::make_unique<PooledFramebuffer>();
  if (const Status status = pooled->framebuffer.create(kind); !status.ok()) {
    log_.error("Error in createFramebuffer: framebuffer is not complete! fbo = %d, texture = %d, size = {%d, %d} \n",
               pooled->framebuffer.id(), pooled->framebuffer.texture().id, kind.width, kind.height);
    return LentFramebuffer(status);
  }
  pool.push_back(std::move(pooled));
  if (framebuffers_.size() > 20) log_.error("Warning GLContext::fetchFramebuffer, m_mapFramebuffer.size() > 20 \n");
  if (pool.size() > 20) log_.error("Warning GLContext::fetchFramebuffer, fboVector->size() > 20 \n");
  return {&pool.back()->framebuffer, &pool.back()->isLent};
}

void GLContext::drawTriangles(const GLProgram& program, std::span<const VertexInput> inputs, int vertices,
                              std::span<const uint32_t> indices) {
  // One buffer for each input and one more for the indices: two inputs need three, hence <=. The
  // pointer below is taken after the loop, since push_back may move the array.
  while (buffers_.size() <= inputs.size()) {
    GLuint buffer = 0;
    glGenBuffers(1, &buffer);
    if (!buffer) throw std::bad_alloc();  // without one, the processor would read from the null pointer
    buffers_.push_back(buffer);
  }
  const GLuint* buffer = buffers_.data();
  for (const auto& [name, values, components] : inputs) {
    const GLint location = program.attribute(name);
    // An input that the linked program doesn't read takes no buffer, so the indices go into the
    // one after the last that was filled.
    if (location < 0) continue;
    glBindBuffer(GL_ARRAY_BUFFER, *buffer++);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(sizeof(float)) * vertices * components, values,
                 GL_STREAM_DRAW);
    glVertexAttribPointer(static_cast<GLuint>(location), components, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray(static_cast<GLuint>(location));
  }
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, *buffer);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size_bytes()), indices.data(), GL_STREAM_DRAW);
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(indices.size()), GL_UNSIGNED_INT, nullptr);
  // Arrays left enabled would also be fetched by later draws, such as drawQuad, which sets none of
  // its own.
  for (const VertexInput& input : inputs)
    if (const GLint location = program.attribute(input.name); location >= 0)
      glDisableVertexAttribArray(static_cast<GLuint>(location));
}

Status GLContext::smooth(int reach, LentFramebuffer& picture, float pixelsApart) {
  GLProgram* mean = fetchGLProgram({kQuadVertexShader, kMean});
  if (!mean) return Cause::kFailed;
  const PointF size = sizeOf(picture->texture());
  // First along rows, then along columns, which together give the mean over a square. Strides are
  // in texture coordinates: 2 pixels apart in a picture 200 wide make 0.01.
  for (const PointF stride : {PointF{pixelsApart / size.x, 0}, PointF{0, pixelsApart / size.y}}) {
    LentFramebuffer smoothed = fetchFramebuffer(
        {.width = picture->texture().width, .height = picture->texture().height, .format = GL_RGBA16F});
    if (!smoothed) return smoothed.status();
    mean->use();
    mean->set("picture", picture->texture());
    mean->set("stride", stride);
    mean->set("reach", reach);
    smoothed->bind();
    drawQuad();
    // This swaps, so the old picture goes back to its pool at the end of the round. Until then it
    // is lent, and the fetch above can't return it as the target.
    picture = std::move(smoothed);
  }
  return {};
}

Status GLContext::status(const char* work, std::source_location at) const {
  const GLenum error = checkGL(log_, work, at);
  return error == GL_NO_ERROR ? Status() : causeOf(error);
}

}  // namespace kelo
