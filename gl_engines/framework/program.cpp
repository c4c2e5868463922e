/*
 * Compiles and links a program from its texts and sets its uniforms and textures. build reports
 * failure as text, and an empty one means success. The shaders are needed only until the program
 * is linked, so they are locals of build. Each program numbers its texture units from 0 by name,
 * so units are shared between programs, and a pass has to set its textures again after another has
 * used them.
 */
#include "gl_engines/framework/program.h"

#include <utility>

namespace kelo {
namespace {

constexpr char kVersion[] = "#version 310 es\n";
constexpr char kFragmentPrologue[] =
#include "shaders/prologue.frag.inc"
    ;

// Of a shader or a program.
template <class GetNumber, class GetLog>
std::string logOf(GLuint object, GLenum success, GetNumber getNumber, GetLog getLog) {
  GLint worked = GL_FALSE, length = 0;
  getNumber(object, success, &worked);
  if (worked) return {};
  getNumber(object, GL_INFO_LOG_LENGTH, &length);
  // The length counts the closing zero, which therefore ends up inside the string.
  std::string log(static_cast<size_t>(length), '\0');
  getLog(object, length, nullptr, log.data());
  // An empty text would pass for success in build.
  return log.empty() ? "no reason" : log;
}

class Shader {
 public:
  Shader(GLenum kind, const std::string& text) : id_(glCreateShader(kind)) {
    const char* source = text.c_str();
    glShaderSource(id_, 1, &source, nullptr);
    glCompileShader(id_);
  }
  ~Shader() { glDeleteShader(id_); }
  Shader(const Shader&) = delete;
  Shader& operator=(const Shader&) = delete;

  std::string failure() const { return logOf(id_, GL_COMPILE_STATUS, glGetShaderiv, glGetShaderInfoLog); }
  GLuint id() const { return id_; }

 private:
  const GLuint id_;
};

}  // namespace

GLProgram::~GLProgram() {
  if (id_) glDeleteProgram(id_);
  if (sampler_) glDeleteSamplers(1, &sampler_);
}

std::string GLProgram::build(const ShaderTexts& texts) {
  const Shader vertex(GL_VERTEX_SHADER, kVersion + texts.defines + texts.vertex);
  // The order is fixed by GLSL: #version comes first, and #extension before any declarations, such
  // as those that a prologue may hold.
  const Shader fragment(GL_FRAGMENT_SHADER,
                        kVersion + texts.extensions + texts.defines + kFragmentPrologue + texts.fragment);
  for (const auto& [shader, name] : {std::pair(&vertex, "VERTEX"), std::pair(&fragment, "FRAGMENT")})
    if (const std::string failure = shader->failure(); !failure.empty())
      return std::string("ERROR::SHADER::") + name + "::COMPILATION_FAILED\n " + failure;
  // Reached only when both have compiled; otherwise id_ stays 0 and the destructor has nothing to
  // delete.
  id_ = glCreateProgram();
  glAttachShader(id_, vertex.id());
  glAttachShader(id_, fragment.id());
  glLinkProgram(id_);
  const std::string failure = logOf(id_, GL_LINK_STATUS, glGetProgramiv, glGetProgramInfoLog);
  return failure.empty() ? "" : "ERROR::SHADER::CONTEXT::LINKING_FAILED\n " + failure;
}

// GL takes the numbers column by column, so these rows become columns in the shader. It has to
// write vector * matrix to get the usual product.
void GLProgram::setMatrix(const char* name, std::span<const float, 16> rows) const {
  glUniformMatrix4fv(uniform(name), 1, GL_FALSE, rows.data());
}

void GLProgram::setMatrix(const char* name, std::span<const float, 9> rows) const {
  glUniformMatrix3fv(uniform(name), 1, GL_FALSE, rows.data());
}

// For the texture that is bound. As OpenGL makes them, callers' textures wrap round, and expect smaller versions of
// their picture, without which they are black.
GLuint GLProgram::samplerFor(GLenum target) {
  if (target != GL_TEXTURE_2D) return 0;
  GLint filter = GL_NEAREST;
  glGetTexParameteriv(target, GL_TEXTURE_MIN_FILTER, &filter);
  // A sampler of 0 leaves the texture's own settings in force.
  if (filter == GL_NEAREST) return 0;  // whole numbers can't be read smoothly
  if (!sampler_) {
    glGenSamplers(1, &sampler_);
    glSamplerParameteri(sampler_, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glSamplerParameteri(sampler_, wrap, GL_CLAMP_TO_EDGE);
  }
  return sampler_;
}

void GLProgram::set(const char* name, const TextureView& texture) {
  // The first name gets unit 0, the next 1, and a name that comes again keeps its own. Units from
  // 15 on would meet the spare one below, so a program can have 15 textures at most.
  const auto [entry, isNew] = units_.try_emplace(name, static_cast<GLint>(units_.size()));
  const auto unit = static_cast<GLuint>(entry->second);
  glActiveTexture(GL_TEXTURE0 + unit);
  glBindTexture(texture.target, texture.id);
  // Bound even when it is 0, or a sampler that another program left on this unit would still
  // apply. The texture must be bound by now, because samplerFor asks for its filter.
  glBindSampler(unit, samplerFor(texture.target));
  glUniform1i(uniform(name), entry->second);
  constexpr GLenum kSpareUnit = GL_TEXTURE15;  // for textures that are made before the program draws
  glActiveTexture(kSpareUnit);
}

}  // namespace kelo
