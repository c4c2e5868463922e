// An affine map of a whole 4000 x 3000 frame, one thread, beside OpenCV: ours runs through a mesh of triangles.
#include <benchmark/benchmark.h>

#include <cmath>
#include <opencv2/imgproc.hpp>
#include <vector>

#include "imagelib/base/owned.h"
#include "kelo/warp.h"
#include "testing/new_image.h"

namespace kelo {
namespace {

constexpr int kWidth = 4000, kHeight = 3000;
constexpr double kMap[] = {0.97, 0.05, 30, -0.04, 0.98, 170};  // from a destination pixel to its source

struct Frames {
  OwnedImage source, target;

  explicit Frames(uint32_t format)
      : source(testing::newImage(kWidth, kHeight, format)), target(testing::newImage(kWidth, kHeight, format)) {
    // Keeps OpenCV to one thread, for a fair comparison.
    cv::setNumThreads(1);
    for (int i = 0; i < pixelFormat(format).planes; ++i) {
      const Plane pixels = plane(*source, i);
      for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = static_cast<uint8_t>(x * 7 + y * 13);
    }
  }
};

// The second argument is the side of a mesh's cell in pixels.
void ours(benchmark::State& state) {
  const Frames frames(static_cast<uint32_t>(state.range(0)));
  const int cell = static_cast<int>(state.range(1));
  std::vector<int32_t> from, to;
  std::vector<uint32_t> triangles;
  // One more vertex than cells each way. The cell must divide both sides, or the mesh stops short
  // of the right or bottom edge.
  const int columns = kWidth / cell + 1, rows = kHeight / cell + 1;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) {
      // The last vertices move from 4000 and 3000 to the last pixels, 3999 and 2999, to stay
      // inside the image.
      const int x = std::min(column * cell, kWidth - 1), y = std::min(row * cell, kHeight - 1);
      to.insert(to.end(), {x, y});
      // The first three numbers give the source x, the other three its y: vertex (500, 0) comes
      // from (515, 150). Rounding to whole pixels makes the mesh follow the map only closely.
      for (const double* map : {kMap, kMap + 3})
        from.push_back(static_cast<int32_t>(std::lround(map[0] * x + map[1] * y + map[2])));
      // These vertices close the cells before them and start none.
      if (column == columns - 1 || row == rows - 1) continue;
      // Vertices are numbered row by row. With cells of 500 there are 9 in a row, so the first
      // cell gives triangles 0, 1, 9 and 1, 10, 9.
      const uint32_t corner = row * columns + column, below = corner + columns;
      triangles.insert(triangles.end(), {corner, corner + 1, below, corner + 1, below + 1, below});
    }
  // The mesh is built before the loop, so only the warp is timed.
  for (auto _ : state)
    benchmark::DoNotOptimize(WarpInTriSeries(nullptr, nullptr, from.data(), to.data(),
                                             static_cast<int64_t>(from.size() / 2), triangles.data(),
                                             static_cast<int64_t>(triangles.size() / 3), frames.source.get(),
                                             const_cast<VImage*>(frames.target.get()), 0, 0));
}

cv::Mat mat(const VImage& image, int index) {
  const PixelFormat& format = pixelFormat(image.u32PixelArrayFormat);
  // Takes any further plane for interleaved pairs at half size, which holds for NV21, the one
  // format in kFormats with chroma.
  const int shift = index ? 1 : 0, channels = index ? 2 : format.pixelBits / 8;
  return {image.i32Height >> shift, image.i32Width >> shift, CV_8UC(channels), image.ppu8Plane[index],
          static_cast<size_t>(image.pi32Pitch[index])};
}

void openCv(benchmark::State& state) {
  const Frames frames(static_cast<uint32_t>(state.range(0)));
  for (auto _ : state)
    for (int i = 0; i < pixelFormat(frames.source->u32PixelArrayFormat).planes; ++i) {
      // On half-size chroma only the offsets shrink, 30 to 15; the other factors are ratios and
      // stay.
      const double scale = i ? 0.5 : 1;
      const cv::Matx23d map(kMap[0], kMap[1], kMap[2] * scale, kMap[3], kMap[4], kMap[5] * scale);
      cv::Mat target = mat(*frames.target, i);
      // The flag says that the map already leads from destination to source; without it OpenCV
      // would invert the map first.
      cv::warpAffine(mat(*frames.source, i), target, map, target.size(), cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
    }
}

const std::vector<int64_t> kFormats = {kPixelGray, kPixelBGR, kPixelBGRA, kPixelNV21};
// Cells of 500 make 96 triangles, cells of 40 make 15000, which shows the cost per triangle.
BENCHMARK(ours)->ArgsProduct({kFormats, {500, 100, 40}})->Unit(benchmark::kMillisecond);
BENCHMARK(openCv)->ArgsProduct({kFormats})->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelo
