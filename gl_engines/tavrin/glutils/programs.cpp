/*
 * Compiles and links shader programs and makes the vertex array of a quad that covers the whole
 * viewport. A stage that fails to compile or a program that fails to link is logged with the
 * driver's reason, yet the caller gets the program's name all the same. The quad's buffers are
 * tied to a program by the names of its inputs, so the program has to be linked before its vertex
 * array is made. Both need a current GL context.
 */
#include <GLES3/gl31.h>

#include <array>

#include "gl_engines/framework/checks.h"
#include "gl_engines/tavrin/tavrin_log.h"
#include "kelo/tavrin_glutils.h"

using namespace kelo;

namespace {

using Reason = std::array<char, 2048>;

GLuint compile(GLenum kind, const char* name, const char* source) {
  const GLuint shader = glCreateShader(kind);
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint worked = GL_FALSE;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &worked);
  if (!worked) {
    Reason reason = {};
    glGetShaderInfoLog(shader, reason.size(), nullptr, reason.data());
    tavrinLog.error("ERROR::SHADER::%s::COMPILATION_FAILED\n %s \n", name, reason.data());
  }
  return shader;
}

void fillBuffer(GLenum target, GLuint buffer, const void* values, size_t bytes) {
  glBindBuffer(target, buffer);
  glBufferData(target, static_cast<GLsizeiptr>(bytes), values, GL_STATIC_DRAW);
}

}  // namespace

namespace tavrin {

uint32_t TavrinGlutils::createShaderProgram(const char* vertexSource, const char* fragmentSource) {
  const GLuint shaders[] = {compile(GL_VERTEX_SHADER, "VERTEX", vertexSource),
                            compile(GL_FRAGMENT_SHADER, "FRAGMENT", fragmentSource)};
  const GLuint program = glCreateProgram();
  // Attached shaders have to stay until the program is linked.
  for (const GLuint shader : shaders) glAttachShader(program, shader);
  glLinkProgram(program);
  GLint worked = GL_FALSE;
  glGetProgramiv(program, GL_LINK_STATUS, &worked);
  if (!worked) {
    Reason reason = {};
    glGetProgramInfoLog(program, reason.size(), nullptr, reason.data());
    tavrinLog.error("ERROR::SHADER::CONTEXT::LINKING_FAILED\n %s \n", reason.data());
  }
  // An attached shader is merely marked here and goes with its program, so the caller has one name
  // to delete.
  for (const GLuint shader : shaders) glDeleteShader(shader);
  return program;
}

bool TavrinGlutils::createImageVAO(uint32_t program, uint32_t& vertexArray, uint32_t buffers[2], uint32_t& indices) {
  // Corners run from the top right clockwise. Both triangles share the diagonal from corner 1 to
  // corner 3, and texture coordinate (0, 0) lies at the bottom left.
  constexpr float kPositions[] = {1, 1, 0, 1, -1, 0, -1, -1, 0, -1, 1, 0}, kCoordinates[] = {1, 1, 1, 0, 0, 0, 0, 1};
  constexpr uint32_t kTriangles[] = {0, 1, 3, 1, 2, 3};
  glGenVertexArrays(1, &vertexArray);
  glGenBuffers(2, buffers);
  glGenBuffers(1, &indices);
  glBindVertexArray(vertexArray);
  // The vertex array records this binding, so it has to be bound before, and the index buffer must
  // stay bound until the array is released below.
  fillBuffer(GL_ELEMENT_ARRAY_BUFFER, indices, kTriangles, sizeof kTriangles);
  const auto addInput = [=](GLuint buffer, const char* name, int components, const void* values, size_t bytes) {
    fillBuffer(GL_ARRAY_BUFFER, buffer, values, bytes);
    const GLint location = glGetAttribLocation(program, name);
    // An input that the program doesn't use has location -1 and stays disabled.
    if (location < 0) return;
    // This takes whichever buffer is bound to GL_ARRAY_BUFFER now, so fillBuffer has to come
    // first.
    glVertexAttribPointer(static_cast<GLuint>(location), components, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray(static_cast<GLuint>(location));
  };
  addInput(buffers[0], "position", 3, kPositions, sizeof kPositions);
  addInput(buffers[1], "inputTextureCoordinate", 2, kCoordinates, sizeof kCoordinates);
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  glBindVertexArray(0);
  checkGL(tavrinLog, __func__);
  return true;
}

}  // namespace tavrin
