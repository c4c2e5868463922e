// Runs the tool as its users do, on a drawn portrait.
#include <gmock/gmock.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "standins/zapt/script_file.h"
#include "testing/temp_folder.h"
#include "tools/picture.h"

namespace kelo {
namespace {

using ::testing::HasSubstr;

// Members are made in the order of their declaration, which matters: script_ needs portrait_, and
// the paths need folder_. The constructor's body runs after them all, so it can write the photo. A
// test that wants other faces makes its own ScriptFile.
class FenxTool : public ::testing::Test {
 protected:
  FenxTool() { writePng(photo_, *portrait_.rgb); }

  std::string settings(const std::string& json) {
    const std::string path = folder_.file("settings.json");
    // The temporary stream closes at the end of this statement, so the text is written out before
    // the tool starts. Every call overwrites the same file.
    std::ofstream(path) << json;
    return path;
  }

  // Returns all that the tool writes, which are complaints. Without a picture, it has failed.
  std::string run(const std::string& arguments) {
    // A picture left by an earlier run would pass for this one's.
    std::filesystem::remove(result_);
    FILE* tool = popen((std::string(FENX_TOOL " ") + arguments + " 2>&1").c_str(), "r");
    std::string errors;
    // Lines over 255 characters come in pieces, which joined give the same text. Reading to the
    // end before pclose lets the tool finish writing.
    for (std::array<char, 256> line; fgets(line.data(), line.size(), tool);) errors += line.data();
    const bool failed = pclose(tool) != 0;
    EXPECT_TRUE(!failed || !errors.empty());
    // Exactly one of the two must hold: the tool failed, or it left a picture. This is checked in
    // each call, whatever else a test looks for.
    EXPECT_NE(failed, std::filesystem::exists(result_));
    return errors;
  }
  std::string process(const std::string& params) { return run(photo_ + " " + result_ + " --params " + params); }

  // With an odd width, the comparison of widths in the first test would notice a lost last column.
  testing::Portrait portrait_{301, 400};
  const zapt::ScriptFile script_{zapt::scriptOf(portrait_)};
  const testing::TempFolder folder_;
  const std::string photo_ = folder_.file("photo.png"), result_ = folder_.file("result.png");
};

TEST_F(FenxTool, RetouchesFacesWithTheSample) {
  EXPECT_EQ(process(SAMPLE), "");
  const OwnedImage result = readPicture(result_);
  ASSERT_EQ(result->i32Width, portrait_.rgb->i32Width);
  const OwnedImage before = frameOf(*portrait_.rgb), after = frameOf(*result);
  // The largest change in brightness within a part: the face has to change, while the top left
  // corner stays nearly as it was.
  const auto change = [&](const VRECT& part) {
    const auto luma = [&](const VImage& frame) { return plane(frame).part(part); };
    return testing::largestDifference(luma(*before), luma(*after));
  };
  EXPECT_GT(change(portrait_.faces().pRects[0]), 20);
  EXPECT_LT(change({0, 0, 30, 100}), 5);
}

class SampleLook : public FenxTool, public ::testing::WithParamInterface<const char*> {};

// No output means that each wish in the sample changed the picture, since the tool names those
// that didn't.
TEST_P(SampleLook, GetsAllThatItAsksFor) {
  EXPECT_EQ(process(std::filesystem::path(SAMPLE).parent_path() / (std::string(GetParam()) + ".json")), "");
}

INSTANTIATE_TEST_SUITE_P(FenxTool, SampleLook, ::testing::Values("natural", "day", "evening", "stage"),
                         [](const auto& look) { return std::string(look.param); });

TEST_F(FenxTool, SaysWhatItDidNotUnderstand) {
  struct Case {
    const char *json, *complaint;
  };
  // The last text is cut off after 16 bytes. Counted from 0, byte 16 is the first that is missing.
  for (const auto& [json, complaint] :
       {Case{R"({"beautyParam": {"BeautyParams": [{"eyeShin": 9}]}})", "BeautyParams[0].eyeShin is unknown"},
        Case{R"({"BeautyParams": [{"eyeShine": 9}]})", "BeautyParams is unknown"},
        Case{R"({"beautyParam": {"BeautyParams": [{"eyeShine": "9"}]}})", "must be a whole number, not \"9\""},
        Case{R"({"beautyParam": {"BeautyParams": [{"eyeShine": 900}]}})", "must be at most 100"},
        Case{R"({"bokehParam": {"aperture": 300}})", "bokehParam.aperture must be one of [0,95,"},
        Case{R"({"beautyParam": {"BeautyParams": [{"face": {"rect": {"x": 1}}}]}})", "face.rect lacks width"},
        Case{R"({"beautyParam": {"BeautyParams": []}})", "asks for nothing"},
        Case{R"({"beautyParam": )", "not JSON from byte 16 on"}})
    EXPECT_THAT(process(settings(json)), HasSubstr(complaint));
  EXPECT_THAT(process(folder_.file("none")), HasSubstr("cannot be read"));
  EXPECT_THAT(run(photo_ + " " + result_), HasSubstr("usage: "));
  EXPECT_THAT(run(photo_ + " " + folder_.file("result.jpg") + " --params " SAMPLE), HasSubstr("its name ends in .png"));
  EXPECT_THAT(run(photo_ + " " + folder_.file("none/result.png") + " --params " SAMPLE),
              HasSubstr("cannot be written"));
}

TEST_F(FenxTool, GivesEverybodyWhatNamesNoPlace) {
  testing::Portrait pair{1000, 500, {{{250, 250}, 200}, {{750, 250}, 200}}};
  const zapt::ScriptFile people{zapt::scriptOf(pair)};
  writePng(photo_, *pair.rgb);
  for (const char* wish : {R"("BeautyParams": [{"eyeShine": 60, "gtrParam": {"skinSoften": 25}}])",
                           R"("noseHigh": 100)", R"("mouthBulge": 100)", R"("chin": 100)"}) {
    EXPECT_EQ(process(settings(std::string(R"({"beautyParam": {)") + wish + "}}")), "");
    const OwnedImage result = readPicture(result_);
    // Each half holds one face. Rows are measured in bytes, three to a pixel, so the right half
    // starts at byte 1500 and is 1500 bytes wide.
    for (const int left : {0, 500})
      EXPECT_GT(testing::largestDifference(plane(*result).part(3 * left, 0, 1500, 500),
                                           plane(*pair.rgb).part(3 * left, 0, 1500, 500)),
                20)
          << wish << " at " << left;
  }
}

TEST_F(FenxTool, SaysWhatWasNotDoneAndDoesTheRest) {
  // Of two wishes for the only face, the second is for a face that isn't there.
  const std::string errors =
      process(settings(R"({"beautyParam": {"BeautyParams": [{"eyeShine": 80}, {"eyeShine": 70}]}})"));
  // The first wish takes the only face, so the second alone is idle; the result is still written
  // with the first one in it.
  EXPECT_THAT(errors, HasSubstr("BeautyParams[1].eyeShine changed nothing"));
  EXPECT_THAT(errors, Not(AnyOf(HasSubstr("BeautyParams[0]"), HasSubstr(" ms avg "))));
  EXPECT_FALSE(testing::samePixels(plane(*readPicture(result_)), plane(*portrait_.rgb)));
  EXPECT_THAT(process(settings(R"({"beautyParam": {"BeautyParams": [
                {"eyeShine": 80, "face": {"rect": {"x": 0, "y": 0, "width": 5, "height": 5}}}]}})")),
              AllOf(HasSubstr("BeautyParams[0].face.rect meets no face in the photo"), Not(HasSubstr("Min tier"))));
  // The retouch shows also before its levels join, of which that for pouches is 70 by itself.
  const std::string unpainted = settings(R"({"beautyParam": {
      "makeupParam": {"blush": {"intensity": 50}},
      "BeautyParams": [{"eyeBig": 50, "gtrParam": {"depouch": 70}}]}})");
  // eyeBig shows, so only the blush is reported, followed by the library's own reason. The line on
  // GL_EXT_YUV_target is one that the tool filters out.
  EXPECT_THAT(process(unpainted), AllOf(HasSubstr("makeupParam.blush changed nothing"),
                                        HasSubstr("blush changes nothing: it has no template"),
                                        Not(AnyOf(HasSubstr("BeautyParams"), HasSubstr("GL_EXT_YUV_target")))));
  // Neither may count as idle: an empty gtrParam still asks for the retouch, and depouch 0 differs
  // from the 70 that it has by itself.
  for (const char* retouch : {R"({"beautyParam": {"BeautyParams": [{"gtrParam": {}}]}})",
                              R"({"beautyParam": {"BeautyParams": [{"gtrParam": {"depouch": 0}}]}})"})
    EXPECT_EQ(process(settings(retouch)), "") << retouch;
  const zapt::ScriptFile nobody("");
  // The settings are those of the first test, so the complaint comes from the missing face alone.
  EXPECT_THAT(process(SAMPLE), HasSubstr("no face was found"));
}

}  // namespace
}  // namespace kelo
