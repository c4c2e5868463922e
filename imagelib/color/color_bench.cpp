/*
 * Times conversions between NV21 and BGR against libyuv and OpenCV on one 12-megapixel frame. The
 * benchmarks share that frame and overwrite each other's input, which matters little as only time
 * is measured. Each pair of directions runs on the same sizes, so the times compare directly.
 */
#include <benchmark/benchmark.h>
#include <libyuv.h>

#include <opencv2/imgproc.hpp>
#include <random>

#include "kelo/color.h"
#include "testing/guarded_image.h"
#include "testing/new_image.h"

namespace {

constexpr int kWidth = 4000, kHeight = 3000;

struct Frame {
  kelo::OwnedImage nv21 = kelo::testing::newImage(kWidth, kHeight, kPixelNV21);
  kelo::OwnedImage bgr = kelo::testing::newImage(kWidth, kHeight, kPixelBGR);
  // NV21 as OpenCV takes it: one block of memory, chroma below luma.
  cv::Mat cvNv21 = cv::Mat(kHeight * 3 / 2, kWidth, CV_8UC1), cvBgr = cv::Mat(kHeight, kWidth, CV_8UC3), cvI420;

  Frame() {
    // Keeps OpenCV on one thread, so that its times aren't divided among cores.
    cv::setNumThreads(1);
    std::mt19937 random(1);
    for (int i = 0; i < 2; ++i) kelo::testing::fillRandom(kelo::plane(*nv21, i), random);
    kelo::testing::fillRandom(kelo::plane(*bgr), random);
    cv::randu(cvNv21, 0, 256);
    cv::randu(cvBgr, 0, 256);
  }
};

// Built on the first call, so the first benchmark to run makes the frame before its timed loop and
// the later ones reuse it.
Frame& frame() {
  static Frame frame;
  return frame;
}

void nv21ToBgr(benchmark::State& state) {
  Frame& f = frame();
  for (auto _ : state) VImgFmtTransfer(f.nv21.get(), f.bgr.get());
}

void nv21ToBgrLibyuv(benchmark::State& state) {
  const VImage &nv21 = *frame().nv21, &bgr = *frame().bgr;
  for (auto _ : state)
    libyuv::NV21ToRGB24Matrix(nv21.ppu8Plane[0], nv21.pi32Pitch[0], nv21.ppu8Plane[1], nv21.pi32Pitch[1],
                              bgr.ppu8Plane[0], bgr.pi32Pitch[0], &libyuv::kYuvJPEGConstants, kWidth, kHeight);
}

void nv21ToBgrOpenCv(benchmark::State& state) {
  for (auto _ : state) cv::cvtColor(frame().cvNv21, frame().cvBgr, cv::COLOR_YUV2BGR_NV21);
}

void bgrToNv21(benchmark::State& state) {
  Frame& f = frame();
  for (auto _ : state) VImgFmtTransfer(f.bgr.get(), f.nv21.get());
}

// Full range as ours; red and blue change places, which costs nothing.
void bgrToNv21Libyuv(benchmark::State& state) {
  const VImage &nv21 = *frame().nv21, &bgr = *frame().bgr;
  for (auto _ : state)
    libyuv::RAWToJNV21(bgr.ppu8Plane[0], bgr.pi32Pitch[0], nv21.ppu8Plane[0], nv21.pi32Pitch[0], nv21.ppu8Plane[1],
                       nv21.pi32Pitch[1], kWidth, kHeight);
}

// OpenCV writes no NV21; planar chroma comes nearest.
void bgrToI420OpenCv(benchmark::State& state) {
  // OpenCV allocates the output in the first iteration and reuses it afterwards, since size and
  // type stay the same.
  for (auto _ : state) cv::cvtColor(frame().cvBgr, frame().cvI420, cv::COLOR_BGR2YUV_I420);
}

BENCHMARK(nv21ToBgr)->Unit(benchmark::kMillisecond);
BENCHMARK(nv21ToBgrLibyuv)->Unit(benchmark::kMillisecond);
BENCHMARK(nv21ToBgrOpenCv)->Unit(benchmark::kMillisecond);
BENCHMARK(bgrToNv21)->Unit(benchmark::kMillisecond);
BENCHMARK(bgrToNv21Libyuv)->Unit(benchmark::kMillisecond);
BENCHMARK(bgrToI420OpenCv)->Unit(benchmark::kMillisecond);

}  // namespace
