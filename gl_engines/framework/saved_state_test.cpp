/*
 * Checks with a real offscreen context that SavedState gives back texture bindings and copes with
 * a program that vanishes while it is saved. An inner block bounds the life of each SavedState, so
 * the expectations run after its destructor.
 */
#include "gl_engines/framework/saved_state.h"

#include <gtest/gtest.h>

#include "gl_engines/framework/gl_context.h"
#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/framework/testing/external_texture.h"

namespace kelo {
namespace {

// All other state is tested where the engines draw.
TEST(SavedState, bringsTheCallersTexturesBack) {
  OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  const Texture texture(4, 4, GL_RGBA8), own(4, 4, GL_RGBA8);
  const testing::ExternalTexture camera(texture);
  glActiveTexture(GL_TEXTURE3);
  glBindTexture(GL_TEXTURE_2D, texture->id);
  glBindTexture(GL_TEXTURE_EXTERNAL_OES, camera.id());
  {
    const SavedState state;
    glActiveTexture(GL_TEXTURE3);
    glBindTexture(GL_TEXTURE_2D, own->id);
    glBindTexture(GL_TEXTURE_EXTERNAL_OES, 0);
    // Leaves another unit active, so that the destructor has to restore the unit as well as its
    // textures.
    glActiveTexture(GL_TEXTURE0);
  }
  const auto value = [](GLenum name) {
    GLint found = 0;
    glGetIntegerv(name, &found);
    return found;
  };
  // This comes first because the two queries below answer for the active unit only.
  EXPECT_EQ(value(GL_ACTIVE_TEXTURE), GL_TEXTURE3);
  EXPECT_EQ(value(GL_TEXTURE_BINDING_2D), static_cast<GLint>(texture->id));
  EXPECT_EQ(value(GL_TEXTURE_BINDING_EXTERNAL_OES), static_cast<GLint>(camera.id()));
}

TEST(SavedState, ofAProgramDeletedInUseLeavesNoErrorBehind) {
  OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  {
    // It leaves its scope while in use, so GL may keep it only until SavedState selects program 0.
    GLProgram program;
    ASSERT_EQ(program.build({kQuadVertexShader, "void main() { fragColor = vec4(0.5); }"}), "");
    program.use();
  }
  { const SavedState state; }
  EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
}

}  // namespace
}  // namespace kelo
