/*
 * Turns a triangle into spans of columns and has warpSpans fill them, up to 64 rows at a time.
 * prepare pairs each source plane with its destination plane as a layer and must succeed before
 * fill runs. fill derives one affine map from the corners, finds the spans of a batch of rows, and
 * hands them to each layer in turn; halved chroma gets spans merged from pairs of luma rows. It
 * changes no member, only destination pixels.
 */
#include "imagelib/warp/triangle_warper.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "imagelib/threads/parallel_copy.h"

namespace kelo {
namespace {

constexpr int kRowsAtOnce = 64;  // even: two rows of luma share their chroma

// What the rows of a triangle cover of the chroma rows below them. In a flat triangle, two rows of luma may leave a gap
// between their chroma.
class ChromaSpans {
 public:
  ChromaSpans() {
    spans_.fill(kEmpty);
    beyondGaps_.fill(kEmpty);
  }

  void add(int row, const Span& span) {
    // Happens at an odd width: in an image 11 wide, luma column 10 gives chroma columns 5 to 4.
    if (span.first > span.last) return;
    Span& known = spans_[row];
    if (known.first <= known.last && (span.first > known.last + 1 || span.last < known.first - 1)) {
      // One spare span per row is enough, as only two luma rows share a chroma row. Spans 0 to 0
      // and 5 to 5 stay apart, while 0 to 0 and 1 to 3 touch and become 0 to 3.
      beyondGaps_[row] = span;
      hasGaps_ = true;
    } else {
      known = {std::min(known.first, span.first), std::max(known.last, span.last)};
    }
  }

  // use(spans) takes one span for each of the first `count` rows.
  template <class Use>
  void forEachPart(int count, Use&& use) const {
    use(std::span(spans_).first(count));
    if (hasGaps_) use(std::span(beyondGaps_).first(count));
  }

 private:
  // Joined with any span by min and max, this gives that span; left as it is, it fills nothing.
  static constexpr Span kEmpty = {INT_MAX, INT_MIN};

  std::array<Span, kRowsAtOnce / 2> spans_, beyondGaps_;
  bool hasGaps_ = false;
};

// Each weight is linear in x and y, 1 at its own vertex and 0 along the opposite edge. For (0, 0),
// (10, 0), (0, 10) the area passed in is -100, and the first weight is -10x / -100 = 0.1x. The
// signs cancel, so either direction of the corners works.
TriangleWeights weightsOf(const PixelTriangle& v, double area) {
  const auto share = [area](int64_t value) { return static_cast<double>(value) / area; };
  const auto cross = [](const Pixel& a, const Pixel& b) { return int64_t{a.x} * b.y - int64_t{a.y} * b.x; };
  return {{share(v[0].y - v[2].y), share(v[2].x - v[0].x), share(cross(v[0], v[2]))},
          {share(v[1].y - v[0].y), share(v[0].x - v[1].x), share(cross(v[1], v[0]))}};
}

// The edge mustn't be horizontal, or this divides by zero. spanAt keeps to that because fill skips
// flat triangles and leaves out the row of a flat bottom edge.
double edgeAt(const Pixel& a, const Pixel& b, int y) {
  return a.x + static_cast<double>(int64_t{b.x - a.x} * (y - a.y)) / (b.y - a.y);
}

// The vertices are sorted from top to bottom.
Span spanAt(const PixelTriangle& v, int y) {
  const double longEdge = edgeAt(v[0], v[2], y);
  const double shortEdge = y < v[1].y ? edgeAt(v[0], v[1], y) : edgeAt(v[1], v[2], y);
  return {static_cast<int>(std::min(longEdge, shortEdge)), static_cast<int>(std::max(longEdge, shortEdge) + 0.5)};
}

}  // namespace

bool isWarped(uint32_t format) {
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

AffineMap TriangleWeights::mapTo(const float* s) const {
  const double x1 = s[2] - s[0], y1 = s[3] - s[1], x2 = s[4] - s[0], y2 = s[5] - s[1];
  return {first[0] * x1 + second[0] * x2, first[1] * x1 + second[1] * x2, first[2] * x1 + second[2] * x2 + s[0],
          first[0] * y1 + second[0] * y2, first[1] * y1 + second[1] * y2, first[2] * y1 + second[2] * y2 + s[1]};
}

Status TriangleWarper::prepare(void* pool, Threads threads, const VImage& source, const VImage& destination) {
  if (source.u32PixelArrayFormat != destination.u32PixelArrayFormat || !isWarped(source.u32PixelArrayFormat))
    return Cause::kInvalid;
  if (!hasPixels(source) || !hasPixels(destination)) return Cause::kMissing;
  const VImage* original = &source;
  // Without a copy, later pixels would be sampled from ones already warped. Only the samples come
  // from the copy; the layers still write to the destination.
  if (source.ppu8Plane[0] == destination.ppu8Plane[0]) {
    const Status status = copy_.create(pool, source.i32Width, source.i32Height, source.u32PixelArrayFormat);
    KELO_RETURN_IF_ERROR(status);
    copyPlanes(threads, source, *copy_);
    original = copy_.get();
  }

  const PixelFormat& format = pixelFormat(source.u32PixelArrayFormat);
  // Lets a warper be prepared again.
  layerCount_ = 0;
  for (int i = 0; i < format.planes; ++i) {
    const ConstPlane samples = plane(*original, i);
    if (samples.width == 0 || samples.height == 0) break;  // a single row or column has no chroma
    const bool halved = i > 0 && format.needsEvenSize();
    // Chroma rows as wide as those of luma hold pairs.
    const int channels = i == 0 ? format.pixelBits / 8 : halved && format.chromaWidthShift == 0 ? 2 : 1;
    layers_[layerCount_++] = {samples, plane(destination, i), channels, halved};
  }
  width_ = destination.i32Width;
  height_ = destination.i32Height;
  return {};
}

void TriangleWarper::fill(const float* sourceTriangle, const PixelTriangle& triangle, RowRange rows) const {
  PixelTriangle v = triangle;
  const double area = -doubleArea(v);
  // The area is a divisor below, so zero has to leave here.
  if (area == 0 || std::max({v[0].y, v[1].y, v[2].y}) < rows.first) return;
  const AffineMap map = weightsOf(v, area).mapTo(sourceTriangle);

  // Only after the map is made: its weights pair each corner with the source corner of the same
  // index, and sorting breaks that order.
  std::ranges::sort(v, {}, [](const Pixel& point) { return std::pair(point.y, point.x); });
  const int end = std::min(v[2].y + (v[1].y < v[2].y ? 1 : 0), rows.end);
  for (int y = std::max(v[0].y, rows.first); y < end;) {
    std::array<Span, kRowsAtOnce> spans;
    ChromaSpans chromaSpans;
    const int first = y, firstChroma = first / 2;
    // Each batch ends at an even row or at the last one, so no chroma row is split between two. A
    // triangle from row 5 first takes rows 5 to 67, then goes on from 68.
    const int stop = std::min(end, firstChroma * 2 + kRowsAtOnce);
    for (; y < stop; ++y) {
      const Span span = spans[y - first] = spanAt(v, y);
      chromaSpans.add(y / 2 - firstChroma, {span.first / 2, std::min(span.last / 2, width_ / 2 - 1)});
    }
    // The last luma row of an odd height has no chroma: 7 rows give 3 chroma rows, not 4.
    const int chromaRows = std::min((stop + 1) / 2, height_ / 2) - firstChroma;
    for (int i = 0; i < layerCount_; ++i) {
      const Layer& layer = layers_[i];
      if (layer.halved)
        chromaSpans.forEachPart(chromaRows, [&](std::span<const Span> part) {
          warpSpans(layer.source, layer.channels, map.halved(), layer.target, firstChroma, part);
        });
      else
        warpSpans(layer.source, layer.channels, map, layer.target, first, std::span(spans).first(y - first));
    }
  }
}

}  // namespace kelo
