/*
 * Stands in front of three GL functions and, while a YuvTarget lives, pretends that the driver
 * knows GL_EXT_YUV_target. The extension is added to the list, shaders are rewritten to plain
 * outputs and samplers, and external textures are attached as ordinary ones. Otherwise calls pass
 * through unchanged.
 */
#include "gl_engines/framework/testing/yuv_target.h"

#include <GLES3/gl31.h>

#include <GLES2/gl2ext.h>  // needs the other one before it
#include <dlfcn.h>

#include <string>

namespace {

bool isThere = false;

// What the driver doesn't know, in words that it does.
std::string translated(std::string text) {
  constexpr const char* kWords[][2] = {{"#extension GL_EXT_YUV_target : require", ""},
                                       {"layout(yuv)", "layout(location = 0)"},
                                       {"__samplerExternal2DY2YEXT", "samplerExternalOES"}};
  // Replaces only the first place of each word; a shader that lacks it stays as it is.
  for (const auto& [unknown, known] : kWords)
    if (const size_t at = text.find(unknown); at != std::string::npos)
      text.replace(at, std::string(unknown).size(), known);
  return text;
}

}  // namespace

// RTLD_NEXT finds the definition behind ours. A plain call by name would come back here without
// end.
#define DRIVER(function) reinterpret_cast<decltype(&function)>(dlsym(RTLD_NEXT, #function))

// The program's calls come to these.
const GLubyte* glGetString(GLenum name) {
  const GLubyte* const text = DRIVER(glGetString)(name);
  if (!isThere || name != GL_EXTENSIONS || !text) return text;
  // Static, because the caller keeps a pointer into it; the next such query may invalidate that
  // pointer.
  static std::string extensions;
  extensions = reinterpret_cast<const char*>(text) + std::string(" GL_EXT_YUV_target");
  return reinterpret_cast<const GLubyte*>(extensions.c_str());
}

void glShaderSource(GLuint shader, GLsizei count, const GLchar* const* texts, const GLint* lengths) {
  if (!isThere || count != 1) return DRIVER(glShaderSource)(shader, count, texts, lengths);
  const std::string text = translated(*texts);
  const char* const translation = text.c_str();
  // The caller's lengths don't fit the translated text, so it is passed as ending in a null
  // character.
  DRIVER(glShaderSource)(shader, 1, &translation, nullptr);
}

void glFramebufferTexture2D(GLenum target, GLenum attachment, GLenum kind, GLuint texture, GLint level) {
  if (isThere && kind == GL_TEXTURE_EXTERNAL_OES) kind = GL_TEXTURE_2D;
  DRIVER(glFramebufferTexture2D)(target, attachment, kind, texture, level);
}

namespace kelo::testing {

YuvTarget::YuvTarget() { isThere = true; }
YuvTarget::~YuvTarget() { isThere = false; }

}  // namespace kelo::testing
