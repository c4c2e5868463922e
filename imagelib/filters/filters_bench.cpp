// 12-megapixel planes on one thread, beside OpenCV.
#include <benchmark/benchmark.h>

#include <opencv2/imgproc.hpp>
#include <opencv2/ximgproc.hpp>

#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace {

using kelo::testing::GuardedImage;

constexpr int kWidth = 4000, kHeight = 3000;

// Built anew for each benchmark from the same seed, so both sides of a comparison read the same
// bytes. The half-size plane is a result for the analysis and an input for the synthesis.
struct Planes {
  GuardedImage source{kPixelGray, kWidth, kHeight, 0}, half{kPixelGray, kWidth / 2, kHeight / 2, 0},
      output{kPixelGray, kWidth, kHeight, 0};

  Planes() {
    // Keeps OpenCV on one thread; the other calls get a null pool or take none.
    cv::setNumThreads(1);
    std::mt19937 random(1);
    source.fillRandom(random);
    half.fillRandom(random);
    // Writes the whole output once before the clock starts.
    output.fill(0, 0);
  }
};

VBLK block(GuardedImage& image) {
  return {image->ppu8Plane[0], image->pi32Pitch[0], image->i32Width, image->i32Height};
}
// Wraps the image's memory without copying, so the image must outlive the result. OpenCV writes
// into it as long as size and type fit; otherwise it would allocate memory of its own and leave
// the plane as it was.
cv::Mat mat(GuardedImage& image) {
  return cv::Mat(image->i32Height, image->i32Width, CV_8UC1, image->ppu8Plane[0], image->pi32Pitch[0]);
}

// The planes are made outside the timed loop. ClobberMemory makes the compiler treat the written
// pixels as used, so that the work can't be dropped.
template <class Work>
void run(benchmark::State& state, Work&& work) {
  Planes planes;
  for (auto _ : state) {
    work(planes);
    benchmark::ClobberMemory();
  }
}

void analysis(benchmark::State& state) {
  run(state, [](Planes& p) { VPyAnalysisBlk_U8(p.source.get(), p.output.get(), p.half.get()); });
}
void analysisOpenCV(benchmark::State& state) {
  // Declared outside the loop, so they are allocated in the first round and reused afterwards.
  cv::Mat expanded, detail;
  run(state, [&](Planes& p) {
    cv::Mat half = mat(p.half);
    // The default target size is 2000 x 1500, just that of the half plane, so the result lands
    // there.
    cv::pyrDown(mat(p.source), half);
    cv::pyrUp(half, expanded);
    cv::subtract(mat(p.source), expanded, detail, cv::noArray(), CV_8S);
  });
}
void synthesis(benchmark::State& state) {
  run(state, [](Planes& p) { VPySynthesisBlk_U8(p.source.get(), {}, p.half.get(), p.output.get()); });
}
void synthesisOpenCV(benchmark::State& state) {
  cv::Mat expanded;
  run(state, [&](Planes& p) {
    // Reads the random bytes as signed detail. No step is given, so rows are taken to follow each
    // other without padding.
    const cv::Mat detail(kHeight, kWidth, CV_8SC1, p.source->ppu8Plane[0]);
    cv::pyrUp(mat(p.half), expanded);
    // The inputs differ in type, which is why the output type has to be named.
    cv::add(expanded, detail, mat(p.output), cv::noArray(), CV_8U);
  });
}
BENCHMARK(analysis)->Unit(benchmark::kMillisecond);
BENCHMARK(analysisOpenCV)->Unit(benchmark::kMillisecond);
BENCHMARK(synthesis)->Unit(benchmark::kMillisecond);
BENCHMARK(synthesisOpenCV)->Unit(benchmark::kMillisecond);

void boxSmooth(benchmark::State& state) {
  run(state, [&](Planes& p) {
    const VBLK source = block(p.source);
    VBLK output = block(p.output);
    VBlkSmooth(nullptr, &source, &output, state.range(0), 0);
  });
}
void boxSmoothNeon(benchmark::State& state) {
  run(state, [&](Planes& p) {
    const VBLK source = block(p.source);
    VBLK output = block(p.output);
    VBlkSmooth_neon(nullptr, &source, &output, state.range(0));
  });
}
void boxSmoothOpenCV(benchmark::State& state) {
  // The argument is a radius, while OpenCV takes the side of the window: 3 becomes 7 and 12
  // becomes 25.
  const int side = 2 * static_cast<int>(state.range(0)) + 1;
  run(state, [&](Planes& p) { cv::blur(mat(p.source), mat(p.output), {side, side}); });
}
BENCHMARK(boxSmooth)->Arg(3)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(boxSmoothNeon)->Arg(3)->Arg(12)->Unit(benchmark::kMillisecond);
BENCHMARK(boxSmoothOpenCV)->Arg(3)->Arg(12)->Unit(benchmark::kMillisecond);

void guided(benchmark::State& state) {
  run(state, [](Planes& p) { VGuidedfilter(p.source.get(), p.source.get(), p.output.get(), 5, 1, 0.01f); });
}
void guidedOpenCV(benchmark::State& state) {
  run(state, [](Planes& p) {
    cv::Mat output = mat(p.output);
    // The settings match those of the call above: a window of 5 is radius 2, and 0.01 on a scale
    // of 0 to 1 is 0.01 * 255 * 255 = 650.25 on bytes.
    cv::ximgproc::guidedFilter(mat(p.source), mat(p.source), output, 2, 650.25);
  });
}
BENCHMARK(guided)->Unit(benchmark::kMillisecond);
BENCHMARK(guidedOpenCV)->Unit(benchmark::kMillisecond);

void matteByColour(benchmark::State& state) {
  GuardedImage colours(kPixelBGR, kWidth, kHeight, 0);
  run(state, [&](Planes& p) { guideFilter_neon(colours.get(), p.source.get(), p.output.get(), 5, 1, 0, 0.01f); });
}
void matteByColourOpenCV(benchmark::State& state) {
  GuardedImage colours(kPixelBGR, kWidth, kHeight, 0);
  // Rows are taken as packed here too, 3 * 4000 = 12000 bytes apart.
  const cv::Mat guide(kHeight, kWidth, CV_8UC3, colours->ppu8Plane[0]);
  run(state, [&](Planes& p) {
    cv::Mat output = mat(p.output);
    cv::ximgproc::guidedFilter(guide, mat(p.source), output, 2, 650.25);
  });
}
void matteByLuma(benchmark::State& state) {  // with whole coefficients, and with floats
  // The colour benchmark passes 0 in this place.
  const int mode = static_cast<int>(state.range(0));
  run(state, [&](Planes& p) { guideFilter_neon(p.source.get(), p.source.get(), p.output.get(), 5, 1, mode, 0.01f); });
}
BENCHMARK(matteByColour)->Unit(benchmark::kMillisecond);
BENCHMARK(matteByColourOpenCV)->Unit(benchmark::kMillisecond);
BENCHMARK(matteByLuma)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
