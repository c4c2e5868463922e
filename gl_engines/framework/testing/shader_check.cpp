// Phones are strict with shaders, the desk's driver isn't. So test programs that link `shader_check` hand each shader
// that the driver takes from them to the reference compiler as well. What that one refuses is a failure.
#include <GLES3/gl31.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <string_view>

#include "testing/temp_folder.h"

namespace {

GLint numberOf(GLuint shader, GLenum name) {
  GLint value = 0;
  glGetShaderiv(shader, name, &value);
  return value;
}

// Takes no memory of C++ while a test runs, which may let that fail.
class ShaderCheck : public ::testing::Environment {
 public:
  void add(GLuint shader, std::string_view text) {
    const char* const kind = numberOf(shader, GL_SHADER_TYPE) == GL_VERTEX_SHADER ? "vert" : "frag";
    const size_t name = std::hash<std::string_view>()(text);  // one for each text, however often it is compiled
    std::snprintf(last_, sizeof last_, "%s/%zx.%s", folder_.path().c_str(), name, kind);
    constexpr std::string_view kUnknown = "layout(yuv)";  // to this compiler
    const size_t end = std::min(text.find(kUnknown), text.size()), next = std::min(end + kUnknown.size(), text.size());
    if (FILE* const file = std::fopen(last_, "w")) {
      std::fwrite(text.data(), 1, end, file);
      std::fwrite(text.data() + next, 1, text.size() - next, file);
      std::fclose(file);
    }
  }
  void removeLast() { std::remove(last_); }

  // All at once, since the compiler takes longer to start than to read them.
  void TearDown() override {
    if (std::filesystem::is_empty(folder_.path())) return;
    const int result = check("* > /dev/null");
    constexpr int kNotFound = 127;
    ASSERT_NE(result, kNotFound) << "scripts/setup installs what is missing";
    if (result == 0) return;
    for (const auto& shader : std::filesystem::directory_iterator(folder_.path()))
      EXPECT_EQ(check(shader.path().filename()), 0) << std::ifstream(shader.path()).rdbuf();
  }

 private:
  int check(const std::string& files) const {
    return WEXITSTATUS(std::system(("cd " + folder_.path() + " && glslangValidator " + files).c_str()));
  }

  const kelo::testing::TempFolder folder_;
  char last_[200] = {};
};

auto* const check = static_cast<ShaderCheck*>(::testing::AddGlobalTestEnvironment(new ShaderCheck));

}  // namespace

// The linker turns the program's calls into these.
extern "C" {
void __real_glShaderSource(GLuint shader, GLsizei count, const GLchar* const* texts, const GLint* lengths);
void __wrap_glShaderSource(GLuint shader, GLsizei count, const GLchar* const* texts, const GLint* lengths) {
  check->add(shader, *texts);  // the only one: our shaders come in one piece
  __real_glShaderSource(shader, count, texts, lengths);
}

void __real_glCompileShader(GLuint shader);
void __wrap_glCompileShader(GLuint shader) {
  __real_glCompileShader(shader);
  if (!numberOf(shader, GL_COMPILE_STATUS)) check->removeLast();  // some tests want it refused
}
}
