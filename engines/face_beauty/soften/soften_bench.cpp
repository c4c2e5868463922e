// A 12-megapixel frame with a face of 1,000 pixels, on 4 threads as in the engine, beside OpenCV's bilateral filter and
// plain copies of the frame.
#include <benchmark/benchmark.h>

#include <opencv2/imgproc.hpp>

#include "engines/face_beauty/soften/soften_feature.h"
#include "engines/face_beauty/testing/frame.h"
#include "engines/skin_color/hsv/measure.h"
#include "testing/skin_marks.h"

namespace kelo {
namespace {

// The benchmarks share one frame, built at the first call. Freckles go on the portrait before the
// frame is made from it. The softening writes to image and leaves before as it was, so a copy
// restores the input.
testing::TestFrame& frame() {
  static testing::Portrait portrait(4000, 3000, {{{2000, 1500}, 1000}});
  static testing::TestFrame frame = [] {
    testing::MarkPainter(portrait).paint(testing::freckles());
    testing::TestFrame face(portrait);
    face.people = maskOf(*portrait.person);
    face.settings.faces[0] = {.bEnableSkinSoften = 1, .iSkinSoftLevel = 100};
    return face;
  }();
  return frame;
}

// With 1, the skin moves to another colour, too.
void soften(benchmark::State& state) {
  testing::TestFrame& face = frame();
  SkinColorParam target = kSkinColorDefaults;
  target.iSkinContrastLevel = 0;
  HsvSkin color;
  // Measured for both arguments, but ahead of the timed loop.
  if (!measureSkin({*face.before, face.faces, face.people}, target, color).ok())
    state.SkipWithError("no skin was found");
  face.skinColor = state.range(0) ? &color : nullptr;
  face.settings.skinColors[0] = state.range(0) ? target : SkinColorParam();
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "skin_soften_bench", 0);
  face.threads = pool;
  for (auto _ : state) {
    // Softening works in place, so each run needs the untouched pixels back. That copy is kept out
    // of the time; copyFrame measures it by itself.
    state.PauseTiming();
    copyPlanes(*face.before, *face.image);
    state.ResumeTiming();
    if (!face.run(kSoftenFeature).ok()) state.SkipWithError("soften failed");
  }
  vthreadpool_destroy(pool);
  // The pointer led to a local variable, and the frame outlives this function.
  face.skinColor = nullptr;
}
void openCvBilateral(benchmark::State& state) {
  const Plane luma = plane(*frame().before);
  // Wraps the luma without copying it; chroma takes no part in this comparison.
  const cv::Mat source(luma.height, luma.width, CV_8U, luma.data, luma.pitch);
  cv::Mat result;
  cv::setNumThreads(4);
  for (auto _ : state) cv::bilateralFilter(source, result, 9, 50, 50);
}
void copyFrame(benchmark::State& state) {
  testing::TestFrame& face = frame();
  for (auto _ : state) {
    copyPlanes(*face.before, *face.image);
    // Counts as a read of all memory, so the compiler can't drop the copy.
    benchmark::ClobberMemory();
  }
}
// Wall time, because pool threads share the work and the calling thread's CPU time would miss
// theirs.
BENCHMARK(soften)->ArgName("color")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(openCvBilateral)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(copyFrame)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kelo
