#include "imagelib/warp/triangle_warper.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace kelo {
namespace {

constexpr int kRowsAtOnce = 64;  // even: two rows of luma share their chroma
constexpr Span kEmpty = {INT_MAX, INT_MIN};

Span united(const Span& a, const Span& b) { return {std::min(a.first, b.first), std::max(a.last, b.last)}; }

bool isServed(uint32_t format) {
  switch (format) {
    case kPixelBGR:
    case kPixelRGB:
    case kPixelBGRA:
    case kPixelGray:
    case kPixelNV12:
    case kPixelNV21:
    case kPixelYUV444:
    case kPixelYV12:
      return true;
    default:
      return false;
  }
}

TriangleWeights weightsOf(const PixelTriangle& v, double area) {
  const auto share = [area](int64_t value) { return static_cast<double>(value) / area; };
  const auto cross = [](const OutlinePoint& a, const OutlinePoint& b) {
    return int64_t{a.x} * b.y - int64_t{a.y} * b.x;
  };
  return {{share(v[0].y - v[2].y), share(v[2].x - v[0].x), share(cross(v[0], v[2]))},
          {share(v[1].y - v[0].y), share(v[0].x - v[1].x), share(cross(v[1], v[0]))}};
}

double edgeAt(const OutlinePoint& a, const OutlinePoint& b, int y) {
  return a.x + static_cast<double>(int64_t{b.x - a.x} * (y - a.y)) / (b.y - a.y);
}

// The vertices are sorted from top to bottom.
Span spanAt(const PixelTriangle& v, int y) {
  const double longEdge = edgeAt(v[0], v[2], y);
  const double shortEdge = y < v[1].y ? edgeAt(v[0], v[1], y) : edgeAt(v[1], v[2], y);
  return {static_cast<int>(std::min(longEdge, shortEdge)), static_cast<int>(std::max(longEdge, shortEdge) + 0.5)};
}

}  // namespace

bool TriangleWeights::contains(int x, int y) const {
  constexpr double kTolerance = 0.0001;
  const auto isShare = [&](const std::array<double, 3>& weight) {
    const double value = weight[0] * x + weight[1] * y + weight[2];
    return value >= -kTolerance && value <= 1 + kTolerance;
  };
  return isShare(first) && isShare(second);
}

Span TriangleWeights::trimmed(Span span, int y) const {
  if (span.last - span.first < 2) return span;
  return {span.first + !contains(span.first, y), span.last - !contains(span.last, y)};
}

AffineMap TriangleWeights::mapTo(const float* s) const {
  const double x1 = s[2] - s[0], y1 = s[3] - s[1], x2 = s[4] - s[0], y2 = s[5] - s[1];
  return {first[0] * x1 + second[0] * x2, first[1] * x1 + second[1] * x2, first[2] * x1 + second[2] * x2 + s[0],
          first[0] * y1 + second[0] * y2, first[1] * y1 + second[1] * y2, first[2] * y1 + second[2] * y2 + s[1]};
}

Status TriangleWarper::prepare(void* pool, const VImage& source, const VImage& destination) {
  if (source.u32PixelArrayFormat != destination.u32PixelArrayFormat || !isServed(source.u32PixelArrayFormat))
    return Cause::kInvalid;
  if (!hasPixels(source) || !hasPixels(destination)) return Cause::kMissing;
  const VImage* original = &source;
  if (source.ppu8Plane[0] == destination.ppu8Plane[0]) {
    const Status status = copy_.create(pool, source.i32Width, source.i32Height, source.u32PixelArrayFormat);
    if (!status.ok()) return status;
    copyPlanes(source, *copy_);
    original = copy_.get();
  }

  const PixelFormat& format = pixelFormat(source.u32PixelArrayFormat);
  layerCount_ = format.planes;
  for (int i = 0; i < layerCount_; ++i) {
    const bool halved = i > 0 && format.needsEvenSize();
    // Chroma rows as wide as those of luma hold pairs.
    const int channels = i == 0 ? format.pixelBits / 8 : halved && format.chromaWidthShift == 0 ? 2 : 1;
    layers_[i] = {plane(*original, i), plane(destination, i), channels, halved};
  }
  width_ = destination.i32Width;
  height_ = destination.i32Height;
  return {};
}

void TriangleWarper::fill(const float* sourceTriangle, const PixelTriangle& triangle, RowRange rows) const {
  PixelTriangle v = triangle;
  const double area = -doubleArea(v);
  if (area == 0 || std::max({v[0].y, v[1].y, v[2].y}) < rows.first) return;
  const TriangleWeights weights = weightsOf(v, area);
  const AffineMap map = weights.mapTo(sourceTriangle);

  std::ranges::sort(v, {}, [](const OutlinePoint& point) { return std::pair(point.y, point.x); });
  const int end = std::min(v[2].y + (v[1].y < v[2].y ? 1 : 0), rows.end);
  for (int y = std::max(v[0].y, rows.first); y < end;) {
    std::array<Span, kRowsAtOnce> spans;
    std::array<Span, kRowsAtOnce / 2> chromaSpans;
    chromaSpans.fill(kEmpty);
    const int first = y, firstChroma = first / 2;
    const int stop = std::min(end, firstChroma * 2 + kRowsAtOnce);
    for (; y < stop; ++y) {
      const Span span = spanAt(v, y);
      spans[y - first] = weights.trimmed(span, y);
      Span& chroma = chromaSpans[y / 2 - firstChroma];
      chroma = united(chroma, {span.first / 2, std::min(span.last / 2, width_ / 2 - 1)});
    }
    const int chromaRows = std::min((stop + 1) / 2, height_ / 2) - firstChroma;
    for (int i = 0; i < layerCount_; ++i) {
      const Layer& layer = layers_[i];
      if (layer.halved)
        warpSpans(layer.source, layer.channels, map.halved(), layer.target, firstChroma,
                  std::span(chromaSpans).first(chromaRows));
      else
        warpSpans(layer.source, layer.channels, map, layer.target, first, std::span(spans).first(y - first));
    }
  }
}

}  // namespace kelo
