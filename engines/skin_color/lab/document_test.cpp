/*
 * Checks that broken JSON, too many maps and a format name in lower case are refused, and what the
 * accepted documents leave in the record.
 */
#include "engines/skin_color/lab/document.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(Document, isRefusedWhenItAsksForMoreThanThereIs) {
  EXPECT_EQ(skinColorLabConfig().lightMaps, 1);
  SkinColorLabConfig config = {.lightMaps = 1};
  for (const char* text : {"{", R"({"SkinColorLab": {"Enable": true, "TemplNumber": 5}})",
                           R"({"SkinColorLab": {"Enable": true, "ImgFormat": "nv21"}})"})
    EXPECT_FALSE(parseSkinColorLab(text, config).ok()) << text;
  // The 1 that is kept here also shows that the three refusals before it didn't write to the
  // record.
  EXPECT_TRUE(parseSkinColorLab("{}", config).ok());
  EXPECT_EQ(config.lightMaps, 1);
  EXPECT_TRUE(parseSkinColorLab(R"({"SkinColorLab": {"Enable": false}})", config).ok());
  EXPECT_EQ(config.lightMaps, 0);
}

}  // namespace
}  // namespace kelo
