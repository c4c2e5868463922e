// Makes the vision library answer from a text while this object lives, for tests. script.h lists the statements.
#pragma once

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "testing/portrait.h"

namespace kelo::zapt {

class ScriptFile {
 public:
  explicit ScriptFile(const std::string& text) { write(text); }
  ~ScriptFile() {
    unsetenv("ZAPT_SCRIPT");
    std::filesystem::remove(path_);
  }
  ScriptFile(const ScriptFile&) = delete;
  ScriptFile& operator=(const ScriptFile&) = delete;

  // Holds from the next question on.
  void write(const std::string& text) {
    std::ofstream(path_) << text;
    setenv("ZAPT_SCRIPT", path_.c_str(), 1);
  }

 private:
  std::string path_ = std::filesystem::temp_directory_path() / ("zapt_script_" + std::to_string(getpid()));
};

// The faces of a drawn portrait.
inline std::string scriptOf(testing::Portrait& portrait) {
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  std::ostringstream text;
  const auto add = [&](const char* statement, const auto* values, int count) {
    text << statement;
    for (int i = 0; i < count; ++i) text << ' ' << values[i];
    text << '\n';
  };
  for (int face = 0; face < faces.iFaceNum; ++face) {
    const int coordinates = 2 * outlines.iOutlineNumOneFace;
    add("face", &faces.pRects[face].left, 4);
    add("outline", outlines.pptOutlines + face * coordinates, coordinates);
    add("confidences", outlines.pOutConfidence + face * outlines.iConfidNum, outlines.iConfidNum);
    add("pose", outlines.pOutPose + face * outlines.iPoseNum, outlines.iPoseNum);
  }
  return text.str();
}

}  // namespace kelo::zapt
