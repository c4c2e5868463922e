/*
 * Splits four-byte pixels into two planes in memory and writes them one after the other.
 */
#include "gl_engines/framework/pixel_dump.h"

#include <vector>

#include "imagelib/base/raw_dump.h"

namespace kelo {

bool dumpNv21(const std::string& path, const uint8_t* pixels, int width, int height) {
  std::vector<uint8_t> luma, chroma;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x, pixels += 4) {
      luma.push_back(pixels[0]);
      // Odd sizes round up: 3 by 3 pixels give 9 bytes of luma and 4 pairs of chroma, 17 bytes in
      // all.
      if (y % 2 == 0 && x % 2 == 0) chroma.insert(chroma.end(), {pixels[1], pixels[2]});
    }
  DumpFile file(path);
  file.write(luma.data(), std::ssize(luma));
  file.write(chroma.data(), std::ssize(chroma));
  return static_cast<bool>(file);
}

}  // namespace kelo
