// The single rows of a triangle warp, for clients that walk triangles themselves.
#include <array>

#include "imagelib/base/log.h"
#include "imagelib/warp/triangle_warper.h"
#include "kelo/warp.h"

using namespace kelo;

namespace {

using RowFunction = decltype(_WarpSect_line);

// Up to this width (last column minus first) a row brings its chroma along, whichever row it is.
constexpr int64_t kShortRow = 10;

// Two linear forms of the position, three numbers each: two slopes and then the constant.
TriangleWeights weightsOf(const float* c) { return {{c[0], c[1], c[2]}, {c[3], c[4], c[5]}}; }

// Warps one row as a list with a single span. x1 belongs to the row.
void warpPackedRow(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* triangle,
                   const uint8_t* source, int64_t sourcePitch, uint8_t* destination, int64_t destinationPitch,
                   int64_t width, int64_t height, int channels) {
  const Span span = {static_cast<int>(x0), static_cast<int>(x1)};
  // The plane ends with the last pixel of this row, as the full size of the destination isn't
  // known here. For y = 4, a last column of 30 and 4 channels it has 124 bytes and 5 rows.
  const Plane target = {destination, (span.last + 1) * channels, static_cast<int>(y) + 1, destinationPitch};
  warpSpans({source, static_cast<int>(width) * channels, static_cast<int>(height), sourcePitch}, channels,
            weightsOf(coefficients).mapTo(triangle), target, static_cast<int>(y), {&span, 1});
}

// Warps one luma row with the given function and, on request, the row of chroma pairs below it.
// Chroma goes through the plain _WarpSect_line() for both callers.
void warpNvRow(RowFunction* lumaRow, int64_t y, int64_t x0, int64_t x1, const float* c, const float* triangle,
               const VImage& source, VImage& destination, int64_t pairBytes, bool withChroma) {
  // A row that sticks out is logged and dropped whole, not cut to size. x1 is the last column
  // itself, so it may not equal the width.
  if (y < 0 || x0 < 0 || y >= destination.i32Height || x1 >= destination.i32Width) {
    imageLog.error("y=%d, pimgRlt->i32Height=%d, l=%d, r=%d, pimgRlt->i32Width=%d", static_cast<int>(y),
                   destination.i32Height, static_cast<int>(x0), static_cast<int>(x1), destination.i32Width);
    return;
  }
  lumaRow(y, x0, x1, c, triangle, source.ppu8Plane[0], source.pi32Pitch[0], destination.ppu8Plane[0],
          destination.pi32Pitch[0], source.i32Width, source.i32Height, 1);
  // With an odd height the last luma row has no chroma row here: at height 5, row 4 would need
  // chroma row 2, but the count is 2.
  if (!withChroma || y / 2 >= destination.i32Height / 2) return;

  // A chroma position stands for twice the luma position, so the slopes double and the constants
  // stay. A slope of 1/40 at column 30 gives 0.75, and so does 1/20 at column 15.
  const float chromaCoefficients[] = {2 * c[0], 2 * c[1], c[2], 2 * c[3], 2 * c[4], c[5]};
  std::array<float, 6> chromaTriangle;
  // The source points are halved as well, since the map has to lead into the source's chroma
  // plane.
  for (int i = 0; i < 6; ++i) chromaTriangle[i] = triangle[i] / 2;
  // The last column is limited to the last whole pair: in a picture 5 wide, x1 = 4 would give pair
  // 2, but the last one is 1.
  _WarpSect_line(y / 2, x0 / 2, std::min<int64_t>(x1 / 2, destination.i32Width / 2 - 1), chromaCoefficients,
                 chromaTriangle.data(), source.ppu8Plane[1], source.pi32Pitch[1], destination.ppu8Plane[1],
                 destination.pi32Pitch[1], source.i32Width / 2, source.i32Height / 2, pairBytes);
}

}  // namespace

// Walks the row pixel by pixel, maps each back to the source and mixes the four pixels around that
// place. x1 is included. Pixels whose place lies outside the source keep what the destination
// held.
void _WarpSect_line(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* sourceTriangle,
                    const uint8_t* source, int64_t sourcePitch, uint8_t* destination, int64_t destinationPitch,
                    int64_t sourceWidth, int64_t sourceHeight, int64_t channels) {
  const AffineMap map = weightsOf(coefficients).mapTo(sourceTriangle);
  for (int64_t x = x0; x <= x1; ++x) {
    const auto sourceX = static_cast<float>(map.sourceX(x, y)), sourceY = static_cast<float>(map.sourceY(x, y));
    // Written as a negated condition so that a NaN is skipped too, before it is cast to an
    // integer. Places up to one pixel left of or above the source still count.
    if (!(sourceX > -1 && sourceY > -1 && sourceX < sourceWidth && sourceY < sourceHeight)) continue;
    // The cast cuts towards zero, so -0.5 belongs to column 0 and not to -1.
    const auto column = static_cast<int64_t>(sourceX), row = static_cast<int64_t>(sourceY);
    const uint8_t* top = source + row * sourcePitch + column * channels;
    const uint8_t* bottom = top + sourcePitch;
    uint8_t* out = destination + y * destinationPitch + x * channels;
    // In the last column or row there is no neighbour to the right or below, and mixing would read
    // past the source. At width 10 a place of 9.7 takes column 9 as it is.
    if (column == sourceWidth - 1 || row == sourceHeight - 1) {
      std::copy_n(top, std::max<int64_t>(channels, 0), out);
      continue;
    }
    // For places just before the source the fraction would be negative: -0.5 in column 0 becomes
    // 0, which repeats the edge pixel.
    const float fx = std::max(sourceX - column, 0.0f), fy = std::max(sourceY - row, 0.0f);
    for (int64_t i = 0; i < channels; ++i)
      out[i] = saturate<uint8_t>((1 - fy) * ((1 - fx) * top[i] + fx * top[i + channels]) +
                                 fy * ((1 - fx) * bottom[i] + fx * bottom[i + channels]));
  }
}

// The last argument is there to match the signature of _WarpSect_line(). It is ignored, as the row
// has one channel in any case.
void WarpSect_line_Gray_opt(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* sourceTriangle,
                            const uint8_t* source, int64_t sourcePitch, uint8_t* destination, int64_t destinationPitch,
                            int64_t sourceWidth, int64_t sourceHeight, int64_t) {
  warpPackedRow(y, x0, x1, coefficients, sourceTriangle, source, sourcePitch, destination, destinationPitch,
                sourceWidth, sourceHeight, 1);
}

// The count of channels passed in is ignored here too: a pixel has 4.
void WarpSect_line_bgra_opt(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* sourceTriangle,
                            const uint8_t* source, int64_t sourcePitch, uint8_t* destination, int64_t destinationPitch,
                            int64_t sourceWidth, int64_t sourceHeight, int64_t) {
  warpPackedRow(y, x0, x1, coefficients, sourceTriangle, source, sourcePitch, destination, destinationPitch,
                sourceWidth, sourceHeight, 4);
}

// Brings chroma with both luma rows of a pair, so rows 4 and 5 each write chroma row 2.
void _WarpSect_line_nv21(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* sourceTriangle,
                         const VImage* source, VImage* destination, int64_t pairBytes) {
  warpNvRow(_WarpSect_line, y, x0, x1, coefficients, sourceTriangle, *source, *destination, pairBytes, true);
}

// Rows 2 * k and 2 * k + 1 share chroma row k, so a long even row leaves it to the odd one. A
// caller that walks only even rows gets chroma just for the short ones.
void WarpSect_line_nv21_opt(int64_t y, int64_t x0, int64_t x1, const float* coefficients, const float* sourceTriangle,
                            const VImage* source, VImage* destination, int64_t pairBytes) {
  warpNvRow(WarpSect_line_Gray_opt, y, x0, x1, coefficients, sourceTriangle, *source, *destination, pairBytes,
            y % 2 == 1 || x1 - x0 <= kShortRow);
}
