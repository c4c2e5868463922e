// A pair of shaders. They are files in the folders named `shaders`; both get the language version, and the fragment
// shader a prologue with the precision, the output and functions for colours.
#pragma once

#include <GLES3/gl31.h>

#include <functional>
#include <map>
#include <span>
#include <string>

#include "gl_engines/framework/texture.h"
#include "imagelib/base/point.h"

namespace kelo {

struct ShaderTexts {
  const char* vertex;
  const char* fragment;
  std::string defines = {};     // lines, for both
  std::string extensions = {};  // lines, for the fragment shader
};

// Names that the shaders don't have, or that the compiler has left out, are passed over.
class GLProgram {
 public:
  GLProgram() = default;
  ~GLProgram();
  GLProgram(const GLProgram&) = delete;
  GLProgram& operator=(const GLProgram&) = delete;

  // What the compiler says against it; empty when it works.
  std::string build(const ShaderTexts& texts);

  void use() const { glUseProgram(id_); }
  GLint attribute(const char* name) const { return glGetAttribLocation(id_, name); }

  // Of the program in use.
  void set(const char* name, float value) const { glUniform1f(uniform(name), value); }
  void set(const char* name, int value) const { glUniform1i(uniform(name), value); }
  void set(const char* name, PointF value) const { glUniform2f(uniform(name), value.x, value.y); }
  void set(const char* name, std::span<const float, 4> value) const { glUniform4fv(uniform(name), 1, value.data()); }
  // Row by row, to be multiplied by a row vector on its left.
  void setMatrix(const char* name, std::span<const float, 16> rows) const;
  void setMatrix(const char* name, std::span<const float, 9> rows) const;
  // Each sampler keeps its unit.
  void set(const char* name, const TextureView& texture);

 private:
  GLint uniform(const char* name) const { return glGetUniformLocation(id_, name); }
  GLuint samplerFor(GLenum target);

  GLuint id_ = 0;
  GLuint sampler_ = 0;  // made for the first texture that is read smoothly
  std::map<std::string, GLint, std::less<>> units_;
};

}  // namespace kelo
