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

  // The template pixels over `count` image pixels from `first` on: blue in the lowest byte, alpha in the highest. Those
  // of a gray template have nothing but alpha.
  void sample(const uint8_t* row, int first, int count, uint32_t* __restrict out) const {
    int64_t place = first * stepX_;
    if (pixelBytes_ == 1) {
      for (int x = 0; x < count; ++x, place += stepX_) out[x] = uint32_t{row[place >> 15]} << 24;
      return;
    }
    for (int x = 0; x < count; ++x, place += stepX_) {
      const uint8_t* pixel = row + 4 * (place >> 15);
      out[x] = pixel[0] | pixel[1] << 8 | pixel[2] << 16 | uint32_t{pixel[3]} << 24;
    }
  }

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
  int step() const { return step_; }
  // Of the 2 x 2 block that holds pixel (x, y).
  uint8_t& u(int x, int y) const { return u_[y / 2 * uPitch_ + x / 2 * step_]; }
  uint8_t& v(int x, int y) const { return v_[y / 2 * vPitch_ + x / 2 * step_]; }

 private:
  uint8_t *u_, *v_;
  int64_t uPitch_, vPitch_;
  int step_;
};

struct TemplatePixel {
  Bgr color;
  float alpha;
};

// Which pixels of a 2 x 2 block its new chroma comes from.
enum class ChromaFrom { kAll, kUpperLeft, kLowerRight };

// Neighbouring pixels of two rows. Each kind of value has a row of its own, and all are as wide, so that loops over
// them turn into vector code.
class BlockStrip {
 public:
  static constexpr int kWidth = 256;

  // False when the template covers none of the pixels.
  bool load(const VImage& image, const TemplateSampler& templ, int x, int y, int count) {
    count_ = count;
    const uint8_t *upper = templ.row(y), *lower = templ.row(y + 1);
    templ.sample(upper, x, count, sampled_[0]);
    if (lower != upper) templ.sample(lower, x, count, sampled_[1]);
    templ_[0] = sampled_[0];
    templ_[1] = sampled_[lower != upper];
    uint32_t all = 0;
    for (int i = 0; i < count; ++i) all |= templ_[0][i] | templ_[1][i];
    if (all >> 24 == 0) return false;

    const Chroma chroma(image);
    chromaStep_ = chroma.step();
    uOut_ = &chroma.u(x, y);
    vOut_ = &chroma.v(x, y);
    spread(uOut_, chromaStep_, count, u_);
    spread(vOut_, chromaStep_, count, v_);
    for (int row = 0; row < 2; ++row) {
      lumaOut_[row] = plane(image).row(y + row) + x;
      std::copy_n(lumaOut_[row], count, luma_[row]);
    }
    return true;
  }

  // visit(colour, template pixel)
  template <class Visit>
  void forEachPixel(Visit visit) const {
    for (int row = 0; row < 2; ++row)
      for (int x = 0; x < count_; ++x) visit(Yuv{luma_[row][x], u_[x], v_[x]}, unpacked(templ_[row][x]));
  }

  // recolor(colour, template pixel) gives a pixel its new colour. Blocks that the template doesn't touch stay as they
  // are.
  template <ChromaFrom kFrom, class Recolor>
  void recolor(Recolor recolor) {
    for (int row = 0; row < 2; ++row) recolorRow(luma_[row], u_, v_, templ_[row], count_, recolor, result_[row]);

    uint8_t covers[kWidth], u[kWidth / 2], v[kWidth / 2];
    findCovered(templ_[0], templ_[1], count_ / 2, covers);
    for (int row = 0; row < 2; ++row) storeLuma(covers, result_[row].y, luma_[row], count_, lumaOut_[row]);
    mixChroma<kFrom>(result_[0].u, result_[1].u, count_ / 2, u);
    mixChroma<kFrom>(result_[0].v, result_[1].v, count_ / 2, v);
    storeChroma(covers, u, count_ / 2, uOut_, chromaStep_);
    storeChroma(covers, v, count_ / 2, vOut_, chromaStep_);
  }

 private:
  struct Result {
    float y[kWidth], u[kWidth], v[kWidth];
  };

  static void spread(const uint8_t* samples, int step, int count, float* __restrict out) {
    for (int x = 0; x < count; x += 2, samples += step) out[x] = out[x + 1] = *samples;
  }

  static TemplatePixel unpacked(uint32_t pixel) {
    const auto byte = [pixel](int shift) { return static_cast<float>(static_cast<int>(pixel >> shift & 255)); };
    return {{byte(0), byte(8), byte(16)}, byte(24)};
  }

  template <class Recolor>
  static void recolorRow(const float* __restrict luma, const float* __restrict u, const float* __restrict v,
                         const uint32_t* __restrict templ, int count, Recolor& recolor, Result& __restrict out) {
    for (int x = 0; x < count; ++x) {
      const Yuv color = recolor(Yuv{luma[x], u[x], v[x]}, unpacked(templ[x]));
      out.y[x] = color.y;
      out.u[x] = color.u;
      out.v[x] = color.v;
    }
  }

  static void findCovered(const uint32_t* __restrict upper, const uint32_t* __restrict lower, int blocks,
                          uint8_t* __restrict covers) {
    for (int i = 0; i < blocks; ++i)
      covers[2 * i] = covers[2 * i + 1] =
          static_cast<uint8_t>((upper[2 * i] | upper[2 * i + 1] | lower[2 * i] | lower[2 * i + 1]) >> 24);
  }

  static void storeLuma(const uint8_t* __restrict covers, const float* __restrict result, const float* __restrict old,
                        int count, uint8_t* __restrict out) {
    for (int x = 0; x < count; ++x) out[x] = toByte(covers[x] ? result[x] : old[x]);
  }

  template <ChromaFrom kFrom>
  static void mixChroma(const float* __restrict upper, const float* __restrict lower, int blocks,
                        uint8_t* __restrict out) {
    for (int i = 0; i < blocks; ++i) {
      const float sum = upper[2 * i] + upper[2 * i + 1] + lower[2 * i] + lower[2 * i + 1];
      out[i] = toByte(kFrom == ChromaFrom::kAll         ? 0.25f * sum
                      : kFrom == ChromaFrom::kUpperLeft ? upper[2 * i]
                                                        : lower[2 * i + 1]);
    }
  }

  static void storeChroma(const uint8_t* covers, const uint8_t* result, int blocks, uint8_t* out, int step) {
    for (int i = 0; i < blocks; ++i, out += step)
      if (covers[2 * i]) *out = result[i];
  }

  int count_;
  uint32_t sampled_[2][kWidth];
  const uint32_t* templ_[2];
  float luma_[2][kWidth], u_[kWidth], v_[kWidth];
  Result result_[2];
  uint8_t *lumaOut_[2], *uOut_, *vOut_;
  int chromaStep_;
};

// Calls visit(strip) for each strip that the template covers in part. An odd last row or column is left out.
template <class Visit>
void forEachStrip(const VImage& image, const TemplateSampler& templ, Visit&& visit) {
  BlockStrip strip;
  const int width = image.i32Width / 2 * 2;
  for (int y = 0; y + 1 < image.i32Height; y += 2)
    for (int x = 0; x < width; x += BlockStrip::kWidth)
      if (strip.load(image, templ, x, y, std::min(BlockStrip::kWidth, width - x))) visit(strip);
}

// How far a colour goes from `from` to `to`, in 256ths.
inline Bgr mix(const Bgr& from, const Bgr& to, float share) {
  const auto channel = [share](float a, float b) { return ((256 - share) * a + share * b) / 256; };
  return {channel(from.b, to.b), channel(from.g, to.g), channel(from.r, to.r)};
}

// Applies blend(channel, other channel) to the three channels.
template <class Blend>
Bgr blendChannels(const Bgr& color, const Bgr& other, Blend&& blend) {
  return {blend(color.b, other.b), blend(color.g, other.g), blend(color.r, other.r)};
}

}  // namespace kelo
