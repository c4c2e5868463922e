// Guided filters of 8-bit planes. In each window the output is a line through the guide's values, a * guide + b: steep
// where the guide varies, flat where it doesn't.
#include <array>
#include <optional>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/saturate.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/enlarged_rows.h"
#include "kelo/filters.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

constexpr char kTag[] = "vozkGuidedfilter";
constexpr float kFullScale = 255 * 255;  // from the variance of samples in 0 to 1 to that of bytes
constexpr int kColours = 3;
constexpr int kWidestRadius = 90;  // at the reduced size; the squares of a larger window may not fit into 31 bits

// The fixed-point forms. `a` has slopeBits fraction bits, b eight fewer; window means multiply by 1 / count with
// meanBits.
struct Precision {
  int slopeBits;
  int meanBits;
  bool rounded;  // else every step rounds down

  int half(int bits) const { return rounded ? 1 << (bits - 1) : 0; }
};
constexpr Precision kSkinGray = {11, 11, true}, kSkinColour = {10, 11, true};
constexpr Precision kMatteGray = {12, 12, false}, kMatteColour = {10, 12, false};

struct Setup {
  int width, height;                // of the result
  int reducedWidth, reducedHeight;  // of the statistics
  int radius;                       // of the windows there
  float variance;                   // that a window needs to keep half of its contrast

  float count() const { return static_cast<float>((2 * radius + 1) * (2 * radius + 1)); }
};

bool holds(const ozkImage& image, int width, int height) {
  return image.ppu8Plane[0] && image.i32Width >= width && image.i32Height >= height;
}

std::optional<Setup> setUp(const ozkImage& guide, const ozkImage& input, const ozkImage& output, int radius, int factor,
                           float eps) {
  const int width = guide.i32Width, height = guide.i32Height;
  if (factor < 1 || radius < 0 || width < factor || height < factor || !holds(guide, width, height) ||
      !holds(input, width, height) || !holds(output, width, height) || radius / factor / 2 > kWidestRadius)
    return {};
  return Setup{width, height, width / factor, height / factor, radius / factor / 2, eps * kFullScale};
}

class ReducedPlane {
 public:
  bool create(const Setup& setup) {
    plane_ = {nullptr, setup.reducedWidth, setup.reducedHeight, setup.reducedWidth};
    memory_ = OwnedBuffer<uint8_t>(nullptr, int64_t{plane_.width} * plane_.height, kTag);
    plane_.data = memory_.get();
    return plane_.data != nullptr;
  }

  // Each sample lies between the four around its centre.
  bool reduce(const ConstPlane& source) {
    const OwnedBuffer<GuidedTap> columns(nullptr, plane_.width, kTag);
    if (!columns) return false;
    for (int x = 0; x < plane_.width; ++x) columns[x] = GuidedTap(x, source.width, plane_.width);
    for (int y = 0; y < plane_.height; ++y) {
      const GuidedTap down(y, source.height, plane_.height);
      const uint8_t *upper = source.row(down.first), *lower = source.row(down.second);
      uint8_t* out = plane_.row(y);
      for (int x = 0; x < plane_.width; ++x) {
        const auto across = [&](const uint8_t* row) {
          return Mixer::mix(row[columns[x].first], row[columns[x].second], Mixer::weight(columns[x].share));
        };
        out[x] = Mixer::mix(across(upper), across(lower), Mixer::weight(down.share));
      }
    }
    return true;
  }

  const Plane& plane() const { return plane_; }

 private:
  using Mixer = Mix<uint8_t>;

  OwnedBuffer<uint8_t> memory_;
  Plane plane_;
};

auto samples(const Plane& plane) {
  return [&plane](int row) { return [data = plane.row(row)](int x) { return uint32_t{data[x]}; }; };
}
auto products(const Plane& a, const Plane& b) {
  return [&a, &b](int row) {
    return [first = a.row(row), second = b.row(row)](int x) { return uint32_t{first[x]} * second[x]; };
  };
}

BoxSums<uint32_t> windowsOf(const Setup& setup) {
  return {nullptr, setup.reducedWidth, setup.reducedHeight, setup.radius, Border::kMirrored, kTag};
}

void applyRow(const int16_t* a, const int16_t* b, const uint8_t* guide, int width, const Precision& precision,
              uint8_t* out) {
  const int half = precision.half(precision.slopeBits), bits = precision.slopeBits;
  for (int x = 0; x < width; ++x) out[x] = saturateU8((a[x] * guide[x] + 256 * b[x] + half) >> bits);
}

// The plane guides itself, and its coefficients aren't averaged over the windows again.
int32_t filterBySelf(const ozkImage& input, const Plane& output, const Setup& setup) {
  const ConstPlane source = {input.ppu8Plane[0], setup.width, setup.height, input.pi32Pitch[0]};
  ReducedPlane reduced;
  if (!reduced.create(setup)) return cvResultOf(cvAllocationFailure());
  const auto reducedBy = [&](int ratio) {
    return setup.width == ratio * setup.reducedWidth && setup.height == ratio * setup.reducedHeight;
  };
  if (reducedBy(2) || reducedBy(4)) {
    if (!reduced.reduce(source)) return cvResultOf(cvAllocationFailure());
  } else {
    const VBLK from = {input.ppu8Plane[0], input.pi32Pitch[0], setup.width, setup.height};
    const VBLK to = {reduced.plane().data, setup.reducedWidth, setup.reducedWidth, setup.reducedHeight};
    const VImage fromImage = VBlk2Img(&from);
    VImage toImage = VBlk2Img(&to);
    if (const int32_t result = ozkResizeFix(&fromImage, &toImage, kFixBilinear); result != kCvOk) return result;
  }

  BoxSums<uint32_t> sums = windowsOf(setup), squares = windowsOf(setup);
  if (!sums || !squares) return cvResultOf(cvAllocationFailure());
  const float count = setup.count(), share = 1 / count, offsetShare = 1 / (256 * count);
  const float regular = count * setup.variance;
  const auto coefficients = [&](int y, const std::array<int16_t*, 2>& lines) {
    const uint32_t* sum = sums.at(y, samples(reduced.plane()));
    const uint32_t* square = squares.at(y, products(reduced.plane(), reduced.plane()));
    int16_t* __restrict a = lines[0], * __restrict b = lines[1];
    for (int x = 0; x < setup.reducedWidth; ++x) {
      const auto total = static_cast<float>(static_cast<int32_t>(sum[x]));
      const float variance =
          std::max(static_cast<float>(static_cast<int32_t>(square[x])) - total * share * total, 0.0f);
      const float slope = 2048 * variance / std::max(regular + variance, 1e-6f);
      a[x] = static_cast<int16_t>(static_cast<int32_t>(slope));
      b[x] = static_cast<int16_t>(static_cast<int32_t>((2048 - slope) * total * offsetShare));
    }
  };
  const auto apply = [&](int y, const std::array<int16_t*, 2>& lines) {
    applyRow(lines[0], lines[1], source.row(y), setup.width, kSkinGray, output.row(y));
  };
  return enlargeRows<int16_t, 2>(setup.reducedWidth, setup.reducedHeight, setup.width, setup.height, kTag, coefficients,
                                 apply)
             ? kCvOk
             : cvResultOf(cvAllocationFailure());
}

// A coefficient of each window, and its mean over the windows that cover a sample.
template <class T>
class CoefficientPlane {
 public:
  using Sum = std::conditional_t<std::is_floating_point_v<T>, double, int32_t>;

  explicit CoefficientPlane(const Setup& setup)
      : width_(setup.reducedWidth),
        count_(setup.count()),
        memory_(nullptr, int64_t{width_} * setup.reducedHeight, kTag),
        sums_(nullptr, width_, setup.reducedHeight, setup.radius, Border::kMirrored, kTag) {}
  explicit operator bool() const { return memory_ && sums_; }

  T* row(int y) const { return memory_.get() + int64_t{y} * width_; }

  void mean(int y, const Precision& precision, T* out) {
    const Sum* sum = sums_.at(y, [this](int r) { return [data = row(r)](int x) { return Sum{data[x]}; }; });
    if constexpr (std::is_floating_point_v<T>) {
      for (int x = 0; x < width_; ++x) out[x] = static_cast<T>(sum[x] / count_);
    } else {
      const int share = static_cast<int>(static_cast<float>(1 << precision.meanBits) / count_);
      const int half = precision.half(precision.meanBits), bits = precision.meanBits;
      for (int x = 0; x < width_; ++x) out[x] = saturate<int16_t>((sum[x] * share + half) >> bits);
    }
  }

 private:
  int width_;
  float count_;
  OwnedBuffer<T> memory_;
  BoxSums<Sum> sums_;
};

// Solves matrix * slopes = target for a symmetric matrix; zero where it has no single solution.
std::array<float, kColours> solve(const float (&m)[kColours][kColours], const float (&v)[kColours]) {
  const float c00 = m[1][1] * m[2][2] - m[1][2] * m[1][2], c01 = m[0][2] * m[1][2] - m[0][1] * m[2][2],
              c02 = m[0][1] * m[1][2] - m[0][2] * m[1][1], c11 = m[0][0] * m[2][2] - m[0][2] * m[0][2],
              c12 = m[0][1] * m[0][2] - m[0][0] * m[1][2], c22 = m[0][0] * m[1][1] - m[0][1] * m[0][1];
  const float determinant = m[0][0] * c00 + m[0][1] * c01 + m[0][2] * c02;
  if (!(determinant > 0)) return {};
  return {(c00 * v[0] + c01 * v[1] + c02 * v[2]) / determinant, (c01 * v[0] + c11 * v[1] + c12 * v[2]) / determinant,
          (c02 * v[0] + c12 * v[1] + c22 * v[2]) / determinant};
}

// Window statistics of a guide of several channels and of the input behind them.
template <int kChannels>
class Statistics {
 public:
  Statistics(const Setup& setup, const std::array<ReducedPlane, kChannels + 1>& planes)
      : setup_(setup), planes_(planes) {
    for (int i = 0; i < kSums; ++i) sums_[i].emplace(windowsOf(setup));
  }
  bool ready() const {
    return std::all_of(sums_.begin(), sums_.end(), [](const auto& sums) { return static_cast<bool>(*sums); });
  }

  // store(x, slopes, offset) takes each window of a row.
  template <class Store>
  void row(int y, Store&& store) {
    std::array<const uint32_t*, kSums> at;
    int next = 0;
    for (int i = 0; i <= kChannels; ++i, ++next) at[next] = sums_[next]->at(y, samples(planes_[i].plane()));
    for (int i = 0; i < kChannels; ++i)
      for (int j = i; j <= kChannels; ++j, ++next)
        at[next] = sums_[next]->at(y, products(planes_[i].plane(), planes_[j].plane()));

    const float count = setup_.count(), share = 1 / count, regular = count * setup_.variance;
    for (int x = 0; x < setup_.reducedWidth; ++x) {
      float sum[kChannels + 1], matrix[kChannels][kChannels], target[kChannels];
      for (int i = 0; i <= kChannels; ++i) sum[i] = static_cast<float>(at[i][x]);
      int pair = kChannels + 1;
      for (int i = 0; i < kChannels; ++i) {
        for (int j = i; j < kChannels; ++j)
          matrix[i][j] = matrix[j][i] = static_cast<float>(at[pair++][x]) - sum[i] * share * sum[j];
        matrix[i][i] += regular;
        target[i] = static_cast<float>(at[pair++][x]) - sum[i] * share * sum[kChannels];
      }
      std::array<float, kChannels> slopes = {};
      if constexpr (kChannels == kColours)
        slopes = solve(matrix, target);
      else if (matrix[0][0] > 0)
        slopes[0] = target[0] / matrix[0][0];
      float offset = sum[kChannels];
      for (int i = 0; i < kChannels; ++i) offset -= slopes[i] * sum[i];
      store(x, slopes, offset * share);
    }
  }

 private:
  static constexpr int kSums = kChannels + 1 + kChannels * (kChannels + 3) / 2;
  const Setup& setup_;
  const std::array<ReducedPlane, kChannels + 1>& planes_;
  std::array<std::optional<BoxSums<uint32_t>>, kSums> sums_;
};

// T is float, or int16_t for coefficients of the given precision.
template <class T, int kChannels>
int32_t filterByGuide(const std::array<ConstPlane, kChannels>& guide, const ConstPlane& input, const Plane& output,
                      const Setup& setup, const Precision& precision) {
  std::array<ReducedPlane, kChannels + 1> reduced;
  for (int i = 0; i <= kChannels; ++i)
    if (!reduced[i].create(setup) || !reduced[i].reduce(i < kChannels ? guide[i] : input))
      return cvResultOf(cvAllocationFailure());

  Statistics<kChannels> statistics(setup, reduced);
  std::array<std::optional<CoefficientPlane<T>>, kChannels + 1> coefficients;
  for (auto& plane : coefficients) plane.emplace(setup);
  if (!statistics.ready() ||
      !std::all_of(coefficients.begin(), coefficients.end(), [](const auto& p) { return bool(*p); }))
    return cvResultOf(cvAllocationFailure());

  const bool whole = std::is_integral_v<T>;
  const float slopeScale = whole ? static_cast<float>(1 << precision.slopeBits) : 1,
              offsetScale = whole ? slopeScale / 256 : 1;
  const auto store = [](float value) -> T {
    if constexpr (std::is_integral_v<T>)
      return saturate<T>(value);
    else
      return value;
  };
  for (int y = 0; y < setup.reducedHeight; ++y)
    statistics.row(y, [&](int x, const std::array<float, kChannels>& slopes, float offset) {
      for (int i = 0; i < kChannels; ++i) coefficients[i]->row(y)[x] = store(slopes[i] * slopeScale);
      coefficients[kChannels]->row(y)[x] = store(offset * offsetScale);
    });

  using Lines = std::array<T*, kChannels + 1>;
  const auto means = [&](int y, const Lines& lines) {
    for (int i = 0; i <= kChannels; ++i) coefficients[i]->mean(y, precision, lines[i]);
  };
  const auto apply = [&](int y, const Lines& lines) {
    uint8_t* out = output.row(y);
    for (int x = 0; x < setup.width; ++x) {
      if constexpr (std::is_integral_v<T>) {
        int sum = 256 * lines[kChannels][x] + precision.half(precision.slopeBits);
        for (int i = 0; i < kChannels; ++i) sum += lines[i][x] * guide[i].row(y)[x];
        out[x] = saturateU8(sum >> precision.slopeBits);
      } else {
        float sum = lines[kChannels][x];
        for (int i = 0; i < kChannels; ++i) sum += lines[i][x] * guide[i].row(y)[x];
        out[x] = saturate<uint8_t>(sum + 0.5f);
      }
    }
  };
  return enlargeRows<T, kChannels + 1>(setup.reducedWidth, setup.reducedHeight, setup.width, setup.height, kTag, means,
                                       apply)
             ? kCvOk
             : cvResultOf(cvAllocationFailure());
}

int32_t filterByColour(const ozkImage& guide, const ConstPlane& input, const Plane& output, const Setup& setup,
                       const Precision& precision) {
  const int pixelBytes = pixelFormat(guide.u32PixelArrayFormat).pixelBits / 8;
  const int first = guide.u32PixelArrayFormat == kPixelARGB ? 1 : 0;  // alpha doesn't guide
  const int64_t size = int64_t{setup.width} * setup.height;
  const OwnedBuffer<uint8_t> memory(nullptr, kColours * size, kTag);
  if (!memory) return cvResultOf(cvAllocationFailure());
  std::array<ConstPlane, kColours> channels;
  for (int i = 0; i < kColours; ++i) {
    const Plane channel = {memory.get() + i * size, setup.width, setup.height, setup.width};
    for (int y = 0; y < setup.height; ++y) {
      const uint8_t* pixels = guide.ppu8Plane[0] + int64_t{y} * guide.pi32Pitch[0] + first + i;
      for (int x = 0; x < setup.width; ++x) channel.row(y)[x] = pixels[int64_t{x} * pixelBytes];
    }
    channels[i] = channel;
  }
  return filterByGuide<int16_t, kColours>(channels, input, output, setup, precision);
}

bool hasLuma(const ozkImage& image) {
  const uint32_t format = image.u32PixelArrayFormat;
  return format == kPixelI420 || format == kPixelGray || format == kPixelNV12 || format == kPixelNV21;
}
// Some callers mark their gray planes as floats.
bool isGray(const ozkImage& image) { return hasLuma(image) || image.u32PixelArrayFormat == kPixelF32; }
bool isColour(const ozkImage& image) {
  const uint32_t format = image.u32PixelArrayFormat;
  return format == kPixelBGR || format == kPixelRGB || format == kPixelBGRA || format == kPixelRGBA ||
         format == kPixelARGB;
}

enum class Method { kSelf, kFloat, kFixed, kColour };

int32_t run(Method method, const ozkImage& guide, const ozkImage& input, ozkImage& output, int radius, int factor,
            float eps, const Precision& gray, const Precision& colour) {
  const std::optional<Setup> setup = setUp(guide, input, output, radius, factor, eps);
  if (!setup) return cvResultOf(cvFailure(Cause::kInvalid));
  const auto pixels = [&](const ozkImage& image) {
    return Plane{image.ppu8Plane[0], setup->width, setup->height, image.pi32Pitch[0]};
  };
  switch (method) {
    case Method::kSelf:
      return filterBySelf(input, pixels(output), *setup);
    case Method::kFloat:
      return filterByGuide<float, 1>({pixels(guide)}, pixels(input), pixels(output), *setup, gray);
    case Method::kFixed:
      return filterByGuide<int16_t, 1>({pixels(guide)}, pixels(input), pixels(output), *setup, gray);
    case Method::kColour:
      return filterByColour(guide, pixels(input), pixels(output), *setup, colour);
  }
  return kCvUnsupported;
}

}  // namespace

int32_t VGuidedfilter(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                      float eps) {
  return vozkGuidedfilter(guide, input, output, radius, factor, 2, eps);
}

int32_t vozkGuidedfilter(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                         int32_t mode, float eps) {
  if (!guide || !input || !output) return cvResultOf(cvFailure(Cause::kInvalid));
  Method method = mode == 2 ? Method::kSelf : mode == 1 ? Method::kFloat : Method::kFixed;
  if (!isGray(*guide) || !isGray(*input)) {
    if (!isColour(*guide) || !hasLuma(*input)) return kCvUnsupported;
    method = Method::kColour;
  }
  return run(method, *guide, *input, *output, radius, factor, eps, kSkinGray, kSkinColour);
}

int32_t guideFilter_neon(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                         int32_t mode, float eps) {
  if (!guide || !input || !output) return cvResultOf(cvFailure(Cause::kInvalid));
  Method method = mode == 0 ? Method::kFixed : Method::kFloat;
  if (!hasLuma(*guide) || !hasLuma(*input)) {
    if (!isColour(*guide) || !hasLuma(*input)) return kCvUnsupported;
    method = Method::kColour;
  }
  return run(method, *guide, *input, *output, radius, factor, eps, kMatteGray, kMatteColour);
}
