/*
 * Checks the recorder from outside: parameters go in, and the JSON document and the files beside
 * it are read back from a temporary folder. The fixture switches dumps on and points the debugger
 * to that folder before a test builds its ParamRecorder, which reads the setting only in its
 * constructor. The tests then cover recording that is switched off, repeated calls, and counts or
 * pointers that promise more than there is.
 */
#include "fenx/param_recorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/vision.h"
#include "standins/properties/set_property.h"
#include "testing/guarded_image.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

class ParamRecorderTest : public ::testing::Test {
 protected:
  ParamRecorderTest() {
    switchDumps("1");
    oqe::DefaultEx::getDebugger()->setDumpPath(kDumpKey, folder_.path().c_str());
    oqe::DefaultEx::getDebugger()->setDumpFilePrefix(kDumpKey, "p");
    // Source and target share the pixels of picture_, which therefore has to live as long as
    // frame_ is used.
    frame_.srcImg = frame_.dstImg = VImage2VImageF(*picture_);
  }
  // The property is global to the process, so it is cleared here lest later tests start with dumps
  // on.
  ~ParamRecorderTest() override { switchDumps(nullptr); }

  static void switchDumps(const char* level) {
    // The property comes first and the debugger is told afterwards, so that it works with the new
    // level.
    setSystemProperty(kDumpKey, level);
    oqe::DefaultEx::getDebugger()->setDumpEnable(kDumpKey);
  }

  bool exists(const char* file) const { return std::filesystem::exists(folder_.file(file)); }
  bool has(const char* key) { return reader_.getNode(root_, key); }
  // The fallback tells a key that is absent from one whose text is empty; both occur in these
  // tests. The -99 below does the same for numbers.
  std::string text(const char* key) { return reader_.getStringSubData(root_, key, "missing"); }
  int32_t number(const char* key) { return reader_.getIntSubData(root_, key, -99); }
  // Whether the array has exactly so many numbers.
  bool holds(const char* key, int32_t count) {
    // Asking for count numbers has to succeed and asking for one more has to fail. The vector has
    // room for the larger request.
    std::vector<int32_t> values(count + 1);
    return reader_.getIntSubArray(root_, key, values.data(), count) == 0 &&
           reader_.getIntSubArray(root_, key, values.data(), count + 1) != 0;
  }

  // Records a frame and reads the document.
  void record(ParamRecorder& recorder) {
    // Recording a frame is what writes the file, so whatever a test recorded before it can be read
    // afterwards.
    recorder.recordParam(frame_);
    root_ = reader_.load(folder_.file("p_fenx_param.json").c_str());
    ASSERT_NE(root_, nullptr);
  }

  const testing::TempFolder folder_;
  testing::GuardedImage picture_{kPixelNV21, 16, 8};
  KeloFenxProcParam frame_ = {};
  oqe::JsonReader reader_;
  oqe::JsonNode* root_ = nullptr;
};

TEST_F(ParamRecorderTest, writesNothingWhileSwitchedOff) {
  // Level 2 does not include the parameters, and the recorder must be built after the switch to
  // notice it.
  switchDumps("2");
  ParamRecorder recorder;
  recorder.recordParam(frame_);
  EXPECT_TRUE(std::filesystem::is_empty(folder_.path()));
}

TEST_F(ParamRecorderTest, keepsTheLatestOfEachKind) {
  const uint8_t cpus[8] = {1, 1, 1, 1, 1, 1, 1, 0};
  KeloFenxCreateParam create = {};
  create.cpuMask = cpus;
  create.dumpPrefix = "p";
  ParamRecorder recorder;
  recorder.recordParam(create, {{}, "name", "build"});
  recorder.recordParam(KeloFenxInitParam{});
  frame_.isoValue = 100;
  record(recorder);
  frame_.isoValue = 200;
  record(recorder);

  EXPECT_EQ(text("createParam.cpuMask"), "11111110");
  // The path is null in the struct and is recorded as an empty text; the key itself remains.
  EXPECT_EQ(text("createParam.gtrConfPath"), "");
  EXPECT_EQ(text("createParam.dumpPrefix"), "p");
  EXPECT_EQ(text("createParam.algoVersion"), "name build");
  EXPECT_TRUE(has("initParam"));
  EXPECT_EQ(number("procParam.isoValue"), 200);
  EXPECT_TRUE(exists(text("procParam.srcImg.name").c_str()));
  for (const char* absent : {"companionIn", "companionOut", "beautyParams", "bokehParams", "gtrParams"})
    EXPECT_FALSE(has((std::string("procParam.") + absent).c_str())) << absent;
  std::ifstream file(folder_.file("p_fenx_param.json"));
  std::stringstream document;
  document << file.rdbuf();
  const std::string whole = document.str();
  // First and last occurrence agree only if the key stands in the document once, so the second
  // frame has replaced the first instead of being appended. That it is there at all is settled by
  // the isoValue above.
  EXPECT_EQ(whole.find("procParam"), whole.rfind("procParam"));
}

TEST_F(ParamRecorderTest, readsNoMoreThanTheCallerGave) {
  // The vector has exactly the numbers that kMaxFaces rectangles need. With a faceNum of 1000,
  // reading 4 * 1000 of them would run past its end.
  const std::vector<int32_t> rects(4 * kMaxFaces);
  frame_.faces = {rects.data(), 1000, nullptr};

  KeloFenxBeautyParams beauty = {};
  beauty.skinColorNum = 3;
  // Entry 1 is left at zero, so the expected "1 0 -2" also shows that entries without levels keep
  // their place.
  beauty.labSkinColor[0].skinColorMode = 1;
  beauty.labSkinColor[2].skinColorMode = -2;
  beauty.shapeNum = 12;
  // Index 9 is the last entry, so a shapeNum of 12 must end with this 5 and not go on.
  beauty.shape[9].chinLong = 5;
  beauty.makeupTemplate.eyeBrow = "brow.fmd";
  frame_.beautyParams = &beauty;

  KeloFenxGtrParams gtr = {};
  gtr.gtrParamNum = 31;
  gtr.gtrParam[29].hdNetParam.hdNetOutRatios[6] = 7;
  frame_.gtrParams = &gtr;

  // Five zero bytes are still a buffer and get a file; what counts is the pointer and the size,
  // not the content.
  const uint8_t spot[5] = {};
  KeloFenxBokehParams bokeh = {};
  bokeh.spotTemplet = {1, spot, sizeof spot};
  bokeh.spotData = {nullptr, 100};
  frame_.bokehParams = &bokeh;

  frame_.companionIn = frame_.srcImg;
  ParamRecorder recorder;
  record(recorder);
  EXPECT_TRUE(has("procParam.dstImg.colorSpace"));
  EXPECT_TRUE(exists(text("procParam.companionIn.name").c_str()));
  EXPECT_FALSE(has("procParam.companionIn.colorSpace"));
  EXPECT_EQ(number("procParam.faceInfos.faceNum"), 1000);
  EXPECT_TRUE(holds("procParam.faceInfos.faceRect", 4 * kMaxFaces));
  EXPECT_FALSE(has("procParam.faceInfos.faceRolls"));
  EXPECT_EQ(text("procParam.beautyParams.labSkinColor.skinColorMode"), "1 0 -2");
  EXPECT_EQ(text("procParam.beautyParams.shape.chinLong"), "0 0 0 0 0 0 0 0 0 5");
  EXPECT_EQ(text("procParam.beautyParams.makeup.blush"), "");
  EXPECT_EQ(text("procParam.beautyParams.makeupTemplate.eyeBrow"), "brow.fmd");
  EXPECT_EQ(text("procParam.gtrParams.gtrParam29.hdNetParam.hdNetOutRatios"), "0 0 0 0 0 0 7");
  EXPECT_FALSE(has("procParam.gtrParams.gtrParam30"));
  EXPECT_EQ(text("procParam.bokehParams.spotTemplateName"), "p_bokeh_spotTemplate.bin");
  EXPECT_TRUE(exists("p_bokeh_spotTemplate.bin"));
  EXPECT_EQ(text("procParam.bokehParams.spotData.name"), "");
}

TEST_F(ParamRecorderTest, boundsTheSamplesOfTheDepthStage) {
  // The counts lie above, within, at and below the bounds of the arrays. 200 is cut to 128, and
  // both 0 and -5 leave the arrays out.
  struct {
    int32_t given;
    int32_t recorded;
  } const cases[] = {{200, 128}, {3, 3}, {0, 0}, {-5, 0}};
  for (const auto& [given, recorded] : cases) {
    SCOPED_TRACE(given);
    KeloFenxSparseDepthParam depth = {};
    depth.mainImage = depth.auxImage = frame_.srcImg;
    depth.oisSlave.oisValidNum = depth.gyroMaster.gyroValidNum = given;
    std::ranges::fill(depth.calibInfo.calibPath, 'x');  // without a zero at its end
    // A new recorder for each case starts with an empty document, so the samples of one case can't
    // be found in the next.
    ParamRecorder recorder;
    recorder.recordParam(depth);
    // The depth stage alone writes no document; the frame recorded here brings it to the disk.
    record(recorder);
    EXPECT_EQ(number("sparseDepthParam.oisSlave.oisValidNum"), given);
    EXPECT_EQ(has("sparseDepthParam.oisSlave.oisPosY"), recorded > 0);
    EXPECT_EQ(has("sparseDepthParam.gyroMaster.gyroZ"), recorded > 0);
    EXPECT_EQ(holds("sparseDepthParam.oisSlave.oisTimestamp", recorded), recorded > 0);
    EXPECT_EQ(text("sparseDepthParam.calibInfo.calibPath"), std::string(256, 'x'));
    EXPECT_EQ(text("sparseDepthParam.calibData.name"), "");
  }
}

}  // namespace
}  // namespace kelo
