#include "standins/kelo_bokeh/frame.h"

#include <algorithm>
#include <cmath>

namespace kelo::bokeh {
namespace {

// The colours of full-range frames.
constexpr float kRedOfCr = 1.402f, kGreenOfCb = -0.344136f, kGreenOfCr = -0.714136f, kBlueOfCb = 1.772f;

// Samples of 8 bits, or 10 in the upper ones of two bytes.
template <class T>
struct Samples {
  static constexpr float kWhite = sizeof(T) == 1 ? 255 : 1023 * 64;
  static constexpr float kNoColor = sizeof(T) == 1 ? 128 : 512 * 64;
  static constexpr float kStep = sizeof(T) == 1 ? 1 : 64;

  explicit Samples(const VImage& frame)
      : luma{reinterpret_cast<T*>(frame.ppu8Plane[0]), frame.i32Width, frame.i32Height,
             frame.pi32Pitch[0] / ptrdiff_t{sizeof(T)}} {
    const uint32_t format = frame.u32PixelArrayFormat;
    if (format == kPixelGray) return;
    const bool pairs = pixelFormat(format).planes == 2, crFirst = format == kPixelNV21 || format == kPixelYV12;
    const int width = frame.i32Width / 2, height = frame.i32Height / 2;
    step = pairs ? 2 : 1;
    for (int i = 0; i < 2; ++i) {
      const int place = crFirst ? 1 - i : i, index = pairs ? 1 : 1 + place;
      chroma[i] = {reinterpret_cast<T*>(frame.ppu8Plane[index]) + (pairs ? place : 0), width, height,
                   frame.pi32Pitch[index] / ptrdiff_t{sizeof(T)}};
    }
  }

  // Up or down by chance, so that smooth gradients show no steps.
  static T sampleOf(float value, float chance) {
    return static_cast<T>(static_cast<int>(std::clamp(value, 0.0f, kWhite) / kStep + chance) * static_cast<int>(kStep));
  }

  PlaneOf<T> luma;
  PlaneOf<T> chroma[2];  // Cb and Cr; none in gray frames
  int step = 0;          // from one sample of a row to the next
};

// Calls the function with the frame's samples.
template <class Function>
void withSamples(const VImage& frame, Function&& function) {
  if (frame.u32PixelArrayFormat == kPixelP010)
    function(Samples<uint16_t>(frame));
  else
    function(Samples<uint8_t>(frame));
}

// A sample is about the square root of its light.
float squareOf(float value) { return value > 0 ? value * value : 0; }

template <class T>
void readLight(const Samples<T>& frame, int y, int width, float* out) {
  const T* rows[] = {frame.luma.row(2 * y), frame.luma.row(std::min(2 * y + 1, frame.luma.height - 1))};
  const int chromaRow = std::min(y, frame.chroma[0].height - 1);
  for (int x = 0; x < width; ++x, out += 4) {
    float color[2] = {};
    for (int i = 0; i < 2 && frame.step; ++i) {
      const T sample = frame.chroma[i].row(chromaRow)[std::min(x, frame.chroma[i].width - 1) * frame.step];
      color[i] = (static_cast<float>(sample) - frame.kNoColor) / frame.kWhite;
    }
    const float red = kRedOfCr * color[1], green = kGreenOfCb * color[0] + kGreenOfCr * color[1],
                blue = kBlueOfCb * color[0];
    const int columns[] = {2 * x, std::min(2 * x + 1, frame.luma.width - 1)};
    out[0] = out[1] = out[2] = 0;
    for (const T* row : rows)
      for (const int column : columns) {
        const float luma = static_cast<float>(row[column]) / frame.kWhite;
        out[0] += squareOf(luma + red) / 4;
        out[1] += squareOf(luma + green) / 4;
        out[2] += squareOf(luma + blue) / 4;
      }
    out[3] = 1;
  }
}

// From light to luma, Cb and Cr, from 0 to 1 and around 0.
void toSamples(float* pixel) {
  const float red = std::sqrt(std::min(pixel[0], 1.0f)), green = std::sqrt(std::min(pixel[1], 1.0f)),
              blue = std::sqrt(std::min(pixel[2], 1.0f));
  const float luma = 0.299f * red + 0.587f * green + 0.114f * blue;
  pixel[0] = luma;
  pixel[1] = (blue - luma) / kBlueOfCb;
  pixel[2] = (red - luma) / kRedOfCr;
}

// From 0 to less than 1, also when a sample is added; another for each pixel.
float chanceAt(uint32_t x, uint32_t y) {
  uint32_t mixed = x * 0x9E3779B1u + y * 0x85EBCA77u;
  mixed = (mixed ^ mixed >> 15) * 0x2C1B3C6Du;
  mixed = (mixed ^ mixed >> 12) * 0x297A2D39u;
  return static_cast<float>(static_cast<int32_t>(mixed >> 20)) * (1.0f / (1 << 12));
}

template <class T>
void blendLuma(const T* in, const std::vector<float>& view, float grain, int width, int y, T* out) {
  using Frame = Samples<T>;
  for (int x = 0; x < width; ++x) {
    const float sharp = static_cast<float>(in[x]), chance = chanceAt(x, y);
    const float blurred = (view[4 * x] + (2 * chance - 1) * grain) * Frame::kWhite;
    const float share = view[4 * x + 3];
    out[x] = share > 0 ? Frame::sampleOf(sharp + (blurred - sharp) * share, chance) : in[x];
  }
}

template <class T>
void blendChroma(const Samples<T>& in, const Field& view, int y, const Samples<T>& out) {
  const float* row = view.row(y);
  for (int i = 0; i < 2; ++i) {
    const T* from = in.chroma[i].row(y);
    T* to = out.chroma[i].row(y);
    for (int x = 0; x < in.chroma[i].width; ++x) {
      const float sharp = static_cast<float>(from[x * in.step]);
      const float blurred = row[4 * x + 1 + i] * in.kWhite + in.kNoColor;
      const float share = row[4 * x + 3];
      to[x * out.step] =
          share > 0 ? in.sampleOf(sharp + (blurred - sharp) * share, chanceAt(x, 2 * y + i)) : from[x * in.step];
    }
  }
}

}  // namespace

bool isServed(const VImage& frame) {
  switch (frame.u32PixelArrayFormat) {
    case kPixelNV12:
    case kPixelNV21:
    case kPixelI420:
    case kPixelYV12:
    case kPixelP010:
    case kPixelGray:
      return frame.i32Width > 1 && frame.i32Height > 1 && hasPixels(frame);
    default:
      return false;
  }
}

Field lightOf(const VImage& frame, Threads threads) {
  Field light = Field::unset((frame.i32Width + 1) / 2, (frame.i32Height + 1) / 2, 4);
  withSamples(frame, [&](const auto& samples) {
    parallelRows(threads, light.height, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) readLight(samples, y, light.width, light.row(y));
    });
  });
  return light;
}

void develop(const VImage& frame, Field view, float grain, const VImage& out, Threads threads) {
  parallelRows(threads, view.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y)
      for (int x = 0; x < view.width; ++x) toSamples(view.row(y) + 4 * x);
  });
  withSamples(frame, [&](const auto& in) {
    const std::decay_t<decltype(in)> to(out);
    parallelRows(threads, in.luma.height, 1, [&](int first, int end) {
      std::vector<float> row;
      for (int y = first; y < end; ++y) {
        stretchedRow(view, y, in.luma.width, in.luma.height, row);
        blendLuma(in.luma.row(y), row, grain, in.luma.width, y, to.luma.row(y));
      }
    });
    if (in.step)
      parallelRows(threads, in.chroma[0].height, 1, [&](int first, int end) {
        for (int y = first; y < end; ++y) blendChroma(in, view, y, to);
      });
  });
}

}  // namespace kelo::bokeh
