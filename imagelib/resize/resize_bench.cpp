// 4000 x 3000 frames, one thread, beside OpenCV and libyuv.
#include <benchmark/benchmark.h>
#include <libyuv/scale.h>
#include <libyuv/scale_uv.h>

#include <opencv2/imgproc.hpp>

#include "kelo/resize.h"
#include "testing/new_image.h"

namespace kelo {
namespace {

// The source gets a sloping pattern that wraps at 256, so each run reads the same bytes. OpenCV is
// held to one thread here, before anything is measured.
struct Frames {
  OwnedImage source, target;
  Frames(uint32_t format, int width, int height) {
    cv::setNumThreads(1);
    source = testing::newImage(4000, 3000, format);
    target = testing::newImage(width, height, format);
    for (int i = 0; i < pixelFormat(format).planes; ++i) {
      const Plane pixels = plane(*source, i);
      for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x) pixels.row(y)[x] = static_cast<uint8_t>(x * 7 + y * 13);
    }
  }
};

// Wraps a plane without copying it, so OpenCV writes straight into the target. Plane 1 has half
// the sides, and as CV_8UC2 its width counts pairs: 4000 columns of luma go with 2000 pairs.
cv::Mat mat(const VImage& image, int plane, int type) {
  const int shift = plane ? 1 : 0;
  return {image.i32Height >> shift, image.i32Width >> shift, type, image.ppu8Plane[plane],
          static_cast<size_t>(image.pi32Pitch[plane])};
}

// The images are made before the loop, so their allocation and filling stay out of the measured
// time.
void nv21(benchmark::State& state, int64_t (*resize)(const VImage&, VImage&)) {
  Frames frames(kPixelNV21, static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
  for (auto _ : state) benchmark::DoNotOptimize(resize(*frames.source, *frames.target));
}

void gray(benchmark::State& state, int64_t (*resize)(const VImage&, VImage&)) {
  Frames frames(kPixelGray, static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
  for (auto _ : state) benchmark::DoNotOptimize(resize(*frames.source, *frames.target));
}

int64_t ours(const VImage& source, VImage& target) { return keloResizeBilinear(&source, &target, nullptr); }
int64_t oursWithChroma(const VImage& source, VImage& target) { return VImgResize(nullptr, &source, &target, 1); }

int64_t openCv(const VImage& source, VImage& target) {
  for (int i = 0; i < pixelFormat(source.u32PixelArrayFormat).planes; ++i) {
    cv::Mat out = mat(target, i, i ? CV_8UC2 : CV_8UC1);
    // The output already has the size and type asked for, so cv::resize keeps the target's memory
    // instead of allocating its own.
    cv::resize(mat(source, i, i ? CV_8UC2 : CV_8UC1), out, out.size(), 0, 0, cv::INTER_LINEAR);
  }
  return 0;
}

int64_t libyuvPlanes(const VImage& source, VImage& target) {
  libyuv::ScalePlane(source.ppu8Plane[0], source.pi32Pitch[0], source.i32Width, source.i32Height, target.ppu8Plane[0],
                     target.pi32Pitch[0], target.i32Width, target.i32Height, libyuv::kFilterBilinear);
  // Skipped for images without a second plane. UVScale counts in pairs, hence the halved sizes,
  // while the pitches stay in bytes.
  if (source.ppu8Plane[1])
    libyuv::UVScale(source.ppu8Plane[1], source.pi32Pitch[1], source.i32Width / 2, source.i32Height / 2,
                    target.ppu8Plane[1], target.pi32Pitch[1], target.i32Width / 2, target.i32Height / 2,
                    libyuv::kFilterBilinear);
  return 0;
}

void sizes(benchmark::internal::Benchmark* benchmark) {
  // From 4000 x 3000 these are an exact half, a reduction by 6.25, one by about 1.3 and an
  // enlargement by 1.3, so a whole ratio is timed beside uneven ones.
  benchmark->Args({2000, 1500})
      ->Args({640, 480})
      ->Args({3076, 2308})
      ->Args({5200, 3900})
      ->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(nv21, keloResizeBilinear, ours)->Apply(sizes);
BENCHMARK_CAPTURE(nv21, VImgResize, oursWithChroma)->Apply(sizes);
BENCHMARK_CAPTURE(nv21, OpenCV, openCv)->Apply(sizes);
BENCHMARK_CAPTURE(nv21, libyuv, libyuvPlanes)->Apply(sizes);
// VImgResize has no gray run, as resize_test.cpp expects it to refuse a gray pair with
// kInvalidValue.
BENCHMARK_CAPTURE(gray, keloResizeBilinear, ours)->Apply(sizes);
BENCHMARK_CAPTURE(gray, OpenCV, openCv)->Apply(sizes);
BENCHMARK_CAPTURE(gray, libyuv, libyuvPlanes)->Apply(sizes);

}  // namespace
}  // namespace kelo
