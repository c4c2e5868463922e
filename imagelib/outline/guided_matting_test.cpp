#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "kelo/outline.h"
#include "kelo/resize.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

constexpr int kSide = 256;

int64_t distance(ConstPlane a, ConstPlane b) {
  int64_t sum = 0;
  for (int y = 0; y < a.height; ++y)
    for (int x = 0; x < a.width; ++x) sum += std::abs(a.row(y)[x] - b.row(y)[x]);
  return sum;
}

// The person's mask, from 32 x 32 samples.
TEST(GuidedMatting, FitsCoarseMasksToTheEdgesOfThePicture) {
  testing::Portrait portrait(kSide, kSide);
  const VOUTLINES outlines = portrait.outlines();
  testing::GuardedImage nv21 = portrait.nv21();
  GuardedBlock<uint8_t> coarse(32, 32), stretched(kSide, kSide);
  ASSERT_EQ(VBlkResize(nullptr, portrait.person.get(), coarse.get(), kResizeAreaMean), kOk);
  ASSERT_EQ(VBlkResize(nullptr, coarse.get(), stretched.get(), kResizeNearest), kOk);
  const int64_t before = distance(stretched.plane(), plane(*portrait.person));
  for (const VImage* picture : {nv21.get(), portrait.rgb.get()}) {
    SCOPED_TRACE(picture->u32PixelArrayFormat);
    GuardedBlock<uint8_t> matted(kSide, kSide);
    ASSERT_EQ(VGuideMatting(nullptr, picture, &outlines, matted.get(), coarse.get()), kOk);
    EXPECT_TRUE(matted.intact());
    EXPECT_LT(distance(matted.plane(), plane(*portrait.person)), before * 3 / 4);

    GuardedBlock<uint8_t> inPlace(kSide, kSide);
    ASSERT_EQ(VBlkResize(nullptr, coarse.get(), inPlace.get(), kResizeNearest), kOk);
    ASSERT_EQ(VGuideMatting(nullptr, picture, &outlines, inPlace.get(), inPlace.get()), kOk);
    EXPECT_TRUE(testing::samePixels(inPlace.plane(), matted.plane()));
  }
}

TEST(GuidedMatting, ServesMasksOfOddSize) {
  testing::Portrait portrait(kSide, kSide);
  testing::GuardedImage nv21 = portrait.nv21();
  GuardedBlock<uint8_t> in(33, 21), out(101, 51);
  for (int y = 0; y < 21; ++y) std::fill_n(in.plane().row(y), 33, 255);
  ASSERT_EQ(VGuideMatting(nullptr, nv21.get(), nullptr, out.get(), in.get()), kOk);
  EXPECT_TRUE(out.intact());
  for (int y = 0; y < 51; ++y)
    for (int x = 0; x < 101; ++x) ASSERT_GE(out.at(x, y), 253) << x << ", " << y;
}

}  // namespace
}  // namespace kelo
