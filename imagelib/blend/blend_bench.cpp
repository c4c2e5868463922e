// Merges and rebuilt edits of a whole 4000 x 3000 NV21 frame, one thread, beside a copy of the frame. Nothing else does
// this work: a merge should take no longer than thirty copies, an edit rebuilt from a quarter's size no longer than
// ten.
#include <benchmark/benchmark.h>

#include <random>

#include "imagelib/blend/rebuild.h"
#include "imagelib/blend/template_merge.h"
#include "kelo/resize.h"
#include "testing/guarded_image.h"
#include "testing/new_image.h"

namespace kelo {
namespace {

constexpr int kWidth = 4000, kHeight = 3000;

OwnedImage noise(int width, int height, uint32_t format) {
  std::mt19937 random(1);
  OwnedImage image = testing::newImage(width, height, format);
  for (int i = 0; i < pixelFormat(format).planes; ++i) testing::fillRandom(plane(*image, i), random);
  return image;
}

void copy(benchmark::State& state) {
  const OwnedImage frame = noise(kWidth, kHeight, kPixelNV21), out = noise(kWidth, kHeight, kPixelNV21);
  for (auto _ : state) copyPlanes(*frame, *out);
}
BENCHMARK(copy)->Unit(benchmark::kMillisecond);

void rebuildFromQuarter(benchmark::State& state) {
  const OwnedImage frame = noise(kWidth, kHeight, kPixelNV21), out = noise(kWidth, kHeight, kPixelNV21),
                   low = noise(kWidth / 4, kHeight / 4, kPixelNV21);
  for (auto _ : state)
    benchmark::DoNotOptimize(rebuild(nullptr, {}, *frame, *low, *low, 0, kResizeBilinear, *out).ok());
}
BENCHMARK(rebuildFromQuarter)->Unit(benchmark::kMillisecond);

// The argument is the mode. The template has a quarter of the frame's size.
void merge(benchmark::State& state) {
  const OwnedImage frame = noise(kWidth, kHeight, kPixelNV21), templ = noise(kWidth / 4, kHeight / 4, kPixelBGRA);
  const TemplateMerge merge = {.mode = static_cast<uint32_t>(state.range(0)), .level = 60, .scale = 4};
  for (auto _ : state) benchmark::DoNotOptimize(mergeTemplate(nullptr, {}, *frame, *templ, {}, merge, *frame).ok());
}
BENCHMARK(merge)->DenseRange(kMergeMultiply, kMergeFacialDark)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelo
