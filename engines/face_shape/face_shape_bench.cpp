// A face of 1,000 pixels in a 12-megapixel photo, beside plain copies of it: the mesh on one thread, the warp on four.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "engines/face_shape/photo.h"
#include "imagelib/base/plane.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/warp/mesh_warp.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

constexpr int kWidth = 4000, kHeight = 3000;

struct Frame {
  testing::Portrait portrait{kWidth, kHeight, {{{2000, 1500}, 1000}}};
  testing::GuardedImage before = portrait.nv21(0), after = portrait.nv21(0);
  std::vector<Face> faces;
  std::vector<VRECT> rects;

  Frame() {
    const VOUTLINES outlines = portrait.outlines();
    faces = facesOf(&outlines);
    // The rectangle is the box of the same outline, so both describe one face.
    rects = {boxOf(faces[0].outline())};
  }

  // Starts from fresh settings and an empty result each time, so no run profits from an earlier
  // one. A failure ends the program, as the time of an unshaped photo would mean nothing.
  ShapedPhoto shape(bool straightBackground) const {
    ShapeSettings settings;
    settings.faces[0] = {.levels = {.faceThin = 100, .eyeBig = 100, .chinLong = 50, .smallHead = 50},
                         .straightBackground = straightBackground};
    ShapedPhoto photo;
    if (!shapePhoto(faces, rects, settings, kWidth, kHeight, {}, photo).ok()) std::abort();
    return photo;
  }
};

Frame& frame() {
  // Built once, at the first call, and shared by the three benchmarks.
  static Frame frame;
  return frame;
}

void mesh(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(frame().shape(true));
}

// Through the grid as a renderer does it, or through the meshes of the heads.
void warp(benchmark::State& state) {
  Frame& photo = frame();
  // Shaped before the loop, so that only the warp is timed.
  const ShapedPhoto shaped = photo.shape(state.range(0) != 0);
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "face_shape_bench", 0);
  for (auto _ : state) {
    const Status status =
        shaped.grid ? warpMesh(nullptr, pool, FineMesh{shaped.grid->from, shaped.grid->to, shaped.grid->triangles},
                               *photo.before, *photo.after)
                    : warp(shaped, pool, *photo.before, *photo.after);
    if (!status.ok()) state.SkipWithError("the warp failed");
  }
  vthreadpool_destroy(pool);
}

// A floor to hold the warp against: the same planes moved without bending them.
void copyFrame(benchmark::State& state) {
  for (auto _ : state) {
    copyPlanes(*frame().before, *frame().after);
    // Makes the copied bytes count as used, so that the copy can't be optimized away.
    benchmark::ClobberMemory();
  }
}

BENCHMARK(mesh)->Unit(benchmark::kMillisecond)->UseRealTime();
// Wall time, since the pool's threads do work that the CPU time of the calling thread leaves out.
// 0 warps by the meshes of the heads, 1 through the grid.
BENCHMARK(warp)->ArgName("grid")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(copyFrame)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kelo
