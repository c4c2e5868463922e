// How long a look at both eyes of a face takes on one thread, in frames of several formats.
#include <benchmark/benchmark.h>

#include "engines/face_lrot/eye_regions.h"
#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

void bothEyes(benchmark::State& state) {
  testing::Portrait portrait(3000, 4000);
  testing::GuardedImage frame = portrait.nv21();
  if (state.range(0) == kPixelBGR) frame = {kPixelBGR, 3000, 4000};
  std::vector<Face> faces(1);
  readOutlines(portrait.outlines(), faces);
  EyeSearch search;
  Status status = search.load();
  for (auto _ : state)
    if (status.ok()) status = search.look(*frame, faces[0]);
  if (!status.ok()) state.SkipWithError("the eyes weren't looked at");
}
BENCHMARK(bothEyes)->ArgName("format")->Arg(kPixelNV21)->Arg(kPixelBGR)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelo
