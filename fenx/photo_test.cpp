// Real photos through the main interface: what reaches the algorithm objects. Places were read off by eye.
#include <gtest/gtest.h>

#include <algorithm>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/testing/fake_algos.h"
#include "kelo/color.h"
#include "standins/properties/set_property.h"
#include "testing/new_image.h"
#include "testing/temp_folder.h"
#include "tools/picture.h"

namespace kelo {
namespace {

OwnedImage photo() {
  OwnedImage rgb = readPicture(PORTRAIT_PHOTO);
  OwnedImage frame = testing::newImage(rgb->i32Width, rgb->i32Height, kPixelNV21);
  VImgFmtTransfer(rgb.get(), frame.get());
  return frame;
}

// The frame mirrored, so that its face lies elsewhere.
OwnedImage mirrored(const VImage& frame) {
  // Both planes are mirrored row by row, each in units that keep a pixel whole.
  OwnedImage mirror = testing::newImage(frame.i32Width, frame.i32Height, kPixelNV21);
  for (int y = 0; y < frame.i32Height; ++y)
    std::reverse_copy(plane(frame).row(y), plane(frame).row(y) + frame.i32Width, plane(*mirror).row(y));
  for (int y = 0; y < frame.i32Height / 2; ++y) {
    // A chroma row holds pairs of bytes. Reversing it in units of 16 bits moves each pair as one,
    // so the order within it stays; reversed byte by byte, the two chroma channels would change
    // places.
    const auto* from = reinterpret_cast<const uint16_t*>(plane(frame, 1).row(y));
    std::reverse_copy(from, from + frame.i32Width / 2, reinterpret_cast<uint16_t*>(plane(*mirror, 1).row(y)));
  }
  return mirror;
}

int sample(const Mask& mask, int x, int y, const VImage& frame) {
  // Scales a place in the frame to the mask, which may have another size. Multiplying before
  // dividing keeps the precision: for a mask 256 wide and a frame 512 wide, x = 225 reads column
  // 112, whereas 256 / 512 first would give 0.
  return mask.samples.row(y * mask.samples.height / frame.i32Height)[x * mask.samples.width / frame.i32Width];
}

class FenxPhoto : public ::testing::Test {
 protected:
  // The fake objects have to be in place before start() creates a handle. They outlive it too,
  // since the destructor's body destroys the handle before algos_ goes.
  FenxPhoto() { testing::fakeAlgos = &algos_; }
  ~FenxPhoto() override { EXPECT_EQ(keloFenxDestroy(handle_), kFenxOk); }

  void start(const char* dumpPath = nullptr, uint32_t makeup = kKFAMakeup) {
    // A test may start more than once, with other abilities or folders; the former handle is
    // released first.
    if (handle_) keloFenxDestroy(handle_);
    const KeloFenxCreateParam create = {
        .dumpPath = dumpPath, .dumpPrefix = "p", .logLevel = 1, .ability = kKFABasicBeauty | makeup | kKFABokehMask};
    const KeloFenxInitParam init = {};
    handle_ = keloFenxCreate(&create);
    ASSERT_EQ(keloFenxInit(handle_, &init), kFenxOk);
  }

  void process(const VImage& frame) {
    KeloFenxProcParam param = {.srcImg = VImage2VImageF(frame), .uiZoom = 1};
    param.dstImg = param.srcImg;
    // No rectangles are given. The tests still expect one wanted face, the one that is found in
    // the picture.
    param.faces.faceNum = -1;
    EXPECT_EQ(keloFenxProcess(handle_, &param), kFenxOk);
  }

  testing::FakeAlgos algos_;
  void* handle_ = nullptr;
};

TEST_F(FenxPhoto, eachFramesFacesAndMasksReachTheAlgorithmObjects) {
  start();
  const OwnedImage upright = photo(), mirror = mirrored(*upright);
  const int width = upright->i32Width;
  // The upright frame comes again after the mirrored one, so results kept from an earlier frame
  // would show in either direction.
  for (const bool isMirror : {false, true, false}) {
    SCOPED_TRACE(isMirror);
    const VImage& frame = isMirror ? *mirror : *upright;
    // Places are given for the upright photo. In the mirror, column x becomes width - 1 - x, so
    // column 0 is the last one.
    const auto column = [&](int x) { return isMirror ? width - 1 - x : x; };
    int looks = 0;
    algos_.onProcess = [&](const KeloFenxProcParam&, const FenxContext& context) {
      ++looks;
      ASSERT_EQ(context.vision->wanted, 1);
      const Face& face = context.vision->faces[0];
      constexpr int kNoseTip = 102;
      EXPECT_NEAR(face.points[kNoseTip].x, column(225), 4);
      EXPECT_NEAR(face.points[kNoseTip].y, 128, 4);
      EXPECT_TRUE(face.lips);
      EXPECT_TRUE(context.vision->mask(kSegMatting));
      struct Part {
        const char* name;
        int x, y, skin, hair, body;
      };
      // The body mask is expected to be 255 on the backdrop and 0 on nose and hair, the opposite
      // of what its name suggests.
      for (const Part& part :
           {Part{"nose", 222, 120, 255, 0, 0}, {"hair", 230, 40, 0, 255, 0}, {"backdrop", 340, 60, 0, 0, 255}}) {
        SCOPED_TRACE(part.name);
        const auto at = [&](SegmentationType type) {
          return sample(context.vision->mask(type), column(part.x), part.y, frame);
        };
        EXPECT_NEAR(at(kSegSkin), part.skin, 25);
        EXPECT_NEAR(at(kSegHair), part.hair, 25);
        EXPECT_EQ(at(kSegBody), part.body);
      }
    };
    process(frame);
    // Without this count the test would pass even if the callback, which holds the checks, had
    // never been called.
    EXPECT_EQ(looks, 2);  // beauty and blur
  }

  start(nullptr, 0);
  // The callback is replaced before the next frame because the old one refers to variables of the
  // loop, which no longer exist.
  algos_.onProcess = [&](const KeloFenxProcParam&, const FenxContext& context) {
    EXPECT_FALSE(context.vision->faces[0].lips) << "nobody but makeup reads them";
  };
  process(*upright);
}

TEST_F(FenxPhoto, aCaptureWhoseFrameNeverCameLeavesTheNextNothing) {
  start();
  const OwnedImage upright = photo(), mirror = mirrored(*upright);
  // Two depth stages run with no frame processed in between: the first belongs to a capture that
  // was given up, the second to the mirrored picture processed below. A face left over from the
  // first would have its nose at 225 instead of width - 1 - 225.
  for (const VImage* picture : {upright.get(), mirror.get()}) {
    const VImageF image = VImage2VImageF(*picture);
    const KeloFenxSparseDepthParam pair = {sizeof pair, kFenxStageSparseDepth, image, image};
    EXPECT_EQ(keloFenxRunStage(handle_, kFenxStageSparseDepth, &pair), kFenxOk);
  }
  algos_.onProcess = [&](const KeloFenxProcParam&, const FenxContext& context) {
    ASSERT_EQ(context.vision->wanted, 1);
    EXPECT_NEAR(context.vision->faces[0].points[102].x, mirror->i32Width - 1 - 225, 4) << "the nose's tip";
  };
  process(*mirror);
}

TEST_F(FenxPhoto, storedResultsTakeThePlaceOfTheVisionStage) {
  const testing::TempFolder folder;
  std::vector<VRECT> rects;
  algos_.onProcess = [&](const KeloFenxProcParam&, const FenxContext& context) {
    ASSERT_EQ(context.vision->wanted, 1);
    rects.push_back(context.vision->faces[0].box);
  };
  // Level 2 makes the first run leave its vision results in the folder, as p_fenx_zapt_res.json
  // with the prefix that start() sets. The property is cleared before the second run, which reads
  // them.
  setSystemProperty(kDumpKey, "2");
  start(folder.path().c_str());
  process(*photo());
  setSystemProperty(kDumpKey, nullptr);

  start(folder.path().c_str());
  ASSERT_EQ(keloFenxSetParam(handle_, kFenxKeyVisionResults, folder.file("p_fenx_zapt_res.json").c_str()), kFenxOk);
  OwnedImage blank = photo();
  // The picture is emptied, so a face can come only from the stored results.
  VImgSet(blank.get(), 0);
  process(*blank);
  // Two frames, each of which reaches two algorithm objects, make four rectangles. The first is
  // from the real photo and the last from the stored results.
  ASSERT_EQ(rects.size(), 4u);
  EXPECT_EQ(rects.front().left, rects.back().left);
}

}  // namespace
}  // namespace kelo
