/*
 * Parses one small document and checks lookups, fallbacks and the all-or-nothing list read, then
 * texts that give no root.
 */
#include "imagelib/base/json_document.h"

#include <gmock/gmock.h>

namespace kelo {
namespace {

using ::testing::ElementsAre;

TEST(JsonDocument, readsOnlyWhatIsThereAndFits) {
  const JsonDocument document(R"({"Soften": {"enable": true, "level": 70, "share": 0.5, "name": "NL_8",
                                             "radius": [3, 4], "odd": [3, "4"]}})");
  const JsonValue soften = document.root()["soften"];
  ASSERT_TRUE(soften);
  // The document spells it "enable", so this covers the case of keys as well as true counting as
  // 1.
  EXPECT_EQ(soften["Enable"].number(), 1);
  EXPECT_EQ(soften["level"].number(), 70);
  EXPECT_EQ(soften["share"].real(), 0.5);
  EXPECT_EQ(soften["name"].text(), "NL_8");
  EXPECT_EQ(soften["name"].number(5), 5);
  EXPECT_EQ(soften["missing"]["deeper"].number(6), 6);

  std::array<int32_t, 2> two = {1, 2};
  std::array<int32_t, 3> three = {1, 2, 3};
  // The count fits here but the second item is a string; a reader that wrote as it went would
  // leave 3 in two[0].
  EXPECT_FALSE(soften["odd"].read(two));
  EXPECT_FALSE(soften["radius"].read(three));
  EXPECT_THAT(two, ElementsAre(1, 2));
  EXPECT_TRUE(soften["radius"].read(two));
  EXPECT_THAT(two, ElementsAre(3, 4));
  for (const char* text : {static_cast<const char*>(nullptr), "", "{\"a\": "}) EXPECT_FALSE(JsonDocument(text).root());
}

}  // namespace
}  // namespace kelo
