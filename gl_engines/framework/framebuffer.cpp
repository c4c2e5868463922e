/*
 * Keeps one framebuffer object that is either its own or borrowed from the caller. create(),
 * attach() and borrow() choose the textures and put them into views_, from which complete()
 * attaches them and checks the result. The object and its depth buffer are kept from call to call,
 * so that a new texture each frame costs only an attachment. All of it needs the GL context to be
 * current, the destructor too.
 */
#include "gl_engines/framework/framebuffer.h"

#include "gl_engines/framework/checks.h"

namespace kelo {

Framebuffer::~Framebuffer() {
  release();
  // The depth buffer is always its own, even while the framebuffer is borrowed.
  if (depth_) glDeleteRenderbuffers(1, &depth_);
}

void Framebuffer::release() {
  // A borrowed framebuffer is only forgotten, since its owner deletes it.
  if (id_ && !isBorrowed_) glDeleteFramebuffers(1, &id_);
  id_ = 0;
  isBorrowed_ = false;
}

Status Framebuffer::create(const FramebufferKind& kind) {
  if (kind.textures < 1 || kind.textures > kMostTextures || kind.width < 1 || kind.height < 1) return Cause::kInvalid;
  for (int i = 0; i < kind.textures; ++i) {
    own_[i] = Texture(kind.width, kind.height, kind.format);
    views_[i] = own_[i];
  }
  return complete(kind.textures, kind.hasDepth);
}

Status Framebuffer::attach(const TextureView& texture, bool hasDepth) {
  if (!texture) return Cause::kInvalid;
  // Otherwise the texture would be attached to the caller's framebuffer. One of its own is used
  // again.
  if (isBorrowed_) release();
  views_[0] = texture;
  return complete(1, hasDepth);
}

Status Framebuffer::borrow(GLuint framebuffer, const TextureView& texture) {
  if (!framebuffer) return attach(texture);
  release();
  id_ = framebuffer;
  isBorrowed_ = true;
  // Stored even without a texture, because bind() and whole() take the size from here.
  views_[0] = texture;
  // With 0 textures the attachments and draw buffers of the caller's framebuffer stay as they are.
  return complete(texture ? 1 : 0, false);
}

Status Framebuffer::complete(int textures, bool hasDepth) {
  GLint before = 0;
  // Remembered and bound again below, so that preparing a target doesn't redirect what is being
  // drawn.
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
  if (!id_) glGenFramebuffers(1, &id_);
  if (!id_) return Cause::kNoMemory;  // 0 is the caller's window
  glBindFramebuffer(GL_FRAMEBUFFER, id_);
  std::array<GLenum, kMostTextures> drawn = {};
  for (int i = 0; i < textures; ++i) {
    drawn[i] = GL_COLOR_ATTACHMENT0 + i;
    glFramebufferTexture2D(GL_FRAMEBUFFER, drawn[i], views_[i].target, views_[i].id, 0);
  }
  // A new framebuffer draws only into its first attachment; without this call the other textures
  // of a pass would stay empty.
  if (textures > 0) glDrawBuffers(textures, drawn.data());
  if (hasDepth) {
    if (!depth_) glGenRenderbuffers(1, &depth_);
    glBindRenderbuffer(GL_RENDERBUFFER, depth_);
    // Storage is made anew each time, because all attachments should follow the size of the
    // current texture.
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, views_[0].width, views_[0].height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depth_);
  }
  const bool isComplete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
  glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before));
  // Errors are read only after a failure. They may stem from making the textures in create(),
  // which is how a lack of memory there becomes kNoMemory.
  return isComplete ? Status() : causeOf(takeErrors());
}

void Framebuffer::bind() const {
  glBindFramebuffer(GL_FRAMEBUFFER, id_);
  // The viewport belongs to the context and not to the framebuffer, so it has to be set with each
  // change of target.
  glViewport(0, 0, views_[0].width, views_[0].height);
}

// Areas of different sizes are scaled by taking the nearest pixel. Both framebuffers stay bound
// afterwards, so bind() is needed before the next drawing.
void copy(const Framebuffer& from, const VRECT& source, const Framebuffer& to, const VRECT& target) {
  glBindFramebuffer(GL_READ_FRAMEBUFFER, from.id());
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to.id());
  glBlitFramebuffer(source.left, source.top, source.right, source.bottom, target.left, target.top, target.right,
                    target.bottom, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

}  // namespace kelo
