// Guided filters of 8-bit planes. In each window the output is a line through the guide's values, a * guide + b: steep
// where the guide varies, flat where it doesn't.
#include "imagelib/filters/guided_filter.h"

#include <array>
#include <optional>

#include "imagelib/base/cv_log.h"
#include "imagelib/base/saturate.h"
#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/enlarged_rows.h"
#include "imagelib/resize/resize.h"
#include "kelo/filters.h"

namespace kelo {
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
  EnlargedSize size() const { return {reducedWidth, reducedHeight, width, height}; }
};

std::optional<Setup> setUp(int width, int height, const GuidedFilter& filter) {
  const auto [radius, factor, eps] = filter;
  if (factor < 1 || radius < 0 || width < factor || height < factor || radius / factor / 2 > kWidestRadius) return {};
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
  bool reduce(Threads threads, const ConstPlane& source) {
    const OwnedBuffer<GuidedTap> columns(nullptr, plane_.width, kTag);
    if (!columns) return false;
    for (int x = 0; x < plane_.width; ++x) columns[x] = GuidedTap(x, source.width, plane_.width);
    parallelRows(threads, plane_.height, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) {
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
    });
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

VImage grayImage(const ConstPlane& plane) {
  return {kPixelGray,
          plane.width,
          plane.height,
          0,
          {const_cast<uint8_t*>(plane.data)},
          {static_cast<int32_t>(plane.pitch)}};
}

void applyRow(const int16_t* a, const int16_t* b, const uint8_t* guide, int width, const Precision& precision,
              uint8_t* out) {
  const int half = precision.half(precision.slopeBits), bits = precision.slopeBits;
  for (int x = 0; x < width; ++x) out[x] = saturateU8((a[x] * guide[x] + 256 * b[x] + half) >> bits);
}

// A plane's own coefficients aren't averaged over the windows again.
Status filterBySelf(Threads threads, const ConstPlane& source, const Plane& output, const Setup& setup) {
  ReducedPlane reduced;
  if (!reduced.create(setup)) return cvAllocationFailure();
  const auto reducedBy = [&](int ratio) {
    return setup.width == ratio * setup.reducedWidth && setup.height == ratio * setup.reducedHeight;
  };
  if (reducedBy(2) || reducedBy(4)) {
    if (!reduced.reduce(threads, source)) return cvAllocationFailure();
  } else {
    const VImage from = grayImage(source);
    VImage to = grayImage(reduced.plane());
    KELO_RETURN_IF_ERROR(resizeFixed(from, to, kFixBilinear));
  }

  const float count = setup.count(), share = 1 / count, offsetShare = 1 / (256 * count);
  const float regular = count * setup.variance;
  return parallelRows(threads, setup.height, 1, [&](int first, int end) -> Status {
    BoxSums<uint32_t> sums = windowsOf(setup), squares = windowsOf(setup);
    if (!sums || !squares) return cvAllocationFailure();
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
    const bool done = enlargeRows<int16_t, 2>(setup.size(), first, end, kTag, coefficients, apply);
    return done ? Status() : cvAllocationFailure();
  });
}

// The means of one coefficient over the windows that cover a sample.
template <class T>
class CoefficientMeans {
 public:
  using Sum = std::conditional_t<std::is_floating_point_v<T>, double, int32_t>;

  CoefficientMeans(const Setup& setup, const T* coefficients)
      : width_(setup.reducedWidth),
        count_(setup.count()),
        coefficients_(coefficients),
        sums_(nullptr, width_, setup.reducedHeight, setup.radius, Border::kMirrored, kTag) {}
  explicit operator bool() const { return static_cast<bool>(sums_); }

  void row(int y, const Precision& precision, T* out) {
    const Sum* sum = sums_.at(
        y, [this](int r) { return [data = coefficients_ + int64_t{r} * width_](int x) { return Sum{data[x]}; }; });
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
  const T* coefficients_;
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
Status filterByGuide(Threads threads, const std::array<ConstPlane, kChannels>& guide, const ConstPlane& input,
                     const Plane& output, const Setup& setup, const Precision& precision) {
  std::array<ReducedPlane, kChannels + 1> reduced;
  for (int i = 0; i <= kChannels; ++i)
    if (!reduced[i].create(setup) || !reduced[i].reduce(threads, i < kChannels ? guide[i] : input))
      return cvAllocationFailure();
  const int64_t size = int64_t{setup.reducedWidth} * setup.reducedHeight;
  const OwnedBuffer<T> coefficients(nullptr, (kChannels + 1) * size, kTag);
  if (!coefficients) return cvAllocationFailure();

  constexpr bool kWhole = std::is_integral_v<T>;
  const float slopeScale = kWhole ? static_cast<float>(1 << precision.slopeBits) : 1,
              offsetScale = kWhole ? slopeScale / 256 : 1;
  const auto store = [&](int plane, int x, int y, float value) {
    T& coefficient = coefficients[plane * size + int64_t{y} * setup.reducedWidth + x];
    if constexpr (kWhole)
      coefficient = saturate<T>(value);
    else
      coefficient = value;
  };
  const Status status = parallelRows(threads, setup.reducedHeight, 1, [&](int first, int end) -> Status {
    Statistics<kChannels> statistics(setup, reduced);
    if (!statistics.ready()) return cvAllocationFailure();
    for (int y = first; y < end; ++y)
      statistics.row(y, [&](int x, const std::array<float, kChannels>& slopes, float offset) {
        for (int i = 0; i < kChannels; ++i) store(i, x, y, slopes[i] * slopeScale);
        store(kChannels, x, y, offset * offsetScale);
      });
    return {};
  });
  KELO_RETURN_IF_ERROR(status);

  using Lines = std::array<T*, kChannels + 1>;
  const auto apply = [&](int y, const Lines& lines) {
    uint8_t* out = output.row(y);
    for (int x = 0; x < setup.width; ++x) {
      if constexpr (kWhole) {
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
  // Running sums of floats depend on where they begin: one thread makes them all.
  return parallelRows(kWhole ? threads : Threads(), setup.height, 1, [&](int first, int end) -> Status {
    std::array<std::optional<CoefficientMeans<T>>, kChannels + 1> means;
    for (int i = 0; i <= kChannels; ++i)
      if (!means[i].emplace(setup, coefficients.get() + i * size)) return cvAllocationFailure();
    const auto meanRows = [&](int y, const Lines& lines) {
      for (int i = 0; i <= kChannels; ++i) means[i]->row(y, precision, lines[i]);
    };
    const bool done = enlargeRows<T, kChannels + 1>(setup.size(), first, end, kTag, meanRows, apply);
    return done ? Status() : cvAllocationFailure();
  });
}

Status filterByColour(Threads threads, const ozkImage& guide, const ConstPlane& input, const Plane& output,
                      const Setup& setup, const Precision& precision) {
  const int pixelBytes = pixelFormat(guide.u32PixelArrayFormat).pixelBits / 8;
  const int skipped = guide.u32PixelArrayFormat == kPixelARGB ? 1 : 0;  // alpha doesn't guide
  const int64_t size = int64_t{setup.width} * setup.height;
  const OwnedBuffer<uint8_t> memory(nullptr, kColours * size, kTag);
  if (!memory) return cvAllocationFailure();
  std::array<ConstPlane, kColours> channels;
  for (int i = 0; i < kColours; ++i) {
    const Plane channel = {memory.get() + i * size, setup.width, setup.height, setup.width};
    parallelRows(threads, setup.height, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) {
        const uint8_t* pixels = plane(guide).row(y) + skipped + i;
        for (int x = 0; x < setup.width; ++x) channel.row(y)[x] = pixels[int64_t{x} * pixelBytes];
      }
    });
    channels[i] = channel;
  }
  return filterByGuide<int16_t, kColours>(threads, channels, input, output, setup, precision);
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

struct Precisions {
  Precision gray, colour;
};
constexpr Precisions kSkin = {kSkinGray, kSkinColour}, kMatte = {kMatteGray, kMatteColour};

Status run(Threads threads, Method method, const VImage& guide, const ConstPlane& input, const Plane& output,
           const GuidedFilter& filter, const Precisions& precisions) {
  const std::optional<Setup> setup = setUp(guide.i32Width, guide.i32Height, filter);
  if (!setup) return cvFailure(Cause::kInvalid);
  const ConstPlane luma = {guide.ppu8Plane[0], setup->width, setup->height, guide.pi32Pitch[0]};
  switch (method) {
    case Method::kSelf:
      return filterBySelf(threads, input, output, *setup);
    case Method::kFloat:
      return filterByGuide<float, 1>(threads, {luma}, input, output, *setup, precisions.gray);
    case Method::kFixed:
      return filterByGuide<int16_t, 1>(threads, {luma}, input, output, *setup, precisions.gray);
    default:
      return filterByColour(threads, guide, input, output, *setup, precisions.colour);
  }
}

}  // namespace

Status filterGuided(Threads threads, const ConstPlane& source, const Plane& output, const GuidedFilter& filter) {
  return run(threads, Method::kSelf, grayImage(source), source, output, filter, kSkin);
}

Status fitMatte(Threads threads, const VImage& picture, const ConstPlane& matte, const Plane& output,
                const GuidedFilter& filter) {
  if (!hasLuma(picture) && !isColour(picture)) return Cause::kUnsupported;
  return run(threads, hasLuma(picture) ? Method::kFixed : Method::kColour, picture, matte, output, filter, kMatte);
}

}  // namespace kelo

using namespace kelo;

namespace {

// The input and the output may be larger than the guide.
int32_t runOnImages(Method method, const ozkImage& guide, const ozkImage& input, const ozkImage& output,
                    const GuidedFilter& filter, const Precisions& precisions) {
  const int width = guide.i32Width, height = guide.i32Height;
  for (const ozkImage* image : {&guide, &input, &output})
    if (!image->ppu8Plane[0] || image->i32Width < width || image->i32Height < height)
      return cvResultOf(cvFailure(Cause::kInvalid));
  return cvResultOf(run({}, method, guide, {input.ppu8Plane[0], width, height, input.pi32Pitch[0]},
                        {output.ppu8Plane[0], width, height, output.pi32Pitch[0]}, filter, precisions));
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
  return runOnImages(method, *guide, *input, *output, {radius, factor, eps}, kSkin);
}

int32_t guideFilter_neon(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                         int32_t mode, float eps) {
  if (!guide || !input || !output) return cvResultOf(cvFailure(Cause::kInvalid));
  Method method = mode == 0 ? Method::kFixed : Method::kFloat;
  if (!hasLuma(*guide) || !hasLuma(*input)) {
    if (!isColour(*guide) || !hasLuma(*input)) return kCvUnsupported;
    method = Method::kColour;
  }
  return runOnImages(method, *guide, *input, *output, {radius, factor, eps}, kMatte);
}
