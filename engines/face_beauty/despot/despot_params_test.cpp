/*
 * Checks the parameters that come out for given levels, switches, documents and confidences,
 * without running despot itself. The expected numbers follow from the built-in documents, where
 * the contrast threshold is 2 for the thorough search and 10 for the fast one, so changing those
 * documents means changing these tests.
 */
#include "engines/face_beauty/despot/despot_params.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(DespotParams, aLowerLevelAsksForMoreContrast) {
  EXPECT_EQ(despotParamFor({}, 100, {}).spotMeanDifTh, (PerClass<int32_t>{2, 2, 2}));
  // The blend gives 248 / 100, which integer division cuts to 2, the same as at level 100.
  EXPECT_EQ(despotParamFor({}, 99, {}).spotMeanDifTh, (PerClass<int32_t>{2, 2, 2}));
  EXPECT_EQ(despotParamFor({}, 50, {}).spotMeanDifTh, (PerClass<int32_t>{26, 26, 26}));
  EXPECT_EQ(despotParamFor({}, 0, {}).spotMeanDifTh, (PerClass<int32_t>{50, 50, 50}));
}

TEST(DespotParams, theFirstFaceSaysForAllHowQuicklySpotsAreFound) {
  const struct {
    AdvancedDespotParam first;
    int threshold;
    bool fast;
  } kCases[] = {{{}, 2, false},
                {{.bOptPerformance = 1}, 10, false},
                {{.bEnAdvancedOption = 1, .bOptPerformance = 1}, 10, true},
                {{.bEnAdvancedOption = 1, .bOptPerformance = 2}, 10, false}};
  for (const auto& [first, threshold, fast] : kCases) {
    // The face itself asks for speed in each case, which must have no effect: only the settings
    // passed as first decide.
    const DespotParam param = despotParamFor({.bEnAdvancedOption = 1, .bOptPerformance = 1}, 100, first);
    EXPECT_EQ(param.spotMeanDifTh[0], threshold);
    EXPECT_EQ(param.bOptPerformance, fast);
  }
}

TEST(DespotParams, onlyRealSwitchesReplaceTheDocuments) {
  // The 2 is no switch value and is ignored, whereas the unset bDespotDeBlacknevus is 0 and does
  // turn the removal off.
  const AdvancedDespotParam advanced = {.bEnAdvancedOption = 1, .bDespotProtectTilak = 2, .bDespotProtectfreckle = 1};
  EXPECT_FALSE(despotParamFor(advanced, 100, {}).bDespotProtectTilak);
  EXPECT_TRUE(despotParamFor(advanced, 100, {}).bDespotProtectfreckle);
  EXPECT_FALSE(despotParamFor(advanced, 100, {}).bDespotDeBlacknevus);
  AdvancedDespotParam off = advanced;
  off.bEnAdvancedOption = 0;
  EXPECT_TRUE(despotParamFor(off, 100, {}).bDespotDeBlacknevus);
}

TEST(DespotParams, refusesWhatDoesntFit) {
  DespotParam param;
  // Differs from the default of 400, so it shows whether a call replaced the record.
  param.nevusMinSize = 7;
  EXPECT_TRUE(readDespotParam("{}", param).ok());
  for (const char* text : {"", R"({"deSpot": {"spotMaxSize": [1, 2]}})", R"({"deSpot": {"spotWHRatio": [1, 2, 3, 4]}})",
                           R"({"deSpot": {"boxFilterR": 64}})"}) {
    EXPECT_FALSE(readDespotParam(text, param).ok()) << text;
    EXPECT_EQ(param.nevusMinSize, 7);
  }
  EXPECT_TRUE(readDespotParam(R"({"deSpot": {"spotMaxSize": [1, 2, 3]}})", param).ok());
  EXPECT_EQ(param.spotMaxSize[1], 2);
  // A successful read replaces the whole record, so the 7 gives way to the default although the
  // document doesn't name this key.
  EXPECT_EQ(param.nevusMinSize, DespotParam().nevusMinSize);
  for (const auto& [text, levels] : {std::pair("1", 2), {"3", 3}, {"9", 5}, {"-1", 5}}) {
    const std::string document = std::string(R"({"deSpot": {"pyramidLevel": )") + text + "}}";
    EXPECT_TRUE(readDespotParam(document.c_str(), param).ok());
    EXPECT_EQ(param.pyramidLevel, levels) << text;
  }
}

TEST(DespotParams, doubtfulFacesLoseOnlySmallSpots) {
  // At 0.06 the share is 0.01 / 0.45, and 500 shrinks to 11. The two finer classes keep their
  // sizes.
  for (const auto& [confidence, largest] : {std::pair(0.9f, 500), {0.3f, 277}, {0.06f, 11}}) {
    DespotParam param;
    param.spotMaxSize.fill(500);
    limitSpots(confidence, param);
    EXPECT_EQ(param.spotMaxSize, (PerClass<int32_t>{500, 500, largest}));
  }
}

}  // namespace
}  // namespace kelo
