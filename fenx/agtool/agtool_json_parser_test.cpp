/*
 * Runs parseAndApply and parseAGToolConfig over small texts and checks what they store. Apart from
 * the configuration test, the cases build an Applied from JSON and read its parameter, to see what
 * is handed over, or its block, which holds values even where the parameter has a null pointer.
 * The broken texts are derived from one good document with a fixed seed.
 */
#include "fenx/agtool/agtool_json_parser.h"

#include <gmock/gmock.h>

#include <array>
#include <bit>
#include <random>
#include <tuple>

#include "fenx/agtool/agtool_config.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using ::testing::EndsWith;

// Parses on construction and keeps the parameter together with the block it points into. The
// pointers in a copy would still lead to the first object's block, so use it in place.
struct Applied {
  explicit Applied(const std::string& json) {
    testing::LogCapture log;
    block.makeupBaseDir = "/makeup";
    parseAndApply(json, param, block);
  }
  KeloFenxProcParam param = {};
  AGToolParamBlock block;
};

// A document with these members for its only face.
std::string withFace(const std::string& members, const std::string& others = "") {
  // `others` goes in front of the list of faces and must bring its own trailing comma.
  return R"({"beautyParam": {)" + others + R"("BeautyParams": [{)" + members + "}]}}";
}

TEST(AGToolJson, emptyTextAsksForNothing) {
  // None of these has an object under a settings key, so no pointer is set and the face count
  // keeps its starting value of -1. isoValue and uiZoom are written whatever the text says.
  for (const char* text : {"", "{}", "[1]", "null", "{\"beautyParam\": 3}"}) {
    const Applied applied(text);
    EXPECT_EQ(applied.param.beautyParams, nullptr) << text;
    EXPECT_EQ(applied.param.bokehParams, nullptr) << text;
    EXPECT_EQ(applied.param.gtrParams, nullptr) << text;
    EXPECT_EQ(applied.param.faces.faceNum, -1) << text;
    EXPECT_EQ(applied.param.isoValue, 100) << text;
    EXPECT_EQ(applied.param.uiZoom, 1) << text;
  }
}

TEST(AGToolJson, settingsAreFoundInsideOtherTexts) {
  const std::string bare = R"({"bokehParam": {"aperture": 95}, "beautyParam": {"BeautyParams": [{"eyeShine": 7}]}})";
  // The byte-order mark comes before the opening brace, so the first text isn't taken for an
  // object. The keys are still found, because find() scans whatever text it has.
  for (const std::string& text :
       {"\xEF\xBB\xBF" + bare, R"({"version": 2, "settings": )" + bare + "}", "[" + bare + "]"}) {
    const Applied applied(text);
    EXPECT_EQ(applied.block.bokeh.intensity, 48) << text;
    EXPECT_EQ(applied.block.beauty.basicBeauty[0].eyeShine, 7) << text;
    EXPECT_NE(applied.param.beautyParams, nullptr) << text;
  }
}

TEST(AGToolJson, aperturesChooseTheBlur) {
  struct Case {
    const char* bokeh;
    int32_t intensity;
    bool blurs;
  };
  // 300 isn't in the table and keeps the default intensity of 17; a missing aperture gets the same
  // 17 from the entry for 280. The intensity is read from the block because an aperture of 0
  // leaves the parameter without a bokeh pointer.
  for (const Case& c : {Case{R"({"aperture": 0})", 0, false}, Case{R"({"aperture": 95})", 48, true},
                        Case{R"({"aperture": 300})", 17, true}, Case{R"({"spotType": 2})", 17, true}}) {
    const Applied applied(std::string(R"({"bokehParam": )") + c.bokeh + "}");
    EXPECT_EQ(applied.block.bokeh.intensity, c.intensity) << c.bokeh;
    EXPECT_EQ(applied.param.bokehParams != nullptr, c.blurs) << c.bokeh;
  }
}

TEST(AGToolJson, smallerAperturesBlurLess) {
  // Starts above the largest intensity, 48, so that the first comparison holds. The comparison is
  // strict, so two neighbouring apertures can't share an intensity.
  int32_t last = 100;
  for (const int aperture : {95, 140, 200, 280, 400, 560, 800, 1100, 1600}) {
    const Applied applied(R"({"bokehParam": {"aperture": )" + std::to_string(aperture) + "}}");
    EXPECT_LT(applied.block.bokeh.intensity, last) << aperture;
    last = applied.block.bokeh.intensity;
  }
}

TEST(AGToolJson, facesBringTheirPlaceAndLevels) {
  const Applied applied(withFace(
      R"("face": {"rect": {"x": 10, "y": 20, "width": 1000, "height": 500}, "roll": 0}, "faceThin": 30, "eyeDist": -101,
         "eyeShine": 70, "gtrParam": {"skinSoften": 60, "depouch": 20})"));
  const KeloFenxBeautyParams& beauty = *applied.param.beautyParams;
  EXPECT_EQ(applied.param.faces.faceNum, 1);
  EXPECT_EQ(applied.block.faceRects[0].right, 1010);
  EXPECT_EQ(beauty.shape[0].faceThin, 30);
  // -101 is one below the lowest value allowed, so the field keeps its 0 and doesn't become -100.
  EXPECT_EQ(beauty.shape[0].eyeDist, 0);
  EXPECT_EQ(beauty.basicBeauty[0].eyeShine, 70);
  EXPECT_EQ(beauty.basicBeautyNum, 1);
  EXPECT_EQ(beauty.skinColor, 50);
  const KeloFenxGtrParam& retouch = applied.param.gtrParams->gtrParam[0];
  EXPECT_EQ(retouch.faceNetParam.faceNetType, 2);
  EXPECT_EQ(retouch.faceNetParam.skinSoften, 60);
  EXPECT_EQ(retouch.faceNetParam.depouch, 20);
  EXPECT_EQ(retouch.faceNetParam.ratios.struFusionRatios[0], 20);
  // The text has no denasolabial, so this 50 comes from the defaults for tier 2.
  EXPECT_EQ(retouch.faceNetParam.ratios.struFusionRatios[2], 50);
  EXPECT_EQ(retouch.moleNetParam.score, 30);
}

// The size of each level is its place in the record.
TEST(AGToolJson, oneDocumentAsksForEverything) {
  const Applied applied(R"({
    "bokehParam": {"focusPt": {"x": 30, "y": 40}, "spotType": 5, "aperture": 140},
    "beautyParam": {
      "noseHigh": 1, "mouthBulge": -2, "chin": -3,
      "BeautyParams": [{
        "face": {"rect": {"x": 10, "y": 20, "width": 300, "height": 400}, "roll": 90},
        "faceCut": 1, "faceThin": 2, "eyeBig": 3, "eyeDist": -4, "noseThin": 5, "noseLong": -6, "mouthShape": -7,
        "chinLong": -8, "foreHead": -9, "wholeFaceThin": 10, "shortFace": 12, "cheekbones": 14, "philtrum": 15,
        "smallHead": 17, "eyeShine": 50,
        "gtrParam": {"moleRemoval": 1, "skinSoften": 2, "depouch": 3, "deblemish": 4, "denasolabial": 5}
      }],
      "makeupParam": {
        "style": "custom", "lightLip3D": {"intensity": 1}, "lightFaceWhole3D": {"intensity": 2},
        "bling": {"intensity": 3}, "irisSticker": {"intensity": 4, "template": "cute"}, "eyelight": {"intensity": 5},
        "makeupFacialStereo": {"intensity": 6}, "eyelash": {"intensity": 7}, "lipBeauty": {"intensity": 8},
        "eyelash3D": {"intensity": 9}, "eyeLine": {"intensity": 10}, "warp3D": {"intensity": 11},
        "blush": {"intensity": 12}, "eyeshadow": {"intensity": 13}, "eyeBrow": {"intensity": 14}
      }
    }})");
  const auto& [bokeh, beauty, gtr] = std::tie(*applied.param.bokehParams, *applied.param.beautyParams,
                                              applied.param.gtrParams->gtrParam[0].faceNetParam);
  EXPECT_THAT((std::array{bokeh.focusPtX, bokeh.focusPtY, bokeh.spotTemplet.spotShape, bokeh.intensity}),
              ElementsAre(30, 40, 5, 34));
  EXPECT_THAT((std::array{beauty.noseHigh, beauty.mouthBulge, beauty.chin}), ElementsAre(1, -2, -3));
  // The cast compiles only while the record has the size of twenty 32-bit values, so adding a
  // field there shows up here. The zeros are places that kShapeLevels doesn't fill, such as the
  // 11th and the 13th.
  EXPECT_THAT((std::bit_cast<std::array<int32_t, 20>>(beauty.shape[0])),
              ElementsAre(1, 2, 3, -4, 5, -6, -7, -8, -9, 10, 0, 12, 0, 14, 15, 0, 17, 0, 0, 0));
  EXPECT_EQ(beauty.basicBeauty[0].eyeShine, 50);
  EXPECT_THAT((std::array{gtr.moleRemoval, gtr.skinSoften, gtr.depouch, gtr.deblemish, gtr.ratios.struFusionRatios[2]}),
              ElementsAre(1, 2, 3, 4, 5));
  EXPECT_THAT((std::bit_cast<std::array<int32_t, 15>>(beauty.makeup[0])),
              ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 0));
  // The custom style brings no files, so this path can come from the named template alone.
  EXPECT_THAT(beauty.makeupTemplate.irisSticker, EndsWith("iris_cute.fmd"));
  EXPECT_EQ(applied.block.faceRolls[0], 90);
}

TEST(AGToolJson, facesWithoutAValidPlaceStandForAll) {
  // The x of the second rectangle is the largest 32-bit integer, so adding its width in 32 bits
  // would overflow.
  for (const char* rect :
       {R"({"x": 1, "y": 1, "width": 0, "height": 9})", R"({"x": 2147483647, "y": 1, "width": 9, "height": 9})"}) {
    const Applied applied(withFace(std::string(R"("eyeShine": 5, "face": {"rect": )") + rect + "}"));
    EXPECT_EQ(applied.param.faces.faceNum, -1) << rect;
    EXPECT_EQ(applied.block.gtr.gtrParam[0].faceNetParam.faceNetType, 3) << rect;
  }
  std::string eleven = R"({"beautyParam": {"BeautyParams": [)";
  // Eleven faces for ten slots: the last one must not be stored or counted.
  for (int i = 0; i < 11; ++i) eleven += R"({"eyeShine": 1}, )";
  EXPECT_EQ(Applied(eleven).block.beauty.basicBeautyNum, 10);  // the list needn't even be closed
}

TEST(AGToolJson, levelsStayInTheirObject) {
  // The second face has no eyeShine of its own, though later text does.
  const Applied applied(
      R"({"beautyParam": {"BeautyParams": [{"eyeShine": 10, "note": "}{\"eyeBig\": 9"}, {"eyeBig": 5}],
                        "other": {"eyeShine": 99}}})");
  EXPECT_EQ(applied.block.beauty.basicBeauty[0].eyeShine, 10);
  // The note of the first face is a string with brackets and an eyeBig key in it. Were it not
  // skipped as a whole, the face would end early or pick up the 9.
  EXPECT_EQ(applied.block.beauty.shape[0].eyeBig, 0);
  EXPECT_EQ(applied.block.beauty.basicBeauty[1].eyeShine, 0);
  EXPECT_EQ(applied.block.beauty.shape[1].eyeBig, 5);
  // The list of faces is found outside of its object, too.
  EXPECT_EQ(Applied(R"({"beautyParam": {}, "BeautyParams": [{"eyeShine": 3}]})").block.beauty.basicBeauty[0].eyeShine,
            3);
}

TEST(AGToolJson, featuresOfTheFaceNeedAShapedFace) {
  EXPECT_EQ(Applied(withFace("", R"("noseHigh": 20, )")).block.beauty.shape[0].eyeBig, 1);
  const Applied nothing(withFace(""));
  // One face is listed, but it asks for nothing, so the count goes from 1 back to 0.
  EXPECT_EQ(nothing.block.beauty.basicBeautyNum, 0);
  EXPECT_EQ(nothing.block.beauty.shapeNum, 0);
}

TEST(AGToolJson, makeupComesFromStylesAndNamedTemplates) {
  struct Case {
    const char* makeup;
    int32_t lip;
    const char *lipPath, *browPath;
  };
  // In the first case 150 is clamped to 100. The second gets its eyebrow file from the style,
  // though the text doesn't mention eyebrows. In the third the refused name leaves the lip path
  // empty and doesn't bring back the style's file.
  for (const Case& c :
       {Case{R"({"style": "custom", "lipBeauty": {"intensity": 150, "template": "matte"}})", 100,
             "/makeup/kelo_fmTemplate_lipcolor_matte.fmd", ""},
        Case{R"({"style": "tianla", "lipBeauty": {"intensity": -5}})", 0, "/makeup/kelo_fmTemplate_lipcolor_tianla.fmd",
             "/makeup/kelo_fmTemplate_eyebrow_tianlao.fmd"},
        Case{R"({"style": "keai", "lipBeauty": {"intensity": 5, "template": "../../etc/passwd"}})", 5, "",
             "/makeup/kelo_fmTemplate_eyebrow_keai.fmd"},
        Case{R"({"style": "babi", "lipBeauty": {"intensity": 5}})", 5, "", ""}}) {
    const Applied applied(std::string(R"({"beautyParam": {"makeupParam": )") + c.makeup + "}}");
    const KeloFenxBeautyParams& beauty = *applied.param.beautyParams;
    // No faces are listed, so the levels are copied to ten slots; the last of them is checked
    // next.
    EXPECT_EQ(beauty.makeupNum, 10) << c.makeup;
    EXPECT_EQ(beauty.makeup[9].lipBeauty, c.lip) << c.makeup;
    EXPECT_STREQ(beauty.makeupTemplate.lipBeauty, c.lipPath) << c.makeup;
    EXPECT_STREQ(beauty.makeupTemplate.eyeBrow, c.browPath) << c.makeup;
    EXPECT_STREQ(beauty.makeupTemplate.bling, "") << c.makeup;
  }
}

// Cuts, doubles and changes pieces of a good document; the sanitizers look on.
TEST(AGToolJson, brokenTextIsReadAsFarAsItGoes) {
  const std::string good =
      R"({"bokehParam": {"focusPt": {"x": 1, "y": 2}, "aperture": 95}, "beautyParam": {"noseHigh": 5, "BeautyParams": [
         {"face": {"rect": {"x": 1, "y": 2, "width": 300, "height": 400}, "roll": 90}, "eyeShine": 9,
          "gtrParam": {"skinSoften": 1}}], "makeupParam": {"style": "keai", "blush": {"intensity": 3, "template": "chun"}}}})";
  // With a fixed seed, a round that fails gets the same text on the next run.
  std::mt19937 random(9);
  for (int round = 0; round < 3000; ++round) {
    std::string text = good;
    for (int change = 0; change < 3; ++change) {
      const size_t at = random() % text.size();
      switch (random() % 3) {
        case 0:
          // Keeps at least one character, so that the modulo by text.size() in the next change
          // never divides by zero.
          text.resize(at + 1);
          break;
        case 1:
          text[at] = "{}[]\":\\,-9"[random() % 10];
          break;
        default:
          text.insert(at, text.substr(random() % text.size(), 20));
      }
    }
    const Applied applied(text);
    EXPECT_LE(applied.block.beauty.basicBeautyNum, 10);
  }
}

TEST(AGToolConfigFile, namesPathsAndFaceSizes) {
  // minFaces begins like minFace but must not be taken for it. Blanks around a path are cut off,
  // while the one inside it stays.
  const auto settings =
      parseAGToolConfig("<makeupBaseDir>\n /a b/c \t</makeupBaseDir><minFaces minWid=\"1\"/><minFace minWid=\"100\"/>");
  ASSERT_TRUE(settings);
  EXPECT_EQ(settings->makeupBaseDir, "/a b/c");
  EXPECT_EQ(settings->gtrConfPath, "");
  EXPECT_EQ(settings->faceTiers[0].minWid, 100);
  // The tag has no minHei, so the default remains beside the new minWid.
  EXPECT_EQ(settings->faceTiers[0].minHei, 160);
  EXPECT_EQ(settings->faceTiers[3].minWid, 1800);
  EXPECT_FALSE(parseAGToolConfig("<gtrConfPath>never closed"));
}

}  // namespace
}  // namespace kelo
