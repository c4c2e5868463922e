// Writes head_mesh.inc, the triangles of the standard head: make_head_mesh FILE
#include <cstdio>
#include <iterator>

#include "face_model/head_layout.h"

namespace {

// The item's type picks the format at compile time: a pair for points, a triple for triangles,
// else a single number.
template <class Items>
void write(std::FILE* file, const char* declaration, const Items& items) {
  std::fprintf(file, "constexpr %s = {\n", declaration);
  int column = 0;
  for (const auto& item : items) {
    if constexpr (requires { item.x; })
      column += std::fprintf(file, "{%d,%d},", item.x, item.y);
    else if constexpr (requires { item[2]; })
      column += std::fprintf(file, "{%u,%u,%u},", item[0], item[1], item[2]);
    else
      column += std::fprintf(file, "%d,", item);
    // fprintf returns the number of characters written, so a line breaks once it is longer than
    // 100.
    if (column > 100) column = 0, std::fputc('\n', file);
  }
  std::fputs("};\n", file);
}

}  // namespace

// Closing writes out what is still buffered, so its failure also has to end the program with 1.
int main(int, char** arguments) {
  std::FILE* file = std::fopen(arguments[1], "w");
  if (!file) return 1;
  const kelo::HeadLayout layout = kelo::layOutHead();
  // head_mesh.cpp uses these names. The coordinates are signed because the head goes on beyond the
  // canvas.
  write(file, "int16_t kOnFace[][2]", layout.vertices);
  write(file, "uint16_t kHead[][3]", layout.head);
  write(file, "uint16_t kFace[][3]", layout.face);
  write(file, "uint16_t kRim[]", layout.rim);
  write(file, "uint16_t kLandmarks[]", layout.landmarks);
  return std::fclose(file) == 0 ? 0 : 1;
}
