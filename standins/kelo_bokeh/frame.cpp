/*
 * Turns rows of a frame into linear light at half its size, and lays a blurred view of that size
 * back over the frame. Samples hides the pixel format: it finds the planes and sets the scale, and
 * withSamples picks the sample type once for a whole run of rows. On the way in, samples are
 * squared before they are averaged; on the way back, roots are taken first and the rows are then
 * doubled in width and height. Luma gets the doubled rows, while chroma already has the view's
 * size and takes them as they are.
 */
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
  // Ten-bit samples fill the upper bits of 16, so white is 1023 * 64 = 65472 and neighbouring
  // levels are 64 apart.
  static constexpr float kWhite = sizeof(T) == 1 ? 255 : 1023 * 64;
  static constexpr float kNoColor = sizeof(T) == 1 ? 128 : 512 * 64;
  static constexpr float kStep = sizeof(T) == 1 ? 1 : 64;

  explicit Samples(const VImage& frame)
      : luma{reinterpret_cast<T*>(frame.ppu8Plane[0]), frame.i32Width, frame.i32Height,
             frame.pi32Pitch[0] / ptrdiff_t{sizeof(T)}} {
    const uint32_t format = frame.u32PixelArrayFormat;
    // Leaves `step` at 0, by which the other code tells that there is no chroma to read or write.
    if (format == kPixelGray) return;
    const bool pairs = pixelFormat(format).planes == 2, crFirst = format == kPixelNV21 || format == kPixelYV12;
    const int width = frame.i32Width / 2, height = frame.i32Height / 2;
    step = pairs ? 2 : 1;
    for (int i = 0; i < 2; ++i) {
      // `place` is where the colour comes in memory: for Cb in NV21 it is 1, the second sample of
      // each pair in plane 1; for Cb in YV12 it is also 1, which means plane 2.
      const int place = crFirst ? 1 - i : i, index = pairs ? 1 : 1 + place;
      chroma[i] = {reinterpret_cast<T*>(frame.ppu8Plane[index]) + (pairs ? place : 0), width, height,
                   frame.pi32Pitch[index] / ptrdiff_t{sizeof(T)}};
    }
  }

  // Up or down by chance, so that smooth gradients show no steps.
  static T sampleOf(float value, float chance) {
    // Adds the chance before cutting off the fraction, so 100.3 becomes 101 for chances from 0.7
    // and 100 otherwise. As the chance stays below 1, white can't go over the top level.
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
float squareOf(float value) {
  const float positive = value > 0 ? value : 0;
  return positive * positive;
}

// What the colour of each pixel adds to the luma of its red, green and blue.
struct ColorRow {
  // The zeros set here stay for gray frames, so all three colours then equal the luma.
  explicit ColorRow(int width) : red(width), green(width), blue(width) {}

  template <class T>
  void read(const Samples<T>& frame, int y) {
    if (!frame.step) return;
    // Frames of odd height have one row of light more than chroma rows; it uses the last chroma
    // row again.
    const T* rows[] = {frame.chroma[0].row(std::min(y, frame.chroma[0].height - 1)),
                       frame.chroma[1].row(std::min(y, frame.chroma[1].height - 1))};
    const int width = frame.chroma[0].width;
    const auto readSamples = [&](auto step) {
      for (int x = 0; x < width; ++x) {
        const float cb = (static_cast<float>(rows[0][x * step]) - frame.kNoColor) / frame.kWhite,
                    cr = (static_cast<float>(rows[1][x * step]) - frame.kNoColor) / frame.kWhite;
        red[x] = kRedOfCr * cr;
        green[x] = kGreenOfCb * cb + kGreenOfCr * cr;
        blue[x] = kBlueOfCb * cb;
      }
    };
    if (frame.step == 1)
      readSamples(std::integral_constant<int, 1>());
    else
      readSamples(std::integral_constant<int, 2>());
    for (std::vector<float>* color : {&red, &green, &blue})
      if (color->size() > size_t{1} * width) color->back() = (*color)[width - 1];
  }

  std::vector<float> red, green, blue;
};

template <class T>
void readLight(const Samples<T>& frame, int y, const ColorRow& colors, float* out) {
  // One chroma sample serves all four luma samples of its 2 x 2 block. Frames with an odd side
  // repeat their last row or column, as halved() does.
  const T *top = frame.luma.row(2 * y), *bottom = frame.luma.row(std::min(2 * y + 1, frame.luma.height - 1));
  const float *red = colors.red.data(), *green = colors.green.data(), *blue = colors.blue.data();
  const auto setPixel = [=](int x, int left, int right) {
    constexpr float kUnit = 1 / Samples<T>::kWhite;
    const float a = static_cast<float>(top[left]) * kUnit, b = static_cast<float>(top[right]) * kUnit,
                c = static_cast<float>(bottom[left]) * kUnit, d = static_cast<float>(bottom[right]) * kUnit;
    const auto lightOf = [=](float color) {
      // Each sample is squared before the mean, because light adds up and its roots don't: samples
      // of 0 and 1 in equal parts give 0.5, not 0.25.
      return (squareOf(a + color) + squareOf(b + color) + squareOf(c + color) + squareOf(d + color)) / 4;
    };
    out[4 * x] = lightOf(red[x]);
    out[4 * x + 1] = lightOf(green[x]);
    out[4 * x + 2] = lightOf(blue[x]);
    out[4 * x + 3] = 1;
  };
  const int width = frame.luma.width;
  for (int x = 0; x < width / 2; ++x) setPixel(x, 2 * x, 2 * x + 1);
  if (width % 2) setPixel(width / 2, width - 1, width - 1);
}

// A row of the view in samples from 0 to 1 and around 0, each multiplied by how much of it shows.
struct ViewRow {
  explicit ViewRow(int width) : luma(width), share(width), cb(width), cr(width) {}

  // Colours are multiplied by the share before doubleRow mixes neighbours, so a pixel that doesn't
  // show lends no colour to the one beside it. Light above 1 is cut to white here.
  void set(const float* view) {
    for (size_t x = 0; x < luma.size(); ++x, view += 4) {
      const float red = std::sqrt(std::min(view[0], 1.0f)), green = std::sqrt(std::min(view[1], 1.0f)),
                  blue = std::sqrt(std::min(view[2], 1.0f));
      const float light = 0.299f * red + 0.587f * green + 0.114f * blue;
      share[x] = view[3];
      luma[x] = light * view[3];
      cb[x] = (blue - light) * (view[3] / kBlueOfCb);
      cr[x] = (red - light) * (view[3] / kRedOfCr);
    }
  }

  std::vector<float> luma, share, cb, cr;
};

// Between the samples of a row and those of the one next to it, at twice their width.
void doubleRow(const std::vector<float>& row, const std::vector<float>& next, std::vector<float>& line,
               std::vector<float>& out) {
  const auto width = static_cast<int>(row.size());
  line.resize(width + 2);  // with the ends twice
  out.resize(2 * width);
  float* const inner = line.data() + 1;
  // Output samples lie a quarter of a pixel off the centres of the input, hence 3/4 and 1/4, first
  // between the rows and then along them. With {0, 4} in both rows the result is {0, 1, 3, 4}; the
  // repeated ends keep the edges from darkening.
  for (int x = 0; x < width; ++x) inner[x] = 0.75f * row[x] + 0.25f * next[x];
  line.front() = line[1];
  line.back() = line[width];
  for (int x = 0; x < width; ++x) {
    out[2 * x] = 0.75f * inner[x] + 0.25f * inner[x - 1];
    out[2 * x + 1] = 0.75f * inner[x] + 0.25f * inner[x + 1];
  }
}

// From 0 to less than 1, also when a sample is added; another for each pixel.
float chanceAt(uint32_t x, uint32_t y) {
  uint32_t mixed = x * 0x9E3779B1u + y * 0x85EBCA77u;
  mixed = (mixed ^ mixed >> 15) * 0x2C1B3C6Du;
  mixed = (mixed ^ mixed >> 12) * 0x297A2D39u;
  // Twelve bits give at most 4095 / 4096. Added to a level of up to 1023 that still fits a float
  // exactly, so it can't round up to the next whole number.
  return static_cast<float>(static_cast<int32_t>(mixed >> 20)) * (1.0f / (1 << 12));
}

template <class T>
void blendLuma(const T* in, const float* view, const float* shares, float grain, int width, int y, T* out) {
  using Frame = Samples<T>;
  for (int x = 0; x < width; ++x) {
    const float sharp = static_cast<float>(in[x]), chance = chanceAt(x, y), share = shares[x];
    const float blurred = (view[x] + (2 * chance - 1) * grain * share) * Frame::kWhite;
    // The view is already multiplied by its share, so only the sharp sample is scaled down: 200 at
    // a share of 0.5 with 0.2 in the view gives 200 + (51 - 100) = 151 in 8 bits, without grain.
    // Where nothing shows, the sample is copied and gets neither grain nor rounding.
    out[x] = share > 0 ? Frame::sampleOf(sharp + (blurred - sharp * share), chance) : in[x];
  }
}

template <class T>
void blendChroma(const Samples<T>& in, const ViewRow& view, int y, const Samples<T>& out) {
  for (int i = 0; i < 2; ++i) {
    const T* from = in.chroma[i].row(y);
    T* to = out.chroma[i].row(y);
    const float* colors = (i ? view.cr : view.cb).data();
    for (int x = 0; x < in.chroma[i].width; ++x) {
      const float sharp = static_cast<float>(from[x * in.step]), share = view.share[x];
      // Chroma is centred on kNoColor, so the blurred part brings its share of that offset along.
      // Without it, colours would shift wherever the view shows.
      const float change = colors[x] * in.kWhite + (in.kNoColor - sharp) * share;
      to[x * out.step] = share > 0 ? in.sampleOf(sharp + change, chanceAt(x, 2 * y + i)) : from[x * in.step];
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
      // Both sides need 2 pixels or more, as chroma planes have half the size rounded down and
      // would otherwise have no sample to repeat.
      return frame.i32Width > 1 && frame.i32Height > 1 && hasPixels(frame);
    default:
      return false;
  }
}

Field lightOf(const VImage& frame, int first, int end) {
  Field light = Field::unsetRows((frame.i32Width + 1) / 2, (frame.i32Height + 1) / 2, 4, first, end);
  withSamples(frame, [&](const auto& samples) {
    ColorRow colors(light.width);
    for (int y = first; y < end; ++y) {
      colors.read(samples, y);
      readLight(samples, y, colors, light.row(y));
    }
  });
  return light;
}

void develop(const VImage& frame, const Field& view, int first, int end, float grain, const VImage& out) {
  // Three rows slide down the view so that each is converted only once. Besides first to end - 1,
  // the view has to hold row first - 1 and row end, except at its top and bottom edges.
  ViewRow above(view.width), row(view.width), below(view.width);
  above.set(view.row(std::max(first - 1, 0)));
  row.set(view.row(first));
  std::vector<float> line, luma, shares;
  withSamples(frame, [&](const auto& in) {
    // `out` is taken to have the sample type of `frame`, so their formats have to match.
    const std::decay_t<decltype(in)> to(out);
    for (int y = first; y < end; ++y) {
      below.set(view.row(std::min(y + 1, view.height - 1)));
      for (const int frameY : {2 * y, 2 * y + 1}) {
        if (frameY >= in.luma.height) break;
        // Frame row 2y lies nearer to view row y - 1, and row 2y + 1 nearer to y + 1.
        const ViewRow& next = frameY % 2 ? below : above;
        doubleRow(row.luma, next.luma, line, luma);
        doubleRow(row.share, next.share, line, shares);
        blendLuma(in.luma.row(frameY), luma.data(), shares.data(), grain, in.luma.width, frameY, to.luma.row(frameY));
      }
      if (in.step && y < in.chroma[0].height) blendChroma(in, row, y, to);
      // After both swaps `above` holds this row and `row` the next; `below` holds the oldest,
      // which set() overwrites.
      std::swap(above, row);
      std::swap(row, below);
    }
  });
}

}  // namespace kelo::bokeh
