// What the exported functions do when memory runs out: they say so, and neither throw nor crash.
#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <string>

#include "kelo/blend.h"
#include "kelo/color.h"
#include "kelo/curves.h"
#include "kelo/filters.h"
#include "kelo/masks.h"
#include "kelo/outline.h"
#include "kelo/resize.h"
#include "kelo/thread_pool.h"
#include "kelo/warp.h"
#include "testing/failing_memory.h"
#include "testing/portrait.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using testing::FailingMemory;
using testing::GuardedBlock;
using testing::GuardedImage;

// A function under test, wrapped so that its outcome reads like the others'. Functions that answer
// with true or with a pointer have to be turned round by their wrapper, since expectReports takes
// 0 for success and anything else for a report of failure.
struct Call {
  const char* name;
  std::function<int64_t()> run;  // 0 when it did all that it was asked for
};

constexpr int kWidth = 96, kHeight = 128;
// kMiddle is 48 by 64, half of the picture on either side, and leaves at least 20 samples around
// it.
constexpr VRECT kAll = {0, 0, kWidth, kHeight}, kMiddle = {20, 20, 68, 84}, kNoMargins = {};
// Four corners as x, y pairs, inside the picture before and after the move: (10, 10) goes to (12,
// 8), (80, 20) to (76, 30).
constexpr int32_t kPoints[] = {10, 10, 80, 20, 70, 100, 20, 90}, kMoved[] = {12, 8, 76, 30, 60, 90, 30, 80};
// Indices into the four points, three for a triangle. The two triangles share the diagonal from
// point 0 to point 2.
constexpr uint32_t kTriangles[] = {0, 1, 2, 0, 2, 3};
constexpr char kOutline[] = R"({"Num": 2, "Pts": [[10, 20], [11, 22]]})";

// Calls each function with every allocation failing in turn.
void expectReports(const std::vector<Call>& calls) {
  // Every function gets a FailingMemory of its own, so its rounds start from its first allocation.
  // A function that allocates twice takes three rounds: in the first two one allocation fails, in
  // the last none does.
  for (const Call& call : calls) {
    SCOPED_TRACE(call.name);
    int rounds = 0;
    for (FailingMemory memory; memory.nextRound(); ++rounds) {
      const int64_t result = memory.during(call.run);
      // Checks both directions: a failed allocation that goes unreported is an error, and so is a
      // report in a round where memory held out. The arguments of a call must therefore be valid,
      // or its last round fails here.
      EXPECT_EQ(result != 0, memory.hasFailed()) << "result " << result;
    }
    // A single round means that no allocation could be made to fail, so the comparison above has
    // shown nothing about running out of memory. Such a function doesn't belong in these lists, or
    // its arguments take a path that allocates nothing.
    EXPECT_GT(rounds, 1) << "it needs no memory";
  }
}

// Calls of functions that make an image or a mask, which nobody needs.
auto withImage(auto make) {
  // The record starts empty in every round and is released at its end, also after a failure, so
  // that rounds neither see each other's memory nor pile it up. The result is kept first, as
  // releasing mustn't change what is reported.
  return [make] {
    VImage image = {};
    const int64_t result = make(&image);
    VImgRelease(nullptr, &image);
    return result;
  };
}
auto withMask(auto make) {
  // Does for masks what withImage does for images: an empty block for every round, released
  // whatever the result was.
  return [make] {
    VBLK mask = {};
    const int64_t result = make(&mask);
    VBlkRelease(nullptr, &mask);
    return result;
  };
}

// Gives every test its own pictures, made before any allocation is set to fail. The order of the
// members matters: portrait_ comes first because the outlines and the frame are taken from it
// while the object is initialized.
class OutOfMemory : public ::testing::Test {
 protected:
  testing::Portrait portrait_{kWidth, kHeight};
  VOUTLINES outlines_ = portrait_.outlines();
  // The small pictures are 40 by 56, no whole fraction of 96 by 128, so resizing has to
  // interpolate; quarter_ is 24 by 32, exactly a fourth of each side.
  GuardedImage frame_ = portrait_.nv21(), out_{kPixelNV21, kWidth, kHeight}, small_{kPixelNV21, 40, 56},
               quarter_{kPixelNV21, kWidth / 4, kHeight / 4};
  GuardedImage rgb_{kPixelRGB, kWidth, kHeight}, smallRgb_{kPixelRGB, 40, 56}, paint_{kPixelBGRA, kWidth, kHeight};
  GuardedImage gray_{kPixelGray, kWidth, kHeight}, smallGray_{kPixelGray, 40, 56};
  GuardedBlock<uint8_t> mask_{kWidth, kHeight}, outMask_{kWidth, kHeight}, smallMask_{40, 56};
  GuardedBlock<float> floats_{kWidth, kHeight}, outFloats_{kWidth, kHeight}, smallFloats_{40, 56};

  // Fills what the initializers leave open: the RGB picture is the portrait converted, and mask_
  // starts as the portrait's skin. Tests that need another mask must overwrite it.
  OutOfMemory() {
    VImgFmtTransfer(portrait_.rgb.get(), rgb_.get());
    VBlkCopy(portrait_.skin.get(), mask_.get());
  }
};

TEST_F(OutOfMemory, Records) {
  expectReports({
      {"VImgCreate", withImage([](VImage* image) { return VImgCreate(nullptr, image, 8, 8, kPixelYV12); })},
      {"VBlkCreate", withMask([](VBLK* mask) { return VBlkCreate(nullptr, mask, 8, 8); })},
  });
}

// What failed has written nothing: a picture of several planes or channels isn't left half done.
TEST_F(OutOfMemory, PicturesStayWhole) {
  // The large target has four times the frame's sides, 384 by 512, for the fourfold case.
  GuardedImage yuv(kPixelYV12, kWidth, kHeight), smallYuv(kPixelYV12, 40, 56),
      large(kPixelNV21, 4 * kWidth, 4 * kHeight);
  // The last check of each case wants a target that was changed, so the planar source gets a luma
  // of its own.
  yuv.fill(0, 1);
  // Several cases write to small_ one after another, and each has to change what the one before it
  // left there. Nearest and bilinear therefore alternate where the same picture could come out
  // twice; keep that in mind when adding or moving a row.
  const struct {
    const char* name;
    GuardedImage& target;
    std::function<int64_t()> run;
  } cases[] = {
      {"nearest", small_, [&] { return VImgResize(nullptr, frame_.get(), small_.get(), kResizeNearest); }},
      {"bilinear", small_, [&] { return VImgResize(nullptr, frame_.get(), small_.get(), kResizeBilinear); }},
      {"three planes", smallYuv, [&] { return VImgResize(nullptr, yuv.get(), smallYuv.get(), kResizeNearest); }},
      {"ozkResizeFix", small_, [&] { return ozkResizeFix(frame_.get(), small_.get(), kFixBilinear); }},
      {"keloResizeNearest", small_, [&] { return keloResizeNearest(frame_.get(), small_.get(), nullptr); }},
      {"keloResizeBilinear", small_, [&] { return keloResizeBilinear(frame_.get(), small_.get(), nullptr); }},
      {"fourfold", large, [&] { return keloResizeBilinear(frame_.get(), large.get(), nullptr); }},
      {"three channels", rgb_, [&] { return VImgSmooth(nullptr, rgb_.get(), rgb_.get(), 3); }},
  };
  // The target is held by reference, so a run's writes show in the comparison.
  for (const auto& [name, target, run] : cases) {
    SCOPED_TRACE(name);
    // The copy is taken for each case anew and before its rounds start, while no allocation is
    // made to fail.
    OwnedImage before;
    ASSERT_TRUE(before.create(nullptr, target->i32Width, target->i32Height, target->u32PixelArrayFormat).ok());
    copyPlanes(*target, *before);
    for (FailingMemory memory; memory.nextRound();) {
      // The result is left aside here, as the picture alone counts; the other tests look at what
      // is reported.
      memory.during(run);
      // Compares after failed rounds alone: the round in which memory holds out is meant to change
      // the target.
      EXPECT_TRUE(!memory.hasFailed() || testing::samePicture(*before, *target));
    }
    // Without this, a function that never writes at all would pass the loop above.
    EXPECT_FALSE(testing::samePicture(*before, *target));
  }
}

TEST_F(OutOfMemory, Resize) {
  // Plain pointers shared by the block calls below. The lambdas capture them by reference, which
  // holds because expectReports runs them before this test returns.
  const VBLK* mask = mask_.get();
  VBLK* small = smallMask_.get();
  expectReports({
      {"VImgResize, nearest", [&] { return VImgResize(nullptr, frame_.get(), small_.get(), kResizeNearest); }},
      {"VImgResize, bilinear", [&] { return VImgResize(nullptr, frame_.get(), small_.get(), kResizeBilinear); }},
      {"VImgResize, RGB", [&] { return VImgResize(nullptr, rgb_.get(), smallRgb_.get(), kResizeBilinear); }},
      {"VImgResize_Bilinear_ROI",
       [&] { return VImgResize_Bilinear_ROI(nullptr, small_.get(), &kMiddle, out_.get(), 0.4f, 0.4f); }},
      {"VBlkResize, nearest", [&] { return VBlkResize(nullptr, mask, small, kResizeNearest); }},
      {"VBlkResize, bilinear", [&] { return VBlkResize(nullptr, mask, small, kResizeBilinear); }},
      {"VBlkResize, area", [&] { return VBlkResize(nullptr, mask, small, kResizeAreaMean); }},
      {"keloResizeBilinear", [&] { return keloResizeBilinear(frame_.get(), small_.get(), nullptr); }},
      {"keloResizeNearest", [&] { return keloResizeNearest(frame_.get(), small_.get(), nullptr); }},
      {"ozkResizeFix", [&] { return ozkResizeFix(frame_.get(), small_.get(), kFixBilinear); }},
      {"ozkResizeFix, area", [&] { return ozkResizeFix(gray_.get(), smallGray_.get(), kFixArea); }},
  });
}

TEST_F(OutOfMemory, Filters) {
  // The weights add up to 1, so filtering keeps the mask's overall level.
  constexpr float kKernel[] = {0.25f, 0.5f, 0.25f};
  VBLK* mask = mask_.get();
  expectReports({
      {"VBlkSmooth", [&] { return VBlkSmooth(nullptr, mask, outMask_.get(), 3, 0); }},
      {"VBlkSmooth_neon in place", [&] { return VBlkSmooth_neon(nullptr, mask, mask, 3); }},
      {"VBlkSmooth_neon_ext", [&] { return VBlkSmooth_neon_ext(nullptr, mask, mask, &kAll, outMask_.get(), 3); }},
      {"VImgSmooth", [&] { return VImgSmooth(nullptr, rgb_.get(), rgb_.get(), 3); }},
      {"VBlkFilter", [&] { return VBlkFilter(nullptr, mask, outMask_.get(), kKernel, 3); }},
      {"VGuidedfilter", [&] { return VGuidedfilter(gray_.get(), gray_.get(), gray_.get(), 9, 3, 0.01f); }},
      {"guided, fixed", [&] { return vozkGuidedfilter(gray_.get(), gray_.get(), gray_.get(), 9, 3, 0, 0.01f); }},
      {"guided, float", [&] { return vozkGuidedfilter(gray_.get(), gray_.get(), gray_.get(), 9, 3, 1, 0.01f); }},
      {"guided by colour", [&] { return guideFilter_neon(rgb_.get(), gray_.get(), gray_.get(), 9, 3, 0, 0.01f); }},
      {"VGuidedfilter_F32Blk",
       [&] {
         return VGuidedfilter_F32Blk(nullptr, floats_.get(), floats_.get(), mask, &kAll, outFloats_.get(), 9, 3, 0.01f);
       }},
      {"_Resize_Bilinear_F32_neon",
       [&] { return _Resize_Bilinear_F32_neon(nullptr, floats_.get(), smallFloats_.get()); }},
      {"_BoxBlurGrayRowsf32",
       [&] { return _BoxBlurGrayRowsf32(nullptr, floats_.get(), outFloats_.get(), 3, 0, kHeight); }},
      {"_vSmoothf32Radius1", [&] { return _vSmoothf32Radius1(nullptr, floats_.get(), outFloats_.get()); }},
      {"VFilter_NL_U8_Ext",
       [&] { return VFilter_NL_U8_Ext(nullptr, mask, &kMiddle, &kNoMargins, &kAll, mask, 4, 3, 10, 20); }},
      {"VFilter_SNL_U8_Ext",
       [&] { return VFilter_SNL_U8_Ext(nullptr, mask, &kMiddle, &kNoMargins, &kAll, mask, 8, 3, 10, 20); }},
      {"VGlobalSharpenBlock",
       [&] {
         // This function takes bare sample pointers and one pitch for both, so source and target
         // must be laid out alike; mask_ and outMask_ have the same size.
         return VGlobalSharpenBlock(nullptr, mask->pu8Data, outMask_.get()->pu8Data, mask->i32Pitch, &kMiddle, mask,
                                    &kAll, &kAll, 50);
       }},
      {"VBuildGaussPyramid_U8",
       [&] {
         // Starts as null in every round, so that the cleaning up below can tell whether a pyramid
         // was handed over at all.
         VImage* pyramid = nullptr;
         const int64_t result = VBuildGaussPyramid_U8(gray_.get(), &pyramid, 3);
         // Each of the three levels owns the memory behind its first plane, and the array of
         // levels is a block of its own. The levels go first, since their pointers are read from
         // the array.
         for (int i = 0; pyramid && i < 3; ++i) free(pyramid[i].ppu8Plane[0]);
         free(pyramid);
         return result;
       }},
  });
}

TEST_F(OutOfMemory, Masks) {
  VRECT face = kMiddle;
  const VFACERECTS faces = {&face, 1};
  uint32_t colour;
  VBLK *mask = mask_.get(), *small = smallMask_.get();
  // VMskFillBySeed answers with true for success, the opposite of what Call expects, so its result
  // is turned round.
  expectReports({
      {"VMskFillBySeed", [&] { return VMskFillBySeed(nullptr, mask, outMask_.get(), 0, 0, 0, 7) ? 0 : 1; }},
      {"VBlkDilate", [&] { return VBlkDilate(nullptr, mask, outMask_.get(), 2); }},
      {"VSkinMask_Bayes_YUV", [&] { return VSkinMask_Bayes_YUV(nullptr, frame_.get(), small); }},
      {"VSkinMask_Bayes_RGB", [&] { return VSkinMask_Bayes_RGB(nullptr, rgb_.get(), small); }},
      {"VGetAverSkinRGBByFaceRect", [&] { return VGetAverSkinRGBByFaceRect(nullptr, rgb_.get(), &faces, &colour); }},
  });
}

TEST_F(OutOfMemory, Warp) {
  // Room for 50 samples of the curve, as x, y pairs, and for one corner.
  int32_t samples[100], corner[2];
  expectReports({
      {"CurveByPoints", [&] { return CurveByPoints(nullptr, kPoints, 4, samples, 50); }},
      {"VCreateTriDelaunay",
       [&] {
         // The list is new in every round. Its indices are freed after the result is taken, and
         // free accepts the null that an untouched list still holds.
         VTRILIST triangles = {};
         const int64_t result = VCreateTriDelaunay(nullptr, kPoints, 4, &triangles);
         free(triangles.pi32Tri);
         return result;
       }},
      {"WarpInTriSeries",
       [&] {
         return WarpInTriSeries(nullptr, nullptr, kPoints, kMoved, 4, kTriangles, 2, frame_.get(), out_.get(), 0, 0);
       }},
      {"WarpInTriSeries_MultiThreads",
       [&] {
         return WarpInTriSeries_MultiThreads(nullptr, nullptr, kPoints, kMoved, 4, kTriangles, 2, frame_.get(),
                                             out_.get());
       }},
      {"CreateWarpedImgByTriSeries", withImage([&](VImage* image) {
         return CreateWarpedImgByTriSeries(nullptr, nullptr, kPoints, kMoved, 4, kTriangles, 2, frame_.get(), 0, image,
                                           corner);
       })},
      {"CreateWarpedMaskByTriSeries", withMask([&](VBLK* mask) {
         return CreateWarpedMaskByTriSeries(nullptr, nullptr, kPoints, kMoved, 4, kTriangles, 2, mask_.get(), 0, mask,
                                            corner);
       })},
      {"CreateWarpedMaskBy3Pts", withMask([&](VBLK* mask) {
         return CreateWarpedMaskBy3Pts(nullptr, kPoints, kMoved, mask_.get(), 0, mask, corner);
       })},
  });
}

TEST_F(OutOfMemory, Blend) {
  expectReports({
      {"VMergeImgTempl",
       [&] {
         return VMergeImgTempl(nullptr, nullptr, frame_.get(), paint_.get(), nullptr, 1, 50, kMergeAlpha, out_.get(),
                               4);
       }},
      {"VImgRebuild, nearest",
       [&] {
         // The same quarter picture stands for both small ones, so there is no difference between
         // them to carry over to the frame.
         return VImgRebuild(nullptr, frame_.get(), quarter_.get(), quarter_.get(), 0, kResizeNearest, out_.get(),
                            nullptr);
       }},
  });
}

TEST_F(OutOfMemory, Outline) {
  const testing::TempFolder folder;
  const std::string path = folder.file("outline.json");
  // The file is written before memory starts to fail. If that went wrong, loading would report an
  // error in the round without a failure too, so the test stops here.
  ASSERT_EQ(VSaveOutlinesToFile(nullptr, path.c_str(), &outlines_), 0);
  int32_t turn;
  // Makes the call for either loader, as both take a source text and an empty record. The lambda
  // copies the pointer, not the characters, so path has to live until expectReports returns.
  const auto load = [](auto function, const char* source) {
    return [=] {
      VOUTLINES outlines = {};
      const int64_t result = function(nullptr, source, &outlines);
      free(outlines.pptOutlines);
      return result;
    };
  };
  expectReports({
      {"VLoadOutlinesFromJsonStr", load(VLoadOutlinesFromJsonStr, kOutline)},
      {"VLoadOutlinesFromFile", load(VLoadOutlinesFromFile, path.c_str())},
      {"VGetRotateType_basedOutline", [&] { return VGetRotateType_basedOutline(&outlines_, kWidth, kHeight, &turn); }},
      {"VSegRot_BasedOutlineAndAngle",
       [&] { return VSegRot_BasedOutlineAndAngle(nullptr, frame_.get(), outMask_.get(), &outlines_, 0); }},
      {"VGuideMatting", [&] { return VGuideMatting(nullptr, frame_.get(), &outlines_, outMask_.get(), mask_.get()); }},
      {"VUpdateSkinSegMskByOutline",
       [&] {
         // mask_ starts as the portrait's skin. A mask that already covers the face is left alone
         // without allocating anything, so the test would find no memory to fail; an empty one
         // makes every round look for skin by its colour.
         fillPlane(mask_.plane(), 0);
         return VUpdateSkinSegMskByOutline(nullptr, mask_.get(), &outlines_, frame_.get(), kWidth, kHeight);
       }},
      {"VCombineSkinMsk",
       [&] { return VCombineSkinMsk(nullptr, mask_.get(), frame_.get(), &outlines_, outMask_.get()); }},
  });
}

TEST_F(OutOfMemory, Threads) {
  expectReports({{"vthreadpool_create", [] {
                    // Null is the one sign of failure that this function gives, so it becomes 1
                    // and any pool becomes 0. Destroying the pool inside the run keeps its threads
                    // from outliving the round.
                    vthreadpool_handle* pool = vthreadpool_create(3, 0, "test", 0);
                    vthreadpool_destroy(pool);
                    return pool ? 0 : 1;
                  }}});
}

}  // namespace
}  // namespace kelo
