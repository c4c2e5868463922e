/*
 * Notes the state of a caller's GL context in members, puts neutral values in place of most of it,
 * and writes the members back at the end. Single values go through one table of setters that
 * constructor and destructor both walk; texture units, blending, masks and switches have code of
 * their own. SavedDrawBuffers does the like for one framebuffer's draw buffers. It leaves that
 * framebuffer bound, so it belongs inside the life of a SavedState.
 */
#include "gl_engines/framework/saved_state.h"

#include <GLES2/gl2ext.h>

#include <iterator>

#include "gl_engines/framework/checks.h"

namespace kelo {
namespace {

// A program that was deleted while the caller used it is gone by now.
void useIfThere(GLint program) {
  const auto id = static_cast<GLuint>(program);
  // The constructor's glUseProgram(0) is what frees a program already marked for deletion; using
  // its number again would raise GL_INVALID_VALUE. 0 has to pass on its own, since glIsProgram(0)
  // is false.
  if (id == 0 || glIsProgram(id)) glUseProgram(id);
}

// True only when the pause is ours. Feedback that the caller had paused himself is still paused in
// the end.
bool pauseFeedback() {
  GLboolean isActive = GL_FALSE, isPaused = GL_FALSE;
  glGetBooleanv(GL_TRANSFORM_FEEDBACK_ACTIVE, &isActive);
  glGetBooleanv(GL_TRANSFORM_FEEDBACK_PAUSED, &isPaused);
  if (!isActive || isPaused) return false;
  glPauseTransformFeedback();
  return true;
}

}  // namespace

// Entries without a third value have 0 as the neutral one: nothing bound, nothing skipped, rows as
// long as the picture. A new entry needs a higher kBindingCount, or the static_assert below fails.
const SavedState::Binding SavedState::kBindings[] = {
    {GL_DRAW_FRAMEBUFFER_BINDING, [](GLint id) { glBindFramebuffer(GL_DRAW_FRAMEBUFFER, static_cast<GLuint>(id)); }},
    {GL_READ_FRAMEBUFFER_BINDING, [](GLint id) { glBindFramebuffer(GL_READ_FRAMEBUFFER, static_cast<GLuint>(id)); }},
    {GL_RENDERBUFFER_BINDING, [](GLint id) { glBindRenderbuffer(GL_RENDERBUFFER, static_cast<GLuint>(id)); }},
    {GL_CURRENT_PROGRAM, useIfThere},
    {GL_VERTEX_ARRAY_BINDING, [](GLint id) { glBindVertexArray(static_cast<GLuint>(id)); }},
    {GL_ARRAY_BUFFER_BINDING, [](GLint id) { glBindBuffer(GL_ARRAY_BUFFER, static_cast<GLuint>(id)); }},
    {GL_PIXEL_PACK_BUFFER_BINDING, [](GLint id) { glBindBuffer(GL_PIXEL_PACK_BUFFER, static_cast<GLuint>(id)); }},
    {GL_PIXEL_UNPACK_BUFFER_BINDING, [](GLint id) { glBindBuffer(GL_PIXEL_UNPACK_BUFFER, static_cast<GLuint>(id)); }},
    {GL_PACK_ALIGNMENT, [](GLint bytes) { glPixelStorei(GL_PACK_ALIGNMENT, bytes); }, 4},
    {GL_PACK_ROW_LENGTH, [](GLint pixels) { glPixelStorei(GL_PACK_ROW_LENGTH, pixels); }},
    {GL_PACK_SKIP_ROWS, [](GLint rows) { glPixelStorei(GL_PACK_SKIP_ROWS, rows); }},
    {GL_PACK_SKIP_PIXELS, [](GLint pixels) { glPixelStorei(GL_PACK_SKIP_PIXELS, pixels); }},
    {GL_UNPACK_ALIGNMENT, [](GLint bytes) { glPixelStorei(GL_UNPACK_ALIGNMENT, bytes); }, 4},
    {GL_UNPACK_ROW_LENGTH, [](GLint pixels) { glPixelStorei(GL_UNPACK_ROW_LENGTH, pixels); }},
    {GL_UNPACK_SKIP_ROWS, [](GLint rows) { glPixelStorei(GL_UNPACK_SKIP_ROWS, rows); }},
    {GL_UNPACK_SKIP_PIXELS, [](GLint pixels) { glPixelStorei(GL_UNPACK_SKIP_PIXELS, pixels); }},
    {GL_DEPTH_FUNC, [](GLint function) { glDepthFunc(static_cast<GLenum>(function)); }, GL_LESS},
    {GL_DEPTH_WRITEMASK, [](GLint isWritten) { glDepthMask(isWritten != 0); }, GL_TRUE},
    {GL_FRAGMENT_SHADER_DERIVATIVE_HINT,
     [](GLint hint) { glHint(GL_FRAGMENT_SHADER_DERIVATIVE_HINT, static_cast<GLenum>(hint)); }, GL_DONT_CARE},
    {GL_ACTIVE_TEXTURE, [](GLint unit) { glActiveTexture(static_cast<GLenum>(unit)); }, GL_TEXTURE0},
};

// The feedback is paused before the body runs, because GL refuses the change of program in the
// first loop while feedback is recording.
SavedState::SavedState()
    : hasExternalTextures_(hasExtension("GL_OES_EGL_image_external")), isFeedbackPaused_(pauseFeedback()) {
  static_assert(std::size(kBindings) == kBindingCount);
  for (int i = 0; i < kBindingCount; ++i) {
    glGetIntegerv(kBindings[i].name, &bindings_[i]);
    kBindings[i].set(kBindings[i].neutral);
  }
  for (int i = 0; i < kTextureUnits; ++i) {
    glActiveTexture(GL_TEXTURE0 + i);
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &textures_[i].texture);
    // Without the extension GL doesn't know this name, and asking would leave GL_INVALID_ENUM
    // behind.
    if (hasExternalTextures_) glGetIntegerv(GL_TEXTURE_BINDING_EXTERNAL_OES, &textures_[i].external);
    glGetIntegerv(GL_SAMPLER_BINDING, &textures_[i].sampler);
    // A sampler object overrules the filters and wrapping of whatever texture is in its unit, ours
    // included.
    glBindSampler(i, 0);
  }
  // Both are only noted. Whoever draws has to set a viewport; the scissor box has no effect once
  // its test is off.
  glGetIntegerv(GL_VIEWPORT, viewport_.data());
  glGetIntegerv(GL_SCISSOR_BOX, scissor_.data());
  constexpr GLenum kBlending[] = {GL_BLEND_SRC_RGB,   GL_BLEND_DST_RGB,      GL_BLEND_SRC_ALPHA,
                                  GL_BLEND_DST_ALPHA, GL_BLEND_EQUATION_RGB, GL_BLEND_EQUATION_ALPHA};
  // The factors stay the caller's, as blending is switched off below. Code that turns it on has to
  // choose factors, but finds addition as the equation.
  for (size_t i = 0; i < blending_.size(); ++i) glGetIntegerv(kBlending[i], &blending_[i]);
  glBlendEquation(GL_FUNC_ADD);
  glGetFloatv(GL_COLOR_CLEAR_VALUE, clearColor_.data());
  glGetFloatv(GL_DEPTH_CLEAR_VALUE, &clearDepth_);
  glClearDepthf(1);
  glGetFloatv(GL_DEPTH_RANGE, depthRange_.data());
  glDepthRangef(0, 1);
  glGetBooleanv(GL_COLOR_WRITEMASK, colorMask_.data());
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  for (size_t i = 0; i < kSwitches.size(); ++i) {
    switches_[i] = glIsEnabled(kSwitches[i]);
    glDisable(kSwitches[i]);
  }
  glGenVertexArrays(1, &ownVertexArray_);
  glBindVertexArray(ownVertexArray_);
}

// The units come first, since walking them moves the active unit, which the table then puts right.
// The table also binds the caller's vertex array before ours is deleted.
SavedState::~SavedState() {
  for (int i = 0; i < kTextureUnits; ++i) {
    glActiveTexture(GL_TEXTURE0 + i);
    glBindTexture(GL_TEXTURE_2D, static_cast<GLuint>(textures_[i].texture));
    if (hasExternalTextures_) glBindTexture(GL_TEXTURE_EXTERNAL_OES, static_cast<GLuint>(textures_[i].external));
    glBindSampler(i, static_cast<GLuint>(textures_[i].sampler));
  }
  for (int i = 0; i < kBindingCount; ++i) kBindings[i].set(bindings_[i]);
  glDeleteVertexArrays(1, &ownVertexArray_);
  glViewport(viewport_[0], viewport_[1], viewport_[2], viewport_[3]);
  glScissor(scissor_[0], scissor_[1], scissor_[2], scissor_[3]);
  const auto blending = [&](int i) { return static_cast<GLenum>(blending_[i]); };
  glBlendFuncSeparate(blending(0), blending(1), blending(2), blending(3));
  glBlendEquationSeparate(blending(4), blending(5));
  glClearColor(clearColor_[0], clearColor_[1], clearColor_[2], clearColor_[3]);
  glClearDepthf(clearDepth_);
  glDepthRangef(depthRange_[0], depthRange_[1]);
  glColorMask(colorMask_[0], colorMask_[1], colorMask_[2], colorMask_[3]);
  for (size_t i = 0; i < kSwitches.size(); ++i) switches_[i] ? glEnable(kSwitches[i]) : glDisable(kSwitches[i]);
  // GL resumes only with the program that was recording, so this has to follow the table.
  if (isFeedbackPaused_) glResumeTransformFeedback();
}

SavedDrawBuffers::SavedDrawBuffers(GLuint framebuffer) : framebuffer_(framebuffer) {
  if (!framebuffer_) return;
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer_);
  for (size_t i = 0; i < buffers_.size(); ++i) {
    GLint buffer = GL_NONE;
    glGetIntegerv(GL_DRAW_BUFFER0 + static_cast<GLenum>(i), &buffer);
    buffers_[i] = static_cast<GLenum>(buffer);
  }
}

SavedDrawBuffers::~SavedDrawBuffers() {
  if (!framebuffer_) return;
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer_);
  // GL takes only GL_NONE or attachment i at position i. That holds because each value returns to
  // the position it was read from.
  glDrawBuffers(static_cast<GLsizei>(buffers_.size()), buffers_.data());
}

}  // namespace kelo
