// Images and blocks whose memory couldn't be had keep their size, but have no planes. The exported functions refuse
// them.
#include <gtest/gtest.h>

#include "imagelib/base/result.h"
#include "kelo/blend.h"
#include "kelo/color.h"
#include "kelo/filters.h"
#include "kelo/masks.h"
#include "kelo/resize.h"
#include "kelo/warp.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// Each row hands its function one picture or block without a plane among arguments that are
// otherwise filled in, so that the missing plane is what gets refused.
TEST(ImageLibrary, RefusesImagesWithoutPlanes) {
  const testing::LogCapture log;
  GuardedImage nv21(kPixelNV21, 16, 16), small(kPixelNV21, 4, 4), bgr(kPixelBGR, 16, 16),
      difference(kPixelNV21_16, 16, 16), templ(kPixelBGRA, 16, 16);
  GuardedBlock<uint8_t> block(16, 16), mask(16, 16);
  templ.fill(0, 255);
  // The copies keep size and format but lose a plane pointer: the second plane of an NV21 picture,
  // or the first of a BGR one. The former shows that a look at plane 0 alone isn't enough.
  VImage lumaOnly = *nv21, noPixels = *bgr;
  lumaOnly.ppu8Plane[1] = nullptr;
  noPixels.ppu8Plane[0] = nullptr;
  VBLK noData = *block.get();
  noData.pu8Data = nullptr;
  VImage smallLuma = *small;
  smallLuma.ppu8Plane[1] = nullptr;
  const float kernel[] = {1, 2, 1};
  const int32_t triangle[] = {0, 0, 9, 0, 0, 9};
  const VRECT whole = {0, 0, 16, 16};
  VBLK warped = {};
  float hsv[3 * 16 * 16];
  uint32_t color;

  // One call serves two rows of the table: the picture without chroma is the source in one and the
  // destination in the other.
  const auto merge = [&](const VImage* frame, VImage* out) {
    return VMergeImgTempl(nullptr, nullptr, frame, templ.get(), nullptr, 1, 100, kMergeAlpha, out, 1);
  };
  // The functions run while this table is filled, in the order of its rows; the loop below
  // compares results that are already there. A crash in a row therefore comes before any name is
  // printed.
  const struct {
    const char* name;
    int64_t result;
  } calls[] = {
      {"VImgCpy", VImgCpy(&noPixels, bgr.get())},
      {"VImgGetChannel", VImgGetChannel(&noPixels, block.get(), 0)},
      {"VImgSetChannel", VImgSetChannel(bgr.get(), &noData, 0)},
      {"VImgNV212HSV", VImgNV212HSV(&lumaOnly, hsv)},
      {"VFindMidColorWithMask", VFindMidColorWithMask(&lumaOnly, mask.get(), &color)},
      {"VImgResize", VImgResize(nullptr, &noPixels, bgr.get(), kResizeBilinear)},
      {"VBlkResize", VBlkResize(nullptr, &noData, block.get(), kResizeNearest)},
      {"VBlkFilter", VBlkFilter(nullptr, &noData, block.get(), kernel, 3)},
      {"VImgSub", VImgSub(nv21.get(), &lumaOnly, nv21.get())},
      {"VImgSub_I16_ROI", VImgSub_I16_ROI(nv21.get(), &lumaOnly, &whole, difference.get())},
      {"VMergeImgTempl, source", merge(&lumaOnly, nv21.get())},
      {"VMergeImgTempl, destination", merge(nv21.get(), &lumaOnly)},
      {"VImgRebuild", VImgRebuild(nullptr, nv21.get(), small.get(), &smallLuma, 0, 1, nv21.get(), nullptr)},
      {"VMergeBlkByMask", VMergeBlkByMask(&noData, block.get(), block.get(), mask.get())},
      {"CreateWarpedMaskBy3Pts", CreateWarpedMaskBy3Pts(nullptr, triangle, triangle, &noData, 0, &warped, nullptr)}};
  // A missing plane has to give the same code as a missing argument.
  for (const auto& [name, result] : calls) EXPECT_EQ(result, kNullArgument) << name;
  // Stands apart from the table because it refuses with 0, not with an error code.
  EXPECT_EQ(_GetMeanBGR(nullptr, &lumaOnly, templ.get()), 0);
}

}  // namespace
}  // namespace kelo
