/*
 * Feeds the reader one text without the section, four that it must refuse and one that it must
 * accept, all into the same record.
 */
#include "engines/face_beauty/stereo/stereo_param.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(FacialStereoParam, readsItsTemplatesAndTheirLevels) {
  FacialStereoParam param = {2, {60, 60}};
  EXPECT_TRUE(readFacialStereoParam("{}", param).ok());
  for (const char* text : {"", R"({"FacialStereo": {"TemplNumber": 5}})",
                           R"({"FacialStereo": {"TemplNumber": 1, "MergeType": ["screen"]}})",
                           R"({"FacialStereo": {"ImgFormat": "NV12"}})"}) {
    EXPECT_EQ(readFacialStereoParam(text, param), Status(Cause::kInvalid)) << text;
    EXPECT_EQ(param.templNumber, 2);
  }
  // The section's name is found in lower case too, though a merge type in lower case was refused
  // above.
  EXPECT_TRUE(readFacialStereoParam(R"({"facialstereo": {"TemplNumber": 3, "MergeType": ["ALPHA", "SCREEN",
                                              "AlphaWithMean"], "MergeLevel": [10, 101], "ImgFormat": "RGB"}})",
                                    param)
                  .ok());
  // The third template has no level in the text and gets 0.
  EXPECT_EQ(param.mergeLevel, (std::array{10, 101, 0, 0}));
  EXPECT_FALSE(param.areLevelsValid());
  param.mergeLevel[1] = 100;
  EXPECT_TRUE(param.areLevelsValid());
}

}  // namespace
}  // namespace kelo
