/*
 * Sends a small Param through writeParam() and readParam() by way of the exchange() below. The
 * tests cover a round trip, missing fields with their defaults, and documents that must be refused
 * without a trace in the Param.
 */
#include "engines/face_beauty/common/param_document.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

// The values are places in kFilterNames, so kNL8 = 2 is written as "NL_8".
enum class Filter : uint8_t { kNone, kNL4, kNL8 };

struct Param {
  bool isOn = false;
  int32_t count = 2;
  float share = 0;
  Filter filter = Filter::kNL4;
  std::string path;
  std::array<int32_t, 4> levels = {1, 2, 3, 4};
  std::array<Filter, 4> filters = {};
  std::array<std::array<int32_t, 2>, 2> points = {};

  bool operator==(const Param&) const = default;
};

template <class Fields>
bool exchange(Fields& fields, Param& param) {
  // The count is checked before the lists, since first(count) must not go beyond their 4 entries.
  // Some defaults differ from those in Param, which shows which of the two was used.
  return fields.value("on", param.isOn) && fields.value("count", param.count, 1) && param.count <= 4 &&
         fields.value("share", param.share, 0.5f) && fields.name("filter", kFilterNames, param.filter) &&
         fields.text("path", param.path) && fields.list("levels", std::span(param.levels).first(param.count)) &&
         fields.names("filters", kFilterNames, std::span(param.filters).first(param.count)) &&
         fields.points("points", param.points);
}

TEST(ParamDocument, whatIsWrittenIsReadAgain) {
  // Three entries of each list are written. The fourth ones are equal only because they have
  // Param's own defaults here.
  const Param written = {true,
                         3,
                         25,
                         Filter::kNL8,
                         "a \"b\"",
                         {7, 8, 9, 4},
                         {Filter::kNL4, Filter::kNone, Filter::kNL8},
                         {{{1, 2}, {3, -4}}}};
  Param read;
  const std::string document = writeParam("some", written);
  ASSERT_TRUE(readParam(document.c_str(), "some", read).ok()) << document;
  EXPECT_TRUE(read == written) << document;
}

TEST(ParamDocument, whatIsMissingHasItsDefaultAndListsStay) {
  Param param = {.isOn = true, .count = 3, .path = "x"};
  EXPECT_TRUE(readParam(R"({"other": {}})", "some", param).ok());
  EXPECT_TRUE(param == (Param{.isOn = true, .count = 3, .path = "x"}));
  // Keys match in any case. The missing count becomes 1, so 9 replaces the first level and 8 is
  // ignored; the path, which is missing too, stays.
  EXPECT_TRUE(readParam(R"({"SOME": {"Levels": [9, 8]}})", "some", param).ok());
  EXPECT_TRUE(param ==
              (Param{.count = 1, .share = 0.5f, .filter = Filter::kNone, .path = "x", .levels = {9, 2, 3, 4}}));
}

TEST(ParamDocument, whatDoesNotFitChangesNothing) {
  // In turn: no document, a damaged one, a count above 4, too few levels, a name in the wrong
  // case, a number for a name, and a point with one coordinate. In the third, "on" is read before
  // the count fails, yet must not reach param.
  for (const char* text : {"", "{", R"({"some": {"on": true, "count": 5}})", R"({"some": {"count": 2, "levels": [1]}})",
                           R"({"some": {"filter": "nl_8"}})", R"({"some": {"count": 2, "filters": ["NL_8", 3]}})",
                           R"({"some": {"points": [[1, 2], [3]]}})"}) {
    Param param;
    EXPECT_EQ(readParam(text, "some", param), Status(Cause::kInvalid)) << text;
    EXPECT_TRUE(param == Param()) << text;
  }
}

}  // namespace
}  // namespace kelo
