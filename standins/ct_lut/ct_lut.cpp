/*
 * Blends and chains colour tables and applies them to pictures of 8 bits or P010. A table is a
 * cube of nodes with three bytes each, and lookUp() interpolates in it for both merging and
 * processing. For a picture, each pixel's luma and the chroma it shares with three others become a
 * colour, which is looked up and turned back. Arguments are checked before anything is written.
 */
#include "phone/ct_lut.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr int32_t kBadArgument = 3;
constexpr int kStep = 32;    // places between two nodes; the last node stands for 255
constexpr int kShare = 256;  // the weights of two tables together

struct Color {
  int b, g, r;
};

// Blue is the fastest index and red the slowest; a node's bytes come in the order b, g, r.
const uint8_t* node(const VImage& table, int r, int g, int b) {
  return table.ppu8Plane[0] + ((r * kLutNodes + g) * kLutNodes + b) * 3;
}

// Between the eight nodes around a colour.
Color lookUp(const VImage& table, const Color& color) {
  // Rounds to the nearest place; 255 lands exactly on the last node, with remainder 0.
  const auto place = [](int value) { return (value * kStep * (kLutNodes - 1) + 127) / 255; };
  const int r = place(color.r), g = place(color.g), b = place(color.b);
  const int fr = r % kStep, fg = g % kStep, fb = b % kStep;
  int sums[3] = {};
  for (int corner = 0; corner < 8; ++corner) {
    const int dr = corner >> 2, dg = corner >> 1 & 1, db = corner & 1;
    const int weight = (dr ? fr : kStep - fr) * (dg ? fg : kStep - fg) * (db ? fb : kStep - fb);
    // This is more than a shortcut: from the last node, the next one would lie outside the table,
    // and its weight is 0.
    if (weight == 0) continue;
    const uint8_t* entry = node(table, r / kStep + dr, g / kStep + dg, b / kStep + db);
    for (int k = 0; k < 3; ++k) sums[k] += weight * entry[k];
  }
  // The eight weights add up to this. With remainders 8, 0 and 0 two corners count, 24 * 1024 and
  // 8 * 1024, together 32768.
  constexpr int kAll = kStep * kStep * kStep;
  return {(sums[0] + kAll / 2) / kAll, (sums[1] + kAll / 2) / kAll, (sums[2] + kAll / 2) / kAll};
}

uint8_t toByte(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

// Full-range colours in 16-bit fixed point.
Color toBgr(int y, int u, int v) {
  // u and v are centred on 0, where the colour is a grey of y. A v of 100 adds (9188100 + 32768)
  // >> 16 = 140 to red.
  constexpr int kHalf = 1 << 15;
  return {toByte(y + ((116130 * u + kHalf) >> 16)), toByte(y - ((22553 * u + 46802 * v + kHalf) >> 16)),
          toByte(y + ((91881 * v + kHalf) >> 16))};
}

// The weights add up to 65536, so a grey keeps its value. A sum of four colours works too and
// gives four times the luma.
int lumaOf(const Color& c) { return (7471 * c.b + 38470 * c.g + 19595 * c.r + (1 << 15)) >> 16; }

bool isTable(const VImage* table) {
  return table && table->ppu8Plane[0] && table->i32Width == kLutNodes && table->i32Height == kLutNodes * kLutNodes;
}

// The samples of one colour; of those in two bytes the upper one, which leaves the lower one's fraction as it is.
struct Channel {
  uint8_t* data;
  int64_t pitch;
  int step;

  uint8_t& at(int x, int y) const { return data[y * pitch + int64_t{x} * step]; }
};

struct Frame {
  Channel luma, u, v;
};

std::optional<Frame> frameOf(const VImage* image) {
  if (!image || !image->ppu8Plane[0] || !image->ppu8Plane[1]) return {};
  const auto channel = [&](int plane, int offset, int step) {
    return Channel{image->ppu8Plane[plane] + offset, image->pi32Pitch[plane], step};
  };
  // NV21 and YV12 have v before u, P010 has u first. The offsets 1 and 3 in P010 pick the upper
  // bytes.
  switch (image->u32PixelArrayFormat) {
    case kPixelNV21:
      return Frame{channel(0, 0, 1), channel(1, 1, 2), channel(1, 0, 2)};
    case kPixelYV12:
      return Frame{channel(0, 0, 1), channel(2, 0, 1), channel(1, 0, 1)};
    case kPixelP010:
      return Frame{channel(0, 1, 2), channel(1, 1, 4), channel(1, 3, 4)};
    default:
      return {};
  }
}

}  // namespace

const OzkLutVersion* OZKCT_LUT_GetVersion() {
  static const OzkLutVersion version = {{1, 0, 0, 0}, "ct_lut stand-in", __DATE__};
  return &version;
}

int32_t OZKCT_LUT_smooth(const VImage* a, const VImage* b, VImage* out, float weight, float) {
  if (!isTable(a) || !isTable(b) || !isTable(out)) return kBadArgument;
  // The weight is the share of `a`: 0.25 gives 64 of 256, so 100 and 200 become 175.
  const int share = static_cast<int>(std::lround(std::clamp(weight, 0.0f, 1.0f) * kShare));
  for (int i = 0; i < kLutTableBytes; ++i)
    out->ppu8Plane[0][i] = static_cast<uint8_t>(
        (a->ppu8Plane[0][i] * share + b->ppu8Plane[0][i] * (kShare - share) + kShare / 2) / kShare);
  return 0;
}

// What `a` gives is looked up in `b`, so the nodes of the result act like `a` and then `b`. `out`
// may be `a` but not `b`, whose nodes are still needed for later entries.
int32_t OZKCT_LUT_merge(const VImage* a, const VImage* b, VImage* out) {
  if (!isTable(a) || !isTable(b) || !isTable(out)) return kBadArgument;
  for (int i = 0; i < kLutTableBytes; i += 3) {
    const uint8_t* first = a->ppu8Plane[0] + i;
    const Color result = lookUp(*b, {first[0], first[1], first[2]});
    uint8_t* entry = out->ppu8Plane[0] + i;
    entry[0] = toByte(result.b);
    entry[1] = toByte(result.g);
    entry[2] = toByte(result.r);
  }
  return 0;
}

int32_t OZKCT_LUT_process(const VImage* table, const VImage* source, VImage* target) {
  const std::optional<Frame> in = frameOf(source), out = frameOf(target);
  if (!isTable(table) || !in || !out) return kBadArgument;
  // frameOf() has turned null images away, so the sizes can be read.
  if (source->i32Width != target->i32Width || source->i32Height != target->i32Height) return kBadArgument;
  for (int y = 0; y < source->i32Height / 2; ++y) {
    for (int x = 0; x < source->i32Width / 2; ++x) {
      const int u = in->u.at(x, y) - 128, v = in->v.at(x, y) - 128;
      Color sum = {};
      for (int i = 0; i < 4; ++i) {
        const int column = 2 * x + i % 2, row = 2 * y + i / 2;
        const Color color = lookUp(*table, toBgr(in->luma.at(column, row), u, v));
        out->luma.at(column, row) = toByte(lumaOf(color));
        sum = {sum.b + color.b, sum.g + color.g, sum.r + color.r};
      }
      // The sum of four pixels stays undivided, as the factors below take in the quarter. If red
      // is 10 above luma in all four, 40 * 11684 is about 7 * 65536 and v becomes 135.
      const int luma = lumaOf(sum);
      out->v.at(x, y) = toByte(128 + ((sum.r - luma) * 11684 + (1 << 15)) / (1 << 16));
      out->u.at(x, y) = toByte(128 + ((sum.b - luma) * 9246 + (1 << 15)) / (1 << 16));
    }
  }
  return 0;
}
