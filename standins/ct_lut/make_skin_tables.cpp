// make_skin_tables FILE: writes the four tables that a phone carries for its skin tones, one after the other: neutral,
// white, cool and warm.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "phone/ct_lut.h"

namespace {

struct Color {
  double b, g, r;
};

Color neutral(const Color& c) { return c; }

Color white(const Color& c) {
  // The curve lifts the middle and leaves both ends in place: 0 and 255 stay, 64 becomes about 90.
  const auto brighter = [](double value) { return 255 * std::pow(value / 255, 0.75); };
  const Color lit = {brighter(c.b), brighter(c.g), brighter(c.r)};
  const double gray = 0.114 * lit.b + 0.587 * lit.g + 0.299 * lit.r;
  // Moves each channel a tenth of the way to the gray of the brightened color, so grays stay as
  // they are.
  const auto paler = [gray](double value) { return gray + 0.9 * (value - gray); };
  return {paler(lit.b), paler(lit.g), paler(lit.r)};
}

Color cool(const Color& c) { return {1.04 * c.b, c.g, 0.94 * c.r}; }
Color warm(const Color& c) { return {0.92 * c.b, c.g, 1.04 * c.r}; }

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return 2;
  std::vector<uint8_t> bytes;
  // Blue runs fastest and red slowest, so node (r, g, b) starts at byte 3 * ((r * kLutNodes + g) *
  // kLutNodes + b) of its table.
  for (auto* tone : {neutral, white, cool, warm})
    for (int r = 0; r < kLutNodes; ++r)
      for (int g = 0; g < kLutNodes; ++g)
        for (int b = 0; b < kLutNodes; ++b) {
          const auto value = [](int node) { return 255.0 * node / (kLutNodes - 1); };
          const Color color = tone({value(b), value(g), value(r)});
          // Cool and warm can leave the range, as 1.04 * 255 = 265.2 does, and would not fit a
          // byte without the clamp.
          for (const double channel : {color.b, color.g, color.r})
            bytes.push_back(static_cast<uint8_t>(std::lround(std::clamp(channel, 0.0, 255.0))));
        }
  std::FILE* file = std::fopen(argv[1], "wb");
  const bool written = file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  // Buffered bytes may fail to reach the disk only at the close, so its result counts too.
  return written && std::fclose(file) == 0 ? 0 : 1;
}
