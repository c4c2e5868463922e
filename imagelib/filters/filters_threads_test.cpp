// Filters make the same picture on any threads, also in place.
#include <gtest/gtest.h>

#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"
#include "imagelib/filters/pyramid.h"
#include "imagelib/filters/separable_filter.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// 83 is prime, so the rows never divide evenly among the threads, and with both sides odd the half
// plane is rounded up to 31 x 42.
constexpr int kWidth = 61, kHeight = 83;

// What a filter works on, made anew for each run.
struct Picture {
  // A fixed seed gives all pictures the same content, on which the comparison of separate runs
  // rests. It also makes the order of the fills in the constructor matter.
  std::mt19937 random{1};
  GuardedBlock<uint8_t> bytes{kWidth, kHeight}, half{(kWidth + 1) / 2, (kHeight + 1) / 2}, mask{30, 50};
  GuardedBlock<float> floats{kWidth, kHeight};
  testing::GuardedImage colours{kPixelBGR, kWidth, kHeight};

  Picture() {
    for (const auto* block : {&bytes, &half, &mask}) testing::fillRandom(block->plane(), random);
    // The values run from 0 to about 270, in steps of 1/37.
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) floats.at(x, y) = static_cast<float>(random() % 9999) / 37;
    colours.fillRandom(random);
  }
};

// kInner ends at 49, 71 and so leaves 8 samples before and 12 after it for the search. kFrame is
// 122 x 83, twice as wide as the floats and just as high.
constexpr VRECT kInner = {8, 8, kWidth - 12, kHeight - 12}, kFrame = {0, 9, 2 * kWidth, 9 + kHeight};
// Four weights that are not symmetric, so a kernel applied in reverse would give another picture.
constexpr float kKernel[] = {1, 3, 2, 1};

// Each entry runs one filter on a picture, mostly with the same plane as source and destination.
// The lambdas capture nothing and so turn into plain function pointers; whatever they need has to
// come in through the picture.
const struct {
  const char* name;
  Status (*run)(Threads threads, Picture& p);
} kFilters[] = {
    {"box",
     [](Threads threads, Picture& p) {
       return smoothBox(nullptr, threads, p.bytes.plane(), p.bytes.plane(), 7, Quotient::kRounded);
     }},
    {"box under a mask",
     [](Threads threads, Picture& p) {
       return smoothBoxUnder(nullptr, threads, *p.mask.get(), 9, p.bytes.plane(), p.bytes.plane(), 20);
     }},
    {"separable",
     [](Threads threads, Picture& p) {
       return filterSeparably(nullptr, threads, p.bytes.plane(), p.bytes.plane(), kKernel);
     }},
    {"guided by itself",
     [](Threads threads, Picture& p) {
       return filterGuided(threads, p.bytes.plane(), p.bytes.plane(), {9, 2, 0.01f});
     }},
    {"guided, reduced by three",
     [](Threads threads, Picture& p) {
       return filterGuided(threads, p.bytes.plane(), p.bytes.plane(), {9, 3, 0.01f});
     }},
    {"matte of a gray picture",
     [](Threads threads, Picture& p) {
       // Takes the first 61 bytes of each colour row as gray pixels. The pitch stays that of the
       // colour picture, so the rows still start in the right places.
       return fitMatte(threads, {kPixelGray, kWidth, kHeight, 0, {p.colours->ppu8Plane[0]}, {p.colours->pi32Pitch[0]}},
                       p.bytes.plane(), p.bytes.plane(), {12, 4, 0.05f});
     }},
    {"matte of a colour picture",
     [](Threads threads, Picture& p) {
       return fitMatte(threads, *p.colours, p.bytes.plane(), p.bytes.plane(), {12, 4, 0.05f});
     }},
    {"guided floats",
     [](Threads threads, Picture& p) {
       return filterGuided(nullptr, threads, p.floats.plane(), p.floats.plane(), {24, 4, 500}, *p.mask.get(), kFrame);
     }},
    {"non-local means",
     [](Threads threads, Picture& p) {
       return filterNonLocal(nullptr, threads, p.bytes.plane(), kInner, {}, p.mask.get(), 3);
     }},
    {"analysis",
     [](Threads threads, Picture& p) {
       // The detail replaces its own source, and the half plane is overwritten. The call reports
       // nothing, so success is returned in its place.
       analyse(p.bytes.plane(), p.bytes.plane(), p.half.plane(), 300, Expansion::kTwoSteps, threads);
       return Status();
     }},
    {"synthesis",
     [](Threads threads, Picture& p) {
       // Here the random bytes serve as detail and the random half plane as the coarse picture.
       synthesise(p.bytes.plane(), p.half.plane(), p.bytes.plane(), threads);
       return Status();
     }},
};

TEST(FiltersOnThreads, makeTheSamePicture) {
  for (const auto& filter : kFilters) {
    const Picture before;
    Picture alone;
    // The run without a pool is the yardstick for all the others.
    ASSERT_TRUE(filter.run({}, alone).ok()) << filter.name;
    const auto same = [&](const Picture& other) {
      return testing::samePixels(alone.bytes.plane(), other.bytes.plane()) &&
             testing::samePixels(alone.half.plane(), other.half.plane()) &&
             testing::samePixels(alone.floats.plane(), other.floats.plane());
    };
    // Without this, a filter that left its picture alone would pass on any number of threads.
    EXPECT_FALSE(same(before)) << filter.name << " does something";
    for (const uint32_t count : {2u, 3u, 8u}) {
      SCOPED_TRACE(::testing::Message() << filter.name << " on " << count << " threads");
      vthreadpool_handle* const pool = vthreadpool_create(count, 0, "test", 0);
      Picture together;
      // Expectations rather than assertions from here on: a failure must not leave the loop before
      // the pool is destroyed.
      EXPECT_TRUE(filter.run(pool, together).ok());
      EXPECT_TRUE(same(together));
      EXPECT_TRUE(together.bytes.intact() && together.half.intact() && together.floats.intact());
      vthreadpool_destroy(pool);
    }
  }
}

}  // namespace
}  // namespace kelo
