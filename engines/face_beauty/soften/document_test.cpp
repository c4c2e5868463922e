/*
 * Checks the soften's document in both directions: what is written reads back the same, fields
 * left out get their defaults, and invalid texts leave the record alone.
 */
#include "engines/face_beauty/soften/document.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/soften/parameters.h"

namespace kelo {
namespace {

TEST(SoftenDocument, writesAllThatItReads) {
  const SkinSoftenParam param = softenParamOf(80, {.bEnAdvancedOption = 1, .bEnableGPUProcess = 1}, 4000, 3000);
  const std::string document = writeSoftenDocument(param);
  SkinSoftenParam read;
  ASSERT_TRUE(readSoftenDocument(document.c_str(), read).ok()) << document;
  // Comparing the two texts covers every field that is written, also those not looked at one by
  // one below.
  EXPECT_EQ(writeSoftenDocument(read), document);
  EXPECT_TRUE(read.bEnableGpuPro && read.bUsingSkinMask);
  EXPECT_EQ(read.ImgFormat, SoftenFormat::kNV21);
  EXPECT_EQ(read.filterType, param.filterType);
  EXPECT_EQ(read.noiseLevel, param.noiseLevel);
  EXPECT_EQ(read.noiseLut, param.noiseLut);
  EXPECT_EQ(read.keyPoint[2], (std::array{208, 202})) << "is only carried along";
}

TEST(SoftenDocument, whatIsMissingIsOffAndListsStay) {
  SkinSoftenParam param;
  param.guideLevel = {5, 6};
  ASSERT_TRUE(readSoftenDocument(R"({"skinSoften": {"softenLevel": [3, 4]}})", param).ok());
  EXPECT_EQ(param.customPyramid, 1);
  // One level is in use, as customPyramid is missing, so only the 3 is taken; the second entry
  // keeps its 0 and the sum is 3.
  EXPECT_EQ(param.softenLevel[0] + param.softenLevel[1], 3) << "only of levels in use";
  EXPECT_EQ(param.guideLevel[1], 6);
  // Unlike lists, single values don't keep what the record held: these four start as NV21 and
  // true.
  EXPECT_EQ(param.ImgFormat, SoftenFormat::kRGB);
  EXPECT_FALSE(param.bUsingSkinMask || param.bUsingFacialMask || param.bUsingBackgroundMask);
}

TEST(SoftenDocument, damagedDocumentsChangeNothing) {
  SkinSoftenParam param = {.customPyramid = 7};
  // A text without the section is no error, unlike the ones below: broken syntax, level counts
  // outside 0 to 20, a name in the wrong case, and lists shorter than needed.
  EXPECT_TRUE(readSoftenDocument(R"({"other": 1})", param).ok());
  for (const char* text :
       {"", "{", R"({"skinSoften": {"customPyramid": 21}})", R"({"skinSoften": {"customPyramid": -1}})",
        R"({"skinSoften": {"customPyramid": 2, "filterType": ["NL_8", "nl_8"]}})",
        R"({"skinSoften": {"customPyramid": 3, "guideLevel": [1, 2]}})",
        R"({"skinSoften": {"customPyramid": 1, "noiseLut": [1]}})", R"({"skinSoften": {"ImgFormat": "nv21"}})"})
    EXPECT_EQ(readSoftenDocument(text, param), Status(Cause::kInvalid)) << text;
  EXPECT_EQ(param.customPyramid, 7);
}

}  // namespace
}  // namespace kelo
