// What one stage stores, another takes over; what doesn't hold together it refuses.
#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/vision/vision_test.h"
#include "standins/properties/set_property.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::ElementsAreArray;

class VisionResultsTest : public VisionTest {
 protected:
  VisionResultsTest() {
    oqe::DebuggerEx& debugger = *oqe::DefaultEx::getDebugger();
    setSystemProperty(kDumpKey, "2");
    debugger.setDumpEnable(kDumpKey);
    debugger.setDumpPath(kDumpKey, folder_.path().c_str());
    debugger.setDumpFilePrefix(kDumpKey, "p");
    script_.write("face 100 100 200 200\npose 5 6 7\nface 500 300 700 500\nattributes 0 3 0");
    VisionStage stage(context_);
    stage.create({});
    look(stage);
    FenxFaceInfo& faces = context_.detected;
    faces.faces[1].score = 0.93f;
    faces.silkwormGlassNum = 2;
    faces.glass[1] = {1, 2, {3, 4}, 24, {{{5, 6}}}, 2, {0.5f, 0.25f}};
    stage.dumpZAPTParam();
    std::stringstream text;
    text << std::ifstream(path_).rdbuf();
    document_ = text.str();
    EXPECT_FALSE(document_.empty());
    replayed_.acquireFaceBuffers();
  }
  ~VisionResultsTest() override {
    setSystemProperty(kDumpKey, nullptr);
    oqe::DefaultEx::getDebugger()->setDumpEnable(kDumpKey);
  }

  bool replay(const std::string& document) {
    std::ofstream(path_) << document;
    return VisionStage(replayed_).loadZaptResult(path_);
  }

  const testing::TempFolder folder_;
  const std::string path_ = folder_.file("p_fenx_zapt_res.json");
  std::string document_;
  FenxContext replayed_{nullptr};
};

std::string quoted(const char* text) { return std::string("\"").append(text).append("\""); }

// The document with another value for the first such member. Of an array, its first number.
std::string with(std::string document, const char* member, const char* value) {
  const size_t start = document.find(':', document.find(quoted(member))) + 1;
  return document.replace(start, document.find_first_of(",\n", start) - start, value);
}

std::string without(std::string document, const char* member) {
  for (size_t at; (at = document.find(quoted(member))) != std::string::npos;) document[at + 1] = '?';
  return document;
}

template <class T>
std::vector<T> listOf(const T* values, int count) {
  return {values, values + count};
}

bool operator==(const VImageF& a, const VImageF& b) {
  return testing::samePixels(plane(VImageF2VImage(a)), plane(VImageF2VImage(b)));
}

TEST_F(VisionResultsTest, storedResultsComeBack) {
  ASSERT_TRUE(replay(document_));
  const FenxFaceInfo &stored = context_.detected, &read = replayed_.detected;
  ASSERT_EQ(read.faceNum, 2);
  for (int i = 0; i < 2; ++i) {
    SCOPED_TRACE(i);
    const FaceEntry &from = stored.faces[i], &to = read.faces[i];
    EXPECT_EQ(to.faceID, from.faceID);
    EXPECT_EQ(to.faceRect.bottom, from.faceRect.bottom);
    EXPECT_EQ(to.score, from.score);
    EXPECT_EQ(to.pitch, from.pitch);
    EXPECT_EQ(to.keyPoses, from.keyPoses);
    EXPECT_EQ(to.keyPartPointNum, from.keyPartPointNum);
    ASSERT_EQ(to.keyPointNum, 127);
    EXPECT_THAT(listOf(&to.keyPoints->x, 254), ElementsAreArray(&from.keyPoints->x, 254));
    EXPECT_THAT(listOf(to.keyPointsScore, 127), ElementsAreArray(from.keyPointsScore, 127));
    EXPECT_THAT(listOf(to.keyPointConfs, 10), ElementsAreArray(from.keyPointConfs, 10));
    EXPECT_EQ(read.attributes[i].age, stored.attributes[i].age);
    EXPECT_EQ(memcmp(&read.glass[i], &stored.glass[i], sizeof(EyeRegions)), 0);
    EXPECT_EQ(read.lips[i].box.left, stored.lips[i].box.left);
    EXPECT_TRUE(read.lips[i].image == stored.lips[i].image);
  }
  EXPECT_TRUE(replayed_.mattingValid);
  EXPECT_EQ(replayed_.mattingBox.right, context_.mattingBox.right);
  EXPECT_EQ(replayed_.mattingObjNum, 4);
  for (const SegmentationType type : {kSegBody, kSegSkin, kSegHair, kSegBodyGray, kSegMatting})
    EXPECT_TRUE(*replayed_.segImages[type] == *context_.segImages[type]) << segTypeName(type);
}

TEST_F(VisionResultsTest, membersThatMayBeMissing) {
  for (const char* member : {"faceID", "maskRect", "lipSeg", "headNum", "seg_skin"})
    document_ = without(document_, member);
  ASSERT_TRUE(replay(document_));
  EXPECT_EQ(replayed_.detected.faces[1].faceID, 1);
  EXPECT_EQ(replayed_.detected.lips[1].status, -1);
  EXPECT_EQ((*replayed_.segImages[kSegSkin]).data[0], nullptr);
  EXPECT_NE((*replayed_.segImages[kSegHair]).data[0], nullptr);
}

TEST_F(VisionResultsTest, aDamagedDocumentIsRefusedWhole) {
  for (const auto& [member, value] :
       {std::pair{"faceNum", "31"}, {"faceNum", "-1"},        {"faceNum", "3"},
        {"silkwormGlassNum", "3"},  {"headNum", "31"},        {"keyPoints", "[2147483647"},
        {"keyPointNum", "201"},     {"keyPointNum", "128"},   {"keyPointConfsNum", "21"},
        {"keyPartNum", "11"},       {"labelNum", "3"},        {"pointNum", "25"},
        {"confidenceNum", "-2"},    {"mattingObjNum", "31"},  {"stride", "[4"},
        {"stride", "[100000"},      {"height", "2000000000"}, {"format", "99"},
        {"format", "18"},           {"name", "\"missing\""}}) {
    SCOPED_TRACE(std::string(member) + " " + value);
    ASSERT_TRUE(replay(document_));
    EXPECT_FALSE(replay(with(document_, member, value)));
    EXPECT_EQ(replayed_.visionState, 0u);
    EXPECT_EQ(replayed_.detected.faceNum, 0);
    EXPECT_EQ((*replayed_.segImages[kSegBody]).data[0], nullptr);
  }
  EXPECT_FALSE(replay(without(document_, "faceInfos")));
  EXPECT_FALSE(replay(document_.substr(0, document_.size() / 2)));
}

TEST_F(VisionResultsTest, imagesLieBesideTheirDocument) {
  const size_t name = document_.find("fenx_seg_body");
  const size_t start = document_.rfind('"', name) + 1;
  EXPECT_TRUE(replay(document_.insert(start, "../elsewhere/")));
}

}  // namespace
}  // namespace kelo
