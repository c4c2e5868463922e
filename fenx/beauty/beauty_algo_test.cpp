#include "fenx/beauty/beauty_algo.h"

#include <gmock/gmock.h>

#include "fenx/base/image_descriptor.h"
#include "fenx/beauty/skin_tone.h"
#include "phone/ct_lut.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// A portrait, with its face among the selected ones as the vision stage leaves it.
class BeautyTest : public ::testing::Test {
 protected:
  BeautyTest() {
    EXPECT_EQ(context_.acquireFaceBuffers(), kFenxOk);
    context_.selected = context_.detected;
    context_.selected.faceNum = 1;
    FaceEntry& face = context_.selected.faces[0];
    const VOUTLINES outlines = portrait_.outlines();
    face.faceRect = portrait_.faces().pRects[0];
    face.keyPointNum = outlines.iOutlineNumOneFace;
    for (int i = 0; i < face.keyPointNum; ++i)
      face.keyPoints[i] = {outlines.pptOutlines[2 * i], outlines.pptOutlines[2 * i + 1]};
    face.keyPointConfsNum = 10;
    std::fill_n(face.keyPointConfs, 10, 1.0f);
    params_.skinColor = 50;
    params_.basicBeautyNum = 1;
    create_.ability = kKFABasicBeauty;
  }

  // Runs one frame in place on the picture.
  int32_t run(BeautyAlgo& algo, VImage& image) {
    KeloFenxProcParam frame = {};
    frame.srcImg = frame.dstImg = VImage2VImageF(image);
    frame.beautyParams = &params_;
    int32_t result = algo.init(&frame);
    if (result == kFenxOk) result = algo.process(&frame);
    EXPECT_EQ(algo.deinit(), kFenxOk);
    return result;
  }

  testing::Portrait portrait_{300, 400};
  FenxContext context_{nullptr};
  KeloFenxCreateParam create_ = {};
  KeloFenxBeautyParams params_ = {};
};

TEST_F(BeautyTest, neutralSettingsChangeNothing) {
  BeautyAlgo algo(nullptr, context_);
  ASSERT_EQ(algo.create(&create_), kFenxOk);
  params_.skinWhiten = 4;
  GuardedImage image = portrait_.nv21(), original = portrait_.nv21();
  for (int frame = 0; frame < 2; ++frame) ASSERT_EQ(run(algo, *image), kFenxOk);
  EXPECT_TRUE(testing::samePixels(plane(*image, 0), plane(*original, 0)));
  EXPECT_TRUE(testing::samePixels(plane(*image, 1), plane(*original, 1)));
}

TEST_F(BeautyTest, skinToneNeedsItsTables) {
  testing::LogCapture log;
  BeautyAlgo algo(nullptr, context_);
  ASSERT_EQ(algo.create(&create_), kFenxOk);
  params_.skinWhiten = 100;
  context_.selected.faceNum = 0;  // the tone is for the whole frame
  GuardedImage original = portrait_.nv21(), untouched = portrait_.nv21(), white = portrait_.nv21();
  EXPECT_EQ(run(algo, *untouched), kFenxOk);
  EXPECT_TRUE(testing::samePixels(plane(*untouched), plane(*original)));
  EXPECT_EQ(log.count("processLUT failed"), 1);

  params_.lut = SKIN_TABLES;
  EXPECT_EQ(run(algo, *white), kFenxOk);
  const VRECT& face = context_.selected.faces[0].faceRect;
  const int x = (face.left + face.right) / 2, y = face.top + (face.bottom - face.top) / 4;
  EXPECT_GT(plane(*white).row(y)[x], plane(*original).row(y)[x] + 5);
  EXPECT_TRUE(white.intact());
}

TEST_F(BeautyTest, framesKeepTheirFormat) {
  params_.skinWhiten = 100;
  params_.lut = SKIN_TABLES;
  BeautyAlgo algo(nullptr, context_);
  ASSERT_EQ(algo.create(&create_), kFenxOk);
  GuardedImage nv21 = portrait_.nv21(), nv12 = portrait_.nv21();
  nv12->u32PixelArrayFormat = kPixelNV12;
  const auto swapPairs = [&] {
    const Plane chroma = plane(*nv12, 1);
    for (int y = 0; y < chroma.height; ++y)
      for (int x = 0; x < chroma.width; x += 2) std::swap(chroma.row(y)[x], chroma.row(y)[x + 1]);
  };
  swapPairs();
  ASSERT_EQ(run(algo, *nv21), kFenxOk);
  ASSERT_EQ(run(algo, *nv12), kFenxOk);
  swapPairs();
  EXPECT_TRUE(testing::samePixels(plane(*nv21, 0), plane(*nv12, 0)));
  EXPECT_TRUE(testing::samePixels(plane(*nv21, 1), plane(*nv12, 1)));
}

TEST_F(BeautyTest, tellsTheCallerOfEachFrame) {
  std::vector<uint32_t> events;
  context_.userData = &events;
  context_.callback = [](uint32_t event, const VImageF* image, uint32_t size, void* user) {
    EXPECT_EQ(size, sizeof *image);
    static_cast<std::vector<uint32_t>*>(user)->push_back(event);
  };
  BeautyAlgo algo(nullptr, context_);
  ASSERT_EQ(algo.create(&create_), kFenxOk);
  GuardedImage image = portrait_.nv21();
  ASSERT_EQ(run(algo, *image), kFenxOk);
  EXPECT_THAT(events, ::testing::ElementsAre(kFenxEventProcessed));
}

TEST_F(BeautyTest, refusesAbilitiesWithoutAModule) {
  testing::LogCapture log;
  BeautyAlgo algo(nullptr, context_);
  create_.ability = kKFAGtrMask;
  EXPECT_EQ(algo.create(&create_), kFenxBadArgument);
  create_.ability = kKFAMakeup;  // which has none yet
  EXPECT_EQ(algo.create(&create_), kFenxFailed);
  EXPECT_EQ(algo.destroy(), kFenxOk);
}

TEST_F(BeautyTest, recordsTellTheModulesOfTheFrame) {
  context_.selected.faceNum = 12;
  for (int i = 0; i < 12; ++i) context_.selected.faces[i] = context_.selected.faces[0];
  context_.selected.faces[0].keyPointNum = 127;
  params_.basicBeautyNum = 11;
  params_.makeupNum = 1;
  params_.makeup[0].eyeBrighten = 1;
  for (auto& levels : params_.basicBeauty) levels = {.eyeShine = 30, .eyeClarity = 0, .irisShine = 20};
  params_.skinColorNum = 1;
  params_.labSkinColor[0].targetS = 25;

  const auto record = std::make_unique<BeautyInitParam>();
  record->fill(VImageF{}, context_, params_);
  EXPECT_EQ(record->faces.iFaceNum, 10);
  EXPECT_EQ(record->outlinesA.record().iOutlineNumOneFace, 103);
  EXPECT_EQ(record->outlinesB.record().iOutlineNumOneFace, 127);
  EXPECT_EQ(record->basicNum, 10);
  EXPECT_EQ(record->basic[0].bEnableEyeShine, 0);  // the makeup does it
  EXPECT_EQ(record->basic[0].bEnableIrisShine, 0);
  EXPECT_EQ(record->basic[1].bEnableEyeShine, 1);
  EXPECT_EQ(record->basic[1].iIrisShineLevel, 20);
  EXPECT_FLOAT_EQ(record->skinColor[0].fTargetS, 0.25f);
}

TEST(SkinTone, levelsLeadFromNeutralToTheTables) {
  oqe::FileReader file(SKIN_TABLES);
  const KeloFenxBufferData tables = {file.getData(), static_cast<int32_t>(file.getSize())};
  GuardedImage gray(kPixelNV21, 16, 2);
  const auto toned = [&](int whiten, int color) {
    gray.fill(0, 120).fill(1, 128);
    const VImageF image = VImage2VImageF(*gray);
    EXPECT_EQ(BeautyLUT::process(tables, image, image, whiten, color), kFenxOk);
    return std::pair(plane(*gray, 0).row(0)[0], plane(*gray, 1).row(0)[0]);  // luma, V
  };
  EXPECT_NEAR(toned(5, 50).first, 120, 1);
  EXPECT_GT(toned(50, 50).first, 125);
  EXPECT_GT(toned(100, 50).first, toned(50, 50).first);
  EXPECT_NEAR(toned(0, 43).second, 128, 1);
  EXPECT_LT(toned(0, 0).second, 127);    // cooler
  EXPECT_GT(toned(0, 100).second, 129);  // warmer
  testing::LogCapture log;
  EXPECT_EQ(BeautyLUT::process({tables.data, tables.size - 1}, {}, {}, 100, 50), kFenxWrongState);
}

}  // namespace
}  // namespace kelo
