#include "fenx/base/draw_text.h"

#include <algorithm>

#include "fenx/base/glyphs.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "imagelib/base/plane.h"

using namespace kelo;

namespace oqe {
namespace {

constexpr int64_t kLineGap = 16;

// The luma as the reader of the text sees it.
class Canvas {
 public:
  Canvas(const Plane& luma, bool turned)
      : width(turned ? luma.height : luma.width),
        height(turned ? luma.width : luma.height),
        origin_(turned ? luma.data + luma.width - 1 : luma.data),
        toRight_(turned ? luma.pitch : 1),
        toBottom_(turned ? -1 : luma.pitch) {}

  uint8_t& at(int64_t x, int64_t y) const { return origin_[x * toRight_ + y * toBottom_]; }

  const int64_t width;
  const int64_t height;

 private:
  uint8_t* origin_;
  int64_t toRight_;
  int64_t toBottom_;
};

// Whatever lies outside the canvas is left out.
void drawGlyph(const Canvas& canvas, int64_t left, int64_t top, int64_t dotSize, uint8_t character) {
  const int64_t right = std::min(left + kGlyphWidth * dotSize, canvas.width);
  const int64_t bottom = std::min(top + kGlyphHeight * dotSize, canvas.height);
  int64_t ground = 0;
  for (int64_t y = top; y < bottom; ++y)
    for (int64_t x = left; x < right; ++x) ground += canvas.at(x, y);
  const uint8_t ink = ground < 128 * (right - left) * (bottom - top) ? 255 : 0;

  for (int64_t y = top; y < bottom; ++y) {
    const uint8_t dots = glyphRow(character, static_cast<int>((y - top) / dotSize));
    for (int64_t x = left; x < right; ++x)
      if ((dots << ((x - left) / dotSize)) & 0x80) canvas.at(x, y) = ink;
  }
}

}  // namespace

Status ImgOps::drawText(const VImage& image, const std::string& text, VPoint position, int32_t scale, bool turned) {
  const bool hasLuma = image.u32PixelArrayFormat == kPixelNV12 || image.u32PixelArrayFormat == kPixelNV21;
  if (!hasLuma || !hasPixels(image) || text.empty()) {
    ALGO_LOG(Error, "invalid param!");
    ALGO_LOG(Error, "img %s text %s", imageToString(image).c_str(), text.c_str());
    return Cause::kInvalid;
  }
  if (scale < 1) return {};

  const Canvas canvas(plane(image), turned);
  const int64_t left = position.x >= 0 && position.x < canvas.width ? position.x : 0;
  const int64_t top = position.y >= 0 && position.y < canvas.height ? position.y : 0;
  const int64_t dotSize = 2 * int64_t{scale};
  const int64_t cellWidth = kGlyphWidth * dotSize, lineHeight = kGlyphHeight * dotSize + kLineGap;
  const int64_t columns = std::max<int64_t>((canvas.width - left) / cellWidth, 1);
  const int64_t lines = std::max<int64_t>((canvas.height - top + kLineGap) / lineHeight, 1);

  int64_t column = 0, line = 0;
  for (const char character : text) {
    if (character == '\n' || column == columns) {
      column = 0;
      if (++line == lines) break;
    }
    if (character != '\n')
      drawGlyph(canvas, left + cellWidth * column++, top + lineHeight * line, dotSize, static_cast<uint8_t>(character));
  }
  return {};
}

}  // namespace oqe
