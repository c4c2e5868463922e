/*
 * Saves outlines and loads them back, then feeds the loaders broken documents, occupied records
 * and unusable files. Besides the result codes, the tests check what a failed call leaves in the
 * record: no faces counted, and a caller's own points untouched. All calls pass a null pool, and
 * LoadedOutline frees what they allocate.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "imagelib/base/result.h"
#include "kelo/outline.h"
#include "testing/log_capture.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::ElementsAreArray;
using ::testing::HasSubstr;

struct LoadedOutline : VOUTLINES {
  // Zeroed, because the loaders refuse a record whose points are not null.
  LoadedOutline() : VOUTLINES{} {}
  ~LoadedOutline() { free(pptOutlines); }
  std::vector<int32_t> points() const { return {pptOutlines, pptOutlines + 2 * iOutlineNumOneFace}; }
};

TEST(OutlineFile, KeepsTheFirstFace) {
  const testing::TempFolder folder;
  const std::string path = folder.file("face.json");
  // Two faces of three points. The negative and the largest 32-bit number must survive the way
  // through text, and the last six numbers must be gone after loading.
  int32_t points[] = {10, 20, 11, -22, 2147483647, 0, 1, 2, 3, 4, 5, 6};
  const VOUTLINES two = {.pptOutlines = points, .iOutlineNumOneFace = 3, .iFacesNum = 2};
  ASSERT_EQ(VSaveOutlinesToFile(nullptr, path.c_str(), &two), kOk);
  for (auto* load : {VLoadOutlinesFromFile, VLoadOutlinesFromJsonFile}) {
    LoadedOutline outline;
    ASSERT_EQ(load(nullptr, path.c_str(), &outline), kOk);
    EXPECT_EQ(outline.iFacesNum, 1);
    EXPECT_THAT(outline.points(), ElementsAreArray(points, 6));
  }
}

TEST(OutlineFile, RefusesWhatIsNoOutline) {
  // The last two documents are answered as failed allocations: their "Num" reads as 0, once as a
  // number and once because it is a string. In the others the text, the number or a pair is
  // unusable.
  const struct {
    const char* text;
    int64_t result;
  } documents[] = {
      {"", kInvalidValue},
      {"{\"Num\": 2, \"Pts\": [[1, 2], [3, 4]", kInvalidValue},
      {"[1, 2]", kInvalidValue},
      {"{\"Pts\": [[1, 2]]}", kInvalidValue},
      {"{\"Num\": 2}", kInvalidValue},
      {"{\"Num\": 3, \"Pts\": [[1, 2], [3, 4]]}", kInvalidValue},
      {"{\"Num\": 2000000000, \"Pts\": [[1, 2]]}", kInvalidValue},
      {"{\"Num\": 2, \"Pts\": [[1, 2], [3]]}", kInvalidValue},
      {"{\"Num\": 2, \"Pts\": [[1, 2], 3]}", kInvalidValue},
      {"{\"Num\": 1, \"Pts\": [[\"1\", 2]]}", kInvalidValue},
      {"{\"Num\": 0, \"Pts\": []}", kOutOfMemory},
      {"{\"Num\": \"2\", \"Pts\": [[1, 2], [3, 4]]}", kOutOfMemory},
  };
  const testing::LogCapture log;
  for (const auto& document : documents) {
    SCOPED_TRACE(document.text);
    LoadedOutline outline;
    EXPECT_EQ(VLoadOutlinesFromJsonStr(nullptr, document.text, &outline), document.result);
    // Holds even where points were allocated before the bad pair was met, since the count is set
    // after the last pair.
    EXPECT_EQ(outline.iFacesNum, 0);
  }
}

TEST(OutlineFile, KeepsTheCallersPoints) {
  const testing::LogCapture log;
  int32_t points[] = {7, 7};
  // A plain record, as LoadedOutline would try to free this array.
  VOUTLINES outline = {.pptOutlines = points, .iOutlineNumOneFace = 1};
  EXPECT_EQ(VLoadOutlinesFromJsonStr(nullptr, "{\"Num\": 2, \"Pts\": [[1, 2], [3, 4]]}", &outline), kOutOfMemory);
  EXPECT_EQ(outline.pptOutlines, points);
  EXPECT_EQ(outline.iOutlineNumOneFace, 1);
  EXPECT_EQ(points[0], 7);
}

TEST(OutlineFile, ReportsFilesThatDoNotOpenOrHoldNothing) {
  const testing::LogCapture log;
  const testing::TempFolder folder;
  std::ofstream(folder.file("empty"));
  // The folder doesn't exist, so the path can be opened neither for reading nor, further down, for
  // writing.
  const std::string missing = folder.file("missing/face.json");
  // Can serve several calls, as none of them gets as far as allocating points.
  LoadedOutline outline;
  EXPECT_EQ(VLoadOutlinesFromFile(nullptr, missing.c_str(), &outline), kInvalidValue);
  EXPECT_EQ(VLoadOutlinesFromFile(nullptr, folder.file("empty").c_str(), &outline), kOutOfMemory);
  // A folder, too, is refused for want of a usable length.
  EXPECT_EQ(VLoadOutlinesFromFile(nullptr, folder.path().c_str(), &outline), kOutOfMemory);

  int32_t points[] = {1, 2};
  const VOUTLINES one = {.pptOutlines = points, .iOutlineNumOneFace = 1, .iFacesNum = 1};
  EXPECT_EQ(VSaveOutlinesToFile(nullptr, missing.c_str(), &one), kInvalidValue);
  // This device fails each write for lack of space. So short a text stays in the buffer at first,
  // so the failure shows when the file is closed.
  EXPECT_EQ(VSaveOutlinesToFile(nullptr, "/dev/full", &one), kInvalidValue);
}

}  // namespace
}  // namespace kelo
