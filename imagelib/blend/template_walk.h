// Walks a 4:2:0 image together with the template that lies over it.
#pragma once

#include <algorithm>
#include <cstdint>

#include "imagelib/base/plane.h"
#include "imagelib/color/color_model.h"

namespace kelo {

// The nearest template pixel for each pixel of an image of another size, their first pixels on each other.
class TemplateSampler {
 public:
  // Image row `firstRow` of `height` rows is the first that will be asked for as row 0.
  TemplateSampler(const VImage& templ, int width, int height, int firstRow = 0)
      : pixels_(plane(templ)),
        pixelBytes_(templ.u32PixelArrayFormat == kPixelGray ? 1 : 4),
        stepX_((int64_t{templ.i32Width} << 15) / width),
        stepY_((int64_t{templ.i32Height} << 15) / height),
        firstRow_(firstRow) {}

  // For the rows of the image from one on.
  TemplateSampler from(int row) const {
    TemplateSampler below = *this;
    below.firstRow_ += row;
    return below;
  }

  const uint8_t* row(int y) const { return pixels_.row(static_cast<int>((firstRow_ + y) * stepY_ >> 15)); }
  const uint8_t* at(const uint8_t* row, int x) const { return row + pixelBytes_ * (x * stepX_ >> 15); }
  // Where a pixel keeps its alpha, or its only value.
  int alphaByte() const { return pixelBytes_ - 1; }

 private:
  ConstPlane pixels_;
  int pixelBytes_;
  int64_t stepX_, stepY_;
  int firstRow_;
};

// The chroma samples of NV21, NV12 and YV12 images alike.
class Chroma {
 public:
  static bool isIn(uint32_t format) { return format == kPixelNV21 || format == kPixelNV12 || format == kPixelYV12; }

  explicit Chroma(const VImage& image) {
    const bool planar = image.u32PixelArrayFormat == kPixelYV12;
    const bool vFirst = image.u32PixelArrayFormat != kPixelNV12;
    v_ = image.ppu8Plane[1] + (vFirst ? 0 : 1);
    u_ = planar ? image.ppu8Plane[2] : image.ppu8Plane[1] + (vFirst ? 1 : 0);
    vPitch_ = image.pi32Pitch[1];
    uPitch_ = planar ? image.pi32Pitch[2] : vPitch_;
    step_ = planar ? 1 : 2;
  }
  // Of the 2 x 2 block that holds pixel (x, y).
  uint8_t& u(int x, int y) const { return u_[y / 2 * uPitch_ + x / 2 * step_]; }
  uint8_t& v(int x, int y) const { return v_[y / 2 * vPitch_ + x / 2 * step_]; }

 private:
  uint8_t *u_, *v_;
  int64_t uPitch_, vPitch_;
  int step_;
};

// A 2 x 2 block of pixels with the template pixel that lies over each.
struct TemplateBlock {
  uint8_t* luma[4];
  const uint8_t* templ[4];
  uint8_t* u;
  uint8_t* v;
};

// Calls visit(block) for each block of which the template covers some pixel.
template <class Visit>
void forEachBlock(const VImage& image, const TemplateSampler& templ, Visit&& visit) {
  const Plane luma = plane(image);
  const Chroma chroma(image);
  const int alpha = templ.alphaByte();
  for (int y = 0; y + 1 < luma.height; y += 2) {
    const uint8_t *upper = templ.row(y), *lower = templ.row(y + 1);
    for (int x = 0; x + 1 < luma.width; x += 2) {
      const TemplateBlock block = {
          {luma.row(y) + x, luma.row(y) + x + 1, luma.row(y + 1) + x, luma.row(y + 1) + x + 1},
          {templ.at(upper, x), templ.at(upper, x + 1), templ.at(lower, x), templ.at(lower, x + 1)},
          &chroma.u(x, y),
          &chroma.v(x, y)};
      if (block.templ[0][alpha] | block.templ[1][alpha] | block.templ[2][alpha] | block.templ[3][alpha]) visit(block);
    }
  }
}

// Gives each pixel of a block its new colour, blend(colour, template pixel, luma), and the block their mean chroma.
template <class Blend>
void recolorBlock(const TemplateBlock& block, Blend&& blend) {
  const float u = *block.u, v = *block.v;
  float uSum = 0, vSum = 0;
  for (int i = 0; i < 4; ++i) {
    const uint8_t luma = *block.luma[i];
    const Yuv result = toYuv(blend(toBgr({static_cast<float>(luma), u, v}), block.templ[i], luma));
    *block.luma[i] = toByte(result.y);
    uSum += result.u;
    vSum += result.v;
  }
  *block.u = toByte(uSum * 0.25f);
  *block.v = toByte(vSum * 0.25f);
}

// How far a colour goes from `from` to `to`, in 256ths.
inline Bgr mix(const Bgr& from, const Bgr& to, float share) {
  const auto channel = [share](float a, float b) { return ((256 - share) * a + share * b) / 256; };
  return {channel(from.b, to.b), channel(from.g, to.g), channel(from.r, to.r)};
}

// Applies blend(channel, template channel) to the three channels.
template <class Blend>
Bgr blendChannels(const Bgr& color, const uint8_t* templ, Blend&& blend) {
  return {blend(color.b, static_cast<float>(templ[0])), blend(color.g, static_cast<float>(templ[1])),
          blend(color.r, static_cast<float>(templ[2]))};
}

inline Bgr withoutNegatives(const Bgr& color) {
  return {std::max(color.b, 0.0f), std::max(color.g, 0.0f), std::max(color.r, 0.0f)};
}

}  // namespace kelo
