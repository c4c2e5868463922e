// A 12-megapixel frame with a face of 1,000 pixels and many blemishes, on 4 threads as in the engine, beside plain
// copies of the frame.
#include <benchmark/benchmark.h>

#include "engines/face_beauty/despot/despot_feature.h"
#include "engines/face_beauty/testing/frame.h"
#include "testing/skin_marks.h"

namespace kelo {
namespace {

// Built once and shared by both benchmarks. The marks are painted before the TestFrame is made
// from the portrait, so they are part of its picture.
testing::TestFrame& frame() {
  static testing::Portrait portrait(4000, 3000, {{{2000, 1500}, 1000}});
  static testing::TestFrame frame = [] {
    const testing::MarkPainter painter(portrait);
    painter.paint(testing::freckles());
    painter.paint(testing::blemishes());
    return testing::TestFrame(portrait);
  }();
  return frame;
}

void despot(benchmark::State& state) {
  testing::TestFrame& face = frame();
  face.settings.faces[0] = {.bEnableDespot = 1, .iDespotLevel = 100};
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "despot_bench", 0);
  face.threads = pool;
  for (auto _ : state) {
    state.PauseTiming();
    // Despot paints on the image itself, so without a fresh copy later rounds would work on a
    // retouched face. The copy is left out of the time.
    copyPlanes(*face.before, *face.image);
    state.ResumeTiming();
    if (!face.run(kDespotFeature).ok()) state.SkipWithError("despot failed");
  }
  vthreadpool_destroy(pool);
}
void copyFrame(benchmark::State& state) {
  testing::TestFrame& face = frame();
  for (auto _ : state) {
    copyPlanes(*face.before, *face.image);
    // Makes the compiler treat the copied pixels as used, so that it can't drop the copy.
    benchmark::ClobberMemory();
  }
}
// Wall-clock time, because the CPU time of the calling thread leaves out what the pool's threads
// do.
BENCHMARK(despot)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(copyFrame)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kelo
